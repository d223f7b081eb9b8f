/*
 * Drives the form sample in a real browser page, by keyboard, mouse and touch. A script in the
 * page sets up translations, form controls and toasts, then renders and binds the sample as an
 * application would. Each test opens a page of its own, so no typed text or switch carries over.
 * Several steps lean on the sample's delays: 800 ms for saving and 300 ms for finding archers.
 */
import type { BrowserContextOptions, Locator, Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import { usePage } from '../../../tests/support/page'

/**
 * Translations are loaded before rendering, as the tests find controls by their English names.
 * Toasts get the second element, because the first has its content replaced.
 */
const browser = usePage(`
  import { createI18n } from '/core/i18n/i18n.ts'
  import { initFormControls } from '/core/ui/form/form-controls.ts'
  import { createToastService } from '/core/ui/toast/toast.service.ts'
  import * as sample from '/features/design/form.sample.ts'
  const i18n = createI18n()
  await i18n.setLocale('en')
  await i18n.loadAll()
  initFormControls(i18n)
  document.body.innerHTML = '<main class="mw-page"></main><div></div>'
  const [main, region] = document.body.children
  const toastService = createToastService({ i18n })
  toastService.mount(region)
  main.innerHTML = sample.render()
  sample.bind(main, { i18n, toastService })`)

async function openPage(options?: BrowserContextOptions) {
  const page = await browser.openPage(options)
  // Registered as soon as the page is open, so the context is closed even when a later expectation
  // fails.
  onTestFinished(() => page.context().close())
  return page
}

const focused = (page: Page) => page.evaluate(() => document.activeElement!.getAttribute('name'))
const toasts = (page: Page) => page.getByRole('status').filter({ hasText: 'Saved' })
/**
 * Follows `aria-describedby` to the text that explains a field. The whole attribute is taken as
 * one id, so this fits only fields that name a single note.
 */
const noteOf = async (field: Locator) =>
  field
    .page()
    .locator(`[id="${await field.getAttribute('aria-describedby')}"]`)
    .textContent()

async function openDialog(button: string, options?: BrowserContextOptions) {
  const page = await openPage(options)
  await page.getByRole('tab', { name: 'Dialogs' }).click()
  await page.getByRole('button', { name: button }).click()
  const dialog = page.getByRole('dialog', { name: 'Add an archer' })
  // Waits for the focus to land in the first field. Keys pressed before that could go to the page
  // behind.
  await dialog.locator('[name=name]:focus').waitFor()
  return { page, dialog }
}

test('takes an archer by keyboard alone, and leads to what is missing', async () => {
  const page = await openPage()
  const { keyboard } = page
  await page.getByLabel('Name').focus()
  await keyboard.type('Søren Jørgensen')
  await keyboard.press('Tab')
  await keyboard.type('12')
  // The name is filled and "12" is no licence, so the first field at fault is the licence, and the
  // focus goes there.
  await keyboard.press('Enter')
  expect(await focused(page)).toBe('licence')
  expect(await noteOf(page.getByLabel('Licence'))).toBe('A licence has seven digits and a letter.')

  // Selects the refused text, so that typing replaces it and does not add to "12".
  await keyboard.press('Control+a')
  await keyboard.type('0123456K')
  await keyboard.press('Enter')
  expect(await focused(page)).toBe('club')
  await keyboard.type('ringkob')
  await page.getByRole('option', { name: 'Bueskyttere Ringkøbing DEN' }).waitFor()
  // With the list open, Enter takes the option found. The input then shows the club without the
  // "DEN" that the option adds.
  await keyboard.press('Enter')
  expect(await page.getByLabel('Club').inputValue()).toBe('Bueskyttere Ringkøbing')
  await keyboard.press('Tab')
  await keyboard.type('3 feb 58')
  // A second Enter finds the form at work.
  await keyboard.press('Enter')
  await keyboard.press('Enter')
  await toasts(page).waitFor()
  expect(await page.getByLabel('Date of birth').inputValue()).toBe('03/02/1958')
  // Longer than the 800 ms a save takes, so a save begun by the second Enter would have shown its
  // own toast by now.
  await page.waitForTimeout(1_000)
  expect(await toasts(page).count()).toBe(1)
})

test('hears the press on a button that an error below the last field would move', async () => {
  const page = await openPage({ viewport: { width: 1366, height: 1400 } })
  await page.getByText('More', { exact: true }).click()
  await page.getByLabel('Shoots beside').fill('nobody')
  // Measured once, before the press: the pointer goes up where it went down, even if an error has
  // pushed the button away meanwhile.
  const save = (await page.getByRole('button', { name: 'Save' }).boundingBox())!
  await page.mouse.move(save.x + 5, save.y + 5)
  await page.mouse.down()
  // Leaves time between down and up for the error to be drawn, which is the moment this test is
  // about.
  await page.waitForTimeout(100)
  await page.mouse.up()
  await page.locator('[name=name][aria-invalid=true]:focus').waitFor()
})

test('offers what was found for the latest text, and keeps Enter and Escape to the list', async () => {
  const { page, dialog } = await openDialog('Form at the side')
  const besides = dialog.getByRole('combobox', { name: 'Shoots beside' })
  await besides.click()
  // Answers take longer than the next letter.
  await page.keyboard.type('rouss', { delay: 50 })
  // Pressed before the 300 ms answer can have come. The text must stay as typed, and the dialog
  // must not be sent.
  await page.keyboard.press('Enter')
  expect(await besides.inputValue()).toBe('rouss')
  await page.getByRole('option', { name: 'Inès Roussel' }).first().waitFor()
  await page.keyboard.press('Escape')
  expect([await dialog.count(), await page.getByRole('listbox').count()]).toEqual([1, 0])
})

test('keeps a dialog open with all that was typed when saving fails, and asks before it drops that', async () => {
  const page = await openPage()
  // The switch stands in the page's form, yet the dialog fails too, since both save through the
  // same function.
  await page.getByRole('switch').click()
  await page.getByRole('tab', { name: 'File' }).focus()
  await page.keyboard.press('ArrowRight')
  await page.getByRole('button', { name: 'Form dialog' }).click()
  const dialog = page.getByRole('dialog', { name: 'Add an archer' })
  await dialog.getByLabel('Name').fill('Léa Marchand')
  await dialog.getByLabel('Club').fill('Klub Łuczniczy Łódź')
  // The option is awaited but not chosen: typing a club's full name must be enough, as the field
  // is required and saving is reached.
  await page.getByRole('option', { name: 'Klub Łuczniczy Łódź POL' }).waitFor()
  await dialog.getByRole('button', { name: 'Save' }).click()
  await dialog.getByText('This phase is locked').waitFor()
  expect(await dialog.getByLabel('Name').inputValue()).toBe('Léa Marchand')

  await dialog.getByLabel('Name').focus()
  // Beside the dialog.
  await page.mouse.click(5, 5)
  // Enter goes on typing.
  await page.getByRole('button', { name: 'Go on typing' }).press('Enter')
  expect(await focused(page)).toBe('name')
  await dialog.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('button', { name: 'Close without saving' }).click()
  await dialog.waitFor({ state: 'detached' })
})

test.each([
  ['laptop', { viewport: { width: 1366, height: 768 } }],
  ['phone', { viewport: { width: 390, height: 664 }, hasTouch: true, isMobile: true }],
])('has its button in view on a %s', async (_device, options) => {
  const { dialog } = await openDialog('Form dialog', options)
  // The box is measured from the top of the viewport, so its lower edge at `y + height` has to
  // stay below the viewport's height.
  const { y, height } = (await dialog.getByRole('button', { name: 'Save' }).boundingBox())!
  expect(y + height).toBeLessThan(options.viewport.height)
})

test('is filled by finger, with the phone’s own calendar', async () => {
  const { page, dialog } = await openDialog('Form dialog', {
    viewport: { width: 390, height: 664 },
    hasTouch: true,
    isMobile: true,
  })
  await dialog.getByLabel('Club').tap()
  await page.getByRole('option', { name: 'Arc Club de Aix 3' }).tap()
  expect(await dialog.getByLabel('Club').inputValue()).toBe('Arc Club de Aix 3')
  await dialog.getByText('Afternoon').tap()
  expect(await dialog.getByLabel('Afternoon').isChecked()).toBe(true)
  const born = (await dialog.getByLabel('Date of birth').boundingBox())!
  await page.touchscreen.tap(born.x + 20, born.y + 20)
  // A date input takes year-month-day whatever the language, while the visible field shows the
  // same day as 03/02/1999.
  await dialog.locator('[type=date]:focus').fill('1999-02-03')
  expect(await dialog.getByLabel('Date of birth').inputValue()).toBe('03/02/1999')
})

test('reads a file dropped on its place, and stays when one falls beside it', async () => {
  const page = await openPage()
  // Gives what `dispatchEvent` returns: false once a handler has prevented the default, which
  // would have the browser open the file. Without `cancelable` it would be true whatever the
  // handlers do, and without `bubbles` a drop on the inner `strong` would not reach its parents.
  const drop = (selector: string) =>
    page.locator(selector).evaluate((target) => {
      const dataTransfer = new DataTransfer()
      dataTransfer.items.add(new File(['MARCHAND;Aix\nBECKER;Birkenau'], 'archers.csv'))
      const event = new DragEvent('drop', { dataTransfer, bubbles: true, cancelable: true })
      return target.dispatchEvent(event)
    })
  expect(await drop('form')).toBe(false)
  expect(await drop('.mw-drop strong')).toBe(false)
  await page.getByText('2 lines need a correction').first().waitFor()
  expect(await page.locator('.mw-problems li').last().textContent()).toContain('Line 2')
})
