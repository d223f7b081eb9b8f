/*
 * Builds, changes, draws and schedules brackets that are fed by one or more source events. A group
 * is an event without a parent; its levels are events below it for later places. Most methods
 * first read all events and category links of the tournament, then find the group and its
 * descendants in them without further queries. Saving and deleting run inside a recomputation of
 * the rankings, while the order of tied archers and the schedule are written under the ranking
 * lock. The order of tied archers is kept as a setting, apart from the ranks, and is read again
 * when the group is drawn.
 */
import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import type { EntriesRow, EventClassRow, EventsRow, IndividualsRow } from '../../db/schema'
import { EventClass, Events } from '../../db/schema/events'
import { alignRows } from '../../db/statements'
import { fitRows } from '../../db/table-columns'
import { badRequest, codedError, notFound } from '../../errors'
import { recordOf } from '../../records'
import { rankingLock, recomputeAfter } from '../ranking/qualification-ranking.store'
import { categoryOf } from '../ranking/ranking'
import { descendantsOf } from '../rules/classification-events'
import { isSameCode } from '../rules/codes'
import { editEvent } from '../rules/event-edits'
import { linksOf } from '../rules/event-format'
import { clearEvent, dropLostRounds } from '../rules/event-rows'
import { keyOf } from '../rules/rule-edit'
import { decodeModuleParam, encodeModuleParam } from '../settings/module-params'
import { createSettingsStore } from '../settings/settings.store'
import { requireTournament } from '../tournaments/tournament-details'
import { refreshIanseoTournamentOptions } from '../tournaments/tournament-options'
import { hasBye, matchesOf, phaseOf } from './bracket'
import { drawBrackets } from './bracket.store'
import { isLevel } from './bracket-state'
import {
  describeGroup,
  type FinalsGroup,
  type GroupFields,
  groupColumns,
  levelEvents,
  normalizeClassificationLevels,
  type SourceEvent,
  sanitizeEventCode,
  sourcesOf,
  typeOf,
} from './finals-groups'
import { fetchBracketMatches } from './group-matches'
import { readSchedule, readSchedules, type ScheduleChange, scheduleChanges } from './match-schedule'
import { roundBit, selectableStartPhases, valueFirstPhase } from './phases'
import { fillTargets, padTarget } from './target-filling'

/** Which of two groups with one code is meant: 1 for the one of teams. */
interface Kind {
  /**
   * Where it is left out, the first event with the code is taken, which is the individual one, as
   * those are read first.
   */
  teamEvent?: number
}

export interface ShootOffDecision {
  indId?: number
  /** Whoever has the lower one is seeded earlier; 0 where nothing is decided. */
  shootOff?: number
}

/** When and where a match is shot, by its first side. */
export interface MatchTime {
  eventCode?: string
  /**
   * Only 1 means the team event when a schedule is saved; without it the row belongs to the
   * individual event.
   */
  teamEvent?: number
  matchNo?: number
  target?: string
  date?: string
  time?: string
  was?: Pick<MatchTime, 'target' | 'date' | 'time'>
}

interface GroupRules {
  events: EventsRow[]
  links: EventClassRow[]
}

/**
 * The order matters: individual events come before those of teams, and findGroup relies on it when
 * no kind is given.
 */
const readRules = async (db: Database, tournamentId: number): Promise<GroupRules> => ({
  events: await db.query('SELECT * FROM Events WHERE EvTournament = ? ORDER BY EvTeamEvent, EvCode', [tournamentId]),
  links: await db.query('SELECT * FROM EventClass WHERE EcTournament = ? ORDER BY EcDivision, EcClass, EcSubClass', [
    tournamentId,
  ]),
})

const isOfTeams = ({ EvTeamEvent }: Pick<EventsRow, 'EvTeamEvent'>) => EvTeamEvent > 0

/**
 * Stricter than findGroup, which also finds an event that has no first phase yet. Such an event
 * can be saved as a group, but is not listed as one.
 */
