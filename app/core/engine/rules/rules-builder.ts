/*
 * Turns the stored rows of one competition into a plain rule pack: identity, scoring format,
 * catalogs, rule blocks, counts and warnings. How the competition is shot is worked out first,
 * because the series, the enabled distances and the rule blocks depend on it; the sorted classes
 * then give the blocks their class order. Everything is computed from the bundle passed in,
 * without a query or a write. Where rows are missing or hold zero, defaults or guesses from names,
 * distances and target sizes fill the gap.
 */
import { compareCodes, groupBy } from '../../collections'
import type { EventClassRow, EventsRow, TargetFacesRow, TournamentDistancesRow } from '../../db/schema'
import { DISTANCES } from '../../db/schema/columns'
import type { TournamentBundle } from '../tournaments/tournament.store'
import { FACE_LIBRARY, faceIn } from './face-library'

// A competition's rules as a pack for programs that build such packs, with what its rows leave open worked out.

const METRES = [5, 10, 15, 18, 20, 25, 30, 40, 50, 60, 70, 90]
/**
 * The distances catalog and the rule blocks both build their ids here, so 18 becomes 18M in each
 * and the references match.
 */
const distanceId = (metres: number) => `${metres}M`

/**
 * Null and undefined end as an empty string, so a default can follow with ||, as for the locale.
 */
const textOf = (value: unknown) => String(value ?? '').trim()
/**
 * Empty parts are dropped: "A, B," gives A and B, and an empty list gives no codes.
 */
const codesIn = (list: string) =>
  list
    .split(',')
    .map((code) => code.trim())
    .filter(Boolean)

/**
 * Each run of other characters becomes one hyphen, and hyphens at the ends go: "Été 2024" becomes
 * "t-2024". A text with nothing left yields rule-pack.
 */
const safeName = (text: string) =>
  text
    .toLowerCase()
    .trim()
    .replace(/[^a-z0-9_-]+/g, '-')
    .replace(/^-+|-+$/g, '') || 'rule-pack'

type Tournament = Partial<NonNullable<TournamentBundle['tournament']>>

/**
 * Without a ToCode, competition 7 gets the code tournament_7_export; safeName leaves underscores
 * alone.
 */
const packOf = (tournamentId: number, tournament: Tournament) => ({
  code: safeName(tournament.ToCode || `tournament_${tournamentId}_export`),
  name: tournament.ToName?.trim() ?? `Tournament ${tournamentId} Rules`,
  tournamentId,
  tournamentTypeId: tournament.ToType ?? null,
  tournamentTypeCode: textOf(tournament.ToTypeName),
  ruleName: textOf(tournament.ToTypeSubRule),
  locale: textOf(tournament.ToLocRule).slice(0, 16) || 'fr',
})

/**
 * The numeric defaults replace only null and undefined, so a stored 0 stays 0.
 */
const formatOf = (tournament: Tournament) => ({
  category: tournament.ToCategory ?? 0,
  numDistances: tournament.ToNumDist ?? 1,
  numEnds: tournament.ToNumEnds ?? 1,
  maxDistScore: tournament.ToMaxDistScore ?? 1,
  maxFinIndScore: tournament.ToMaxFinIndScore ?? 0,
  maxFinTeamScore: tournament.ToMaxFinTeamScore ?? 0,
  elimination: Boolean(tournament.ToElimination),
  teams: Boolean(tournament.ToElabTeam),
  mixed: Boolean(tournament.ToDouble),
  tieBreak1Label: textOf(tournament.ToGolds),
  tieBreak1Chars: textOf(tournament.ToGoldsChars),
  tieBreak2Label: textOf(tournament.ToXNine),
  tieBreak2Chars: textOf(tournament.ToXNineChars),
  tieBreak3Label: textOf(tournament.ToTieBreaker3),
  tieBreak3Chars: textOf(tournament.ToTieBreaker3Chars),
})

/**
 * Equal view orders are settled by id, so the result does not hang on the order in which rows were
 * read.
 */
