/*
 * Checks in a real browser what a redraw keeps of its user's doings and what it takes from the new
 * markup. The page's script loads the real functions and puts start, redraw and redrawAfterPress
 * on its window; start writes markup plainly, as the state before, and redraw then brings the next
 * one. Tests act on the page between the two and read the live state of its elements. They all
 * share one page, emptied before each test, except the one that needs a touch screen.
 */
import type { Page } from 'playwright-core'
import { beforeAll, beforeEach, expect, test } from 'vitest'
import { usePage } from '../../../tests/support/page'

const { openPage } = usePage(`
  import { drawAfterPress, redraw } from '/core/ui/dom.ts'
  import { trustedHtml } from '/core/ui/html.ts'
  document.body.innerHTML = '<main></main>'
  window.start = (markup) => { document.querySelector('main').innerHTML = markup }
  window.redraw = (markup) => redraw(document.querySelector('main'), trustedHtml(markup))
  window.redrawAfterPress = (markup) => drawAfterPress(document.querySelector('main'), () => window.redraw(markup))`)

let page: Page
/**
 * The call travels as source text, and JSON.stringify makes the markup a valid string literal in
 * it, whatever quotes it holds.
 */
const call = (name: 'start' | 'redraw', markup: string) => page.evaluate(`${name}(${JSON.stringify(markup)})`)
/**
 * Tells elements apart by their name attribute; with the focus on nothing, it is the body's and
 * gives null.
 */
const focused = () => page.evaluate(() => document.activeElement!.getAttribute('name'))

beforeAll(async () => {
  page = await openPage()
})
// Empties main, so that no field, focus or typed text of one test reaches the next.
beforeEach(() => call('start', ''))

const name = '<input name="name" value="Léa">'
const note = (text: string) => `<textarea name="note">${text}</textarea>`
/**
 * Options that are not chosen get the word false as an attribute, which means nothing to HTML.
 */
const bow = (chosen: string, bows = ['recurve', 'compound', 'barebow']) =>
  `<select name="bow">${bows.map((value) => `<option value="${value}" ${value === chosen && 'selected'}>${value}</option>`)}</select>`
const present = '<input type="checkbox" name="present">'
const form = (content: string) => `<form>${content}</form>`
/**
 * Takes the focus away, because a field in use is treated differently from one that was left.
 */
const leave = () => page.evaluate(() => (document.activeElement as HTMLElement).blur())
/**
 * Locator.fill replaces the whole text and leaves the focus in the field.
 */
const type = (field: string, text: string) => page.locator(`[name=${field}]`).fill(text)

// What counts is whether the markup itself changed, not whether it differs from the field. Léa
// before and after keeps the typed Lé; Léa and then Zoé shows Zoé.
test.each([
  [
    'keeps typed text when an error appears',
    name,
    `<p>No</p>${name.replace('>', ' aria-invalid="true">')}`,
    'Lé',
    'Lé',
  ],
  ['keeps typed text that the markup takes up', name, name.replace('Léa', 'Lé'), 'Lé', 'Lé'],
  ['shows what the markup says anew', name, name.replace('Léa', 'Zoé'), 'Lé', 'Zoé'],
  ['keeps a long text', note('A'), `${note('A')}<p>Saved</p>`, 'Half', 'Half'],
  ['shows a long text anew', note('A'), note('B'), 'Half', 'B'],
])('%s', async (_title, before, after, typed, shown) => {
  await call('start', before)
  const field = page.locator('main [name]')
  await field.fill(typed)
  // Without this, the field would still have the focus, and the cases that expect new markup to
  // win would meet the rule for fields in use.
  await leave()
  await call('redraw', after)
  // Reads the live value; the value attribute would only repeat the markup.
  expect(await field.inputValue()).toBe(shown)
})

test.each([
  ['name', name, name.replace('Léa', 'Zoé')],
  ['note', note('A'), note('B')],
])('leaves a %s alone while it is being typed, and then shows what the markup says', async (field, before, after) => {
  await call('start', before)
  await type(field, '')
  await page.keyboard.type('12')
  // The caret now stands between 1 and 2. If the redraw loses it, the 3 lands elsewhere: 132
  // proves that both text and caret survived.
  await page.keyboard.press('ArrowLeft')
  await call('redraw', `<h2>New</h2>${after}`)
  await page.keyboard.type('3')
  expect(await page.locator('main [name]').inputValue()).toBe('132')
  await leave()
  // The same markup as before, yet now it must show: what was held back during typing is not
  // forgotten once the field is left.
  await call('redraw', after)
  expect(await page.locator('main [name]').inputValue()).toBe(after.includes('Zoé') ? 'Zoé' : 'B')
})

test('sends back a choice that was refused, outside of a form', async () => {
  await call('start', `${bow('recurve')}${present}`)
  await page.locator('[name=bow]').selectOption('barebow')
  await page.locator('[name=present]').check()
  // The markup is unchanged, and still both controls go back to it: outside of a form, a choice
  // that the new markup does not confirm does not stand.
  await call('redraw', `${bow('recurve')}${present}`)
  expect(await page.locator('[name=bow]').inputValue()).toBe('recurve')
  expect(await page.locator('[name=present]').isChecked()).toBe(false)
})