const isGroup = ({ EvCodeParent, EvFinalFirstPhase }: EventsRow) => !EvCodeParent && EvFinalFirstPhase > 0

function findGroup({ events }: GroupRules, code: string, { teamEvent }: Kind): EventsRow {
  const found = events.find(
    (event) =>
      !event.EvCodeParent &&
      isSameCode(event.EvCode, code) &&
      (teamEvent === undefined || isOfTeams(event) === teamEvent > 0),
  )
  if (!found) throw notFound(`Finals group ${code} not found`)
  return found
}

/**
 * Everything below a group at any depth, of its own kind only, since an individual and a team
 * event may share a code. The order by first place lets writeGroup match old and new levels by
 * position.
 */
const below = (group: EventsRow, { events }: GroupRules) =>
  descendantsOf(
    group,
    events.filter((event) => isOfTeams(event) === isOfTeams(group)),
  ).toSorted((a, b) => a.EvFirstQualified - b.EvFirstQualified)

/**
 * Only direct children that count as levels; other events below the group are left to below.
 */
const levelsOf = (group: EventsRow, rules: GroupRules) =>
  below(group, rules).filter((event) => isSameCode(event.EvCodeParent, group.EvCode) && isLevel(event, group))

const describe = (group: EventsRow, rules: GroupRules) =>
  describeGroup(group, levelsOf(group, rules), sourcesOf(group, rules.events, rules.links))

async function readTargetCount(db: Database, tournamentId: number): Promise<number> {
  const [most] = await db.query<{ targets: number | null }>(
    'SELECT MAX(SesTar4Session) AS targets FROM Session WHERE SesTournament = ?',
    [tournamentId],
  )
  // Covers both a tournament without sessions, where the maximum is null, and sessions that have 0
  // targets.
  return most?.targets || 32
}

/** The categories of the sources, each once, as those of the group. */
function linksFrom(sources: readonly EventsRow[], group: EventsRow, links: readonly EventClassRow[]): EventClassRow[] {
  const copies = sources.flatMap((source) => linksOf(source, links)).map((link) => ({ ...link, EcCode: group.EvCode }))
  const idOf = (link: EventClassRow) =>
    keyOf(EventClass)
      .map((column) => link[column as keyof EventClassRow])
      .join('|')
  // Reversing before the map makes the first copy of a category win, since a later entry replaces
  // an earlier one. The kept row stands where the last copy stood: of A, B, A the result is B, A,
  // with the values of the first A.
  return [...new Map(copies.toReversed().map((link) => [idOf(link), link])).values()].toReversed()
}

/**
 * A change in any of these alters which matches the bracket has, so writeGroup refuses it once the
 * group is drawn.
 */
const SIZE = ['EvFinalFirstPhase', 'EvNumQualified', 'EvFirstQualified'] as const

/**
 * Order counts here, so callers for whom it does not matter sort both lists first.
 */
const isSameList = (one: readonly unknown[], other: readonly unknown[]) =>
  one.length === other.length && one.every((item, index) => item === other[index])

