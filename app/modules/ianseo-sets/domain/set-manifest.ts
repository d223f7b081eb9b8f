import { groupBy } from '../../../core/collections'
import { isRecord, parseRecord, recordOf } from '../../../core/records'
import { numberOf, textOf } from './php'
import type { RuleTables } from './rule-tables'

export const EXPORTER_VERSION = 1
const FORMAT = 'marwen-ianseo-set'

/** The folders of the sets that come with Ianseo. */
export const RESERVED_SET_CODES: readonly string[] = [
  'ARLEF',
  'AT',
  'AU',
  'BR',
  'CA',
  'CH',
  'DEFAULT',
  'DK',
  'ES',
  'FITA',
  'FR',
  'IS',
  'IT',
  'KYUDO',
  'NL',
  'NO',
  'NZ',
  'PAR',
  'PL',
  'SE',
  'SI',
  'SK',
  'UK',
  'WAN',
]

type CodeCheck = { ok: true; code: string } | { ok: false; code: string; reason: 'format' | 'reserved' }

export function validateSetCode(given: unknown): CodeCheck {
  const code = textOf(given).trim().toUpperCase()
  if (!/^[A-Z][A-Z0-9]{1,11}$/.test(code)) return { ok: false, code, reason: 'format' }
  return RESERVED_SET_CODES.includes(code) ? { ok: false, code, reason: 'reserved' } : { ok: true, code }
}

/** The sub-rule's name in Ianseo; the set's code keeps it apart from the names of others. */
export function ruleNameFor(setCode: string, label: string): string {
  const letters = label.normalize('NFD').replace(/[^A-Za-z0-9]/g, '')
  return `Set${setCode}${letters.slice(0, 30) || 'Rule'}`
}

/** The columns of `Tournament` that a sub-rule decides. */
const TOURNAMENT_DETAIL_COLUMNS = [
  'ToTypeName',
  'ToNumDist',
  'ToNumEnds',
  'ToMaxDistScore',
  'ToMaxFinIndScore',
  'ToMaxFinTeamScore',
  'ToCategory',
  'ToElabTeam',
  'ToElimination',
  'ToGolds',
  'ToXNine',
  'ToGoldsChars',
  'ToXNineChars',
  'ToTieBreaker3',
  'ToTieBreaker3Chars',
  'ToDouble',
  'ToCollation',
  'ToIocCode',
] as const satisfies readonly (keyof RuleTables['Tournament'])[]

/** Tables that Ianseo's shared library has no function for. */
export const EXTRA_TABLES = ['Eliminations', 'RoundRobinLevel', 'RoundRobinGroup', 'RoundRobinGrids'] as const

/** One competition's rules as a sub-rule of a set. */
export interface RuleEntry {
  toType: number
  name: string
  label: string
  source: { code: string; startDate: string; exportedAt: string }
  tournament: RuleTables['Tournament']
  divisions: RuleTables['Divisions']
  classes: RuleTables['Classes']
  subClasses: RuleTables['SubClass']
  events: RuleTables['Events']
  eventClasses: RuleTables['EventClass']
  distances: RuleTables['TournamentDistances']
  distanceInformation: RuleTables['DistanceInformation']
  targetFaces: RuleTables['TargetFaces']
  sessions: RuleTables['Session']
  extras: Pick<RuleTables, (typeof EXTRA_TABLES)[number]>
}

/** What a set folder keeps so that more competitions can join the set. */
export interface SetManifest {
  format: typeof FORMAT
  version: number
  code: string
  label: string
  noc: string
  rules: RuleEntry[]
}

const filledExtras = (rowsOf: (table: (typeof EXTRA_TABLES)[number]) => readonly object[] | undefined) =>
  Object.fromEntries(EXTRA_TABLES.map((table) => [table, rowsOf(table)]).filter(([, rows]) => rows?.length))

interface EntryOptions {
  setCode: string
  label?: string
  /** What the rules come from, where that is not the competition's code. */
  sourceCode?: string
  exportedAt?: string
}

