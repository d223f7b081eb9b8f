/*
 * Turns the id of a layout and the options of a card into a flat list of placed elements.
 * cardElements finds the template, cleans the options and calls its build function, which takes
 * shared pieces from kitOf and leaves false where an option switches a part off; these are dropped
 * at the end. The list runs from back to front, so a coloured area has to come before the text
 * that lies on it. Positions are fixed millimetres that fit the width and height in TEMPLATES, so
 * both must change together.
 */
import { type CardOptions, type CardType, cleanOptions, TEXT_SIZES } from './card-options'

export const ELEMENT_TYPES = [
  ...(['ColoredArea', 'Text', 'CompName', 'Athlete', 'Club', 'Category', 'Target', 'Session'] as const),
  ...(['SessionTarget', 'AthCode', 'Picture', 'ToLeft', 'AthQrCode', 'AccessGraphics'] as const),
]
export type ElementType = (typeof ELEMENT_TYPES)[number]

/** Those that say where somebody shoots. */
export const PLACE_ELEMENTS: readonly ElementType[] = ['Target', 'Session', 'SessionTarget']

/** A piece of a card as Ianseo knows it, in millimetres from the top left corner. */
export interface CardElement {
  type: ElementType
  x: number
  y: number
  w: number
  h: number
  /** The largest size of its text, in points. */
  size: number
  bold: boolean
  color: string
  /** 0 on the left, 1 in the middle, 2 on the right. */
  align: number
  /** A text, the format of a name or a category, or the pattern of a QR code. */
  content: string
  /** Behind it, where that is not the colour of the person's category. */
  bg: string
  bgCategory: boolean
}

type Placed = readonly [x: number, y: number, w: number, h: number]
type Look = Partial<Omit<CardElement, 'type' | 'x' | 'y' | 'w' | 'h'>>

/**
 * Required makes a property newly added to CardElement fail to compile until it has a default
 * here, so that element can leave out whatever a look does not set.
 */
const PLAIN: Required<Look> = {
  size: 10,
  bold: false,
  color: '000000',
  align: 0,
  content: '',
  bg: '',
  bgCategory: false,
}

const element = (type: ElementType, [x, y, w, h]: Placed, look: Look = {}): CardElement => ({
  type,
  x,
  y,
  w,
  h,
  ...PLAIN,
  ...look,
})

const CENTRED = 1
const WHITE = 'FFFFFF'
const INK = '111111'

/** The pattern by which gates know who wears a card. */
export const QR_PATTERN = '{ENCODE}-{DIVISION}-{CLASS}'

/**
 * False is a part that an option has switched off. cardElements filters out exactly this value, so
 * null or undefined would stay in the list.
 */
type Part = CardElement | false

/** What the builders of one card share. */
function kitOf(options: CardOptions) {
  const { color, title, logo, textSize } = options
  // Only text grows by this; the boxes keep their millimetres, so the largest text size has to
  // make do with the same room.
  const scaled = (size: number) => size * TEXT_SIZES[textSize]
  /** In the model's own colour, or in that of the person's category. */
  const cardColor = { bg: color, bgCategory: !color }
  // The title is set after the look and so wins over any content in it; an empty title gives a
  // CompName element instead.
  const heading = (placed: Placed, look: Look): CardElement =>
    title ? element('Text', placed, { ...look, content: title }) : element('CompName', placed, look)
  return {
    scaled,
    cardColor,
    heading,
    area: (...placed: Placed) => element('ColoredArea', placed, cardColor),
    qr: (...placed: Placed) => options.qr && element('AthQrCode', placed, { content: QR_PATTERN }),
    name: (content: string, placed: Placed, size: number, look: Look = {}) =>
      element('Athlete', placed, { content, size: scaled(size), color: INK, ...look }),
    club: (placed: Placed, size: number, look: Look) =>
      options.club && element('Club', placed, { content: 'ClubCamel', size: scaled(size), ...look }),
    category: (content: string, placed: Placed, size: number, look: Look = {}) =>
      options.category &&
      element('Category', placed, { content, size: scaled(size), bold: true, align: CENTRED, color: WHITE, ...look }),
    zones: (placed: Placed, size: number, align = 0) =>
      options.zones && element('AccessGraphics', placed, { size, bold: true, color: '333333', align }),

    /** The coloured band on top, with the competition's logo and name. */
    band(width: number, height: number): Part[] {
      // With a logo the text starts beyond its square: in a band 90 wide and 16 high the logo
      // covers 3 to 15, and the text starts at 16 and is 90 - 16 - 3 = 71 wide. Without one it
      // starts at 3, is 84 wide and centred.
      const x = logo ? height : 3
      const look = { size: scaled(title ? 11 : 10), bold: true, color: WHITE, align: logo ? 0 : CENTRED }
      return [
        element('ColoredArea', [0, 0, width, height], cardColor),
        logo && element('ToLeft', [3, 2, height - 4, height - 4]),
        heading([x, 0, width - x - 3, height], look),
      ]
    },
  }
}

