import {
  type ClassesRow,
  type DistanceInformationRow,
  type DivisionsRow,
  type EventClassRow,
  type EventsRow,
  type SessionRow,
  type SubClassRow,
  type TargetFacesRow,
  type TournamentDistancesRow,
  ZERO_DATE_TIME,
} from '../../db/schema'
import { type ExtraTables, type RawSet, type RuleClass, type RuleRow, rowsOf } from './rule-set'

interface TemplateTables extends Partial<ExtraTables> {
  Divisions: RuleRow<DivisionsRow>[]
  Classes: RuleRow<ClassesRow>[]
  Events: RuleRow<EventsRow>[]
  EventClass: RuleRow<EventClassRow>[]
  TournamentDistances: RuleRow<TournamentDistancesRow>[]
  DistanceInformation: RuleRow<DistanceInformationRow>[]
  TargetFaces: RuleRow<TargetFacesRow>[]
  /** The rows of the table `Session`. */
  Sessions: RuleRow<SessionRow>[]
  SubClass: RuleRow<SubClassRow>[]
}

/** What a competition is created from, and its rules are reset to. */
export interface RuleTemplate {
  meta: {
    templateId: string
    name: string
    tourType: number
    subRule: number
    tourRules: string
    source: string[]
    seasonStartDate: string
    appliedAgeShift: number
  }
  /** The columns of the `Tournament` row that the set decides. */
  tournamentPatch: NonNullable<RawSet['Tournament']>
  tables: TemplateTables
}

interface TemplateContext {
  /** The competition's first day, as YYYY-MM-DD. */
  startDate: string
  templateId?: string
  name?: string
  /** These three stand in for what the set does not say. */
  tourType?: number
  subRule?: number
  tourRules?: string
}

export const EXTRA_TABLES: readonly (keyof ExtraTables)[] = [
  'Eliminations',
  'RoundRobinLevel',
  'RoundRobinGroup',
  'RoundRobinGrids',
  'RoundRobinParticipants',
  'RoundRobinMatches',
  'ModulesParameters',
]

/** Whether the competition already belongs to the season that starts in its calendar year. */
const isSeasonStarted = (startDate: string, seasonStart: string) =>
  /^\d\d-\d\d$/.test(seasonStart) && startDate.slice(5, 10) >= seasonStart

function applySeasonAgeShift(row: RuleClass, shift: number, isStarted: boolean): RuleRow<ClassesRow> {
  const { ClAgeFromSeason, ClAgeToSeason, ...archerClass } = row
  if (ClAgeFromSeason !== undefined || ClAgeToSeason !== undefined) {
    if (isStarted && ClAgeFromSeason !== undefined) archerClass.ClAgeFrom = Number(ClAgeFromSeason)
    if (isStarted && ClAgeToSeason !== undefined) archerClass.ClAgeTo = Number(ClAgeToSeason)
    return archerClass
  }
  if (!shift) return archerClass
  const shifted = (age: number | string, least: number) => Math.max(least, (Number(age) || 0) + shift)
  if (archerClass.ClAgeFrom !== undefined) archerClass.ClAgeFrom = shifted(archerClass.ClAgeFrom, 1)
  // Without a highest age, there is none to shift.
  const highest = Number(archerClass.ClAgeTo)
  if (highest) archerClass.ClAgeTo = shifted(highest, Number(archerClass.ClAgeFrom ?? 1))
  return archerClass
}

/** Gives the row its own code in the record and ranking columns that the set leaves blank. */
function withOwnCode<Row extends object>(row: Row, code: keyof Row, columns: readonly (keyof Row)[]): Row {
  const blank = columns.filter((column) => column in row && !String(row[column] ?? '').trim())
  return { ...row, ...Object.fromEntries(blank.map((column) => [column, row[code]])) }
}
const applyRecWaDivisionFallback = (division: RuleRow<DivisionsRow>) =>
  withOwnCode(division, 'DivId', ['DivRecDivision', 'DivWaDivision'])
const applyRecWaClassFallback = (archerClass: RuleRow<ClassesRow>) =>
  withOwnCode(archerClass, 'ClId', ['ClRecClass', 'ClWaClass'])

/** A mixed team is a pair. */
const normalizeEvent = (event: RuleRow<EventsRow>): RuleRow<EventsRow> =>
  Number(event.EvMixedTeam) === 1 && 'EvMaxTeamPerson' in event ? { ...event, EvMaxTeamPerson: 2 } : event

/** The first session takes its size, and its name unless the set gives one, from the competition's creation. */
const withPlaceholders = ([first, ...others]: RuleRow<SessionRow>[]): RuleRow<SessionRow>[] =>
  first
    ? [
        {
          ...first,
          SesName: first.SesName?.trim() ? first.SesName : '{Session1Name}',
          SesTar4Session: '{SessionTargets}',
          SesAth4Target: '{SessionAthletes}',
        },
        ...others,
      ]
    : []

function extraTables(extras: RawSet['Extras']): Partial<ExtraTables> {
  const filled = EXTRA_TABLES.map((table) => [table, rowsOf<object>(extras?.[table])] as const)
    .filter(([, rows]) => rows.length)
    .map(([table, rows]) => [
      table,
      // The one column of these tables that has to be given and that sets leave out.
      table === 'Eliminations' ? rows.map((row) => ({ ElDateTime: ZERO_DATE_TIME, ...row })) : rows,
    ])
  return Object.fromEntries(filled)
}

/** Turns a rule set into the rows of a competition that starts on the given day. */
export function buildRuleTemplateFromRawSet(rawSet: RawSet, context: TemplateContext): RuleTemplate {
  const set = structuredClone(rawSet)
  const tournament = set.Tournament ?? {}
  const seasonStartDate = (set.Classes?.seasonStartDate ?? '').trim()
  const isStarted = isSeasonStarted(context.startDate, seasonStartDate)
  const ageShift = isStarted ? Number(set.Classes?.ageShiftWhenSeasonStarted) || 0 : 0
  const { ToTypeSubRule } = tournament

  return {
    meta: {
      templateId: context.templateId || ToTypeSubRule || 'fr-set',
      name: context.name || ToTypeSubRule || 'FR rule set',
      tourType: Number(tournament.ToType || context.tourType) || 0,
      subRule: Number(tournament.ToSubRule || context.subRule) || 0,
      tourRules: (ToTypeSubRule || context.tourRules || '').trim(),
      source: ['rules/FR/*.json'],
      seasonStartDate,
      appliedAgeShift: ageShift,
    },
    tournamentPatch: tournament,
    tables: {
      Divisions: rowsOf(set.Divisions).map(applyRecWaDivisionFallback),
      Classes: rowsOf(set.Classes)
        .map((row) => applySeasonAgeShift(row, ageShift, isStarted))
        .map(applyRecWaClassFallback),
      Events: rowsOf(set.Events).map(normalizeEvent),
      EventClass: rowsOf(set.Events?.classes),
      TournamentDistances: rowsOf(set.Distances?.rounds),
      DistanceInformation: rowsOf(set.Distances?.information),
      TargetFaces: rowsOf(set.Blasons),
      Sessions: withPlaceholders(rowsOf(set.Sessions)),
      SubClass: rowsOf(set.SubClass),
      ...extraTables(set.Extras),
    },
  }
}
