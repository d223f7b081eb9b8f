import { type Fields, recordOf } from '../../records'
import { hex } from './colors'

/** An accreditation badge, and a bib. */
export const CARD_TYPES = ['A', 'Q'] as const
export type CardType = (typeof CARD_TYPES)[number]

export const isCardType = (type: unknown): type is CardType => CARD_TYPES.includes(type as CardType)
export const cardTypeOf = (type: unknown): CardType => (isCardType(type) ? type : 'A')

/** What the cards are printed on: several a sheet, or one a page of its own size. */
export const PAPERS = ['A4', 'card'] as const
export type Paper = (typeof PAPERS)[number]

export const paperOf = (paper: unknown): Paper => (paper === 'card' ? 'card' : 'A4')

export const TEXT_SIZES = { S: 0.85, M: 1, L: 1.18 } as const
export type TextSize = keyof typeof TEXT_SIZES

/** What a model shows, and how. */
export const DEFAULT_OPTIONS = {
  /** In place of the competition's name. */
  title: '',
  /** One for all; without it, each card has that of its person's category. */
  color: '',
  photo: true,
  club: true,
  category: true,
  /** For entry control. */
  qr: true,
  zones: true,
  target: true,
  logo: true,
  textSize: 'M' as TextSize,
}
export type CardOptions = typeof DEFAULT_OPTIONS

export const LONGEST_TITLE = 40

const isOn = (value: unknown) => [true, 1, '1', 'true'].includes(value as string)

/** The options in full, whatever was stored or sent of them. */
export function cleanOptions(given?: unknown): CardOptions {
  const fields: Fields = recordOf(given)
  const known = Object.entries(DEFAULT_OPTIONS).map(([name, standard]) => {
    if (!Object.hasOwn(fields, name)) return [name, standard]
    const value = fields[name]
    return [name, typeof standard === 'boolean' ? isOn(value) : String(value ?? '').trim()]
  })
  const options = Object.fromEntries(known) as CardOptions
  return {
    ...options,
    title: options.title.slice(0, LONGEST_TITLE),
    color: options.color && hex(options.color),
    textSize: Object.hasOwn(TEXT_SIZES, options.textSize) ? options.textSize : 'M',
  }
}
