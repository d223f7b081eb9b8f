/*
 * Turns a pack, a nested description of classes, divisions and eligibility rules, into what a rule
 * template holds: a patch for the competition's own row and lists of rows by table. The two parts
 * are made by separate calls. The tables take columns such as ToGolds, ToType and ToNumEnds from
 * the row handed in and not from the pack, so the pack's own values appear there only if that row
 * already carries the patch. Nearly all tables follow from the eligibility rules, and the codes
 * for classes and bows tie the rows together.
 */
import type { TournamentRow } from '../../db/schema'
import { DISTANCES } from '../../db/schema/columns'
import { notNegative, positive } from '../../numbers'
import { type Fields, isRecord, recordOf } from '../../records'
import { FACE_LIBRARY } from './face-library'
import { type RawSet, rowsOf } from './rule-set'
import type { RuleTemplate } from './rule-template'

/**
 * Nothing checks these fields on the way in, so each is given a fallback when the class row is
 * made; only a class with neither code nor id is dropped.
 */
interface PackClass {
  code?: string
  id?: string
  name?: string
  order?: number
  ageMin?: number
  ageMax?: number
  validClass?: string
  gender?: string
  isPara?: unknown
}

/**
 * The slot is the number of the distance, counted from 1. The metres are read from the digits of
 * distanceId.
 */
interface DistanceTarget {
  slot: number
  distanceId: string
  targetFaceId?: string
}

/**
 * Says which classes, with which divisions, shoot what. The flag multipleDistances decides which
 * lists are read: distanceTargets when it is on, distanceIds and targetFaceIds when it is off. The
 * other lists are then ignored, even if filled.
 */
interface EligibilityRule {
  classIds?: string[]
  divisionIds?: string[]
  multipleDistances?: boolean
  /** With several distances, each with its face. */
  distanceTargets?: DistanceTarget[]
  /** With one. */
  distanceIds?: string[]
  targetFaceIds?: string[]
}

/** The rules of a competition as other programs describe them, without Ianseo's tables. */
export interface RulePack {
  pack?: { tournamentTypeId?: number; tournamentTypeCode?: string; ruleName?: string | null; locale?: string | null }
  formats?: { config?: Fields; series?: { ends?: number; arrowsPerEnd?: number }[] }
  classes?: PackClass[]
  equipment?: { divisions?: { id: string; order?: number }[] }
  /**
   * Without any rule, a pack yields only its classes and the one session: divisions, faces,
   * distances and events all depend on what rules name.
   */
  eligibilityRules?: EligibilityRule[]
}

/**
 * Looks at the outermost value only: an empty object passes, and the parts inside may still be
 * absent or of another type.
 */
export const isRulePack = (value: unknown): value is RulePack => isRecord(value) && !Array.isArray(value)

/** What a pack says of the whole competition, by the columns that keep it. */
const CONFIG = {
  category: 'ToCategory',
  numDistances: 'ToNumDist',
  numEnds: 'ToNumEnds',
  maxDistScore: 'ToMaxDistScore',
  maxFinIndScore: 'ToMaxFinIndScore',
  maxFinTeamScore: 'ToMaxFinTeamScore',
  tieBreak1Label: 'ToGolds',
  tieBreak1Chars: 'ToGoldsChars',
  tieBreak2Label: 'ToXNine',
  tieBreak2Chars: 'ToXNineChars',
  tieBreak3Label: 'ToTieBreaker3',
  tieBreak3Chars: 'ToTieBreaker3Chars',
} as const satisfies Record<string, keyof TournamentRow>

/**
 * These columns are stored as 0 or 1, unlike those of CONFIG, whose values are copied as they are.
 */
const SWITCHES = { elimination: 'ToElimination', teams: 'ToElabTeam', mixed: 'ToDouble' } as const

/**
 * Off are 0, an empty text, null, the text '0' and an empty list; a list with entries is on.
 */
const isSet = (value: unknown) => Boolean(value) && value !== '0' && !(Array.isArray(value) && !value.length)

