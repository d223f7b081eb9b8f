/*
 * Keeps the models of badges and bibs in two places: the rows from which Ianseo prints, and module
 * parameters that hold template, options and paper. Reading starts from the IdCards rows and adds
 * what the parameters know, so a row without them still comes out as a model. For writing, an
 * input is cleaned, numbered and laid out, then turned into statements that begin with the removal
 * of the old model. Nothing is written here: the caller has to run those statements.
 */
import type { Database, Statement } from '../../db/database'
import type { IdCardsRow } from '../../db/schema'
import { deleteRows, insertRows } from '../../db/statements'
import { codedError } from '../../errors'
import { areAlike, type Fields, isRecord } from '../../records'
import { unserializeIanseoMap } from '../settings/module-params'
import { parametersOf, parameterTexts } from '../settings/parameters'
import { type CardOptions, type CardType, cleanOptions, isCardType, type Paper, paperOf } from './card-options'
import { type CardSettings, cardSettings, ianseoElements, serializeFlat } from './ianseo-cards'
import { type CardElement, cardElements, ELEMENT_TYPES, findTemplate } from './templates'

/** Of this system, beside the rows from which Ianseo prints the same cards. */
const MODULE = 'Marwen-Badges'
/** Ianseo's own, with the categories that get a card. */
const MATCHES = 'Accreditation'

const LONGEST_NAME = 50
const LONGEST_CATEGORY = 10
const LONGEST_CONTENT = 200
const MOST_ELEMENTS = 60
const LARGEST_CARD = 420
/** As many as Ianseo's column counts. */
const MOST_CARDS = 255

/** What badges or bibs look like, and who gets them. */
export interface CardModel {
  type: CardType
  number: number
  name: string
  /** Empty for one made in Ianseo. */
  template: string
  options: CardOptions
  paper: Paper
  /** Codes; none for everybody without another model. */
  categories: string[]
  /**
   * True as long as no `Card-…` parameter exists for the model; storing it through
   * `cardStatements` adds one.
   */
  madeInIanseo: boolean
}

/** A model to be stored. */
export interface CardInput {
  type?: string
  /** None for a new one. */
  number?: number
  name?: string
  template?: string
  options?: Fields
  paper?: string
  categories?: readonly string[]
  /** How another program has laid it out; left out, its template does. */
  settings?: Fields
  elements?: readonly Fields[]
}

export const areaNamesOf = (db: Database, tournamentId: number) => {
  const parameters = parametersOf(db, MODULE, tournamentId)
  return {
    read: async () => (await parameters.read()).list('AreaNames'),
    set: (names: readonly string[]) => parameters.set('AreaNames', names),
  }
}

/**
 * Blank codes drop out, so the `['']` that splitting an empty text gives becomes an empty list; "
 * RM ,,CW" ends as RM and CW.
 */
const codesIn = (codes: readonly string[]) =>
  codes.map((code) => String(code).trim().slice(0, LONGEST_CATEGORY)).filter(Boolean)

/**
 * A card as wide as its paper has the page to itself. Settings without a width count as a sheet.
 */
const isOnePerPage = (settings: string) => {
  const { Width, PaperWidth } = unserializeIanseoMap(settings)
  return Width !== undefined && Number(Width) === Number(PaperWidth)
}