/** Writes a group's event, its categories and its levels; answers its code. */
async function writeGroup(db: Database, tournamentId: number, code: string, fields: GroupFields & Kind) {
  const rules = await readRules(db, tournamentId)
  const columns = groupColumns(fields)
  // Codes need to be unique only among events of one kind, so everything below looks at this list
  // alone.
  const ofKind = rules.events.filter((event) => isOfTeams(event) === isOfTeams(columns))
  const stored = ofKind.find((event) => isSameCode(event.EvCode, code) && !event.EvCodeParent)
  const EvCode = stored?.EvCode ?? sanitizeEventCode(code)
  // Repeated and empty codes are dropped, so a list of empty codes is refused like a missing one.
  const asked = [...new Set(fields.sourceCodes ?? [])].filter(Boolean)
  if (!EvCode || !columns.EvEventName || !asked.length) {
    throw badRequest('code, label and at least one sourceCode are required')
  }
  // No group was found under the code, yet it is in use: either an event below another one has it,
  // or the code became equal to an existing one when it was sanitized.
  if (!stored && ofKind.some((event) => isSameCode(event.EvCode, EvCode))) {
    throw codedError('CODE_TAKEN', `Another event already has the code ${EvCode}`, { status: 409 })
  }
  const sources = asked.flatMap(
    (source) => ofKind.find((event) => !event.EvCodeParent && isSameCode(event.EvCode, source)) ?? [],
  )
  const base = stored ?? sources[0]
  if (!base) throw badRequest(`Source event not found for ${EvCode}`)

  // A new group inherits whatever the form does not set from its first source. That source may
  // already be drawn or have a parent column of its own, so both are reset; otherwise the new
  // group would pass for drawn. A stored group keeps its own state.
  const group: EventsRow = { ...base, ...columns, EvCode, ...(!stored && { EvShootOff: 0, EvCodeParent: '' }) }
  const levels = normalizeClassificationLevels(fields.classificationLevels)
  const standing = stored ? levelsOf(stored, rules) : []
  // Levels are compared by their counts, in order: going from levels of 8 and 8 to a single one of
  // 8 is a resize, renaming a level is not. A new group is never resized, as it has no rounds to
  // lose.
  const isResized =
    stored !== undefined &&
    (SIZE.some((column) => stored[column] !== group[column]) ||
      !isSameList(
        standing.map(({ EvNumQualified }) => EvNumQualified),
        levels.map(({ count }) => count),
      ))
  // This must come before the first write below, so that a refused change leaves the matches as
  // they are.
  if (isResized && stored?.EvShootOff === 1) {
    const message = 'The bracket is drawn: start it over before changing its size.'
    throw codedError('BRACKET_DRAWN', message, { status: 409 })
  }

  const codes = [...ofKind.map((event) => event.EvCode), EvCode]
  const wanted = levelEvents(group, levels, standing, codes)
  // Levels are matched by position, so a cut from three to one drops the second and third, along
  // with all events below them.
  const gone = standing.slice(levels.length).flatMap((level) => [level, ...below(level, rules)])
  for (const event of gone) await clearEvent(db, event)
  if (isResized) await dropLostRounds(db, group)
  const links = stored ? linksOf(stored, rules.links) : []
  // Both lists are sorted, as the order in which sources are named means nothing. The copy keeps
  // asked itself unsorted. Where the sources are the same, the stored category links are not
  // touched.
  const isFedAnew = !stored || !isSameList([...asked].sort(), sourcesOf(stored, rules.events, rules.links).sort())
  // The first list holds the rows as they stand, the second those that are wanted; a level that is
  // gone appears only in the first. The dropped levels are already in standing, so the filter adds
  // just the events below them and no row is listed twice.
  await db.transaction([
    ...alignRows(
      'Events',
      keyOf(Events),
      [...(stored ? [stored] : []), ...standing, ...gone.filter((event) => !standing.includes(event))],
      await fitRows(db, 'Events', [group, ...wanted]),
      { EvFinalLastUpdate: localSqlDateTime() },
    ),
    ...(isFedAnew ? alignRows('EventClass', keyOf(EventClass), links, linksFrom(sources, group, rules.links)) : []),
  ])
  return group
}

/** Where the order that the organiser gave tied archers waits for the draw: new ranks leave it alone. */
const orderName = (code: string) => `finals.order.${code}`
const ORDERS = 'MarwenFinals'

async function readOrder(db: Database, tournamentId: number, code: string): Promise<ReadonlyMap<number, number>> {
  const values = await createSettingsStore(db, ORDERS, tournamentId).getAllSettings()
  const order = recordOf(decodeModuleParam(values[orderName(code)] ?? ''))
  // Keys of a stored record are text, so they are turned back into the numeric ids by which
  // archers are looked up.
  return new Map(Object.entries(order).map(([id, place]) => [Number(id), Number(place)]))
}

