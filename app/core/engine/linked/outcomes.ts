import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import { recordOf } from '../../records'
import { createDivision1Store } from '../division-1/division-1.store'
import { readFieldSettings } from '../field/board.store'
import { type PlaceReservation, reservationAt } from '../field/field-settings'
import { loadState } from '../finals/bracket-state'
import { findGroup, isOfTeams, readRules } from '../finals/group-rules'
import { readOrder } from '../finals/tie-order'
import { type Exemption, exemptOf } from '../greffe/greffe.store'
import type { NewPayment } from '../greffe/records'
import { type BulkChange, selectArchers } from '../registrations/bulk-changes'
import { finalistsOf, statusesOf } from '../registrations/participants.store'
import { readRegistrationBook } from '../registrations/registration-book.store'
import { createRegistrationsStore } from '../registrations/registrations.store'
import type { TieBreakChange } from '../results/score-change'
import { readTieBreaks, tieBreakId, tieBreaksById } from '../results/tie-breaks'
import { tieOrderOf } from '../round-robin/round-robin.reads'
import { createRoundRobinStore } from '../round-robin/round-robin.store'
import { readRace } from '../run-archery/race-reads'
import { rankKey } from '../run-archery/race-rows'
import { isoStart } from '../run-archery/start-times'
import type { Call } from './links.store'

// What some changes come to depends on what stands there, and the web may hold something else by then. They go there
// with what they came to here: a score that is corrected on the web would seed a bracket otherwise that is shot already.

type Args = readonly unknown[]
type Settle = (db: Database, call: Call) => Promise<Call>

const withSent = ({ args, ...call }: Call, sent: object): Call => ({
  ...call,
  args: [...args.slice(0, -1), { ...(args.at(-1) as object), ...sent }],
})

/** Adds what stood there before, unless the screen has said so. */
function seeing(read: (db: Database, args: Args) => Promise<object>): Settle {
  return async (db, call) => {
    const { was } = call.args.at(-1) as { was?: object }
    return was ? call : withSent(call, { was: await read(db, call.args) })
  }
}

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
    withSent(call, { order: await ranksOf(db, call.args, team) })

/** By domain and name. */
type Settling = Readonly<Record<string, Readonly<Record<string, Settle>>>>

/** Run once the change is made. */
const AFTER: Settling = {
  brackets: { shootOff: drawn(false) },
  teamBrackets: { shootOff: drawn(true) },
  finals: { generateGroup: asDrawn },
  roundRobin: { generate: withGroups },
  runArchery: { drawStart: withLots },
}

/**
 * Run before. What was paid or who passed a gate keeps its time. What names the values that stand there now can be refused
 * on the web, where somebody has decided otherwise.
 */
