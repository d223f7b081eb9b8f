import { isRecord } from './records'

/** A file with all that is in it, as it travels between screens, stores and the web's API. */
export interface FileContent {
  name: string
  /** Its media type, such as "image/png". */
  type: string
  bytes: Uint8Array
}

export const isFileContent = (value: unknown): value is FileContent =>
  isRecord(value) && value.bytes instanceof Uint8Array

/** What the user chose or dropped. */
export const contentOf = async (file: File): Promise<FileContent> => ({
  name: file.name,
  type: file.type,
  bytes: new Uint8Array(await file.arrayBuffer()),
})

/** Where Windows-1252 has signs, Unicode has none, and some versions of Node know that name alone. */
const WINDOWS_SIGNS = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

/** A text file as programs save it: in UTF-8, else as spreadsheet programs on Windows do, who have two ways. */
export function textIn(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes)
  } catch {
    const text = new TextDecoder('windows-1252').decode(bytes)
    return text.replace(/[\x80-\x9f]/g, (sign) => WINDOWS_SIGNS[sign.charCodeAt(0) - 0x80]!)
  }
}

/** The header that gives a file its name, whatever letters that has. Older programs read the first one. */
export const dispositionOf = (name: string) =>
  `attachment; filename="${name.replace(/[^ !#-~]/g, '_')}"; filename*=UTF-8''${encodeURIComponent(name)}`

export const nameIn = (disposition: string | null) =>
  decodeURIComponent(/filename\*=UTF-8''([^;]+)/.exec(disposition ?? '')?.[1] ?? '')
