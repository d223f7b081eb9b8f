/*
 * Builds the one object that describes a whole competition for the live results. The participant
 * rows set the order and the places; clubs, qualification rows and arrows are joined to them by id
 * through maps. Names and clubs are settled once per archer, so that the entries and the
 * qualifications show the same ones.
 */
import type { AvailableTargetRow, DistanceInformationRow, QualificationsRow } from '../../db/schema'
import { type ParticipantTables, participantRows } from '../day/participants'
import { licenceOf } from '../names'
import type { TournamentDetails } from '../tournaments/tournament-details'
import { liveTournament } from './live-tournament'

export interface SnapshotTables extends Omit<ParticipantTables, 'tournament'> {
  tournament: TournamentDetails
  arrows: readonly Pick<QualificationsRow, 'QuId' | 'QuD1Arrowstring'>[]
  distance_info: readonly DistanceInformationRow[]
  available_targets: readonly AvailableTargetRow[]
}

/**
 * Limits the pieces, not the characters: 'X, 10, 9' gives three pieces, while a string without
 * separators stays a single piece however long it is.
 */
const MOST_ARROWS = 12

/** Ianseo keeps arrows as one piece; other programs part them by signs of their own. */
const arrowsIn = (stored: string) =>
  stored
    .trim()
    .split(/\s*,\s*|\|\s*|\s+/)
    .filter(Boolean)
    .slice(0, MOST_ARROWS)

/**
 * Cuts the seconds off: '09:30:00' becomes '09:30', and a missing time becomes an empty text.
 */
const shortTime = (time: string | null) => (time ?? '').slice(0, 5)

/** The whole competition as the service of live results takes it, the archers with the places that the results show. */
export function buildLiveSnapshot(tables: SnapshotTables) {
  const { tournament, countries, qualifications, distance_info, available_targets } = tables
  const clubs = new Map(countries.map((row) => [row.CoId, row]))
  const countryOf = new Map(tables.entries.map(({ EnId, EnCountry }) => [EnId, EnCountry]))
  const arrows = new Map(tables.arrows.map((row) => [row.QuId, row.QuD1Arrowstring]))
  const shot = new Map(qualifications.map((row) => [row.QuId, row]))

  // The position in this list serves twice: as the sort order of the entries and, counted from 1,
  // as the name of an archer who has neither name nor licence, such as 'Archer 3'.
  const archers = participantRows(tables).map((archer, index) => {
    // An archer whose club is not found gets empty texts; a club without a name goes by its code.
    const club = clubs.get(countryOf.get(archer.id) ?? 0)
    const fullName = [archer.givenName, archer.familyName].filter(Boolean).join(' ')
    return {
      ...archer,
      fullName: fullName || licenceOf(archer.code) || `Archer ${index + 1}`,
      clubCode: club?.CoCode.trim() ?? '',
      clubName: club?.CoName.trim() || (club?.CoCode.trim() ?? ''),
    }
  })

  // Session, target and rank use 0 for none and leave as null. A distance's id joins session and
  // distance, so session 2 at distance 1 is '2-1'; for a session of 0 the row's position counted
  // from 1 steps in, and for a distance of 0 a 1.
  return {
    tournament: liveTournament(tournament),
    entries: archers.map((archer, sortOrder) => ({
      id: archer.id,
      code: archer.code,
      firstName: archer.givenName,
      lastName: archer.familyName,
      fullName: archer.fullName,
      clubCode: archer.clubCode,
      clubName: archer.clubName,
      divisionCode: archer.division,
      divisionName: archer.division,
      classCode: archer.klass,
      className: archer.klass,
      categoryLabel: [archer.klass, archer.division].filter(Boolean).join(' / '),
      targetLabel: archer.target,
      sessionNo: archer.session || null,
      sortOrder,
    })),
    qualifications: archers.flatMap((archer) => {
      const row = shot.get(archer.id)
      // An archer without a qualification row still stands among the entries, but has no result.
      if (!row) return []
      return {
        id: archer.id,
        entryId: archer.id,
        archerName: archer.fullName,
        clubName: archer.clubName,
        divisionCode: archer.division,
        classCode: archer.klass,
        sessionNo: archer.session || null,
        targetNo: row.QuTarget || null,
        targetLabel: row.QuTargetNo.trim() || archer.target,
        rank: archer.classRank || null,
        totalScore: archer.score,
        golds: archer.gold,
        xnine: archer.xnine,
        seriesNo: 1,
        endNo: null,
        arrows: arrowsIn(arrows.get(archer.id) ?? ''),
      }
    }),
    distanceInformation: distance_info.map((row, index) => ({
      id: `${row.DiSession || index + 1}-${row.DiDistance || 1}`,
      sessionNo: row.DiSession,
      distanceNo: row.DiDistance,
      date: row.DiDay,
      startTime: shortTime(row.DiStart),
      warmStartTime: shortTime(row.DiWarmStart),
      warmDuration: row.DiWarmDuration,
      durationMinutes: row.DiDuration,
      arrowsCount: row.DiArrows,
      scoringEnds: row.DiScoringEnds,
      maxPoints: row.DiMaxpoints,
    })),
    availableTargets: available_targets.map((row) => ({
      id: row.AtTargetNo,
      sessionNo: row.AtSession,
      targetNo: row.AtTarget,
      targetLetter: row.AtLetter,
      targetLabel: `${row.AtTarget || ''}${row.AtLetter}`,
      distanceNo: null,
    })),
  }
}
/**
 * Follows from the builder, so a field changed there changes the type for everyone who uses it.
 */
export type LiveSnapshot = ReturnType<typeof buildLiveSnapshot>
