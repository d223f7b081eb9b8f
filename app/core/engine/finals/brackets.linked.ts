import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import type { LinkedChanges } from '../linked/linked-changes'
import { matchAt } from './bracket'
import { loadState } from './bracket-state'

/** The whole ranking by which a bracket was drawn, as the order of one tie after the other. */
export async function drawnOrder(db: Database, tournamentId: number, code: string, team: boolean) {
  const { main } = await loadState(db, tournamentId, team, code)
  const ranked = [...main.individuals].filter(([, { IndRank }]) => IndRank > 0)
  const byRank = groupBy(ranked, ([, { IndRank }]) => IndRank)
  return Object.fromEntries([...byRank].map(([rank, rows]) => [rank, rows.map(([id]) => id)]))
}

const changesOf = (team: boolean) =>
  ({
    shootOff: {
      outcome: async (db, tournamentId, code) => ({
        order: await drawnOrder(db, tournamentId, code, team),
        isWhole: true,
      }),
    },
    swap: {
      /** Who stands first now: on the web, he may have been brought there already. */
      async outcome(db, tournamentId, code, matchNo) {
        const { state } = await loadState(db, tournamentId, team, code)
        return { first: matchAt(state, matchNo)?.[0].FinAthlete }
      },
    },
    enterMatch: {
      /** Those who have shot the match: on the web, others may meet in it. */
      async chosen(db, tournamentId, code, matchNo, { sides }) {
        const { state } = await loadState(db, tournamentId, team, code)
        const standing = new Map(matchAt(state, matchNo)?.map((row) => [row.FinMatchNo, row.FinAthlete]))
        return { sides: sides.map((side) => ({ athlete: standing.get(side.matchNo), ...side })) }
      },
    },
  }) satisfies LinkedChanges<'brackets'>

export const bracketChanges = changesOf(false)

export const teamBracketChanges = {
  ...changesOf(true),
  substitute: {
    chosen: async (_db, _tournamentId, _code, _teamKey, { at = localSqlDateTime().slice(0, 16) }) => ({ at }),
  },
} satisfies LinkedChanges<'teamBrackets'>
