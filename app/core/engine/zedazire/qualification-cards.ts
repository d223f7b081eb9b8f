/*
 * Loads the qualification score cards of a competition and turns them into what is shown of them:
 * short items, full cards by distance, targets with their pending archers, and entries.
 * `loadCards` comes first, as the other functions work on its rows and judge by its `layouts` and
 * `count`. From these, `expectedDistances` tells how many distances a card has, and
 * `isQualificationPending` whether one of them is still open; full cards and targets both rest on
 * that. Apart from `loadCards`, only `readQualificationContexts` asks the database.
 */
import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import { folded } from '../../db/folded'
import type {
  EntriesRow,
  EventsRow,
  QualificationsRow,
  TargetFacesRow,
  TargetsRow,
  TournamentDistancesRow,
  TournamentRow,
} from '../../db/schema'
import { placeholders } from '../../db/statements'
import { archerName, categoryCode, placeLabel, storedName } from '../names'
import { DISTANCES, type Distance, shotDistances } from '../ranking/distances'
import { type DistanceStatus, distanceStatus } from '../results/completeness'
import { typedTotalOf } from '../results/score-card'
import { createDistanceNamer } from '../rules/category-distances'
import { isSameCode } from '../rules/codes'
import {
  type CountingLetters,
  cardLayout,
  countingLetters,
  distanceLayout,
  type LayoutRow,
  scoreLimits,
} from '../scoring/distance-rules'

/**
 * These lists make both the SELECT of `loadCards` and the type `CardRow`, so a column added here
 * reaches the query and the type together.
 */
const ENTRY_COLUMNS = [
  ...(['EnId', 'EnCode', 'EnFirstName', 'EnName', 'EnDivision', 'EnClass'] as const),
  ...(['EnCountry', 'EnStatus', 'EnTargetFace'] as const),
] as const
/**
 * Each distance adds six columns, `QuD1Score` to `QuD1Arrowstring` for the first. `as const` on
 * the template keeps the exact names, without which `CardRow` could not pick them.
 */
const CARD_COLUMNS = [
  ...(['QuId', 'QuSession', 'QuTarget', 'QuLetter', 'QuTargetNo', 'QuIrmType', 'QuConfirm', 'QuSigned'] as const),
  ...(['QuScore', 'QuHits', 'QuGold', 'QuXnine'] as const),
  ...DISTANCES.flatMap((distance) =>
    (['Score', 'Hits', 'Gold', 'Xnine', 'Status', 'Arrowstring'] as const).map(
      (column) => `QuD${distance}${column}` as const,
    ),
  ),
]

/** An archer with his score card. */
export type CardRow = Pick<EntriesRow, (typeof ENTRY_COLUMNS)[number]> &
  Pick<QualificationsRow, (typeof CARD_COLUMNS)[number]>

/** What decides how far cards are shot. */
interface Planned {
  layouts: readonly LayoutRow[]
  /** How many distances the competition shoots by now; without it, all that are planned. */
  count?: number
}

/** The cards of a competition in the order of their places. */
export interface Cards extends Planned {
  rows: CardRow[]
}

export async function loadCards(db: Database, tournamentId: number): Promise<Cards> {
  const [rows, layouts, [tournament]] = await Promise.all([
    db.query<CardRow>(
      `SELECT ${[...ENTRY_COLUMNS, ...CARD_COLUMNS].join(', ')} FROM Entries JOIN Qualifications ON QuId = EnId
       WHERE EnTournament = ? AND EnAthlete = 1 ORDER BY QuSession, QuTarget, QuLetter, EnFirstName, EnName, EnId`,
      [tournamentId],
    ),
    db.query<LayoutRow>(
      "SELECT DiSession, DiDistance, DiType, DiEnds, DiArrows FROM DistanceInformation WHERE DiTournament = ? AND DiType = 'Q'",
      [tournamentId],
    ),
    db.query<{ count: number }>('SELECT ToNumDist AS count FROM Tournament WHERE ToId = ?', [tournamentId]),
  ])
  // A missing competition gives 0, which the code below reads as no limit: `expectedDistances`
  // then allows all distances, and `isOver` holds for none.
  const count = tournament?.count ?? 0
  return { rows, count, layouts: shotDistances(layouts, count, rows) }
}

/** Whether anything stands on a distance of the card. */
export const isScored = (
  row: Pick<QualificationsRow, `QuD${Distance}${'Score' | 'Arrowstring'}`>,
  distance: Distance,
) => row[`QuD${distance}Score`] > 0 || row[`QuD${distance}Arrowstring`].trim() !== ''

