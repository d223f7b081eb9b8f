/*
 * Builds printed forms from small inputs, draws them and compares the texts found on each page.
 * Most tests pass through read, so they cover the builder and the drawing together, and the order
 * of texts in an expectation is the order in which the page yields them. The inputs are plain
 * objects without a database.
 */
import { expect, test } from 'vitest'
import { english } from '../../../../tests/support/document-context'
import { textsOf } from '../../../../tests/support/pdf-text'
import type { DocumentDescription } from '../description'
import { drawDocument } from '../library/draw-document'
import { buildBadgesDocument, fitSize } from './badges'
import { buildGreffeDocument } from './greffe'
import { buildLeagueStandingsDocument } from './league-standings'
import { buildDelaysReportDocument, buildLoopReportDocument, buildSpotterReportsDocument } from './run-archery-forms'
import { buildResultsDocument, buildStartListDocument } from './run-archery-lists'

const { t } = english
/**
 * Gives one list of texts for each page, so the length of the result is the number of pages.
 */
const read = async (description: DocumentDescription) => textsOf(await drawDocument(description))

const race = {
  tournament: { name: 'Sprint', where: 'Orléans', date: '2026-05-16', dateTo: '2026-05-16' },
  raceTitle: 'Men · Finals',
  team: false,
}
/**
 * Fills the fields a test does not care about with zeros and empty texts; values are spread last
 * and so override them.
 */
const runner = (bib: string, startAt: string, values = {}) => ({
  bib,
  startAt,
  name: `RUNNER ${bib}`,
  category: 'S1H',
  club: '',
  group: 0,
  target: 1,
  note: '',
  qualified: '',
  pool: 0,
  rank: 0,
  irm: 0,
  final: 0,
  running: 0,
  arrowPenalty: 0,
  loopPenalty: 0,
  plus: 0,
  minus: 0,
  ...values,
})

test('calls the runners ten minutes before they start', async () => {
  // Given in the wrong order on purpose: the earlier start must come out first. Ten minutes before
  // 00:05:00 lies on the previous day, so the call must wrap to 23:55 and not turn negative. The
  // call is written without seconds, 08:55 for a start at 09:05:30.
  const rows = [runner('2', '2026-05-16T09:05:30'), runner('1', '2026-05-16T00:05:00')]
  const [texts] = await read(buildStartListDocument({ ...race, rows }, t))
  const times = texts!.filter((text) => /^\d\d:\d\d/.test(text))
  expect(times).toEqual(['00:05:00', '23:55', '09:05:30', '08:55'])
})

test('ranks each pool, with those who are out of it behind', async () => {
  // Times are in seconds: 382.1 prints as 6:22.1, a penalty of 90 as +1:30.0 and a deduction of 5
  // as -0:05.0. In pool 1 the ranked runner leads, the one marked DNF follows with his time, and
  // the one with neither rank nor time is last. Pool 2 comes first in the input but second on
  // paper.
  const rows = [
    runner('7', '', { pool: 2, rank: 1, final: 400 }),
    runner('3', '', { pool: 1 }),
    runner('4', '', { pool: 1, rank: 29999, irm: 7, final: 500, running: 500 }),
    runner('5', '', { pool: 1, rank: 1, final: 382.1, arrowPenalty: 90, minus: 5 }),
  ]
  const [texts] = await read(buildResultsDocument({ ...race, rows, phase: 1, poolName: (pool) => `Pool ${pool}` }, t))
  expect(texts!.filter((text) => /^Pool|^RUNNER|^DNF$|^[-+]?\d+:/.test(text))).toEqual([
    ...['Pool 1', 'RUNNER 5', '6:22.1', '+1:30.0', '-0:05.0', 'DNF', 'RUNNER 4', '8:20.0', 'RUNNER 3'],
    ...['Pool 2', 'RUNNER 7', '6:40.0'],
  ])
})