const byOrder = (a: { order: number; id: string }, b: { order: number; id: string }) =>
  a.order - b.order || compareCodes(a.id, b.id)

const GENDERS: Record<number, string> = { 0: 'M', 1: 'W' }

/**
 * A class is left out of its own upclassCodes: class A with "A,B" as ClValidClass gives only B,
 * while validClass keeps the stored text.
 */
const classesOf = (classes: TournamentBundle['classes']) =>
  classes
    .map((row) => ({
      id: row.ClId,
      name: row.ClDescription,
      gender: GENDERS[row.ClSex] ?? 'X',
      ageMin: row.ClAgeFrom,
      ageMax: row.ClAgeTo,
      order: row.ClViewOrder,
      isPara: row.ClIsPara,
      validClass: row.ClValidClass,
      divisionCodes: codesIn(row.ClDivisionsAllowed),
      upclassCodes: codesIn(row.ClValidClass).filter((code) => code !== row.ClId),
      native: {
        classCode: row.ClId,
        rawId: row.ClId,
        divisionsAllowed: row.ClDivisionsAllowed,
        recClass: row.ClRecClass,
        waClass: row.ClWaClass,
      },
    }))
    .sort(byOrder)

/**
 * Ids are upper-cased here and again in the rule blocks, so that the two match; the native part
 * keeps the code as stored.
 */
const divisionsOf = (divisions: TournamentBundle['divisions']) =>
  divisions
    .map((row) => ({
      id: row.DivId.toUpperCase(),
      order: row.DivViewOrder,
      enabled: true,
      native: {
        divisionCode: row.DivId,
        divisionDescription: row.DivDescription,
        recDivision: row.DivRecDivision,
        waDivision: row.DivWaDivision,
        isPara: row.DivIsPara,
        rawId: row.DivId,
      },
    }))
    .sort(byOrder)

/**
 * Gives one number for each distance up to count, with 0 for an empty one or a missing row, so an
 * index always stands for the same slot.
 */
const metresOf = (row: TournamentDistancesRow | undefined, count: number = DISTANCES.length) =>
  [...DISTANCES].slice(0, count).map((distance) => row?.[`TdDist${distance}` as 'TdDist1'] ?? 0)

/**
 * Unrecognised faces stay as undefined instead of being filtered out, because shotOf looks faces
 * up by the index of the distance.
 */
const facesOf = (row: TargetFacesRow | undefined) =>
  [...DISTANCES].map((distance) =>
    row ? faceIn(row[`TfT${distance}` as 'TfT1'], row[`TfW${distance}` as 'TfW1']) : undefined,
  )

const faceEntries = (faces: readonly TargetFacesRow[]) =>
  FACE_LIBRARY.map(({ id, type, diameterCm, targetType, externalCode }, index) => {
    // A face counts as used if a row has it at any distance. With several such rows, the last one
    // lends its TfId and name.
    const row = faces.findLast((face) => facesOf(face).some((known) => known?.id === id))
    const native = { targetType, diameter: diameterCm, externalId: targetType, externalCode }
    return {
      id,
      type,
      diameterCm,
      order: index + 1,
      enabled: row !== undefined,
      native: { ...native, tfId: row?.TfId ?? null, name: row?.TfName ?? '' },
    }
  })

/** Whether the competition is shot in a hall: at 18 metres and less, or by its name where no distance tells. */
function isIndoor(first: number | undefined, { ToTypeName, ToName }: Tournament): boolean {
  // 18 gives true and 20 gives false. ToName is looked at only where ToTypeName is empty.
  return first === undefined ? /indoor|salle/i.test(ToTypeName || ToName || '') : first <= 18
}

