import type { FileContent } from '../files'

/** Later, every browser has begun to read it. */
const READ_MILLISECONDS = 2000

/** Hands a file over to the browser, which keeps it where its downloads go. */
export function saveFile({ name, type, bytes }: FileContent) {
  const href = URL.createObjectURL(new Blob([bytes as BlobPart], { type }))
  Object.assign(document.createElement('a'), { href, download: name }).click()
  setTimeout(() => URL.revokeObjectURL(href), READ_MILLISECONDS)
}
