import type { Database } from '../../../db/database'
import { localSqlDateTime } from '../../../db/date-time'
import { rowOf } from '../../../db/rows'
import type {
  EntriesRow,
  EventClassRow,
  EventsRow,
  TeamFinComponentLogRow,
  TeamFinComponentRow,
} from '../../../db/schema'
import { TeamFinComponent } from '../../../db/schema/teams'
import { deleteRows, insertRow, matching } from '../../../db/statements'
import { codedError, notFound } from '../../../errors'
import { archerName } from '../../names'
import { rankingLock } from '../../ranking/qualification-ranking.store'
import { categoryOf } from '../../ranking/ranking'
import { subOf, teamOf } from '../../ranking/team-key'
import { teamCountry } from '../../ranking/teams'

/** An archer who is, or may come, in a team. */
interface Candidate {
  id: number
  name: string
  code: string
  /** The place that he can take in the team's make-up; 0 where the event admits his category no longer. */
  group: number
}

export interface Lineup {
  key: number
  members: (Candidate & { order: number })[]
  /** Who may come in for one of them. */
  candidates: Candidate[]
  log: { order: number; out: string; in: string; at: string }[]
}

interface Substitution {
  out: number
  in: number
  /** "2027-06-13T14:30"; now where it is left out. */
  at?: string
}

async function readLineup(db: Database, tournamentId: number, code: string, key: number): Promise<Lineup> {
  const [event] = await db.query<EventsRow>(
    'SELECT * FROM Events WHERE EvTournament = ? AND EvCode = ? AND EvTeamEvent = 1',
    [tournamentId, code],
  )
  if (!event) throw notFound(`Event ${code} not found`)
  if (event.EvShootOff !== 1) {
    throw codedError('BRACKET_NOT_READY', 'The bracket has not been drawn yet.', { status: 409 })
  }
  const [club, subTeam] = [teamOf(key), subOf(key)]
  const lineups = await db.query<TeamFinComponentRow>(
    'SELECT * FROM TeamFinComponent WHERE TfcTournament = ? AND TfcEvent = ? AND TfcCoId = ? ORDER BY TfcOrder',
    [tournamentId, event.EvCode, club],
  )
  const log = await db.query<TeamFinComponentLogRow>(
    `SELECT * FROM TeamFinComponentLog
     WHERE TfclTournament = ? AND TfclEvent = ? AND TfclCoId = ? AND TfclSubTeam = ? AND TfclIdPrev <> TfclIdNext
     ORDER BY TfclTimeStamp, TfclOrder`,
    [tournamentId, event.EvCode, club, subTeam],
  )
  const classes = await db.query<EventClassRow>(
    'SELECT * FROM EventClass WHERE EcTournament = ? AND EcCode = ? AND EcTeamEvent > 0',
    [tournamentId, event.EvCode],
  )
  const entries = await db.query<EntriesRow>('SELECT * FROM Entries WHERE EnTournament = ?', [tournamentId])

  const groups = new Map(classes.map((row) => [categoryOf(row.EcDivision, row.EcClass), row.EcTeamEvent]))
  const groupOf = (entry: EntriesRow) => groups.get(categoryOf(entry.EnDivision, entry.EnClass)) ?? 0
  const people = new Map(entries.map((entry) => [entry.EnId, entry]))
  const nameIn = (id: number) => {
    const entry = people.get(id)
    return entry ? archerName(entry) : ''
  }
  const describe = (entry: EntriesRow): Candidate => ({
    id: entry.EnId,
    name: archerName(entry),
    code: entry.EnCode,
    group: groupOf(entry),
  })
  const isFree = ({ EnId }: EntriesRow) => lineups.every(({ TfcId }) => TfcId !== EnId)
  const mayShoot = (entry: EntriesRow) =>
    entry.EnAthlete === 1 &&
    entry.EnStatus <= 1 &&
    groupOf(entry) > 0 &&
    teamCountry(entry, event.EvTeamCreationMode) === club &&
    (entry.EnTeamFEvent === 1 || (event.EvMixedTeam !== 0 && entry.EnTeamMixEvent === 1))
  const byName = (a: Candidate, b: Candidate) => a.group - b.group || a.name.localeCompare(b.name)
  return {
    key,
    members: lineups
      .filter(({ TfcSubTeam }) => TfcSubTeam === subTeam)
      .flatMap(({ TfcId, TfcOrder }) => {
        const entry = people.get(TfcId)
        return entry ? [{ ...describe(entry), order: TfcOrder }] : []
      }),
    candidates: entries
      .filter((entry) => isFree(entry) && mayShoot(entry))
      .map(describe)
      .sort(byName),
    log: log.map(({ TfclOrder, TfclIdPrev, TfclIdNext, TfclTimeStamp }) => ({
      order: TfclOrder,
      out: nameIn(TfclIdPrev),
      in: nameIn(TfclIdNext),
      at: TfclTimeStamp.slice(0, 16),
    })),
  }
}

