import type { I18n } from '../../i18n/i18n'
import { readNumber, writeNumber } from '../../i18n/typed'
import { on } from '../dom'
import { ignoreSecondPresses } from '../second-press'
import { tidy, valueIn } from './read-fields'

const tell = (field: HTMLElement, ...events: string[]) => {
  for (const name of events) field.dispatchEvent(new Event(name, { bubbles: true }))
}

/** A button at work takes no second press, nor Enter in its form, which presses it too. */
function ignoreBusyButtons() {
  document.addEventListener(
    'click',
    (event) => {
      if (!(event.target as Element).closest('button[aria-busy=true]')) return
      event.preventDefault()
      event.stopImmediatePropagation()
    },
    true,
  )
}

/** The arrow keys count up and down. */
function stepNumbers({ getLocale }: Pick<I18n, 'getLocale'>) {
  on<HTMLInputElement, 'keydown'>(document.body, 'keydown', '[data-kind=number]', (field, event) => {
    const direction = { ArrowUp: 1, ArrowDown: -1 }[event.key]
    if (!direction || field.readOnly) return
    event.preventDefault()
    const { min, max, step } = field.dataset
    const next = (readNumber(field.value) ?? 0) + direction * Number(step)
    // Without the tail of digits that sums of tenths have.
    const rounded = Number(next.toFixed(6))
    field.value = writeNumber(
      Math.max(Number(min || -Infinity), Math.min(Number(max || Infinity), rounded)),
      getLocale(),
    )
    tell(field, 'input', 'change')
  })
}

/** The browser's own calendar and clock write into the fields before them. */
function openPickers({ getLocale }: Pick<I18n, 'getLocale'>) {
  const fieldOf = (picker: HTMLInputElement) => picker.parentElement!.querySelector<HTMLInputElement>('[data-kind]')!
  on(document.body, 'click', '.mw-moment__picker', (picker) => {
    picker.value = String(valueIn(fieldOf(picker), getLocale()) ?? '')
    picker.showPicker()
  })
  on(document.body, 'change', '.mw-moment__picker', (picker) => {
    const field = fieldOf(picker)
    // As it is stored, which `tidy` writes in the page's language.
    field.value = picker.value
    tell(field, 'input', 'change')
  })
}

const TAB_MOVES: Record<string, (tabs: HTMLElement[], place: number) => HTMLElement | undefined> = {
  ArrowRight: (tabs, place) => tabs[(place + 1) % tabs.length],
  ArrowLeft: (tabs, place) => tabs.at(place - 1),
  Home: (tabs) => tabs[0],
  End: (tabs) => tabs.at(-1),
}

function walkTabs() {
  on<HTMLElement, 'keydown'>(document.body, 'keydown', '[role=tab]', (tab, event) => {
    const tabs = [...tab.closest('[role=tablist]')!.querySelectorAll<HTMLElement>('[role=tab]:enabled')]
    const next = TAB_MOVES[event.key]?.(tabs, tabs.indexOf(tab))
    if (!next) return
    event.preventDefault()
    next.focus()
    next.click()
  })
}

/** Hands dropped files to the zone's own field. Beside a zone, the browser would show the file in place of the page. */
function takeDroppedFiles() {
  const zoneOf = ({ target }: DragEvent) => (target as Element).closest<HTMLElement>('.mw-drop')
  const bringsFiles = ({ dataTransfer }: DragEvent) => dataTransfer?.types.includes('Files')
  let marked: HTMLElement | null = null
  const mark = (zone: HTMLElement | null) => {
    marked?.removeAttribute('data-over')
    zone?.setAttribute('data-over', '')
    marked = zone
  }

  document.addEventListener('dragover', (event) => {
    if (!bringsFiles(event)) return
    event.preventDefault()
    mark(zoneOf(event))
    event.dataTransfer!.dropEffect = marked ? 'copy' : 'none'
  })
  document.addEventListener('dragleave', ({ relatedTarget }) => relatedTarget || mark(null))
  document.addEventListener('drop', (event) => {
    if (!bringsFiles(event)) return
    event.preventDefault()
    mark(null)
    const field = zoneOf(event)?.querySelector<HTMLInputElement>('[type=file]:enabled')
    if (!field) return
    const files = new DataTransfer()
    for (const file of [...event.dataTransfer!.files].slice(0, field.multiple ? undefined : 1)) files.items.add(file)
    field.files = files.files
    tell(field, 'change')
  })
  // The same file, corrected meanwhile, is a new choice.
  on(document.body, 'click', '.mw-drop [type=file]', (field) => {
    field.value = ''
  })
}

/** What the controls of all screens do by themselves; called once, when the page starts. */
export function initFormControls(i18n: Pick<I18n, 'getLocale'>) {
  // Before the screen reads the field.
  document.addEventListener(
    'change',
    ({ target }) => (target as Element).matches('[data-kind]') && tidy(target as HTMLInputElement, i18n.getLocale()),
    true,
  )
  ignoreSecondPresses()
  ignoreBusyButtons()
  stepNumbers(i18n)
  openPickers(i18n)
  walkTabs()
  takeDroppedFiles()
}
