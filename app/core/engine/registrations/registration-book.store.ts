import { groupBy } from '../../collections'
import type { Database, Statement } from '../../db/database'
import { deleteFound } from '../../db/deletion'
import { folded } from '../../db/folded'
import { rememberIds, takeIds } from '../../db/ids'
import { rowOf } from '../../db/rows'
import { type Table, ZERO_DATE_TIME } from '../../db/schema'
import { Countries, Entries } from '../../db/schema/participants'
import { Qualifications } from '../../db/schema/qualification'
import { deleteRows, insertRows, type RowValues, updateRows, upsertRow } from '../../db/statements'
import { fitRows } from '../../db/table-columns'
import { notFound } from '../../errors'
import type { Fields } from '../../records'
import { optedOutEntries, optOutParameter, PRIVACY_MODULE } from '../entries/entry-privacy'
import { isBlocked, LOCK_BITS, lockedError } from '../locks/locks'
import { readLicences } from '../lookup/licences'
import { rankingLock, recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { valuesIn } from '../rules/rule-edit'
import { createSettingsStore } from '../settings/settings.store'
import { ownedByEntry } from '../tournaments/tournament-references'
import type { CategoryRules, ClassRule, DivisionRule, FaceRule } from './eligibility'
import { PARTICIPATION_COLUMNS } from './participation-flags'
import { ENTRY_COLUMNS, PLACE_COLUMNS, type Registration, SCORE_COLUMNS, type SessionPlaces } from './registration'
import { type Club, type RegistrationBook, UNSTORED } from './registration-book'

export const readSessionPlaces = (db: Database, tournamentId: number) =>
  db.query<SessionPlaces>(
    `SELECT SesOrder, SesName, SesTar4Session, SesAth4Target, SesFirstTarget
     FROM Session WHERE SesTournament = ? AND SesType = 'Q' ORDER BY SesOrder`,
    [tournamentId],
  )

/** The choices that a competition's rules leave, in the order in which they are offered. */
export const readCategoryRules = async (db: Database, tournamentId: number) =>
  ({
    classes: await db.query<ClassRule>(
      `SELECT ClId, ClDescription, ClSex, ClAgeFrom, ClAgeTo, ClValidClass, ClDivisionsAllowed
     FROM Classes WHERE ClTournament = ? ORDER BY ClViewOrder, ClId`,
      [tournamentId],
    ),
    divisions: await db.query<DivisionRule>(
      'SELECT DivId, DivDescription FROM Divisions WHERE DivTournament = ? AND DivAthlete = 1 ORDER BY DivViewOrder, DivId',
      [tournamentId],
    ),
    targetFaces: await db.query<FaceRule>(
      `SELECT TfId, TfName, TfClasses, TfRegExp, TfDefault
     FROM TargetFaces WHERE TfTournament = ? ORDER BY TfDefault DESC, TfId`,
      [tournamentId],
    ),
  }) satisfies CategoryRules

/** A competition's registrations as they are stored. */
async function readBook(db: Database, tournamentId: number, archerCodes: readonly string[]): Promise<RegistrationBook> {
  const columns = [...ENTRY_COLUMNS, ...PLACE_COLUMNS, ...SCORE_COLUMNS].join(', ')
  const registrations = await db.query<Registration>(
    `SELECT ${columns} FROM Entries JOIN Qualifications ON QuId = EnId WHERE EnTournament = ? ORDER BY EnId`,
    [tournamentId],
  )
  return {
    ...(await readCategoryRules(db, tournamentId)),
    tournamentId,
    sessions: await readSessionPlaces(db, tournamentId),
    clubs: await db.query<Club>(
      'SELECT CoId, CoCode, CoName, CoNameComplete, CoIocCode FROM Countries WHERE CoTournament = ? ORDER BY CoId',
      [tournamentId],
    ),
    registrations,
    archers: groupBy(registrations, ({ EnCode }) => folded(EnCode)),
    licences: await readLicences(db, archerCodes),
    optedOut: optedOutEntries(await createSettingsStore(db, PRIVACY_MODULE, tournamentId).getAllSettings()),
  }
}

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

const partOf = (row: object, columns: readonly string[]): RowValues =>
  Object.fromEntries(Object.entries(row).filter(([column]) => columns.includes(column)))

/** What has changed of a registration, with the stamps that Ianseo's own pages look for. */
function updatesOf(id: number, changes: RowValues, now: string): Statement[] {
  const [entry, place] = [partOf(changes, ENTRY_COLUMNS), partOf(changes, PLACE_COLUMNS)]
  const isPlaced = Object.keys(place).length > 0
  const stamps = { QuBacknoPrinted: ZERO_DATE_TIME, QuTimestamp: now }
  return [
    updateRows('Entries', { ...entry, EnTimestamp: now, EnMainInfoUpdate: now }, { EnId: id }),
    ...(isPlaced ? [updateRows('Qualifications', { ...place, ...stamps }, { QuId: id })] : []),
  ]
}

/** Texts as MariaDB would cut them by itself, and SQLite would not. */
const fitted = (table: Table, row: object) => valuesIn(table, Object.keys(table), row as Fields)

async function insertions(
  db: Database,
  { tournamentId }: RegistrationBook,
  registrations: readonly Registration[],
  clubs: readonly Club[],
  now: string,
) {
  const stamps = { EnLueTimeStamp: now, EnTimestamp: now, EnMainInfoUpdate: now, QuTimestamp: now }
  const rows = registrations.map((registration) => ({ ...registration, QuId: registration.EnId, ...stamps }))
  const inserted = async (name: string, table: Table, rows: readonly object[]) =>
    rows.length
      ? insertRows(
          name,
          await fitRows(
            db,
            name,
            rows.map((row) => fitted(table, row)),
          ),
        )
      : []
  return [
    ...(await inserted(
      'Countries',
      Countries,
      clubs.map((club) => rowOf(Countries, { ...club, CoTournament: tournamentId })),
    )),
    ...(await inserted('Entries', Entries, rows)),
    ...(await inserted('Qualifications', Qualifications, rows)),
  ]
}

const choiceOf = ({ dialect }: Database, { tournamentId, optedOut }: RegistrationBook, id: number) =>
  upsertRow(
    dialect,
    'ModulesParameters',
    {
      MpModule: PRIVACY_MODULE,
      MpParameter: optOutParameter(id),
      MpTournament: tournamentId,
      MpValue: String(Number(optedOut.has(id))),
    },
    ['MpModule', 'MpParameter', 'MpTournament'],
  )

/** Removes what is nothing without its archer. */
async function remove(db: Database, { tournamentId }: RegistrationBook, id: number) {
  for (const [table, column] of Object.entries(ownedByEntry)) await deleteFound(db, deleteRows(table, { [column]: id }))
  await db.transaction([
    deleteRows('Entries', { EnId: id }),
    deleteRows('ModulesParameters', {
      MpModule: PRIVACY_MODULE,
      MpParameter: optOutParameter(id),
      MpTournament: tournamentId,
    }),
  ])
}

/** What stood in the book before it was changed. */
interface Before {
  registrations: ReadonlyMap<number, Registration>
  clubs: ReadonlySet<Club>
  optedOut: ReadonlySet<number>
}

/** Writes what has changed, and answers whether ranks may follow from it. */
async function write(db: Database, book: RegistrationBook, before: Before, now: string): Promise<boolean> {
  const removed = new Set(before.registrations.keys())
  const added: Registration[] = []
  const updates: Statement[] = []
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
    updates.push(...updatesOf(id, Object.fromEntries(changes), now))
    isRanked ||= changes.some(([column]) => RANKED.includes(column))
  }
  const choices = book.registrations
    .filter(({ EnId }) => book.optedOut.has(EnId) !== before.optedOut.has(EnId))
    .map(({ EnId }) => choiceOf(db, book, EnId))

  if (removed.size) await rememberIds(db)
  for (const id of removed) await remove(db, book, id)
  const newClubs = book.clubs.filter((club) => !before.clubs.has(club))
  const inserted = await insertions(db, book, added, newClubs, now)
  const statements = [...inserted, ...updates, ...choices]
  if (statements.length) await db.transaction(statements)
  return isRanked || added.length > 0 || removed.size > 0
}

