/*
 * Keeps the victory ceremonies of a competition, which are spread over the Awards table and the
 * module's parameters, and reads both into one AwardsConfig. Every write goes through `change`:
 * under the competition's lock it reads the config, lets a callback derive statements from it,
 * runs them in one transaction and answers with the config read again. Ceremonies name their
 * presenters by number, so a new list of presenters can change ceremonies as well. Callbacks that
 * receive `was` compare it with the stored values before any statement runs.
 */
import type { Database, Statement } from '../../db/database'
import { rowOf } from '../../db/rows'
import type { AwardsRow } from '../../db/schema'
import { Awards } from '../../db/schema/ceremonies'
import { deleteRows, insertRow, updateRows } from '../../db/statements'
import { codedError } from '../../errors'
import { areAlike, type Fields, isRecord } from '../../records'
import { type Change, requireSeen } from '../operations/seen'
import { isOccupied } from '../ranking/occupied-events'
import { ROUND_ROBIN } from '../round-robin/round-robin'
import { wholeOf } from '../round-robin/round-robin.reads'
import { decodeModuleParam, encodeModuleParam } from '../settings/module-params'
import { parametersOf } from '../settings/parameters'
import { buildTeamsView } from '../teams/team-formation'
import { readTeams } from '../teams/teams.store'
import { readNamedLists } from '../tournaments/tournament-bundle'
import {
  type AwardOptions,
  type AwardsConfig,
  type Ceremony,
  type CeremonyId,
  ceremonyKey,
  OPTIONS,
  PRIZES,
  type Presenting,
  parsePositions,
  TEXT_KEYS,
  TEXT_PARAMS,
  type TextKey,
  type TwoTexts,
} from './ceremonies'

/** Ianseo's own name for it. */
const MODULE = 'Awards'
/**
 * One lock for each competition, so that changes to different ones need not wait for each other.
 */
const awardsLock = (tournamentId: number) => `awards/${tournamentId}`

const SLOTS = [1, 2] as const
/**
 * The parameter that stores each language, and the language that counts when nothing else is
 * known.
 */
const LANGUAGES = { first: ['FirstLanguageCode', 'fr'], second: ['SecondLanguageCode', 'en'] } as const
const LONGEST_CODE = 5
const presenterParameter = (slot: 1 | 2, number: number) => `Aw-Awarder-${slot}-${number}`

/**
 * These four columns together name one ceremony; updates and removals use them as their condition.
 */
const rowKey = (tournamentId: number, { event, finEvent, team }: CeremonyId) => ({
  AwTournament: tournamentId,
  AwEvent: event,
  AwFinEvent: finEvent ? 1 : 0,
  AwTeam: team ? 1 : 0,
})

function presentingIn(grouping: string): Presenting {
  const stored = decodeModuleParam(grouping)
  // Anything but a record counts as no presenters, and a prize whose number is missing, zero or
  // not numeric is left out.
  const given: Fields = isRecord(stored) ? stored : {}
  // Ianseo counts from 1 in both; a list that it reads back begins with nothing.
  return Object.fromEntries(
    PRIZES.flatMap((prize) => (Number(given[prize]) > 0 ? [[prize, Number(given[prize])]] : [])),
  )
}

/**
 * The way back from `presentingIn`. Prizes are taken in the order of PRIZES, so equal choices give
 * equal texts and `renumbered` can compare them. With no presenter at all the text is empty, not
 * an encoded empty list.
 */
const groupingOf = (presenting: Presenting) => {
  const chosen = PRIZES.filter((prize) => (presenting[prize] ?? 0) > 0)
  return chosen.length ? encodeModuleParam(Object.fromEntries(chosen.map((prize) => [prize, presenting[prize]]))) : ''
}

/**
 * Lists every ceremony that could be held, whether or not it has been added: first the events,
 * individual before team, then the categories of the athletes. `readConfig` also takes the names
 * of the added ceremonies from here.
 */
