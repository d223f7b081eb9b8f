/*
 * Adds to a call, before it is carried out, what the change depends on: mostly the values that
 * stand there now, under `was`, and in places the time or the archers concerned. The table is
 * keyed by domain and name, and each entry takes a call and returns one whose last argument
 * carries the additions. Most entries come from `seeing`, which leaves a call alone that brings
 * its own `was`; the rest settle it themselves, as they add something else or act only in some
 * cases. All of it has to run before the change, or the new values would be read as the old ones.
 */
import type { Database } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import { folded } from '../../db/folded'
import { type Fields, recordOf } from '../../records'
import { createAwardsStore, decidedOf } from '../awards/awards.store'
import { photoOf } from '../badges/badges.store'
import { findCard, readCards } from '../badges/cards.store'
import { createTvStore, pageIn, screenIn } from '../display/tv.store'
import { createDivision1Store, placedClubs } from '../division-1/division-1.store'
import { readFieldSettings } from '../field/board.store'
import { type PlaceReservation, reservationAt } from '../field/field-settings'
import { matchAt } from '../finals/bracket'
import { loadState } from '../finals/bracket-state'
import { findGroup, isOfTeams, readRules } from '../finals/group-rules'
import type { MatchEntry } from '../finals/match-entry'
import { readOrder } from '../finals/tie-order'
import { type Exemption, exemptOf } from '../greffe/greffe.store'
import type { NewPayment } from '../greffe/records'
import { lockedPhases } from '../locks/locks'
import { createLocksStore } from '../locks/locks.store'
import { fieldsNamedIn } from '../operations/changed-fields'
import { listCodes, readLists } from '../records/records.store'
import { type BulkChange, planBulkChange, selectArchers } from '../registrations/bulk-changes'
import { finalistsOf, statusesOf } from '../registrations/participants.store'
import { readRegistrationBook } from '../registrations/registration-book.store'
import { createRegistrationsStore } from '../registrations/registrations.store'
import { seenArchers } from '../registrations/seen-archers'
import type { TieBreakChange } from '../results/score-change'
import { readTieBreaks, tieBreakId, tieBreaksById } from '../results/tie-breaks'
import { matchDaysOf } from '../round-robin/round-robin'
import { tieOrderOf } from '../round-robin/round-robin.reads'
import { countShotPools, createRoundRobinStore } from '../round-robin/round-robin.store'
import { countShotWithin } from '../rules/event-edits'
import type { RuleRequest } from '../rules/rule-edit'
import { readRace } from '../run-archery/race-reads'
import { timesOf, wearersOf } from '../run-archery/races.store'
import { composedTeam, readTeams } from '../teams/teams.store'
import { createOfficialsStore } from '../tournaments/officials.store'
import type { Args, Call } from './journal'
import { raceOf, type Settle, type Settling, withSent } from './settling'

/** Adds what stood there before, unless the screen has said so. */
const seeing =
  (read: (db: Database, args: Args) => Promise<object>): Settle =>
  async (db, call) =>
    recordOf(call.args.at(-1)).was ? call : withSent(call, { was: await read(db, call.args) })

/**
 * Run before a change is made. What was paid or who passed a gate keeps its time. What names the values that stand there
 * now can be refused on the web, where somebody has decided otherwise.
 */
