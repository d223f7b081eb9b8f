/** Functions that are told of changes, each until its element has left the page. */
export function createListeners() {
  const listeners = new Map<() => void, Element>()
  return {
    add(element: Element, listener: () => void) {
      listeners.set(listener, element)
    },
    tell(call = (listener: () => void) => listener()) {
      for (const [listener, element] of listeners) {
        if (element.isConnected) call(listener)
        else listeners.delete(listener)
      }
    },
  }
}
