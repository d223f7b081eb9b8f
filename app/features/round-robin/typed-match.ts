import type { BothSides } from '../../core/engine/round-robin/match-progress'
import type { PoolMatch, PoolMatchSide } from '../../core/engine/round-robin/round-robin.reads'
import type { MatchScore } from '../../core/engine/round-robin/round-robin.store'

/** A match as it stands in its fields, as texts. */
export interface TypedMatch {
  /** Who meets, for when they no longer do. */
  teams: string
  ends: [string[], string[]]
  irm: [number, number]
  notes: string
  /** What stood there when it was typed. */
  was: MatchScore['sides']
  /** Why it could not be stored. */
  problem?: string
  /** Somebody else has stored another score: his user chooses between the two. */
  isRefused?: true
  /** He was asked whether an end that looks like a slip is right. */
  isAsked?: true
}

export const bothOf = <Part>(read: (side: 0 | 1) => Part): [Part, Part] => [read(0), read(1)]

export const nameOf = ({ teamName, teamCode }: PoolMatchSide) => teamName || teamCode || '?'
export const teamsOf = ({ sides }: PoolMatch) => sides.map(nameOf).join(' – ')

/** Who meets whom: what is typed for a match stays with it when the groups are drawn anew. */
export const pairKey = ({ sides }: PoolMatch) => sides.map(({ teamId }) => teamId).join('-')

/** What is stored, to be gone on with. */
export const storedMatch = (match: PoolMatch): TypedMatch => ({
  teams: teamsOf(match),
  ends: bothOf((side) => match.sides[side].ends.map(String)),
  irm: bothOf((side) => match.sides[side].irm),
  notes: match.sides[0].notes || match.sides[1].notes,
  was: match.sides.map(({ matchNo, ends, irm }) => ({ matchNo, ends, irm })),
})

const fieldsOf = ({ ends, irm, notes }: TypedMatch) =>
  JSON.stringify([ends.map((own) => own.join(' ').trimEnd()), irm, notes.trim()])

/** Whether just that is typed which is stored. */
export const isStored = (typed: TypedMatch, match: PoolMatch) => fieldsOf(typed) === fieldsOf(storedMatch(match))

const sidesOf = (sides: MatchScore['sides']) => JSON.stringify(sides.map(({ ends, irm }) => [ends, irm]))

/** Whether somebody else has stored another score since it was typed. */
export const isOvertaken = ({ was }: TypedMatch, match: PoolMatch) => sidesOf(was) !== sidesOf(storedMatch(match).was)

/** The ends of both sides, as on paper. */
export const endsText = (ends: readonly (readonly (string | number)[])[]) =>
  ends.map((own) => own.join(' ').trim()).join(' – ')

/** How many ends have been shot; what is still to come does not count. */
const shotEnds = ({ ends }: TypedMatch) => Math.max(...ends.map((own) => own.findLastIndex((end) => end !== ''))) + 1

/** What both sides come to as typed, for the rules of the game. */
export const entriesOf = ({ ends, irm }: TypedMatch): BothSides =>
  bothOf((side) => ({
    ends: ends[side].slice(0, ends[side].findLastIndex((end) => end !== '') + 1).map(Number),
    irm: irm[side],
  }))

/** Whether an end of one side is wanting: it would count as 0. */
export const hasGap = (typed: TypedMatch) =>
  typed.ends.some((own) => Array.from({ length: shotEnds(typed) }, (_, end) => own[end]).some((end) => !end))

export function scoreOf(match: PoolMatch, typed: TypedMatch): MatchScore {
  const { ends, irm, notes } = typed
  const last = shotEnds(typed)
  return {
    group: match.group,
    round: match.round,
    sides: match.sides.map(({ matchNo, teamId }, side) => ({
      matchNo,
      teamId,
      ends: ends[side as 0 | 1].some((end) => end !== '')
        ? Array.from({ length: last }, (_, index) => Number(ends[side as 0 | 1][index]) || 0)
        : [],
      irm: irm[side as 0 | 1],
      notes: notes.trim(),
    })),
  }
}

/** Whether a score is about this match, with the same teams in it. */
export const isAbout = ({ group, round, sides }: MatchScore, match: PoolMatch) =>
  group === match.group &&
  round === match.round &&
  sides.every(
    ({ matchNo, teamId }, side) => matchNo === match.sides[side]?.matchNo && teamId === match.sides[side].teamId,
  )

/** The match with a score that is on its way to the store. */
export const withScore = (match: PoolMatch, { sides }: MatchScore): PoolMatch => ({
  ...match,
  sides: bothOf((side) => {
    const { ends, irm, notes = '' } = sides[side]!
    return { ...match.sides[side], ends, irm, notes }
  }),
})
