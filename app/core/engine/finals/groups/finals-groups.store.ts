/*
 * Lists, saves, deletes and draws finals groups, and plans the targets and times of their matches.
 * Almost every method starts from the rules of the tournament, finds the group in them by code and
 * kind, and takes the events below it as its levels. Saving and deleting run inside a
 * recomputation of the ranking, while tie orders and schedules are written under the ranking lock
 * of the tournament. A group needs a first phase, a number of places and linked categories before
 * it can be drawn. Tie decisions are stored apart from the draw, so they take effect when a group
 * is next generated.
 */
import { groupBy } from '../../../collections'
import type { Database } from '../../../db/database'
import type { EntriesRow, EventsRow, GridsRow, IndividualsRow } from '../../../db/schema'
import { badRequest } from '../../../errors'
import { listedName, storedName } from '../../names'
import { type Change, requireSeen } from '../../operations/seen'
import { rankingLock, recomputeAfter } from '../../ranking/qualification-ranking.store'
import { editEvent } from '../../rules/event-edits'
import { linksOf } from '../../rules/event-format'
import { RUN_ARCHERY_TYPE } from '../../run-archery/formats'
import { requireTournament } from '../../tournaments/tournament-details'
import { refreshIanseoTournamentOptions } from '../../tournaments/tournament-options'
import { hasBye, matchesOf } from '../bracket'
import { drawBrackets } from '../bracket-draw'
import { readPhases } from '../bracket-state'
import { selectableStartPhases, valueFirstPhase } from '../phases'
import { countRegistered } from '../registered'
import { type MatchTime, placeMatches } from '../set-up/match-places'
import { readSchedules, scheduleChanges } from '../set-up/match-schedule'
import { settingsOfRound } from '../set-up/match-settings'
import { countExpected, emptyPlaces, readTargetCount } from '../set-up/planning'
import { padTarget } from '../set-up/target-filling'
import { inOrder, keepOrder, readOrder } from '../tie-order'
import { type FinalsGroup, type GroupFields, type SourceEvent, typeOf } from './finals-groups'
import { fetchBracketMatches, matchesToPlan } from './group-matches'
import { below, describe, findGroup, isGroup, isOfTeams, type Kind, readRules } from './group-rules'
import { writeGroup } from './group-writer'

/**
 * One decision as a request sends it. Without an indId, or with 0, the whole decision is dropped;
 * without a shootOff it counts as 0.
 */
export interface ShootOffDecision {
  indId?: number
  /** Whoever has the lower one is seeded earlier; 0 where nothing is decided. */
  shootOff?: number
}

