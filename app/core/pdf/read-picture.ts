import { imageMime } from '../engine/images'
import type { FileContent } from '../files'
import type { Picture } from './pictures'

const DOTS_PER_MILLIMETRE = 300 / 25.4

/** Not by `decode`: a page behind another window may wait for it for good. */
const load = (address: string) =>
  new Promise<HTMLImageElement | undefined>((resolve) => {
    const image = new Image()
    image.onload = () => resolve(image)
    image.onerror = () => resolve(undefined)
    image.src = address
  })

/**
 * Draws an image anew, since the document's file takes few kinds of them, and breaks on a damaged one. It has as many
 * pixels as can be printed in a room of so many millimetres; nothing comes of what the browser cannot read.
 */
export async function readPicture(
  { bytes, type }: Pick<FileContent, 'bytes' | 'type'>,
  width: number,
  height: number,
): Promise<Picture | undefined> {
  const address = URL.createObjectURL(new Blob([bytes as BlobPart], { type }))
  try {
    const image = await load(address)
    if (!image?.naturalWidth || !image.naturalHeight) return undefined
    const room = Math.min(width / image.naturalWidth, height / image.naturalHeight) * DOTS_PER_MILLIMETRE
    // A drawing has no pixels of its own.
    const scale = type.startsWith('image/svg') ? room : Math.min(1, room)
    const canvas = document.createElement('canvas')
    canvas.width = Math.max(1, Math.round(image.naturalWidth * scale))
    canvas.height = Math.max(1, Math.round(image.naturalHeight * scale))
    canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
    // A photo would be large as a PNG, and a logo would lose its clear ground as anything else.
    const format = imageMime(bytes) === 'image/jpeg' ? 'image/jpeg' : 'image/png'
    return { uri: canvas.toDataURL(format, 0.9), width: canvas.width, height: canvas.height }
  } finally {
    URL.revokeObjectURL(address)
  }
}
