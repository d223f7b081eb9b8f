/*
 * Reads, for the pool operations that change something, the stored values in the shape of the
 * fields they take: was answers what an operation's own was field holds, outcome the groups that a
 * draw has left. Everything comes from the store, so nothing is kept here between calls.
 */
import type { LinkedChanges } from '../linked/linked-changes'
import { fieldsNamedIn } from '../operations/changed-fields'
import { matchDaysOf } from './round-robin'
import { tieOrderOf } from './round-robin.reads'
import { countShotPools, createRoundRobinStore } from './round-robin.store'

export const roundRobinChanges = {
  saveConfig: {
    was: async (db, tournamentId, code, sent) =>
      fieldsNamedIn({ ...sent }, { ...(await createRoundRobinStore(db).getConfig(tournamentId, code)) }),
  },
  deleteConfig: {
    was: async (db, tournamentId, code) => ({ shotMatches: await countShotPools(db, tournamentId, code) }),
  },
  saveSchedule: {
    async was(db, tournamentId, code) {
      const { schedule } = await createRoundRobinStore(db).getConfig(tournamentId, code)
      // An event without a schedule answers the empty one, not nothing.
      return schedule ?? matchDaysOf({})
    },
  },
  generate: {
    async outcome(db, tournamentId, code) {
      const { currentGroups } = await createRoundRobinStore(db).listTeams(tournamentId, code)
      return { groups: currentGroups }
    },
  },
  setTieOrder: {
    async was(db, tournamentId, code, { decisions = [] }) {
      const order = tieOrderOf(await createRoundRobinStore(db).getStandings(tournamentId, code))
      // Only the teams being decided are listed; one without an order gets 0, which stands for
      // open.
      return { order: Object.fromEntries(decisions.map(({ teamId }) => [teamId, order[teamId] ?? 0])) }
    },
  },
} satisfies LinkedChanges<'roundRobin'>
