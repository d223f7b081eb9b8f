import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import type { EntriesRow, EventsRow, PhotosRow } from '../../db/schema'
import { matching, type RowValues } from '../../db/statements'
import { type Fields, recordOf } from '../../records'
import { bytesToBase64, ianseoImageBytes } from '../images'
import { archerName, licenceOf, placeLabel, writePlace } from '../names'
import { splitArguments } from '../operations/arguments'
import { subOf, teamOf } from '../ranking/team-key'
import { optOutParameter, PRIVACY_MODULE } from '../registrations/entry-privacy'
import { createParticipantsStore } from '../registrations/participants.store'
import { descendantsOf } from '../rules/classification-events'
import { entrantOf } from '../run-archery/race-rows'
import { ownRaces } from '../run-archery/relay-rows'
import { ownedByEntry } from '../tournaments/tournament-references'
import { matchOf, raceOf } from './contests'
import { type Call, operationOf } from './journal'
import { archersNamed, eventNamed, teamNamed } from './named'
import type { Asked, Subject } from './subject'

const ARCHERS = ['QuId', 'EnId', 'enId', 'enIds', 'entryId', 'qualificationId', 'athlete', 'indId', 'members']
const MOST_NAMED = 3

/** The archers whom a value names. What stood there before names nobody. */
function archersIn(value: unknown, name = ''): number[] {
  if (typeof value === 'number') return ARCHERS.includes(name) && value > 0 ? [value] : []
  if (Array.isArray(value)) return value.flatMap((item) => archersIn(item, name))
  return Object.entries(recordOf(value)).flatMap(([own, item]) => (own === 'was' ? [] : archersIn(item, own)))
}

/** The archer whom the registration desk names by his licence, or by # and the id of an entry without one. */
async function archerAtDesk(db: Database, { tournamentId, params, sent }: Asked): Promise<number[]> {
  const person = params.personKey ?? sent.person
  if (typeof person !== 'string') return []
  if (person.startsWith('#')) return [Number(person.slice(1))]
  const sql = 'SELECT EnId FROM Entries WHERE EnTournament = ? AND UPPER(TRIM(EnCode)) = ? ORDER BY EnId LIMIT 1'
  return (await db.query<{ EnId: number }>(sql, [tournamentId, person])).map(({ EnId }) => EnId)
}

/** Tables of an archer's rows that are left out: ranks follow from the others, and his photo is many times as long. */
const UNREAD = ['Photos', 'Individuals', 'QualOldPositions']

/** An archer's rows, with his races and whether he opposes the publication of results. */
async function rowsOf(db: Database, id: number): Promise<Subject['archer']> {
  const [entry] = await db.query<EntriesRow>('SELECT * FROM Entries WHERE EnId = ?', [id])
  if (!entry) return
  const rows: Record<string, RowValues[]> = { Entries: [{ ...entry }] }
  const owned = Object.entries(ownedByEntry).map(([table, column]) => [table, { [column]: id }] as const)
  const own = {
    ...Object.fromEntries(owned.filter(([table]) => !UNREAD.includes(table))),
    ...ownRaces(entry.EnTournament, id),
    ModulesParameters: { MpModule: PRIVACY_MODULE, MpParameter: optOutParameter(id), MpValue: '1' },
  }
  for (const [table, key] of Object.entries(own)) {
    const sql = `SELECT * FROM ${table} WHERE ${matching(key)}`
    const found = await db.query<RowValues>(sql, Object.values(key)).catch(noneWhereMissing)
    if (found.length) rows[table] = found
  }
  return rows
}

/** A subject with the archer's photo, as the text that Ianseo makes of it. */
export async function withPhoto(db: Database, subject: Subject): Promise<Subject> {
  const { archer } = subject
  if (!archer || archer.Photos) return subject
  const [photo] = await db.query<PhotosRow>('SELECT * FROM Photos WHERE PhEnId = ?', [archer.Entries![0]!.EnId!])
  const image = photo && ianseoImageBytes(photo.PhPhoto)
  return image ? { ...subject, archer: { ...archer, Photos: [{ ...photo, PhPhoto: bytesToBase64(image) }] } } : subject
}

/** Who is to stand where in a session, as far as a change says so. */
function movesIn({ path, params, sent }: Asked): { session: number; moves: readonly Required<Place>[] } | undefined {
  if (Array.isArray(sent.moves)) return { session: Number(sent.session), moves: sent.moves }
  const [session, target, letter] = path.endsWith('/assign')
    ? [sent.session, sent.target, sent.letter]
    : [sent.QuSession ?? sent.session, sent.QuTarget ?? sent.targetNo, sent.QuLetter ?? sent.targetLetter]
  const QuId = Number(params.qualificationId ?? sent.qualificationId)
  if (!QuId || target === undefined) return
  return { session: Number(session), moves: [{ QuId, QuTarget: Number(target), QuLetter: String(letter ?? '') }] }
}
type Place = { QuId: number; QuTarget: number; QuLetter: string }