const hasShot = ({ QuScore, QuHits, QuIrmType }: Registration) => Boolean(QuScore || QuHits || QuIrmType)

/**
 * Changes a competition's registrations: `change` gets them as they are stored, and may change all that is in the book.
 * All is written, or nothing, and nobody else registers, places or scores anybody meanwhile. Where somebody has shot,
 * the ranks follow. Name the archers who may be new, whose licences are read.
 */
export const changeRegistrations = <Result>(
  db: Database,
  tournamentId: number,
  change: (book: RegistrationBook, db: Database) => Result | Promise<Result>,
  archerCodes: readonly string[] = [],
): Promise<Result> =>
  db.exclusive(async (db) => {
    const [tournament] = await db.query<{ ToBlock: number; now: string }>(
      'SELECT ToBlock, CURRENT_TIMESTAMP AS now FROM Tournament WHERE ToId = ?',
      [tournamentId],
    )
    if (!tournament) throw notFound('Tournament not found')
    // It may have been locked since the request was let in.
    if (isBlocked(tournament.ToBlock, LOCK_BITS.participant)) throw lockedError(LOCK_BITS.participant)

    const book = await readBook(db, tournamentId, archerCodes)
    const before = {
      registrations: new Map(book.registrations.map((registration) => [registration.EnId, { ...registration }])),
      clubs: new Set(book.clubs),
      optedOut: new Set(book.optedOut),
    }
    const result = await change(book, db)
    await numberNewOnes(db, book)
    const isRanked = await write(db, book, before, tournament.now)
    if (isRanked && [...before.registrations.values()].some(hasShot))
      await recomputeQualificationRanking(db, tournamentId)
    return result
  }, rankingLock(tournamentId))
