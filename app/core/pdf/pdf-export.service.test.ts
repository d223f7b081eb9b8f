/*
 * Runs the export service in a browser page with its own drawing engine and checks how a document
 * reaches the user. The page script offers a button that exports, and `drawImages`, which gives
 * back the bytes of a PDF. The button leaves the outcome in the document's title, either the mode
 * or the error's message, and the tests read it there.
 */
import { expect, test } from 'vitest'
import { usePage } from '../../../tests/support/page'

/**
 * The service gets `i18n` alone, which is enough because `exportDocument` and `documentBytes` read
 * nothing from the store. `describe` waits on a promise whose two ends lie on `window`, so a test
 * decides how long the progress bar stays and whether the description succeeds.
 */
const { openPage } = usePage(`
  import { createPdfExportService } from '/core/pdf/pdf-export.service.ts'
  import { buildRegistrationReportBase } from '/core/pdf/documents/report-frame.ts'

  const i18n = { t: (key, given, text) => text ?? given, getLocale: () => 'en' }
  const service = createPdfExportService({ i18n })
  const describe = async () => {
    await new Promise((resolve, reject) => Object.assign(window, { answer: resolve, fail: reject }))
    const description = buildRegistrationReportBase({ title: 'Archers', labels: { generatedBy: 'Marwen' }, content: [] })
    return { description, filename: 'archers.pdf' }
  }

  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 30 20"><circle cx="15" cy="10" r="8"/></svg>'
  const GIF = 'R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7'
  const images = ['image/svg+xml;base64,' + btoa(drawing), 'image/gif;base64,' + GIF, 'image/png;base64,iVBORw0KGgo=']
  window.drawImages = async () => {
    const content = [...images, ...images].map((image) => ({ image: 'data:' + image, fit: [90, 60] }))
    const report = buildRegistrationReportBase({ title: 'Badges', labels: { generatedBy: 'Marwen' }, content })
    return [...(await service.documentBytes(report, 'badges.pdf')).bytes]
  }

  const button = document.body.appendChild(document.createElement('button'))
  button.onclick = async () => {
    const shown = service.exportDocument('Archers', describe)
    document.title = await shown.then(({ mode }) => mode, ({ message }) => message)
  }
`)

test('shows a document in the window that opened at the click, or closes that again', async () => {
  const page = await openPage()
  async function click() {
    // Listening starts before the click, or the event could pass unheard.
    const opened = page.waitForEvent('popup')
    await page.getByRole('button').click()
    return opened
  }
  const shown = await click()
  await shown.getByRole('progressbar', { name: 'Archers' }).waitFor()
  await page.evaluate('answer()')
  await shown.waitForURL(/^blob:/)
  await page.waitForFunction(() => document.title === 'open')

  const failed = await click()
  const closed = failed.waitForEvent('close')
  // The error closes the window and still reaches the caller, whose message becomes the title.
  await page.evaluate("fail(new Error('Nobody answers'))")
  await closed
  await page.waitForFunction(() => document.title === 'Nobody answers')
})

test('downloads a document where no window may open', async () => {
  const page = await openPage()
  // A browser that blocks a window answers `null` too. The progress bar is then looked for in the
  // page itself.
  await page.evaluate('window.open = () => null')
  await page.getByRole('button').click()
  await page.getByRole('progressbar', { name: 'Archers' }).waitFor()
  const downloaded = page.waitForEvent('download')
  await page.evaluate('answer()')
  expect((await downloaded).suggestedFilename()).toBe('archers.pdf')
  await page.waitForFunction(() => document.title === 'download')
  expect(await page.getByRole('progressbar').count()).toBe(0)
})

test('draws images of any kind, each once, and does without a damaged one', async () => {
  const page = await openPage()
  // One character for each byte, so that a pattern can search a binary file.
  const file = new TextDecoder('latin1').decode(Uint8Array.from(await page.evaluate<number[]>('drawImages()')))
  const sizes = [...file.matchAll(/\/Subtype \/Image\s[^>]*?\/Width (\d+)/g)].map(([, width]) => Number(width))
  // The drawing comes out as sharp as it is printed. Each has a mask beside it.
  expect(new Set(sizes)).toEqual(new Set([375, 1]))
  // Six images go in, three different ones twice each. The damaged one leaves nothing, and the
  // other two give a picture and a mask each: 2 × 2 = 4. Were repeats drawn again, there would be
  // 8.
  expect(sizes).toHaveLength(4)
})