/** What the pack decides of the competition's own row. */
export function tournamentPatchOf({ pack = {}, formats }: RulePack): RuleTemplate['tournamentPatch'] {
  const config = recordOf(formats?.config)
  // Only settings present in the pack reach the patch, so a column it does not mention keeps its
  // value. One that is present but null becomes an empty text.
  const given = Object.entries(CONFIG).filter(([name]) => name in config)
  const switched = Object.entries(SWITCHES).filter(([name]) => name in config)
  // Spreading a falsy value adds no key, so a type id of 0 or an empty type code leaves its column
  // out. The rule name and locale are tested for presence instead: a null there does write, as an
  // empty text and as 'fr'.
  return {
    ...(pack.tournamentTypeId && { ToType: Number(pack.tournamentTypeId) }),
    ...(pack.tournamentTypeCode && { ToTypeName: pack.tournamentTypeCode }),
    ...('ruleName' in pack && { ToTypeSubRule: pack.ruleName ?? '' }),
    ...('locale' in pack && { ToLocRule: (pack.locale ?? 'fr').slice(0, 16) }),
    ...Object.fromEntries(given.map(([name, column]) => [column, config[name] ?? ''])),
    ...Object.fromEntries(switched.map(([name, column]) => [column, Number(isSet(config[name]))])),
  } as RawSet['Tournament'] & object
}

const BOWS: Record<string, [code: string, label: string]> = {
  RECURVE: ['CL', 'Recurve'],
  COMPOUND: ['CO', 'Compound'],
  BAREBOW: ['BB', 'Barebow'],
  LONGBOW: ['LB', 'Longbow'],
}
/**
 * Looks an id up by name first and by code second, so 'recurve' and 'cl' both give CL and Recurve.
 * An unknown bow gets its first four letters in capitals as code and keeps its id as label:
 * 'Crossbow' gives CROS.
 */
function bowOf(id: string) {
  const name = id.trim().toUpperCase()
  const known = BOWS[name] ?? Object.values(BOWS).find(([code]) => code === name)
  return { code: known?.[0] ?? name.slice(0, 4), label: known?.[1] ?? id }
}

/**
 * Any other letter, or none, ends as -1 in the class row.
 */
const SEXES: Record<string, number> = { W: 1, F: 1, M: 0, H: 0 }

/**
 * Takes the first run of digits: '70M' gives 70. An absent id or one without digits gives 0, which
 * later steps treat as a distance not known.
 */
const metresIn = (distanceId = '') => Number(/\d+/.exec(distanceId)?.[0] ?? 0)

/** The faces that a rule names, one for each distance, or those to choose from. */
const facesOf = ({ multipleDistances, distanceTargets, targetFaceIds }: EligibilityRule) =>
  (multipleDistances ? rowsOf(distanceTargets).map((target) => target.targetFaceId) : rowsOf(targetFaceIds)).filter(
    (id) => id !== undefined,
  )

/**
 * An id that the library lacks still gives a usable face: the id as name, type 1 and 40 cm.
 */
const faceFor = (id: string) => {
  const known = FACE_LIBRARY.find((face) => face.id === id)
  return { name: known?.name ?? id, type: known?.inRows ?? 1, diameter: known?.diameterCm ?? 40 }
}

/** The metres of each distance that a rule shoots, by the distance's number. */
function distancesOf({ multipleDistances, distanceTargets, distanceIds }: EligibilityRule): Map<number, number> {
  // A rule with one distance gives exactly one entry, number 1, from the first id; with an empty
  // list its metres are 0. With several, numbers above the last distance are lowered to it, and of
  // two targets with the same number the later one stays.
  if (!multipleDistances) return new Map([[1, metresIn(rowsOf(distanceIds)[0])]])
  return new Map(
    rowsOf(distanceTargets).map((target) => [
      Math.min(DISTANCES.length, positive(target.slot) ?? 1),
      metresIn(target.distanceId),
    ]),
  )
}

const SATURDAY = 6

