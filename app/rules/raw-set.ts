import type { ClassesRow, DistanceInformationRow, DivisionsRow, SessionRow } from '../core/db/schema'
import { referenceRows } from '../core/db/schema/reference-rows'
import type { RawSet, RuleRow } from '../core/engine/rules/rule-set'
import { type Category, categoriesOf } from './categories'
import type { SetDefinition } from './definition'
import { eventsOf, matchArrows } from './events'
import { AGES, BOWS, OLDEST, SEASON, SEXES } from './french'
import { distancesOf, targetFacesOf } from './shooting'

const tournamentColumns = (set: SetDefinition): RawSet['Tournament'] => ({
  ToType: set.toType,
  ToSubRule: set.toSubRule,
  ToTypeName: String(referenceRows.TourTypes!.find((type) => type.TtId === set.toType)!.TtType),
  ToTypeSubRule: set.subRule,
  ToLocRule: 'FR',
  ToIocCode: 'FRA',
  ToCategory: set.category,
  ToNumDist: set.rounds[0]!.stages.length,
  ToNumEnds: set.ends,
  ToMaxDistScore: set.ends * set.arrows * set.arrowValue,
  ToMaxFinIndScore: matchArrows(1) * set.arrowValue,
  ToMaxFinTeamScore: matchArrows(3) * set.arrowValue,
  ToElabTeam: 0,
  ToElimination: 0,
  ToDouble: 0,
  ToGolds: set.golds[0],
  ToGoldsChars: set.golds[1],
  ToXNine: set.xNines[0],
  ToXNineChars: set.xNines[1],
  ToTieBreaker3: '',
  ToTieBreaker3Chars: '',
})

const divisionRows = (categories: readonly Category[]): RuleRow<DivisionsRow>[] =>
  BOWS.filter((bow) => categories.some((category) => category.bow === bow)).map(({ code, name }, index) => ({
    DivId: code,
    DivTournament: '{ToId}',
    DivDescription: name,
    DivViewOrder: index + 1,
    DivAthlete: '1',
    DivRecDivision: code,
    DivWaDivision: code,
    DivIsPara: 0,
  }))

function classRows(categories: readonly Category[]): RuleRow<ClassesRow>[] {
  const classes = AGES.flatMap((age, index) => SEXES.map((sex) => ({ age, sex, next: AGES[index + 1] })))
  return classes.map(({ age, sex, next }, index) => {
    const bows = BOWS.filter((bow) => categories.some((category) => category.bow === bow && category.age === age))
    return {
      ClId: age.code + sex.code,
      ClTournament: '{ToId}',
      ClDescription: `${age.name} ${sex.name}`,
      ClViewOrder: index + 1,
      ClAgeFrom: age.from,
      ClAgeTo: next ? next.from - 1 : OLDEST,
      ClValidClass: [age.code, ...age.mayShootAs]
        .map((allowed) => allowed + sex.code)
        .sort()
        .join(),
      // Empty where all may be shot, so that a bow that the organiser adds is open to the class too.
      ClDivisionsAllowed: bows.length < BOWS.length ? bows.map((bow) => bow.code).join() : '',
      ClSex: sex.sex,
      ClAthlete: '1',
      ClRecClass: age.code + sex.code,
      ClWaClass: age.code + sex.code,
      ClIsPara: 0,
    }
  })
}

const distanceInformation = ({ ends, arrows, arrowValue, rounds }: SetDefinition): RuleRow<DistanceInformationRow>[] =>
  rounds[0]!.stages.map((_, index) => ({
    DiTournament: '{ToId}',
    DiSession: 1,
    DiDistance: index + 1,
    DiType: 'Q',
    DiEnds: ends,
    DiArrows: arrows,
    DiMaxpoints: ends * arrows * arrowValue,
  }))

const firstSession = ({ session }: SetDefinition): RuleRow<SessionRow> => ({
  SesTournament: '{ToId}',
  SesOrder: 1,
  SesType: 'Q',
  SesName: '',
  SesTar4Session: session.targets,
  SesAth4Target: session.athletes,
  SesFirstTarget: 1,
})

/** Works a set's definition out into the rows of a competition. */
export function rawSetOf(set: SetDefinition): RawSet {
  const categories = categoriesOf(set)
  return {
    Tournament: tournamentColumns(set),
    Divisions: divisionRows(categories),
    Classes: { ...SEASON, items: classRows(categories) },
    SubClass: [],
    Events: eventsOf(set, categories),
    Distances: { rounds: distancesOf(set), information: distanceInformation(set) },
    Blasons: targetFacesOf(set),
    Sessions: [firstSession(set)],
  }
}