const readAvailable = async (db: Database, tournamentId: number) => {
  // `archers` is 1 as soon as one athlete in the event's classes takes part in individual finals;
  // an empty EcSubClass admits every subclass. An event without a name goes by its code.
  const events = await db.query<CeremonyId & { name: string; parent: string; isInPools: number; archers: number }>(
    `SELECT EvCode AS event, 1 AS finEvent, EvTeamEvent AS team, COALESCE(NULLIF(EvEventName, ''), EvCode) AS name,
       EvCodeParent AS parent, EvElimType = ${ROUND_ROBIN} AS isInPools, EXISTS (
         SELECT 1 FROM EventClass JOIN Entries ON EnTournament = EcTournament AND EnDivision = EcDivision
           AND EnClass = EcClass AND EcSubClass IN ('', EnSubClass) AND EnAthlete = 1 AND EnIndFEvent = 1
         WHERE EcTournament = EvTournament AND EcCode = EvCode AND EcTeamEvent = 0) AS archers
     FROM Events WHERE EvTournament = ? ORDER BY EvTeamEvent, EvProgr, EvCode`,
    [tournamentId],
  )
  const teams = buildTeamsView(await readTeams(db, tournamentId)).filter(({ isShot }) => isShot)
  const { occupied_events: occupied } = await readNamedLists(db, tournamentId, 'occupied_events')
  // A team event needs a team that shoots, an individual one an archer; being named among the
  // occupied events is enough for either.
  const isShot = ({ event, team, archers }: (typeof events)[number]) =>
    (team ? teams.some(({ code }) => code === event) : archers > 0) ||
    isOccupied(occupied, { EvCode: event, EvTeamEvent: team })
  // The view orders are selected only because a DISTINCT query may have to contain what it sorts
  // by. The left joins keep categories whose division or class has no row; their codes then serve
  // as names.
  const categories = await db.query<{ division: string; klass: string; divisionName: string; className: string }>(
    `SELECT DISTINCT EnDivision AS division, EnClass AS klass, COALESCE(DivDescription, EnDivision) AS divisionName,
       COALESCE(ClDescription, EnClass) AS className, DivViewOrder, ClViewOrder
     FROM Entries LEFT JOIN Divisions ON DivTournament = EnTournament AND DivId = EnDivision
       LEFT JOIN Classes ON ClTournament = EnTournament AND ClId = EnClass
     WHERE EnTournament = ? AND EnAthlete = 1 ORDER BY DivViewOrder, EnDivision, ClViewOrder, EnClass`,
    [tournamentId],
  )
  // The clubs of a half have the places of the whole event, and their medals there.
  const isHalf = ({ event, isInPools }: (typeof events)[number]) =>
    isInPools && events.some((other) => other.isInPools && other.event === wholeOf(event))
  return [
    ...events.map((event) => {
      // The three columns that only helped to decide are taken out, so that they do not reach the
      // answer.
      const { parent, isInPools: _isInPools, archers: _archers, ...ceremony } = event
      return { ...ceremony, isMain: !parent && !isHalf(event), isShot: isShot(event) }
    }),
    ...categories.map(({ division, klass, divisionName, className }) => ({
      event: division + klass,
      finEvent: 0,
      team: 0,
      name: `${divisionName} - ${className}`,
      isMain: true,
      isShot: true,
    })),
  ].map((ceremony) => ({ ...ceremony, key: ceremonyKey(ceremony) }))
}

/** The language in which the papers of the competition are printed, if it has one. */
async function readPrintLanguage(db: Database, tournamentId: number) {
  const [tournament] = await db.query<{ language: string }>(
    'SELECT ToPrintLang AS language FROM Tournament WHERE ToId = ?',
    [tournamentId],
  )
  // Undefined without a competition and empty without a language; the caller uses `||`, so both
  // lead on to the default.
  return tournament?.language.trim().toLowerCase()
}

