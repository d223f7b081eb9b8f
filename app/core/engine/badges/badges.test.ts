/*
 * Checks the rules for badges and bibs without a database: cleaning options, laying out cards and
 * sheets, writing and drawing elements, matching scans, and choosing people and models. The tests
 * call the functions directly with small literal records. Most of those about a person start from
 * the shared `anne` and override single fields, so changing her changes many expected values. The
 * expected numbers are literal positions and sizes, so a moved line or margin shows up here.
 */
import { expect, test } from 'vitest'
import { cleanOptions, DEFAULT_OPTIONS } from './card-options'
import { isDark, PALETTE } from './colors'
import { type DrawingContext, drawCard, formatCategory, formatName, zoneSquares } from './drawing'
import { ianseoElements } from './ianseo-cards'
import { cardFor, filterPeople, matchScan, type Person, qrText } from './people'
import { planPrintRun } from './print-run'
import { sheetLayout } from './sheet'
import { cardElements, findTemplate, TEMPLATES } from './templates'

const context: DrawingContext = { compName: 'Grand Prix', logo: '', tourCode: 'GP26' }
/**
 * The lower-case name with its particles, hyphen and accent lets the name formats show what they
 * do to each. The target has a leading zero because drawing must drop it.
 */
const anne: Partial<Person> = {
  id: 1,
  code: '123456',
  familyName: 'de la tour-dupré',
  givenName: 'anne',
  club: 'Arc Club',
  clubCode: '7',
  division: 'R',
  klass: 'SH',
  category: 'RSH',
  categoryLabel: 'Recurve Senior',
  color: '1F4E9E',
  areas: [true, false, false, true],
  star: false,
  session: 2,
  target: '012A',
  hasPhoto: true,
}

test.each([
  [undefined, {}],
  [
    { title: ` ${'x'.repeat(41)}`, club: 'true', target: 0, size: 'L' },
    { title: 'x'.repeat(40), target: false },
  ],
  [
    { color: ' #1e8c5a', photo: 'yes', textSize: 's' },
    { color: '1E8C5A', photo: false },
  ],
  [
    { color: 'blue', title: null, textSize: 'S' },
    { color: '1F4E9E', textSize: 'S' },
  ],
])('reads the options %j', (given, changes) => {
  // Only what differs from the defaults is listed. Text is trimmed before it is cut, so a blank
  // and 41 letters leave 40. Colours lose their # and become upper case, 'yes' does not switch an
  // option on, and a lower-case 's' is no text size.
  expect(cleanOptions(given)).toEqual({ ...DEFAULT_OPTIONS, ...changes })
})

// Positions follow from centring the cards on A4, 210 × 297 mm. Two portrait badges 90 wide with a
// gap of 4 take 184, which leaves 13 at either side, so they start at 13 and 107. Two A6 bibs of
// 148 need 296 side by side, so that sheet lies on its long side.
test.each([
  ['badge-portrait', '13;107', '16.5;150.5'],
  ['badge-card', '17;107', '5.5;63.5;121.5;179.5;237.5'],
  ['badge-clean', '5;105', '8.5;148.5'],
  ['bib-a5', '0', '0.5;148.5'],
  ['bib-a6', '0.5;148.5', '0;105'],
])('lays %s on sheets', (id, xs, ys) => {
  const { width, height } = findTemplate(id)!
  const layout = sheetLayout(width, height)
  expect([layout.xs.join(';'), layout.ys.join(';')]).toEqual([xs, ys])
  expect(sheetLayout(width, height, 'card')).toEqual({ paperW: width, paperH: height, xs: [0], ys: [0] })
})

test('gives a card that no sheet can hold a page of its own', () => {
  // 300 is more than either side of A4, so turning the sheet does not help and the page takes the
  // size of the card.
  expect(sheetLayout(300, 300)).toEqual({ paperW: 300, paperH: 300, xs: [0], ys: [0] })
})

/**
 * An empty string turns each switch off and leaves the title blank, which gives the barest card.
 */
const off = Object.fromEntries(Object.keys(DEFAULT_OPTIONS).map((name) => [name, '']))
const placesOf = (id: string, options?: object) =>
  cardElements(id, options).map(({ type, x, y, w, h }) => `${type} ${x},${y} ${w}×${h}`)

