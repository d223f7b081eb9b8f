import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import { matchAt } from '../finals/bracket'
import { loadState } from '../finals/bracket-state'
import { findGroup, isOfTeams, readRules } from '../finals/group-rules'
import { createRoundRobinStore } from '../round-robin/round-robin.store'
import { orderOf } from '../run-archery/advancement'
import { slotsOf } from '../run-archery/phases'
import { readRace } from '../run-archery/race-reads'
import { rankKey } from '../run-archery/race-rows'
import { phaseBehind } from '../run-archery/races.store'
import { isoStart } from '../run-archery/start-times'
import type { Args, Call } from './journal'
import { BEFORE } from './seen-before'
import { foundIn, raceOf, type Settle, type Settling, withSent } from './settling'

/** The whole ranking by which a bracket was drawn, as the order of one tie after the other. */
async function ranksOf(db: Database, [tournamentId, code]: Args, team: boolean) {
  const { main } = await loadState(db, Number(tournamentId), team, String(code))
  const ranked = [...main.individuals].filter(([, { IndRank }]) => IndRank > 0)
  const byRank = groupBy(ranked, ([, { IndRank }]) => IndRank)
  return Object.fromEntries([...byRank].map(([rank, rows]) => [rank, rows.map(([id]) => id)]))
}

const drawn =
  (team: boolean): Settle =>
  async (db, call) =>
    withSent(call, { order: await ranksOf(db, call.args, team), isWhole: true })

/** Who stands first now: on the web, he may have been brought there already. */
const swapped =
  (team: boolean): Settle =>
  async (db, call) => {
    const [tournamentId, code, matchNo] = call.args
    const { state } = await loadState(db, Number(tournamentId), team, String(code))
    return withSent(call, { first: matchAt(state, Number(matchNo))?.[0].FinAthlete })
  }

/** Run once the change is made. */
const AFTER: Settling = {
  brackets: { shootOff: drawn(false), swap: swapped(false) },
  teamBrackets: { shootOff: drawn(true), swap: swapped(true) },
  finals: { generateGroup: asDrawn },
  roundRobin: { generate: withGroups },
  runArchery: { drawStart: withLots, advance: asSent },
}

/** Whether it may come to something else on the web than here. */
export const isOpenEnded = (call: Call) =>
  Boolean(foundIn(AFTER, call)) || (call.domain === 'participants' && call.name === 'bulk')

export const settleBefore = async (db: Database, call: Call) => (await foundIn(BEFORE, call)?.(db, call)) ?? call
export const settleAfter = async (db: Database, call: Call) => (await foundIn(AFTER, call)?.(db, call)) ?? call

async function asDrawn(db: Database, { args }: Call): Promise<Call> {
  const { teamEvent, shotMatches } = (args[2] ?? {}) as { teamEvent?: number; shotMatches?: number }
  const isTeam = isOfTeams(findGroup(await readRules(db, Number(args[0])), String(args[1]), { teamEvent }))
  const order = await ranksOf(db, args, isTeam)
  return {
    domain: isTeam ? 'teamBrackets' : 'brackets',
    name: 'shootOff',
    args: [args[0], args[1], { order, isWhole: true, shotMatches, archers: false }],
  }
}

async function withGroups(db: Database, call: Call): Promise<Call> {
  const [tournamentId, code] = call.args
  const { currentGroups } = await createRoundRobinStore(db).listTeams(Number(tournamentId), String(code))
  return withSent(call, { groups: currentGroups })
}

/** Who took which place of the next phase: among equals, lots have decided. */
async function asSent(db: Database, call: Call): Promise<Call> {
  const { id, format } = await readRace(db, raceOf(call))
  const phase = phaseBehind(id.phase, format)
  const { ranks } = await readRace(db, { ...id, phase })
  return withSent(call, { order: orderOf(slotsOf(phase, format), ranks) })
}

async function withLots(db: Database, call: Call): Promise<Call> {
  const { ranks } = await readRace(db, raceOf(call))
  const placeOf = (rank: (typeof ranks)[number]) =>
    `${isoStart(rank.RarStartlist)} ${String(rank.RarGroup).padStart(4, '0')} ${String(rank.RarTarget).padStart(4, '0')}`
  const order = ranks.toSorted((one, other) => (placeOf(one) < placeOf(other) ? -1 : 1)).map(rankKey)
  return withSent(call, { order, keepOrder: false })
}