export const BEFORE: Settling = {
  participants: {
    bulk: asPlanned,
    setStatus: seeing(async (db, [tournamentId, sent]) => {
      // The whole book is read and then narrowed to the ids sent. An id without a registration in
      // this competition adds nothing.
      const { registrations } = await readRegistrationBook(db, Number(tournamentId))
      const { enIds } = sent as { enIds: number[] }
      return { status: statusesOf(registrations.filter(({ EnId }) => enIds.includes(EnId))) }
    }),
    setFinals: seeing(async (db, [tournamentId, sent]) => {
      const { registrations } = await readRegistrationBook(db, Number(tournamentId))
      // Here each change carries its own id, whereas `setStatus` sends a single list of them.
      const ids = (sent as { changes: { enId: number }[] }).changes.map(({ enId }) => enId)
      return { finals: finalistsOf(registrations.filter(({ EnId }) => ids.includes(EnId))) }
    }),
  },
  registration: {
    recalculateParticipationFlags: seeing(async (db, [sent]) => {
      const { tournamentId, qualificationId } = sent as { tournamentId: number; qualificationId: number }
      const { registrations } = await readRegistrationBook(db, tournamentId)
      // The call names one registration, but what is noted covers each one in the competition with
      // the same `EnCode`. For an unknown id nothing is selected, as no stored code equals
      // undefined.
      const one = registrations.find(({ EnId }) => EnId === qualificationId)
      return seenArchers(registrations.filter(({ EnCode }) => EnCode === one?.EnCode))
    }),
    setPublicationOptOut: seeing(async (db, [tournamentId, archerCode]) => {
      const card = await createRegistrationsStore(db).getArcher(Number(tournamentId), String(archerCode))
      return { publicationOptOut: card.publicationOptOut }
    }),
  },
  registrationImport: {
    commitImportRegistrations: seeing(async (db, [sent]) => {
      const { tournamentId, ...lists } = recordOf(sent)
      // The lists are recognised by being arrays, not by their names, so a further list in the
      // call is covered as well, provided that its lines carry a `licenseNumber`.
      const lines = Object.values(lists).filter(Array.isArray).flat() as { licenseNumber?: string }[]
      // Both the codes sent and the stored ones go through `folded`, as they would otherwise be
      // compared in different forms and registrations could be missed.
      const codes = new Set(lines.map(({ licenseNumber = '' }) => folded(licenseNumber)))
      const { registrations } = await readRegistrationBook(db, Number(tournamentId))
      return seenArchers(registrations.filter(({ EnCode }) => codes.has(folded(EnCode))))
    }),
  },
  tournament: {
    setLock: seeing(async (db, [tournamentId]) => {
      // The state of all phases is kept, since switching one may switch others: locking the
      // qualification of an open competition also locks its data, the participants and the
      // accreditation. `setLock` of the locks store hands this `was` to `requireSeen`.
      const { toBlock } = await createLocksStore(db).getLocks(Number(tournamentId))
      return { locked: lockedPhases(toBlock) }
    }),
    deleteJudge: seeing(async (db, [tournamentId, judgeId]) => {
      // Only the four fields picked below go into `was`; whatever else the store returns about the
      // judge stays out of the call.
      const official = await createOfficialsStore(db).getJudge(Number(tournamentId), Number(judgeId))
      const { license, lastName, firstName, typeId } = official
      return { license, lastName, firstName, typeId }
    }),
  },
  tv: {
    deleteRule: seeing(async (db, [tournamentId, ruleId]) =>
      screenIn(await createTvStore(db).state(Number(tournamentId)), Number(ruleId)),
    ),
    deletePage: seeing(async (db, [tournamentId, pageId]) =>
      pageIn(await createTvStore(db).state(Number(tournamentId)), Number(pageId)),
    ),
  },
  rules: {
    // Only the deletion of an event needs the count; any other change of rules goes on as it came.
    // This does not go through `seeing`, so a `was` in the last argument is replaced by the one
    // counted here.
    setRules: async (db, call) => {
      const { action, kind, id } = call.args[1] as RuleRequest
      const isEvent = action === 'delete' && kind.endsWith('-event')
      if (!isEvent) return call
      // The last argument tells team events from the others: 'team-event' gives true, every other
      // kind that ends in '-event' gives false.
      const shotMatches = await countShotWithin(db, Number(call.args[0]), String(id), kind === 'team-event')
      return withSent(call, { was: { shotMatches } })
    },
  },
  records: {
    activate: seeing(async (db, [tournamentId, sent]) => ({
      lists: await readLists(db, Number(tournamentId), listCodes((sent as { codes?: string[] }).codes)),
    })),
  },
  fftaD1: {
    assignTeams: seeing(async (db, [tournamentId, sent]) => ({
      places: placedClubs(
        await createDivision1Store(db).config(Number(tournamentId)),
        (sent as { event: string }).event,
      ),
    })),
    saveSettings: seeing(async (db, [tournamentId, sent]) =>
      fieldsNamedIn(sent as Fields, { ...(await createDivision1Store(db).config(Number(tournamentId))) }),
    ),
    assignTeam: seeing(async (db, [tournamentId, sent]) => {
      // The team is looked up by its `pos`, not by its index in the list. An event that is not
      // configured and a place that nobody holds both come out as an empty code.
      const { event, pos } = sent as { event: string; pos: number }
      const { events } = await createDivision1Store(db).config(Number(tournamentId))
      return { club: events.find(({ code }) => code === event)?.teams.find((team) => team.pos === pos)?.code ?? '' }
    }),
    saveDay: seeing(async (db, [tournamentId, sent]) => {
      const { days } = await createDivision1Store(db).config(Number(tournamentId))
      // Days count from 1 and the list from 0, so day 3 is `days[2]`. The day has to exist, as
      // taking undefined apart throws. Its number is left out of the stored values, because the
      // call names it already.
      const { day: _number, ...stored } = days[(sent as { day: number }).day - 1]!
      return stored
    }),
  },
  roundRobin: {
    saveConfig: seeing(async (db, [tournamentId, code, sent]) => {
      const stored = await createRoundRobinStore(db).getConfig(Number(tournamentId), String(code))
      return fieldsNamedIn(sent as Fields, { ...stored })
    }),
    deleteConfig: seeing(async (db, [tournamentId, code]) => ({
      shotMatches: await countShotPools(db, Number(tournamentId), String(code)),
    })),
    saveSchedule: seeing(async (db, [tournamentId, code]) => {
      // Where no schedule is stored, the one that `matchDaysOf` makes of no settings stands in for
      // it, so that there is something to compare with.
      const { schedule } = await createRoundRobinStore(db).getConfig(Number(tournamentId), String(code))
      return schedule ?? matchDaysOf({})
    }),
    setTieOrder: seeing(async (db, [tournamentId, code, sent]) => {
      const order = tieOrderOf(await createRoundRobinStore(db).getStandings(Number(tournamentId), String(code)))
      // Only the teams that are decided on are noted, and one without a place in the order counts
      // as 0. With decisions on teams 12 and 15 and an order that knows only 12, in place 1, this
      // gives 1 for 12 and 0 for 15.
      const { decisions = [] } = sent as { decisions?: { teamId: number }[] }
      return { order: Object.fromEntries(decisions.map(({ teamId }) => [teamId, order[teamId] ?? 0])) }
    }),
  },
  finals: {
    deleteGroup: seeing(async (db, [tournamentId, code, sent]) => {
      // The code in the call and its last argument together lead to the group. The matches are
      // then counted under the group's own `EvCode`, not under the code of the call.
      const group = findGroup(await readRules(db, Number(tournamentId)), String(code), recordOf(sent))
      return { shotMatches: await countShotWithin(db, Number(tournamentId), group.EvCode, isOfTeams(group)) }
    }),
    setIndividualShootOff: seeing(async (db, [tournamentId, code, sent]) => {
      // Works like `setTieOrder` above, except that the order is a Map here. An archer without an
      // entry is noted as 0, which keeps him apart from one on whom no decision was sent.
      const order = await readOrder(db, Number(tournamentId), String(code))
      const { decisions = [] } = sent as { decisions?: { indId: number }[] }
      return { shootOff: Object.fromEntries(decisions.map(({ indId }) => [indId, order.get(indId) ?? 0])) }
    }),
  },
  brackets: { enterMatch: ofThese },
  runArchery: {
    // Whom the text concerns is worked out from the race as it stands here and sent along, so that
    // it does not have to be worked out again from a race that may differ. The times in `was` are
    // those of the same wearers.
    importTimes: async (db, call) => {
      const race = await readRace(db, raceOf(call))
      const wearers = wearersOf(race, String(recordOf(call.args.at(-1)).text ?? ''))
      return withSent(call, { wearers, was: { times: timesOf(race, wearers) } })
    },
  },
  teamBrackets: {
    enterMatch: ofThese,
    // The time is cut after the minutes. What was sent is spread after it, so an `at` that is in
    // the call already wins.
    substitute: async (_, call) =>
      withSent(call, { at: localSqlDateTime().slice(0, 16), ...recordOf(call.args.at(-1)) }),
  },
  teams: {
    deleteTeam: seeing(async (db, [tournamentId, sent]) =>
      composedTeam(await readTeams(db, Number(tournamentId)), (sent as { teamId: number }).teamId),
    ),
  },
  awards: {
    deleteCeremony: seeing(async (db, [tournamentId, sent]) => {
      // A ceremony that is not found gives an empty object. That still counts as a `was`, so
      // `seeing` would not read again for the same call.
      const { ceremonies } = await createAwardsStore(db).config(Number(tournamentId))
      const ceremony = ceremonies.find(({ key }) => key === (sent as { key: string }).key)
      return ceremony ? decidedOf(ceremony) : {}
    }),
  },
  badges: {
    deleteCard: seeing(
      async (db, [tournamentId, type, number]) =>
        findCard(await readCards(db, Number(tournamentId)), type, number) ?? {},
    ),
    setPhoto: seeing((db, [, enId]) => photoOf(db, Number(enId))),
    deletePhoto: seeing((db, [, enId]) => photoOf(db, Number(enId))),
    // The time is taken now, to the second, and not when the call arrives elsewhere. An `at` in
    // the call wins, which lets a call that is settled twice keep its first time.
    scan: async (_, call) => withSent(call, { at: localSqlDateTime(), ...recordOf(call.args.at(-1)) }),
  },
  greffe: {
    // The time goes inside `payment`, not beside it, and is in UTC, unlike the local time of a
    // scan. `withSent` merges only the top level, so the payment is spread here to keep its other
    // fields; its own `at` would win.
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
      // Only the reservation at the place in question is noted, not all that are blocked on the
      // field.
      const { blocked } = await readFieldSettings(db, Number(tournamentId))
      return { label: reservationAt(blocked, sent as PlaceReservation) }
    }),
  },
  results: {
    saveTieBreaks: seeing(async (db, [tournamentId, sent]) => {
      // The ids come from the items sent, so the tie-breaks noted are just those that the call is
      // about to change.
      const ids = (sent as TieBreakChange).items.map(tieBreakId)
      return { items: tieBreaksById(await readTieBreaks(db, Number(tournamentId), ids)) }
    }),
  },
}

