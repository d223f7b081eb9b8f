/*
 * Reads and changes the badges, bibs, zone colours, photos and gates of a tournament, with the
 * tournament id passed to each store method. The methods run inside db.exclusive; those that write
 * also name a lock made from the tournament id. Edits of models, categories and zone names go
 * through one helper, which works out statements from the stored rows, runs them as one
 * transaction and answers with the state read afresh. Before overwriting, several of them hand the
 * stored values and the caller's `was` to requireSeen. A printed mark is a date in EnBadgePrinted
 * or QuBacknoPrinted, and ZERO_DATE_TIME takes it away again.
 */
import type { Database, Statement } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import { folded } from '../../db/folded'
import { rowOf } from '../../db/rows'
import { type EntriesRow, type TournamentRow, ZERO_DATE_TIME } from '../../db/schema'
import { AccColors } from '../../db/schema/accreditation'
import { insertRows, placeholders, updateRows, upsertRow } from '../../db/statements'
import { codedError, notFound } from '../../errors'
import { ianseoImageDataUri } from '../images'
import { type Change, requireSeen } from '../operations/seen'
import { rankingLock } from '../ranking/qualification-ranking.store'
import { type CardType, cardTypeOf, isCardType } from './card-options'
import {
  areaNamesOf,
  type CardInput,
  type CardModel,
  cardRemoval,
  cardStatements,
  findCard,
  readCards,
  withChange,
} from './cards.store'
import { areaColumn, type BadgeCategory, DEFAULT_AREAS, readCategories } from './categories'
import { hex } from './colors'
import { type GateScan, readGate, scanBadge } from './gate.store'
import { cardFor, identityOf, isUpToDate, type Person, type Shown, zonesOf } from './people'
import { type PeopleChoice, readPeople } from './people.store'

const LONGEST_CODE = 10
const LONGEST_AREA = 30
/**
 * Counts characters of base64 text, not bytes of the picture: 1,400,000 characters hold about
 * 1,050,000 bytes. A longer photo is refused, while codes and zone names that are too long are
 * cut.
 */
const LONGEST_PHOTO = 1_400_000

async function readAreaNames(db: Database, tournamentId: number): Promise<string[]> {
  const stored = await areaNamesOf(db, tournamentId).read()
  // Going through the defaults fixes the length of the list, so a zone's place in it serves as its
  // number elsewhere. Names that are absent or blank fall back to the default of the same place.
  return DEFAULT_AREAS.map((name, zone) => String(stored[zone] ?? '').trim() || name)
}

async function readFigures(db: Database, tournamentId: number) {
  // The fragment goes into the statement as it is, so it must be a constant with exactly one
  // placeholder, that of the tournament.
  const count = async (sql: string) => {
    const [row] = await db.query<{ count: number }>(`SELECT COUNT(*) AS count FROM ${sql}`, [tournamentId])
    return Number(row!.count)
  }
  const [people, photos, printed] = await Promise.all([
    count('Entries WHERE EnTournament = ?'),
    count('Entries JOIN Photos ON PhEnId = EnId WHERE EnTournament = ? AND LENGTH(PhPhoto) > 0'),
    // Neither empty nor a zero in any of its spellings.
    count("Entries WHERE EnTournament = ? AND EnBadgePrinted > '1000-01-01 00:00:00'"),
  ])
  return { people, photos, printed }
}

async function readState(db: Database, tournamentId: number) {
  const [[tournament], cards, categories, areaNames, stats] = await Promise.all([
    db.query<Pick<TournamentRow, 'ToCode' | 'ToName' | 'ToImgL'>>(
      'SELECT ToCode, ToName, ToImgL FROM Tournament WHERE ToId = ?',
      [tournamentId],
    ),
    readCards(db, tournamentId),
    readCategories(db, tournamentId),
    readAreaNames(db, tournamentId),
    readFigures(db, tournamentId),
  ])
  // An unknown tournament is no error here: its code and name come out as empty strings.
  return {
    tourCode: tournament?.ToCode ?? '',
    compName: tournament?.ToName ?? '',
    logo: ianseoImageDataUri(tournament?.ToImgL),
    cards,
    categories,
    areaNames,
    stats,
  }
}
export type AccreditationState = Awaited<ReturnType<typeof readState>>

/** Colour and zones of a category. What is left out stays, so do the zones that `areas` does not name. */
export type CategoryChange = Change<
  Partial<Omit<BadgeCategory, 'areas'>> & { areas?: readonly boolean[] | Readonly<Record<number, boolean>> }
>

/**
 * Stands in for the stored row of a category that has none yet, both when the change is compared
 * with what was seen and when left-out fields are filled. Its empty zone list ends up as all zones
 * closed.
 */
const NEW_CATEGORY = { color: '', isAthlete: false, areas: [], star: false, transport: 0, accommodation: 0, meal: 0 }

