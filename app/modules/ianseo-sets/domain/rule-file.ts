/*
 * Writes the PHP script that creates the rules of one entry of a set. `sectionsOf` turns the rows
 * into calls under headings, in the order in which the script runs them, and `renderRulePhp` puts
 * the header before them. Row values go through the helpers of `./php`, which quote texts and
 * write numbers plainly. Most arguments are told apart by position alone, so the order of the
 * column lists and of the distances has to match the PHP functions.
 */
import { DISTANCES } from '../../../core/db/schema/columns'
import { filledColumns, numberOf, phpColumn, phpComment, phpList, phpNumber, phpOptions, phpText, textOf } from './php'
import { EXTRA_TABLES, type RuleEntry, type SetManifest } from './set-manifest'

/** What `CreateEventNew` sets itself, where an event came from, and how far its shoot-offs are. */
const EVENT_SKIP_COLUMNS = [
  'EvTournament',
  'EvCode',
  'EvEventName',
  'EvProgr',
  'EvTourRules',
  'EvOdfCode',
  'EvOdfGender',
  'EvShootOff',
  'EvE1ShootOff',
  'EvE2ShootOff',
  'EvFinalPrintHead',
  'EvQualPrintHead',
  'EvTimestamp',
]

/**
 * Needs at least one further argument, since without any a comma would be left before the bracket.
 * That is why `CreateFinals` is written out by hand below.
 */
const call = (name: string, ...args: string[]) => `${name}($TourId, ${args.join(', ')});`

/** One call for each row, with the values of these columns. */
const callsFor = (name: string, table: string, rows: readonly Numbered[], columns: string) =>
  rows.map((row) => call(name, ...columns.split(' ').map((column) => phpColumn(table, column, row[column]))))

/** A row with columns for each distance. */
type Numbered = Record<string, unknown>

/**
 * Has to run from 1 upwards without gaps, because `distancesTo` takes the last filled distance as
 * the count to cut it by.
 */
const EIGHT = [...DISTANCES].map(Number)

/** The numbers from 1 to the last distance that holds something, and at least to `least`. */
const distancesTo = (least: number, isFilled: (distance: number) => boolean) =>
  EIGHT.slice(0, Math.max(least, ...EIGHT.filter(isFilled)))

/** Courses fill more distances than the competition counts, so its number is a floor. */
function renderDistance(row: Numbered, numDist: number): string {
  // With a count of 2 and a filled `Td3`, three distances are written. A gap before the last one
  // is written too, since the position tells which distance is meant. A count of 0 is taken as 1,
  // and one above 8 as 8.
  const distances = distancesTo(
    Math.min(Math.max(numDist, 1), 8),
    (distance) => textOf(row[`Td${distance}`]) !== '' || numberOf(row[`TdDist${distance}`]) !== 0,
  )
  return phpList(
    distances.map((distance) => phpList([phpText(row[`Td${distance}`]), phpNumber(row[`TdDist${distance}`])])),
  )
}

function renderTargetFace(face: Numbered): string[] {
  // Face and width of each distance follow each other as separate arguments. If only distance 2 is
  // filled, four numbers result, the first two being 0, so that the second pair still belongs to
  // distance 2.
  const rings = distancesTo(
    1,
    (distance) => numberOf(face[`TfT${distance}`]) !== 0 || numberOf(face[`TfW${distance}`]) !== 0,
  ).flatMap((distance) => [phpNumber(face[`TfT${distance}`]), phpNumber(face[`TfW${distance}`])])
  const [id, name, isDefault] = [phpNumber(face.TfId), phpText(face.TfName), phpText(face.TfDefault)]
  // A pattern takes the place of the classes in the same argument, marked by the prefix `REG-`;
  // classes are used only where the pattern is blank.
  const pattern = textOf(face.TfRegExp).trim()
  const created = call(
    'CreateTargetFace',
    id,
    name,
    phpText(pattern ? `REG-${pattern}` : face.TfClasses),
    isDefault,
    ...rings,
  )

  const whole = ['TfGolds', 'TfXNine', 'TfGoldsChars', 'TfXNineChars']
  const golds = EIGHT.map((distance) => `TfGoldsChars${distance}`)
  const xNines = EIGHT.map((distance) => `TfXNineChars${distance}`)
  // The second call is left out when none of its columns holds a text. Otherwise all of them are
  // passed, empty ones included, so that each place in the two lists keeps its distance.
  if ([...whole, ...golds, ...xNines].every((column) => textOf(face[column]) === '')) return [created]
  const texts = (columns: readonly string[]) => columns.map((column) => phpText(face[column]))
  return [created, call('TargetFaceGoldsXnines', id, ...texts(whole), phpList(texts(golds)), phpList(texts(xNines)))]
}

