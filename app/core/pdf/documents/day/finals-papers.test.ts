/*
 * Checks the papers of the finals by what a reader would find on them. Most tests build a
 * description, have it drawn as a real document and compare the texts of its pages; the one on
 * signs looks at the description itself. Small factories supply complete sides and matches, so a
 * test states just the values it is about.
 */
import { expect, test } from 'vitest'
import { english } from '../../../../../tests/support/document-context'
import { textsOf } from '../../../../../tests/support/pdf-text'
import type { CeremonyText } from '../../../engine/awards/ceremony-script'
import type { BracketMatch, MatchSide } from '../../../engine/day/bracket-matches'
import { targetKeypad } from '../../../engine/finals/keypad'
import type { DocumentDescription } from '../../description'
import { drawDocument } from '../../library/draw-document'
import { buildBracketsDocument } from './brackets'
import { buildAwardsScriptDocument } from './ceremony-script'
import { buildFinalReportDocument } from './final-report'
import { buildMatchScorecardsDocument } from './match-cards'
import { buildQrDocument, buildSignDocument } from './signs'

const { t } = english
/**
 * Gives one list of texts per page, which is why the tests pick a page before they look for words.
 */
const read = async (description: DocumentDescription) => textsOf(await drawDocument(description))
const heading = { tournament: { ToName: 'Open' } as never, notice: '' }

/**
 * Starts as a side that has not shot; `values` is spread last and so overrides the defaults.
 */
const side = (name: string, seed: number, values: Partial<MatchSide> = {}): MatchSide => ({
  id: seed,
  name,
  club: 'Arc Club',
  clubCode: '',
  seed,
  score: 0,
  total: 0,
  setPoints: '',
  arrows: '',
  tiebreak: '',
  closest: false,
  irm: 0,
  bye: false,
  win: false,
  ...values,
})
const match = (matchNo: number, phase: number, a: MatchSide, b: MatchSide): BracketMatch => ({
  matchNo,
  phase,
  named: phase,
  place: phase > 1 ? 0 : 1 + 2 * phase,
  a,
  b,
  status: 'done',
  won: 'score' as never,
  stored: '',
  target: '12',
  date: '2027-05-01',
  time: '14:00',
  len: 30,
})
/**
 * Nine arrows at three per end fill three ends, which the three set points of each side match.
 */
const final = match(
  0,
  0,
  side('ROUX Anne', 1, { score: 6, total: 84, setPoints: '2|2|2', arrows: 'KLJKJJLLI', win: true }),
  side('PETIT Léa', 3, { score: 0, total: 79, setPoints: '0|0|0', arrows: 'JJJIIJJII' }),
)

test('a card has room for every arrow, and shows those that are shot with the points of each set', async () => {
  // Five ends are offered but three were shot, so the filled card also covers ends that stay
  // blank.
  const card = {
    eventName: 'Recurve',
    match: final,
    keypad: targetKeypad(),
    format: { ends: 5, arrows: 3, so: 1, setMode: true },
  }
  const [blank] = await read(buildMatchScorecardsDocument({ ...heading, cards: [card], filled: false }, t))
  expect(blank).toEqual(expect.arrayContaining(['Recurve · Gold medal match', 'ROUX Anne', 'Total: ______']))
  // The match does hold arrows, so this shows that a blank card keeps them back.
  expect(blank).not.toContain('X')
  const [filled] = await read(buildMatchScorecardsDocument({ ...heading, cards: [card], filled: true }, t))
  // In the set system the total is the 6 set points and not the 84 points of the arrows; 29 is the
  // sum of a single end.
  expect(filled).toEqual(expect.arrayContaining(['X', '29', 'Total: 6']))
})

test('a bracket names both sides with their scores, and an event without matches has no page', async () => {
  // The side with the bye has no name, so the word "bye" has to come from the bracket itself.
  const semi = match(4, 2, side('ROUX Anne', 1, { win: true, score: 6 }), side('', 0, { bye: true }))
  const events = [
    { name: 'Recurve', matches: [semi, final] },
    { name: 'Compound', matches: [] },
  ]
  const pages = await read(buildBracketsDocument({ ...heading, events }, t))
  // Both rounds of the first event share one page, and the event without matches adds none.
  expect(pages).toHaveLength(1)
  expect(pages[0]).toEqual(expect.arrayContaining(['Recurve', 'Semi-finals', 'Gold medal match', 'PETIT Léa', 'bye']))
})

test('signs show arrows, and documents turn what is marked into codes; what no code can hold is named', async () => {
  const sign = buildSignDocument({ ...heading, first: 'Field', second: 'V', qr: '' }, t)
  expect(sign.content[1]).toMatchObject({ canvas: [{ type: 'polyline' }, { type: 'polyline' }] })
  const written = (body: string) => buildQrDocument({ ...heading, title: '', subject: '', body }, t)
  // Covers a line break, a code with spaces around its text, other markup that is dropped, and a
  // code with nothing but a space, which yields no block.
  const kinds = written('See<br>it <qrcode> https://a.example </qrcode><b>now</b><qrcode> </qrcode>').content
  expect(kinds.map((block) => ('text' in block ? block.text : 'code'))).toEqual(['See\nit', 'code', 'now'])
  // 900 times five characters make 4500, more than a QR code can hold; the error quotes the
  // beginning of the text.
  expect(() => written(`<qrcode>${'long '.repeat(900)}</qrcode>`)).toThrow('too long for a QR code: “long long')
})

test('a ceremony is read in one language or in two, the other one first where that is asked', async () => {
  const script: CeremonyText[] = [
    {
      key: 'R',
      order: 3,
      title: 'Recurve',
      intro: ['Welcome', 'Bienvenue'],
      presenters: [],
      empty: false,
      isBeforeFinals: true,
      openTies: ['Riom, Annecy'],
      places: [{ rank: 1, medal: ['Gold', 'Or'], name: 'ROUX Anne' }],
      applause: ['Applause', 'Applaudissements'],
    },
  ]
  const spoken = async (language: object) => {
    const [texts] = await read(buildAwardsScriptDocument({ ...heading, script, ...language }, t))
    // Drops the page header, which begins with the name of the tournament.
    return texts!.filter((text) => !text.startsWith('Open'))
  }
  // The comparison is exact, so it also proves that the second language is not printed unless
  // asked for.
  expect(await spoken({})).toEqual([
    '3) Recurve – after the qualification',
    'Tie not settled yet: Riom, Annecy',
    ...['Welcome', 'Gold', 'ROUX Anne', 'Applause'],
  ])
  const both = await spoken({ twoLanguages: true, swap: true })
  // The first two texts are the heading and the open tie; the introduction follows in both
  // languages, the second one first.
  expect(both.slice(2, 4)).toEqual(['Bienvenue', 'Welcome'])
})

test('the judges’ answers stand as people read them', async () => {
  const question = (type: number, answer: string) => ({ id: String(type), type, question: 'Sound?', answer })
  const questions = [question(2, '1'), question(4, 'Rain||Wind'), question(2, '')]
  const [texts] = await read(buildFinalReportDocument({ ...heading, questions }, t))
  // A stored "1" reads as "Yes", several choices are joined with commas, and a missing answer
  // shows a dash.
  expect(texts).toEqual(expect.arrayContaining(['Yes', 'Rain, Wind', '—']))
})