async function readConfig(db: Database, tournamentId: number): Promise<AwardsConfig> {
  const parameters = await parametersOf(db, MODULE, tournamentId).read()
  // Null means never written and an empty text means written as empty: clients can tell a default
  // from a deliberate blank.
  const written = (name: string) => (name in parameters.texts ? parameters.text(name).trim() : null)
  const awarders: TwoTexts[] = []
  // The list ends at the first number without a name in the first language: with 1, 2 and 4
  // stored, only two presenters are read. Saving must therefore number them without gaps.
  for (let number = 1; written(presenterParameter(1, number)); number++) {
    awarders.push({
      1: written(presenterParameter(1, number))!,
      2: written(presenterParameter(2, number)) ?? '',
    })
  }
  const known = await readAvailable(db, tournamentId)
  const rows = await db.query<AwardsRow>(
    'SELECT * FROM Awards WHERE AwTournament = ? ORDER BY AwOrder, AwEvent, AwFinEvent DESC, AwTeam',
    [tournamentId],
  )
  const ceremonies = rows.map((row): Ceremony => {
    const id = { event: row.AwEvent, finEvent: row.AwFinEvent, team: row.AwTeam }
    const key = ceremonyKey(id)
    // The name comes from the current events and categories; a ceremony whose event is gone shows
    // its code instead. It is included only if it has a group and is not marked as unrewarded.
    return {
      ...id,
      key,
      order: row.AwOrder,
      positions: row.AwPositions,
      nameTrans: row.AwEventTrans,
      name: known.find((each) => each.key === key)?.name ?? row.AwEvent,
      included: row.AwGroup !== 0 && row.AwUnrewarded === 0,
      awarders: presentingIn(row.AwAwarderGrouping),
    }
  })
  const taken = new Set(ceremonies.map(({ key }) => key))
  // An option that was never stored takes its `otherwise` value. The first language falls back on
  // the print language before 'fr', while the second goes straight to 'en'.
  return {
    options: Object.fromEntries(
      Object.entries(OPTIONS).map(([name, { parameter, otherwise }]) => [
        name,
        parameter in parameters.texts ? Number(parameters.value(parameter)) === 1 : otherwise,
      ]),
    ) as AwardOptions,
    languages: {
      first: written(LANGUAGES.first[0]) || (await readPrintLanguage(db, tournamentId)) || LANGUAGES.first[1],
      second: written(LANGUAGES.second[0]) || LANGUAGES.second[1],
    },
    texts: Object.fromEntries(
      TEXT_KEYS.map((key) => [key, { 1: written(TEXT_PARAMS[key](1)), 2: written(TEXT_PARAMS[key](2)) }]),
    ) as AwardsConfig['texts'],
    awarders,
    ceremonies,
    available: known.filter(({ key }) => !taken.has(key)),
  }
}

/** A presenter, with the number that he had. */
export type SentPresenter = Partial<TwoTexts> & { number?: number }

export interface AwardSettings {
  options: Partial<AwardOptions>
  languages: Partial<AwardsConfig['languages']>
  texts: Partial<Record<TextKey, Partial<TwoTexts>>>
  /**
   * The whole list in its new order, not a part of it: whoever is missing is removed.
   */
  awarders: SentPresenter[]
}

export interface CeremonyPatch {
  positions: string
  order: number
  nameTrans: string
  included: boolean
  /**
   * Merged prize by prize into what is stored: a prize left out keeps its presenter, and one set
   * to 0 loses him.
   */
  awarders: Presenting
}

/** What somebody has decided of a ceremony. A prize that nobody presents is named, too: by now, somebody may. */
export const decidedOf = ({ positions, nameTrans, included, awarders }: Ceremony) => ({
  positions,
  nameTrans,
  included,
  awarders: Object.fromEntries(PRIZES.map((prize) => [prize, awarders[prize] ?? 0])),
})
export type DecidedCeremony = ReturnType<typeof decidedOf>

const badKey = () => codedError('BAD_KEY', 'Unknown ceremony', { status: 409 })