/**
 * A missing or empty type counts as qualification.
 */
const isQualification = (type: unknown) => (textOf(type) || 'Q') === 'Q'

function renderSessions({ sessions, distanceInformation }: RuleEntry): string[] {
  // A session without an order is the first one, and `DiSession` falls back to 1 in the same way
  // below, so the two still find each other.
  const orderOf = ({ SesOrder }: Numbered) => numberOf(SesOrder, 1)
  const qualifications: Numbered[] = sessions
    .filter((row) => isQualification(row.SesType))
    .toSorted((a, b) => orderOf(a) - orderOf(b))
  // Without any qualification session an empty row is used. It becomes session 1 with 0 targets, 4
  // athletes per target and no name, and still collects the ends and arrows stored for session 1.
  return (qualifications.length ? qualifications : [{}]).map((session) => {
    // The entries carry no distance number, so sorting by `DiDistance` is what puts them in their
    // right place.
    const distances = distanceInformation
      .filter((row) => isQualification(row.DiType) && numberOf(row.DiSession, 1) === orderOf(session))
      .toSorted((a, b) => numberOf(a.DiDistance) - numberOf(b.DiDistance))
      .map((row) => `array('DiEnds' => ${phpNumber(row.DiEnds)}, 'DiArrows' => ${phpNumber(row.DiArrows)})`)
    return call(
      'CreateDistanceInformation',
      phpList(distances),
      phpNumber(session.SesTar4Session),
      phpNumber(session.SesAth4Target, 4),
      phpNumber(orderOf(session)),
      phpText(session.SesName),
    )
  })
}

/** Which columns of these tables make a row: all but some, or only some. */
const EXTRA_COLUMNS: Record<
  (typeof EXTRA_TABLES)[number],
  { tournament: string; skipped?: string[]; only?: string[] }
> = {
  Eliminations: { tournament: 'ElTournament', only: ['ElElimPhase', 'ElEventCode', 'ElQualRank', 'ElId'] },
  RoundRobinLevel: { tournament: 'RrLevTournament', skipped: ['RrLevDateTime', 'RrLevSoSolved'] },
  RoundRobinGroup: { tournament: 'RrGrTournament', skipped: ['RrGrDateTime', 'RrGrSoSolved', 'RrGrFinalRank'] },
  RoundRobinGrids: { tournament: 'RrGridTournament' },
}

/**
 * For these tables the script builds its SQL itself, one INSERT for each row.
 */
const renderExtraInserts = ({ extras }: RuleEntry): string[] =>
  EXTRA_TABLES.flatMap((table) => {
    const { tournament, skipped = [], only } = EXTRA_COLUMNS[table]
    return (extras[table] ?? []).map((row) => {
      // The competition's own number is skipped here because the statement sets that column from
      // `$TourId`, the competition that the script runs for.
      const columns = filledColumns(table, row, [tournament, ...skipped])
      // Without an `only` list each remaining column is written. Every one adds a piece that
      // starts with a comma, which fits because the tournament column always comes first.
      const values = columns
        .filter(({ column }) => only?.includes(column) ?? true)
        .map(({ column, value }) => ` . ', ${column}=' . StrSafe_DB(${value})`)
      return `safe_w_sql('INSERT INTO ${table} SET ${tournament}=' . intval($TourId)${values.join('')});`
    })
  })

/**
 * Individual events, with 0 in `EvTeamEvent`, come before team events; `EvProgr` decides only
 * between events of the same kind.
 */