/** Categories as they will be, each beside what it was. */
function changedCategories(changes: readonly CategoryChange[], categories: readonly BadgeCategory[]) {
  return changes.flatMap((change) => {
    const code = (change.code ?? '').trim().slice(0, LONGEST_CODE)
    // A change with a blank code names no category and is dropped without an error.
    if (!code) return []
    const before = categories.find((category) => folded(category.code) === folded(code))
    const stored = before ?? NEW_CATEGORY
    requireSeen(stored, change)
    // Spreading a list into an object turns places into keys, so a full list and a partial record
    // merge alike. Stored [true, false, true] with the change {1: true} gives true for zones 0, 1
    // and 2, and a change without areas adds nothing.
    const areas: Readonly<Record<number, boolean>> = { ...stored.areas, ...change.areas }
    // The order of the spreads matters: the change covers the stored values, then the trimmed code
    // and the complete zone list cover those of the change. `before` stays undefined for a new
    // category, which withoutMarks relies on.
    return [{ ...stored, ...change, code, areas: DEFAULT_AREAS.map((_, zone) => Boolean(areas[zone])), before }]
  })
}
type ChangedCategory = ReturnType<typeof changedCategories>[number]

/**
 * Flags are written as 0 or 1, and a transport, accommodation or meal that is no number becomes 0.
 * The zones spread into one column each, found by their place.
 */
const colorsRow = (tournamentId: number, category: ChangedCategory) =>
  rowOf(AccColors, {
    AcTournament: tournamentId,
    AcDivClass: category.code,
    AcColor: hex(category.color),
    AcIsAthlete: Number(Boolean(category.isAthlete)),
    AcAreaStar: Number(Boolean(category.star)),
    ...Object.fromEntries(category.areas.map((isOpen, zone) => [areaColumn(zone), Number(isOpen)])),
    AcTransport: Number(category.transport) || 0,
    AcAccomodation: Number(category.accommodation) || 0,
    AcMeal: Number(category.meal) || 0,
  })

/** Takes the marks from printed badges that show other zones than their people may enter now. */
const withoutMarks = (EnTournament: number, categories: readonly ChangedCategory[], cards: readonly CardModel[]) =>
  categories.flatMap(({ before, ...now }) => {
    // A category without a stored row has no earlier zones to compare, and one whose zones come
    // out the same keeps its marks, as when only the colour changes.
    if (!before || zonesOf(before).join() === zonesOf(now).join()) return []
    // Only a model that prints zones can be outdated by them, so badges of other models stay
    // marked as printed.
    if (!cardFor({ category: before.code }, cards)?.options.zones) return []
    // Division and class come from the stored category, since the change need not carry them. The
    // update then reaches all entries of that pair in the tournament.
    const { division: EnDivision, klass: EnClass } = before
    return [updateRows('Entries', { EnBadgePrinted: ZERO_DATE_TIME }, { EnTournament, EnDivision, EnClass })]
  })

/** Every entry of the person whose entry this is. */
async function startsOf(db: Database, tournamentId: number, enId: number): Promise<number[]> {
  // The identity is worked out in code rather than in SQL, so all entries of the tournament are
  // read and compared here.
  const rows = await db.query<Pick<EntriesRow, 'EnId' | 'EnCode' | 'EnFirstName' | 'EnName'>>(
    'SELECT EnId, EnCode, EnFirstName, EnName FROM Entries WHERE EnTournament = ?',
    [tournamentId],
  )
  const identities = new Map(
    rows.map(({ EnId: id, EnCode: code, EnFirstName: familyName, EnName: givenName }) => [
      id,
      identityOf({ id, code, familyName, givenName }),
    ]),
  )
  // An entry of another tournament is unknown here too. Past this check the answer holds at least
  // the entry asked for, so the statements built from it have ids to work on.
  if (!identities.has(enId)) throw notFound('Unknown person')
  return [...identities].filter(([, identity]) => identity === identities.get(enId)).map(([id]) => id)
}

function photoIn(given: string): Uint8Array {
  // Takes off the head of a data URI, so "data:image/png;base64,AAAA" leaves "AAAA". That text
  // itself is stored, not the decoded picture.
  const text = given.trim().replace(/^data:[^,]*,/, '')
  // The pattern wants at least one character, so an empty photo is refused as well; taking a photo
  // away is the work of deletePhoto. Blanks or line breaks inside the text also fail.
  if (!/^[a-z\d+/=]+$/i.test(text) || text.length > LONGEST_PHOTO) {
    throw codedError('BAD_PHOTO', 'Photo not accepted', { status: 422 })
  }
  return new TextEncoder().encode(text)
}

/** By its length, one photo is told from another well enough; 0 stands for none. */
export interface SeenPhoto {
  photoLength?: number
}