/** The ceremony that a key names. */
function ceremonyIn(key: string): CeremonyId {
  // Missing or non-numeric parts count as 0, so 'CLS1F' alone means the same as 'CLS1F|0|0'. Only
  // an empty event is refused.
  const [event = '', finEvent, team] = key.split('|')
  if (!event) throw badKey()
  return { event, finEvent: Number(finEvent) ? 1 : 0, team: Number(team) ? 1 : 0 }
}

/** Ceremonies go on naming the presenters that they named, whatever the new order; who is gone presents nothing. */
function renumbered({ ceremonies }: AwardsConfig, tournamentId: number, presenters: readonly SentPresenter[]) {
  // Without any old number nothing tells who moved where, so the ceremonies keep the numbers they
  // have.
  if (!presenters.some(({ number }) => number)) return []
  // From old number to new: if 3 and 1 are sent in that order, 3 becomes 1 and 1 becomes 2. A
  // prize of presenter 2 then gets 0, which `groupingOf` drops.
  const numbers = new Map(presenters.map(({ number }, index) => [number, index + 1]))
  return ceremonies.flatMap(({ awarders, ...id }): Statement[] => {
    const next = Object.fromEntries(
      Object.entries(awarders).map(([prize, number]) => [prize, numbers.get(number) ?? 0]),
    )
    const AwAwarderGrouping = groupingOf(next)
    // Ceremonies that the new order leaves alone need no statement.
    return AwAwarderGrouping === groupingOf(awarders)
      ? []
      : [updateRows('Awards', { AwAwarderGrouping }, rowKey(tournamentId, id))]
  })
}