/** Tied archers in the order that was decided; whoever has no place in it comes last. */
const inOrder = (ids: readonly number[], order: ReadonlyMap<number, number>) => {
  // The || treats a stored 0 like a missing entry, as 0 means that nothing was decided.
  const placeOf = (id: number) => order.get(id) || Number.POSITIVE_INFINITY
  // Equal places are tested first, because infinity minus infinity is not a number and would spoil
  // the sort. They fall back to the lower id: 7, 5 and 9, with only 9 placed first, become 9, 5,
  // 7.
  return ids.toSorted((a, b) => (placeOf(a) === placeOf(b) ? a - b : placeOf(a) - placeOf(b)))
}

/** Both sides of a match at the place and time that were given for it. */
function changesOf(event: EventsRow, row: MatchTime, stored: readonly { matchNo: number; target: string }[]) {
  // The first side of a match has the even number, so a row that names 13 still changes 12 and 13.
  const first = row.matchNo! - (row.matchNo! % 2)
  const phase = phaseOf(first)
  // Both settings are bit masks with one bit for each round, so the layout can differ from round
  // to round.
  const isSet = (mask: number) => (mask & roundBit(phase)) !== 0
  const layout = { twoPerTarget: isSet(event.EvFinalAthTarget), twoMatches: isSet(event.EvMatchMultipleMatches) }
  const target = padTarget(row.target)
  const before = stored.find(({ matchNo }) => matchNo === first)?.target ?? ''
  // Its places on the targets stay as long as its target does.
  const places =
    target && target !== before ? fillTargets({ phase, matchNo: first, input: `${Number(target)}+`, layout }) : []
  return [first, first + 1].map((matchNo, side): ScheduleChange => {
    const place = places?.[side]
    // Three cases: without a target, target and letter are emptied; with a new one, both are set;
    // with the same one, both are left out, so that the sides keep their letters. Date and time
    // are passed on every time, and a missing one empties the field.
    return {
      matchNo,
      date: row.date ?? '',
      time: row.time ?? '',
      ...(!target && { target: '', letter: '' }),
      ...(place && { target: place.target, letter: place.letter }),
      ...(side === 0 && row.was && { was: { ...row.was, target: padTarget(row.was.target) } }),
    }
  })
}

