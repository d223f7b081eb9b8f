import { failureText } from '../../i18n/failures'
import type { Translator } from '../../i18n/i18n'
import { inTime } from '../../in-time'
import { isFound, normalizeSearchText } from '../../search'
import { on, redraw } from '../dom'
import { type Html, html } from '../html'

export interface Option {
  value: string
  label: string
  /** Tells apart what has the same name: an archer's club, a club's town. */
  note?: string
}

type Options = readonly Option[]

/** What a combobox offers for the typed text: from a list at hand, or asked of a service; null while that is too short. */
export type OptionSource = (typed: string) => Options | null | Promise<Options | null>

/** More than fit a list; the user types on to see the others. */
const MOST_SHOWN = 50

/** Who types on asks again after that. */
const PATIENCE_MILLISECONDS = 10_000

/** Searches a list at hand; names that begin with the typed text come first. */
export function optionsOf(options: Options): OptionSource {
  return (typed) => {
    const start = normalizeSearchText(typed)
    const isFirst = ({ label }: Option) => normalizeSearchText(label).startsWith(start)
    const found = options.filter(({ label, note = '' }) => isFound(typed, [label, note]))
    return [...found.filter(isFirst), ...found.filter((option) => !isFirst(option))]
  }
}

/** What was chosen in a field, with what the markup had said of it then. */
const choices = new WeakMap<HTMLInputElement, { option: Option; said?: string }>()

/** The choice that a combobox shows; null when it is empty, undefined while its text names none. */
export function chosenIn(input: HTMLInputElement): Option | null | undefined {
  const { value: label, defaultValue, dataset } = input
  if (!label.trim()) return null
  const choice = choices.get(input)
  if (choice?.option.label === label && [choice.said, choice.option.value].includes(dataset.value)) return choice.option
  return label === defaultValue && dataset.value ? { value: dataset.value, label } : undefined
}

/** The open list and its field. */
interface Shown {
  input: HTMLInputElement
  /** What is looked for, and for what the options were found; null until the first are there. */
  typed: string
  answered: string | null
  isTooShort: boolean
  options: Options
  active: number
  /** Enter was pressed before the answer to what is typed. */
  isEntered?: boolean
  /** Why the source could not be asked. */
  problem: string
}

const LIST_ID = 'mw-options'
const GAP = 4
const NARROWEST = 260
/** A list with less room below its field goes where there is more. */
const ENOUGH = 200

/** Phones take the room for their keyboard from the visual viewport alone. */
function place(list: HTMLElement, input: HTMLElement) {
  const { top, bottom, left, width } = input.getBoundingClientRect()
  const { offsetTop, height } = window.visualViewport!
  const [above, below] = [top - offsetTop - 2 * GAP, offsetTop + height - bottom - 2 * GAP]
  const isBelow = below >= ENOUGH || below >= above
  list.style.maxHeight = `${Math.min(320, isBelow ? below : above)}px`
  list.style.width = `${Math.max(width, NARROWEST)}px`
  list.style.left = `${Math.min(left, document.documentElement.clientWidth - list.offsetWidth - GAP)}px`
  list.style.top = `${isBelow ? bottom + GAP : top - GAP - list.offsetHeight}px`
}

const renderOption = ({ label, note }: Option, place: number, active: number): Html => html`
  <li class="mw-menu__item" role="option" id="${LIST_ID}-${place}" data-place="${place}" aria-selected="${String(place === active)}">
    <span>${label}</span>
    ${note && html`<span class="mw-muted">${note}</span>`}
  </li>`

function noticeOf({ typed, answered, isTooShort, options, problem }: Shown, { t }: Translator) {
  if (problem) return problem
  if (answered === null) return t('form.options.searching', 'Searching…')
  if (options.length > MOST_SHOWN) return t('form.options.more', 'Type on to see others.')
  if (options.length) return ''
  return typed && !isTooShort
    ? t('form.options.none', 'Nothing found.')
    : t('form.options.start', 'Type a part of the name.')
}

/**
 * Lets the comboboxes under the root search, each in the source that stands under its name:
 *
 *     bindComboboxes(container, i18n, { club: optionsOf(clubs), archer: (typed) => service.searchArchers(typed) })
 *
 * A choice is heard as a `change` of its field, and read by `chosenIn`. Barcode readers press Enter before there is an
 * answer: where `onlyOne` is given, that chooses what it finds alone among the options.
 */
