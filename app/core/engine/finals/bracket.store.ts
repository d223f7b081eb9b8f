import type { Database } from '../../db/database'
import { deleteRows, updateRows } from '../../db/statements'
import { codedError } from '../../errors'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { dropLostRounds } from '../rules/event-rows'
import { matchAt, windowOf } from './bracket'
import { type BracketDetail, readDetail } from './bracket-detail'
import { changeBrackets, type Draw, drawBrackets, type Known, requireKnown, startOver, takeBack } from './bracket-draw'
import { type BracketSummary, listBrackets } from './bracket-list'
import { loadState, type StoredBrackets, saveState } from './bracket-state'
import { followCut } from './groups/finals-groups'
import { enterMatch, entryOf, holds, isAbout, type MatchEntry } from './match-entry'
import { numQualifiedByPhase } from './phases'
import { propagateResult } from './propagation'
import { requireSize } from './seeding'
import { rankWaiting } from './waiting-events'

/** What each answer takes besides. */
interface Asked {
  /** Whether teams come with the archers of their clubs, for which all entries are read. */
  archers?: boolean
}

interface EnteredMatch extends Omit<MatchEntry, 'isHeld'>, Asked {
  /** What stood there before, as the match was shown. */
  was?: MatchEntry
}

/**
 * Refuses to overwrite a score that whoever enters one has not seen. One that is stored already may come again, but it is
 * nobody else's: those who shot it must still meet.
 */
export function requireSeenMatch(
  { state }: Pick<StoredBrackets, 'state'>,
  matchNo: number,
  { was, ...entry }: MatchEntry & { was?: MatchEntry },
) {
  const match = matchAt(state, matchNo)
  if (!match) return
  if (was && !holds(state, match, was) && !holds(state, match, entry)) {
    throw codedError('SCORE_CHANGED', 'errors.SCORE_CHANGED', { status: 409, stored: entryOf(state, match) })
  }
  if (!isAbout(match, entry)) throw codedError('MATCHES_REDRAWN', 'errors.MATCHES_REDRAWN', { status: 409 })
}

/** The brackets of a competition's events: those of archers, or those of teams. */
export function createBracketStore(db: Database, { team = false }: { team?: boolean } = {}) {
  const read = async (db: Database, tournamentId: number, code: string, archers = true) =>
    readDetail(db, await loadState(db, tournamentId, team, code), archers)

  const change = <T>(
    tournamentId: number,
    code: string,
    work: (db: Database, brackets: StoredBrackets) => Promise<T>,
  ) => changeBrackets(db, tournamentId, team, code, work)

  return {
    /** Lists the events in their order, with what each waits for. */
    async overview(tournamentId: number): Promise<{ events: BracketSummary[] }> {
      await rankWaiting(db, tournamentId, team)
      return { events: await listBrackets(db, tournamentId, team) }
    },

    /** Reads an event with its bracket, its archers or teams, and its ties. */
    async detail(tournamentId: number, code: string, { archers }: Asked = {}): Promise<BracketDetail> {
      await rankWaiting(db, tournamentId, team, code)
      return read(db, tournamentId, code, archers)
    },

    /** Sets from which round on an event has matches, 0 for none, and takes its draw back. */
    async setPhase(
      tournamentId: number,
      code: string,
      { phase, archers, ...known }: Known & Asked & { phase: number },
    ) {
      await change(tournamentId, code, async (db, brackets) => {
        const { competition, state, main, levels } = brackets
        const { event, phases, individuals } = state
        const numQualified = numQualifiedByPhase(phase)
        if (event.EvFinalFirstPhase === phase && event.EvNumQualified === numQualified) return
        if (phase) requireSize({ ...event, EvFinalFirstPhase: phase }, phases)
        requireKnown(brackets, known)

        const before = { ...event }
        Object.assign(event, { EvFinalFirstPhase: phase, EvNumQualified: numQualified })
        const { first, last } = windowOf(event)
        for (const row of state === main ? individuals.values() : []) {
          if (team || (row.IndRankFinal >= first && row.IndRankFinal <= last)) row.IndRankFinal = 0
        }
        startOver(brackets)
        const key = { EvTournament: competition.ToId, EvCode: event.EvCode, EvTeamEvent: event.EvTeamEvent }
        await dropLostRounds(db, { ...key, EvFinalFirstPhase: phase })
        const below = state === main ? [...levels, ...main.below].map(({ event }) => event) : []
        const moved = followCut(event, before, below)
        await saveState(db, brackets, [
          updateRows('Events', { EvFinalFirstPhase: phase, EvNumQualified: numQualified }, key),
          ...[...moved].map(([EvCode, places]) => updateRows('Events', places, { ...key, EvCode })),
          ...takeBack(brackets),
        ])
        await recomputeQualificationRanking(db, tournamentId)
      })
      return read(db, tournamentId, code, archers)
    },

    /** Settles the ties and draws the bracket. */
    async shootOff(tournamentId: number, code: string, { archers, ...draw }: Draw & Asked = {}) {
      await drawBrackets(db, tournamentId, team, code, draw)
      return read(db, tournamentId, code, archers)
    },

    /** Takes the draw back, with every result. */
    async reset(tournamentId: number, code: string, { archers, ...known }: Known & Asked = {}) {
      await change(tournamentId, code, async (db, brackets) => {
        const { state, main, competition } = brackets
        requireKnown(brackets, known)
        if (state === main) for (const row of state.individuals.values()) row.IndRankFinal = 0
        startOver(brackets)
        const lineups = { TfcTournament: competition.ToId, TfcEvent: state.event.EvCode }
        await saveState(db, brackets, [
          ...takeBack(brackets),
          ...(team && state === main ? [deleteRows('TeamFinComponent', lineups)] : []),
        ])
        await recomputeQualificationRanking(db, tournamentId)
      })
      return read(db, tournamentId, code, archers)
    },

    /** Enters a match, or corrects it: whoever wins it goes on, and so do the losers who play for their places. */
    async enterMatch(tournamentId: number, code: string, matchNo: number, { archers, ...entry }: EnteredMatch) {
      const entered = await change(tournamentId, code, async (db, brackets) => {
        const { state } = brackets
        if (!state.event.EvShootOff) {
          throw codedError('BRACKET_NOT_READY', 'The bracket has not been drawn yet.', { status: 409 })
        }
        requireSeenMatch(brackets, matchNo, entry)
        if (!enterMatch(state, matchNo, entry)) {
          throw codedError('MATCH_BYE', 'This match is a bye.', { status: 409 })
        }
        await saveState(db, brackets)
        return brackets
      })
      return readDetail(db, entered, archers ?? true)
    },

    /** Gives a match to one of its sides, for devices that decide by a rule of their own. */
    propagateMatchResult: (tournamentId: number, code: string, matchNo: number, winnerMatchNo: number) =>
      change(tournamentId, code, async (db, brackets) => {
        const answer = propagateResult(brackets.state, matchNo, winnerMatchNo)
        await saveState(db, brackets)
        return answer
      }),
  }
}
export type BracketStore = ReturnType<typeof createBracketStore>