/** The brackets that the organiser makes of one or more events, with levels for the places after the cut. */
export function createFinalsGroupsStore(db: Database) {
  async function getGroup(tournamentId: number, code: string, kind: Kind = {}): Promise<FinalsGroup> {
    const rules = await readRules(db, tournamentId)
    return describe(findGroup(rules, code, kind), rules)
  }

  async function saveGroup(tournamentId: number, code: string, fields: GroupFields & Kind) {
    // The inner db hides the outer one on purpose: all work in here must go through the one that
    // recomputeAfter hands over.
    const group = await recomputeAfter(db, tournamentId, async (db) => {
      const group = await writeGroup(db, tournamentId, code, fields)
      await refreshIanseoTournamentOptions(db, tournamentId)
      return group
    })
    // Read again after the recomputation, by the stored code and kind, since the code may have
    // been sanitized and a team event may share it.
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
      const entries = await db.query<Pick<EntriesRow, 'EnDivision' | 'EnClass'>>(
        'SELECT EnDivision, EnClass FROM Entries WHERE EnTournament = ?',
        [tournamentId],
      )
      const archers = groupBy(entries, ({ EnDivision, EnClass }) => categoryOf(EnDivision, EnClass))
      const sourceEvents = events
        .filter(({ EvCodeParent }) => !EvCodeParent)
        .map((event): SourceEvent => {
          // An event can link one category several times, for instance once for each subclass. The
          // set keeps its archers from being counted more than once.
          const categories = new Set(
            linksOf(event, links).map(({ EcDivision, EcClass }) => categoryOf(EcDivision, EcClass)),
          )
          const entryCount = [...categories].flatMap((category) => archers.get(category) ?? []).length
          return { code: event.EvCode, label: event.EvEventName || event.EvCode, type: typeOf(event), entryCount }
        })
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
    createGroup: (tournamentId: number, fields: GroupFields & Kind) =>
      saveGroup(tournamentId, fields.code ?? '', fields),
    saveGroup,

    async deleteGroup(tournamentId: number, code: string, kind: Kind = {}) {
      const rules = await readRules(db, tournamentId)
      const group = findGroup(rules, code, kind)
      // Gathered before the deletion, from the rules read above, as the rows are no longer there
      // afterwards.
      const deletedChildren = below(group, rules).map(({ EvCode }) => EvCode)
      await recomputeAfter(db, tournamentId, async (db) => {
        const event = { kind: isOfTeams(group) ? 'team-event' : 'individual-event', id: group.EvCode }
        await editEvent(db, await requireTournament(db, tournamentId), { ...event, action: 'delete' })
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
      // Needed because findGroup also accepts events that have no bracket configured.
      if (!EvFinalFirstPhase || !EvNumQualified) {
        throw badRequest(`Finals group ${EvCode} has no configuration (call saveGroup first)`)
      }
      if (!linksOf(group, rules.links).length) {
        const event = isOfTeams(group) ? 'team event' : 'event'
        throw badRequest(`No source divisions/classes configured for ${event} ${EvCode}`)
      }
      const order = await readOrder(db, tournamentId, EvCode)
      const { main, levels } = await drawBrackets(db, tournamentId, isOfTeams(group), EvCode, {
        shotMatches,
        // Answers, for each shared rank, its ids in the decided order: if 12 and 15 share rank 8
        // and 15 was put first, the draw gets 15, 12 for rank 8.
        order: (ties) => Object.fromEntries(ties.map(({ rank, ids }) => [rank, inOrder(ids, order)])),
      })
      return {
        ok: true,
        code: EvCode,
        rankedCount: main.individuals.size,
        targets: [main, ...levels].map((bracket) => {
          // Seeds and byes are counted in the first round alone, as later rounds are filled by
          // winners.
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
      // Rank 0 is left out, or all archers without a rank would look tied with each other.
      const archers = await db.query<
        Pick<IndividualsRow, 'IndId' | 'IndRank'> & Pick<EntriesRow, 'EnCode' | 'EnFirstName' | 'EnName'>
      >(
        `SELECT IndId, IndRank, EnCode, EnFirstName, EnName FROM Individuals JOIN Entries ON EnId = IndId
         WHERE IndTournament = ? AND IndEvent = ? AND IndRank > 0 ORDER BY IndRank, EnFirstName, EnName`,
        [tournamentId, code],
      )
      const order = await readOrder(db, tournamentId, code)
      return [...groupBy(archers, ({ IndRank }) => IndRank).values()]
        .filter(({ length }) => length > 1)
        .map((tied) =>
          tied.map(({ IndId, IndRank, EnCode, EnFirstName, EnName }) => ({
            indId: IndId,
            rank: IndRank,
            shootOff: order.get(IndId) ?? 0,
            name: `${EnFirstName} ${EnName}`.trim(),
            entryCode: EnCode,
          })),
        )
    },

    /** Gives tied archers an order, which the next draw follows. */
    async setIndividualShootOff(
      tournamentId: number,
      code: string,
      { decisions = [] }: { decisions?: readonly ShootOffDecision[] },
    ) {
      // Decisions without an archer are skipped and not counted as written.
      const valid = decisions.filter(({ indId }) => indId)
      // The whole order is read, changed and written back as one setting. Without the lock, two
      // calls at once could each drop what the other had decided.
      await db.exclusive(async (db) => {
        const order = new Map(await readOrder(db, tournamentId, code))
        // Earlier decisions for other archers stay. Negative or unreadable places become 0, which
        // puts the archer back among the undecided.
        for (const { indId, shootOff } of valid) order.set(Number(indId), Math.max(0, Number(shootOff) || 0))
        const value = encodeModuleParam(Object.fromEntries(order))
        await createSettingsStore(db, ORDERS, tournamentId).setSetting(orderName(code), value)
      }, rankingLock(tournamentId))
      return { ok: true, written: valid.length }
    },

    /** All matches of a group, and of the events below it. */
    async getBracket(tournamentId: number, code: string, kind: Kind = {}) {
      const rules = await readRules(db, tournamentId)
      const group = findGroup(rules, code, kind)
      const children = below(group, rules)
      // One call fetches the matches for the whole family; the result is then asked by code, which
      // is enough because all of these events are of one kind.
      const matchesIn = await fetchBracketMatches(db, [group, ...children])
      const brackets = [group, ...children].map((event) => ({
        ...{ code: event.EvCode, label: event.EvEventName },
        ...(event !== group && {
          fromRank: event.EvFirstQualified,
          toRank: event.EvFirstQualified + event.EvNumQualified - 1,
        }),
        matches: matchesIn(event.EvCode),
      }))
      return {
        ...{ tournamentId, code: group.EvCode, teamEvent: group.EvTeamEvent, startPhase: group.EvFinalFirstPhase },
        brackets,
        hasBracket: brackets.some(({ matches }) => matches.length > 0),
      }
    },

    /** The matches of all groups, with their targets and times. */
    async getSchedule(tournamentId: number) {
      const rules = await readRules(db, tournamentId)
      const groups = rules.events.filter(isGroup)
      const families = groups.map((group) => [group, ...below(group, rules)])
      // The two kinds are fetched apart, since matches are looked up by code alone and both kinds
      // may use the same one. Individual events come first, so that Number(isOfTeams(event)) picks
      // the right lookup below.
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
        groups: groups.map((group) => describe(group, rules)),
        matches: families.flatMap(([group, ...children]) =>
          [group!, ...children].flatMap((event) =>
            matchesIn[Number(isOfTeams(event))]!(event.EvCode).map((match) => ({
              ...match,
              eventCode: event.EvCode,
              groupCode: group!.EvCode,
              groupLabel: event.EvEventName,
              teamEvent: event.EvTeamEvent,
            })),
          ),
        ),
        schedule: (await readSchedules(db, tournamentId)).filter(({ eventCode, teamEvent }) =>
          families.flat().some((event) => event.EvCode === eventCode && event.EvTeamEvent === teamEvent),
        ),
      }
    },

    /** Sets where and when matches are shot, all or none. */
    async saveSchedule(tournamentId: number, { rows }: { rows: readonly MatchTime[] }) {
      // Match 0 is valid, being the first side of the gold match, so the number is compared and
      // not just tested for presence. A missing number becomes NaN, fails the comparison and drops
      // out.
      const valid = rows.filter(({ eventCode, matchNo }) => eventCode && Number(matchNo) >= 0)
      await db.exclusive(async (db) => {
        const { events } = await readRules(db, tournamentId)
        for (const event of events) {
          const own = valid.filter(
            ({ eventCode, teamEvent }) =>
              isSameCode(eventCode, event.EvCode) && isOfTeams(event) === (Number(teamEvent) === 1),
          )
          // An event without rows of its own needs neither a read nor a transaction.
          if (!own.length) continue
          const key = { tournamentId, team: isOfTeams(event), code: event.EvCode }
          // Read before anything changes, because changesOf compares each new target with the
          // stored one to decide whether the letters stay.
          const stored = (await readSchedule(db, key)).rows
          await db.transaction(
            await scheduleChanges(
              db,
              key,
              own.flatMap((row) => changesOf(event, row, stored)),
            ),
          )
        }
      }, rankingLock(tournamentId))
      // Counts only rows that name a target; those that clear one are saved as well but not
      // counted.
      return { ok: true, written: valid.filter(({ target }) => padTarget(target)).length }
    },
  }
}
export type FinalsGroupsStore = ReturnType<typeof createFinalsGroupsStore>