const BEFORE: Settling = {
  participants: {
    bulk: withArchers,
    setStatus: seeing(async (db, [tournamentId, sent]) => {
      const { registrations } = await readRegistrationBook(db, Number(tournamentId))
      const { enIds } = sent as { enIds: number[] }
      return { status: statusesOf(registrations.filter(({ EnId }) => enIds.includes(EnId))) }
    }),
    setFinals: seeing(async (db, [tournamentId, sent]) => {
      const { registrations } = await readRegistrationBook(db, Number(tournamentId))
      const ids = (sent as { changes: { enId: number }[] }).changes.map(({ enId }) => enId)
      return { finals: finalistsOf(registrations.filter(({ EnId }) => ids.includes(EnId))) }
    }),
  },
  registration: {
    setPublicationOptOut: seeing(async (db, [tournamentId, archerCode]) => {
      const card = await createRegistrationsStore(db).getArcher(Number(tournamentId), String(archerCode))
      return { publicationOptOut: card.publicationOptOut }
    }),
  },
  fftaD1: {
    assignTeam: seeing(async (db, [tournamentId, sent]) => {
      const { event, pos } = sent as { event: string; pos: number }
      const { events } = await createDivision1Store(db).config(Number(tournamentId))
      return { club: events.find(({ code }) => code === event)?.teams.find((team) => team.pos === pos)?.code ?? '' }
    }),
    saveDay: seeing(async (db, [tournamentId, sent]) => {
      const { days } = await createDivision1Store(db).config(Number(tournamentId))
      const { day: _number, ...stored } = days[(sent as { day: number }).day - 1]!
      return stored
    }),
  },
  roundRobin: {
    saveConfig: seeing(async (db, [tournamentId, code, sent]) => {
      const stored = await createRoundRobinStore(db).getConfig(Number(tournamentId), String(code))
      return Object.fromEntries(Object.entries(stored).filter(([name]) => name in (sent as object)))
    }),
    setTieOrder: seeing(async (db, [tournamentId, code, sent]) => {
      const order = tieOrderOf(await createRoundRobinStore(db).getStandings(Number(tournamentId), String(code)))
      const { decisions = [] } = sent as { decisions?: { teamId: number }[] }
      return { order: Object.fromEntries(decisions.map(({ teamId }) => [teamId, order[teamId] ?? 0])) }
    }),
  },
  finals: {
    setIndividualShootOff: seeing(async (db, [tournamentId, code, sent]) => {
      const order = await readOrder(db, Number(tournamentId), String(code))
      const { decisions = [] } = sent as { decisions?: { indId: number }[] }
      return { shootOff: Object.fromEntries(decisions.map(({ indId }) => [indId, order.get(indId) ?? 0])) }
    }),
  },
  badges: {
    scan: async (_, call) => withSent(call, { at: localSqlDateTime(), ...recordOf(call.args.at(-1)) }),
  },
  greffe: {
    savePayment: async (_, call) => {
      const { payment } = call.args.at(-1) as { payment: NewPayment }
      return withSent(call, { payment: { at: new Date().toISOString(), ...payment } })
    },
    setExempt: seeing(async (db, [tournamentId, sent]) => ({
      exempt: await exemptOf(db, Number(tournamentId), sent as Exemption),
    })),
  },
  fieldPlan: {
    setBlocked: seeing(async (db, [tournamentId, sent]) => {
      const { blocked } = await readFieldSettings(db, Number(tournamentId))
      return { label: reservationAt(blocked, sent as PlaceReservation) }
    }),
  },
  results: {
    saveTieBreaks: seeing(async (db, [tournamentId, sent]) => {
      const ids = (sent as TieBreakChange).items.map(tieBreakId)
      return { items: tieBreaksById(await readTieBreaks(db, Number(tournamentId), ids)) }
    }),
  },
}

const foundIn = (settling: Settling, { domain, name }: Call) => settling[domain]?.[name]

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
    args: [args[0], args[1], { order, shotMatches, archers: false }],
  }
}

async function withGroups(db: Database, call: Call): Promise<Call> {
  const [tournamentId, code] = call.args
  const { currentGroups } = await createRoundRobinStore(db).listTeams(Number(tournamentId), String(code))
  return withSent(call, { groups: currentGroups })
}

async function withLots(db: Database, call: Call): Promise<Call> {
  const [tournamentId, team, event, phase] = call.args
  const id = { tournamentId: Number(tournamentId), team: Number(team), event: String(event), phase: Number(phase) }
  const { ranks } = await readRace(db, id)
  const placeOf = (rank: (typeof ranks)[number]) =>
    `${isoStart(rank.RarStartlist)} ${String(rank.RarGroup).padStart(4, '0')} ${String(rank.RarTarget).padStart(4, '0')}`
  const order = ranks.toSorted((one, other) => (placeOf(one) < placeOf(other) ? -1 : 1)).map(rankKey)
  return withSent(call, { order, keepOrder: false })
}

async function withArchers(db: Database, call: Call): Promise<Call> {
  const change = call.args[1] as BulkChange
  const meant = selectArchers(await readRegistrationBook(db, Number(call.args[0])), change.filter)
  const enIds = meant.map(({ EnId }) => EnId)
  // An empty list would stand for everybody.
  return enIds.length ? withSent(call, { filter: { enIds } }) : call
}
