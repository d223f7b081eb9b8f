import { prepareZXingModule, type ReaderOptions, readBarcodes } from 'zxing-wasm/reader'
import engine from 'zxing-wasm/reader/zxing_reader.wasm?url'

/** Those that score cards, targets, devices and phones show. With more kinds, half a bar code passes for another. */
const OPTIONS: ReaderOptions = { formats: ['QRCode', 'Code39', 'Code128'], maxNumberOfSymbols: 1 }

let loading: Promise<unknown> | undefined

/** Loads the engine, so that it is there when the network is not. After a failure, the next call tries again. */
export function loadCodeReader(): Promise<unknown> {
  loading ??= prepareZXingModule({ overrides: { locateFile: () => engine }, fireImmediately: true }).catch((error) => {
    loading = undefined
    throw error
  })
  return loading
}

/** The text of a bar code or QR code in a picture, if one can be read. */
export async function readCode(picture: ImageData): Promise<string | undefined> {
  const [found] = await readBarcodes(picture, OPTIONS)
  return found?.text.trim() || undefined
}
