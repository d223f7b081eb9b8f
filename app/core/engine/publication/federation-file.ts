/*
 * Turns the results of a competition into the tab-separated text that the federation takes, along
 * with a report for the organiser. Each entry first becomes either a shooting or a reason to leave
 * it out. What remains is reduced to one start per archer and session, numbered within its
 * category and laid out as columns. The matches are then written into those same column arrays, so
 * the text may be joined only afterwards. Entries serve as map keys by identity and must not be
 * copied on the way.
 */
import { groupBy } from '../../collections'
import { folded } from '../../db/folded'
import type {
  CountriesRow,
  DistanceInformationRow,
  DivisionsRow,
  EventClassRow,
  EventsRow,
  FinalsRow,
  TargetFacesRow,
  TournamentDistancesRow,
} from '../../db/schema'
import { hasResult, opposite, phaseOf, winnerOf } from '../finals/bracket'
import { archerName, compareText, licenceOf } from '../names'
import { losesRank } from '../ranking/irm'
import { distancesFor } from '../rules/category-distances'
import { arrowValue } from '../scoring/arrows'
import type { TournamentDetails } from '../tournaments/tournament-details'
import {
  type FederationEntry,
  federationCategory,
  federationColumns,
  fileNameOf,
  frenchLicence,
  licenceColumn,
  matchColumn,
  NO_PLACE,
  type Placed,
  type Shooting,
} from './federation-columns'
import type { FederationLevel } from './federation-levels'
import type { FederationReport, LeftOutReason, UnplacedReason } from './federation-report'
import { ownEvents } from './own-events'
import type { Standing } from './standings'

export interface FederationTables {
  tournament: TournamentDetails
  entries: readonly FederationEntry[]
  /** The entries whose cards lack arrows. */
  unfinished: ReadonlySet<number>
  /** The entries of those who oppose publication. */
  optedOut: ReadonlySet<number>
  /**
   * One entry can have several standings, one for each event; only the one in the archer's own
   * event counts for the file.
   */
  individuals: readonly Standing[]
  divisions: readonly DivisionsRow[]
  countries: readonly CountriesRow[]
  target_faces: readonly TargetFacesRow[]
  tournament_distances: readonly TournamentDistancesRow[]
  distance_info: readonly DistanceInformationRow[]
  events: readonly EventsRow[]
  event_class: readonly EventClassRow[]
  finals: readonly FinalsRow[]
}

/** The codes of the judges: the responsible ones, then all others. */
export type JudgeCodes = readonly [responsible: readonly string[], others: readonly string[]]

interface Start {
  entry: FederationEntry
  /** The archer's own event with his place there; nothing for whoever does not stand in it. */
  event?: EventsRow
  standing?: Standing
}

/** Archers without any code are told apart by their entries. */
const personOf = ({ EnCode, EnId }: FederationEntry) => folded(EnCode) || `#${EnId}`

/** What an archer shot, or why the federation's file has no line for him. */
function createShootingFinder(tables: FederationTables, level: FederationLevel) {
  // The lookups are built once and serve every entry. The checks below run in a fixed order, and
  // the first that fails gives the reason in the report: a para archer without a score is reported
  // as 'para' at level 'S', not as 'noScore'.
  const { tournament } = tables
  const divisions = new Map(tables.divisions.map((row) => [folded(row.DivId), row]))
  const clubs = new Map(tables.countries.map((row) => [row.CoId, row]))
  const faces = new Map(tables.target_faces.map((row) => [row.TfId, row]))
  const sessions = new Set(tables.distance_info.map(({ DiSession }) => DiSession))
  const ofType = tables.tournament_distances.filter(({ TdType }) => TdType === tournament.ToType)
  // Without any row for the competition's own type, all its distance rows apply.
  const rules = ofType.length ? ofType : tables.tournament_distances

  return (entry: FederationEntry): Shooting | LeftOutReason => {
    const division = divisions.get(folded(entry.EnDivision))
    if (!division) return 'noDivision'
    // Only 'S' and 'SP' part para archers from the others; every other level takes both. The
    // division must be known by now.
    if (level === 'S' && division.DivIsPara) return 'para'
    if (level === 'SP' && !division.DivIsPara) return 'notPara'
    if (losesRank(entry.QuIrmType)) return 'invalidResult'
    if (/^\s*d/i.test(entry.EnClass)) return 'beginner'
    // A total of 0 with arrows entered still counts as shot; only 0 together with a blank arrow
    // string means that nothing was shot.
    if (!entry.QuScore && !entry.QuD1Arrowstring.trim()) return 'noScore'
    const club = clubs.get(entry.EnCountry)
    if (!club) return 'noClub'
    const face = faces.get(entry.EnTargetFace)
    if (!face) return 'noFace'
    const distances = distancesFor(rules, entry.EnDivision, entry.EnClass)
    // Both are needed: distances for the division and class, and a session that the distance
    // information knows.
    return distances && sessions.has(entry.QuSession) ? { club, face, distances } : 'noDistance'
  }
}

