const SMALLEST_SIDE = 32
const ATTEMPTS = 10
/** Each attempt is that much smaller than the one before. */
const STEP = 0.75

interface ResizedImage {
  file: File
  /** Whether it takes no more than it may. */
  fits: boolean
}

async function decode(file: File): Promise<ImageBitmap> {
  try {
    return await createImageBitmap(file)
  } catch {
    throw new Error('image_load_failed')
  }
}

function drawScaled(image: ImageBitmap, scale: number) {
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(SMALLEST_SIDE, Math.round(image.width * scale))
  canvas.height = Math.max(SMALLEST_SIDE, Math.round(image.height * scale))
  canvas.getContext('2d')!.drawImage(image, 0, 0, canvas.width, canvas.height)
  return canvas
}

/** Makes an image smaller, by its pixels alone, until its file fits: a lower quality would blur a logo. */
export async function resizeImageFileToFit(file: File, maxBytes: number): Promise<ResizedImage> {
  const image = await decode(file)
  // Anything else than these would come out as a PNG.
  const type = file.type === 'image/jpg' ? 'image/jpeg' : file.type
  let smallest = file
  try {
    for (let attempt = 0; attempt < ATTEMPTS; attempt++) {
      const canvas = drawScaled(image, STEP ** attempt)
      const encoded = await new Promise<Blob | null>((answer) => canvas.toBlob(answer, type))
      if (encoded) smallest = new File([encoded], file.name, { type })
      const fits = encoded !== null && encoded.size <= maxBytes
      if (fits || Math.max(canvas.width, canvas.height) <= SMALLEST_SIDE) return { file: smallest, fits }
    }
    return { file: smallest, fits: false }
  } finally {
    image.close()
  }
}
