import type { FinalsState, Match } from '../../engine/finals/bracket'
import { type KeptDrafts, keptDrafts } from '../../storage/kept-drafts'
import type { ScoreEntry } from '../scores/entry'
import type { MatchDraft, OpenedMatch } from './match-draft'

/** A match half typed, with what stood there when somebody began. */
interface KeptMatch extends Pick<OpenedMatch, 'was'> {
  draft: MatchDraft
  /** A number half typed, with its place. */
  typing?: Pick<ScoreEntry, 'at' | 'typed'>
}

interface Typist {
  tournamentId: number
  /** The login of who types here. */
  user: string
}

export type MatchDrafts = KeptDrafts<KeptMatch>
export const matchDraftsOf = ({ tournamentId, user }: Typist): MatchDrafts =>
  keptDrafts('typed-matches', tournamentId, user)

export const matchKey = (team: boolean, code: string, matchNo: number) => [Number(team), code, matchNo].join('/')

/** What was typed of a match, as long as the same two stand in it. */
export function keptMatch(drafts: MatchDrafts, { team, event }: FinalsState, match: Match): KeptMatch | undefined {
  const kept = drafts.get(matchKey(team, event.EvCode, match[0].FinMatchNo))
  const isAbout = kept?.draft.sides.every(({ athlete }, side) => athlete === match[side]!.FinAthlete)
  return isAbout ? kept : undefined
}
