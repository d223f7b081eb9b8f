/** Takes out those whose element has left the page. Where nothing happens any more, they would hold its screen in memory. */
export function takeLeft<Key>(elements: Map<Key, Element>): Key[] {
  const left = [...elements].flatMap(([key, { isConnected }]) => (isConnected ? [] : [key]))
  for (const key of left) elements.delete(key)
  return left
}

/** Functions that are told of changes, each until its element has left the page. */
export function createListeners() {
  const listeners = new Map<() => void, Element>()
  return {
    add(element: Element, listener: () => void) {
      takeLeft(listeners)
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
