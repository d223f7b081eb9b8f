/*
 * Keeps the screens in the hall, their pages and the channels in the TV tables, and answers the
 * whole display state after each change. A change runs under a named lock: it reads what is
 * stored, compares it with the `was` a caller may send, builds statements, writes them in one
 * transaction and reads the state again. Screens and pages are locked by competition, channels for
 * the whole installation. A page is a row of TVSequence whose TVSContent points into TVParams or
 * TVContents, so the two rows have to come and go together.
 */
import { groupBy } from '../../collections'
import type { Database, Statement } from '../../db/database'
import { currentSqlDateTime } from '../../db/date-time'
import { rowOf } from '../../db/rows'
import {
  type TVContentsRow,
  TVOut,
  type TVOutRow,
  type TVParamsRow,
  TVRules,
  type TVRulesRow,
  TVSequence,
  type TVSequenceRow,
} from '../../db/schema/display'
import { deleteRows, insertRow, insertRows, type RowValues, updateRows } from '../../db/statements'
import { badRequest, codedError, notFound } from '../../errors'
import { decodeBase64 } from '../images'
import { type Change, requireSeen } from '../operations/seen'
import { codeOf, holderOf, tournamentCode } from '../tournaments/tournament-code'
import { areaRows, type ChannelArea, type ChannelView, channelsView } from './channels'
import { DEFAULT_FONT, IMAGE_MIMES, MAX_IMAGE_BYTES } from './page-types'
import {
  cleanColors,
  DEFAULT_COLORS,
  type PageEntry,
  type PageParams,
  pageParamsRow,
  pageView,
  ruleView,
  type ScreenColors,
  type ScreenView,
  timeIn,
} from './screens'
import { numberedName, numberIn, textToHtml } from './texts'

export interface DisplayState {
  /** The competition's code. */
  tourCode: string
  /** Its screens. */
  rules: ScreenView[]
  /** All of the installation. */
  channels: ChannelView[]
}

/**
 * What is left out stays as stored; a blank name counts as left out, too.
 */
export interface ScreenPatch {
  name?: string
  font?: number
  colors?: Partial<ScreenColors>
}

/** A competition page, a text or a picture, by its `kind`. */
export interface PageInput extends PageParams {
  kind?: string
  name?: string
  text?: string
  mime?: string
  /** The picture, with or without the beginning of a data address. */
  base64?: string
}

export interface ChannelInput {
  /** None for a new one. */
  id?: number
  name?: string
  /** Those that stand there stay where none are sent. */
  sides?: Partial<ChannelArea>[]
}

const LONGEST_NAME = 50
const LONGEST_TEXT = 4000
const SMALLEST_FONT = 10
const LARGEST_FONT = 80

/**
 * Trims before it cuts, so that spaces in front use up none of the 50 characters. The fallback
 * applies to the finished result: '   ' with 'Canal 3' gives 'Canal 3'.
 */
const nameIn = (name: unknown, otherwise = '') =>
  String(name ?? '')
    .trim()
    .slice(0, LONGEST_NAME) || otherwise

/** Channels belong to all competitions. */
const CHANNELS_LOCK = 'tv'
/**
 * One lock for each competition, so that changes to the screens of two competitions need not wait
 * for each other.
 */
const screensLock = (tournamentId: number) => `tv/${tournamentId}`

/**
 * One more than the largest number, counted within a competition if `owner` names its column, else
 * over the whole table; an empty table gives 1. With 1, 2 and 3 stored it gives 4, and after 3 is
 * deleted, 3 again. Call it under the lock that also covers the insertion, or two callers could
 * get the same number. Table and column go into the SQL as text, so they must be constants of this
 * code.
 */
async function nextId(db: Database, table: string, column: string, owner = '', tournamentId = 0): Promise<number> {
  const own = owner && `WHERE ${owner} = ?`
  const sql = `SELECT MAX(${column}) AS id FROM ${table} ${own}`
  const [row] = await db.query<{ id: number | null }>(sql, owner ? [tournamentId] : [])
  return (row?.id ?? 0) + 1
}

