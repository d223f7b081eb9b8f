import { crc32, deflateSync } from 'node:zlib'

const COLOURS = 64
/** Colours that are closer than this look the same. */
const CLOSE = 200
const CHANNELS = [0, 8, 16]
const INDEXED = 3

export interface Pixels {
  width: number
  height: number
  /** Each pixel as one number: red in its lowest byte, then green and blue. */
  pixels: Uint32Array
}

const distance = (one: number, other: number) =>
  CHANNELS.reduce((total, by) => total + (((one >> by) & 255) - ((other >> by) & 255)) ** 2, 0)

/** The colours that a screen has most of, and for each of the others the nearest of those. */
function choosePalette(pixels: Uint32Array) {
  const counts = new Map<number, number>()
  for (const colour of pixels) counts.set(colour, (counts.get(colour) ?? 0) + 1)
  const palette: number[] = []
  for (const [colour] of [...counts].sort(([, one], [, other]) => other - one)) {
    if (palette.length < COLOURS && palette.every((each) => distance(colour, each) > CLOSE)) palette.push(colour)
  }
  const nearest = (colour: number) =>
    palette.reduce((best, each, index) => (distance(colour, each) < distance(colour, palette[best]!) ? index : best), 0)
  return { palette, indexes: new Map([...counts.keys()].map((colour) => [colour, nearest(colour)])) }
}

function chunk(type: string, content: Uint8Array) {
  const body = Buffer.concat([Buffer.from(type), content])
  const [length, checksum] = [Buffer.alloc(4), Buffer.alloc(4)]
  length.writeUInt32BE(content.length)
  checksum.writeUInt32BE(crc32(body))
  return Buffer.concat([length, body, checksum])
}

/** A PNG of few colours: of a screen, it has a third of the bytes and looks the same. */
export function indexedPng({ width, height, pixels }: Pixels): Buffer {
  const { palette, indexes } = choosePalette(pixels)
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, INDEXED, 0, 0, 0])
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  // Each line begins with its filter: none.
  const lines = Buffer.alloc((width + 1) * height)
  for (const [at, colour] of pixels.entries()) lines[at + Math.floor(at / width) + 1] = indexes.get(colour)!
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk('PLTE', Buffer.from(palette.flatMap((colour) => CHANNELS.map((by) => (colour >> by) & 255)))),
    chunk('IDAT', deflateSync(lines, { level: 9 })),
    chunk('IEND', Buffer.alloc(0)),
  ])
}