/** The brackets that the organiser makes of one or more events, with levels for the places after the cut. */
export function createFinalsGroupsStore(db: Database) {
  async function getGroup(tournamentId: number, code: string, kind: Kind = {}): Promise<FinalsGroup> {
    const rules = await readRules(db, tournamentId)
    return describe(findGroup(rules, code, kind), rules)
  }

  // Writes the group and describes it anew from the database, so the caller gets what was stored
  // and not an echo of the request.
  async function saveGroup(tournamentId: number, code: string, fields: Change<GroupFields> & Kind) {
    // The inner db shadows the outer one on purpose of scope: everything in the callback has to go
    // through the handle that recomputeAfter passes in. The refresh follows the write because it
    // has to see the saved event.
    const group = await recomputeAfter(db, tournamentId, async (db) => {
      const group = await writeGroup(db, tournamentId, code, fields)
      await refreshIanseoTournamentOptions(db, tournamentId)
      return group
    })
    // Looks the group up by the code and kind of the written event, not those of the request. The
    // kind matters because an individual and a team event can share a code.
    return getGroup(tournamentId, group.EvCode, { teamEvent: group.EvTeamEvent })
  }

  async function listGroups(tournamentId: number) {
    const rules = await readRules(db, tournamentId)
    return { tournamentId, groups: rules.events.filter(isGroup).map((group) => describe(group, rules)) }
  }

  return {
    /** What a new group can be made of. */
    async context(tournamentId: number) {
      const { ToName } = await requireTournament(db, tournamentId)
      const { events, links } = await readRules(db, tournamentId)
      const countIn = await countRegistered(db, tournamentId, links)
      // Only events without a parent are offered, so levels never appear as sources. An event
      // without a name shows its code as label.
      const sourceEvents = events
        .filter(({ EvCodeParent }) => !EvCodeParent)
        .map(
          (event): SourceEvent => ({
            code: event.EvCode,
            label: event.EvEventName || event.EvCode,
            type: typeOf(event),
            entryCount: countIn(event),
          }),
        )
      return {
        tournamentId,
        tournamentName: ToName,
        targetCount: await readTargetCount(db, tournamentId),
        sourceEvents,
        selectableStartPhases: selectableStartPhases(),
      }
    },

    listGroups,
    getGroup,
    // Creating is saving under the code found among the fields, so both go through the same write,
    // recomputation and description.
    createGroup: (tournamentId: number, fields: GroupFields & Kind) =>
      saveGroup(tournamentId, fields.code ?? '', fields),
    saveGroup,

    async deleteGroup(
      tournamentId: number,
      code: string,
      { was, ...kind }: Kind & { was?: { shotMatches?: number } } = {},
    ) {
      // The group and the codes below it are read before the deletion, as neither could be looked
      // up in the rules afterwards.
      const rules = await readRules(db, tournamentId)
      const group = findGroup(rules, code, kind)
      const deletedChildren = below(group, rules).map(({ EvCode }) => EvCode)
      await recomputeAfter(db, tournamentId, async (db) => {
        // The kind goes along with the code, so that deleting a team event leaves an individual
        // event with the same code alone.
        const event = { kind: isOfTeams(group) ? 'team-event' : 'individual-event', id: group.EvCode }
        await editEvent(db, await requireTournament(db, tournamentId), { ...event, action: 'delete', was })
        await refreshIanseoTournamentOptions(db, tournamentId)
      })
      return { ok: true, code: group.EvCode, deletedChildren }
    },

    /** Ranks the archers or teams of a group and draws it with its levels; tied archers go in the order given to them. */
    async generateGroup(
      tournamentId: number,
      code: string,
      { shotMatches, ...kind }: Kind & { shotMatches?: number } = {},
    ) {
      const rules = await readRules(db, tournamentId)
      const group = findGroup(rules, code, kind)
      const { EvCode, EvFinalFirstPhase, EvNumQualified } = group
      // A first phase of 0 or no qualifying places means that there is no bracket to fill, so this
      // stops before anything is drawn.
      if (!EvFinalFirstPhase || !EvNumQualified) {
        throw badRequest(`Finals group ${EvCode} has no configuration (call saveGroup first)`)
      }
      // Without linked divisions and classes nobody could be ranked for the group. The error
      // carries the key noCategories, so a caller can tell it from the one above.
      if (!linksOf(group, rules.links).length) {
        const event = isOfTeams(group) ? 'team event' : 'event'
        throw badRequest(`No source divisions/classes configured for ${event} ${EvCode}`, 'noCategories')
      }
      const order = await readOrder(db, tournamentId, EvCode)
      const { main, levels } = await drawBrackets(db, tournamentId, isOfTeams(group), EvCode, {
        shotMatches,
        // Answers each tie with its ids in the stored order, keyed by rank: if ids 12 and 34 share
        // rank 5, the result has one key, 5, holding both ids as inOrder arranges them.
        order: (ties) => Object.fromEntries(ties.map(({ rank, ids }) => [rank, inOrder(ids, order)])),
      })
      return {
        ok: true,
        code: EvCode,
        rankedCount: main.individuals.size,
        targets: [main, ...levels].map((bracket) => {
          // The first round comes as matches with their sides, hence the flattening before seeds
          // are counted. With 13 archers in a round of 8 matches, seededCount is 13 and byeCount
          // 3.
          const firstRound = matchesOf(bracket, valueFirstPhase(bracket.event.EvFinalFirstPhase))
          return {
            eventCode: bracket.event.EvCode,
            startPhase: bracket.event.EvFinalFirstPhase,
            matchCount: bracket.finals.size,
            seededCount: firstRound.flat().filter(({ FinAthlete }) => FinAthlete).length,
            byeCount: firstRound.filter(hasBye).length,
          }
        }),
      }
    },

    /** The archers who share a rank in a group's qualification, with the order that they were given. */
    async listTiedIndividuals(tournamentId: number, code: string) {
      // A rank of 0 is left out, or all who have no rank yet would look like one large tie.
      const archers = await db.query<
        Pick<IndividualsRow, 'IndId' | 'IndRank'> & Pick<EntriesRow, 'EnCode' | 'EnFirstName' | 'EnName'>
      >(
        `SELECT IndId, IndRank, EnCode, EnFirstName, EnName FROM Individuals JOIN Entries ON EnId = IndId
         WHERE IndTournament = ? AND IndEvent = ? AND IndRank > 0 ORDER BY IndRank, EnFirstName, EnName`,
        [tournamentId, code],
      )
      const order = await readOrder(db, tournamentId, code)
      // Ranks held by one archer drop out: 1, 2, 2, 4 leaves a single list with the two archers on
      // rank 2. Whoever has no stored order is shown with 0.
      return [...groupBy(archers, ({ IndRank }) => IndRank).values()]
        .filter(({ length }) => length > 1)
        .map((tied) =>
          tied.map(({ IndId, IndRank, EnCode, EnFirstName, EnName }) => ({
            indId: IndId,
            rank: IndRank,
            shootOff: order.get(IndId) ?? 0,
            name: storedName(EnFirstName, EnName),
            listedName: listedName(EnFirstName, EnName),
            entryCode: EnCode,
          })),
        )
    },

    /** Gives tied archers an order, which the next draw follows. */
    async setIndividualShootOff(
      tournamentId: number,
      code: string,
      { decisions = [], was }: { decisions?: readonly ShootOffDecision[]; was?: { shootOff?: Record<number, number> } },
    ) {
      const valid = decisions.filter(({ indId }) => indId)
      // Reading, comparing and writing happen under one lock, so no other change made under it can
      // slip in between and be overwritten.
      await db.exclusive(async (db) => {
        const stored = await readOrder(db, tournamentId, code)
        // Missing or unreadable numbers become 0 and negative ones are raised to 0: undefined and
        // -3 both give 0, while 2 stays 2.
        const decided = valid.map(({ indId, shootOff }) => [Number(indId), Math.max(0, Number(shootOff) || 0)] as const)
        // Holds just the archers being decided, with 0 for those who had no order, so that it has
        // the same keys as the new values it is compared with.
        const before = Object.fromEntries(decided.map(([id]) => [id, stored.get(id) ?? 0]))
        requireSeen({ shootOff: before }, { shootOff: Object.fromEntries(decided), was })
        // Later entries win in a Map, so new decisions replace stored ones, and archers not
        // mentioned keep theirs. The whole map is handed on, not just the changes.
        const order = new Map([...stored, ...decided])
        await keepOrder(db, tournamentId, code, order)
      }, rankingLock(tournamentId))
      return { ok: true, written: valid.length }
    },

    /** All matches of a group, and of the events below it. */
    async getBracket(tournamentId: number, code: string, kind: Kind = {}) {
      const rules = await readRules(db, tournamentId)
      const group = findGroup(rules, code, kind)
      const children = below(group, rules)
      // The group goes first in a list of one kind, since fetchBracketMatches takes the table and
      // the tournament from the first event.
      const matchesIn = await fetchBracketMatches(db, [group, ...children])
      // Levels also carry the places they decide, both ends included: first place 17 with 16
      // places gives 17 to 32. The group itself has no such range.
      const brackets = [group, ...children].map((event) => ({
        code: event.EvCode,
        label: event.EvEventName,
        ...(event !== group && {
          fromRank: event.EvFirstQualified,
          toRank: event.EvFirstQualified + event.EvNumQualified - 1,
        }),
        matches: matchesIn(event.EvCode),
      }))
      return {
        tournamentId,
        code: group.EvCode,
        teamEvent: group.EvTeamEvent,
        startPhase: group.EvFinalFirstPhase,
        brackets,
        hasBracket: brackets.some(({ matches }) => matches.length > 0),
      }
    },

    /** The matches of all groups, drawn or not, with their targets and times. */
    async getSchedule(tournamentId: number) {
      const tournament = await requireTournament(db, tournamentId)
      const rules = await readRules(db, tournamentId)
      // Races have phases of their own in place of brackets.
      const groups = tournament.ToType === RUN_ARCHERY_TYPE ? [] : rules.events.filter(isGroup)
      const countIn = await countRegistered(db, tournamentId, rules.links)
      const expectedIn = await countExpected(db, tournamentId, countIn)
      // Grid and phases are the same for all events here, so they are read once and shared by
      // every call of matchesToPlan.
      const slots = {
        grids: await db.query<GridsRow>('SELECT * FROM Grids ORDER BY GrMatchNo'),
        phases: await readPhases(db, tournament),
      }
      // Each family is a group followed by the events below it; the code further down relies on
      // the group being first.
      const families = groups.map((group): [EventsRow, ...EventsRow[]] => [group, ...below(group, rules)])
      // Individual and team matches lie in different tables and one fetch reads only one of them,
      // so events are split by kind. Index 0 holds individuals and index 1 teams, which is why
      // Number(isOfTeams(event)) picks the right lookup. A kind without events gives a lookup that
      // finds nothing.
      const matchesIn = await Promise.all(
        [false, true].map((team) =>
          fetchBracketMatches(
            db,
            families.flat().filter((event) => isOfTeams(event) === team),
          ),
        ),
      )
      return {
        tournamentId,
        targetCount: await readTargetCount(db, tournamentId),
        groups: groups.map((group) => ({ ...describe(group, rules), entryCount: countIn(group) })),
        matches: families.flatMap((family) => {
          const [group] = family
          return [...emptyPlaces(family, expectedIn(group), slots.grids)].flatMap(([event, empty]) => {
            const stored = matchesIn[Number(isOfTeams(event))]!(event.EvCode)
            // A drawn event gives its stored matches; one not yet drawn gives those that may be
            // shot, with the sides expected to stay empty marked.
            return matchesToPlan(event, stored, slots, empty).map((match) => ({
              ...match,
              eventCode: event.EvCode,
              groupCode: group.EvCode,
              groupLabel: event.EvEventName,
              teamEvent: event.EvTeamEvent,
              /** How many targets it takes. */
              targets: settingsOfRound(event, match.phase).twoPerTarget ? 1 : 2,
            }))
          })
        }),
        schedule: (await readSchedules(db, tournamentId)).filter(({ eventCode, teamEvent }) =>
          families.flat().some((event) => event.EvCode === eventCode && event.EvTeamEvent === teamEvent),
        ),
      }
    },

    /** Sets where and when matches are shot, all or none. */
    async saveSchedule(tournamentId: number, { rows }: { rows: readonly MatchTime[] }) {
      // Match number 0 is valid, so it is compared with 0 instead of being tested for truth. Rows
      // without an event code or a usable number are skipped.
      const valid = rows.filter(({ eventCode, matchNo }) => eventCode && Number(matchNo) >= 0)
      await db.exclusive(async (db) => {
        // Events and current schedules are read under the lock, so the changes are worked out from
        // what is stored at that moment.
        const { events } = await readRules(db, tournamentId)
        for (const [event, changes] of placeMatches(events, valid, await readSchedules(db, tournamentId))) {
          const key = { tournamentId, team: isOfTeams(event), code: event.EvCode }
          await db.transaction(await scheduleChanges(db, key, changes))
        }
      }, rankingLock(tournamentId))
      // Counts the rows for which padTarget gives a target, so rows without one are accepted but
      // not counted here.
      return { ok: true, written: valid.filter(({ target }) => padTarget(target)).length }
    },
  }
}
export type FinalsGroupsStore = ReturnType<typeof createFinalsGroupsStore>