function portraitBadge(options: CardOptions): Part[] {
  const { band, name, club, category, zones, qr, scaled, cardColor } = kitOf(options)
  // All lines down to the target hang on this. Under a photo, which ends at 60, the name is at 63,
  // the club at 79, the category at 87 and the target at 97; without one they are at 26, 42, 50
  // and 60.
  const y = options.photo ? 63 : 26
  // Each line moves up where the one above is left out.
  const clubY = y + 16
  const categoryY = clubY + (options.club ? 8 : 0)
  const targetY = categoryY + (options.category ? 10 : 0)
  const centred = { align: CENTRED }
  return [
    ...band(90, 16),
    options.photo && element('Picture', [30, 20, 30, 40]),
    name('FamCaps', [4, y, 82, 9], 16, { ...centred, bold: true }),
    name('GivCamel', [4, y + 8, 82, 7], 12, centred),
    club([4, clubY, 82, 6], 10, { ...centred, color: '555555' }),
    category('CatDescrUpper', [8, categoryY, 74, 8], 10, cardColor),
    options.target && element('SessionTarget', [4, targetY, 82, 6], { ...centred, size: scaled(10), color: '333333' }),
    zones([4, 112, options.qr ? 60 : 82, 12], 18, options.qr ? 0 : CENTRED),
    qr(68, 108, 18, 18),
  ]
}

/**
 * No element here says where somebody shoots, so shownOn leaves the place out and a change of
 * target does not put such a badge out of date.
 */
function landscapeCard(options: CardOptions): Part[] {
  const { area, heading, name, club, category, zones, qr, scaled, cardColor } = kitOf(options)
  // The photo covers 9 to 30, so the text starts at 33, or at 9 without it. The widths of 83 - x
  // keep its right edge at 83 either way, on a card 86 wide.
  const x = options.photo ? 33 : 9
  return [
    area(0, 0, 6, 54),
    heading([9, 2, 74, 6], { size: scaled(8), bold: true, color: '555555' }),
    options.photo && element('Picture', [9, 10, 21, 28]),
    name('FamCaps', [x, 10, 83 - x, 7], 13, { bold: true }),
    name('GivCamel', [x, 17, 83 - x, 6], 10),
    club([x, 24, 83 - x, 5], 8, { color: '555555' }),
    category('CatDescr', [x, 31, 34, 6], 8, cardColor),
    zones([9, 42, 50, 9], 13),
    qr(68, 37, 15, 15),
  ]
}

/**
 * The category has no background of its own: its white text lies on the coloured area placed just
 * before it, which runs from 112 to the card's lower edge at 140.
 */