/** The archers who shoot for the teams of a drawn event. */
export function createLineupsStore(db: Database) {
  return {
    lineup: (tournamentId: number, code: string, teamKey: number) => readLineup(db, tournamentId, code, teamKey),

    /** Lets an archer take another's place in a team; its line-up at each time is kept. */
    async substitute(tournamentId: number, code: string, teamKey: number, { out, in: next, at = '' }: Substitution) {
      await db.exclusive(async (db) => {
        const { members, candidates } = await readLineup(db, tournamentId, code, teamKey)
        const leaving = members.find(({ id }) => id === out)
        const coming = candidates.find(({ id }) => id === next)
        if (!leaving || !coming) {
          const message = 'Pick a member of the team and an archer of the same club who can replace them.'
          throw codedError('LINEUP_INVALID', message, { status: 409 })
        }
        if (leaving.group && coming.group && leaving.group !== coming.group) {
          const message = 'The substitute must fill the same place in the team (same category group).'
          throw codedError('LINEUP_GROUP', message, { status: 409 })
        }
        const [, day, time, seconds = ':00'] = /^(\d{4}-\d\d-\d\d)[ T](\d\d:\d\d)(:\d\d)?/.exec(at) ?? []
        const moment = day ? `${day} ${time}${seconds}` : localSqlDateTime()
        const team = {
          TfcCoId: teamOf(teamKey),
          TfcSubTeam: subOf(teamKey),
          TfcTournament: tournamentId,
          TfcEvent: code,
        }
        const logged = {
          TfclCoId: team.TfcCoId,
          TfclSubTeam: team.TfcSubTeam,
          TfclTournament: tournamentId,
          TfclEvent: code,
          TfclTimeStamp: moment,
        }
        const sameTime = await db.query<TeamFinComponentLogRow>(
          `SELECT * FROM TeamFinComponentLog WHERE ${matching(logged)}`,
          Object.values(logged),
        )
        await db.transaction([
          deleteRows('TeamFinComponent', { ...team, TfcId: out }),
          insertRow(
            'TeamFinComponent',
            rowOf(TeamFinComponent, { ...team, TfcId: next, TfcOrder: leaving.order, TfcTimeStamp: moment }),
          ),
          ...members.flatMap(({ id, order }) => [
            deleteRows('TeamFinComponentLog', { ...logged, TfclOrder: order }),
            insertRow('TeamFinComponentLog', {
              ...logged,
              TfclOrder: order,
              // Who shot until then, whatever else was changed at that time.
              TfclIdPrev: sameTime.find(({ TfclOrder }) => TfclOrder === order)?.TfclIdPrev ?? id,
              TfclIdNext: id === out ? next : id,
            }),
          ]),
        ])
      }, rankingLock(tournamentId))
      return readLineup(db, tournamentId, code, teamKey)
    },
  }
}
export type LineupsStore = ReturnType<typeof createLineupsStore>
