import type { Database } from '../db/database'
import type { ImportRules } from '../engine/tournament-files/import-rules'
import { buildTournamentExport, tournamentFileName } from '../engine/tournament-files/tournament-export'
import type { SentTournament, TournamentToImport } from '../engine/tournament-files/tournament-files.operations'
import { createTournamentImporter } from '../engine/tournament-files/tournament-importer'
import type { FileContent } from '../files'
import { compressExport, openTournamentFile } from './tournament-file'

/** Competitions as files, over the database that the desktop's host or the web's server has. */
export function createTournamentFiles(db: Database, rules: ImportRules) {
  const importer = createTournamentImporter(db, rules)

  async function open({ bytes }: FileContent) {
    if (!bytes.length) throw new Error(rules.refusals.empty)
    const file = await openTournamentFile(bytes, rules.acceptsPlain)
    if (typeof file === 'string') throw new Error(rules.refusals[file])
    return file
  }

  return {
    preview: async ({ file, targetCode }: SentTournament) => importer.preview(await open(file), targetCode),

    async importFile({ file, targetCode, overrides = {}, setCurrent }: TournamentToImport) {
      const code = String(overrides.code ?? targetCode ?? '')
      return importer.importFile(await open(file), { code, overrides, setCurrent })
    },

    async exportFile(tournamentId: number, { complete }: { complete?: boolean } = {}): Promise<FileContent> {
      const payload = await buildTournamentExport(db, tournamentId, { complete })
      return {
        name: tournamentFileName(payload.Tournament),
        type: 'application/octet-stream',
        bytes: await compressExport(payload),
      }
    },
  }
}