/** How many distances an archer shoots: those of his session, and any further one that he has a score of. */
export function expectedDistances(row: CardRow, { layouts, count }: Planned): number {
  // An archer in session 0 matches no layout, even one that is stored under 0, and so comes down
  // to a single distance below.
  const ofSession = layouts.filter(({ DiSession }) => DiSession > 0 && DiSession === row.QuSession)
  // At least 1, at most what the competition shoots: a session with layouts for distances 1 and 2
  // gives 2, but only 1 where `count` is 1.
  const planned = Math.min(Math.max(1, ...ofSession.map(({ DiDistance }) => DiDistance)), count || DISTANCES.length)
  // Something scored beyond the plan brings its distance back: with 1 planned and arrows on
  // distance 2, the card has 2. `findLast` takes the farthest one, so an empty distance before it
  // is on the card as well.
  return Math.max(planned, DISTANCES.findLast((distance) => isScored(row, distance)) ?? 0)
}

/**
 * Cuts from the front, which fits the number from `expectedDistances` because the distances stand
 * in rising order from 1.
 */
const distancesOf = (row: CardRow, planned: Planned) => DISTANCES.slice(0, expectedDistances(row, planned))

/** Whether a distance is shot no longer: what stands there stays, and waits for nothing. */
export const isOver = (distance: Distance, { count }: Pick<Planned, 'count'>) => Boolean(count) && distance > count!

/**
 * What is over counts as complete before its arrows are looked at. With `count` 1, a half-shot
 * distance 2 stays visible on the card but does not keep it pending.
 */
const statusOf = (row: CardRow, distance: Distance, planned: Planned) =>
  isOver(distance, planned)
    ? 'complete'
    : distanceStatus(row, distance, distanceLayout(planned.layouts, row.QuSession, distance))

/** Whether something of a card is still to be scored. */
export const isQualificationPending = (row: CardRow, planned: Planned) =>
  distancesOf(row, planned).some((distance) => statusOf(row, distance, planned) !== 'complete')

/**
 * The code stands in where no name is stored.
 */
const nameOf = ({ EnFirstName, EnName, EnCode }: CardRow) => storedName(EnFirstName, EnName) || EnCode

/**
 * The stored number as it is, such as `10012B`; the readable place serves only where that is
 * empty.
 */
const placeText = (row: CardRow) => row.QuTargetNo || placeLabel(row)

/** As people read it: "12B", "CL S1F". */
const shownPlace = (row: CardRow) => ({ place: placeLabel(row), category: categoryCode(row) })

/**
 * A card that still waits for scores. The status is fixed, and `liveItem` does not check it, so
 * whoever calls it has to pick the pending rows first, with `isQualificationPending`.
 */
export interface LiveCard {
  id: string
  type: 'qualification'
  contextType: 'qualification'
  table: 'Qualifications'
  label: string
  /** As screens write it. */
  listedName: string
  detail: string
  phase: string
  target: string
  /**
   * Taken from `QuId`, which the join in `loadCards` makes equal to `EnId`.
   */
  entryId: number
  session: number
  status: 'pending'
}

export function liveItem(row: CardRow): LiveCard {
  const target = placeText(row)
  return {
    id: `qualification:${row.QuId}`,
    type: 'qualification',
    contextType: 'qualification',
    table: 'Qualifications',
    label: nameOf(row),
    listedName: archerName(row),
    detail: target ? `Target ${target}` : 'Qualification score',
    phase: row.QuSession > 0 ? `Session ${row.QuSession}` : 'Qualification',
    target,
    entryId: row.QuId,
    session: row.QuSession,
    status: 'pending',
  }
}

/** One distance of a card. */
export interface DistanceCard {
  /** As the competition's rules call it: "70m-1". */
  name: string
  distance: Distance
  score: number
  hits: number
  gold: number
  xnine: number
  /** As stored, a letter each. */
  arrowString: string
  /**
   * Ends and arrows come from the layout that `cardLayout` finds for this row and distance, not
   * from the arrows that were shot.
   */
  ends: number
  arrowsPerEnd: number
  /** The most points that can be typed. */
  mostPoints: number
  /** The id of what is shot at, 0 where nothing says it. */
  face: number
  status: DistanceStatus
  /**
   * One bit of `QuConfirm` for each distance, worth 2 to the power of its number: 6, which is 2 +
   * 4, confirms distances 1 and 2 but not 3.
   */
  confirmed: boolean
}

