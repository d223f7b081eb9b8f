import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import type { Block } from '../../app/core/pdf/description'
import { plainShapes } from '../../app/core/pdf/library/plain-shapes'

const engine = fileURLToPath(import.meta.resolve('zxing-wasm/reader/zxing_reader.wasm'))
prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(readFileSync(engine)).buffer } })

/** Pixels to the point: 300 to the inch. */
const SCALE = 300 / 72
const [WIDTH, HEIGHT] = [Math.ceil(595 * SCALE), Math.ceil(842 * SCALE)]

/** The bar codes and QR codes among the black shapes of a first page, as a reader finds them on paper. */
export async function codesOn(content: readonly Block[]): Promise<string[]> {
  const data = new Uint8ClampedArray(4 * WIDTH * HEIGHT).fill(255)
  const next = content.findIndex(({ pageBreak }) => pageBreak)
  for (const block of content.slice(0, next > 0 ? next : undefined)) {
    for (const shape of 'canvas' in block ? block.canvas.flatMap(plainShapes) : []) {
      if (shape.type !== 'rect' || shape.color !== '#000000') continue
      const [left, top, right, bottom] = [shape.x, shape.y, shape.x + shape.w, shape.y + shape.h].map((side) =>
        Math.round(side * SCALE),
      ) as [number, number, number, number]
      for (let y = top; y < bottom; y++) {
        for (let x = left; x < right; x++) data.fill(0, 4 * (y * WIDTH + x), 4 * (y * WIDTH + x) + 3)
      }
    }
  }
  const page = { data, width: WIDTH, height: HEIGHT, colorSpace: 'srgb' as const }
  const found = await readBarcodes(page as ImageData, { formats: ['Code39', 'QRCode'], maxNumberOfSymbols: 50 })
  return found.map(({ text }) => text).sort()
}

/** The QR codes in a picture of a page. */
export async function qrCodesIn(picture: Uint8Array): Promise<string[]> {
  const found = await readBarcodes(picture, { formats: ['QRCode'] })
  return found.map(({ text }) => text).sort()
}
