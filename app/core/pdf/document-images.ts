/*
 * Two walks over `content` share one recursive helper. The first collects the data URIs with the
 * largest room each is shown in, and drops the copies it makes. Then the pictures are read in
 * parallel, and the second walk puts the new names in place of the URIs. The maps `rooms` and
 * `names`, both keyed by data URI, carry the results from step to step.
 */
import type { Block, DocumentDescription, ImageBlock } from './description'
import { MM } from './documents/text-width'
import { readPicture } from './read-picture'

/** No image is printed larger. */
const A4 = { width: 595, height: 842 }

type Change = (image: ImageBlock) => Block

/** The block with another one in place of each image in it. */
function changeImages(block: Block, change: Change): Block {
  const changed = (part: Block) => changeImages(part, change)
  if ('image' in block) return change(block)
  // Containers are copied, not changed in place, so the caller's description stays as it was.
  if ('stack' in block) return { ...block, stack: block.stack.map(changed) }
  if ('columns' in block) return { ...block, columns: block.columns.map(changed) }
  if (!('table' in block)) return block
  return { ...block, table: { ...block.table, body: block.table.body.map((row) => row.map(changed)) } }
}

async function fileIn(dataUri: string) {
  const file = await (await fetch(dataUri)).blob()
  return { type: file.type, bytes: new Uint8Array(await file.arrayBuffer()) }
}

/**
 * The document with each image that its blocks bring along once, under a name and as its file can hold it. It goes
 * without those that cannot be read.
 */
export async function withReadImages(description: DocumentDescription): Promise<DocumentDescription> {
  const rooms = new Map<string, { width: number; height: number }>()
  const isOwn = ({ image }: ImageBlock) => image.startsWith('data:')
  for (const block of description.content) {
    changeImages(block, (image) => {
      // A width of 'auto' or '*' gives NaN here and so falls back to the paper's width.
      const [width, height] = image.fit ?? [Number(image.width) || A4.width, image.height ?? A4.height]
      const known = rooms.get(image.image) ?? { width: 0, height: 0 }
      // A picture shown at 100 by 50 and at 60 by 80 is read once for 100 by 80, so it suffices
      // for both.
      const room = { width: Math.max(known.width, width), height: Math.max(known.height, height) }
      if (isOwn(image)) rooms.set(image.image, room)
      return image
    })
  }
  if (!rooms.size) return description

  const images = { ...description.images }
  const names = new Map<string, string>()
  await Promise.all(
    [...rooms].map(async ([dataUri, { width, height }], index) => {
      const picture = await readPicture(await fileIn(dataUri), width / MM, height / MM)
      if (!picture) return
      names.set(dataUri, `image-${index}`)
      images[`image-${index}`] = picture.uri
    }),
  )
  const named: Change = (block) => {
    if (!isOwn(block)) return block
    const name = names.get(block.image)
    // An empty text keeps the place in the list of blocks where a picture could not be read.
    return name ? { ...block, image: name } : { text: '', absolutePosition: block.absolutePosition }
  }
  return { ...description, images, content: description.content.map((block) => changeImages(block, named)) }
}
