/*
 * Checks the functions that turn stored display rows into what screens show, and input back into
 * rows, with plain values and no database. Texts and addresses come first, then the areas of a
 * channel, then colours and pages. The last test feeds the row that it creates into a second
 * change and then into the view, so its steps build on each other.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../db/rows'
import { TVOut } from '../../db/schema/display'
import { areaRows, channelsView, sideHeights } from './channels'
import { cleanColors, pageParamsRow, pageView } from './screens'
import { cleanUrl, htmlToText, textToHtml } from './texts'

test('a text comes back from its stored form, and leaves the markup of others behind', () => {
  const text = 'Lunch <13:30> & "Arc"\nField B'
  expect(textToHtml(text)).toBe('Lunch &lt;13:30&gt; &amp; &quot;Arc&quot;<br>Field B')
  expect(htmlToText(textToHtml(text))).toBe(text)
  // The closing `</P>` and the two line breaks make three, which shrink to two. `&amp;` is decoded
  // last, so `&amp;lt;` ends as the text `&lt;` and not as `<`.
  expect(htmlToText('<style>p{}</style><P>One</P><script>x</script>\n\n<b>&amp;lt; two</b>')).toBe('One\n\n&lt; two')
})

test('a text whose tags never end is read at once', () => {
  // Both texts open a tag 300,000 characters or more before the end without closing it. An
  // expression that searched for the end anew from each beginning would run into the time limit of
  // the test.
  for (const tags of ['<script>'.repeat(300_000), `<br${' '.repeat(300_000)}`]) {
    expect(htmlToText(`Lunch${tags}`)).toMatch(/^Lunch/)
  }
})

test.each([
  ['  https://example.org/a?b=1 ', 'https://example.org/a?b=1'],
  ['javascript:alert(1)', ''],
  ['https://example.org/a b', ''],
  [`http://${'a'.repeat(300)}`, `http://${'a'.repeat(248)}`],
])('the web page of %j', (typed, address) => {
  expect(cleanUrl(typed)).toBe(address)
})

test('areas have fixed heights, share the rest, or are hidden', () => {
  // A bare `50` may be stored, but without a unit it fixes no size, so that area shares the rest.
  // Whatever begins with `0` is hidden, even `0.5vh`, and so is type 0 whatever its height.
  const areas = ['50%', '', '50', '0%', '0.5vh', '12.5vh'].map((height) => ({ type: 5, height }))
  const shown = sideHeights([...areas, { type: 0, height: '50%' }])
  expect(shown.map(({ size }) => size)).toEqual(['50%', undefined, undefined, '12.5vh'])
})

test('four areas at most are stored, each with what its kind needs', () => {
  const filled = { ruleId: 3, url: 'https://a.example', message: ' Lunch ', tourCode: '' }
  const rows = areaRows(
    [
      { ...filled, type: 3, height: 'high' },
      { ...filled, type: 1 },
      { ...filled, type: 2 },
    ],
    'CUP',
  )
  // Type 3 is stored as 5, and `high` is no height, so each of three areas gets 100 / 3 rounded
  // down. The empty `tourCode` gives way to `CUP`, but only where a screen is shown.
  expect(rows.map((row) => [row.TVORuleType, row.TVOHeight, row.TVORuleId, row.TVOTourCode])).toEqual([
    [5, '33%', 3, 'CUP'],
    [1, '33%', 0, ''],
    [2, '33%', 0, ''],
  ])
  expect(rows.map((row) => row.TVOMessage + row.TVOUrl)).toEqual(['', 'Lunch', 'https://a.example'])
  // Six areas are cut to four, and an empty list still gives one area of full height.
  expect([areaRows(Array(6).fill({}), '').length, areaRows([], 'CUP')[0]!.TVOHeight]).toEqual([4, '100%'])
})

test('a channel has the name of its last area that has one, and Ianseo’s kinds of areas', () => {
  const areas = [
    { TVOSide: 1, TVOName: 'Hall', TVORuleType: 4 },
    { TVOSide: 0, TVOName: 'TV', TVORuleType: 6 },
  ]
  // The rows come in the wrong order on purpose: sorted by side, `Hall` is last and gives the
  // name. Type 4 reads as 5, while 6 stays as it is.
  const [channel] = channelsView(areas.map((row) => rowOf(TVOut, { TVOId: 2, ...row })))
  expect(channel).toMatchObject({
    id: 2,
    name: 'Hall',
    sides: [
      { side: 0, type: 6 },
      { side: 1, type: 5 },
    ],
  })
})

test('colours are six digits, else those that stand there', () => {
  const given = { TV_TR_Color: '#aabbcc', TV_TH_Color: 'red', TV_TH_BGColor: '#abc' }
  // `red` falls back to the given base, in capitals. `#abc` has only three digits and nothing in
  // the base, so the default stands.
  expect(cleanColors(given, { TV_TH_Color: '#00ff00' })).toMatchObject({
    TV_TR_Color: '#AABBCC',
    TV_TH_Color: '#00FF00',
    TV_TH_BGColor: '#CCCCCC',
  })
})

test('a page keeps what it is not told, and its events where its kind has them', () => {
  const created = pageParamsRow({ type: 'fint', time: 1, events: 'A, B' })
  expect(created).toMatchObject({
    TVPPage: 'FINT',
    TVPTimeStop: 3,
    TVPEventTeam: 'A|B',
    TVPEventInd: '',
    TVPColumns: 'ALL',
  })
  // An unknown type leaves the stored `FINT`, so the events stay in the teams' column.
  const changed = pageParamsRow({ type: 'nothing', time: 20 }, { ...created, TVPColumns: 'X', TVPNumRows: 7 })
  expect(changed).toEqual({ ...created, TVPTimeStop: 20, TVPColumns: 'X', TVPNumRows: 7 })
  // `TVSTime` 0 means that the page itself sets no time: the parameters' 20 seconds count, or 15
  // where there are none.
  const page = { TVSId: 1, TVSOrder: 1, TVSTime: 0, TVSTable: 'DB', TVSContent: 1 }
  expect(pageView(page, changed)).toMatchObject({ time: 20, events: ['A', 'B'], supported: true })
  expect(pageView(page)).toMatchObject({ type: 'QUAL', time: 15, events: [] })
})