function minimalBadge(options: CardOptions): Part[] {
  const { area, heading, name, club, category, zones, qr, scaled } = kitOf(options)
  const { logo, photo } = options
  const x = photo ? 44 : 6
  const line = { color: '333333' }
  return [
    logo && element('ToLeft', [6, 6, 16, 16]),
    heading([logo ? 25 : 6, 6, logo ? 69 : 88, 16], { size: scaled(10), bold: true, ...line }),
    photo && element('Picture', [6, 28, 33, 44]),
    name('FamCaps', [x, 28, 94 - x, 10], 18, { bold: true }),
    name('GivCamel', [x, 38, 94 - x, 8], 14),
    club([x, 48, 94 - x, 7], 10, { color: '555555' }),
    options.target && element('SessionTarget', [x, 56, 94 - x, 7], { size: scaled(10), ...line }),
    zones([6, 78, options.qr ? 64 : 88, 14], 20),
    qr(74, 76, 20, 20),
    area(0, 112, 100, 28),
    category('CatDescrUpper', [4, 116, 92, 20], 18),
  ]
}

const targetNumber = (placed: Placed, size: number) =>
  element('Target', placed, { size, bold: true, align: CENTRED, color: INK })

/**
 * Bibs put family and given name on one line and take no notice of the options for photo and
 * zones.
 */
function largeBib(options: CardOptions): Part[] {
  const { band, name, club, category, qr, scaled, cardColor } = kitOf(options)
  return [
    ...band(210, 20),
    targetNumber([10, 26, 190, 62], scaled(150)),
    name('FamCaps-GivCamel', [10, 92, 190, 14], 26, { bold: true, align: CENTRED }),
    club([10, 108, 190, 10], 16, { align: CENTRED, color: '444444' }),
    category('CatDescrUpper', [55, 122, 100, 12], 14, cardColor),
    qr(182, 120, 22, 22),
  ]
}

/**
 * Neither a logo nor a QR code is placed here, whatever the options say. The lower area ends at 92
 * + 13 = 105, the card's height.
 */
function compactBib(options: CardOptions): Part[] {
  const { area, heading, name, club, category, scaled } = kitOf(options)
  return [
    area(0, 0, 148, 10),
    heading([4, 0, 140, 10], { size: scaled(9), bold: true, align: CENTRED, color: WHITE }),
    targetNumber([4, 13, 140, 48], scaled(110)),
    name('FamCaps-GivCamel', [4, 64, 140, 10], 18, { bold: true, align: CENTRED }),
    club([4, 75, 140, 8], 12, { align: CENTRED, color: '444444' }),
    area(0, 92, 148, 13),
    category('CatDescrUpper', [4, 93, 140, 11], 12),
  ]
}

interface Template {
  id: string
  type: CardType
  /** In millimetres. */
  width: number
  height: number
  build: (options: CardOptions) => Part[]
}

/** The ready-made layouts. */
export const TEMPLATES = [
  { id: 'badge-portrait', type: 'A', width: 90, height: 130, build: portraitBadge },
  { id: 'badge-card', type: 'A', width: 86, height: 54, build: landscapeCard },
  { id: 'badge-clean', type: 'A', width: 100, height: 140, build: minimalBadge },
  { id: 'bib-a5', type: 'Q', width: 210, height: 148, build: largeBib },
  { id: 'bib-a6', type: 'Q', width: 148, height: 105, build: compactBib },
] as const satisfies readonly Template[]
export type TemplateId = (typeof TEMPLATES)[number]['id']

/**
 * Compared strictly, so undefined finds nothing; planPrintRun counts people whose card has an
 * unknown template as being without one.
 */
export const findTemplate = (id: unknown) => TEMPLATES.find((template) => template.id === id)
export const templatesFor = (type: CardType) => TEMPLATES.filter((template) => template.type === type)

/** What a card is made of, from back to front; nothing for an unknown layout. */
export const cardElements = (templateId: unknown, options?: unknown): CardElement[] =>
  findTemplate(templateId)
    ?.build(cleanOptions(options))
    .filter((part) => part !== false) ?? []
