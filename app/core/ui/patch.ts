import { groupBy } from '../collections'

const FIELDS = 'input, select, textarea'

const isChoice = (element: Element): element is HTMLInputElement =>
  element instanceof HTMLInputElement && (element.type === 'checkbox' || element.type === 'radio')

/** An element with a name never turns into one of another name. */
function nameOf(element: Element): string {
  const own = element.getAttribute('id') ?? element.getAttribute('data-key')
  if (own !== null) return `#${own}`
  if (element instanceof HTMLOptionElement) return `=${element.value}`
  if (!element.matches(FIELDS)) return ''
  const field = element.getAttribute('name') ?? element.getAttribute('data-role') ?? ''
  return isChoice(element) ? `@${field}=${element.value}` : `@${field}`
}

/**
 * By what a node is known again, the surest first: its name, where it leads or the name of the first field in it, its class,
 * its kind.
 */
const TRAITS: ((node: Node) => string)[] = [
  (node) => {
    if (!(node instanceof Element)) return ''
    const name = nameOf(node) || node.getAttribute('href')
    if (name) return node.nodeName + name
    const field = node.querySelector(FIELDS)
    return field ? `${node.nodeName}>${nameOf(field)}` : ''
  },
  (node) => {
    if (!(node instanceof Element)) return node.nodeName
    return nameOf(node) ? '' : `${node.nodeName}.${node.getAttribute('class')}`
  },
  (node) => (node instanceof Element && !nameOf(node) ? node.nodeName : ''),
]

const kindOf = (node: Node) => node.nodeName + (node instanceof Element ? nameOf(node) : '')

/** Finds what stands on the page already for each node drawn anew, and takes the rest away. */
function recognize(shown: readonly ChildNode[], drawn: readonly ChildNode[]) {
  const [[before], [after]] = [shown, drawn]
  // Two that stand alone need no look at what they hold.
  if (shown.length === 1 && drawn.length === 1 && kindOf(before!) === kindOf(after!))
    return new Map([[after!, before!]])

  const found = new Map<ChildNode, ChildNode>()
  const others = new Set(shown)
  for (const traitOf of TRAITS) {
    if (!others.size || found.size === drawn.length) break
    const known = groupBy(others, traitOf)
    for (const node of drawn) {
      const trait = !found.has(node) && traitOf(node)
      const same = trait && known.get(trait)?.shift()
      if (!same) continue
      found.set(node, same)
      others.delete(same)
    }
  }
  for (const node of others) node.remove()
  return found
}

/** Puts nodes first under their parent. What is moved loses its focus, so others move around the one that has it. */
export function arrange(parent: Element, nodes: readonly ChildNode[]) {
  let place = parent.firstChild
  for (const node of nodes) {
    while (place && place !== node && node.contains(document.activeElement)) {
      const next = place.nextSibling
      parent.append(place)
      place = next
    }
    if (node === place) place = place.nextSibling
    else parent.insertBefore(node, place)
  }
}

function patchAttributes(shown: Element, drawn: Element) {
  for (const { name, value } of drawn.attributes) {
    if (shown.getAttribute(name) !== value) shown.setAttribute(name, value)
  }
  for (const { name } of [...shown.attributes]) if (!drawn.hasAttribute(name)) shown.removeAttribute(name)
}

function patchContent(shown: Element, drawn: Element) {
  patchAttributes(shown, drawn)
  patchChildren(shown, drawn)
}

/** A text that is being typed stays: what the markup says meanwhile is shown by the first drawing after it. */
function patchText<Text extends HTMLInputElement | HTMLTextAreaElement>(field: Text, drawn: Text) {
  const isTyped = ![field.defaultValue, drawn.defaultValue].includes(field.value)
  if (isTyped && field === document.activeElement) drawn.defaultValue = field.defaultValue
  const isNew = field.defaultValue !== drawn.defaultValue
  patchContent(field, drawn)
  if (isNew && field.value !== field.defaultValue) field.value = field.defaultValue
}

function patchChoice(choice: HTMLInputElement, drawn: HTMLInputElement) {
  const isNew = choice.defaultChecked !== drawn.defaultChecked
  patchAttributes(choice, drawn)
  if (isNew) choice.checked = choice.defaultChecked
}

/** The value that the markup gives a select. */
const saidIn = ({ options }: HTMLSelectElement) =>
  ([...options].findLast(({ defaultSelected }) => defaultSelected) ?? [...options].find(({ disabled }) => !disabled))
    ?.value

function showSaid(select: HTMLSelectElement) {
  const said = saidIn(select)
  if (said !== undefined && select.value !== said) select.value = said
}

function patchSelect(select: HTMLSelectElement, drawn: HTMLSelectElement) {
  const [said, chosen] = [saidIn(select), select.value]
  patchContent(select, drawn)
  if (saidIn(select) !== said) showSaid(select)
  else select.value = chosen
  // What was chosen is no longer offered.
  if (select.selectedIndex < 0) showSaid(select)
}

/** Users fold sections, and the browser's search unfolds them: `data-open` says what the markup had wanted. */
function patchSection(section: HTMLDetailsElement, drawn: HTMLDetailsElement) {
  if (drawn.dataset.open === section.dataset.open) drawn.open = section.open
  patchContent(section, drawn)
}

function patch(shown: ChildNode, drawn: ChildNode) {
  if (!(shown instanceof HTMLElement)) {
    if (shown instanceof Element) patchContent(shown, drawn as Element)
    else if (shown.nodeValue !== drawn.nodeValue) shown.nodeValue = drawn.nodeValue
    return
  }
  if ('kept' in shown.dataset) return
  if (isChoice(shown)) patchChoice(shown, drawn as HTMLInputElement)
  else if (shown instanceof HTMLInputElement) patchText(shown, drawn as HTMLInputElement)
  else if (shown instanceof HTMLTextAreaElement) patchText(shown, drawn as HTMLTextAreaElement)
  else if (shown instanceof HTMLSelectElement) patchSelect(shown, drawn as HTMLSelectElement)
  else if (shown instanceof HTMLDetailsElement) patchSection(shown, drawn as HTMLDetailsElement)
  else patchContent(shown, drawn as Element)
}

/** Makes an element's content like what was drawn, and keeps every node that both have. */
export function patchChildren(shown: Element, drawn: Element) {
  const [before, after] = [[...shown.childNodes], [...drawn.childNodes]]
  // Most of a page stays as it is.
  const same = after.map((node, place) => (before[place]?.isEqualNode(node) ? before[place] : undefined))
  const isOther = (_node: ChildNode, place: number) => !same[place]
  const found = recognize(before.filter(isOther), after.filter(isOther))
  for (const [node, known] of found) patch(known, node)
  arrange(
    shown,
    after.map((node, place) => same[place] ?? found.get(node) ?? node),
  )
}

/** A choice outside of a form acts at once. One that its screen did not take up goes back. */
export function settleChoices(element: Element) {
  for (const field of element.querySelectorAll<HTMLInputElement | HTMLSelectElement>(FIELDS)) {
    if (field.form) continue
    if (field instanceof HTMLSelectElement) showSaid(field)
    else if (isChoice(field) && field.checked !== field.defaultChecked) field.checked = field.defaultChecked
  }
}