/** The starts of an archer: the one that counts in an event comes first, then one session after the other. */
const inOrder = (starts: readonly Start[]) =>
  starts.toSorted(
    (a, b) =>
      Number(!a.standing) - Number(!b.standing) || a.entry.QuSession - b.entry.QuSession || a.entry.EnId - b.entry.EnId,
  )

interface NumberedStart extends Start {
  /**
   * It is 1 only for a start with a standing.
   */
  start: number
  /** The archer has shot the category before. */
  isAgain: boolean
}

/** The start that counts in an event is the first; whoever has none there begins with the second, which has no place. */
function numbered(starts: readonly Start[]): NumberedStart[] {
  // Two starts, the first with a standing, get 1 and 2; without one they get 2 and 3. So a start
  // of 2 does not tell whether the archer shot before, which is why isAgain is kept apart.
  const first = starts[0]?.standing ? 1 : 2
  return starts.map((start, index) => ({ ...start, start: first + index, isAgain: index > 0 }))
}

function placeOf({ start, standing }: NumberedStart): Placed {
  if (start > 1 || !standing) return { start, qualificationPlace: NO_PLACE, finalPlace: NO_PLACE }
  // A final rank of 0 means none: place 5 then gives 5 and 5, or 5 and NO_PLACE if the status in
  // the finals loses the rank. A final rank that is set goes in whatever that status is.
  const { place, finalRank, irmFinal } = standing
  return {
    start,
    qualificationPlace: place,
    finalPlace: finalRank || (losesRank(irmFinal) ? NO_PLACE : place),
  }
}

function unplacedReason({ entry, start, standing, isAgain }: NumberedStart): UnplacedReason | undefined {
  // Has to come first: a repeated start is also above 1 and would otherwise be reported as lacking
  // an event.
  if (isAgain) return 'secondStart'
  if (start > 1) return entry.EnStatus > 1 ? 'mayNotShoot' : 'noEvent'
  if (!standing?.place) return 'unranked'
  return losesRank(standing.irmFinal) ? 'disqualified' : undefined
}

/** Fills in each match of the archers whose own event it belongs to, once something of it is entered. */
function writeMatches(lines: ReadonlyMap<number, { event?: EventsRow; columns: string[] }>, tables: FederationTables) {
  // Holds all entries, not just those written, so that an opponent who was left out still appears
  // with his licence.
  const codes = new Map(tables.entries.map(({ EnId, EnCode }) => [EnId, EnCode]))
  for (const rows of groupBy(tables.finals, ({ FinEvent }) => folded(FinEvent)).values()) {
    // Match numbers repeat from event to event, so opponents are looked up within one event only.
    const slots = new Map(rows.map((row) => [row.FinMatchNo, row]))
    for (const side of rows) {
      const { event, columns } = lines.get(side.FinAthlete) ?? {}
      const other = slots.get(opposite(side.FinMatchNo))
      // An empty slot opposite finds no entry here, and the match is skipped. An opponent with an
      // empty code is still an opponent, hence the comparison with undefined below.
      const opponent = codes.get(other?.FinAthlete ?? 0)
      const column = matchColumn(phaseOf(side.FinMatchNo))
      if (!event || !columns || !other || opponent === undefined || column === undefined) continue
      // An archer may stand in the brackets of several events, but his line has room for those of
      // his own event alone.
      if (folded(event.EvCode) !== folded(side.FinEvent)) continue
      if (!hasResult([side, other]) && !winnerOf([side, other])) continue
      // Replaces three cells with three, score, tie-break and opponent's licence, so the columns
      // of the other phases keep their positions. A blank tie-break stays an empty cell.
      columns.splice(
        column,
        3,
        String(event.EvMatchMode ? side.FinSetScore : side.FinScore),
        side.FinTiebreak.trim() && String(arrowValue(side.FinTiebreak)),
        licenceColumn(licenceOf(opponent)),
      )
    }
  }
}

/** The events of these archers whose finals are not shot to their end. */
function openEventsOf(placed: readonly Start[], { individuals, events }: FederationTables) {
  const drawn = new Set(events.filter((event) => !event.EvTeamEvent && event.EvShootOff).map(({ EvCode }) => EvCode))
  const inBrackets = new Set(individuals.filter(({ event }) => drawn.has(event)).map(({ id }) => id))
  const ranked = groupBy(
    individuals.filter(({ place }) => place),
    ({ event }) => folded(event),
  )
  // A single ranked archer has nobody to shoot against, so his event never counts as open. Those
  // with place 0 are not counted.
  const hasOpponents = ({ EvCode }: EventsRow) => (ranked.get(folded(EvCode))?.length ?? 0) > 1
  // Whoever shoots his finals in a group with others has no match to come in his own event.
  const isOpen = ({ entry, event, standing }: Start) =>
    event &&
    event.EvFinalFirstPhase > 0 &&
    hasOpponents(event) &&
    standing?.place &&
    !standing.finalRank &&
    !losesRank(standing.irmFinal) &&
    (event.EvShootOff || !inBrackets.has(entry.EnId))
  // One archer who still waits for his final rank is enough to list the event. The set drops
  // repeats by row identity, and the code stands in for a missing name.
  return [...new Set(placed.filter(isOpen).map(({ event }) => event!))]
    .sort((a, b) => a.EvProgr - b.EvProgr)
    .map(({ EvEventName, EvCode }) => EvEventName || EvCode)
}

