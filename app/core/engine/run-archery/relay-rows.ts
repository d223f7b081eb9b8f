import type { Database, Statement } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import { rowOf } from '../../db/rows'
import { TeamFinComponent, Teams } from '../../db/schema/teams'
import { deleteRows, insertRow, insertRows, type RowValues, updateRows } from '../../db/statements'
import type { Entrant } from './race-rows'

type Event = { tournamentId: number; event: string }

const componentKey = ({ tournamentId, event }: Event, { entry, sub }: Entrant) => ({
  TfcCoId: entry,
  TfcSubTeam: sub,
  TfcTournament: tournamentId,
  TfcEvent: event,
})

const teamKey = ({ tournamentId, event }: Event, { entry, sub }: Entrant) => ({
  TeCoId: entry,
  TeSubTeam: sub,
  TeEvent: event,
  TeTournament: tournamentId,
  TeFinEvent: 1,
})

/** Ianseo lists a relay as a team of the finals, with its runners in the order of their first laps. */
export async function relayStatements(
  db: Database,
  event: Event,
  team: Entrant,
  runners: readonly number[],
): Promise<Statement[]> {
  const now = localSqlDateTime()
  const key = teamKey(event, team)
  const [stored] = await db.query<object>(
    `SELECT TeCoId FROM Teams
     WHERE TeCoId = ? AND TeSubTeam = ? AND TeEvent = ? AND TeTournament = ? AND TeFinEvent = ?`,
    Object.values(key),
  )
  const row = rowOf(Teams, { ...key, TeIsValidTeam: 1, TeTimeStamp: now, TeTimeStampFinal: now })
  const components = [...new Set(runners.filter(Boolean))].map((TfcId, index) =>
    rowOf(TeamFinComponent, { ...componentKey(event, team), TfcId, TfcOrder: index + 1, TfcTimeStamp: now }),
  )
  return [
    deleteRows('TeamFinComponent', componentKey(event, team)),
    ...(stored ? [] : [insertRow('Teams', row)]),
    ...insertRows('TeamFinComponent', components),
  ]
}

export const withoutRelay = (event: Event, team: Entrant): Statement[] => [
  deleteRows('TeamFinComponent', componentKey(event, team)),
  deleteRows('Teams', teamKey(event, team)),
]

/** What the rows of an archer's own races have in common, by table. */
export const ownRaces = (tournamentId: number, id: number): Readonly<Record<string, RowValues>> => ({
  RunArcheryParticipants: { RapTournament: tournamentId, RapTeamEvent: 0, RapEntry: id },
  RunArcheryRank: { RarTournament: tournamentId, RarTeam: 0, RarEntry: id },
  RunArchery: { RaTournament: tournamentId, RaTeam: 0, RaEntry: id },
})

/** What becomes of the races of an archer whose registration goes: his own go along, and his laps of a relay are free. */
export const withoutRunner = (tournamentId: number, id: number): Statement[] => [
  ...Object.entries(ownRaces(tournamentId, id)).map(([table, rows]) => deleteRows(table, rows)),
  updateRows('RunArchery', { RaArcher: 0 }, { RaTournament: tournamentId, RaArcher: id }),
]
