import type { Database } from '../../db/database'
import { folded } from '../../db/folded'
import type { EntriesRow } from '../../db/schema'
import { archerName } from '../names'
import { readOppositions } from '../registrations/entry-privacy.store'
import { parametersOf, parameterTexts } from '../settings/parameters'
import { SETTINGS_MODULE_NAME } from '../settings/settings-place'
import { LIVE_MODULE } from './live-link'
import { ONLINE_PLACES, type OnlinePlace, type Published } from './online-places'

/** Under each place, the licences of all whom it names: an entry may be gone by the time that its archer opposes it. */
const notesOf = (db: Database, tournamentId: number) =>
  parametersOf(db, 'MarwenPublished', tournamentId, JSON.stringify)

/** What earlier versions have put online names everybody, as far as anybody knows. */
async function formerPlaces(db: Database, tournamentId: number): Promise<OnlinePlace[]> {
  const token = `resultsSync.token.${tournamentId}`
  const live = await parameterTexts(db, LIVE_MODULE, tournamentId).read({ only: ['LastPublishAt'] })
  const links = await parameterTexts(db, SETTINGS_MODULE_NAME, 0).read({ only: [token] })
  return [...(live.LastPublishAt ? (['live'] as const) : []), ...(links[token] ? (['results'] as const) : [])]
}

/** Finds the places that name somebody, by his licence. */
export async function readNamedOnline(db: Database, tournamentId: number) {
  const notes = await notesOf(db, tournamentId).read()
  const former = await formerPlaces(db, tournamentId)
  const isNamed = (place: OnlinePlace, licence: string) =>
    place in notes.texts ? notes.list(place).includes(licence) : former.includes(place)
  return (licence: string) => ONLINE_PLACES.filter((place) => isNamed(place, folded(licence)))
}

type Named = Pick<EntriesRow, 'EnId' | 'EnCode' | 'EnFirstName' | 'EnName'>

const readEntries = (db: Database, tournamentId: number) =>
  db.query<Named>('SELECT EnId, EnCode, EnFirstName, EnName FROM Entries WHERE EnTournament = ?', [tournamentId])

/** Keeps whom results online name, for when somebody opposes it later. Call it within a transaction. */
export async function noteNamed(db: Database, tournamentId: number, { place, entries, isSure }: Published) {
  const notes = notesOf(db, tournamentId)
  const ids = new Set(entries)
  const licences = (await readEntries(db, tournamentId)).filter(({ EnId }) => ids.has(EnId)).map(({ EnCode }) => EnCode)
  const before = isSure ? [] : (await notes.read()).list(place)
  await db.transaction([notes.set(place, [...new Set([...before, ...licences.map(folded)])])])
}

/** Who opposes publication and still stands online by name, by the places that name him. */
export async function readStillNamed(db: Database, tournamentId: number): Promise<Record<OnlinePlace, string[]>> {
  const { optedOut, opposedLicences } = await readOppositions(db, tournamentId)
  const placesOf = await readNamedOnline(db, tournamentId)
  const entries = optedOut.size ? await readEntries(db, tournamentId) : []
  const people = new Map([
    ...[...opposedLicences].map((licence) => [licence, licence] as const),
    ...entries
      .filter(({ EnId }) => optedOut.has(EnId))
      .map((entry) => [folded(entry.EnCode), archerName(entry)] as const),
  ])
  const still: Record<OnlinePlace, string[]> = { live: [], results: [], book: [] }
  for (const [licence, name] of people) for (const place of placesOf(licence)) still[place].push(name)
  return still
}
