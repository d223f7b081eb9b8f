import type { Page, PageScreenshotOptions } from 'playwright-core'
import { indexedPng } from './indexed-png'

/** By then, whatever is read or fades in stands still. */
const SETTLED_MS = 1000

/** The browser reads its own pictures. */
const pixelsOf = (page: Page, png: Buffer) =>
  page.evaluate(
    async (address) => {
      const image = new Image()
      image.src = address
      await image.decode()
      const { width, height } = image
      const context = new OffscreenCanvas(width, height).getContext('2d')!
      context.drawImage(image, 0, 0)
      return { width, height, pixels: new Uint32Array(context.getImageData(0, 0, width, height).data.buffer) }
    },
    `data:image/png;base64,${png.toString('base64')}`,
  )

/** What the page shows, or a part of it, as a small file. */
export async function takePicture(page: Page, clip?: PageScreenshotOptions['clip']) {
  await page.waitForTimeout(SETTLED_MS)
  return indexedPng(await pixelsOf(page, await page.screenshot({ clip })))
}