/**
 * A tab or line break inside a value would shift the cells after it or start a new line; a run of
 * them becomes one space.
 */
const cellOf = (text: string) => text.replace(/[\t\r\n]+/g, ' ')

/** The results of all archers as the federation takes them, with what the organiser has to know of it. */
export function buildFederationFile(
  tables: FederationTables,
  [responsible, judges]: JudgeCodes,
  level: FederationLevel,
  version: string,
) {
  const { tournament, events, event_class } = tables
  const shootingOf = createShootingFinder(tables, level)
  const eventOf = ownEvents(events, event_class)
  // The key joins entry and folded event code, and has to be built the same way where the starts
  // look up their standing.
  const standings = new Map(tables.individuals.map((row) => [`${row.id} ${folded(row.event)}`, row]))
  const leftOut: FederationReport['leftOut'] = []
  const leaveOut = (entry: FederationEntry, reason: LeftOutReason) => leftOut.push({ name: archerName(entry), reason })

  const shot = new Map<FederationEntry, Shooting>()
  // This order carries through to the report and to the written starts; session and entry number
  // settle equal names.
  const sorted = tables.entries.toSorted(
    (a, b) => compareText(a.EnFirstName, b.EnFirstName) || a.QuSession - b.QuSession || a.EnId - b.EnId,
  )
  for (const entry of sorted) {
    const shooting = shootingOf(entry)
    if (typeof shooting === 'string') leaveOut(entry, shooting)
    else shot.set(entry, shooting)
  }

  // Event and standing are set together or not at all, so an archer without a standing in his own
  // event gets no matches either.
  const starts = [...shot.keys()].map((entry): Start => {
    const event = eventOf(entry)
    const standing = event && standings.get(`${entry.EnId} ${folded(event.EvCode)}`)
    return standing ? { entry, event, standing } : { entry }
  })
  // Of two entries of one person in the same session, the one with a standing is kept and the
  // other reported as 'twice'. Starts in different sessions all stay.
  const once = [...groupBy(starts, ({ entry }) => `${personOf(entry)} ${entry.QuSession}`).values()].flatMap((same) => {
    const [kept, ...others] = inOrder(same)
    for (const { entry } of others) leaveOut(entry, 'twice')
    return kept!
  })
  const categories = groupBy(once, ({ entry }) =>
    [personOf(entry), federationCategory(entry)[0], folded(entry.EnClass)].join('|'),
  )
  // Numbering needs the starts grouped by category; the map by entry then brings them back into
  // the sorted order.
  const byEntry = new Map(
    [...categories.values()].flatMap((same) => numbered(inOrder(same))).map((start) => [start.entry, start]),
  )
  const written = sorted.flatMap((entry) => byEntry.get(entry) ?? [])

  const lines = new Map(
    written.map((start) => {
      const columns = federationColumns(tournament, level, start.entry, shot.get(start.entry)!, placeOf(start))
      return [start.entry.EnId, { event: start.event, columns }]
    }),
  )
  writeMatches(lines, tables)
  const namesOf = (isMeant: (entry: FederationEntry) => boolean) => [
    ...new Set(written.flatMap(({ entry }) => (isMeant(entry) ? archerName(entry) : []))),
  ]
  // Brings the lines of each event together; those without an event share the empty code.
  const inEvents = [...groupBy(lines.values(), ({ event }) => event?.EvCode ?? '').values()].flat()
  const head = [
    ['VERSION : ', version, ''],
    ['RARBITRES', ...(responsible.length ? responsible : [''])],
    ['ARBITRES', ...(judges.length ? judges : [''])],
    ['ENTRAINEURS', ''],
  ]
  // The count is of lines, not people: an archer with two starts counts twice, while the plain
  // name lists hold him once.
  return {
    name: fileNameOf(tournament, level),
    text: [...head, ...inEvents.map(({ columns }) => columns)].map((line) => line.map(cellOf).join('\t')).join('\r\n'),
    exported: written.length,
    leftOut,
    unplaced: written.flatMap((start) => {
      const reason = unplacedReason(start)
      return reason ? [{ name: archerName(start.entry), reason }] : []
    }),
    unfinished: namesOf(({ EnId }) => tables.unfinished.has(EnId)),
    withoutLicence: namesOf((entry) => !frenchLicence(entry)),
    opposed: namesOf(({ EnId }) => tables.optedOut.has(EnId)),
    openEvents: openEventsOf(
      written.filter(({ start }) => start === 1),
      tables,
    ),
  }
}
