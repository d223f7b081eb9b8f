/*
 * Turns the races of Run Archery into event rows and class rows. Each race is first split into
 * contests by sex, unless it is mixed, and its format then supplies the numbers for the columns.
 * The contests have the same shape as those of other events, so the class rows are made by the
 * same code.
 */
import type { EventsRow } from '../core/db/schema'
import type { RuleRow } from '../core/engine/rules/rule-set'
import { FORMATS } from '../core/engine/run-archery/formats'
import type { Category } from './categories'
import type { Race } from './definition'
import { type Contest, eventClassesOf } from './events'
import { SPOTS } from './faces'
import { SEXES } from './french'

/** A race of its own for women and for men; a mixed relay is for both. */
function contestsOf({ code, name, format, ages }: Race, categories: readonly Category[]): Contest[] {
  const { team, mixed, members = 1 } = FORMATS[format]
  // Sexes are compared as objects, so categories must carry the very entries of `SEXES`; a copy
  // would match nothing. The groups keep that order, women first.
  const groups = SEXES.map((sex) => categories.filter((each) => each.sex === sex && ages.includes(each.age.code)))
  const contest = { isTeam: team === 1, each: mixed ? 1 : members, start: 0 }
  // A race with code `R` becomes `RX` if mixed, with one archer from each group, and otherwise
  // `RF` and `RH`.
  if (mixed) return [{ ...contest, code: `${code}X`, name: `${name} mixte`, groups }]
  return SEXES.map((sex, index) => ({
    ...contest,
    code: code + sex.code,
    name: `${name} ${sex.name}`,
    groups: [groups[index]!],
  }))
}

/** Ianseo describes a race in the columns of matches. */
const raceRow = ({ format }: Race, { code, name, isTeam }: Contest, index: number) => {
  const { mixed, members = 1, laps, lap, loop, arrows, spots, penalty, start } = FORMATS[format]
  return {
    EvCode: code,
    EvTeamEvent: Number(isTeam),
    EvTournament: '{ToId}',
    EvEventName: name,
    EvProgr: index + 1,
    EvFinalFirstPhase: 0,
    EvNumQualified: 0,
    EvElimType: Number(start === 'interval'),
    EvFinalTargetType: SPOTS.target,
    EvTargetSize: lap,
    EvDistance: String(loop),
    EvMixedTeam: mixed,
    EvMaxTeamPerson: members,
    EvE1Arrows: spots,
    EvFinEnds: laps,
    EvFinArrows: arrows,
    EvArrowPenalty: penalty,
    EvLoopPenalty: penalty,
  } satisfies RuleRow<EventsRow>
}

export function racesOf(races: readonly Race[], categories: readonly Category[]) {
  // The race stays beside its contest because the row needs its format. Numbers run on through all
  // races, individual and team alike.
  const contests = races.flatMap((race) => contestsOf(race, categories).map((contest) => ({ race, contest })))
  return {
    items: contests.map(({ race, contest }, index) => raceRow(race, contest, index)),
    classes: eventClassesOf(contests.map(({ contest }) => contest)),
  }
}
