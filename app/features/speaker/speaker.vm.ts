import {
  type Board,
  boardChanges,
  type Change,
  finalsBoard,
  MARKED_MILLISECONDS,
  qualificationBoards,
  readingsToMark,
} from '../../core/engine/day/announcer'
import { followCompetition } from '../../core/ui/competition-screen'
import type { ServiceLocator } from '../../core/ui/services'

/** A whole round ends at about the same time, and each of its winners has to be read out. */
const FINISHED = 32

export type Tab = 'qualif' | 'finals' | 'archer'

export async function createSpeakerViewModel(locator: ServiceLocator) {
  const day = locator.get('repositoryFactory').create('day')
  const competition = await followCompetition(locator, (tournamentId) => day.readDay(tournamentId, {}), {
    // Nobody can read out a list that moves.
    pauseMilliseconds: MARKED_MILLISECONDS,
  })
  if (!competition) return null
  const { state } = competition
  const view = { tab: 'qualif' as Tab, top: 8, category: '', search: '', archerId: 0 }

  /** The readings that marks still compare with, the oldest first. */
  let earlier: { boards: readonly Board[]; readAt: Date }[] = []
  /** What follows from one read; it holds until the next. */
  function readNow() {
    const { participants, events, schedule } = state
    const boards = qualificationBoards(participants, { top: 0 })
    const readAt = new Date()
    earlier = readingsToMark(earlier, readAt)
    const changes = earlier[0] ? boardChanges(earlier[0].boards, boards) : new Map<number, Change>()
    earlier.push({ boards, readAt })
    return {
      participants,
      boards,
      changes,
      finals: finalsBoard(events, schedule, { done: FINISHED }),
      readAt,
    }
  }
  let reading = readNow()

  return {
    ...competition,
    view,

    reading() {
      if (reading.participants !== state.participants) reading = readNow()
      return reading
    },

    shownBoards: () => qualificationBoards(state.participants, view),

    change(values: Partial<typeof view>) {
      Object.assign(view, values)
      competition.draw()
    },
  }
}
export type SpeakerViewModel = NonNullable<Awaited<ReturnType<typeof createSpeakerViewModel>>>