export async function photoOf(db: Database, enId: number): Promise<Required<SeenPhoto>> {
  const [photo] = await db.query<{ photoLength: number }>(
    'SELECT LENGTH(PhPhoto) AS photoLength FROM Photos WHERE PhEnId = ?',
    [enId],
  )
  // The text of a photo is plain ASCII when photoIn has made it, so the stored length equals the
  // length of the array that setPhoto compares with it. No row counts as 0.
  return { photoLength: photo?.photoLength ?? 0 }
}

const withoutPhotos = (ids: readonly number[]): Statement => ({
  sql: `DELETE FROM Photos WHERE PhEnId IN (${placeholders(ids)})`,
  params: ids,
})

interface Marks {
  ids?: readonly number[]
  printed?: boolean
  type?: string
  /** What the cards show, by entry. */
  shown?: Readonly<Record<number, Shown>>
}

const nameOf = ({ familyName, givenName }: Person) => ({ familyName, givenName })

function marks(tournamentId: number, ids: readonly number[], type: CardType, printed: boolean): Statement {
  // The bib table is reached by entry id alone, so this inner query keeps the update within the
  // tournament. Ids of other tournaments match nothing.
  const own = `SELECT EnId FROM Entries WHERE EnTournament = ? AND EnId IN (${placeholders(ids)})`
  const sql =
    type === 'Q'
      ? `UPDATE Qualifications SET QuBacknoPrinted = ? WHERE QuId IN (${own})`
      : `UPDATE Entries SET EnBadgePrinted = ? WHERE EnTournament = ? AND EnId IN (${placeholders(ids)})`
  // Both statements take their values in the same order: date, tournament, ids. Changing the order
  // of placeholders in one of them breaks this shared list.
  return { sql, params: [printed ? localSqlDateTime() : ZERO_DATE_TIME, tournamentId, ...ids] }
}

/** Who opens the gate: Ianseo notes the address of each computer. */
interface Caller {
  address?: string
}

