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

/** The header that gives a file its name, whatever letters that has. Older programs read the first one. */
export const dispositionOf = (name: string) =>
  `attachment; filename="${name.replace(/[^ !#-~]/g, '_')}"; filename*=UTF-8''${encodeURIComponent(name)}`

export const nameIn = (disposition: string | null) =>
  decodeURIComponent(/filename\*=UTF-8''([^;]+)/.exec(disposition ?? '')?.[1] ?? '')
