import type { Database } from '../../db/database'
import { badRequest, codedError } from '../../errors'
import type { FileContent } from '../../files'
import { rankWaiting } from '../finals/waiting-events'
import { JUDGE_TYPES } from '../tournaments/official-input'
import { buildResultsPublishPayload, type ResultsPayload } from './catalogue'
import { buildFederationFile } from './federation-file'
import { levelNamed } from './federation-levels'
import type { FederationReport } from './federation-report'
import { judgeCodes, readFederationTables, readOfficials, usualLevel } from './federation-tables'
import { buildLiveSnapshot, type LiveSnapshot } from './live-snapshot'
import { type Published, versionOf } from './online-places'
import { notePublished, readOnline } from './online-places.store'
import { readPublishedTables, readSnapshotTables } from './published-tables'

/** What the federation's file calls the program that wrote it. */
const DESKTOP_VERSION = 'STABLE.2026-03-01.rev-183'
export const WEB_VERSION = 'Marwen.ffta-export'

/** What leaves the competition for the federation and for outside services, each as it is at one moment. */
export function createPublicationStore(db: Database, version = DESKTOP_VERSION) {
  /** Without a level, that of most competitions. */
  async function build(tournamentId: number, lev?: string) {
    if (tournamentId <= 0) throw badRequest('Invalid tournament id')
    const asked = lev === undefined ? undefined : levelNamed(lev)
    if (lev !== undefined && !asked) throw badRequest('Invalid competition level')
    await rankWaiting(db, tournamentId)
    return db.exclusive(async (db) => {
      const tables = await readFederationTables(db, tournamentId)
      const officials = await readOfficials(db, tournamentId)
      const level = asked ?? usualLevel(tables)
      return {
        level,
        hasResponsibleJudge: officials.some(({ TiType }) => TiType === JUDGE_TYPES.responsible),
        ...buildFederationFile(tables, judgeCodes(officials), level, version),
      }
    })
  }

  async function federationFile(tournamentId: number, lev: string) {
    const { name, text, hasResponsibleJudge, exported, leftOut } = await build(tournamentId, lev)
    if (!hasResponsibleJudge) {
      const message = 'A responsible judge is required to export FFTA results.'
      throw codedError('MISSING_RESPONSIBLE_JUDGE', message, { status: 422 })
    }
    return {
      file: { name, type: 'text/plain;charset=utf-8', bytes: new TextEncoder().encode(text) },
      exported,
      withoutScore: leftOut.filter(({ reason }) => reason === 'noScore').length,
    }
  }

  return {
    /** Says who is missing in the federation's file, and who has no place there. */
    async checkFftaResults(tournamentId: number, { lev }: { lev?: string } = {}): Promise<FederationReport> {
      const { name, text, ...report } = await build(tournamentId, lev)
      return report
    },

    federationFile,

    /** The results for the online catalogue. Whoever opposes publication has no name in them. */
    readPublished: (tournamentId: number): Promise<ResultsPayload> =>
      db.exclusive(async (db) => buildResultsPublishPayload(await readPublishedTables(db, tournamentId))),

    /** The results for the page on which spectators follow the competition. */
    readSnapshot: (tournamentId: number): Promise<LiveSnapshot> =>
      db.exclusive(async (db) => buildLiveSnapshot(await readSnapshotTables(db, tournamentId))),

    notePublished: (tournamentId: number, published: Published) =>
      db.exclusive((db) => notePublished(db, tournamentId, published), `published/${tournamentId}`),

    /** Tells of all that is online whether it is as it would be published now. */
    readOnline: (tournamentId: number) =>
      db.exclusive(async (db) => {
        const live = versionOf(buildLiveSnapshot(await readSnapshotTables(db, tournamentId)))
        const results = versionOf(buildResultsPublishPayload(await readPublishedTables(db, tournamentId)))
        return readOnline(db, tournamentId, { live, results, book: results })
      }),

    exportFftaResults: async (tournamentId: number, { lev }: { lev: string }): Promise<FileContent> =>
      (await federationFile(tournamentId, lev)).file,
  }
}
export type PublicationStore = ReturnType<typeof createPublicationStore>
