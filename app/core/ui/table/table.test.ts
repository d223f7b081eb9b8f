// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { find } from '../dom'
import { html } from '../html'
import { createTableState } from './rows'
import { createTable } from './table'
import type { Pages } from './table.view'

interface Archer {
  id: number
  name: string
  score: number | null
}

const i18n = {
  // The last argument is the default text, so labels come out with their placeholders unfilled,
  // such as "{shown} of {total}".
  t: (_key: string, ...texts: unknown[]) => String(texts.at(-1)),
  getLocale: () => 'fr' as const,
}

let archers: Archer[]
let state: ReturnType<typeof createTableState>
const remove = vi.fn()
const open = vi.fn()

function draw(pages?: Pages) {
  // The description is built anew at every redraw, so a test changes the rows through archers and
  // then calls redraw.
  return createTable(find(document, 'archers'), () => ({
    i18n,
    label: 'Archers',
    state,
    rows: archers,
    idOf: ({ id }) => id,
    columns: [
      { id: 'name', label: 'Archer', value: ({ name }) => name },
      { id: 'score', label: 'Score', value: ({ score }) => score, numeric: true },
    ],
    open,
    pages,
    actions: (chosen) => [{ id: 'remove', label: 'Remove', handler: () => remove(chosen.map(({ name }) => name)) }],
  }))
}

const rows = () => [...document.querySelectorAll('tbody tr')]
const names = () => rows().map((row) => row.querySelector('th')!.textContent)
/**
 * A MouseEvent built by hand, since click() can't carry the Shift key on which ticking a range
 * depends.
 */
const tick = (name: string, shiftKey = false) =>
  document.querySelector(`[aria-label="${name}"]`)!.dispatchEvent(new MouseEvent('click', { bubbles: true, shiftKey }))
const sortBy = (column: string) => document.querySelector<HTMLElement>(`[data-sort=${column}]`)!.click()

beforeEach(() => {
  vi.clearAllMocks()
  document.body.innerHTML = html`<div data-role="archers" data-kept></div>`.toString()
  // The table writes its sort, query and ticks into this state, so a shared one would leak from
  // test to test.
  state = createTableState()
  archers = [
    { id: 1, name: 'ZOLA Émile', score: 95 },
    { id: 2, name: 'ÉLIE Anna', score: 640 },
    { id: 3, name: 'EMERY Léa', score: null },
    { id: 4, name: 'ANDRE Théo', score: 88 },
  ]
})

test('sorts in the language of the page, either way, and puts last who has no value', () => {
  draw()
  expect(names()).toEqual(['ZOLA Émile', 'ÉLIE Anna', 'EMERY Léa', 'ANDRE Théo'])
  sortBy('name')
  // In French collation É counts as E unless all else ties, so L before M puts ÉLIE ahead of
  // EMERY.
  expect(names()).toEqual(['ANDRE Théo', 'ÉLIE Anna', 'EMERY Léa', 'ZOLA Émile'])
  sortBy('score')
  expect(names()).toEqual(['ANDRE Théo', 'ZOLA Émile', 'ÉLIE Anna', 'EMERY Léa'])
  // A second click on the same column turns the order round to 640, 95, 88, while the null score
  // stays last.
  sortBy('score')
  expect(names()).toEqual(['ÉLIE Anna', 'ZOLA Émile', 'ANDRE Théo', 'EMERY Léa'])
  expect([...document.querySelectorAll('[aria-sort]')].map(({ ariaSort }) => ariaSort)).toEqual(['none', 'descending'])
})

test('hands over all that was ticked, also what a search hides meanwhile', () => {
  const table = draw()
  tick('ÉLIE Anna')
  // Shift reaches from the last ticked row to this one, both included, in the order shown, so
  // EMERY is ticked too.
  tick('ANDRE Théo', true)
  table.search('emile')
  expect(names()).toEqual(['ZOLA Émile'])
  // Ticks only ZOLA, the one row the search leaves; unticking it afterwards must leave the three
  // hidden ticks alone.
  document.querySelector<HTMLElement>('[data-role=tick-all]')!.click()
  tick('ZOLA Émile')
  document.querySelector<HTMLElement>('[data-action=remove]')!.click()
  expect(remove).toHaveBeenCalledWith(['ÉLIE Anna', 'EMERY Léa', 'ANDRE Théo'])
  table.search('')
  expect(document.querySelectorAll('[aria-selected=true]')).toHaveLength(3)
})

test('touches only the rows that changed, and keeps ticks and focus', () => {
  const table = draw()
  tick('ZOLA Émile')
  const [first, second] = rows()
  const observer = new MutationObserver(() => {})
  observer.observe(second!, { subtree: true, childList: true, characterData: true, attributes: true })
  first!.querySelector<HTMLElement>('[data-role=open]')!.focus()

  archers[0]!.score = 96
  table.redraw()
  expect(first!.textContent).toBe('ZOLA Émile96')
  expect(find<HTMLInputElement>(first!, 'tick').checked).toBe(true)
  expect(document.activeElement!.textContent).toBe('ZOLA Émile')
  // takeRecords hands over what is queued without waiting for the callback; an empty list means
  // the second row's nodes were left alone.
  expect(observer.takeRecords()).toEqual([])

  archers.shift()
  table.redraw()
  expect(document.activeElement!.closest('tr')!.textContent).toContain('ÉLIE Anna')

  tick('ÉLIE Anna')
  document.querySelector<HTMLElement>('[data-action=remove]')!.focus()
  // With ÉLIE gone no remaining row is ticked, so the foot loses the focused button; as focus was
  // in no row, it goes to the first one shown.
  archers.shift()
  table.redraw()
  expect(document.activeElement!.closest('tr')!.textContent).toContain('EMERY Léa')
})

test('is one stop for Tab, and goes from row to row by arrows', () => {
  draw()
  const stops = () => rows().map((row) => row.querySelectorAll('[tabindex="0"]').length)
  // Each row has two controls, the tick box and the name, and only those of the current row are
  // open to Tab.
  expect(stops()).toEqual([2, 0, 0, 0])
  find(document, 'open').focus()
  const press = (key: string) =>
    document.activeElement!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
  press('ArrowDown')
  press('ArrowDown')
  press('ArrowUp')
  expect(document.activeElement!.textContent).toBe('ÉLIE Anna')
  expect(stops()).toEqual([0, 2, 0, 0])
  ;(document.activeElement as HTMLElement).click()
  expect(open).toHaveBeenCalledExactlyOnceWith(archers[1])
})

test('shows a page of many rows as it comes, and leads to the others', () => {
  const show = vi.fn()
  draw({ page: 1, limit: 4, total: 9, show })
  expect(document.querySelector('[data-sort]')).toBeNull()
  const buttons = [...document.querySelectorAll<HTMLButtonElement>('[data-page]')]
  // Nine rows at four a page make three pages: first and previous lead to 1 and 0 and are
  // disabled, next and last lead to 2 and 3.
  expect(buttons.map(({ disabled }) => disabled)).toEqual([true, true, false, false])
  buttons.at(-1)!.click()
  expect(show).toHaveBeenCalledExactlyOnceWith(3)
})
