import type { BracketDetail } from '../../core/engine/finals/bracket-detail'
import type { MatchDuel } from '../../core/engine/zedazire/match-duels'
import { zedazireOperations } from '../../core/engine/zedazire/zedazire.operations'
import { isLost } from '../../core/http/save-failures'
import { mayHandOver } from '../../core/ui/match/hand-over'
import { type MatchScreen, openMatchDialog } from '../../core/ui/match/match-dialog'
import type { MatchesViewModel } from './matches.vm'
import { bracketsWith } from './waiting-matches'

/** The dialog of a match, over the operations that judges may use. */
function matchScreen(vm: MatchesViewModel, read: BracketDetail, duel: MatchDuel): MatchScreen {
  const { i18n, tournamentId, user, saveService } = vm
  let detail = read

  return {
    i18n,
    tournamentId,
    user,
    saveService,
    brackets: () => bracketsWith(detail, vm.waitingScores()),
    detail: () => detail,
    entrant: (athlete) => detail.entrants.find(({ id }) => id === athlete),
    mayEnterMatches: () => vm.may(zedazireOperations.writeMatchScore),
    refresh: vm.refresh,
    onChange: (dialog, listener) =>
      vm.followMatch(dialog, duel, (now) => {
        detail = now
        listener()
      }),
    holdsTeams: true,
    // Another code is opened once this match is closed.
    scan() {},
    enterMatch(eventCode, matchNo, { mode, sides, was }, label, shownIn) {
      // Confirmed as soon as somebody has won it.
      const score = { eventCode, pairBase: matchNo, mode, sides, was, confirm: true }
      return vm.save(duel, score, { label, shownIn })
    },
  }
}

export async function openMatch(vm: MatchesViewModel, duel: MatchDuel) {
  const detail = await vm.readMatch(duel)
  if (detail) openMatchDialog(matchScreen(vm, detail, duel), duel.eventCode, duel.pairBase)
}

/** Saves the typed result of a match. Whoever had gone on from it may have shot since. */
export function saveResult(vm: MatchesViewModel, duel: MatchDuel) {
  const isDecided = duel.sides.some(({ winLose }) => winLose)
  return vm.saveResult(duel, async (entry) => {
    if (!isDecided) return true
    try {
      const detail = await vm.readMatch(duel)
      return detail ? mayHandOver(matchScreen(vm, detail, duel), duel.eventCode, duel.pairBase, entry) : false
    } catch (error) {
      // Without a network nobody can tell, and the result waits for it like any other.
      if (isLost(error)) return true
      throw error
    }
  })
}