test('moves the lines of a badge up where others are left out', () => {
  expect(placesOf('badge-portrait', off)).toEqual([
    'ColoredArea 0,0 90×16',
    'CompName 3,0 84×16',
    'Athlete 4,26 82×9',
    'Athlete 4,34 82×7',
  ])
  // The last five elements are enough, since the lines above them keep their places in this
  // comparison.
  const linesOf = (options?: object) => placesOf('badge-portrait', options).slice(-5)
  expect(linesOf()).toEqual([
    'Club 4,79 82×6',
    'Category 8,87 74×8',
    'SessionTarget 4,97 82×6',
    'AccessGraphics 4,112 60×12',
    'AthQrCode 68,108 18×18',
  ])
  // Leaving out photo and club lifts both lines by 45, from 87 to 42 and from 97 to 52, so the
  // distance between them stays 10.
  expect(linesOf({ photo: false, club: false }).slice(1, 3)).toEqual(['Category 8,42 74×8', 'SessionTarget 4,52 82×6'])
  // Without the QR code the zones take over its room: from x 4 a width of 82 ends at 86, just
  // where the code ended, and align 1 centres them.
  expect(cardElements('badge-portrait', { qr: false }).at(-1)).toMatchObject({ w: 82, align: 1 })
})

test('keeps all parts of every layout on its card', () => {
  for (const { id, width, height } of TEMPLATES) {
    for (const options of [{}, off, { title: 'Finals', photo: false }]) {
      const outside = cardElements(id, options).filter(({ x, y, w, h }) => x + w > width || y + h > height)
      expect(outside).toEqual([])
    }
  }
  // An unknown template gives no elements instead of an error.
  expect(cardElements('badge-other')).toEqual([])
})

test('writes elements as Ianseo prints them', () => {
  const [area, , , , name] = ianseoElements(cardElements('badge-portrait', { textSize: 'L' }))
  expect(area).toMatchObject({ IceOrder: 1, IceType: 'ColoredArea', IceContent: '', IceCardPage: 1 })
  // This is the text form of PHP's serialize, where s:7 announces a string of seven bytes. A
  // changed value therefore needs its length changed too, and the order of the keys counts in this
  // comparison.
  expect(area!.IceOptions).toBe(
    'a:10:{s:1:"X";i:0;s:1:"Y";i:0;s:1:"W";i:90;s:1:"H";i:16;s:4:"Font";s:5:"arial";s:3:"Col";s:7:"#000000";s:7:"BackCol";s:0:"";s:7:"BackCat";s:1:"1";s:4:"Size";i:10;s:4:"Just";i:0;}',
  )
  expect(name!.IceOptions).toContain('s:4:"Font";s:7:"arialbd";s:3:"Col";s:7:"#111111"')
  expect(name!.IceOptions).toContain('s:4:"Size";i:19;s:4:"Just";i:1;')
  const [own] = ianseoElements(cardElements('bib-a6', { color: 'C0392B' }))
  // The badge area above has BackCat set and BackCol empty; a bib with a colour of its own has it
  // the other way round.
  expect(own!.IceOptions).toContain('s:7:"BackCol";s:7:"#C0392B";s:7:"BackCat";s:0:""')
})

test.each([
  ['FamCaps-GivCamel', 'DE LA TOUR-DUPRÉ Anne'],
  ['FamCamel-GAlone', 'De La Tour-Dupré a.'],
  ['GivCaps-Nickname-ClubCaps', 'ANNE ARC CLUB'],
])('writes a name as %s', (format, text) => {
  // Letters after a blank or a hyphen are capitalised as well. Anne has no nickname, so that part
  // vanishes without leaving a double blank.
  expect(formatName(anne, format)).toBe(text)
})

test.each([
  ['CatCode', 'RSH'],
  ['CatCode-EvDescr', 'RSH - Recurve Senior'],
  ['CatDescrUpper', 'RECURVE SENIOR'],
  ['', 'Recurve Senior'],
])('writes a category as %j', (format, text) => {
  // An empty format falls back to the description as it is written.
  expect(formatCategory(anne, format)).toBe(text)
})

