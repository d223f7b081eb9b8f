/*
 * Arranges participants for a start list: first by session, then by the number of their target,
 * with those who have no target kept apart. The sessions passed in only add a name and a first
 * target; a session that is not among them still appears if it has archers.
 */
import { groupBy } from '../../collections'
import { compareText } from '../names'
import type { ParticipantRow, QualificationSession } from './participants'

interface Choice {
  /** 0 for all. */
  session?: number
  /** Whether targets without archers are listed, too. */
  includeEmpty?: boolean
  sessions?: readonly QualificationSession[]
}

export interface StartListTarget {
  number: number
  archers: ParticipantRow[]
}

const byName = (a: ParticipantRow, b: ParticipantRow) => compareText(a.name, b.name)

/** The archers of each session by their targets; behind them who has no place, and last who is in no session. */
export function startListBySession(
  participants: readonly ParticipantRow[],
  { session = 0, includeEmpty = false, sessions = [] }: Choice = {},
) {
  const chosen = participants.filter((archer) => !session || archer.session === session)
  const bySession = [...groupBy(chosen, (archer) => archer.session)]
  // Session 0 stands for none and counts as infinity, so it comes last.
  bySession.sort(([a], [b]) => (a || Number.POSITIVE_INFINITY) - (b || Number.POSITIVE_INFINITY))
  return bySession.map(([order, archers]) => {
    const { name = '', firstTarget = 1 } = sessions.find((each) => each.order === order) ?? {}
    const placed = archers
      .filter(({ target }) => target)
      .toSorted((a, b) => a.targetSort - b.targetSort || byName(a, b))
    // `parseInt` stops at the letter: "12A" and "12B" both come under 12.
    const targets = groupBy(placed, ({ target }) => Number.parseInt(target, 10))
    const last = Math.max(...targets.keys())
    // Fills gaps only below the highest target in use: from 1, with archers on 2 and 4, it adds 1
    // and 3. If nobody is placed, `last` is -Infinity and nothing is added.
    for (let number = firstTarget; includeEmpty && number < last; number++) {
      if (!targets.has(number)) targets.set(number, [])
    }
    // The added targets stand at the end of the map, so it has to be sorted by number.
    return {
      session: order,
      name,
      targets: [...targets]
        .sort(([a], [b]) => a - b)
        .map(([number, archers]): StartListTarget => ({ number, archers })),
      unplaced: archers.filter(({ target }) => !target).toSorted(byName),
    }
  })
}