export async function readCards(db: Database, tournamentId: number): Promise<CardModel[]> {
  const [rows, own, matches] = await Promise.all([
    db.query<Pick<IdCardsRow, 'IcType' | 'IcNumber' | 'IcName' | 'IcSettings'>>(
      `SELECT IcType, IcNumber, IcName, IcSettings FROM IdCards WHERE IcTournament = ? AND IcType IN ('A', 'Q')
       ORDER BY IcType, IcNumber`,
      [tournamentId],
    ),
    parametersOf(db, MODULE, tournamentId).read(),
    parameterTexts(db, MATCHES, tournamentId).read(),
  ])
  return rows.map(({ IcType, IcNumber, IcName, IcSettings }) => {
    const key = `${IcType}-${IcNumber}`
    const stored = own.map(`Card-${key}`)
    // The key's presence decides, not what is stored under it. Without it the paper has to be
    // worked out from Ianseo's settings.
    const isOwn = `Card-${key}` in own.texts
    return {
      type: IcType as CardType,
      number: IcNumber,
      name: IcName,
      template: String(stored.template ?? ''),
      options: cleanOptions(stored.options),
      paper: isOwn ? paperOf(stored.paper) : paperOf(isOnePerPage(IcSettings) && 'card'),
      categories: codesIn((matches[`Matches-${key}`] ?? '').split(',')),
      madeInIanseo: !isOwn,
    }
  })
}

/**
 * Compared strictly: a number that comes as text, such as "3", finds nothing.
 */
export const findCard = (cards: readonly CardModel[], type: unknown, number: unknown) =>
  cards.find((card) => card.type === type && card.number === number)

/** The model as a change makes it: what that does not name stays, of the options, too. */
export const withChange = (stored: CardModel, { options, ...change }: CardInput): CardInput => ({
  ...stored,
  ...Object.fromEntries(Object.entries(change).filter(([, value]) => value !== undefined)),
  options: { ...stored.options, ...options },
})

const badTemplate = (message = 'Unknown layout') => codedError('BAD_TEMPLATE', message, { status: 422 })

/**
 * What is no number becomes 0, which the size check in `givenLayout` then refuses.
 */
const numberIn = (value: unknown) => Number(value) || 0
/**
 * Keeps digits, dots and semicolons, so "5;100 mm" becomes "5;100"; with nothing left it is "0".
 */
const offsetsIn = (value: unknown) => String(value ?? '0').replace(/[^\d.;]/g, '') || '0'

/** The layout that another program has worked out. */
function givenLayout(type: CardType, template: string, settings: Fields, elements: readonly Fields[]) {
  // The name is checked by its form and by the prefix of its card type, not looked up among the
  // templates.
  const isNamed = /^[a-z\d-]{3,40}$/.test(template) && template.startsWith(type === 'A' ? 'badge-' : 'bib-')
  if (!isNamed || !elements.length || elements.length > MOST_ELEMENTS) throw badTemplate()
  const [width, height] = [numberIn(settings.Width), numberIn(settings.Height)]
  if (!(width > 0 && width <= LARGEST_CARD && height > 0 && height <= LARGEST_CARD)) throw badTemplate()
  // `isRecord` comes first, since reading the type of a null element would throw.
  const isKnown = (element: unknown) => isRecord(element) && ELEMENT_TYPES.some((known) => known === element.type)
  if (!elements.every(isKnown)) throw badTemplate('Unknown element')
  // The order matters: `cardSettings` fills in everything for a card of this size, then the given
  // paper size and offsets replace its own.
  return {
    settings: {
      ...cardSettings(width, height, 'card'),
      PaperWidth: numberIn(settings.PaperWidth),
      PaperHeight: numberIn(settings.PaperHeight),
      OffsetX: offsetsIn(settings.OffsetX),
      OffsetY: offsetsIn(settings.OffsetY),
    },
    elements: elements.map((element) => ({
      ...element,
      content: String(element.content ?? '')
        .trim()
        .slice(0, LONGEST_CONTENT),
    })) as Partial<CardElement>[],
  }
}

interface Layout {
  settings: CardSettings
  elements: readonly Partial<CardElement>[]
}

function layoutOf({ type, template, options, paper }: CardModel, { settings = {}, elements }: CardInput): Layout {
  // An empty list counts as given, too: it is refused there and does not fall back to the
  // template.
  if (elements) return givenLayout(type, template, settings, elements)
  const known = findTemplate(template)
  // Catches both an unknown template and one for the other type of card, such as a bib's for a
  // badge.
  if (known?.type !== type) throw badTemplate()
  return { settings: cardSettings(known.width, known.height, paper), elements: cardElements(template, options) }
}

