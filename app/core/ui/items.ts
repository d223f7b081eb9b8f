import { redraw } from './dom'
import type { Html } from './html'
import { arrange } from './patch'

interface Item {
  markup: string
  element: HTMLElement
}

/**
 * The items of a long list, each drawn into an element of its own. `draw` touches only those whose markup has changed,
 * so that one change among a thousand shows at once:
 *
 *   const cards = createItems<number>('li')
 *   const drawn = cards.draw(archers.map((archer) => [archer.EnId, archerCard(archer)]))
 *   setChildren(find(root, 'dock'), drawn)
 *
 * The element that holds them is marked `data-kept`, since they are not part of the screen's own markup.
 */
export function createItems<Key>(tag: 'tr' | 'li' | 'div') {
  // A row that is laid out as a grid is no row to every browser.
  const opening = tag === 'tr' ? '<tr role="row">' : `<${tag}>`
  let items = new Map<Key, Item>()

  /** The elements of all items, in the order given. */
  function draw(drawn: readonly (readonly [key: Key, content: Html])[]): HTMLElement[] {
    const next = new Map<Key, Item>()
    const added: Item[] = []
    for (const [key, content] of drawn) {
      const markup = content.toString()
      const item = items.get(key)
      if (item && item.markup !== markup) redraw(item.element, content)
      const drawnItem = item ? Object.assign(item, { markup }) : { markup, element: undefined as never }
      if (!item) added.push(drawnItem)
      next.set(key, drawnItem)
    }
    const template = document.createElement('template')
    template.innerHTML = added.map(({ markup }) => `${opening}${markup}</${tag}>`).join('')
    for (const [position, element] of [...template.content.children].entries()) {
      added[position]!.element = element as HTMLElement
    }
    items = next
    return [...items.values()].map(({ element }) => element)
  }

  return {
    draw,
    /** Draws one item anew, which spares looking at all others. */
    redraw(key: Key, content: Html) {
      const item = items.get(key)
      if (!item) return
      item.markup = content.toString()
      redraw(item.element, content)
    },
  }
}

/** Makes the elements the only children of their parent, in this order. What stands there already is left alone. */
export function setChildren(parent: Element, elements: readonly HTMLElement[]) {
  const kept = new Set<Element>(elements)
  for (const child of [...parent.children]) if (!kept.has(child)) child.remove()
  arrange(parent, elements)
}
