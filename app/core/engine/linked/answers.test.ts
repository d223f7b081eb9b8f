/*
 * Checks which answers a refused change offers and which one is chosen beforehand, by feeding
 * made-up refusals to questionsOf. The helpers build a change with 236 here against 240 on the
 * web, and each case overrides only what it is about.
 */
import { expect, test } from 'vitest'
import { questionsOf } from './answers'
import type { RefusedChange } from './refused-changes'

const AT = Date.parse('2027-05-01T12:00:00Z')
/**
 * Negative seconds give a time before noon.
 */
const after = (seconds: number) => new Date(AT + 1000 * seconds).toISOString()
const score = (QuD1Score: number) => ({ who: 'Ada', values: { QuD1Score } })

/** A score that was typed here at noon, and another one on the web, so many seconds later. */
const change = (seconds: number, others: Partial<RefusedChange> = {}): RefusedChange => ({
  key: '1',
  domain: 'results',
  name: 'set',
  args: [1, { QuId: 5, QuD1Score: 236 }],
  created: {},
  user: '',
  createdAt: after(0),
  choice: null,
  here: score(236),
  web: { ...score(240), at: after(seconds) },
  refusal: { code: 'SCORE_CHANGED', message: '', stored: { QuD1Score: 240 } },
  ...others,
})

// Beforehand a side is chosen only if the times lie more than 10 seconds and less than 12 hours
// apart: 60 seconds decide, 8 and 86,400 do not. A web score of 0 counts as nothing entered. One
// answer is left where the refusal rests on data but does not tell what stands there.
test.each<[string, RefusedChange, answers: number, choice: string | null]>([
  ['was typed there later', change(60), 2, 'web'],
  ['was typed here later', change(-60), 2, 'local'],
  ['was typed at once', change(8), 2, null],
  ['was typed by a clock of another day', change(86_400), 2, null],
  ['was chosen otherwise', change(60, { choice: 'local' }), 2, 'local'],
  ['was taken back there', change(60, { web: { ...score(0), at: after(60) } }), 2, null],
  ['is deleted here', change(-60, { domain: 'registration', name: 'removeArcherFromSession', args: [5, {}] }), 2, null],
  ['can be told by nobody', change(0, { web: score(240) }), 2, null],
  ['is refused for what no one can overrule', change(0, { refusal: { code: 'CLUB_UNKNOWN', message: '' } }), 1, null],
  ['is refused for a right', change(0, { refusal: { code: 'FORBIDDEN', message: '', status: 403 } }), 2, null],
])('what %s is asked about accordingly', (_, refused, answers, choice) => {
  expect(questionsOf([refused])).toMatchObject([{ answers: { length: answers }, choice }])
})

test('of an archer whom the web has deleted people are asked once, with all that he has shot by the last change', () => {
  const shot = (QuD2Score: number): Partial<RefusedChange> => ({
    gone: 5,
    here: { ...score(236), archer: { Entries: [{ EnId: 5 }], Qualifications: [{ QuId: 5, QuD2Score }] } },
  })
  // Both share the same gone id, so the second adds its key to the first question and replaces its
  // picture, 0 by 240.
  const changes = [change(0, shot(0)), change(0, { ...shot(240), key: '2' })]
  expect(questionsOf(changes)).toMatchObject([{ keys: ['1', '2'], here: shot(240).here }])
})