test('draws what a card shows of somebody', () => {
  const elements = cardElements('badge-portrait')
  const items = drawCard(elements, anne, context)
  const texts = items.flatMap((item) => (item.kind === 'text' ? [item.text] : []))
  const place = 'Départ 2 · Cible 12A'
  expect(texts).toEqual(['Grand Prix', 'DE LA TOUR-DUPRÉ', 'Anne', 'Arc Club', 'RECURVE SENIOR', place])
  // Areas 0 and 3 are the open ones of her list, and the square takes the colour of her category.
  // The QR text joins code, division and class, the form that matchScan reads.
  expect(items.slice(-2)).toMatchObject([{ zones: ['0', '3'], fill: '1F4E9E' }, { text: '123456-R-SH' }])
  // Without a logo there is none, and without a photo the place for one.
  expect(items.filter(({ kind }) => kind === 'image')).toMatchObject([{ src: '', placeholder: true }])
  // An empty object matches any item, so only zones and place are compared closely. The place
  // becomes an empty text rather than disappearing, which keeps the number of items the same.
  expect(drawCard(elements, { ...anne, star: true, session: 0, target: '' }, context)).toMatchObject(
    items.map((item) =>
      item.kind === 'zones' ? { zones: ['*'] } : item.kind === 'text' && item.text === place ? { text: '' } : {},
    ),
  )
})

test('keeps the squares of many zones within their box', () => {
  const box = { kind: 'zones', x: 4, y: 112, w: 60, h: 12, fill: '' } as const
  // Squares are as high as the box, 12, with 1.5 between them, so the second starts at 4 + 12 +
  // 1.5 = 17.5. Centred, the two take 25.5 of 60 and start at 21.25.
  expect(zoneSquares({ ...box, zones: ['0', '1'] })).toMatchObject([
    { x: 4, w: 12 },
    { x: 17.5, h: 12 },
  ])
  expect(zoneSquares({ ...box, zones: ['0', '1'], align: 1 })[0]!.x).toBe(21.25)
  // Eight squares of full size would need 106.5, so they shrink until the last ends at the edge of
  // the box, 4 + 60 = 64.
  const last = zoneSquares({ ...box, zones: [...'01234567'] }).at(-1)!
  expect(last.x + last.w).toBeCloseTo(64)
})

test('turns dark text white on a dark fill, and leaves all other colours', () => {
  const [element] = cardElements('bib-a6').filter(({ type }) => type === 'Athlete')
  const colorOn = (color: string, bg: string) =>
    drawCard([{ ...element!, color, bg }], anne, context).map((item) => (item.kind === 'text' ? item.color : ''))
  // The first item is no text and maps to an empty string; the second is the name. White on the
  // light E8A020 stays white, as only dark text on a dark fill is changed.
  expect(colorOn('111111', '1F4E9E')).toEqual(['', 'FFFFFF'])
  expect(colorOn('111111', 'E8A020')).toEqual(['', '111111'])
  expect(colorOn('FFFFFF', 'E8A020')).toEqual(['', 'FFFFFF'])
  expect(PALETTE.filter((color) => !isDark(color))).toEqual(['E8A020'])
})

/**
 * Entries 2 and 3 share a code but are different people, so the code alone must not pick one.
 * MANUAL-9 has a hyphen of its own, which must not be taken for the start of the division.
 */
const people = [
  anne,
  { id: 2, code: '77A', familyName: 'Petit', division: 'R', klass: 'SH' },
  { id: 3, code: '77A', familyName: 'Grand', division: 'C', klass: 'SH' },
  // Two starts of one archer.
  { id: 4, code: '88B', familyName: 'Roy', givenName: 'Léa', division: 'R', klass: 'SF' },
  { id: 5, code: '88b', familyName: 'ROY', givenName: 'Lea', division: 'C', klass: 'SF' },
  { id: 6, code: 'MANUAL-9', familyName: 'Noir', division: 'R', klass: 'SH' },
  // Without a licence, some have a category of their own, be it with two starts.
  { id: 7, code: '', familyName: 'Lenoir', division: 'V', klass: 'O' },
  { id: 8, code: '', familyName: 'LENOIR', division: 'V', klass: 'O' },
  { id: 9, code: '', familyName: 'Blanc', division: 'V', klass: 'P' },
  { id: 10, code: '', familyName: 'Brun', division: 'V', klass: 'P' },
]
test.each([
  ['  123456-r-sh ', 1],
  ['123456', 1],
  ['123456-OLD-CATEGORY', 1],
  ['77A', undefined],
  ['77a-C-SH', 3],
  ['88B', 4],
  ['88B-C-SF', 5],
  ['MANUAL-9-R-SH', 6],
  ['MANUAL-9', undefined],
  ['-V-O', 7],
  ['-V-P', undefined],
  ['-V-X', undefined],
  ['-', undefined],
  [' ', undefined],
])('%j stands for entry %s', (text, id) => {
  // A code whose category is outdated still finds its only holder. Where several entries fit, the
  // first is taken if they are one person, as with 88B, and nobody if they are not, as with 77A or
  // -V-P.
  expect(matchScan(text, people)?.id).toBe(id)
})

