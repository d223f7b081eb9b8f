/*
 * Brings a rule set into flat lists of rows, one for each table, and sums it up for display.
 * `rawSetToTables` takes the nested set apart, and `describeRawSet` reads names, counts and ages
 * from the result. `RuleTables` is also the form in which a competition's own rules arrive, so
 * code written for it serves both sources.
 */
import type {
  ClassesRow,
  DistanceInformationRow,
  DivisionsRow,
  EventClassRow,
  EventsRow,
  SessionRow,
  SubClassRow,
  TargetFacesRow,
  TournamentDistancesRow,
  TournamentRow,
} from '../../../core/db/schema'
import { type ExtraTables, isForAthletes, type RawSet, type RuleRow, rowsOf } from '../../../core/engine/rules/rule-set'

/** The rows that make up the rules of a competition, from its tables or from a set. */
export interface RuleTables extends Partial<Omit<ExtraTables, 'ModulesParameters'>> {
  /**
   * The one table with a single row; the others are lists, which may be empty.
   */
  Tournament: RuleRow<TournamentRow>
  Divisions: RuleRow<DivisionsRow>[]
  Classes: RuleRow<ClassesRow>[]
  SubClass: RuleRow<SubClassRow>[]
  Events: RuleRow<EventsRow>[]
  EventClass: RuleRow<EventClassRow>[]
  TournamentDistances: RuleRow<TournamentDistancesRow>[]
  DistanceInformation: RuleRow<DistanceInformationRow>[]
  TargetFaces: RuleRow<TargetFacesRow>[]
  Session: RuleRow<SessionRow>[]
}

/** The classes have the ages of a season's spring. */
export function rawSetToTables({ Extras, ...set }: RawSet) {
  // The event classes sit under `Events` and both distance tables under `Distances`. A set may
  // lack any of these parts; `rowsOf` then has to give an empty list, because callers filter the
  // lists without a check.
  return {
    Tournament: { ...set.Tournament },
    Divisions: rowsOf(set.Divisions),
    Classes: rowsOf(set.Classes).map(({ ClAgeFromSeason, ClAgeToSeason, ...row }) => row),
    SubClass: rowsOf(set.SubClass),
    Events: rowsOf(set.Events),
    EventClass: rowsOf(set.Events?.classes),
    TournamentDistances: rowsOf(set.Distances?.rounds),
    DistanceInformation: rowsOf(set.Distances?.information),
    TargetFaces: rowsOf(set.Blasons),
    Session: rowsOf(set.Sessions),
    Eliminations: rowsOf(Extras?.Eliminations),
    RoundRobinLevel: rowsOf(Extras?.RoundRobinLevel),
    RoundRobinGroup: rowsOf(Extras?.RoundRobinGroup),
    RoundRobinGrids: rowsOf(Extras?.RoundRobinGrids),
    RoundRobinParticipants: rowsOf(Extras?.RoundRobinParticipants),
    RoundRobinMatches: rowsOf(Extras?.RoundRobinMatches),
  } satisfies RuleTables
}

/** The tables that a set fills beyond those of every set. */
export const filledExtras = ({ Extras = {} }: RawSet): string[] =>
  Object.entries(Extras).flatMap(([table, rows]) => (rowsOf<object>(rows).length ? [table] : []))

/** What the choice of a set shows of it. */
export interface RawSetFacts {
  /**
   * 0 when the set does not say, as with the ends.
   */
  distances: number
  ends: number
  divisions: string[]
  classes: { label: string; from: number; to: number }[]
  individualEvents: string[]
  teamEvents: string[]
  targetFaces: { name: string; isDefault: boolean }[]
  extras: string[]
}

/**
 * Rows of divisions and classes that are not for athletes are left out. A name falls back to the
 * code of its row, and then to an empty text.
 */
export function describeRawSet(set: RawSet): RawSetFacts {
  const { Tournament, Divisions, Classes, Events, TargetFaces } = rawSetToTables(set)
  // The column may hold a number or a text. `Number` comes first because the text "0" would count
  // as true by itself.
  const eventNames = (areTeams: boolean) =>
    Events.filter((event) => Boolean(Number(event.EvTeamEvent)) === areTeams).map(
      (event) => event.EvEventName || event.EvCode || '',
    )
  // `|| 0` also catches the NaN that a missing column gives. The default of a face is compared as
  // text, so 1 and "1" both count.
  return {
    distances: Number(Tournament.ToNumDist) || 0,
    ends: Number(Tournament.ToNumEnds) || 0,
    divisions: Divisions.filter((row) => isForAthletes(row.DivAthlete)).map(
      (row) => row.DivDescription || row.DivId || '',
    ),
    classes: Classes.filter((row) => isForAthletes(row.ClAthlete)).map((row) => ({
      label: row.ClDescription || row.ClId || '',
      from: Number(row.ClAgeFrom) || 0,
      to: Number(row.ClAgeTo) || 0,
    })),
    individualEvents: eventNames(false),
    teamEvents: eventNames(true),
    targetFaces: TargetFaces.map((face) => ({ name: face.TfName || '', isDefault: String(face.TfDefault) === '1' })),
    extras: filledExtras(set),
  }
}
