/*
 * Checks the score cards from two sides. Some tests draw the whole document and read back the
 * texts of its pages, while others look at the block list or at the small sums behind it, such as
 * lines per card, target order and slot positions. contextOf builds a context on the shared
 * database, and a test that needs unusual data passes a callback that alters the bundle's rows
 * before the context is made from them. Page counts are taken from the blocks that carry a page
 * break.
 */
import { expect, test } from 'vitest'
import { useDatabase } from '../../../../../tests/support/databases'
import { createDocumentContext } from '../../../../../tests/support/document-context'
import { codesOn } from '../../../../../tests/support/pdf-codes'
import { textsOf } from '../../../../../tests/support/pdf-text'
import type { Block } from '../../description'
import { drawDocument } from '../../library/draw-document'
import type { PdfOptions, TournamentBundle } from '../../pdf-context'
import { lineTargets } from './field-card'
import { archersWithoutCard, lanesByTarget } from './lanes'
import { targetLayout } from './page-layouts'
import { buildScoreCardsDocument } from './score-cards'
import { printedLines } from './target-card'

const db = useDatabase('sqlite')

/** Six archers on two targets of four. */
const contextOf = (options: PdfOptions = {}, change?: (bundle: TournamentBundle) => void) =>
  createDocumentContext(db, { archers: 6 }, options, change)

test('prints a card for each place, target by target and distance by distance', async () => {
  const pages = await textsOf(await drawDocument(buildScoreCardsDocument(await contextOf())))
  // Keeps the place letters, the distance names and the bar code texts, which end in the distance
  // number. The third page is target 2 at distance 1, as each target runs through its distances
  // first. Its places C and D have no archer but still get a card.
  const cards = pages.map((texts) => texts.filter((text) => /^\d[A-D]$|^70m|-[12]$/.test(text)))
  expect(pages).toHaveLength(4)
  expect(cards[2]).toEqual(['2A', '70m-1', '610005K-CL-S1F-1', '2B', '70m-1', '610006D-CL-S1H-1', '2C', '2D'])
  expect(pages[1]).toContain('BERTRAND Anaïs')
})

test('passes over a distance that the target does not shoot', async () => {
  const { content } = buildScoreCardsDocument(
    await contextOf({}, ({ tournament_distances }) => {
      tournament_distances[0]!.Td2 = '-'
    }),
  )
  // The first page opens without a break, so one break means two pages: two targets at the one
  // distance left.
  expect(content.filter(({ pageBreak }) => pageBreak)).toHaveLength(1)
})

test.each([
  ['goes back to two distances', 0, 4],
  ['has shot the third one before that', 9, 6],
])('of a competition that %s', async (_, QuD3Score, pages) => {
  const { content } = buildScoreCardsDocument(
    await contextOf({}, ({ distance_info, qualifications }) => {
      // The copies get numbers two higher, so distances 1 and 2 are joined by 3 and 4. The spread
      // is complete before push adds anything, so the list does not grow while it is read.
      distance_info.push(...distance_info.map((row) => ({ ...row, DiDistance: row.DiDistance + 2 })))
      Object.assign(qualifications[0]!, { QuD3Score })
    }),
  )
  // Two targets at two distances make 4 pages. A score of 9 on the third distance brings that one
  // back, giving 2 x 3 = 6, while the fourth stays out.
  expect(1 + content.filter(({ pageBreak }) => pageBreak).length).toBe(pages)
})

/** All that is drawn on the first page, whatever the order. */
function itemsOf(content: readonly Block[]) {
  // With a single page there is no break and findIndex gives -1; the slice then runs to the end.
  // Block 0 is the empty text that opens the page, so it is left out.
  const next = content.findIndex(({ pageBreak }) => pageBreak)
  const page = content.slice(1, next > 0 ? next : undefined)
  return page
    .flatMap((block): object[] => ('canvas' in block ? block.canvas : [block]))
    .map((item) => JSON.stringify(item))
}

test.each([{ field: false }, { field: true }])('prints data into blank cards as on whole ones: %j', async (options) => {
  const context = await contextOf()
  const [complete, template, data] = (['complete', 'template', 'data'] as const).map((printMode) =>
    itemsOf(buildScoreCardsDocument({ ...context, pdfOptions: { ...options, printMode } }).content),
  )
  // The whole print mixes the two layers in its own order, hence the sorting. Equality means that
  // each item belongs to exactly one layer: one drawn in both, or in neither, would fail here.
  expect([...template!, ...data!].sort()).toEqual(complete!.sort())
  // Guards against a pass in which the blank card carries nearly everything and the data layer
  // next to nothing.
  expect(data!.length).toBeGreaterThan(20)
})

