/*
 * Finds the archers whose qualification scores are incomplete, and tells those who are merely
 * absent from those still shooting. readUnfinishedArchers loads the whole competition at once,
 * gives each archer a status for every distance of his category, and drops whoever is complete in
 * all of them. readUnfinished adds the event classes and returns a function that narrows the list
 * for one event without another query.
 */
import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import { folded } from '../../db/folded'
import type { EntriesRow, EventClassRow, EventsRow, QualificationsRow, TournamentDistancesRow } from '../../db/schema'
import { DISTANCES } from '../ranking/distances'
import { categoryOf } from '../ranking/ranking'
import { createDistanceNamer, NOT_SHOT } from '../rules/category-distances'
import { isSameCode } from '../rules/codes'
import { distanceLayout, type LayoutRow } from '../scoring/distance-rules'
import { distanceStatus } from './completeness'
import type { DistanceColumn } from './score-rows'

const COLUMNS = [
  ...(['EnId', 'EnCode', 'EnFirstName', 'EnName', 'EnDivision', 'EnClass', 'EnSubClass'] as const),
  ...(['EnIndFEvent', 'EnTeamFEvent', 'EnTeamMixEvent'] as const),
  ...(['QuSession', 'QuScore', 'QuIrmType'] as const),
]
/**
 * The names of the score columns of every distance, such as QuD1Score, whatever number the
 * competition shoots; distanceStatus gets the whole row.
 */
const SCORES = DISTANCES.flatMap((distance) =>
  (['Score', 'Hits', 'Gold', 'Xnine', 'Status', 'Arrowstring'] as const).map(
    (column) => `QuD${distance}${column}` as const,
  ),
)
type Row = Pick<EntriesRow & QualificationsRow, (typeof COLUMNS)[number] | DistanceColumn>

type Event = Pick<EventsRow, 'EvCode' | 'EvTeamEvent' | 'EvMixedTeam'>

/** An archer who lacks the score of some distance. */
export type UnfinishedArcher = Row & {
  /** Whether he has shot nothing, where everybody else of his session is through. */
  isAbsent: boolean
}

function entersEvent(row: Row, { EvTeamEvent, EvMixedTeam }: Event, classes: readonly EventClassRow[]) {
  // An individual event, a team event and a mixed team event each have their own flag on the
  // entry, and only 1 enters.
  const flag = !EvTeamEvent ? row.EnIndFEvent : EvMixedTeam ? row.EnTeamMixEvent : row.EnTeamFEvent
  const category = categoryOf(row.EnDivision, row.EnClass)
  // The flag alone is not enough: the category must belong to the event too. A class row without a
  // subclass admits every subclass of its category.
  return (
    flag === 1 &&
    classes.some(
      ({ EcDivision, EcClass, EcSubClass }) =>
        categoryOf(EcDivision, EcClass) === category && (!EcSubClass || folded(EcSubClass) === folded(row.EnSubClass)),
    )
  )
}

/** Who has not finished the qualification. */
export async function readUnfinishedArchers(db: Database, tournamentId: number): Promise<UnfinishedArcher[]> {
  const ofCompetition = <Row>(sql: string) => db.query<Row>(sql, [tournamentId])
  const [[tournament], rows, layouts, rules] = await Promise.all([
    ofCompetition<{ distances: number; type: number }>(
      'SELECT ToNumDist AS distances, ToType AS type FROM Tournament WHERE ToId = ?',
    ),
    ofCompetition<Row>(
      `SELECT ${[...COLUMNS, ...SCORES].join(', ')} FROM Entries JOIN Qualifications ON QuId = EnId
       WHERE EnTournament = ? AND EnAthlete = 1 AND EnStatus <= 1 ORDER BY EnFirstName, EnName, EnId`,
    ),
    ofCompetition<LayoutRow>(
      'SELECT DiSession, DiDistance, DiType, DiEnds, DiArrows FROM DistanceInformation WHERE DiTournament = ?',
    ),
    ofCompetition<TournamentDistancesRow>('SELECT * FROM TournamentDistances WHERE TdTournament = ?'),
  ])
  // Without a tournament row the end is undefined, and slice then keeps all distances.
  const distances = DISTANCES.slice(0, tournament?.distances)
  const nameOf = createDistanceNamer(rules, tournament?.type ?? 0)
  // Distances that the category does not shoot are left out, or their lasting emptiness would keep
  // an archer unfinished for good.
  const statusesOf = (row: Row) =>
    distances
      .filter((distance) => nameOf(row, distance) !== NOT_SHOT)
      .map((distance) => distanceStatus(row, distance, distanceLayout(layouts, row.QuSession, distance)))
  const cards = rows.map((row) => ({ row, statuses: statusesOf(row) }))
  const isBlank = ({ statuses }: (typeof cards)[number]) => statuses.every((status) => status === 'empty')
  // With no distance to shoot, every() holds for an empty list, so such an archer counts as full
  // and is not reported.
  const isFull = ({ statuses }: (typeof cards)[number]) => statuses.every((status) => status === 'complete')
  // A session is through when somebody is full and everybody else is full or blank. With two full
  // cards and one blank, the blank one is absent; a single half-shot card makes that false for the
  // whole session, as does a session where nobody is full yet.
  const isThrough = new Map(
    [...groupBy(cards, ({ row }) => row.QuSession)].map(([session, cards]) => [
      session,
      cards.some(isFull) && cards.every((card) => isFull(card) || isBlank(card)),
    ]),
  )
  return cards
    .filter((card) => !isFull(card))
    .map((card) => ({
      ...card.row,
      isAbsent: isBlank(card) && isThrough.get(card.row.QuSession) === true,
    }))
}

/** Answers what finds those of an event. */
export async function readUnfinished(db: Database, tournamentId: number) {
  const [unfinished, eventClasses] = await Promise.all([
    readUnfinishedArchers(db, tournamentId),
    db.query<EventClassRow>('SELECT * FROM EventClass WHERE EcTournament = ?', [tournamentId]),
  ])
  return (event: Event) => {
    // Team or not is all that is compared, since EcTeamEvent may hold other numbers above 0: 2
    // still matches an EvTeamEvent of 1.
    const classes = eventClasses.filter(
      ({ EcCode, EcTeamEvent }) => isSameCode(EcCode, event.EvCode) && EcTeamEvent > 0 === event.EvTeamEvent > 0,
    )
    return unfinished.filter((row) => entersEvent(row, event, classes))
  }
}
