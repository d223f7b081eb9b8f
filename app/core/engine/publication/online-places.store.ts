import type { Database } from '../../db/database'
import type { EntriesRow } from '../../db/schema'
import { archerName } from '../names'
import { formerPeople, knownBy } from '../registrations/entry-privacy'
import { readOppositions } from '../registrations/entry-privacy.store'
import { parametersOf, parameterTexts } from '../settings/parameters'
import { SETTINGS_MODULE_NAME } from '../settings/settings-place'
import { LIVE_MODULE } from './live-link'
import { ONLINE_PLACES, type OnlinePlace, type OnlineState, type Published } from './online-places'

type Person = Parameters<typeof knownBy>[0]

/** What is known of a place. */
interface Note {
  /** All whom it names, as `knownBy` gives them: an entry may be gone by the time that its archer opposes it. */
  people: readonly string[]
  version: number
}

/** Something may be there that nobody has confirmed. */
const UNKNOWN = 1

const notesOf = (db: Database, tournamentId: number) =>
  parametersOf(db, 'MarwenPublished', tournamentId, JSON.stringify)

/** What earlier versions have put online names everybody, as far as anybody knows. */
async function formerPlaces(db: Database, tournamentId: number): Promise<OnlinePlace[]> {
  const token = `resultsSync.token.${tournamentId}`
  const live = await parameterTexts(db, LIVE_MODULE, tournamentId).read({ only: ['LastPublishAt'] })
  const links = await parameterTexts(db, SETTINGS_MODULE_NAME, 0).read({ only: [token] })
  return [...(live.LastPublishAt ? (['live'] as const) : []), ...(links[token] ? (['results'] as const) : [])]
}

async function readNotes(db: Database, tournamentId: number) {
  const notes = await notesOf(db, tournamentId).read()
  const former = await formerPlaces(db, tournamentId)
  return ONLINE_PLACES.map((place) => {
    const { people = [], version = 0 } = notes.map<Partial<Note>>(place)
    const isKnown = place in notes.texts
    return {
      place,
      version,
      names: (person: Person) => (isKnown ? people.includes(knownBy(person)) : former.includes(place)),
    }
  })
}

/** The places that name somebody. */
export const readNamedOnline = async (db: Database, tournamentId: number, person: Person) =>
  (await readNotes(db, tournamentId)).filter(({ names }) => names(person)).map(({ place }) => place)

const readEntries = (db: Database, tournamentId: number) =>
  db.query<Person & Pick<EntriesRow, 'EnId'>>(
    'SELECT EnId, EnCode, EnFirstName, EnName FROM Entries WHERE EnTournament = ?',
    [tournamentId],
  )

/** Keeps what stands online, for when something of it changes. Call it within a transaction. */
export async function notePublished(db: Database, tournamentId: number, published: Published) {
  const { place, entries, version, isSure } = published
  const notes = notesOf(db, tournamentId)
  const before = (await notes.read()).map<Partial<Note>>(place)
  const ids = new Set(entries)
  const named = (await readEntries(db, tournamentId)).filter(({ EnId }) => ids.has(EnId))
  const people = named.map(knownBy)
  const note: Note = isSure
    ? { people, version }
    : { people: [...new Set([...(before.people ?? []), ...people])], version: before.version || UNKNOWN }
  await db.transaction([notes.set(place, note)])
}

/** How all places stand, from the version that the results have by now. */
export async function readOnline(
  db: Database,
  tournamentId: number,
  versions: Readonly<Record<OnlinePlace, number>>,
): Promise<Record<OnlinePlace, OnlineState>> {
  const { optedOut, formerOpponents } = await readOppositions(db, tournamentId)
  const entries = optedOut.size ? await readEntries(db, tournamentId) : []
  const opposed = [...formerPeople(formerOpponents), ...entries.filter(({ EnId }) => optedOut.has(EnId))]
  const notes = await readNotes(db, tournamentId)
  const states = notes.map(({ place, version, names }) => {
    const named = [...new Set(opposed.filter(names).map(archerName))]
    return [place, { named, isOutdated: version !== 0 && version !== versions[place] }]
  })
  return Object.fromEntries(states)
}