export function buildRuleEntry(
  tables: RuleTables,
  { setCode, label = '', sourceCode = '', exportedAt = '' }: EntryOptions,
): RuleEntry {
  const { Tournament } = tables
  const toType = numberOf(Tournament.ToType)
  if (!toType) throw new Error('missing-tournament-type')
  const names = [label, Tournament.ToName, Tournament.ToTypeSubRule].map((name) => textOf(name).trim())
  const ruleLabel = names.find(Boolean) ?? `Rule ${toType}`
  return {
    toType,
    name: ruleNameFor(setCode, ruleLabel),
    label: ruleLabel,
    source: {
      code: sourceCode || textOf(Tournament.ToCode),
      startDate: textOf(Tournament.ToWhenFrom).slice(0, 10),
      exportedAt,
    },
    tournament: Object.fromEntries(
      TOURNAMENT_DETAIL_COLUMNS.filter((column) => Tournament[column] != null).map((column) => [
        column,
        Tournament[column],
      ]),
    ),
    divisions: tables.Divisions,
    classes: tables.Classes,
    subClasses: tables.SubClass,
    events: tables.Events,
    eventClasses: tables.EventClass,
    distances: tables.TournamentDistances,
    distanceInformation: tables.DistanceInformation,
    targetFaces: tables.TargetFaces,
    sessions: tables.Session,
    extras: filledExtras((table) => tables[table]),
  }
}

interface SetOptions {
  setCode?: string
  label?: string
  noc?: string
}

/** Adds a sub-rule to a set, or begins one. A rule of the same name and type gives way, and the new one comes last. */
export function addRuleToManifest(
  manifest: SetManifest | undefined,
  rule: RuleEntry,
  { setCode, label, noc }: SetOptions,
): SetManifest {
  const code = textOf(setCode || manifest?.code).toUpperCase()
  const others = (manifest?.rules ?? []).filter(({ name, toType }) => name !== rule.name || toType !== rule.toType)
  return {
    format: FORMAT,
    version: EXPORTER_VERSION,
    code,
    label: label || manifest?.label || code,
    noc: noc || manifest?.noc || textOf(rule.tournament.ToIocCode),
    rules: [...others, rule],
  }
}

const rowsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isRecord) : [])

/** The set of an earlier export; none where the text is no such file. */
export function parseSetManifest(text: string): SetManifest | undefined {
  const { format, code, label, noc, rules } = parseRecord(text)
  if (format !== FORMAT || !Array.isArray(rules)) return undefined
  const entries = rowsIn(rules).map((rule) => {
    const { code, startDate, exportedAt } = recordOf(rule.source)
    return {
      toType: numberOf(rule.toType),
      name: textOf(rule.name),
      label: textOf(rule.label),
      source: { code: textOf(code), startDate: textOf(startDate), exportedAt: textOf(exportedAt) },
      tournament: recordOf(rule.tournament),
      divisions: rowsIn(rule.divisions),
      classes: rowsIn(rule.classes),
      subClasses: rowsIn(rule.subClasses),
      events: rowsIn(rule.events),
      eventClasses: rowsIn(rule.eventClasses),
      distances: rowsIn(rule.distances),
      distanceInformation: rowsIn(rule.distanceInformation),
      targetFaces: rowsIn(rule.targetFaces),
      sessions: rowsIn(rule.sessions),
      extras: filledExtras((table) => rowsIn(recordOf(rule.extras)[table])),
    }
  })
  return {
    format: FORMAT,
    version: EXPORTER_VERSION,
    code: textOf(code),
    label: textOf(label),
    noc: textOf(noc),
    rules: entries,
  }
}

/** In a set the sub-rules of each type are numbered from 1, in this order. */
export const rulesByType = ({ rules }: SetManifest): [toType: number, rules: RuleEntry[]][] =>
  [...groupBy(rules, ({ toType }) => toType)].sort(([a], [b]) => a - b)
