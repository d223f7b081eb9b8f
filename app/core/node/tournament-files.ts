import type { Database } from '../db/database'
import { ownTables } from '../db/schema'
import type { ImportRules } from '../engine/tournament-files/import-rules'
import { buildTournamentExport, tournamentFileName } from '../engine/tournament-files/tournament-export'
import type { SentTournament, TournamentToImport } from '../engine/tournament-files/tournament-files.operations'
import { createTournamentImporter } from '../engine/tournament-files/tournament-importer'
import type { FileContent } from '../files'
import { compressExport, openTournamentFile } from './tournament-file'

/**
 * Ianseo has to read the file, too, and may stop at a table that it does not know: only what decided ties goes along,
 * where there is some.
 */
const isForIanseo = ([table, rows]: [string, object]) =>
  !(table in ownTables) || (table === 'QuTieBreakExtra' && Object.keys(rows).length > 0)

/** Competitions as files, over the database that the desktop's host or the web's server has. */
export function createTournamentFiles(db: Database, rules: ImportRules) {
  const importer = createTournamentImporter(db, rules)

  async function open({ file: { bytes }, kitTournament }: SentTournament) {
    if (!bytes.length) throw new Error(rules.refusals.empty)
    const file = await openTournamentFile(bytes, rules.acceptsPlain, { kitTournament })
    if (typeof file === 'string') throw new Error(rules.refusals[file])
    return file
  }

  return {
    preview: async (sent: SentTournament) => importer.preview(await open(sent), sent.targetCode),

    async importFile(sent: TournamentToImport) {
      const { targetCode, overrides = {}, setCurrent } = sent
      const code = String(overrides.code ?? targetCode ?? '')
      return importer.importFile(await open(sent), { code, overrides, setCurrent })
    },

    async exportFile(tournamentId: number, { complete }: { complete?: boolean } = {}): Promise<FileContent> {
      const whole = await buildTournamentExport(db, tournamentId, { complete })
      const payload = Object.fromEntries(Object.entries(whole).filter(isForIanseo)) as typeof whole
      return {
        name: tournamentFileName(payload.Tournament),
        type: 'application/octet-stream',
        bytes: await compressExport(payload),
      }
    },
  }
}
