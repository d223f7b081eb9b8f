import { inSlices } from '../../collections'
import type { Database, Statement } from '../../db/database'
import { deleteFound } from '../../db/deletion'
import { rememberIds, takeIds } from '../../db/ids'
import { rowOf } from '../../db/rows'
import { type Table, ZERO_DATE_TIME } from '../../db/schema'
import { Countries, Entries } from '../../db/schema/participants'
import { Qualifications } from '../../db/schema/qualification'
import { deleteRows, insertRows, placeholders, type RowValues, updateRows } from '../../db/statements'
import { tableColumns } from '../../db/table-columns'
import type { Fields } from '../../records'
import { AT_ONCE, inTurns, othersTurn } from '../../turns'
import { withoutMarksOfMoved } from '../badges/people.store'
import { archerName, buildOdfShortname } from '../names'
import { valuesIn } from '../rules/rule-edit'
import { withoutRunner } from '../run-archery/relay-rows'
import { ownedByEntry } from '../tournaments/tournament-references'
import { formerPeople, knownBy } from './entry-privacy'
import { formerChoice, publicationChoice, withoutChoice } from './entry-privacy.store'
import { PARTICIPATION_COLUMNS } from './participation-columns'
import { ENTRY_COLUMNS, PLACE_COLUMNS, type Registration } from './registration'
import { type Club, type RegistrationBook, UNSTORED } from './registration-book'

/** Takes ids for those who have none yet, the last of whom is given. Answers the id by which each one is stored. */
async function idsFor(db: Database, table: 'Entries' | 'Countries', last = 0): Promise<(id: number) => number> {
  const first = last < UNSTORED ? 0 : await takeIds(db, table, last - UNSTORED + 1)
  return (id) => (id < UNSTORED ? id : first + id - UNSTORED)
}

async function numberNewOnes(db: Database, { registrations, clubs, optedOut }: RegistrationBook) {
  const clubId = await idsFor(db, 'Countries', clubs.at(-1)?.CoId)
  const entryId = await idsFor(db, 'Entries', registrations.at(-1)?.EnId)
  for (const club of clubs) club.CoId = clubId(club.CoId)
  for (const registration of registrations) {
    registration.EnId = entryId(registration.EnId)
    for (const column of ['EnCountry', 'EnCountry2', 'EnCountry3'] as const) {
      registration[column] = clubId(registration[column])
    }
  }
  for (const id of [...optedOut].filter((id) => id >= UNSTORED)) {
    optedOut.delete(id)
    optedOut.add(entryId(id))
  }
}

/** Whatever decides about somebody's ranks, or those of a team. */
const RANKED: readonly string[] = [
  ...['EnDivision', 'EnClass', 'EnSubClass', 'EnStatus', 'EnCountry', 'EnCountry2', 'EnCountry3', 'EnSubTeam'],
  ...Object.values(PARTICIPATION_COLUMNS),
]

/** What badges and bibs show of somebody, besides the place: those that are printed are out of date with any other. */
const ON_CARDS = ['EnCode', 'EnFirstName', 'EnName', 'EnCountry', 'EnDivision', 'EnClass']

const partOf = (row: object, columns: readonly string[]): RowValues =>
  Object.fromEntries(Object.entries(row).filter(([column]) => columns.includes(column)))

/** Made of both names, whichever of them changes. */
const odfName = ({ EnFirstName, EnName }: Registration) => ({ EnOdfShortname: buildOdfShortname(EnFirstName, EnName) })