test('keeps choices in a form until the markup says something else, or no longer offers them', async () => {
  await call('start', form(`${bow('recurve')}${present}`))
  await page.locator('[name=bow]').selectOption('barebow')
  await page.locator('[name=present]').check()
  // Longbow comes and compound goes, but barebow is still on offer, so the choice outlives a
  // changed list.
  await call('redraw', form(`<p>No</p>${bow('recurve', ['longbow', 'recurve', 'barebow'])}${present}`))
  expect(await page.locator('[name=bow]').inputValue()).toBe('barebow')
  expect(await page.locator('[name=present]').isChecked()).toBe(true)
  // Barebow is no longer offered, so the select falls back to what the markup marks, recurve.
  await call('redraw', form(bow('recurve', ['longbow', 'recurve'])))
  expect(await page.locator('[name=bow]').inputValue()).toBe('recurve')
  // The options are the same as before and only the mark moves from recurve to longbow, which is
  // enough to win.
  await call('redraw', form(bow('longbow', ['longbow', 'recurve'])))
  expect(await page.locator('[name=bow]').inputValue()).toBe('longbow')
})

test('keeps focus and text with their row when rows come and change places', async () => {
  // The data-key ties a row to its id. The inputs have no value in the markup, so any text found
  // later was carried over with its row.
  const rows = (...ids: number[]) =>
    `<table><tbody>${ids.map((id) => `<tr data-key="${id}"><td>${id}<td><input name="target"></tr>`).join('')}</tbody></table>`
  await call('start', rows(1, 2, 3))
  const field = (id: number) => page.locator(`[data-key="${id}"] input`)
  await field(1).fill('1A')
  // Filled last, so the focus is in row 3 when the rows change places.
  await field(3).fill('3C')
  // Row 3 moves to the front, 4 is new and 1 goes to the end. The values read afterwards follow
  // that order: 3C with the typed mark, two empty ones, then 1A.
  await call('redraw', rows(3, 4, 2, 1))
  expect(await focused()).toBe('target')
  await page.keyboard.type('!')
  expect(
    await page.locator('input').evaluateAll((all) => all.map((input) => (input as HTMLInputElement).value)),
  ).toEqual(['3C!', '', '', '1A'])
})

test('leaves the focus on the link that was followed', async () => {
  // Only the class moves between drawings; names, addresses and order stay, so each link should
  // remain the same element.
  const menu = (current: string) =>
    ['home', 'field', 'results']
      .map((name) => `<a name="${name}" class="entry ${name === current && 'is-active'}" href="#/${name}">${name}</a>`)
      .join('')
  await call('start', menu('results'))
  await page.locator('[name=home]').focus()
  await call('redraw', menu('home'))
  expect(await focused()).toBe('home')
})

test('leaves sections as their user folds them, until the markup says something else', async () => {
  // The browser itself changes the open attribute when a user folds a section, while data-open
  // comes from the markup alone and so still tells what that said last.
  const section = (open: string, title = 'More') =>
    `<details ${open && 'open data-open'}><summary>${title}</summary>Text</details>`
  const isOpen = () => page.locator('details').evaluate((details) => (details as HTMLDetailsElement).open)
  await call('start', section(''))
  await page.locator('summary').click()
  // Only the title changes here. The markup says closed as it did before, so the section that the
  // user opened stays open.
  await call('redraw', section('', 'Other'))
  expect(await isOpen()).toBe(true)
  await page.locator('summary').click()
  // The user has just closed it, but the markup now goes from closed to open, and that change
  // wins; the next redraw closes it in the same way.
  await call('redraw', section('open'))
  expect(await isOpen()).toBe(true)
  await call('redraw', section(''))
  expect(await isOpen()).toBe(false)
})

test('shows what comes of a tap without another one', async () => {
  // A page of its own, since touch has to be set when the page is opened.
  const phone = await openPage({ hasTouch: true, isMobile: true })
  await phone.evaluate((markup) => {
    const main = document.querySelector('main')!
    main.innerHTML = markup
    // The change event bubbles from the checkbox to main, so the redraw is asked for in the midst
    // of the tap, as an application would do it.
    main.onchange = () => (window as unknown as { redrawAfterPress(markup: string): void }).redrawAfterPress('Here')
  }, present)
  await phone.locator('[name=present]').tap()
  // Waits without touching the page again: a redraw that needed another press to get through would
  // run into the time limit.
  await phone.getByText('Here').waitFor()
})

test('leaves a button where it is while its press begins, before the browser marks it', async () => {
  await call('start', '<button>Save</button>')
  const shown = await page.evaluate(() => {
    const main = document.querySelector('main')!
    // A made-up event does not put the button into its active state, so the press can be known
    // from the event alone.
    main.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }))
    ;(window as unknown as { redrawAfterPress(markup: string): void }).redrawAfterPress('Here')
    // Read in the same turn, before anything that was put off can run: the button must still be
    // there. The new text is waited for afterwards.
    return main.textContent
  })
  expect(shown).toBe('Save')
  await page.getByText('Here').waitFor()
})