/** Names those who have shot a match: on the web, others may meet in it. */
async function ofThese(db: Database, call: Call): Promise<Call> {
  // Serves both kinds of bracket: the domain of the call decides whether the team or the
  // individual one is loaded.
  const [tournamentId, code, matchNo] = call.args
  const { state } = await loadState(db, Number(tournamentId), call.domain === 'teamBrackets', String(code))
  // Maps the number of each side to who stands there. If there is no such match, the Map is built
  // from undefined and stays empty.
  const standing = new Map(matchAt(state, Number(matchNo))?.map((row) => [row.FinMatchNo, row.FinAthlete]))
  const { sides } = call.args.at(-1) as MatchEntry
  // With athlete 101 in row 4, a side sent for number 4 goes on with athlete 101. An `athlete`
  // that the side names itself is kept, because the side is spread last.
  return withSent(call, { sides: sides.map((side) => ({ athlete: standing.get(side.matchNo), ...side })) })
}

/** Whom a change of many concerns, in the order of their ranks where that decides, and what it finds there. */
async function asPlanned(db: Database, call: Call): Promise<Call> {
  const change = call.args[1] as BulkChange
  const book = await readRegistrationBook(db, Number(call.args[0]))
  // Whom the filter means is decided on the book as it is now.
  const meant = selectArchers(book, change.filter)
  // An empty list would stand for everybody.
  if (!meant.length) return call
  const isByRank = change.op === 'targets-from-ranking'
  // Places given by rank depend on a ranking that may have moved by the time the change is made
  // elsewhere, so the order of the plan is fixed here. Other changes get no `order` at all.
  const order = isByRank ? planBulkChange(book, meant, change).map(({ EnId }) => EnId) : undefined
  // The ids replace the filter, so that an archer who comes to match it later is not changed along
  // with the others. The params sent are kept and at most gain the order.
  return withSent(call, {
    filter: { enIds: meant.map(({ EnId }) => EnId) },
    params: { ...change.params, ...(order && { order }) },
    was: seenArchers(meant),
  })
}
