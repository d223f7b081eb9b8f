/*
 * Lists the pairs of division and class found among a competition's entries, with their head
 * count, label, colour and access rights. The database groups the entries; names, view orders and
 * saved colours are then looked up by folded codes. Pairs without a saved row get defaults, and
 * their colour depends on their place in the sorted list.
 */
import { compareCodes } from '../../collections'
import type { Database } from '../../db/database'
import { folded } from '../../db/folded'
import type { AccColorsRow, ClassesRow, DivisionsRow } from '../../db/schema'
import { hex, PALETTE } from './colors'

/** The zones that a competition begins with. */
export const DEFAULT_AREAS: readonly string[] = [
  ...['Terrain', 'Échauffement', 'Espace archers', 'Officiels', 'Presse', 'Invités', 'Restauration', 'Parking'],
]

/** A division and a class that somebody in the competition has, and what their badges open. */
export interface BadgeCategory {
  /** Both codes. */
  code: string
  division: string
  klass: string
  count: number
  label: string
  isAthlete: boolean
  color: string
  /** Whether colour and zones were ever chosen. */
  saved: boolean
  /**
   * One for each of `DEFAULT_AREAS`, in that order; the index is the zone's number.
   */
  areas: boolean[]
  /** All zones, whatever `areas` says. */
  star: boolean
  transport: number
  accommodation: number
  meal: number
}

/**
 * Zones 0 to 2 are open to athletes until something is saved; others begin with none.
 */
const FIRST_ZONES = 3

/**
 * The cast names one column for all, so that a row can be indexed by a computed name.
 */
export const areaColumn = (zone: number) => `AcArea${zone}` as 'AcArea0'
const areasIn = (row: AccColorsRow) => DEFAULT_AREAS.map((_, zone) => row[areaColumn(zone)] === 1)

interface Found {
  EnDivision: string
  EnClass: string
  people: number
  athletes: number
}

export async function readCategories(db: Database, tournamentId: number): Promise<BadgeCategory[]> {
  // Binds the competition's id alone, so a query given to it needs exactly one placeholder.
  const read = <Row>(sql: string) => db.query<Row>(sql, [tournamentId])
  const [found, divisions, classes, colors] = await Promise.all([
    read<Found>(
      `SELECT EnDivision, EnClass, COUNT(*) AS people, SUM(CASE WHEN EnAthlete = 1 THEN 1 ELSE 0 END) AS athletes
       FROM Entries WHERE EnTournament = ? GROUP BY EnDivision, EnClass`,
    ),
    read<Pick<DivisionsRow, 'DivId' | 'DivDescription' | 'DivViewOrder'>>(
      'SELECT DivId, DivDescription, DivViewOrder FROM Divisions WHERE DivTournament = ?',
    ),
    read<Pick<ClassesRow, 'ClId' | 'ClDescription' | 'ClViewOrder'>>(
      'SELECT ClId, ClDescription, ClViewOrder FROM Classes WHERE ClTournament = ?',
    ),
    read<AccColorsRow>('SELECT * FROM AccColors WHERE AcTournament = ?'),
  ])
  // Keys are folded here and at each lookup below; both sides need it, or codes that differ only
  // in their spelling would not meet.
  const divisionOf = new Map(divisions.map((row) => [folded(row.DivId), row]))
  const classOf = new Map(classes.map((row) => [folded(row.ClId), row]))
  const colorsOf = new Map(colors.map((row) => [folded(row.AcDivClass), row]))

  const known = found.map(({ EnDivision, EnClass, people, athletes }) => ({
    EnDivision,
    EnClass,
    people: Number(people),
    hasAthletes: Number(athletes) > 0,
    division: divisionOf.get(folded(EnDivision)),
    klass: classOf.get(folded(EnClass)),
  }))
  // Athletes come first, judged by the entries and not by a saved flag. A division or class
  // without a row sorts as 0, and the codes settle ties.
  const sorted = known.sort(
    (a, b) =>
      Number(b.hasAthletes) - Number(a.hasAthletes) ||
      (a.division?.DivViewOrder ?? 0) - (b.division?.DivViewOrder ?? 0) ||
      compareCodes(a.EnDivision, b.EnDivision) ||
      (a.klass?.ClViewOrder ?? 0) - (b.klass?.ClViewOrder ?? 0) ||
      compareCodes(a.EnClass, b.EnClass),
  )
  // The place counts saved categories, too. With ten colours, places 0 and 10 share one, and a
  // category that newly sorts in front shifts the unsaved colours behind it.
  return sorted.map(({ EnDivision, EnClass, people, hasAthletes, division, klass }, place) => {
    // Saved rows are keyed by both codes joined without a separator, division first.
    const row = colorsOf.get(folded(EnDivision + EnClass))
    // A code stands in for a missing description; if that is empty as well, the part and its dash
    // are left out.
    const label = [division?.DivDescription || EnDivision, klass?.ClDescription || EnClass]
    return {
      code: EnDivision + EnClass,
      division: EnDivision,
      klass: EnClass,
      count: people,
      label: label.filter(Boolean).join(' - '),
      isAthlete: row ? row.AcIsAthlete === 1 : hasAthletes,
      color: row ? hex(row.AcColor) : PALETTE[place % PALETTE.length]!,
      saved: row !== undefined,
      areas: row ? areasIn(row) : DEFAULT_AREAS.map((_, zone) => hasAthletes && zone < FIRST_ZONES),
      star: row?.AcAreaStar === 1,
      transport: row?.AcTransport ?? 0,
      accommodation: row?.AcAccomodation ?? 0,
      meal: row?.AcMeal ?? 0,
    }
  })
}