/** Removes a model with all that belongs to it. */
export function cardRemoval(db: Database, tournamentId: number, type: CardType, number: number): Statement[] {
  return [
    deleteRows('IdCards', { IcTournament: tournamentId, IcType: type, IcNumber: number }),
    deleteRows('IdCardElements', { IceTournament: tournamentId, IceCardType: type, IceCardNumber: number }),
    parametersOf(db, MODULE, tournamentId).set(`Card-${type}-${number}`),
    parameterTexts(db, MATCHES, tournamentId).remove(`Matches-${type}-${number}`),
  ]
}

/**
 * Cleans an input just as `readCards` cleans what is stored, and leaves out the number.
 * `numberFor` compares the two, so a field added to one has to be added to the other, or a model
 * sent again would get a second number.
 */
const modelOf = ({ name = '', template = '', options, paper, categories = [], ...input }: CardInput) => ({
  type: isCardType(input.type) ? input.type : ('A' as const),
  name: name.trim().slice(0, LONGEST_NAME) || 'Badge',
  template: template.trim(),
  options: cleanOptions(options),
  paper: paperOf(paper),
  categories: codesIn(categories),
  madeInIanseo: false,
})

/** The next free number for a new model. One that is sent again, since its answer was lost, has its number already. */
function numberFor(model: ReturnType<typeof modelOf>, stored: readonly CardModel[]) {
  // Badges and bibs are numbered apart, so A-1 and Q-1 can both exist.
  const others = stored.filter(({ type }) => type === model.type)
  const sent = others.find(({ number: _, ...other }) => areAlike(other, model))
  // Counts on from the highest number and leaves gaps open: after 1, 2 and 5 comes 6. The 0 makes
  // the first one 1.
  return sent?.number ?? Math.max(0, ...others.map(({ number }) => number)) + 1
}

/** What stores a model, in place of the one with its number. */
export function cardStatements(
  db: Database,
  tournamentId: number,
  input: CardInput,
  stored: readonly CardModel[],
): Statement[] {
  const model = modelOf(input)
  // 0 counts as no number, just like one left out.
  const number = input.number || numberFor(model, stored)
  if (number > MOST_CARDS) throw codedError('TOO_MANY_CARDS', 'Too many models', { status: 422 })
  const card = { ...model, number }
  // Throws for a bad layout before any statement exists, so the stored model stays as it was.
  const { settings, elements } = layoutOf(card, input)

  const { type, name, template, options, paper, categories } = card
  const text = new TextEncoder()
  // The content is taken out of the spread because its column gets bytes, not text.
  const rows = ianseoElements(elements).map(({ IceContent, ...element }) => ({
    IceTournament: tournamentId,
    IceCardType: type,
    IceCardNumber: number,
    ...element,
    IceContent: text.encode(IceContent),
  }))
  // The removal has to run first, or it would delete the new rows. It also clears elements that
  // the new layout no longer has, and the old categories: with none chosen, no `Matches-…` text is
  // written, which `readCards` takes as an empty list.
  return [
    ...cardRemoval(db, tournamentId, type, number),
    ...insertRows('IdCards', [
      {
        IcTournament: tournamentId,
        IcType: type,
        IcNumber: number,
        IcName: name,
        IcPage: 1,
        IcBackground: new Uint8Array(),
        IcSettings: serializeFlat(settings),
      },
    ]),
    ...insertRows('IdCardElements', rows),
    parametersOf(db, MODULE, tournamentId).set(`Card-${type}-${number}`, { template, options, paper }),
    ...(categories.length
      ? [parameterTexts(db, MATCHES, tournamentId).set(`Matches-${type}-${number}`, categories.join(','))]
      : []),
  ]
}