/** Who holds the places that a change gives away, and those of the archers who get them. */
async function placesOf(db: Database, asked: Asked): Promise<Fields> {
  const wanted = movesIn(asked)
  if (!wanted) return {}
  const standing = await db.query<Place & Parameters<typeof archerName>[0]>(
    `SELECT QuId, QuTarget, QuLetter, EnFirstName, EnName, EnCode FROM Entries JOIN Qualifications ON QuId = EnId
     WHERE EnTournament = ? AND QuSession = ?`,
    [asked.tournamentId, wanted.session],
  )
  const movers = standing.filter(({ QuId }) => wanted.moves.some((move) => move.QuId === QuId))
  const places = [
    ...wanted.moves.map(({ QuTarget, QuLetter }) => writePlace(QuTarget, QuLetter)),
    ...movers.map(placeLabel),
  ]
  const holdersOf = (place: string) => standing.filter((one) => placeLabel(one) === place).map(archerName)
  return Object.fromEntries(places.filter(Boolean).map((place) => [place, holdersOf(place).join(', ')]))
}

/** What is kept of an archer besides, as far as a change is about that, with his clubs by their names. */
async function detailsOf(db: Database, { path, tournamentId, params, sent }: Asked): Promise<Fields> {
  if (!path.endsWith('/participants/#enId')) return {}
  const store = createParticipantsStore(db)
  const details = await store.details(tournamentId, Number(params.enId)).catch(() => ({}))
  const clubs = new Map((await store.clubs(tournamentId)).map(({ code, nameComplete }) => [code, nameComplete]))
  const touched = Object.entries(details).filter(([name]) => name in sent)
  return Object.fromEntries(
    touched.map(([name, value]) => [name, (/^club/.test(name) && clubs.get(String(value))) || value]),
  )
}

/** What was shot, as far as a change is about that. */
function scoresOf(row: RowValues = {}, { path, sent }: Asked): Fields {
  const distance = sent.serie ?? sent.distance
  const columns = distance
    ? ['Score', 'Gold', 'Xnine'].map((column) => `QuD${distance}${column}`)
    : path.endsWith('/tie-breaks')
      ? ['QuGold', 'QuXnine', 'QuTieBreak']
      : path.includes('/beursault')
        ? ['QuScore', 'QuHits', 'QuGold']
        : Object.keys(sent)
  return Object.fromEntries(
    columns.filter((column) => column !== 'QuId' && column in row).map((name) => [name, row[name]]),
  )
}

/** The events that are drawn together with the one whose bracket a change names. */
async function eventsBelow(db: Database, { path, tournamentId, params }: Asked): Promise<string[] | undefined> {
  if (!path.includes('brackets/:code')) return
  const events = await db.query<Pick<EventsRow, 'EvCode' | 'EvCodeParent'>>(
    'SELECT EvCode, EvCodeParent FROM Events WHERE EvTournament = ? AND EvTeamEvent = ?',
    [tournamentId, path.includes('/team-brackets') ? 1 : 0],
  )
  return descendantsOf({ EvCode: String(params.code) }, events).map(({ EvCode }) => EvCode)
}

/** Reads what a change is about. */
export async function subjectOf(db: Database, call: Call): Promise<Subject> {
  const operation = operationOf(call)
  if (!operation) return { who: '', values: {} }
  const { params, sent: given } = splitArguments(operation, call.args)
  const sent = recordOf(given)
  const asked = { path: operation.path, params, sent, tournamentId: Number(params.tournamentId ?? sent.tournamentId) }
  const match = await matchOf(db, asked)
  if (match) return match
  const race = await raceOf(db, asked)
  if (race && Number(params.team)) return race
  if (race) return { ...race, archer: await rowsOf(db, entrantOf(String(params.key)).entry) }

  const archers = [...new Set([...archersIn([params, sent]), ...(await archerAtDesk(db, asked))])]
  const names = await archersNamed(db, archers.slice(0, MOST_NAMED))
  if (archers.length > MOST_NAMED) names.push(`+${archers.length - MOST_NAMED}`)
  const club = Number(params.clubId ?? sent.teamId ?? (params.teamKey && teamOf(Number(params.teamKey))))
  if (club) names.push(...(await teamNamed(db, club, params.teamKey ? subOf(Number(params.teamKey)) : 0)))
  const archer = archers.length === 1 ? await rowsOf(db, archers[0]!) : undefined
  const [scores] = archer?.Qualifications ?? []
  if (!names.length)
    names.push(...(await eventNamed(db, asked.tournamentId, params.code ?? params.event ?? sent.eventCode)))
  // Ceremonies are named by the code of their event, and what follows it.
  const what = [
    ...[sent.name, recordOf(sent.was).name, recordOf(recordOf(sent.payment).payer).label],
    ...[String(sent.key ?? '').split('|')[0], names.length ? '' : licenceOf(String(sent.archerCode ?? ''))],
  ].find((text) => typeof text === 'string' && text)
  const who = [what, names.join(', ')].filter(Boolean).join(' · ')
  const others = { ...(await placesOf(db, asked)), ...(await detailsOf(db, asked)) }
  if (Object.keys(others).length) return { who, values: others, archer }
  const values = scoresOf(scores, asked)
  const isShot = Object.keys(values).length > 0
  const stamp = isShot ? ({ time: String(scores!.QuTimestamp), clock: 'database' } as const) : undefined
  return { who, values, stamp, archer, below: await eventsBelow(db, asked) }
}
