import type { FileContent } from '../../files'
import { type Fields, parseRecord, recordOf } from '../../records'
import { ACL_READ_WRITE } from '../access/access-rules'
import { get, operationsOf, post } from '../operations/declare'
import { file, kind, positive, text } from '../operations/fields'
import type { TournamentDetails } from '../tournaments/tournament-details'
import type { ImportReport } from './import-report'
import type { ImportPreview } from './tournament-importer'

/** A file from outside, and the code that its user wants for the competition in place of the file's own. */
export interface SentTournament {
  file: FileContent
  targetCode?: string
  /** Of the competitions in a recovery kit, the id of the one that is meant; the latest where none is named. */
  kitTournament?: number
}

export interface TournamentToImport extends SentTournament {
  /** In what the competition is to differ from the file. */
  overrides?: Fields
  /** Whether it becomes the current one, as it does unless told otherwise. */
  setCurrent?: boolean
}

/** Competitions as Ianseo's tournament files. */
export interface TournamentFilesApi {
  previewIanseoImport(sent: SentTournament): Promise<ImportPreview>
  importIanseoTournament(sent: TournamentToImport): Promise<TournamentDetails & { _import: ImportReport }>
  exportIanseoTournament(tournamentId: number, asked?: { complete?: boolean }): Promise<FileContent>
}

const right = 'marwen.tournaments'

const sent = {
  file: file('Missing uploaded file'),
  targetCode: text({ description: 'The code of the new competition, where it is not to be that of the file' }),
  kitTournament: positive({
    description:
      'Of the competitions in a recovery kit, the id of the one that is meant; the latest where none is named',
  }),
}

/** Other programs have several words for it, and take any further one for no. */
const chosen = kind({ type: 'boolean' }, (given) => /^(1|true|on|yes)$/i.test(String(given)))

/** A form holds a record as JSON. */
const sentRecord = kind({ type: 'object' }, (given) =>
  typeof given === 'string' ? parseRecord(given) : recordOf(given),
)

export const tournamentFileOperations = operationsOf<TournamentFilesApi>()({
  previewIanseoImport: post('/tournaments/import/ianseo/preview', {
    summary: "Tell what one of Ianseo's tournament files holds",
    right,
    megabytes: 1024,
    takes: sent,
  }),

  importIanseoTournament: post('/tournaments/import/ianseo', {
    summary: "Create a competition from one of Ianseo's tournament files",
    description: '`_import` tells by table what was taken over.',
    right,
    megabytes: 1024,
    takes: {
      ...sent,
      overrides: sentRecord({ description: 'Fields in which the competition is to differ from the file' }),
      setCurrent: chosen({ default: true }),
    },
  }),

  // The file holds what the desk and the scoring devices keep to themselves.
  exportIanseoTournament: get('/tournaments/#tournamentId/export/ianseo', {
    summary: "Read a competition as one of Ianseo's tournament files",
    right,
    level: ACL_READ_WRITE,
    takes: { complete: chosen({ description: "With the archers' photos and the flags of their clubs" }) },
    file: true,
  }),
})