test('fills the places of a QR code', () => {
  // Only the first of two equal places is filled; the second stays as written.
  expect(qrText(anne, '{TOURNAMENT}/{COUNTRY}/{ENCODE}/{ENCODE}', 'GP26')).toBe('GP26/7/123456/{ENCODE}')
  expect(qrText(anne, '')).toBe('123456-R-SH')
})

test('finds who is to be printed, badges and bibs apart', () => {
  const listed = [
    { ...anne, id: 1, printed: '2027-01-01 09:00:00', bibPrinted: '' },
    { ...anne, id: 2, printed: '', bibPrinted: '2027-01-01 09:00:00', session: 1, hasPhoto: false },
  ]
  // Takes the parameter types of filterPeople without the first, so the helper follows its
  // signature.
  const idsOf = (...[filter, type]: Parameters<typeof filterPeople> extends [unknown, ...infer Rest] ? Rest : never) =>
    filterPeople(listed, filter, type).map(({ id }) => id)
  expect(idsOf({ notPrinted: true })).toEqual([2])
  expect(idsOf({ notPrinted: true }, 'Q')).toEqual([1])
  expect([idsOf({ session: '2' }), idsOf({ withoutPhoto: true }), idsOf({ withPhoto: true })]).toEqual([[1], [2], [1]])
  // An empty list of ids sets no limit, and an id that is not among the people is passed over.
  expect([idsOf({ category: 'RSF' }), idsOf({ ids: [2, 3] }), idsOf({ ids: [] })]).toEqual([[], [2], [1, 2]])
})

test('gives everybody the model of his category, else that for all, else the first', () => {
  // A model without categories is the one for all.
  const model = (number: number, type: 'A' | 'Q', ...categories: string[]) => ({ number, type, categories })
  const cards = [model(1, 'A', 'RSF'), model(2, 'A'), model(3, 'A', 'RSH'), model(1, 'Q')]
  expect(cardFor(anne, cards)?.number).toBe(3)
  expect(cardFor({ category: 'X' }, cards)?.number).toBe(2)
  expect(cardFor({ category: 'X' }, cards.slice(0, 1))?.number).toBe(1)
  // Models of the other type never step in, so a missing bib gives undefined.
  expect(cardFor(anne, cards.slice(0, 3), 'Q')).toBeUndefined()
})

test('prints everybody by the model of his category, and says who has none', () => {
  const [first, second, third] = ['RSH', 'RSF', 'RSH'].map((category, index) => ({
    ...({ ...anne, id: index + 1, category, printed: '', bibPrinted: 'yes' } as Person),
  }))
  const model = (number: number, type: 'A' | 'Q', template: string, ...categories: string[]) => ({
    number,
    type,
    template,
    categories,
  })
  const cards = [model(1, 'A', 'badge-card', 'RSH'), model(2, 'A', '', 'RSF'), model(1, 'Q', 'bib-a5')]
  const run = (filter = {}) => planPrintRun([first!, second!, third!], cards, { notPrinted: true, ...filter })
  // The second person's own model has no template, so she counts under `without` and is not given
  // another model.
  expect(run()).toEqual({ type: 'A', count: 2, without: 1, groups: [{ card: cards[0], people: [first, third] }] })
  // All three have their bibs marked as printed, so the run for bibs is empty until that filter is
  // lifted.
  expect(run({ card: 'Q-1' })).toMatchObject({ type: 'Q', count: 0 })
  expect(run({ card: 'Q-1', notPrinted: false }).groups[0]!.people).toHaveLength(3)
})
