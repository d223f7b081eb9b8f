import { groupBy } from '../../collections'
import { categoryName } from '../names'
import { losesRank } from '../ranking/irm'
import { type BracketEvent, type BracketMatch, bracketMatches, type MatchSide } from './bracket-matches'
import type { ScheduleRow } from './match-times'
import type { ParticipantRow } from './participants'

type Archer = Pick<
  ParticipantRow,
  | 'id'
  | 'name'
  | 'club'
  | 'target'
  | 'honours'
  | 'score'
  | 'gold'
  | 'xnine'
  | 'irm'
  | 'classRank'
  | 'category'
  | 'divisionLabel'
  | 'classLabel'
  | 'session'
  | 'status'
>

/** Above it, Ianseo keeps archers who may not shoot. */
const LAST_ACTIVE_STATUS = 1

export const categoryLabel = ({
  divisionLabel,
  classLabel,
  category,
}: Pick<Archer, 'divisionLabel' | 'classLabel' | 'category'>) =>
  categoryName({ DivDescription: divisionLabel }, { ClDescription: classLabel }) || category

const rowOf = ({ id, classRank: rank, name, club, target, honours, score, gold, xnine, irm }: Archer) => ({
  id,
  rank,
  name,
  club,
  target,
  honours,
  score,
  gold,
  xnine,
  irm,
})
export type BoardRow = ReturnType<typeof rowOf>

/** Behind whoever has a place, the others by what they have shot; whoever is disqualified comes last. */
const byPlace = (a: BoardRow, b: BoardRow) =>
  (a.rank || Number.MAX_SAFE_INTEGER) - (b.rank || Number.MAX_SAFE_INTEGER) ||
  Number(losesRank(a.irm)) - Number(losesRank(b.irm)) ||
  b.score - a.score ||
  b.gold - a.gold ||
  b.xnine - a.xnine ||
  a.name.localeCompare(b.name)

interface BoardChoice {
  /** How many archers of each; 0 for all. */
  top?: number
  /** Empty for all. */
  category?: string
  /** 0 for all. */
  session?: number
}

/** Who leads in each category of the qualification. */
export function qualificationBoards(
  participants: readonly Archer[],
  { top = 8, category = '', session = 0 }: BoardChoice = {},
) {
  const shooting = participants.filter(
    (archer) =>
      // Whoever has left keeps a place that a drawn bracket has settled.
      (archer.status <= LAST_ACTIVE_STATUS || archer.classRank > 0) &&
      archer.session !== 0 &&
      (!session || archer.session === session) &&
      (!category || archer.category === category),
  )
  return [...groupBy(shooting, ({ category }) => category)]
    .map(([category, archers]) => ({
      category,
      label: categoryLabel(archers[0]!),
      count: archers.length,
      rows: archers
        .map(rowOf)
        .sort(byPlace)
        .slice(0, top || archers.length),
    }))
    .sort((a, b) => a.label.localeCompare(b.label))
}
export type Board = ReturnType<typeof qualificationBoards>[number]

/** Places and points since the read before. */
export interface Change {
  up?: number
  down?: number
  scored?: number
}

const rowsOf = (boards: readonly Board[]) => boards.flatMap(({ rows }) => rows)

/** What moved on the boards, by the archers' ids. */
export function boardChanges(previous: readonly Board[], next: readonly Board[]): ReadonlyMap<number, Change> {
  const before = new Map(rowsOf(previous).map((row) => [row.id, row]))
  return new Map(
    rowsOf(next).flatMap(({ id, rank, score }): [number, Change][] => {
      const was = before.get(id)
      if (!was) return []
      const climbed = rank && was.rank ? was.rank - rank : 0
      const scored = score - was.score
      const change = {
        ...(climbed > 0 && { up: climbed }),
        ...(climbed < 0 && { down: -climbed }),
        ...(scored > 0 && { scored }),
      }
      return Object.keys(change).length ? [[id, change]] : []
    }),
  )
}

/** How long what moved stays marked, however often the boards are read meanwhile. */
export const MARKED_MILLISECONDS = 20_000

/** Of all readings, the oldest first, those that still matter: what moved since the first of them is marked. */
export function readingsToMark<Reading extends { readAt: Date }>(readings: readonly Reading[], now: Date): Reading[] {
  const isOver = ({ readAt }: Reading) => now.getTime() - readAt.getTime() >= MARKED_MILLISECONDS
  return readings.slice(Math.max(0, readings.findLastIndex(isOver)))
}

type Event = Pick<BracketEvent, 'code' | 'name' | 'team' | 'detail'>

/** A match with the event it belongs to. */
export interface BoardMatch extends BracketMatch {
  event: string
  eventCode: string
  team: boolean
}

const matchesIn = (events: readonly Event[], schedule: readonly ScheduleRow[]) =>
  events.flatMap(({ name: event, code: eventCode, team, detail }) =>
    bracketMatches(detail, schedule).map((match): BoardMatch => ({ ...match, event, eventCode, team })),
  )

/** Matches without a day or time come last. */
const momentOf = ({ date, time }: BoardMatch) => `${date || '9999'} ${time || '99:99'}`
const byMoment = (a: BoardMatch, b: BoardMatch) => {
  const [one, other] = [momentOf(a), momentOf(b)]
  return one === other ? 0 : one < other ? -1 : 1
}

/** The matches on the field, the next ones, and those whose result came last: a corrected one stands on top again. */
export function finalsBoard(
  events: readonly Event[],
  schedule: readonly ScheduleRow[],
  { next = 6, done = 4 }: { next?: number; done?: number } = {},
) {
  const matches = matchesIn(events, schedule)
  const inState = (state: BoardMatch['status']) => matches.filter(({ status }) => status === state)
  const byStored = (a: BoardMatch, b: BoardMatch) => (a.stored === b.stored ? 0 : a.stored < b.stored ? 1 : -1)
  return {
    live: inState('live').sort(byMoment),
    upcoming: inState('ready')
      .sort((a, b) => byMoment(a, b) || b.phase - a.phase)
      .slice(0, next),
    finished: inState('done')
      .sort((a, b) => byStored(a, b) || a.phase - b.phase)
      .slice(0, done),
  }
}
export type FinalsBoard = ReturnType<typeof finalsBoard>

/** An archer's match, as told about that archer. */
export interface ArcherMatch extends BoardMatch {
  own: MatchSide
  opponent: MatchSide
}

/** All about an archer; nothing where there is none of that id. */
export function archerCard<Person extends Archer>(
  id: number,
  participants: readonly Person[],
  events: readonly Event[],
  schedule: readonly ScheduleRow[],
) {
  const archer = participants.find((each) => each.id === id)
  if (!archer) return undefined
  const matches = matchesIn(
    events.filter(({ team }) => !team),
    schedule,
  )
    .flatMap((match): ArcherMatch[] => {
      const { a, b } = match
      if (a.id === id) return [{ ...match, own: a, opponent: b }]
      return b.id === id ? [{ ...match, own: b, opponent: a }] : []
    })
    .sort((a, b) => b.phase - a.phase)
  return { ...archer, matches }
}

const LEAST_CHARACTERS = 2

export function searchArchers<Person extends Pick<ParticipantRow, 'name' | 'club' | 'code'>>(
  participants: readonly Person[],
  text: string,
  limit = 12,
): Person[] {
  const sought = text.trim().toLocaleLowerCase()
  if (sought.length < LEAST_CHARACTERS) return []
  return participants
    .filter(({ name, club, code }) => `${name} ${club} ${code}`.toLocaleLowerCase().includes(sought))
    .slice(0, limit)
}
