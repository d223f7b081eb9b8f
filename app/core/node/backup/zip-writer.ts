import { createReadStream, statSync } from 'node:fs'
import { crc32, deflateRawSync } from 'node:zlib'

export interface ZipEntry {
  name: string
  /** A file is read piece by piece, and stored as it is. */
  data: Uint8Array | string | { file: string }
  /** Never compressed. */
  store?: boolean
}

/** The headers hold sizes and offsets in 32 bits. */
const MOST_BYTES = 0xffff_ffff

const LOCAL_HEADER = 0x04034b50
const CENTRAL_HEADER = 0x02014b50
const END_RECORD = 0x06054b50

const VERSION = 20
const UTF8_NAMES = 0x0800
const STORED = 0
const DEFLATED = 8

/** Shorter data is not worth compressing. */
const SHORT_BYTES = 64

interface Content {
  method: number
  crc: number
  /** As written, and as it was. */
  sizes: [compressed: number, plain: number]
  parts: AsyncIterable<Uint8Array> | Iterable<Uint8Array>
}

/** Writes numbers of 2 and 4 bytes, one behind the other. */
function record(fields: readonly (readonly [size: 2 | 4, value: number])[], end: Uint8Array = new Uint8Array()) {
  const head = Buffer.alloc(fields.reduce((length, [size]) => length + size, 0))
  let at = 0
  for (const [size, value] of fields) at = head.writeUIntLE(value, at, size)
  return Buffer.concat([head, end])
}

async function readContent({ data, store }: ZipEntry): Promise<Content> {
  if (typeof data === 'object' && 'file' in data) {
    const { size } = statSync(data.file)
    if (size > MOST_BYTES) throw new Error('A ZIP archive holds no file of more than 4 GB')
    const read = () => createReadStream(data.file, { highWaterMark: 1 << 20 })
    let crc = 0
    for await (const part of read()) crc = crc32(part, crc)
    return { method: STORED, crc, sizes: [size, size], parts: read() }
  }
  const plain = Buffer.from(data as Uint8Array)
  const deflated = !store && plain.length > SHORT_BYTES ? deflateRawSync(plain, { level: 6 }) : plain
  const [method, written] = deflated.length < plain.length ? [DEFLATED, deflated] : [STORED, plain]
  return { method, crc: crc32(plain), sizes: [written.length, plain.length], parts: [written] }
}

/** Makes a ZIP archive, part by part: a database in it may be larger than the memory. */
export async function* createZip(entries: readonly ZipEntry[]): AsyncGenerator<Uint8Array> {
  const directory: Uint8Array[] = []
  let offset = 0
  for (const entry of entries) {
    const name = Buffer.from(entry.name)
    const { method, crc, sizes, parts } = await readContent(entry)
    const common = [
      [2, VERSION],
      [2, UTF8_NAMES],
      [2, method],
      // No time and no date.
      [4, 0],
      [4, crc],
      [4, sizes[0]],
      [4, sizes[1]],
      [2, name.length],
      [2, 0],
    ] as const
    const header = record([[4, LOCAL_HEADER], ...common], name)
    yield header
    yield* parts
    // Neither comment, disk number nor attributes.
    directory.push(
      record([[4, CENTRAL_HEADER], [2, VERSION], ...common, [2, 0], [2, 0], [2, 0], [4, 0], [4, offset]], name),
    )
    offset += header.length + sizes[0]
    if (offset > MOST_BYTES) throw new Error('A ZIP archive holds no more than 4 GB')
  }
  const central = Buffer.concat(directory)
  yield central
  yield record([
    [4, END_RECORD],
    [2, 0],
    [2, 0],
    [2, entries.length],
    [2, entries.length],
    [4, central.length],
    [4, offset],
    [2, 0],
  ])
}