const LARGEST_NUMBER = 2 ** 31

/** A number that whoever adds something has given it. Those that follow the largest one need room, too. */
function ownNumber(id?: number) {
  // 2147483648 itself still passes. Undefined and 0 pass as well, and callers then take `nextId`
  // instead.
  if (id && id > LARGEST_NUMBER) throw badRequest('This number is too large')
  return id
}

/**
 * Sorted by side because the first row of a channel is the one that carries its name, which
 * `saveChannel` relies on.
 */
const channelRows = (db: Database, channelId?: number) =>
  channelId === undefined
    ? db.query<TVOutRow>('SELECT * FROM TVOut ORDER BY TVOId, TVOSide')
    : db.query<TVOutRow>('SELECT * FROM TVOut WHERE TVOId = ? ORDER BY TVOSide', [channelId])

/**
 * Fetches each table once for the competition and joins the rows in memory, instead of asking anew
 * for each page. Channels are read without regard to the competition.
 */
async function readState(db: Database, tournamentId: number): Promise<DisplayState> {
  const read = <Row>(sql: string) => db.query<Row>(sql, [tournamentId])
  const rules = await read<TVRulesRow>('SELECT * FROM TVRules WHERE TVRTournament = ? ORDER BY TVRId')
  const pages = await read<TVSequenceRow>('SELECT * FROM TVSequence WHERE TVSTournament = ?')
  const params = await read<TVParamsRow>('SELECT * FROM TVParams WHERE TVPTournament = ?')
  const contents = await read<TVContentsRow>('SELECT * FROM TVContents WHERE TVCTournament = ?')
  // TVParams and TVContents count their numbers separately, so content 1 may exist in both.
  // `pageView` is handed what either map holds, together with the page that tells which one is
  // meant.
  const paramsById = new Map(params.map((row) => [row.TVPId, row]))
  const contentsById = new Map(contents.map((row) => [row.TVCId, row]))
  const pagesOf = groupBy(pages, ({ TVSRule }) => TVSRule)
  const viewOf = (page: TVSequenceRow) =>
    pageView(page, paramsById.get(page.TVSContent), contentsById.get(page.TVSContent))
  return {
    tourCode: (await tournamentCode(db, tournamentId))?.trim() ?? '',
    rules: rules.map((row) => ruleView(row, pagesOf.get(row.TVRId)?.map(viewOf))),
    channels: channelsView(await channelRows(db)),
  }
}

/** What was typed of a page. Each computer numbers contents by itself, and a picture is told by its length. */
function typedOf(page: PageEntry) {
  const { kind, time } = page
  if (page.kind === 'page')
    return { kind, time, type: page.type, session: page.session, rows: page.rows, events: page.events }
  // `length` counts the characters of the picture's data address, not its bytes.
  return { kind, time, name: page.name, ...(page.kind === 'text' ? { text: page.text } : { length: page.src.length }) }
}

/** What would go with a page, or with a screen and its pages. */
export const pageIn = ({ rules }: DisplayState, pageId: number) => {
  // An unknown page gives an empty object instead of an error. `deletePage` and the linked change
  // both build their value here, so the two sides that are compared keep the same shape.
  const page = rules.flatMap(({ pages }) => pages).find(({ id }) => id === pageId)
  return page ? typedOf(page) : {}
}
export const screenIn = ({ rules }: DisplayState, ruleId: number) => {
  // Takes in the pages as well, so that a page changed meanwhile counts as a change of the screen
  // to be deleted.
  const screen = rules.find(({ id }) => id === ruleId)
  return screen ? { name: screen.name, pages: screen.pages.map(typedOf) } : {}
}

/**
 * Numbers repeat from one competition to the next, so a screen is found only by both. Throwing
 * here stops a change before any statement is written.
 */
async function requireRule(db: Database, tournamentId: number, ruleId: number) {
  const sql = 'SELECT * FROM TVRules WHERE TVRTournament = ? AND TVRId = ?'
  const [rule] = await db.query<TVRulesRow>(sql, [tournamentId, ruleId])
  if (!rule) throw notFound('Unknown screen', 'unknownScreen')
  return rule
}