/** The victory ceremonies of a competition, as Ianseo keeps its own. */
export function createAwardsStore(db: Database) {
  const config = (tournamentId: number) => db.exclusive((db) => readConfig(db, tournamentId))

  /** Writes what follows from the stored ceremonies, alone. */
  const change = (
    tournamentId: number,
    statementsFor: (stored: AwardsConfig, db: Database) => Promise<Statement[]> | Statement[],
  ) =>
    db.exclusive(async (db) => {
      const statements = await statementsFor(await readConfig(db, tournamentId), db)
      // Without statements nothing is written, but the caller still gets the current config.
      if (statements.length) await db.transaction(statements)
      return readConfig(db, tournamentId)
    }, awardsLock(tournamentId))

  return {
    config,

    saveSettings: (tournamentId: number, { was, ...given }: Change<Partial<AwardSettings>>) =>
      change(tournamentId, (stored, db) => {
        const { options = {}, languages = {}, texts = {}, awarders } = given
        // Presenters without a name in the first language are dropped, because reading would stop
        // at them and lose those behind.
        const named = awarders?.filter((presenter) => presenter[1]?.trim())
        // The same presenters in the same order, but without their numbers and in the shape of the
        // stored ones, so that the two lists can be compared.
        const names = named?.map((presenter) => ({ 1: presenter[1]!.trim(), 2: presenter[2]?.trim() ?? '' }))
        requireSeen<Partial<AwardSettings>>(stored, { ...given, awarders: names, was })
        const { set } = parametersOf(db, MODULE, tournamentId)
        const statements: Statement[] = []
        for (const [name, { parameter }] of Object.entries(OPTIONS)) {
          // An option that was not sent stays as it is, which is why undefined and false are kept
          // apart.
          const isOn = options[name as keyof AwardOptions]
          if (isOn !== undefined) statements.push(set(parameter, isOn ? 1 : 0))
        }
        for (const name of ['first', 'second'] as const) {
          // A blank code is passed over, so the stored language stays; a longer one is cut to five
          // characters, as many as 'fr-FR' has.
          const code = languages[name]?.trim()
          if (code) statements.push(set(LANGUAGES[name][0], code.slice(0, LONGEST_CODE)))
        }
        for (const key of TEXT_KEYS) {
          for (const slot of SLOTS) {
            // Unlike a language, a text may be sent empty, and that is passed on.
            const text = texts[key]?.[slot]
            if (text !== undefined) statements.push(set(TEXT_PARAMS[key](slot), text.trim()))
          }
        }
        // A list whose answer was lost comes again, with numbers that hold no longer.
        if (!named || !names || areAlike(names, stored.awarders)) return statements

        // Runs to the end of the longer list. When four presenters become two, numbers 3 and 4 are
        // set to undefined; otherwise reading would count on into the old names.
        const count = Math.max(names.length, stored.awarders.length)
        for (let number = 1; number <= count; number++) {
          for (const slot of SLOTS) statements.push(set(presenterParameter(slot, number), names[number - 1]?.[slot]))
        }
        // Names and ceremonies change in one transaction, so no ceremony points to the wrong
        // presenter in between.
        return [...statements, ...renumbered(stored, tournamentId, named)]
      }),

    addCeremony: (tournamentId: number, { event, finEvent = 0, team = 0 }: Partial<CeremonyId>) =>
      change(tournamentId, ({ ceremonies }) => {
        const id = { event: event?.trim() ?? '', finEvent, team }
        if (!id.event) throw badKey()
        // Adding a ceremony that is already there changes nothing, so a repeated request is no
        // error.
        if (ceremonies.some(({ key }) => key === ceremonyKey(id))) return []
        // The leading 0 gives the first ceremony order 1, as Math.max of nothing would be
        // -Infinity. Orders 1, 2 and 7 lead to 8: gaps are not filled.
        const AwOrder = Math.max(0, ...ceremonies.map(({ order }) => order)) + 1
        const row = { ...rowKey(tournamentId, id), AwPositions: '1,2,3', AwGroup: 1, AwOrder }
        return [insertRow('Awards', rowOf(Awards, row))]
      }),

    updateCeremony: (
      tournamentId: number,
      { key, patch, was }: { key: string; patch: Partial<CeremonyPatch>; was?: { patch?: Partial<CeremonyPatch> } },
    ) =>
      change(tournamentId, ({ ceremonies }) => {
        const id = ceremonyIn(key)
        // The key is taken apart and built again before the comparison, so a short form such as
        // 'CLS1F|1' finds 'CLS1F|1|0'.
        const stored = ceremonies.find((ceremony) => ceremony.key === ceremonyKey(id))
        if (!stored) return []
        const { positions, order, nameTrans, included, awarders } = patch
        requireSeen({ patch: stored }, { patch, was })
        // Only the fields that were sent become columns. An order is cut to a whole number from 0
        // up: 2.7 gives 2, and -3 or a text gives 0. Setting `included` also clears AwUnrewarded,
        // since reading looks at both columns.
        const changes = {
          ...(positions !== undefined && { AwPositions: parsePositions(positions).join(',') }),
          ...(order !== undefined && { AwOrder: Math.max(0, Math.trunc(Number(order)) || 0) }),
          ...(nameTrans !== undefined && { AwEventTrans: nameTrans.trim() }),
          ...(included !== undefined && { AwGroup: included ? 1 : 0, AwUnrewarded: 0 }),
          ...(awarders !== undefined && { AwAwarderGrouping: groupingOf({ ...stored.awarders, ...awarders }) }),
        }
        // An empty patch must not become an update without columns.
        return Object.keys(changes).length ? [updateRows('Awards', changes, rowKey(tournamentId, id))] : []
      }),

    deleteCeremony: (tournamentId: number, { key, was }: { key: string; was?: Partial<DecidedCeremony> }) =>
      change(tournamentId, ({ ceremonies }) => {
        const id = ceremonyIn(key)
        const stored = ceremonies.find((ceremony) => ceremony.key === ceremonyKey(id))
        // Only a stored ceremony can differ from what was seen. One that is already gone raises no
        // conflict, and the removal below then finds no row.
        if (stored) requireSeen<Partial<DecidedCeremony>>(decidedOf(stored), { was })
        return [deleteRows('Awards', rowKey(tournamentId, id))]
      }),
  }
}
export type AwardsStore = ReturnType<typeof createAwardsStore>
