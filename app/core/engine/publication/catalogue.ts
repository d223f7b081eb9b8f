import { groupBy, sum } from '../../collections'
import { folded } from '../../db/folded'
import type {
  CountriesRow,
  DistanceInformationRow,
  EntriesRow,
  EventClassRow,
  EventsRow,
  FinalsRow,
  QualificationsRow,
} from '../../db/schema'
import { type Match, opposite, phaseOf, winnerOf } from '../finals/bracket'
import { licenceOf, storedName, writePlace } from '../names'
import { DISTANCES, type Distance } from '../ranking/distances'
import { anonymousName } from '../registrations/entry-privacy'
import { isSumOfArrows } from '../results/score-card'
import { cutIntoEnds, letterOf } from '../scoring/arrows'
import { ownEvents } from './own-events'
import type { Standing } from './standings'

/** An archer as the catalogue shows him; whoever has no place in the field has no qualification either. */
export type PublishedEntry = Pick<
  EntriesRow,
  | ('EnId' | 'EnCode' | 'EnFirstName' | 'EnName' | 'EnDivision' | 'EnClass' | 'EnSubClass' | 'EnSex' | 'EnCountry')
  | ('EnIndClEvent' | 'EnIndFEvent')
> &
  Pick<
    QualificationsRow,
    'QuSession' | 'QuTarget' | 'QuLetter' | 'QuScore' | 'QuClRank' | `QuD${Distance}${'Score' | 'Arrowstring'}`
  >

export interface PublishedTables {
  entries: readonly PublishedEntry[]
  /** The entries of those who oppose publication. */
  optedOut: ReadonlySet<number>
  individuals: readonly Standing[]
  countries: readonly CountriesRow[]
  events: readonly EventsRow[]
  event_class: readonly EventClassRow[]
  distance_info: readonly DistanceInformationRow[]
  finals: readonly FinalsRow[]
}

interface PublishedMatch {
  round: string
  score: string | null
  /** Null until the match is decided. */
  isWin: boolean | null
}

interface PublishedEnd {
  distance: number
  index: number
  arrows: (number | null)[]
  sum: number
}

interface Participant {
  archerName: string
  fftaLicence: string | null
  club: string | null
  targetNumber: string | null
  rank: number | null
  score: number | null
  isFinal: boolean
  /** By it, the catalogue replaces a name that it was given before. */
  sourceParticipantId: string
  distanceScores?: number[]
  brackets?: PublishedMatch[]
  ends?: PublishedEnd[]
}

interface PublishedEvent {
  label: string
  category: string | null
  division: string | null
  gender: 'F' | 'M'
  isTeam: false
  qualificationPlaces?: number
  participants: Participant[]
}

/** The results of a competition as the online catalogue takes them. */
export interface ResultsPayload {
  events: PublishedEvent[]
}

/** What the catalogue calls the rounds, by their phases of `Grids`. */
const ROUNDS: Record<number, string> = { 0: 'Finale', 1: 'Petite finale', 2: '1/2' }

/** Finds the place of an archer in an event by the qualification, 0 for none. */
const placesIn = ({ individuals }: Pick<PublishedTables, 'individuals'>) => {
  const places = new Map(individuals.map(({ id, event, place }) => [`${id} ${folded(event)}`, place]))
  return (id: number, event?: EventsRow) => (event && places.get(`${id} ${folded(event.EvCode)}`)) ?? 0
}
type PlaceIn = ReturnType<typeof placesIn>

function describeMatch(
  event: EventsRow,
  isOwn: boolean,
  [side, other]: Match,
  placeIn: PlaceIn,
): PublishedMatch | undefined {
  const phase = phaseOf(side.FinMatchNo)
  const round = ROUNDS[phase] ?? `1/${phase}`
  const pointsOf = ({ FinScore, FinSetScore }: Match[0]) => (event.EvMatchMode ? FinSetScore : FinScore)
  const isShot = side.FinConfirmed === 1 || side.FinScore > 0 || side.FinSetScore > 0
  const winner = winnerOf([side, other])
  const alone = isShot ? String(pointsOf(side)) : null
  const score = other.FinAthlete ? `${pointsOf(side)}/${pointsOf(other)}` : alone
  if (score === null && !winner) return undefined
  const hasPlace = ({ FinAthlete }: Match[0]) => placeIn(FinAthlete, event) > 0
  // Only in the archer's own event does the final decide who has won it; where its winner has lost his place, the other.
  const first = isOwn && !phase && winner && !hasPlace(winner) ? [side, other].find(hasPlace) : winner
  return {
    round: isOwn ? round : `${event.EvEventName || event.EvCode} · ${round}`,
    score,
    isWin: winner ? first === side : null,
  }
}

/** The matches of each archer, the last round of an event first. */
function matchesByArcher({ finals, events }: Pick<PublishedTables, 'finals' | 'events'>, placeIn: PlaceIn) {
  const individual = new Map(events.filter((event) => !event.EvTeamEvent).map((event) => [folded(event.EvCode), event]))
  const found = [...groupBy(finals, ({ FinEvent }) => folded(FinEvent))].flatMap(([code, rows]) => {
    const event = individual.get(code)
    const slots = new Map(rows.map((row) => [row.FinMatchNo, row]))
    return rows.flatMap((side) => {
      const other = slots.get(opposite(side.FinMatchNo))
      return event && other && side.FinAthlete ? [{ event, id: side.FinAthlete, match: [side, other] as const }] : []
    })
  })
  const byArcher = groupBy(found, ({ id }) => id)
  return (id: number, own?: EventsRow) =>
    (byArcher.get(id) ?? []).flatMap(({ event, match }) => describeMatch(event, event === own, match, placeIn) ?? [])
}

