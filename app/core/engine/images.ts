import type { FileContent } from '../files'
import { binaryOf, bytesOf } from './settings/serialized'

const SIGNATURES = [
  ['image/jpeg', [0xff, 0xd8, 0xff]],
  ['image/png', [0x89, 0x50, 0x4e, 0x47]],
  ['image/gif', [0x47, 0x49, 0x46, 0x38]],
] as const

/** The type of an image by its first bytes; none for anything else. */
export const imageMime = (bytes: Uint8Array) =>
  SIGNATURES.find(([, signature]) => signature.every((byte, index) => bytes[index] === byte))?.[0]

export const bytesToBase64 = (bytes: Uint8Array) => btoa(binaryOf(bytes))

export function decodeBase64(text: string): Uint8Array | undefined {
  const digits = text.replace(/\s/g, '')
  return /^[a-z\d+/]+={0,2}$/i.test(digits) && digits.length % 4 !== 1 ? bytesOf(atob(digits)) : undefined
}

/** The image that a column holds: as bytes, or as the base64 text that Ianseo uses for flags and others once used. */
export function ianseoImageBytes(value: Uint8Array | string | null): Uint8Array | undefined {
  const bytes = typeof value === 'string' ? bytesOf(value) : value
  if (!bytes?.length) return undefined
  if (imageMime(bytes)) return bytes
  const decoded = decodeBase64(new TextDecoder('latin1').decode(bytes))
  return decoded && imageMime(decoded) ? decoded : undefined
}

/** The image for a page or document; empty where the value holds none. */
export function ianseoImageDataUri(value: Uint8Array | string | null | undefined): string {
  const bytes = ianseoImageBytes(value ?? null)
  return bytes ? `data:${imageMime(bytes)};base64,${bytesToBase64(bytes)}` : ''
}

/** An image that a setting keeps, as the file that can be uploaded as a logo; none where the setting holds no image. */
export function logoInDataUri(dataUri: string): FileContent | undefined {
  const bytes = ianseoImageBytes(dataUri.replace(/^data:[^,]*;base64,/, ''))
  return bytes && { name: 'logo', type: imageMime(bytes)!, bytes }
}
