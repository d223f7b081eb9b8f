import type { FileContent } from '../../files'
import { get, operationsOf, post } from '../operations/declare'
import { file, text } from '../operations/fields'

/** A federation's list of licensed archers, as its user chose it. */
export interface SentLicenceList {
  /** The country whose list it replaces; FRA without one. */
  iocCode?: string
  file?: FileContent
  /** In place of the file, for programs that send no forms. */
  fileName?: string
  fileContentBase64?: string
}

export interface ImportedLicenceList {
  ok: true
  iocCode: string
  fileName: string
  insertedCount: number
  /** How many archers of the file lacked a licence or a name. */
  skippedCount: number
  deletedScope: string
  /** How long it took from the file to the last row. */
  durationMs: number
}

/** How far the import that runs has come, in archers. */
export interface ListProgress {
  stage: 'reading' | 'writing'
  done: number
  total: number
}

/** The licence base as the files of federations. */
export interface ArcherFilesApi {
  importArchersFile(sent: SentLicenceList): Promise<ImportedLicenceList>
  getImportProgress(): Promise<ListProgress | undefined>
}

const right = 'marwen.registrations'

export const archerFileOperations = operationsOf<ArcherFilesApi>()({
  importArchersFile: post('/lookup/archers/import', {
    summary: "Replace a country's archers in the licence base by those of a federation's list",
    description: 'The list is JSON, compressed as zlib, gzip or deflate, or not at all.',
    right,
    megabytes: 128,
    takes: {
      iocCode: text({ default: 'FRA' }),
      file: file(),
      fileName: text(),
      fileContentBase64: text({ description: 'The file in base64, where none is sent' }),
    },
  }),

  getImportProgress: get('/lookup/archers/import', {
    summary: 'Tell how far the import of a list has come, while one runs',
    right,
    optional: true,
  }),
})