/** How the arrows of each distance are cut into ends, by session and distance. */
function layoutOf(rows: readonly DistanceInformationRow[]) {
  const planned = rows.filter(
    ({ DiType, DiSession }) => DiSession > 0 && ['', 'Q'].includes(DiType.trim().toUpperCase()),
  )
  const ends = new Map(
    planned
      .filter(({ DiDistance, DiEnds, DiArrows }) => DiDistance && DiEnds && DiArrows)
      .map((row) => [`${row.DiSession} ${row.DiDistance}`, row]),
  )
  const distances = new Map<number, number>()
  for (const { DiSession, DiDistance } of planned) {
    distances.set(DiSession, Math.max(distances.get(DiSession) ?? 1, DiDistance))
  }
  /** Where nobody has planned the session, what the archer has shot tells. */
  const countOf = (entry: PublishedEntry) =>
    distances.get(entry.QuSession) ??
    DISTANCES.findLast((distance) => entry[`QuD${distance}Score`] > 0 || entry[`QuD${distance}Arrowstring`]) ??
    1
  return {
    distancesOf: (entry: PublishedEntry) => DISTANCES.slice(0, countOf(entry)),
    endsOf: ({ QuSession }: PublishedEntry, distance: Distance) => ends.get(`${QuSession} ${distance}`),
  }
}
type Layout = ReturnType<typeof layoutOf>

/** The ends of an archer up to the first that is still to be shot; none of a distance whose score they do not make up. */
const endsOf = (entry: PublishedEntry, { distancesOf, endsOf }: Layout): PublishedEnd[] =>
  distancesOf(entry).flatMap((distance) => {
    const layout = endsOf(entry, distance)
    const shot = entry[`QuD${distance}Arrowstring`].trimEnd()
    if (!layout || !shot || !isSumOfArrows(entry, distance)) return []
    const { DiArrows } = layout
    const ends = cutIntoEnds(shot.toUpperCase().padEnd(shot.length + DiArrows), DiArrows).map((end) =>
      [...end].map((letter) => letterOf(letter)?.points ?? null),
    )
    const next = ends.findIndex((arrows) => arrows.every((points) => points === null))
    return ends
      .slice(0, next)
      .map((arrows, index) => ({ distance, index: index + 1, arrows, sum: sum(arrows.map((points) => points ?? 0)) }))
  })

/**
 * The results by individual event, with the places of the qualification. Whoever opposes publication has neither name
 * nor licence.
 */
export function buildResultsPublishPayload(tables: PublishedTables): ResultsPayload {
  const { entries, optedOut, countries, events, event_class, distance_info } = tables
  const clubs = new Map(countries.map((row) => [row.CoId, row.CoName.trim() || row.CoCode.trim()]))
  const placeIn = placesIn(tables)
  const eventOf = ownEvents(events, event_class)
  const matchesOf = matchesByArcher(tables, placeIn)
  const layout = layoutOf(distance_info)

  function participantOf(entry: PublishedEntry, event?: EventsRow): Participant {
    const { EnId, EnFirstName, EnName, EnCode, QuTarget, QuLetter, QuScore, QuClRank } = entry
    const isOpposed = optedOut.has(EnId)
    const licence = licenceOf(EnCode)
    const distances = layout.distancesOf(entry)
    const brackets = matchesOf(EnId, event)
    const ends = endsOf(entry, layout)
    return {
      archerName: isOpposed ? anonymousName(EnId) : storedName(EnFirstName, EnName) || licence,
      fftaLicence: (!isOpposed && licence) || null,
      club: clubs.get(entry.EnCountry) || null,
      targetNumber: QuLetter?.trim() ? writePlace(QuTarget, QuLetter, 2) || null : null,
      // Where only teams have events, his category's ranking has him.
      rank: (event ? placeIn(EnId, event) : QuClRank) || null,
      score: QuScore || null,
      isFinal: entry.EnIndFEvent === 1,
      sourceParticipantId: String(EnId),
      ...(distances.length > 1 && { distanceScores: distances.map((distance) => entry[`QuD${distance}Score`]) }),
      ...(brackets.length && { brackets }),
      ...(ends.length && { ends }),
    }
  }

  const groups = groupBy(
    entries.filter(({ EnIndClEvent }) => EnIndClEvent).map((entry) => ({ entry, event: eventOf(entry) })),
    ({ entry, event }) => event ?? folded(`${entry.EnClass}|${entry.EnDivision}`),
  )
  return {
    events: [...groups.values()].map((members): PublishedEvent => {
      const { entry, event } = members[0]!
      const [klass, division] = [entry.EnClass.trim(), entry.EnDivision.trim()]
      const divisions = new Set(members.map(({ entry }) => folded(entry.EnDivision)).filter(Boolean))
      return {
        label: event?.EvEventName.trim() || [klass, division].filter(Boolean).join(' ') || 'Individuel',
        category: klass || null,
        division: (divisions.size < 2 && division) || null,
        gender: entry.EnSex > 0 ? 'F' : 'M',
        isTeam: false,
        ...(event?.EvNumQualified && { qualificationPlaces: event.EvNumQualified }),
        participants: members.map(({ entry }) => participantOf(entry, event)),
      }
    }),
  }
}
