import {
  type Board,
  boardChanges,
  type Change,
  finalsBoard,
  qualificationBoards,
} from '../../core/engine/day/announcer'
import { followCompetition } from '../../core/ui/competition-screen'
import type { ServiceLocator } from '../../core/ui/services'

/** Nobody can read out a list that moves; and its marks stay as long. */
const PAUSE_MILLISECONDS = 20_000

/** A whole round ends at about the same time, and each of its winners has to be read out. */
const FINISHED = 32

export type Tab = 'qualif' | 'finals' | 'archer'

export async function createSpeakerViewModel(locator: ServiceLocator) {
  const day = locator.get('repositoryFactory').create('day')
  const competition = await followCompetition(locator, (tournamentId) => day.readDay(tournamentId, {}), {
    pauseMilliseconds: PAUSE_MILLISECONDS,
  })
  if (!competition) return null
  const { state } = competition
  const view = { tab: 'qualif' as Tab, top: 8, category: '', search: '', archerId: 0 }

  /** What follows from one read; it holds until the next. */
  function readingOf(previous?: readonly Board[]) {
    const { participants, events, schedule } = state
    const boards = qualificationBoards(participants, { top: 0 })
    return {
      participants,
      boards,
      changes: previous ? boardChanges(previous, boards) : new Map<number, Change>(),
      finals: finalsBoard(events, schedule, { done: FINISHED }),
      readAt: new Date(),
    }
  }
  let reading = readingOf()

  return {
    ...competition,
    view,

    reading() {
      if (reading.participants !== state.participants) reading = readingOf(reading.boards)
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