/** What has changed of a registration, with the stamps that Ianseo's own pages look for. */
function updatesOf(registration: Registration, changes: RowValues, now: string): Statement[] {
  const id = registration.EnId
  const isRenamed = 'EnFirstName' in changes || 'EnName' in changes
  const entry = fitted(Entries, { ...partOf(changes, ENTRY_COLUMNS), ...(isRenamed && odfName(registration)) })
  const place = partOf(changes, PLACE_COLUMNS)
  const isPlaced = Object.keys(place).length > 0
  const isOnCards = ON_CARDS.some((column) => column in changes)
  const badge = isOnCards && { EnBadgePrinted: ZERO_DATE_TIME }
  const bib = (isPlaced || isOnCards) && { QuBacknoPrinted: ZERO_DATE_TIME }
  return [
    updateRows('Entries', { ...entry, ...badge, EnTimestamp: now, EnMainInfoUpdate: now }, { EnId: id }),
    ...(bib ? [updateRows('Qualifications', { ...place, ...bib, QuTimestamp: now }, { QuId: id })] : []),
  ]
}

/** Texts as MariaDB would cut them by itself, and SQLite would not. */
const fitted = (table: Table, row: object) => valuesIn(table, Object.keys(table), row as Fields)

/** Inserts what is new: with the defaults of all other columns, as far as this database has them. */
async function insertions(db: Database, name: string, table: Table, rows: readonly object[]): Promise<Statement[]> {
  const [first] = rows
  if (!first) return []
  const given = Object.keys(table).filter((column) => column in first)
  const present = new Set((await tableColumns(db, name)).map((column) => column.name))
  // SQLite fills the others itself, and far quicker. Ianseo's own tables on MariaDB have columns without a default.
  const others = db.dialect === 'sqlite' ? {} : rowOf(table, {})
  const statements: Statement[] = []
  for (const some of inSlices(rows, AT_ONCE)) {
    if (statements.length) await othersTurn()
    const written = some.map((row) => ({ ...others, ...valuesIn(table, given, row as Fields) }))
    const columns = Object.keys(written[0]!).filter((column) => present.has(column))
    statements.push(...insertRows(name, written, columns))
  }
  return statements
}

/** The rows that the qualification lacks for these entries. */
async function missingAmong(db: Database, entries: readonly number[]) {
  const sql = `SELECT QuId FROM Qualifications WHERE QuId IN (${placeholders(entries)})`
  const stored = entries.length ? await db.query<{ QuId: number }>(sql, entries) : []
  const known = new Set(stored.map(({ QuId }) => QuId))
  return entries.filter((id) => !known.has(id)).map((QuId) => ({ QuId }))
}

/** Removes what is nothing without its archer. */
async function remove(db: Database, { tournamentId }: RegistrationBook, id: number) {
  for (const [table, column] of Object.entries(ownedByEntry)) await deleteFound(db, deleteRows(table, { [column]: id }))
  await db.transaction([
    deleteRows('Entries', { EnId: id }),
    withoutChoice(db, tournamentId, id),
    ...withoutRunner(tournamentId, id),
  ])
}

/** Badges belong to a club's code, and go with it unless another one stands there. `codes` has the new one by the old. */
async function movedBadges(db: Database, tournamentId: number, codes: ReadonlyMap<string, string>) {
  if (!codes.size) return []
  const badges = await db.query<{ FlCode: string }>('SELECT FlCode FROM Flags WHERE FlTournament = ?', [tournamentId])
  const taken = new Set(badges.map(({ FlCode }) => FlCode))
  return [...codes]
    .filter(([before, code]) => taken.has(before) && !taken.has(code))
    .map(([FlCode, code]) => updateRows('Flags', { FlCode: code }, { FlTournament: tournamentId, FlCode }))
}

/** What stood in the book before it was changed. */
export interface BookBefore {
  registrations: ReadonlyMap<number, Registration>
  /** With their codes. */
  clubs: ReadonlyMap<Club, string>
  optedOut: ReadonlySet<number>
  formerOpponents: ReadonlyMap<string, string>
}

