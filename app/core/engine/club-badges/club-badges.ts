import { strFromU8, strToU8, Unzlib, unzlibSync, zlibSync } from 'fflate'
import type { FlagsRow } from '../../db/schema'
import type { FileContent } from '../../files'
import { bytesToBase64, decodeBase64, imageMime } from '../images'

/** The columns that hold the image: one a JPEG or PNG as base64, the other a compressed SVG. */
type BadgeColumns = Pick<FlagsRow, 'FlJPG' | 'FlSVG'>

/** Far more than any drawing takes. A small one from elsewhere could inflate to any size. */
const MOST_BYTES = 10_000_000
/** Is inflated at once, to a thousand times as much at worst. */
const PART = 4096

function requireSize(bytes: Uint8Array) {
  let size = 0
  const measured = new Unzlib((part) => {
    size += part.length
    if (size > MOST_BYTES) throw new RangeError('This drawing is too large')
  })
  for (let start = 0; start < bytes.length; start += PART) measured.push(bytes.subarray(start, start + PART))
}

/** Some programs store their drawings uncompressed. */
function inflated(bytes: Uint8Array): Uint8Array {
  try {
    requireSize(bytes)
    return unzlibSync(bytes)
  } catch {
    return bytes
  }
}

/** SQLite answers text for what was stored as text. */
const bytesOf = (value: Uint8Array | string) => (typeof value === 'string' ? strToU8(value) : value)

export function badgeImage({ FlJPG, FlSVG }: BadgeColumns): Pick<FileContent, 'type' | 'bytes'> | undefined {
  const photo = bytesOf(FlJPG)
  if (photo.length) return { type: 'image/jpeg', bytes: decodeBase64(strFromU8(photo, true)) ?? photo }
  const drawing = bytesOf(FlSVG)
  if (drawing.length) return { type: 'image/svg+xml; charset=utf-8', bytes: inflated(drawing) }
}

const EMPTY = new Uint8Array()

export type BadgeFormat = 'jpg' | 'png' | 'svg'

/** What the file is, whatever its name says; nothing where it is no image for a badge. */
export function badgeFormat(file: Uint8Array): BadgeFormat | undefined {
  const mime = imageMime(file)
  if (mime === 'image/jpeg') return 'jpg'
  if (mime === 'image/png') return 'png'
  const text = strFromU8(file)
  // Networks that want a sign-in answer a page of theirs, which may have drawings in it.
  return /<svg[\s>]/i.test(text) && !/<html[\s>]/i.test(text) ? 'svg' : undefined
}

/** A new image takes the place of the old one, whichever column that stands in. */
export const badgeColumns = (file: Uint8Array, format: BadgeFormat): BadgeColumns =>
  format === 'svg' ? { FlJPG: EMPTY, FlSVG: zlibSync(file) } : { FlJPG: strToU8(bytesToBase64(file)), FlSVG: EMPTY }
