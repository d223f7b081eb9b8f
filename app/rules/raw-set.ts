/*
 * Turns one set definition into the table rows from which a rule template is built. rawSetOf works
 * out the categories first, takes the events either from the races or from the set and its
 * categories, and derives the pools from those events. The builders above it keep no state; they
 * work from the definition or from that one list of categories. The number of distances is read
 * from the first round, so the other rounds of a set need as many stages as that one.
 */
import type { DistanceInformationRow, DivisionsRow, SessionRow } from '../core/db/schema'
import { referenceRows } from '../core/db/schema/reference-rows'
import { TARGET_MATCHES } from '../core/engine/rules/match-formats'
import type { RawSet, RuleClass, RuleRow } from '../core/engine/rules/rule-set'
import { type Category, categoriesOf } from './categories'
import type { SetDefinition } from './definition'
import { eventsOf } from './events'
import { AGES, OLDEST, SEASON_START, SEXES } from './french'
import { poolsOf } from './pools'
import { racesOf } from './races'
import { distancesOf, targetFacesOf } from './shooting'

/** The most that one side scores in a match. */
const mostInMatch = ({ matches = TARGET_MATCHES, arrowValue }: SetDefinition, archers: 1 | 3) =>
  matches.formats[archers].ends * matches.formats[archers].arrows * arrowValue

/**
 * A toType that TourTypes lacks throws here, because the lookup is asserted to succeed.
 * ToMaxDistScore covers one distance only: 10 ends of 3 arrows worth up to 10 points give 300,
 * however many stages there are.
 */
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
  ToMaxFinIndScore: mostInMatch(set, 1),
  ToMaxFinTeamScore: mostInMatch(set, 3),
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

/** The bows of a set, or those open to one age. */
const bowsOf = (categories: readonly Category[], age?: Category['age']) => [
  ...new Set(categories.filter((category) => !age || category.age === age).map(({ bow }) => bow)),
]

/**
 * The Set in bowsOf compares bows by identity, so categories with the same bow must hold the same
 * object, or its division would be listed twice. View order follows the first mention among the
 * categories.
 */
const divisionRows = (categories: readonly Category[]): RuleRow<DivisionsRow>[] =>
  bowsOf(categories).map(({ code, name, isPara }, index) => ({
    DivId: code,
    DivTournament: '{ToId}',
    DivDescription: name,
    DivViewOrder: index + 1,
    DivAthlete: '1',
    DivRecDivision: code,
    DivWaDivision: code,
    DivIsPara: Number(isPara ?? false),
  }))

function classRows(categories: readonly Category[]): RuleClass[] {
  const ages = AGES.filter((age) => bowsOf(categories, age).length)
  const isOpen = (code: string) => ages.some((age) => age.code === code)
  // The next age comes from the full AGES, not just from those open here, so a class ends where
  // its neighbour would begin even if this set lacks that neighbour. AGES must therefore run from
  // youngest to oldest.
  return ages
    .flatMap((age) => SEXES.map((sex) => ({ age, sex, next: AGES[AGES.indexOf(age) + 1] })))
    .map(({ age, sex, next }, index) => {
      const bows = bowsOf(categories, age)
      // With an age from 15 and the next from 18, the class spans 15 to 17, and 14 to 16 in the
      // season columns: one year lower at both ends, so that classes still adjoin. ClValidClass
      // names other ages only if they are open in this set.
      return {
        ClId: age.code + sex.code,
        ClTournament: '{ToId}',
        ClDescription: `${age.name} ${sex.name}`,
        ClViewOrder: index + 1,
        ClAgeFrom: age.from,
        ClAgeTo: next ? next.from - 1 : OLDEST,
        ClAgeFromSeason: Math.max(1, age.from - 1),
        ClAgeToSeason: next ? next.from - 2 : OLDEST,
        ClValidClass: [age.code, ...age.mayShootAs.filter(isOpen)]
          .map((allowed) => allowed + sex.code)
          .sort()
          .join(),
        // Empty where all may be shot, so that a bow that the organiser adds is open to the class too.
        ClDivisionsAllowed: bows.length < bowsOf(categories).length ? bows.map((bow) => bow.code).join() : '',
        ClSex: sex.sex,
        ClAthlete: '1',
        ClRecClass: age.code + sex.code,
        ClWaClass: age.code + sex.code,
        ClIsPara: 0,
      }
    })
}

/**
 * DiSession 1 refers to the session that firstSession creates, so the two numbers have to change
 * together.
 */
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
  const events = set.races ? racesOf(set.races, categories) : eventsOf(set, categories)
  // Needs the finished event items, so it comes after them. Where it yields nothing, the result
  // has no Extras key at all.
  const pools = poolsOf(set, events.items)
  return {
    Tournament: tournamentColumns(set),
    Divisions: divisionRows(categories),
    Classes: { seasonStartDate: SEASON_START, items: classRows(categories) },
    SubClass: [],
    Events: events,
    Distances: { rounds: distancesOf(set), information: distanceInformation(set) },
    Blasons: targetFacesOf(set),
    Sessions: [firstSession(set)],
    ...(pools && { Extras: pools }),
  }
}