export interface QualificationContext {
  id: string
  type: 'qualification'
  contextType: 'qualification'
  table: 'Qualifications'
  label: string
  /** As screens write it. */
  listedName: string
  detail: string
  /**
   * The stored total of the card, not a sum of the distances below.
   */
  score: number
  /** The total where it was typed without its distances, else 0. */
  typedTotal: number
  hits: number
  gold: number
  xnine: number
  entryId: number
  /**
   * The same number as `entryId`, both from `QuId`.
   */
  qualificationId: number
  session: number
  target: string
  /** As on the target: 12B. */
  place: string
  category: string
  /** By which its arrows count as golds and X. */
  counting: CountingLetters
  /**
   * The length of `distances`, which may exceed the planned number where a further distance has a
   * score.
   */
  expectedDistances: number
  distances: DistanceCard[]
  status: 'pending' | 'completed'
}

/**
 * What all cards of one call have in common. `readQualificationContexts` reads it once and hands
 * it to each card, so that no card needs queries of its own.
 */
type Rules = Planned & {
  tournament: Pick<TournamentRow, 'ToMaxDistScore' | 'ToGoldsChars' | 'ToXNineChars'>
  events: Parameters<typeof countingLetters>[1]
  faces: readonly TargetFacesRow[]
  nameDistance: ReturnType<typeof createDistanceNamer>
}

function distanceCard(
  row: CardRow,
  distance: Distance,
  { tournament, faces, nameDistance, ...planned }: Rules,
): DistanceCard {
  const layout = cardLayout(planned.layouts, row, distance)
  // The row has a column for each distance, `TfT2` for the second. Where the archer's face has no
  // row, `face` ends as 0.
  const face = faces.find(({ TfId }) => TfId === row.EnTargetFace)
  return {
    name: nameDistance(row, distance),
    distance,
    score: row[`QuD${distance}Score`],
    hits: row[`QuD${distance}Hits`],
    gold: row[`QuD${distance}Gold`],
    xnine: row[`QuD${distance}Xnine`],
    arrowString: row[`QuD${distance}Arrowstring`],
    ends: layout.ends,
    arrowsPerEnd: layout.arrows,
    mostPoints: scoreLimits(tournament, layout).score,
    face: face?.[`TfT${distance}`] ?? 0,
    status: statusOf(row, distance, planned),
    confirmed: (row.QuConfirm & (2 ** distance)) !== 0,
  }
}

export function qualificationContextItem(row: CardRow, rules: Rules): QualificationContext {
  // `rules` includes the layouts and the count, so the same object decides which distances are on
  // the card and how each of them is filled.
  const distances = distancesOf(row, rules).map((distance) => distanceCard(row, distance, rules))
  const target = placeText(row)
  return {
    id: `qualification:${row.QuId}`,
    type: 'qualification',
    contextType: 'qualification',
    table: 'Qualifications',
    label: nameOf(row),
    listedName: archerName(row),
    detail: `Session ${row.QuSession || '-'} - Target ${target || '-'}`,
    score: row.QuScore,
    typedTotal: typedTotalOf(row),
    hits: row.QuHits,
    gold: row.QuGold,
    xnine: row.QuXnine,
    entryId: row.QuId,
    qualificationId: row.QuId,
    session: row.QuSession,
    target,
    ...shownPlace(row),
    counting: countingLetters(rules.tournament, rules.events, row),
    expectedDistances: distances.length,
    distances,
    status: isQualificationPending(row, rules) ? 'pending' : 'completed',
  }
}

/** Cards as phones show them, with what each is shot at. */
export async function readQualificationContexts(
  db: Database,
  tournamentId: number,
  { layouts, count }: Cards,
  rows: readonly CardRow[],
): Promise<{ contexts: QualificationContext[]; faces: TargetsRow[] }> {
  const [tournament] = await db.query<Rules['tournament'] & Pick<TournamentRow, 'ToType'>>(
    'SELECT ToType, ToMaxDistScore, ToGoldsChars, ToXNineChars FROM Tournament WHERE ToId = ?',
    [tournamentId],
  )
  // Also guards the last query: a card has at least one distance, so with one row or more the list
  // of its `IN` has an entry.
  if (!tournament || !rows.length) return { contexts: [], faces: [] }
  const faces = await db.query<TargetFacesRow>('SELECT * FROM TargetFaces WHERE TfTournament = ?', [tournamentId])
  const events = await db.query<EventsRow>(
    'SELECT EvCode, EvTeamEvent, EvGoldsChars, EvXNineChars FROM Events WHERE EvTournament = ?',
    [tournamentId],
  )
  const distances = await db.query<TournamentDistancesRow>('SELECT * FROM TournamentDistances WHERE TdTournament = ?', [
    tournamentId,
  ])
  // Made once for all cards, from the competition's type and its stored distance names.
  const nameDistance = createDistanceNamer(distances, tournament.ToType)
  const contexts = rows.map((row) =>
    qualificationContextItem(row, { layouts, count, tournament, events, faces, nameDistance }),
  )
  // Each id once, however many cards share a face. The 0 of a distance without a known face goes
  // along too.
  const shotAt = [...new Set(contexts.flatMap(({ distances }) => distances.map(({ face }) => face)))]
  return {
    contexts,
    faces: await db.query<TargetsRow>(`SELECT * FROM Targets WHERE TarId IN (${placeholders(shotAt)})`, shotAt),
  }
}