function seriesOf({ distance_info: [first], tournament }: TournamentBundle, indoor: boolean) {
  // With || a stored 0 falls through to the next source too. Without any source, a hall gets 20
  // ends of 3 arrows, 60 in total, and the open air 12 ends of 6, which makes 72.
  const ends = first?.DiEnds || tournament?.ToNumEnds || (indoor ? 20 : 12)
  const arrowsPerEnd = first?.DiArrows || (indoor ? 3 : 6)
  return {
    id: indoor ? 'INDOOR_2X30' : 'OUTDOOR_STANDARD',
    ends,
    arrowsPerEnd,
    totalArrows: ends * arrowsPerEnd,
    order: 10,
    enabled: true,
    native: {
      tourRules: first?.DiTourRules || tournament?.ToLocRule || null,
      numEnds: ends,
      arrows: arrowsPerEnd,
    },
  }
}

/** The faces on which archers with this bow shoot such a target. */
function guessFaces(size: number, division: string, indoor: boolean): string[] {
  // A link whose event is not found arrives with size 0 and so gets no face.
  if (size <= 0) return []
  if (size === 80) return [division === 'CO' ? 'FACE_80_COMPOUND' : 'FACE_80']
  if (size === 40) {
    if (division === 'CO') return ['TRISPOT_COMPOUND_40']
    return division === 'CL' && indoor ? ['FACE_40', 'TRISPOT_CLASSIC_40'] : ['FACE_40']
  }
  if (size === 60 && indoor && division === 'CO') return ['TRISPOT_COMPOUND_60']
  if (size === 60 && indoor && division === 'CL') return ['TRISPOT_CLASSIC_60']
  // Sizes without a special case end here: 122 gives FACE_122, and 60 outdoors gives FACE_60 for
  // CO as well.
  return [`FACE_${size}`]
}

/** The metres that are shot; where no distance tells, those of the finals. */
function usedMetres({ tournament_distances, events }: TournamentBundle): Set<number> {
  const used = tournament_distances.flatMap((row) => metresOf(row)).filter((metres) => metres > 0)
  // A text such as "70m" parses to 70. One without a leading number becomes NaN, which matches no
  // entry of METRES.
  return new Set(used.length ? used : events.map(({ EvDistance }) => Number.parseInt(EvDistance, 10)))
}

interface Shot {
  used: ReadonlySet<number>
  multipleDistances: boolean
  /** What everybody shoots at each distance, where there are several. */
  distanceTargets: { slot: number; distanceId: string | null; targetFaceId: string | null }[]
  /**
   * The shortest used distance that METRES lists; undefined where none of them is used.
   */
  first?: number
  indoor: boolean
}

/** How the whole competition is shot. */
function shotOf(bundle: TournamentBundle): Shot {
  const { tournament, tournament_distances, target_faces } = bundle
  const used = usedMetres(bundle)
  // Keeps the number of distances between 1 and what the columns can hold, so a ToNumDist of 0
  // still reads one.
  const count = Math.min(DISTANCES.length, Math.max(1, tournament?.ToNumDist ?? 1))
  // METRES ascends, so the first hit is the shortest: 70, 50 and 30 give 30. Reordering that list
  // would change the indoor decision as well.
  const first = METRES.find((distance) => used.has(distance))
  // Only differing metres count: 70 and 70 is a single distance, 70 and 50 are several. Zeros are
  // unused slots and are ignored.
  const multipleDistances = tournament_distances.some(
    (row) => new Set(metresOf(row, count).filter((distance) => distance > 0)).size > 1,
  )
  const faces = facesOf(target_faces[0])
  // Read from the first distance row and the first face row alone; a slot without metres or
  // without a known face gets null.
  const distanceTargets = metresOf(tournament_distances[0], count).map((distance, index) => ({
    slot: index + 1,
    distanceId: distance ? distanceId(distance) : null,
    targetFaceId: faces[index]?.id ?? null,
  }))
  return {
    used,
    multipleDistances,
    distanceTargets: multipleDistances ? distanceTargets : [],
    first,
    indoor: isIndoor(first, tournament ?? {}),
  }
}

