/*
 * Reads and writes qualification scores that are counted by zone. Both methods first get the top
 * zone and the arrow limit from readRules, which refuses other kinds of competition. The counts
 * are not stored as such: save turns them into four sums for the first distance, and archerRecord
 * works them back out of these sums. Saving checks the lock, reads, compares and updates inside
 * recomputeAfter, then reads the row once more for its answer.
 */
import type { Database } from '../../db/database'
import type { CountriesRow, EntriesRow, QualificationsRow, TournamentRow } from '../../db/schema'
import { updateRows } from '../../db/statements'
import { codedError, notFound } from '../../errors'
import { LOCK_BITS } from '../locks/lock-bits'
import { assertUnlocked } from '../locks/locks.store'
import { archerName, categoryCode, placeLabel, storedName } from '../names'
import type { Change } from '../operations/seen'
import { recomputeAfter } from '../ranking/qualification-ranking.store'
import { totalsOf } from '../results/score-card'
import { distanceLayout, type LayoutRow } from '../scoring/distance-rules'
import { requireSeenScore } from '../scoring/placed-arrows'
import {
  BEURSAULT_MAX_ARROWS,
  BEURSAULT_TYPE,
  computeScore,
  type TopZone,
  topZone,
  zonesFromColumns,
} from './beursault'

type Archer = Pick<EntriesRow, 'EnId' | 'EnCode' | 'EnFirstName' | 'EnName' | 'EnDivision' | 'EnClass' | 'EnStatus'> &
  QualificationsRow & { CoCode: CountriesRow['CoCode'] | null; now: string }

interface Filter {
  session?: number
  /** Target numbers. */
  from?: number
  to?: number
}

export interface ZoneChange {
  /** How many arrows landed in each zone, by its points. */
  zones: Record<number, number>
  /** Saves more honours than there are arrows. */
  force?: boolean
}

const ARCHERS = `
  SELECT Qualifications.*, EnId, EnCode, EnFirstName, EnName, EnDivision, EnClass, EnStatus, CoCode,
    CURRENT_TIMESTAMP AS now
  FROM Entries JOIN Qualifications ON QuId = EnId
    LEFT JOIN Countries ON CoId = EnCountry AND CoTournament = EnTournament
  WHERE EnTournament = ?`

function archerRecord(row: Archer, top: TopZone) {
  // Where the first column is 0 the other one is taken. Since save writes both, an old QuArrow
  // does not come back after no honours were saved.
  const honours = row.QuD1Hits || row.QuArrow
  const { zones, valid } = zonesFromColumns(
    { honours, points: row.QuD1Score, gold: row.QuD1Gold, xnine: row.QuD1Xnine },
    top,
  )
  return {
    id: row.EnId,
    licence: row.EnCode,
    name: storedName(row.EnFirstName, row.EnName),
    listedName: archerName(row),
    club: row.CoCode ?? '',
    category: row.EnDivision + row.EnClass,
    listedCategory: categoryCode(row),
    session: row.QuSession,
    target: placeLabel(row),
    status: row.EnStatus,
    irm: row.QuIrmType,
    honours,
    points: row.QuD1Score,
    /** None where the stored sums do not add up. */
    zones,
    consistent: valid,
  }
}
export type BeursaultArcher = ReturnType<typeof archerRecord>

async function readRules(db: Database, tournamentId: number) {
  const [tournament] = await db.query<Pick<TournamentRow, 'ToType' | 'ToGolds'>>(
    'SELECT ToType, ToGolds FROM Tournament WHERE ToId = ?',
    [tournamentId],
  )
  if (!tournament) throw notFound('Tournament not found')
  if (tournament.ToType !== BEURSAULT_TYPE) {
    throw codedError('NOT_BEURSAULT', 'Not a Beursault or Bouquet tournament', { status: 409 })
  }
  const layouts = await db.query<LayoutRow>(
    `SELECT DiSession, DiDistance, DiType, DiEnds, DiArrows FROM DistanceInformation
     WHERE DiTournament = ? AND DiDistance = 1`,
    [tournamentId],
  )
  const { ends, arrows } = distanceLayout(layouts, 0, 1)
  // 10 ends of 4 arrows would give a limit of 40; a product of 0 falls back to the constant.
  return { top: topZone(tournament), maxArrows: ends * arrows || BEURSAULT_MAX_ARROWS }
}

/** The scores of a Beursault or a Bouquet, by how many arrows landed in each zone. */
export function createBeursaultStore(db: Database) {
  return {
    async list(tournamentId: number, { session = 0, from = 0, to = 0 }: Filter = {}) {
      const { top, maxArrows } = await readRules(db, tournamentId)
      // A session or a last target of 0 sets no limit, and each is bound twice for that test. From
      // 5 with to 0 gives the targets from 5 upwards.
      const rows = await db.query<Archer>(
        `${ARCHERS} AND EnAthlete = 1 AND QuSession > 0 AND QuTarget > 0
           AND (? = 0 OR QuSession = ?) AND QuTarget >= ? AND (? = 0 OR QuTarget <= ?)
         ORDER BY QuSession, QuTarget, QuLetter`,
        [tournamentId, session, session, from, to, to],
      )
      return { top, maxArrows, rows: rows.map((row) => archerRecord(row, top)) }
    },

    async save(tournamentId: number, enId: number, { zones, force, was }: Change<ZoneChange>) {
      const { top, maxArrows } = await readRules(db, tournamentId)
      const { honours, points, gold, xnine, valid, ...score } = computeScore(zones, top, maxArrows)
      // Thrown before anything is written. With force only this check is passed over: the lock and
      // the comparison below still apply.
      if (!valid && !force) {
        throw codedError('TOO_MANY_HONOURS', `More than ${maxArrows} honours`, { status: 409 })
      }
      const readArcher = async (db: Database) => {
        const [row] = await db.query<Archer>(`${ARCHERS} AND EnId = ?`, [tournamentId, enId])
        if (!row) throw notFound('Archer not found')
        return row
      }
      await recomputeAfter(db, tournamentId, async (db) => {
        // Comes before the update, so that a locked qualification leaves the row as it is. The db
        // in this callback is the one that recomputeAfter hands in.
        await assertUnlocked(db, tournamentId, LOCK_BITS.qualification)
        const row = await readArcher(db)
        // Compared only when the caller sent what it had seen. Stored sums that do not add up give
        // no zones and count as an empty record.
        if (was) requireSeenScore({ zones: archerRecord(row, top).zones ?? {} }, { zones: score.zones, was })
        const distance = { QuD1Hits: honours, QuD1Score: points, QuD1Gold: gold, QuD1Xnine: xnine }
        // The new distance is laid over the old row before totalsOf, which would otherwise add up
        // the old sums. The mask 253 clears the bit worth 2 and keeps the seven others, so 3
        // becomes 1. QuTimestamp takes the database's clock, read along with the row.
        const changes = {
          ...distance,
          ...totalsOf({ ...row, ...distance }, row),
          QuArrow: honours,
          QuConfirm: row.QuConfirm & 253,
          QuSigned: row.QuSigned & 253,
          QuTimestamp: row.now,
        }
        await db.transaction([updateRows('Qualifications', changes, { QuId: enId })])
      })
      // Read anew, so that the answer shows the row as it stands once recomputeAfter is done.
      return archerRecord(await readArcher(db), top)
    },
  }
}
export type BeursaultStore = ReturnType<typeof createBeursaultStore>