/** Badges and bibs, their photos, and the gates that they open, as Ianseo keeps them. */
export function createBadgesStore(db: Database, { address = '' }: Caller = {}) {
  const alone = <Answer>(tournamentId: number, work: (db: Database) => Promise<Answer>, ...locks: string[]) =>
    db.exclusive(work, `badges/${tournamentId}`, ...locks)

  /** Writes what follows from what is stored, and answers all that the screen shows. */
  const change = (tournamentId: number, statementsFor: (db: Database) => Promise<Statement[]>) =>
    alone(tournamentId, async (db) => {
      const statements = await statementsFor(db)
      if (statements.length) await db.transaction(statements)
      return readState(db, tournamentId)
    })

  async function person(db: Database, tournamentId: number, enId: number, photos = false): Promise<Person> {
    const [found] = await readPeople(db, tournamentId, { photos, ids: [enId] })
    if (!found) throw notFound('Unknown person')
    return found
  }

  return {
    state: (tournamentId: number) => db.exclusive((db) => readState(db, tournamentId)),

    people: (tournamentId: number, choice: PeopleChoice = {}) =>
      db.exclusive((db) => readPeople(db, tournamentId, choice)),

    /** Adds a model, or stores one in place of that with its number. What comes with `was` changes that in part. */
    saveCard: (tournamentId: number, { was = {}, ...input }: Change<CardInput>) =>
      change(tournamentId, async (db) => {
        const cards = await readCards(db, tournamentId)
        const stored = findCard(cards, cardTypeOf(input.type), input.number)
        // Linked computers number their new models themselves, and say that nothing has stood there.
        const isNew = !input.number || (!stored && was.name === '')
        // A numbered model counts as changed in part when `was` has any field or no template came
        // along. So number 3 with a template and no `was` is stored whole, while number 3 with was
        // {name: 'A'} is merged into the stored model, and fails as unknown if that is gone.
        const isChange = !isNew && (Object.keys(was).length > 0 || !input.template)
        if (!isChange) return cardStatements(db, tournamentId, input, cards)
        if (!stored) throw notFound('Unknown model')
        requireSeen<CardInput>(stored, { ...input, was })
        return cardStatements(db, tournamentId, withChange(stored, input), cards)
      }),

    deleteCard: (tournamentId: number, type: string, number: number, { was }: { was?: CardInput } = {}) =>
      change(tournamentId, async (db) => {
        // Ianseo keeps cards of other kinds in the same table.
        if (!isCardType(type)) throw notFound('Unknown type')
        const stored = findCard(await readCards(db, tournamentId), type, number)
        // A model that is already gone leaves nothing to compare, so deleting it again raises no
        // conflict here.
        if (stored) requireSeen<CardInput>(stored, { was })
        return cardRemoval(db, tournamentId, type, number)
      }),

    saveCategories: (tournamentId: number, { categories }: { categories: readonly CategoryChange[] }) =>
      change(tournamentId, async (db) => {
        const stored = await readCategories(db, tournamentId)
        const changed = changedCategories(categories, stored)
        const rows = changed.map((category) => colorsRow(tournamentId, category))
        // Colours and the marks they outdate go into one transaction, so no badge stays marked as
        // printed beside zones that have already changed. The comparison uses the categories read
        // before this write.
        return [
          ...rows.map((row) => upsertRow(db.dialect, 'AccColors', row, ['AcTournament', 'AcDivClass'])),
          ...withoutMarks(tournamentId, changed, await readCards(db, tournamentId)),
        ]
      }),

    /** Names zones, each by its place; the others keep theirs. */
    saveAreaNames: (tournamentId: number, { names, was }: Change<{ names: Readonly<Record<number, string>> }>) =>
      change(tournamentId, async (db) => {
        const stored = await readAreaNames(db, tournamentId)
        requireSeen({ names: stored }, { names, was })
        // A place that is named with only blanks returns to its default: {1: ' '} resets zone 1
        // and leaves the others. Places beyond the defaults are ignored, as only stored places are
        // gone through.
        const next = stored.map((name, zone) =>
          zone in names ? String(names[zone]).trim().slice(0, LONGEST_AREA) || DEFAULT_AREAS[zone]! : name,
        )
        return [areaNamesOf(db, tournamentId).set(next)]
      }),

    /** Keeps a photo for all starts of an archer. Badges that were printed before it are out of date. */
    setPhoto: (tournamentId: number, enId: number, { photo = '', was }: { photo?: string; was?: SeenPhoto }) =>
      alone(tournamentId, async (db) => {
        // The photo is checked before the database is read, so a refused one touches nothing.
        const PhPhoto = photoIn(photo)
        requireSeen<SeenPhoto>(await photoOf(db, enId), { photoLength: PhPhoto.length, was })
        const ids = await startsOf(db, tournamentId, enId)
        const PhPhotoEntered = localSqlDateTime()
        // The old rows go first, so that each start is left with just the new photo. In one
        // transaction, a failing insert also brings back the old photos and the printed marks.
        await db.transaction([
          withoutPhotos(ids),
          ...insertRows(
            'Photos',
            ids.map((PhEnId) => ({ PhEnId, PhPhoto, PhPhotoEntered, PhToRetake: 0 })),
          ),
          ...ids.map((EnId) => updateRows('Entries', { EnBadgePrinted: ZERO_DATE_TIME }, { EnId })),
        ])
        return person(db, tournamentId, enId, true)
      }),

    deletePhoto: (tournamentId: number, enId: number, { was }: { was?: SeenPhoto } = {}) =>
      alone(tournamentId, async (db) => {
        requireSeen<SeenPhoto>(await photoOf(db, enId), { photoLength: 0, was })
        // Takes the photo from all starts of the person, as setPhoto gave it to all. Printed marks
        // are left as they are.
        await db.transaction([withoutPhotos(await startsOf(db, tournamentId, enId))])
        return person(db, tournamentId, enId)
      }),

    /**
     * Notes whose badges or bibs are printed, or that they are not. Whoever is no longer as his card shows him is left
     * out, and answered.
     */
    markPrinted: (tournamentId: number, { ids = [], printed = true, type, shown = {} }: Marks) =>
      alone(
        tournamentId,
        async (db) => {
          // Object keys are strings, so they become numbers again; those that are no number, or 0,
          // drop out.
          const seen = Object.keys(shown).map(Number).filter(Boolean)
          const people = seen.length ? await readPeople(db, tournamentId, { ids: seen }) : []
          const changed = people.filter((person) => !isUpToDate(shown[person.id]!, person))
          const left = new Set(changed.map(({ id }) => id))
          // Only entries listed in `shown` can be held back; the other ids are marked without a
          // comparison. With ids 1, 2 and 3, and entry 2 no longer as shown, 1 and 3 are marked,
          // the count is 2 and the name of 2 is answered.
          const chosen = ids.map(Number).filter((id) => id > 0 && !left.has(id))
          if (chosen.length) await db.transaction([marks(tournamentId, chosen, cardTypeOf(type), printed)])
          return { ok: true, count: chosen.length, ...(changed.length > 0 && { changed: changed.map(nameOf) }) }
        },
        // Nobody is corrected in between.
        rankingLock(tournamentId),
      ),

    /** Tells whether a badge opens a gate, and notes who has passed it. */
    scan: (tournamentId: number, scan: GateScan) =>
      alone(tournamentId, (db) => scanBadge(db, tournamentId, scan, address)),

    gateSituation: (tournamentId: number) => db.exclusive((db) => readGate(db, tournamentId)),
  }
}
export type BadgesStore = ReturnType<typeof createBadgesStore>
