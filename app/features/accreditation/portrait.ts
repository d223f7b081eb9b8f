const WIDTH = 360
const HEIGHT = 480
const QUALITY = 0.82

/** The part of a picture that a portrait of 3 to 4 takes, in its middle. */
export function portraitRegion(width: number, height: number) {
  const w = Math.min(width, (height * 3) / 4)
  const h = (w * 4) / 3
  return { x: (width - w) / 2, y: (height - h) / 2, w, h }
}

/** The portrait as a JPEG, small enough to be printed and kept for everybody. */
export function cropPortrait(source: CanvasImageSource, width: number, height: number): string {
  const { x, y, w, h } = portraitRegion(width, height)
  const canvas = document.createElement('canvas')
  Object.assign(canvas, { width: WIDTH, height: HEIGHT })
  const context = canvas.getContext('2d')!
  // Pictures may be transparent, a JPEG is black there.
  context.fillStyle = '#fff'
  context.fillRect(0, 0, WIDTH, HEIGHT)
  context.drawImage(source, x, y, w, h, 0, 0, WIDTH, HEIGHT)
  return canvas.toDataURL('image/jpeg', QUALITY)
}

/** A portrait from a file; fails where that is no picture. */
export async function portraitIn(file: Blob): Promise<string> {
  const picture = await createImageBitmap(file)
  try {
    return cropPortrait(picture, picture.width, picture.height)
  } finally {
    picture.close()
  }
}