function sessionRow({ ToWhenFrom, ToWhere }: TournamentRow) {
  // A date without a time would be read as UTC, and getDay could then give the day before in zones
  // behind it. With a time and no zone it is read as local, and noon keeps clear of clock changes.
  const isAfternoon = new Date(`${ToWhenFrom}T12:00`).getDay() === SATURDAY
  const [start, end] = isAfternoon ? ['14:00:00', '17:00:00'] : ['09:00:00', '12:00:00']
  return {
    SesOrder: 1,
    SesType: 'Q',
    SesName: 'Qualification 1',
    SesTar4Session: 20,
    SesAth4Target: 4,
    SesFirstTarget: 1,
    SesLocation: ToWhere,
    SesDtStart: `${ToWhenFrom} ${start}`,
    SesDtEnd: `${ToWhenFrom} ${end}`,
  }
}

/** A pattern holds division and class together, as in "CLU18F": this one finds the class with any division. */
const patternFor = (classId: string) => `%${classId}`

/**
 * Needs at least one face, since the name comes from the first; the caller leaves out classes
 * without any. Distances beyond the end of the list get 0 as type and diameter.
 */
function faceRow(classId: string, faces: readonly string[], index: number, tournament: TournamentRow) {
  const shown = faces.slice(0, DISTANCES.length).map(faceFor)
  return {
    TfId: index + 1,
    TfWaTarget: index + 1,
    TfName: shown[0]!.name,
    TfClasses: patternFor(classId),
    TfDefault: '1',
    TfGolds: tournament.ToGolds,
    TfXNine: tournament.ToXNine,
    TfGoldsChars: tournament.ToGoldsChars,
    TfXNineChars: tournament.ToXNineChars,
    ...Object.fromEntries(
      [...DISTANCES].flatMap((distance, place) => [
        [`TfT${distance}`, shown[place]?.type ?? 0],
        [`TfW${distance}`, shown[place]?.diameter ?? 0],
        [`TfGoldsChars${distance}`, ''],
        [`TfXNineChars${distance}`, ''],
      ]),
    ),
  }
}

/**
 * The distances 1 at 70 and 2 at 50 give Td1 '70m-1', TdDist1 70, Td2 '50m-2' and TdDist2 50. A
 * distance of 0 metres gets an empty label.
 */
const distanceRow = (classId: string, distances: ReadonlyMap<number, number>, { ToType }: TournamentRow) => ({
  TdClasses: patternFor(classId),
  TdType: ToType,
  ...Object.fromEntries(
    [...distances].flatMap(([number, metres]) => [
      [`Td${number}`, metres ? `${metres}m-${number}` : ''],
      [`TdDist${number}`, metres],
    ]),
  ),
})

/** An event for each bow of each rule, with the classes that enter it. */
function eventRows(rules: readonly EligibilityRule[], tournament: TournamentRow) {
  // The position in this list numbers the events and later finds each event again for its links,
  // so both steps must run over the same unfiltered list.
  const pairs = rules.flatMap((rule) => rowsOf(rule.divisionIds).map((id) => ({ rule, bow: bowOf(id) })))
  // The running number keeps codes distinct when two rules name the same bow: a compound in third
  // place becomes Q003CO.
  const events = pairs.map(({ rule, bow }, index) => {
    // An event holds one distance and one face size, so the first distance with known metres and
    // the first face stand for the whole rule.
    const metres = [...distancesOf(rule).values()].find((distance) => distance > 0) ?? 0
    const [face] = facesOf(rule)
    return {
      EvCode: `Q${String(index + 1).padStart(3, '0')}${bow.code}`,
      EvTeamEvent: 0,
      EvEventName: bow.label,
      EvQualPrintHead: bow.label,
      EvFinalPrintHead: bow.label,
      EvProgr: index + 1,
      EvSession: 1,
      EvPrint: 1,
      EvNumQualified: rowsOf(rule.classIds).length,
      EvGolds: tournament.ToGolds,
      EvXNine: tournament.ToXNine,
      EvGoldsChars: tournament.ToGoldsChars,
      EvXNineChars: tournament.ToXNineChars,
      EvCheckGolds: 1,
      EvCheckXNines: 1,
      EvTargetSize: face ? faceFor(face).diameter : 40,
      EvDistance: String(metres),
    }
  })
  // One link per class and event: a rule with two divisions and three classes gives two events and
  // six links.
  const links = pairs.flatMap(({ rule, bow }, index) =>
    rowsOf(rule.classIds).map((EcClass) => ({
      EcCode: events[index]!.EvCode,
      EcTeamEvent: 0,
      EcClass,
      EcDivision: bow.code,
      EcSubClass: '',
      EcNumber: 1,
    })),
  )
  return { Events: events, EventClass: links }
}