const byTeamAndOrder = (a: Numbered, b: Numbered) =>
  numberOf(a.EvTeamEvent) - numberOf(b.EvTeamEvent) || numberOf(a.EvProgr) - numberOf(b.EvProgr)

/** The calls of a script under their headings; the optional ones only where they have some. */
const sectionsOf = (rule: RuleEntry): { heading: string; calls: string[]; isOptional?: true }[] => [
  {
    heading: 'Divisions',
    calls: callsFor(
      'CreateDivision',
      'Divisions',
      rule.divisions,
      'DivViewOrder DivId DivDescription DivAthlete DivRecDivision DivWaDivision DivIsPara',
    ),
  },
  {
    heading: 'Classes',
    calls: callsFor(
      'CreateClass',
      'Classes',
      rule.classes,
      'ClViewOrder ClAgeFrom ClAgeTo ClSex ClId ClValidClass ClDescription ClAthlete ClDivisionsAllowed ClRecClass ClWaClass ClIsPara',
    ),
  },
  {
    heading: 'Sub-classes',
    calls: callsFor('CreateSubClass', 'SubClass', rule.subClasses, 'ScViewOrder ScId ScDescription'),
    isOptional: true,
  },
  {
    heading: 'Distances per category',
    calls: rule.distances.map((row) =>
      call(
        'CreateDistanceNew',
        phpNumber(row.TdType),
        phpText(row.TdClasses),
        renderDistance(row, numberOf(rule.tournament.ToNumDist)),
      ),
    ),
  },
  {
    heading: 'Events (every option written out, nothing left to defaults)',
    calls: rule.events
      .toSorted(byTeamAndOrder)
      .map((row) =>
        call(
          'CreateEventNew',
          phpText(row.EvCode),
          phpText(row.EvEventName),
          phpNumber(row.EvProgr),
          phpOptions(filledColumns('Events', row, EVENT_SKIP_COLUMNS)),
        ),
      ),
  },
  {
    heading: 'Who shoots which event',
    calls: callsFor(
      'InsertClassEvent',
      'EventClass',
      rule.eventClasses,
      'EcTeamEvent EcNumber EcCode EcDivision EcClass EcSubClass EcExtraAddons',
    ),
  },
  { heading: 'Target faces', calls: rule.targetFaces.flatMap(renderTargetFace) },
  { heading: 'Qualification sessions and their ends/arrows per distance', calls: renderSessions(rule) },
  {
    heading: 'Tables the shared lib.php has no function for (written as-is)',
    calls: renderExtraInserts(rule),
    isOptional: true,
  },
  { heading: 'Brackets for every event with finals', calls: ['CreateFinals($TourId);'] },
  {
    heading: 'Tournament details',
    calls: [call('UpdateTourDetails', phpOptions(filledColumns('Tournament', rule.tournament)))],
  },
]

/** The script that creates the rules of one sub-rule, by the shared library of Ianseo's sets alone. */
export function renderRulePhp(
  { code }: SetManifest,
  rule: RuleEntry,
  toType: number,
  subRule: number,
  generatedAt: string,
): string {
  const { label, source } = rule
  // Without a start date the header says nothing about the season.
  const season = source.startDate
    ? ` (starting ${phpComment(source.startDate)}; class ages are those of that season)`
    : ''
  // A required section without calls keeps its heading, so the script shows that there was nothing
  // to write.
  const sections = sectionsOf(rule)
    .filter(({ calls, isOptional }) => calls.length || !isOptional)
    .map(({ heading, calls }) => [`// ${heading}`, ...calls].join('\n'))
  // The label, date and source code stand in line comments, where a line break would turn the rest
  // of the text into PHP code; `phpComment` makes it a space. The shared library is loaded from
  // the folder above the script's own.
  return `<?php
// ${phpComment(label)} — sub-rule ${subRule} of type ${toType}, rule set ${code}.
// Generated by Marwen on ${phpComment(generatedAt)} from competition ${phpComment(source.code)}${season}.
// Only uses the shared Modules/Sets/lib.php.
require_once(dirname(dirname(__FILE__)).'/lib.php');

${sections.join('\n\n')}
`
}