/** The categories of the individual events, those together that shoot the same. */
function ruleBlocksOf({ event_class, events, tournament }: TournamentBundle, shot: Shot, classes: readonly string[]) {
  const { multipleDistances, distanceTargets, first, indoor } = shot
  // Runs once per link to build the grouping key and once more for each group to fill its block,
  // so it must give the same result both times.
  const blockOf = (link: EventClassRow) => {
    const event: EventsRow | undefined = events.find(({ EvCode }) => EvCode === link.EcCode)
    const division = link.EcDivision.toUpperCase()
    // A missing, unreadable or zero distance falls back to the shortest one of the competition.
    const metres = Number.parseInt(event?.EvDistance ?? '', 10) || first
    return {
      divisionIds: [division],
      multipleDistances,
      distanceIds: multipleDistances || !metres ? [] : [distanceId(metres)],
      targetFaceIds: multipleDistances ? [] : guessFaces(event?.EvTargetSize ?? 0, division, indoor),
      distanceTargets,
      tourRules: link.EcTourRules || event?.EvTourRules || tournament?.ToLocRule || null,
    }
  }
  const links = event_class.filter((link) => link.EcTeamEvent === 0 && link.EcClass && link.EcDivision && link.EcCode)
  // The blocks have their keys in a fixed order, so equal text means equal content. JSON drops the
  // undefined tourRules, so links that differ only there share a block, which carries the value of
  // its first link.
  const alike = groupBy(links, (link) => JSON.stringify({ ...blockOf(link), tourRules: undefined }))
  // Codes missing from the catalog get a place behind all others. The earlier alphabetical sort
  // keeps them in order among themselves, since sorting is stable.
  const place = (code: string) => (classes.includes(code) ? classes.indexOf(code) : classes.length)
  return [...alike.values()].map((members, index) => {
    const { tourRules, ...block } = blockOf(members[0]!)
    const classIds = [...new Set(members.map(({ EcClass }) => EcClass))].sort()
    return {
      id: `RULE_${String(index + 1).padStart(3, '0')}`,
      order: 10 * (index + 1),
      classIds: classIds.sort((a, b) => place(a) - place(b)),
      ...block,
      native: { eventCodes: [...new Set(members.map(({ EcCode }) => EcCode))], tourRules },
    }
  })
}

/**
 * The keys must equal those of coverage, since a warning is given when the count under its name is
 * 0 or absent.
 */
const WARNINGS = {
  classes: { code: 'NO_CLASSES', message: 'No classes found for this tournament.' },
  divisions: { code: 'NO_DIVISIONS', message: 'No divisions found for this tournament.' },
  ruleBlocks: {
    code: 'NO_RULE_BLOCKS',
    message: 'No eligibility rules could be reconstructed from the tournament.',
  },
}

export function buildRulesBuilderBundle(tournamentId: number, bundle: TournamentBundle) {
  const tournament = bundle.tournament ?? {}
  const shot = shotOf(bundle)
  const classes = classesOf(bundle.classes)
  const catalogs = {
    classes,
    divisions: divisionsOf(bundle.divisions),
    distances: METRES.map((metres, index) => ({
      id: distanceId(metres),
      meters: metres,
      order: index + 1,
      enabled: shot.used.has(metres),
      native: { distance: metres },
    })),
    targetFaces: faceEntries(bundle.target_faces),
    series: [seriesOf(bundle, shot.indoor)],
  }
  const ruleBlocks = ruleBlocksOf(
    bundle,
    shot,
    classes.map(({ id }) => id),
  )
  // Maps each list to its length. Distances count the whole of METRES, used or not, so their
  // number says nothing about the competition.
  const coverage = Object.fromEntries(
    Object.entries({ ...catalogs, ruleBlocks }).map(([name, list]) => [name, list.length]),
  )
  return {
    pack: packOf(tournamentId, tournament),
    format: formatOf(tournament),
    catalogs,
    ruleBlocks,
    coverage,
    warnings: Object.entries(WARNINGS).flatMap(([name, warning]) => (coverage[name] ? [] : [warning])),
  }
}