test('prints a form for each target, and 25 runners on a page of the loop', async () => {
  // Spread over three targets, the 26 runners make groups of 9, 9 and 8. The spotters' first page
  // holds two targets with 18 bibs, and the second page the remaining 8.
  const rows = Array.from({ length: 26 }, (_, index) => runner(String(100 + index), '', { target: 1 + (index % 3) }))
  const bibsOn = (texts: string[]) => texts.filter((text) => /^1\d\d$/.test(text)).length
  const spotters = await read(buildSpotterReportsDocument({ ...race, rows, format: { spots: 4 }, perTarget: 4 }, t))
  expect(spotters.map(bibsOn)).toEqual([18, 8])
  // A single runner still gets a form with four lines, the unused ones left blank for writing.
  const alone = { rows: rows.slice(0, 1), format: { spots: 4 }, perTarget: 0 }
  const [withBlanks] = await read(buildSpotterReportsDocument({ ...race, ...alone }, t))
  // In the head, and on each of four lines.
  expect(withBlanks!.filter((text) => text === 'W')).toHaveLength(5)
  expect((await read(buildLoopReportDocument({ ...race, rows }, t))).map(bibsOn)).toEqual([25, 1])
  // No runners are passed here; the two titles show that two forms share the first page.
  const [delays] = await read(buildDelaysReportDocument({ ...race, perTarget: 4 }, t))
  expect(delays!.filter((text) => text.includes('Delays Report'))).toHaveLength(2)
})

test('lays badges on as many sheets as they need', async () => {
  const drawing = [{ kind: 'text', text: 'DUPONT', x: 1, y: 1, w: 60, h: 8, color: '000000' } as const]
  const cards = Array.from({ length: 9 }, () => ({ drawing, width: 85, height: 54 }))
  // Two columns and two rows give four places on a sheet, so nine cards need three sheets with 4,
  // 4 and 1. Each card draws one text, which makes the number of texts the number of cards.
  const layout = { paperW: 210, paperH: 297, xs: [18, 107], ys: [8, 66] }
  expect((await read(buildBadgesDocument({ cards, layout }, t))).map(({ length }) => length)).toEqual([4, 4, 1])
  expect(fitSize('X'.repeat(14), 16, 40, 10, true)).toBeCloseTo(13.5, 1)
  expect(fitSize('X'.repeat(30), 10, 20, 5)).toBe(4)
})

test('asks nothing more of who has paid too much, and dates no competition without a date', async () => {
  // Paid exceeds the total by 765,44 €, yet the amount left must read 0,00 € and not a negative
  // sum.
  const record = {
    number: 'F-0001',
    issuedAt: '2026-05-16',
    payer: { label: 'Arc Club' },
    totalCents: 123456,
    paidCents: 200000,
  }
  const [texts] = await read(
    buildGreffeDocument(
      { kind: 'invoice', record, tournament: { name: 'Cup', location: 'Orléans', startDate: '' } },
      t,
    ),
  )
  // No organiser is given, so the competition's name stands in the head as well as in its own
  // place. The empty date leaves "Orléans" without a separator behind it.
  expect(texts).toEqual([
    ...['Cup', 'Invoice', 'No. F-0001', 'Date 16/05/2026', 'Cup', 'Orléans', 'Payer', 'Arc Club'],
    ...['Total', '1 234,56 €', 'Paid', '2 000,00 €', 'Left to pay', '0,00 €'],
    ...['TVA non applicable, art. 261-7-1° b du CGI', 'Thank you and good shooting!'],
  ])
})

test('shows the legs of a league in which somebody has points', async () => {
  // Legs 1 and 3 have points, so M2 and M4 get no column. Rank 0 and the empty club code each
  // print as a dash, and the category without rows gets no table.
  const team = { rank: 0, teamName: 'Archers', coCode: '', stages: { 1: { total: 9 }, 3: { total: 4 } }, total: 13 }
  const standingsGroups = [
    { categoryKey: 'CL', label: '', rows: [team] },
    { categoryKey: 'CO', label: '', rows: [] },
  ]
  const [texts] = await read(buildLeagueStandingsDocument({ leagueName: 'League', standingsGroups }, t))
  expect(texts).toEqual([
    ...['CL', 'Rank', 'Team', 'Club', 'M1', 'M3', 'Total', '-', 'Archers', '-', '9', '4', '13', 'League'],
  ])
})
