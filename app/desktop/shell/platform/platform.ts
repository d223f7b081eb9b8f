import type { SaveDialogOptions } from '../../../core/platform/desktop-api'

export interface FileDialog {
  kind: 'open' | 'folder' | 'save'
  title: string
  /** Where the dialog begins, and the file name that it proposes there. */
  folder: string
  name: string
  multiple: boolean
  filters: NonNullable<SaveDialogOptions['filters']>
}

/** What the host needs of an operating system. */
export interface Platform {
  /** Where programs keep their data for this user. */
  dataFolder(): string
  /** The program that opens an address in whatever the user has for it, with its first arguments. */
  linkOpener: readonly [program: string, ...args: string[]]
  /** The paths that the user chose; none when the dialog was cancelled. */
  chooseFiles(dialog: FileDialog): Promise<string[]>
}