test('prints codes that readers read', async () => {
  const { content } = buildScoreCardsDocument(
    await contextOf({}, ({ modules_parameters }) => {
      // Without a server address wantsQrCode says no, and the last expected code would be missing.
      // In that code the address has gained a closing slash.
      const parameters = { ServerUrl: 'http://10.0.0.1/ianseo', ServerUrlPin: '1234' }
      for (const [MpParameter, MpValue] of Object.entries(parameters)) {
        modules_parameters.push({ MpModule: 'ISK-NG', MpParameter, MpTournament: 1, MpValue })
      }
    }),
  )
  expect(await codesOn(content)).toEqual([
    '610001K-CL-S1F-1',
    '610002T-CL-S1H-1',
    '610003K-CL-S1F-1',
    '610004D-CL-S1H-1',
    '{"u":"http:\\/\\/10.0.0.1\\/ianseo\\/","c":"TEST1|1234","s":"1","d":"1","t":"0001","st":"Q"}',
  ])
})

test('names the archers who have no card', async () => {
  // Three ways to miss a card: no target at all, a letter outside A to D, and a letter that
  // another archer already has. In the last case the fourth archer keeps the place and the third
  // is named.
  const context = await contextOf({}, ({ qualifications: [first, second, third, fourth] }) => {
    Object.assign(first!, { QuTarget: 0, QuLetter: '' })
    Object.assign(second!, { QuLetter: 'J' })
    Object.assign(third!, { QuLetter: fourth!.QuLetter })
  })
  expect(archersWithoutCard(context).map(({ EnId }) => EnId)).toEqual([10001, 10002, 10003])
  // Nobody's page comes first.
  expect(lanesByTarget(context).every((lanes) => lanes.some(({ archer }) => archer))).toBe(true)
})

test.each([
  [6, 6, 3, 12],
  [12, 6, 6, 12],
  [10, 3, 3, 10],
  [30, 1, 3, 10],
  [25, 1, 5, 5],
  [7, 1, 1, 7],
])('writes %i ends of %i arrows in lines of %i', (ends, arrows, lineArrows, lines) => {
  // Seven ends or fewer of 6 arrows are cut into threes, so 6 x 6 / 3 = 12 lines. Ends of one
  // arrow share a line by threes or fives if they divide evenly: 30 gives 10 lines, 25 gives 5,
  // and 7 keeps a line for each.
  expect(printedLines(ends, arrows)).toEqual({ lineArrows, lines })
})

test.each([
  [9, { ends: 12 }, [9, 10, 11, 12, 1, 2, 3, 4, 5, 6, 7, 8]],
  [3, { ends: 24, scoringEnds: 12, scoringOffset: 12 }, [15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 1, 2]],
])('begins a course at target %i with %j', (own, course, targets) => {
  const distance = { number: 1, arrows: 3, scoringEnds: 0, scoringOffset: 0, ...course }
  // The second course starts at 3 + 12 = 15, goes up to 24 and wraps round to 1, listing 12
  // targets in all.
  expect(lineTargets(own, distance)).toEqual(targets)
})

/**
 * Whole millimetres are enough to tell the slots apart, and they keep thirds such as 105.667 out
 * of the table.
 */
const places = (layout: ReturnType<typeof targetLayout>) => layout.slots.map(({ x, y }) => [x, y].map(Math.round))

test.each([
  [
    4,
    {},
    [90, 133.5],
    [
      [10, 10],
      [110, 10],
      [10, 139],
      [110, 139],
    ],
  ],
  [
    4,
    { qrCode: true, pageHeader: false },
    [90, 125.5],
    [
      [10, 10],
      [110, 10],
      [10, 162],
      [110, 162],
    ],
  ],
  [
    4,
    { isHorizontal: true },
    [65.5, 166],
    [
      [10, 13],
      [81, 13],
      [151, 13],
      [222, 13],
    ],
  ],
  [
    5,
    {},
    [85.667, 180],
    [
      [10, 10],
      [106, 10],
      [201, 10],
    ],
  ],
  [
    2,
    { qrCode: true },
    [103.5, 155],
    [
      [30, 10],
      [164, 10],
    ],
  ],
])('places the cards of %i archers a target with %j', (lanes, options, [w, h], slots) => {
  // Five archers get three slots a page, each (297 - 40) / 3 = 85.667 wide on a landscape A4
  // sheet, so the width is compared to three decimals and the height exactly.
  const layout = targetLayout(lanes, { isHorizontal: false, pageHeader: true, qrCode: false, ...options })
  expect(places(layout)).toEqual(slots)
  expect(layout.slots[0]!.w).toBeCloseTo(w!, 3)
  expect(layout.slots[0]!.h).toBe(h)
})