async function requirePage(db: Database, tournamentId: number, pageId: number) {
  const sql = 'SELECT * FROM TVSequence WHERE TVSTournament = ? AND TVSId = ?'
  const [page] = await db.query<TVSequenceRow>(sql, [tournamentId, pageId])
  if (!page) throw notFound('Unknown page')
  return page
}

/**
 * Anything but 'DB' counts as content in TVContents; `addPage` writes 'MM' for it.
 */
const isContent = ({ TVSTable }: Pick<TVSequenceRow, 'TVSTable'>) => TVSTable !== 'DB'

/** Where what a page shows is kept. */
const partOf = (page: TVSequenceRow): { table: string; key: RowValues } =>
  isContent(page)
    ? { table: 'TVContents', key: { TVCTournament: page.TVSTournament, TVCId: page.TVSContent } }
    : { table: 'TVParams', key: { TVPTournament: page.TVSTournament, TVPId: page.TVSContent } }

/**
 * The content goes with its page, since only the page's row tells where it is; left behind, it
 * could no longer be reached.
 */
const removalOf = (page: TVSequenceRow): Statement[] => [
  deleteRows(partOf(page).table, partOf(page).key),
  deleteRows('TVSequence', { TVSTournament: page.TVSTournament, TVSId: page.TVSId }),
]

function pictureIn({ mime = '', base64 = '' }: PageInput) {
  // 'image/PNG' is accepted as 'image/png'. The type comes from `mime` alone; one named in the
  // data address is cut off unread.
  const TVCMimeType = mime.trim().toLowerCase()
  if (!IMAGE_MIMES.includes(TVCMimeType)) {
    throw codedError('BAD_IMAGE', 'Image type not accepted', { status: 422 })
  }
  // Drops everything up to the first comma of a data address: 'data:image/png;base64,AAAA' leaves
  // 'AAAA'. Plain base64 stays whole.
  const TVCContent = decodeBase64(base64.replace(/^data:[^,]*,/, ''))
  // Measured on the decoded bytes, as base64 is about a third longer. A picture of exactly the
  // limit passes; one without any bytes is refused here, too.
  if (!TVCContent?.length || TVCContent.length > MAX_IMAGE_BYTES) {
    throw codedError('IMAGE_TOO_LARGE', 'Image larger than 2 MB', { status: 422 })
  }
  return { TVCMimeType, TVCContent }
}

/** A text or a picture as it is stored, without its ids. */
const contentFromInput = (input: PageInput, TVCTime: number) => ({
  TVCName: nameIn(input.name, input.kind === 'image' ? 'Image' : 'Texte'),
  ...(input.kind === 'image'
    ? pictureIn(input)
    : {
        TVCMimeType: 'text/html',
        TVCContent: new TextEncoder().encode(textToHtml((input.text ?? '').slice(0, LONGEST_TEXT))),
      }),
  TVCTime,
  TVCScroll: 0,
  TVCTimestamp: currentSqlDateTime(),
})