export function bindComboboxes(
  root: HTMLElement,
  i18n: Translator,
  sources: Record<string, OptionSource>,
  onlyOne?: (options: Options) => Option | undefined,
) {
  const list = document.createElement('div')
  list.className = 'mw-menu mw-options'
  list.popover = 'manual'
  let shown: Shown | null = null
  let isAsking = false

  function draw() {
    if (!shown) return
    const { input, options, active } = shown
    redraw(
      list,
      html`
        <ul role="listbox" id="${LIST_ID}" aria-label="${input.labels?.[0]?.textContent}">
          ${options.slice(0, MOST_SHOWN).map((option, place) => renderOption(option, place, active))}
        </ul>
        <p class="mw-options__notice" role="status">${noticeOf(shown, i18n)}</p>`,
    )
    input.ariaExpanded = 'true'
    input.setAttribute('aria-controls', LIST_ID)
    if (options[active]) input.setAttribute('aria-activedescendant', `${LIST_ID}-${active}`)
    else input.removeAttribute('aria-activedescendant')
    place(list, input)
  }

  function activate(active: number) {
    shown!.active = active
    draw()
    list.querySelector('[aria-selected=true]')?.scrollIntoView({ block: 'nearest' })
  }

  const follow = () => (shown?.input.isConnected ? place(list, shown.input) : close())

  function open(input: HTMLInputElement, typed: string) {
    if (shown?.input === input) Object.assign(shown, { typed, isEntered: false })
    else {
      close()
      shown = { input, typed, answered: null, isTooShort: false, options: [], active: -1, problem: '' }
      // Of a dialog's outside, screen readers say nothing.
      const home = input.closest('[role=dialog]') ?? document.body
      home.append(list)
      list.showPopover()
      window.addEventListener('scroll', follow, { capture: true, passive: true })
      window.visualViewport!.addEventListener('resize', follow)
      draw()
    }
    search()
  }

  function close() {
    if (!shown) return
    const { input } = shown
    shown = null
    list.remove()
    input.ariaExpanded = 'false'
    for (const name of ['aria-controls', 'aria-activedescendant']) input.removeAttribute(name)
    window.removeEventListener('scroll', follow, { capture: true })
    window.visualViewport!.removeEventListener('resize', follow)
  }

  /** Asks one question at a time: of all that is typed until its answer, only the last is asked next. */
  async function search() {
    if (isAsking) return
    isAsking = true
    while (shown && shown.answered !== shown.typed) {
      const current: Shown = shown
      const { input, typed } = current
      current.problem = ''
      try {
        const found = await inTime(Promise.resolve(sources[input.name]!(typed)), PATIENCE_MILLISECONDS, '')
        Object.assign(current, { options: found ?? [], isTooShort: !found })
      } catch (error) {
        current.options = []
        current.problem = failureText(error, i18n)
      }
      current.answered = typed
      current.active = typed ? 0 : current.options.findIndex(({ value }) => value === chosenIn(input)?.value)
      draw()
    }
    isAsking = false
    const option = shown?.isEntered ? onlyOne!(shown.options) : undefined
    if (option) choose(option)
  }

  function choose(option: Option) {
    const { input } = shown!
    close()
    choices.set(input, { option, said: input.dataset.value })
    input.value = option.label
    input.dispatchEvent(new Event('change', { bubbles: true }))
  }

  const selector = '[role=combobox][name]'
  const isOurs = ({ name }: HTMLInputElement) => Object.hasOwn(sources, name)

  on(root, 'input', selector, (input) => isOurs(input) && open(input, input.value))
  on(root, 'click', selector, (input) => {
    if (!isOurs(input) || shown) return
    // What is typed next takes the place of what was chosen.
    input.select()
    open(input, '')
  })
  on(root, 'focusout', selector, (input) => {
    const typed = normalizeSearchText(input.value)
    const named = shown?.options.filter(({ label }) => normalizeSearchText(label) === typed) ?? []
    if (named.length === 1 && !chosenIn(input)) choose(named[0]!)
    else close()
  })

  // The list takes no focus from its field.
  list.addEventListener('mousedown', (event) => event.preventDefault())
  on<HTMLElement>(list, 'click', '[data-place]', ({ dataset }) => choose(shown!.options[Number(dataset.place)]!))

  // Before the dialog around it, which Escape would close, and the form, which Enter would send.
  root.addEventListener(
    'keydown',
    (event) => {
      const input = event.target as HTMLInputElement
      if (!input.matches(selector) || !isOurs(input)) return
      const { key } = event
      if (!shown) {
        if (key !== 'ArrowDown') return
        event.preventDefault()
        open(input, '')
        return
      }
      const { options, active, answered, typed } = shown
      const last = Math.min(options.length, MOST_SHOWN) - 1
      const option = answered === typed ? options[active] : undefined
      if (key === 'Tab' && typed && option) return choose(option)
      if (key === 'Enter' && answered === typed && !option) return close()
      if (!['ArrowDown', 'ArrowUp', 'Enter', 'Escape'].includes(key)) return
      event.preventDefault()
      event.stopPropagation()
      if (key === 'Escape') close()
      else if (key === 'ArrowDown') activate(active < last ? active + 1 : 0)
      else if (key === 'ArrowUp') activate(active > 0 ? active - 1 : last)
      else if (option) choose(option)
      else if (onlyOne) {
        shown.isEntered = true
        // The next scan takes the place of this one.
        input.select()
      }
    },
    true,
  )
}