/** The rows that a pack makes for a competition, by table. */
export function tablesOfPack(rulePack: RulePack, tournament: TournamentRow): RuleTemplate['tables'] {
  const { classes, equipment, eligibilityRules, formats } = rulePack
  const rules = rowsOf(eligibilityRules)
  // Faces and distances are made for the classes that rules name, in the order they first appear,
  // whether or not the pack lists them under classes.
  const named = [...new Set(rules.flatMap((rule) => rowsOf(rule.classIds)))]
  // Ids are compared exactly, so a rule finds a class only by the same text that becomes its ClId.
  const rulesOf = (classId: string) => rules.filter((rule) => rowsOf(rule.classIds).includes(classId))
  const bowsOf = (some: readonly EligibilityRule[]) => some.flatMap((rule) => rowsOf(rule.divisionIds))
  const faces = named.map((id) => [id, [...new Set(rulesOf(id).flatMap(facesOf))]] as const)
  // Only the first series counts. Without one, 12 ends of 6 arrows apply; one that gives no ends
  // takes the competition's number.
  const [series = { ends: 12, arrowsPerEnd: 6 }] = rowsOf(formats?.series)
  const numbers = [...new Set(rules.flatMap((rule) => [...distancesOf(rule).keys()]))].sort()

  const tables = {
    Classes: rowsOf(classes).flatMap(({ code, id, name, order, ageMin, ageMax, validClass, gender, isPara }) => {
      // An empty code also falls back on the id.
      const ClId = String(code || id || '')
      if (!ClId) return []
      return {
        ClId,
        ClDescription: name || ClId,
        ClViewOrder: notNegative(order) ?? 0,
        ClAgeFrom: notNegative(ageMin) ?? 0,
        ClAgeTo: notNegative(ageMax) ?? 0,
        ClValidClass: validClass ?? '',
        ClSex: SEXES[String(gender).trim().toUpperCase()] ?? -1,
        ClDivisionsAllowed: [...new Set(bowsOf(rulesOf(ClId)).map((bow) => bowOf(bow).code))].join(),
        ClIsPara: Number(isSet(isPara)),
      }
    }),
    Divisions: rowsOf(equipment?.divisions)
      .filter(({ id }) => bowsOf(rules).includes(id))
      .map(({ id, order }) => {
        // The same conversion makes the bow codes in the events' links and in ClDivisionsAllowed,
        // so that they match DivId.
        const { code, label } = bowOf(id)
        return {
          DivId: code,
          DivDescription: label,
          DivViewOrder: notNegative(order) ?? 0,
          DivRecDivision: code,
          DivWaDivision: code,
        }
      }),
    TargetFaces: faces.filter(([, ids]) => ids.length).map(([id, ids], index) => faceRow(id, ids, index, tournament)),
    TournamentDistances: named.map((id) => distanceRow(id, distancesOf(rulesOf(id)[0]!), tournament)),
    DistanceInformation: numbers.map((DiDistance) => ({
      DiSession: 1,
      DiDistance,
      DiType: 'Q',
      DiEnds: positive(series.ends, tournament.ToNumEnds) ?? 6,
      DiArrows: positive(series.arrowsPerEnd) ?? 6,
    })),
    ...eventRows(rules, tournament),
    Sessions: [sessionRow(tournament)],
    SubClass: [],
  }
  return tables
}