/** The screens in the hall, as Ianseo keeps its own. */
export function createTvStore(db: Database) {
  /** Writes what follows from what is stored, alone, and answers all that the editor shows. */
  const change = (
    tournamentId: number,
    statementsFor: (db: Database) => Promise<Statement[]>,
    lock = screensLock(tournamentId),
  ) =>
    db.exclusive(async (db) => {
      // Runs inside the lock, so that what it reads, above all the largest number so far, still
      // holds when the statements are written. An error thrown in it leaves everything as it was.
      const statements = await statementsFor(db)
      // No statements means there is nothing to do, as when an addition comes again; the state is
      // answered all the same.
      if (statements.length) await db.transaction(statements)
      // Read before the lock is released, so that no other change under the same lock gets in
      // between writing and answering.
      return readState(db, tournamentId)
    }, lock)

  return {
    state: (tournamentId: number) => db.exclusive((db) => readState(db, tournamentId)),

    /** Adds a screen. One that comes again under its own number stands already. */
    addRule: (tournamentId: number, { name, id }: { name?: string; id?: number }) =>
      change(tournamentId, async (db) => {
        const stored = await db.query<TVRulesRow>('SELECT * FROM TVRules WHERE TVRTournament = ?', [tournamentId])
        // Comes before the number is checked or a name is made up. Without an `id` nothing
        // matches, and the screen is added.
        if (stored.some(({ TVRId }) => TVRId === id)) return []
        const TVRId = ownNumber(id) || (await nextId(db, 'TVRules', 'TVRId', 'TVRTournament', tournamentId))
        const names = stored.map(({ TVRName }) => TVRName)
        // Finds a name not yet taken in this competition: if only 'Écran 2' is left, the next one
        // is 'Écran 1'.
        const unnamed = numberedName(names, (n) => `Écran ${n}`)
        const row = { TVRId, TVRTournament: tournamentId, TVRName: nameIn(name, unnamed) }
        return [insertRow('TVRules', rowOf(TVRules, { ...row, ...DEFAULT_COLORS, TV_Carattere: DEFAULT_FONT }))]
      }),

    updateRule: (tournamentId: number, ruleId: number, { was, ...patch }: Change<ScreenPatch>) =>
      change(tournamentId, async (db) => {
        // Comes first, so that a screen that is gone is reported as unknown and not as a conflict.
        const stored = await requireRule(db, tournamentId, ruleId)
        // `ruleView` gives the stored row the field names of the patch, `font` instead of
        // TV_Carattere, without which the two could not be compared.
        requireSeen<ScreenPatch>(ruleView(stored), { ...patch, was })
        const { name, font = stored.TV_Carattere, colors } = patch
        // 5 becomes 10 and 200 becomes 80. 0 turns into the default size before the limits apply,
        // so it does not end up as 10.
        const size = Math.min(LARGEST_FONT, Math.max(SMALLEST_FONT, numberIn(font) || DEFAULT_FONT))
        const changes = { TVRName: nameIn(name, stored.TVRName), ...cleanColors(colors, stored), TV_Carattere: size }
        return [updateRows('TVRules', changes, { TVRTournament: tournamentId, TVRId: ruleId })]
      }),

    /** Channels that show it go on naming it. */
    deleteRule: (tournamentId: number, ruleId: number, { was }: { was?: ReturnType<typeof screenIn> } = {}) =>
      change(tournamentId, async (db) => {
        // A screen that is gone compares as an empty object, not as an error, and the deletions
        // below then find no rows.
        requireSeen(screenIn(await readState(db, tournamentId), ruleId), { was })
        const sql = 'SELECT * FROM TVSequence WHERE TVSTournament = ? AND TVSRule = ?'
        const pages = await db.query<TVSequenceRow>(sql, [tournamentId, ruleId])
        // Two deletions for each page and one for the screen: three pages make seven statements in
        // a single transaction.
        return [...pages.flatMap(removalOf), deleteRows('TVRules', { TVRTournament: tournamentId, TVRId: ruleId })]
      }),

    addPage: (tournamentId: number, ruleId: number, { id, ...input }: PageInput & { id?: number }) =>
      change(tournamentId, async (db) => {
        await requireRule(db, tournamentId, ruleId)
        const sql = 'SELECT TVSId FROM TVSequence WHERE TVSTournament = ? AND TVSId = ?'
        // Pages are numbered throughout a competition, not by screen, so the number is looked up
        // without the screen.
        if (id && (await db.query(sql, [tournamentId, id])).length) return []
        const TVSTime = timeIn(input.time)
        // Every other kind, a missing one included, makes a competition page.
        const isShown = input.kind === 'text' || input.kind === 'image'
        const TVSContent = isShown
          ? await nextId(db, 'TVContents', 'TVCId', 'TVCTournament', tournamentId)
          : await nextId(db, 'TVParams', 'TVPId', 'TVPTournament', tournamentId)
        // The largest place, not the number of pages: after a deletion, places 1 and 3 may remain,
        // and the new page has to get 4, not 3 again.
        const [last] = await db.query<{ place: number | null }>(
          'SELECT MAX(TVSOrder) AS place FROM TVSequence WHERE TVSTournament = ? AND TVSRule = ?',
          [tournamentId, ruleId],
        )
        const page = {
          TVSId: ownNumber(id) || (await nextId(db, 'TVSequence', 'TVSId', 'TVSTournament', tournamentId)),
          TVSTournament: tournamentId,
          TVSRule: ruleId,
          TVSContent,
          TVSCntSameTour: 1,
          TVSTime,
          TVSTable: isShown ? 'MM' : 'DB',
          TVSOrder: (last?.place ?? 0) + 1,
        }
        // Content and page are written together, so that no page points at content that is not
        // there.
        return [
          isShown
            ? insertRow('TVContents', {
                TVCId: TVSContent,
                TVCTournament: tournamentId,
                ...contentFromInput(input, TVSTime),
              })
            : insertRow('TVParams', {
                TVPId: TVSContent,
                TVPTournament: tournamentId,
                ...pageParamsRow({ ...input, time: TVSTime }),
              }),
          insertRow('TVSequence', rowOf(TVSequence, page)),
        ]
      }),

    updatePage: (tournamentId: number, pageId: number, { was, ...input }: Change<PageInput>) =>
      change(tournamentId, async (db) => {
        const page = await requirePage(db, tournamentId, pageId)
        const time = timeIn(input.time ?? page.TVSTime)
        const { table, key } = partOf(page)
        const statements = [updateRows('TVSequence', { TVSTime: time }, { TVSTournament: tournamentId, TVSId: pageId })]
        // Where the page is kept decides, not the `kind` that was sent: a competition page stays
        // one. A text can become a picture, though, as both live in TVContents.
        if (isContent(page)) {
          const sql = 'SELECT * FROM TVContents WHERE TVCTournament = ? AND TVCId = ?'
          const [stored] = await db.query<TVContentsRow>(sql, [tournamentId, page.TVSContent])
          requireSeen<PageInput>(pageView(page, undefined, stored), { ...input, was })
          // A text is written whole: a `name` left out becomes 'Texte', and a `text` left out an
          // empty one. A picture sent without its bytes falls to the next branch, which keeps
          // those stored.
          if (input.kind === 'text' || (input.kind === 'image' && input.base64)) {
            statements.push(updateRows(table, contentFromInput(input, time), key))
          } else if (input.name !== undefined) {
            // No fallback here: a name sent blank is stored blank.
            statements.push(updateRows(table, { TVCName: nameIn(input.name), TVCTime: time }, key))
          }
          return statements
        }
        const sql = 'SELECT * FROM TVParams WHERE TVPTournament = ? AND TVPId = ?'
        const [stored] = await db.query<TVParamsRow>(sql, [tournamentId, page.TVSContent])
        requireSeen<PageInput>(pageView(page, stored), { ...input, was })
        return [...statements, updateRows(table, { ...pageParamsRow({ ...input, time }, stored) }, key)]
      }),

    deletePage: (tournamentId: number, pageId: number, { was }: { was?: ReturnType<typeof pageIn> } = {}) =>
      change(tournamentId, async (db) => {
        // Unlike a screen, a page that is gone already is reported as unknown.
        const page = await requirePage(db, tournamentId, pageId)
        requireSeen(pageIn(await readState(db, tournamentId), pageId), { was })
        return removalOf(page)
      }),

    /** Takes a page before the one above it, or behind the one below, and numbers them all. */
    movePage: (tournamentId: number, pageId: number, { dir = 1 }: { dir?: number } = {}) =>
      change(tournamentId, async (db) => {
        const { TVSRule } = await requirePage(db, tournamentId, pageId)
        const pages = await db.query<{ TVSId: number }>(
          'SELECT TVSId FROM TVSequence WHERE TVSTournament = ? AND TVSRule = ? ORDER BY TVSOrder, TVSId',
          [tournamentId, TVSRule],
        )
        // Sorted by number where places are equal, so the list has one definite order before
        // anything is swapped.
        const ids = pages.map(({ TVSId }) => TVSId)
        const from = ids.indexOf(pageId)
        // 0 counts as down, as does a missing `dir`.
        const to = from + (dir < 0 ? -1 : 1)
        // With ids [1, 3], moving page 3 up gives [3, 1]. At either end there is no neighbour,
        // `ids[to]` is undefined and the order stays.
        if (ids[to] !== undefined) [ids[from], ids[to]] = [ids[to]!, ids[from]!]
        // Writes every place anew from 1, which also closes gaps that deletions left and parts
        // equal places.
        return ids.map((TVSId, index) =>
          updateRows('TVSequence', { TVSOrder: index + 1 }, { TVSTournament: tournamentId, TVSId }),
        )
      }),

    saveChannel: (tournamentId: number, { was, ...input }: Change<ChannelInput>) =>
      change(
        tournamentId,
        async (db) => {
          // Channels count throughout the installation, hence no competition here.
          const TVOId = (input.id ?? 0) > 0 ? input.id! : await nextId(db, 'TVOut', 'TVOId')
          const stored = await channelRows(db, TVOId)
          const [channel] = channelsView(stored)
          // Only a new channel has its number checked; one that is stored can be changed whatever
          // its number.
          if (!channel) ownNumber(input.id)
          requireSeen<ChannelInput>(channel ?? {}, { ...input, was })
          // A name left out keeps the channel's own, while one sent blank becomes 'Canal' and the
          // number, such as 'Canal 3'.
          const name = nameIn(input.name ?? channel?.name, `Canal ${TVOId}`)
          const TVOLastUpdate = currentSqlDateTime()
          // Without areas the rows are updated in place, so they keep the codes of their
          // competitions even if another one saves the name.
          if (channel && !input.sides) {
            // The name stands in the first row only; the others get an empty one.
            return stored.map(({ TVOSide }, index) =>
              updateRows('TVOut', { TVOName: index ? '' : name, TVOLastUpdate }, { TVOId, TVOSide }),
            )
          }
          // The stored rows go along so that an area can keep what the input does not carry, such
          // as a file name.
          const rows = areaRows(input.sides ?? [], (await tournamentCode(db, tournamentId)) ?? '', stored)
          // The old rows have to go first, since the new ones take the same number and sides. One
          // transaction holds both, so a failure leaves the old channel standing.
          return [
            deleteRows('TVOut', { TVOId }),
            ...insertRows(
              'TVOut',
              rows.map((row) => rowOf(TVOut, { ...row, TVOId, TVOName: row.TVOSide ? '' : name, TVOLastUpdate })),
            ),
          ]
        },
        CHANNELS_LOCK,
      ),

    // The competition only decides which state is answered. A number that no channel has deletes
    // nothing and is no error.
    deleteChannel: (tournamentId: number, channelId: number) =>
      change(tournamentId, async () => [deleteRows('TVOut', { TVOId: channelId })], CHANNELS_LOCK),

    /** A channel as its TV plays it, each area with the competition whose screen it shows; 0 for one that is gone. */
    channel: (tournamentId: number, channelId: number) =>
      db.exclusive(async (db): Promise<ChannelView<ChannelArea & { tournamentId: number }>> => {
        const [channel] = channelsView(await channelRows(db, channelId))
        if (!channel) throw notFound('Unknown channel', 'unknownChannel')
        const sides = []
        for (const area of channel.sides) {
          // An area without a code belongs to the competition of the path. The others are looked
          // up by code at each call, so a code that nobody holds gives 0 below.
          const holder = area.tourCode ? await holderOf(db, codeOf(area.tourCode)) : tournamentId
          sides.push({ ...area, tournamentId: holder ?? 0 })
        }
        return { ...channel, sides }
      }),
  }
}
export type TvStore = ReturnType<typeof createTvStore>
