import type { FileContent } from '../files'
import { sendPageEvent } from '../page-events'
import { hearOnce } from './second-press'

/** Later, every browser has begun to read it. */
const READ_MILLISECONDS = 2000

/** Those that this page has saved: browsers keep the next one of the same name beside them, under another. */
const saved = new Set<string>()

/** Hands a file over to the browser, which keeps it where its downloads go. A notice says so, below the title. */
export function saveFile({ name, type, bytes }: FileContent, title?: string) {
  hearOnce()
  const href = URL.createObjectURL(new Blob([bytes as BlobPart], { type }))
  Object.assign(document.createElement('a'), { href, download: name }).click()
  setTimeout(() => URL.revokeObjectURL(href), READ_MILLISECONDS)
  sendPageEvent('marwen:file-saved', { name, title, isAgain: saved.has(name) })
  saved.add(name)
}

/** A file as the builders of exports make it. */
interface ExportedFile {
  filename: string
  mimeType: string
  content?: string
  bytes?: Uint8Array
}

export const saveExport = ({ filename, mimeType, content, bytes }: ExportedFile, title?: string) =>
  saveFile({ name: filename, type: mimeType, bytes: bytes ?? new TextEncoder().encode(content) }, title)
