import type { MatchEntry } from '../../core/engine/finals/match-entry'
import type { MatchDuel } from '../../core/engine/zedazire/match-duels'
import type { MatchScore } from '../../core/engine/zedazire/score-requests'
import { isLost } from '../../core/http/save-failures'
import { inTime } from '../../core/in-time'
import { keptDrafts } from '../../core/storage/kept-drafts'
import { keepCurrent } from '../../core/ui/keep-current'
import { type Answers, type FollowedPlace, PATIENCE_MILLISECONDS } from './place'
import { isAbout, resultRequest, standingIn, storedResult, type TypedResult } from './typed-result'
import { duelWith } from './waiting-matches'

const namesOf = ({ sides }: MatchDuel) => sides.map(({ listedName }) => listedName).join(' – ')

/** The matches of the list: which one is open, and what is typed of each. */
export function createMatchesViewModel(followed: FollowedPlace) {
  const { i18n, tournamentId, user, state, place, zedazire, saveService, toastService, draw, refresh } = followed
  const { t } = i18n
  const results = keptDrafts<TypedResult>('typed-results', tournamentId, user)
  let isReadingMatch = false

  /** The events as they were read last, for whoever scores on while nobody answers. */
  const events = new Map<string, Answers['match']>()

  const saves = () =>
    saveService.of('zedazire', 'writeMatchScore').filter(({ args: [score] }) => score.tournamentId === tournamentId)
  /** What is on its way to the store. */
  const waitingScores = () => saves().flatMap(({ state, args: [score] }) => (state === 'refused' ? [] : score))

  const named = ({ teamEvent, eventCode, pairBase }: MatchDuel) => ({ tournamentId, teamEvent, eventCode, pairBase })
  const eventOf = ({ teamEvent, eventCode }: MatchDuel) => `${teamEvent} ${eventCode}`
  async function readEvent(duel: MatchDuel) {
    const event = await zedazire.match(named(duel))
    events.set(eventOf(duel), event)
    return event
  }

  function save(
    duel: MatchDuel,
    score: Omit<MatchScore, 'tournamentId'>,
    options: { label: string; shownIn?: Element },
  ) {
    const onStored = () => {
      // As it was read, the event lacks this score.
      events.delete(eventOf(duel))
      readEvent(duel).catch(() => {})
      return refresh()
    }
    return saveService.save('zedazire', 'writeMatchScore', [{ ...named(duel), ...score }], { ...options, onStored })
  }

  function duels(): MatchDuel[] {
    if (state.list?.type !== 'match') return []
    const scores = waitingScores()
    return (state.list.contexts as MatchDuel[]).map((duel) => duelWith(duel, scores, events.get(eventOf(duel))))
  }

  function typedResult(duel: MatchDuel) {
    const typed = results.get(duel.id)
    return typed && isAbout(typed, duel) ? typed : undefined
  }

  return {
    ...followed,
    duels,
    isOpenDuel: ({ id }: MatchDuel) => id === place.duel,
    openDuel: () => duels().find(({ id }) => id === place.duel),
    turnTo(duel: string | undefined) {
      place.duel = duel
      draw()
    },

    isReadingMatch: () => isReadingMatch,
    /** The event of a match, to score it; nothing while somebody waits for it already. */
    async readMatch(duel: MatchDuel) {
      if (isReadingMatch) return
      isReadingMatch = true
      draw()
      try {
        return await inTime(readEvent(duel), PATIENCE_MILLISECONDS, 'No answer')
      } catch (error) {
        const event = events.get(eventOf(duel))
        if (event && isLost(error)) return event
        throw error
      } finally {
        isReadingMatch = false
        draw()
      }
    },

    /** Reads it again while its dialog is open. */
    followMatch: (dialog: Element, duel: MatchDuel, show: (event: Answers['match']) => void) =>
      keepCurrent(dialog, { saveService, read: () => readEvent(duel), show }),

    /** What is typed of a match, until it is saved. */
    resultOf: (duel: MatchDuel) => typedResult(duel) ?? storedResult(duel),
    hasTypedResult: (duel: MatchDuel) => typedResult(duel) !== undefined,
    typeResult(duel: MatchDuel, typed: TypedResult) {
      results.set(duel.id, { ...typed, standing: standingIn(duel) })
      draw()
    },
    /** Saves it if `mayEnter` agrees, or shows what is missing. */
    async saveResult(duel: MatchDuel, mayEnter: (entry: MatchEntry) => Promise<boolean>) {
      const typed = typedResult(duel)
      if (!typed) return
      const request = resultRequest(typed, duel)
      if (typeof request === 'string') return this.typeResult(duel, { ...typed, lacks: request })
      if (!(await mayEnter(request))) return
      results.set(duel.id, undefined)
      const label = `${namesOf(duel)} ${typed.scores.join('–')}`
      save(duel, request, { label })
      draw()
    },
    /** What this phone has still to save of matches. */
    saves,
    waitingScores,
    save,

    confirmMatch(duel: MatchDuel) {
      saveService.save('zedazire', 'confirmMatch', [{ ...named(duel), sides: standingIn(duel) }], {
        label: `${namesOf(duel)} · ${t('zedazire.scoring.confirmMatch', 'Confirm match')}`,
        onStored() {
          toastService.success(t('zedazire.scoring.matchConfirmed', 'Match confirmed'))
          refresh()
        },
      })
    },

    /** Sends the winner on, and says whether anybody moved. */
    async advance(duel: MatchDuel) {
      await saveService.whenIdle()
      const { propagation } = await inTime(zedazire.advancePhase(named(duel)), PATIENCE_MILLISECONDS, 'No answer')
      const hasMoved = 'updates' in propagation && propagation.updates.some(({ updated }) => updated)
      if (hasMoved) toastService.success(t('zedazire.scoring.phaseAdvanced', 'Winner advanced to next round'))
      else toastService.info(t('zedazire.scoring.notAdvanced', 'Nobody had to move: the next round is up to date.'))
      await refresh()
    },
  }
}
export type MatchesViewModel = ReturnType<typeof createMatchesViewModel>