/** Who opposes publication still does so when he comes back: until then, his licence stands for him, or his name. */
function followOpponents(db: Database, book: RegistrationBook, before: BookBefore): Statement[] {
  const { registrations, optedOut, formerOpponents } = before
  const standing = new Set(book.registrations.map(({ EnId }) => EnId))
  const present = new Set(book.registrations.map(knownBy))
  const left = [...registrations.values()].filter(
    (one) => one.EnCode && optedOut.has(one.EnId) && !standing.has(one.EnId) && !present.has(knownBy(one)),
  )
  const opposed = new Set(formerPeople(book.formerOpponents).map(knownBy))
  const back = formerPeople(formerOpponents).filter((one) => present.has(knownBy(one)))
  for (const one of book.registrations) if (opposed.has(knownBy(one))) book.optedOut.add(one.EnId)
  return [
    ...left.map((one) => formerChoice(db, book.tournamentId, one.EnCode, archerName(one))),
    ...back.map(({ EnCode }) => formerChoice(db, book.tournamentId, EnCode)),
  ]
}

/** Writes what has changed, and answers whether ranks may follow from it. Whoever is new has a real id from then on. */
export async function writeRegistrationBook(
  db: Database,
  book: RegistrationBook,
  before: BookBefore,
  now: string,
): Promise<boolean> {
  await numberNewOnes(db, book)
  const removed = new Set(before.registrations.keys())
  const added: Registration[] = []
  const updates: Statement[] = []
  /** Who was in no session, and may have no row there. */
  const joining: number[] = []
  const moved: number[] = []
  let isRanked = false
  for (const registration of book.registrations) {
    const id = registration.EnId
    const stored = before.registrations.get(id)
    if (!stored) {
      added.push(registration)
      continue
    }
    removed.delete(id)
    const changes = Object.entries(registration).filter(
      ([column, value]) => stored[column as keyof Registration] !== value,
    )
    if (!changes.length) continue
    updates.push(...updatesOf(registration, Object.fromEntries(changes), now))
    if (!stored.QuSession && registration.QuSession) joining.push(id)
    if (PLACE_COLUMNS.some((column) => stored[column] !== registration[column])) moved.push(id)
    isRanked ||= changes.some(([column]) => RANKED.includes(column))
  }
  const opponents = followOpponents(db, book, before)
  const choices = book.registrations
    .filter(({ EnId }) => book.optedOut.has(EnId) !== before.optedOut.has(EnId))
    .map(({ EnId }) => publicationChoice(db, book.tournamentId, EnId, book.optedOut.has(EnId)))

  if (removed.size) await rememberIds(db)
  for (const id of removed) await remove(db, book, id)
  const clubs = book.clubs.filter((club) => !before.clubs.has(club))
  const recoded = book.clubs.filter((club) => !clubs.includes(club) && before.clubs.get(club) !== club.CoCode)
  const stamps = { EnTimestamp: now, EnMainInfoUpdate: now, EnLueTimeStamp: now, QuTimestamp: now }
  const rows = await inTurns(added, (registration) => ({
    ...registration,
    ...stamps,
    EnTournament: book.tournamentId,
    ...odfName(registration),
    QuId: registration.EnId,
  }))
  const statements = [
    // A new club may have the code that another one leaves.
    ...recoded.map(({ CoId, CoCode }) => updateRows('Countries', { CoCode }, { CoId })),
    ...(await movedBadges(
      db,
      book.tournamentId,
      new Map(recoded.map((club) => [before.clubs.get(club)!, club.CoCode])),
    )),
    ...(await insertions(
      db,
      'Countries',
      Countries,
      clubs.map((club) => ({ ...club, CoTournament: book.tournamentId })),
    )),
    ...(await insertions(db, 'Entries', Entries, rows)),
    ...(await insertions(db, 'Qualifications', Qualifications, rows)),
    ...(await insertions(db, 'Qualifications', Qualifications, await missingAmong(db, joining))),
    ...updates,
    ...inSlices(moved, AT_ONCE).map(withoutMarksOfMoved),
    ...choices,
    ...opponents,
  ]
  if (statements.length) await db.transaction(statements)
  return isRanked || added.length > 0 || removed.size > 0 || joining.length > 0
}
