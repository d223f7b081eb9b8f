/*
 * Gathers the rows from which the catalogue and the live page are built. Both readers begin with
 * requireTournament, whose row also gives the number of distances. They differ in where names are
 * taken out: the snapshot's entries are anonymized here, while the catalogue's leave with their
 * names, and optedOut goes along for the builder to apply.
 */
import type { Database } from '../../db/database'
import { readParticipantTables } from '../day/day'
import { DISTANCES, shotDistances } from '../ranking/distances'
import { readBestScores } from '../ranking/distances.store'
import { anonymized } from '../registrations/entry-privacy'
import { readOptedOutEntries } from '../registrations/entry-privacy.store'
import { readNamedLists } from '../tournaments/tournament-bundle'
import { requireTournament } from '../tournaments/tournament-details'
import type { PublishedEntry, PublishedTables } from './catalogue'
import type { SnapshotTables } from './live-snapshot'
import { readStandings } from './standings'

/**
 * The join gives NULL to an archer without a row in Qualifications. Each column becomes 0 under
 * its own name, as in COALESCE(QuScore, 0) AS QuScore, so the rows keep the shape of the table.
 */
const NUMBERS = [
  'QuSession',
  'QuTarget',
  'QuScore',
  'QuClRank',
  ...DISTANCES.map((distance) => `QuD${distance}Score`),
].map((name) => `COALESCE(${name}, 0) AS ${name}`)
const TEXTS = ['QuLetter', ...DISTANCES.map((distance) => `QuD${distance}Arrowstring`)].map(
  (name) => `COALESCE(${name}, '') AS ${name}`,
)

/** Whoever has not got a place yet has no row of his own for scores. */
const ENTRIES = `
  SELECT EnId, EnCode, EnFirstName, EnName, EnDivision, EnClass, EnSubClass, EnSex, EnCountry, EnIndClEvent, EnIndFEvent,
    ${[...NUMBERS, ...TEXTS].join(', ')}
  FROM Entries LEFT JOIN Qualifications ON QuId = EnId
  WHERE EnTournament = ? AND EnAthlete <> 0 ORDER BY EnId`

/** For a caller that reads in one transaction, as is the next. */
export async function readPublishedTables(db: Database, tournamentId: number): Promise<PublishedTables> {
  const { ToNumDist } = await requireTournament(db, tournamentId)
  const lists = await readNamedLists(db, tournamentId, 'countries', 'events', 'event_class', 'distance_info', 'finals')
  // Has to come before shotDistances, which looks at the scores: with two distances planned and
  // somebody's score at the third, the rows of the third stay as well.
  const entries = await db.query<PublishedEntry>(ENTRIES, [tournamentId])
  return {
    ...lists,
    entries,
    distance_info: shotDistances(lists.distance_info, ToNumDist, entries),
    optedOut: await readOptedOutEntries(db, tournamentId),
    individuals: await readStandings(db, tournamentId, lists.events),
  }
}

export async function readSnapshotTables(db: Database, tournamentId: number): Promise<SnapshotTables> {
  const tournament = await requireTournament(db, tournamentId)
  const optedOut = await readOptedOutEntries(db, tournamentId)
  // The entries are taken out of the rest, so that the spread below cannot carry them along with
  // their names.
  const { entries, ...tables } = await readParticipantTables(db, tournamentId)
  const lists = await readNamedLists(db, tournamentId, 'settled_ranks', 'distance_info', 'available_targets')
  // One row of maxima is enough here, since shotDistances merely asks whether somebody has a score
  // above 0.
  const scores = await readBestScores(db, tournamentId)
  // The order counts: distance_info stands after the lists, so that the filtered rows replace
  // those just read.
  return {
    ...tables,
    ...lists,
    distance_info: shotDistances(lists.distance_info, tournament.ToNumDist, scores),
    tournament,
    entries: anonymized(entries, optedOut),
    arrows: await db.query(
      'SELECT QuId, QuD1Arrowstring FROM Entries JOIN Qualifications ON QuId = EnId WHERE EnTournament = ?',
      [tournamentId],
    ),
  }
}