export interface TargetContext {
  id: string
  type: 'target'
  table: 'Qualifications'
  label: string
  detail: string
  session: number
  target: string
  /**
   * Counted among the rows that were handed in, as is `entries`: after a filter, both cover only
   * the archers that it left.
   */
  pending: number
  entries: number
}

/** Each target once, with how many of its archers are still to be scored. */
export const targetContexts = (cards: Cards, rows: readonly CardRow[]): TargetContext[] =>
  [
    ...groupBy(
      rows.filter(({ QuTarget }) => QuTarget),
      ({ QuSession, QuTarget }) => `${QuSession}:${QuTarget}`,
    ),
  ].map(([place, archers]) => {
    // A group has at least one archer, and session and target are the same for all in it, as they
    // form the key. Target 12 of session 1 gets the id `target:1:12`, and with one of four archers
    // open its detail reads `Session 1 - 1 pending / 4 entries`.
    const { QuSession: session, QuTarget } = archers[0]!
    const pending = archers.filter((row) => isQualificationPending(row, cards)).length
    return {
      id: `target:${place}`,
      type: 'target',
      table: 'Qualifications',
      label: `Target ${QuTarget}`,
      detail: `Session ${session || '-'} - ${pending} pending / ${archers.length} entries`,
      session,
      target: String(QuTarget),
      pending,
      entries: archers.length,
    }
  })

export interface EntryContext {
  id: string
  type: 'entry'
  table: 'Entries'
  label: string
  /** As screens write it. */
  listedName: string
  detail: string
  entryId: number
  entryCode: string
  place: string
  category: string
}

/**
 * Carries no scores, so it needs no layouts. Empty parts of the detail drop out: `CL - S1F -
 * 10012B`, or `CL - S1F` without a target.
 */
export const entryContext = (row: CardRow): EntryContext => ({
  id: `entry:${row.EnId}`,
  type: 'entry',
  table: 'Entries',
  label: nameOf(row),
  listedName: archerName(row),
  detail: [row.EnDivision, row.EnClass, row.QuTargetNo].filter(Boolean).join(' - '),
  entryId: row.EnId,
  entryCode: row.EnCode,
  ...shownPlace(row),
})

export interface CardFilters {
  /**
   * 0 or less filters nothing.
   */
  session?: number
  /** A target's number, or a place such as 10012B. */
  targetNo?: string
  entryCode?: string
  division?: string
  classCode?: string
  search?: string
}

/** The cards that all filters leave; an empty one leaves all. */
export function filterCards(rows: readonly CardRow[], filters: CardFilters): CardRow[] {
  const { session = 0, targetNo = '', entryCode, division, classCode, search = '' } = filters
  // `parseInt` stops at the letter: `12B` gives 12 and `10012B` gives 10012. The first is found by
  // `QuTarget`, the second by the number at the start of `QuTargetNo`. Empty text gives `NaN`,
  // which is not above 0, so the filter drops out.
  const target = Number.parseInt(targetNo, 10)
  const text = folded(search)
  // A code that is missing or empty lets each row pass.
  const isCode = (stored: string, wanted?: string) => !wanted || isSameCode(stored, wanted)
  // Both orders, so that a search over two words finds an archer whichever name is typed first.
  const names = (row: CardRow) => [storedName(row.EnFirstName, row.EnName), storedName(row.EnName, row.EnFirstName)]
  return rows.filter(
    (row) =>
      (!(session > 0) || row.QuSession === session) &&
      (!(target > 0) || row.QuTarget === target || Number.parseInt(row.QuTargetNo, 10) === target) &&
      isCode(row.EnCode, entryCode) &&
      isCode(row.EnDivision, division) &&
      isCode(row.EnClass, classCode) &&
      (!text ||
        isSameCode(row.EnCode, search) ||
        [...names(row), row.QuTargetNo].some((name) => folded(name).includes(text))),
  )
}
