// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { requireSeen } from '../engine/operations/seen'
import type { CreationFields } from '../engine/tournaments/creation'
import { badRequest, codedError } from '../errors'
import type { RepositoryFactory } from '../repositories/factory'
import type { Save } from './save'
import { createSaveService } from './save.service'

type Stored = Record<string, unknown>

/** What the server holds, and what befalls the requests to it. */
let stored: Stored
/**
 * When 'offline', a request fails before its change is stored, and when 'answerLost', after it. An
 * Error is a refusal by the server, and undefined lets the request through.
 */
let trouble: undefined | 'offline' | 'answerLost' | Error
/**
 * Empty while nobody is signed in. 'local' is the virtual user of an installation without sign-in.
 */
let user: string
/** What the last page has left in the browser. */
let kept: readonly Save[]
/**
 * Notes the method and the last argument of each request, including those that fail afterwards.
 */
const received = vi.fn()

/**
 * A TypeError, as `fetch` throws one when no answer comes.
 */
const noAnswer = () => new TypeError('Failed to fetch')

/**
 * Plays the server for every method. The order of its steps matters: a request is noted before it
 * can fail, `requireSeen` compares with what was stored before the change, and a lost answer comes
 * after storing. There is one stored object whatever the id, so changes to 7 and 8 meet in it.
 */
async function receive(name: string, ...args: unknown[]) {
  const [id, change] = [args[0], args.at(-1) as Stored]
  // Lets the caller go on first, as a real request would, so that more can be typed while one is
  // under way.
  await Promise.resolve()
  received(name, change)
  if (trouble === 'offline') throw noAnswer()
  if (trouble instanceof Error) throw trouble
  requireSeen(stored, change)
  // `was` serves the comparison alone and is not stored.
  const { was: _was, ...values } = change
  stored = { ...stored, ...values }
  if (trouble === 'answerLost') throw noAnswer()
  return { id, ...stored }
}

/**
 * Each call makes a new service over the same `stored`, `kept` and `user`, so a second call acts
 * as the next page of the same browser. Nothing here closes the former page, which is why tests
 * that leave saves waiting drop them at their end.
 */
function openPage() {
  // Whatever domain is asked for, each of its methods is `receive`, bound to the name of the
  // method.
  const repositories = { create: () => new Proxy({}, { get: (_, name) => receive.bind(null, String(name)) }) }
  const service = createSaveService({
    repositories: repositories as unknown as RepositoryFactory,
    authService: { getState: () => ({ user: user ? { user, virtual: user === 'local' } : null }) } as never,
    storage: {
      keep(saves) {
        kept = saves
      },
      // Hands over a copy of the list, since `keep` may replace `kept` meanwhile.
      inherit: async (take) => take([...kept]),
    },
  })
  service.start()
  return service
}

/**
 * The user has to change before the event, because whoever hears it asks `getState` at once for
 * the new one.
 */
const signIn = (next: string) => {
  user = next
  window.dispatchEvent(new CustomEvent('marwen:auth-changed'))
}
/**
 * Five seconds of the fake clock, enough for a waiting save to be tried again. The async form also
 * lets promises settle between the timers.
 */
const pass = () => vi.advanceTimersByTimeAsync(5_000)

beforeEach(() => {
  // Has to come before a page opens, so that its timers run on the fake clock.
  vi.useFakeTimers()
  kept = []
  received.mockClear()
  stored = { name: 'Old' }
  trouble = undefined
  user = 'anna'
})
afterEach(() => vi.useRealTimers())

type Page = ReturnType<typeof openPage>
type Options = { label: string; shownIn?: Element; onStored?: (answer: unknown) => void }
const LABEL = { label: 'Cup' }
/**
 * `from` is what the screen showed before the change. The server refuses the change if something
 * else stands there by then.
 */
const rename = (page: Page, from: string, to: string, options: Options = LABEL) =>
  page.save('tournament', 'updateTournament', [7, { name: to, was: { name: from } }], options)
const states = (page: Page) => page.list().map(({ state }) => state)

test('without a network, only the last value of each thing waits, and goes when the network is back', async () => {
  const page = openPage()
  trouble = 'offline'
  rename(page, 'Old', 'One')
  await pass()
  // 'One' has gone out already and may have arrived, so these two do not join it. They join each
  // other and the venue: one save with 'Three', whose `was` is 'One'. With the change of 8, three
  // saves wait.
  const saved = ['Two', 'Three'].map((name, index) => rename(page, ['One', 'Two'][index]!, name))
  page.save('tournament', 'updateTournament', [7, { venue: 'Hall', was: { venue: '' } }], LABEL)
  page.save('tournament', 'updateTournament', [8, { name: 'Other' }], LABEL)
  await pass()
  expect(states(page)).toEqual(['waiting', 'waiting', 'waiting'])

  trouble = undefined
  // Forgets the attempts made offline, so that only what goes out afterwards is compared.
  received.mockClear()
  window.dispatchEvent(new Event('online'))
  // Both promises get the answer of the one request that carried their changes.
  expect(await Promise.all(saved)).toEqual([1, 2].map(() => ({ id: 7, name: 'Three', venue: 'Hall' })))
  await page.whenIdle()
  expect(received.mock.calls.map(([, change]) => change)).toEqual([
    { name: 'One', was: { name: 'Old' } },
    { name: 'Three', venue: 'Hall', was: { name: 'One', venue: '' } },
    { name: 'Other' },
  ])
  expect(page.list()).toEqual([])
})

test('arrows and a sum typed in their place wait in their order, each with what stood there before', async () => {
  const page = openPage()
  trouble = 'offline'
  const card = { tournamentId: 7, qualificationId: 5, distance: 1 } as const
  // `typedScore` is the sum that stood in place of arrows before this one was typed.
  const arrow = (place: number, typedScore: number) =>
    page.save(
      'zedazire',
      'writeQualificationScore',
      [{ ...card, arrows: { [place]: 'K' }, was: { arrows: { [place]: '' }, typedScore } }],
      LABEL,
    )
  // Is tried and fails first. What follows waits behind it unsent, and can therefore still be
  // joined.
  page.save('tournament', 'updateTournament', [7, { name: 'Old' }], LABEL)
  await pass()
  arrow(1, 270)
  arrow(2, 0)
  page.save('zedazire', 'writeQualificationScore', [{ ...card, score: 285, was: { score: 20 } }], LABEL)
  arrow(3, 285)
  // Arrows 1 and 2 join and keep the first `was`, 270. The sum stays apart, and arrow 3 may not
  // pass it to join the others: sent before the sum, it would be lost under it. So it waits alone,
  // with 285.
  const sent = page
    .of('zedazire', 'writeQualificationScore')
    .map(({ args: [{ arrows, score, was }] }) => [
      Object.keys(arrows ?? {}).join() || score,
      was!.typedScore ?? was!.score,
    ])
  expect(sent).toEqual([
    ['1,2', 270],
    [285, 20],
    ['3', 285],
  ])
  for (const { id } of page.list()) page.drop(id)
})

test('the result of a match takes the place of no arrows that wait, but arrows do', async () => {
  const page = openPage()
  trouble = 'offline'
  rename(page, 'Old', 'One')
  await pass()
  const enter = (mode: 'arrows' | 'result', ...sides: object[]) =>
    page.save(
      'zedazire',
      'writeMatchScore',
      [{ tournamentId: 7, eventCode: 'RM', pairBase: 4, mode, sides: sides as never }],
      LABEL,
    )
  enter('arrows', { matchNo: 4, arrows: 'KLJ' }, { matchNo: 5, arrows: 'III' })
  // Holds the whole row of arrows again, so it replaces the save before it. The result that
  // follows has no arrows, and would lose them if it did the same.
  enter('arrows', { matchNo: 4, arrows: 'KLJKLJ' }, { matchNo: 5, arrows: 'IIIIII' })
  enter('result', { matchNo: 4, score: 6 }, { matchNo: 5, score: 2 })
  expect(page.of('zedazire', 'writeMatchScore').map(({ args: [{ sides }] }) => sides![0])).toEqual([
    { matchNo: 4, arrows: 'KLJKLJ' },
    { matchNo: 4, score: 6 },
  ])
  await page.whenIdle()
  for (const { id } of page.list()) page.drop(id)
})

// The last column is what is still sent after the decision. QuNotes goes with a disputed
// QuIrmType, while a disputed score leaves both, and `plus` and `loopsDone` stand on their own.
test.each([
  ['results', 'set', [7], { QuD1Score: 236, QuIrmType: 5, QuNotes: 'Injured' }, ['QuIrmType', 'QuNotes']],
  ['results', 'set', [7], { QuIrmType: 5, QuNotes: 'Injured', QuD1Score: 236 }, ['QuD1Score']],
  ['runArchery', 'saveAthlete', [7, 0, 'RM', 0, '5-0'], { running: 382, plus: 30 }, ['plus']],
  ['runArchery', 'saveLap', [7, 0, 'RM', 0, '5-0', 1], { hits: 3, loopsDone: 1 }, ['loopsDone']],
])('of %s.%s, a decision takes back what it names, and no more', async (domain, name, place, typed, left) => {
  const page = openPage()
  // The first field typed is the disputed one, so the order of the keys in the table matters: the
  // server holds 1 there, and the expected 0 elsewhere.
  const [disputed = ''] = Object.keys(typed)
  const was = Object.fromEntries(Object.keys(typed).map((field) => [field, 0]))
  stored = { ...was, [disputed]: 1 }
  const args = [...place, { ...typed, was }]
  await expect(page.save(domain as 'results', name as 'set', args as never, LABEL)).rejects.toMatchObject({
    stored: { [disputed]: 1 },
  })
  // Gives up the disputed part only. The rest goes out as a new request, hence the wait for it.
  page.drop(page.list()[0]!.id)
  await page.whenIdle()
  const { was: _, ...sent } = received.mock.lastCall![1]
  expect([Object.keys(sent).filter((field) => field in typed), page.list()]).toEqual([left, []])
})

test('what was typed of several distances while the first were refused is asked about once', async () => {
  const page = openPage()
  stored = { QuD1Score: 240, QuD2Score: 0 }
  const type = (column: string, score: number, was: number) =>
    page.save('results', 'set', [7, { QuId: 5, [column]: score, was: { [column]: was } }], LABEL)
  trouble = 'offline'
  type('QuD1Score', 236, 0)
  await pass()
  type('QuD2Score', 280, 0)
  page.save('results', 'setArrowString', [7, { QuId: 5, serie: 3, arrows: { 1: 'K' } }], LABEL)
  // Replaces the 236 that has been tried already and keeps its `was` of 0. The server holds 240,
  // so one question about 237 is left, while the second distance and the arrow are stored.
  type('QuD1Score', 237, 236)
  trouble = undefined
  await pass()
  expect(page.list().map(({ args }) => args[1])).toEqual([{ QuId: 5, QuD1Score: 237, was: { QuD1Score: 0 } }])
  for (const { id } of page.list()) page.drop(id)
})

/**
 * `was` gives the former status by archer, as several archers can come from different ones.
 * Without it, the change names nothing to compare with.
 */
const setStatus = (page: Page, enIds: number[], status: number, was?: Record<number, number>) =>
  page.save('participants', 'setStatus', [7, { enIds, status, ...(was && { was: { status: was } }) }], LABEL)

test.each([
  ['for one of them', (page: Page) => setStatus(page, [2], 0)],
  ['in his details', (page: Page) => page.save('participants', 'saveDetails', [7, 2, { status: 0 }], LABEL)],
  ['at the desk', (page: Page) => page.save('greffe', 'setExempt', [7, { enIds: [2], exempt: true }], LABEL)],
])('a change of several archers joins none from before something else was changed %s', async (_, change) => {
  const page = openPage()
  trouble = 'offline'
  rename(page, 'Old', 'One')
  await pass()
  setStatus(page, [1, 2], 8)
  change(page)
  // May not join the first change of the same archers, or the one between them would have the last
  // word on archer 2. The next change does join this one: status 1, with the `was` from here.
  // Together with the rename, four saves wait.
  setStatus(page, [1, 2], 8, { 1: 8, 2: 0 })
  setStatus(page, [1, 2], 1, { 1: 8, 2: 8 })
  expect(page.list()).toHaveLength(4)
  expect(page.list().at(-1)!.args).toEqual([7, { enIds: [1, 2], status: 1, was: { status: { 1: 8, 2: 0 } } }])
  for (const { id } of page.list()) page.drop(id)
})

test('a place that was freed and kept for somebody else offline says who had it before', async () => {
  const page = openPage()
  trouble = 'offline'
  rename(page, 'Old', 'One')
  await pass()
  const place = { session: 1, target: 20, letter: 'A' }
  // An undefined label frees the place. The next change joins this one, takes the label 'Press'
  // and keeps 'Judges' as what the server still holds, although its own `was` says null.
  page.save('fieldPlan', 'setBlocked', [7, { ...place, label: undefined, was: { label: 'Judges' } }], LABEL)
  page.save('fieldPlan', 'setBlocked', [7, { ...place, label: 'Press', was: { label: null } }], LABEL)
  expect(page.list().at(-1)!.args).toEqual([7, { ...place, label: 'Press', was: { label: 'Judges' } }])
  for (const { id } of page.list()) page.drop(id)
})

test('answers to several questions wait apart, so that one refusal holds up no other', async () => {
  const page = openPage()
  trouble = 'offline'
  const answer = (question: string, text: string) =>
    page.save('finalReport', 'save', [7, { answers: { [question]: text }, was: undefined }], LABEL)
  page.save('tournament', 'updateTournament', [7, { name: 'Old' }], LABEL)
  await pass()
  for (const [question, text] of [
    ['A', 'One'],
    ['B', 'Two'],
    ['A', 'Three'],
  ] as const)
    answer(question, text)
  // The second answer to A replaces the first, past the one to B, and keeps its place in the
  // order. Questions do not touch each other, so passing B changes nothing.
  expect(page.of('finalReport', 'save').map(({ args: [, { answers }] }) => answers)).toEqual([
    { A: 'Three' },
    { B: 'Two' },
  ])
})

test('what was stored although its answer was lost is no colleague’s value', async () => {
  const page = openPage()
  trouble = 'answerLost'
  rename(page, 'Old', 'One')
  await pass()
  // The server holds 'One' by now, while the page still believes it unsent and will repeat it with
  // a `was` of 'Old'. Neither the repetition nor this change may be taken for a conflict.
  rename(page, 'One', 'Two')
  trouble = undefined
  await pass()
  expect([stored.name, page.list()]).toEqual(['Two', []])
})

test('a lock refuses a thing once, however often it is changed, until somebody sends it again', async () => {
  const page = openPage()
  trouble = codedError('LOCKED', 'locks.errors.tournamentData', { status: 423 })
  await expect(rename(page, 'Old', 'One')).rejects.toBe(trouble)
  const onStored = vi.fn()
  const onLastStored = vi.fn()
  // Both join the refused save and fail with its error, without a new question. The `was` stays
  // 'Old', as nothing has been stored since.
  const later = [
    rename(page, 'One', 'Two', { ...LABEL, onStored }),
    rename(page, 'Two', 'Three', { ...LABEL, onStored: onLastStored }),
  ]
  await expect(Promise.all(later)).rejects.toBe(trouble)
  await page.whenIdle()
  expect(page.list()).toMatchObject([
    { state: 'refused', label: 'Cup', args: [7, { name: 'Three', was: { name: 'Old' } }] },
  ])

  trouble = undefined
  // Time alone does not send again what was refused.
  await pass()
  expect(stored.name).toBe('Old')
  page.retry()
  await page.whenIdle()
  expect([stored.name, page.list()]).toEqual(['Three', []])
  // One request has stored both changes, so each callback runs with its answer and with the
  // arguments that were really sent, not with those of its own call.
  expect(onStored).toHaveBeenCalledExactlyOnceWith(
    { id: 7, name: 'Three' },
    ...[7, { name: 'Three', was: { name: 'Old' } }],
  )
  // A screen goes on to show what it was told last.
  expect(onLastStored).toHaveBeenCalledAfter(onStored)
})

test('a colleague’s newer value is overwritten only by who has seen it', async () => {
  const page = openPage()
  stored.name = 'Colleague'
  await expect(rename(page, 'Old', 'Mine')).rejects.toMatchObject({ stored: { name: 'Colleague' } })
  // Without an id, conflicts are left alone: a general retry does not show that somebody has seen
  // the other value.
  page.retry()
  await page.whenIdle()
  expect(stored.name).toBe('Colleague')
  // Naming the save is the decision to overwrite, so 'Mine' replaces 'Colleague'.
  page.retry(page.list()[0]!.id)
  await page.whenIdle()
  expect([stored.name, page.list()]).toEqual(['Mine', []])
})

test('who keeps the arrow of a colleague loses none of his others, and confirms nothing', async () => {
  const page = openPage()
  stored = { arrows: { 1: 'L' }, typedScore: 0 }
  const card = { tournamentId: 7, qualificationId: 5, distance: 1 }
  const change = {
    ...card,
    arrows: { 1: 'J', 2: 'K', 7: 'M' },
    was: { arrows: { 1: '', 2: '', 7: '' }, typedScore: 0 },
  }
  const onStored = vi.fn()
  // `confirm` belongs to this one request. It must be missing from what is sent after the
  // decision, since nobody has confirmed that.
  const save = () =>
    page.save('zedazire', 'writeQualificationScore', [{ ...change, confirm: true }], { ...LABEL, onStored })
  await expect(save()).rejects.toMatchObject({ stored: { arrows: { 1: 'L' } } })
  page.drop(page.list()[0]!.id)
  await page.whenIdle()
  // Arrow 1 is given up in `arrows` and in `was` alike. Arrows 2 and 7 were not disputed and still
  // go.
  const rest = { ...card, arrows: { 2: 'K', 7: 'M' }, was: { arrows: { 2: '', 7: '' }, typedScore: 0 } }
  expect(received).toHaveBeenLastCalledWith('writeQualificationScore', rest)
  expect(onStored).toHaveBeenCalledExactlyOnceWith(expect.anything(), rest)

  // A sum in their place leaves room for none of them.
  stored = { typedScore: 245 }
  await expect(save()).rejects.toMatchObject({ stored: { typedScore: 245 } })
  page.drop(page.list()[0]!.id)
  await page.whenIdle()
  // Three requests in all: the first save, its rest, and the second save. After the typed sum
  // nothing was left to send.
  expect([received.mock.calls.length, page.list()]).toEqual([3, []])
})

// Score and gold of one distance go together: a dispute about either gives up both, and spares the
// other distance. A typed total stands in place of both distances, so nothing is left.
test.each([
  [{ QuD1Score: 240 }, { QuD2Score: 280, QuD2Gold: 9 }],
  [{ QuD2Gold: 3 }, { QuD1Score: 236, QuD1Gold: 5 }],
  [{ typedTotal: 500 }, undefined],
])('where %j stands by now, %j is left of two distances that were typed', async (other, left) => {
  const page = openPage()
  const typed = { QuD1Score: 236, QuD1Gold: 5, QuD2Score: 280, QuD2Gold: 9 }
  const was = { QuD1Score: 0, QuD2Gold: 0, typedTotal: 0 }
  stored = { ...was, ...other }
  await expect(page.save('results', 'set', [7, { QuId: 5, ...typed, was }], LABEL)).rejects.toMatchObject({
    stored: other,
  })
  page.drop(page.list()[0]!.id)
  await page.whenIdle()
  expect(received).toHaveBeenCalledTimes(left ? 2 : 1)
  if (left) expect(received.mock.lastCall![1]).toMatchObject({ QuId: 5, ...left })
  // Four keys are QuId, the two fields left and `was`. Without a rest, the last request is still
  // the first one, with QuId, four fields and `was`: six.
  expect(Object.keys(received.mock.lastCall![1])).toHaveLength(left ? 4 : 6)
})

test('what is new is not made twice', async () => {
  const page = openPage()
  trouble = 'answerLost'
  const created = page.save('tournament', 'createFromRulePack', [{ code: 'CUP' } as CreationFields], LABEL)
  // The server may have made the tournament although no answer came. Sending it again could make a
  // second one, so it fails with a code of its own instead of waiting.
  await expect(created).rejects.toMatchObject({ code: 'ANSWER_LOST' })
  trouble = undefined
  await pass()
  expect(received).toHaveBeenCalledOnce()
  page.drop()
  expect(page.list()).toEqual([])
})

test('an ended session sends nobody else’s changes', async () => {
  const page = openPage()
  trouble = codedError('AUTH_REQUIRED', '', { status: 401 })
  rename(page, 'Old', 'Anna’s')
  await pass()
  trouble = undefined
  signIn('')
  signIn('ben')
  await pass()
  // Anna’s change is neither sent under Ben’s name nor shown to him, but it is kept until she is
  // back.
  expect([stored.name, page.list()]).toEqual(['Old', []])
  signIn('anna')
  await page.whenIdle()
  expect(stored.name).toBe('Anna’s')
})

test('marked changes outlive their page, and the window asks before it closes on others', async () => {
  // `dispatchEvent` answers false when a listener has prevented the default, which is how a page
  // asks before it closes.
  const isAsked = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const page = openPage()
  trouble = 'offline'
  expect(isAsked()).toBe(false)
  // Typed a moment ago, and not saved before its window closes.
  const screen = document.body.appendChild(document.createElement('main'))
  // The callback turns what is still in the fields into a save when the window is about to close.
  page.onLeaving(screen, () => rename(page, 'Old', 'Kept'))
  expect(isAsked()).toBe(true)
  // From here on it is the waiting save that makes the window ask, no longer the screen.
  screen.remove()
  await pass()
  expect(isAsked()).toBe(true)

  trouble = undefined
  // Its domain is unknown to this release. The next page has to leave it out, and still send the
  // other one.
  const ofOlderRelease = { ...kept[0]!, domain: 'gone' as 'tournament' }
  kept = [...kept, ofOlderRelease]
  const next = openPage()
  expect(next.list()).toMatchObject([{ label: 'Cup' }])
  await next.whenIdle()
  expect([stored.name, next.list()]).toEqual(['Kept', []])
})

test('what the server could not read goes again with the next page, as the server may be a newer one', async () => {
  const page = openPage()
  trouble = badRequest('Invalid name')
  rename(page, 'Old', 'New')
  await page.whenIdle()
  expect(states(page)).toEqual(['refused'])
  trouble = undefined
  // Within one page a refused save waits for somebody to retry it. Here the new page sends it by
  // itself.
  const next = openPage()
  await next.whenIdle()
  expect([stored.name, next.list()]).toEqual(['New', []])
})

test('a refusal that its own dialog shows is not listed, unless the dialog is gone', async () => {
  const page = openPage()
  trouble = codedError('LOCKED', '')
  const shownIn = document.body.appendChild(document.createElement('dialog'))
  // Counts in the `catch`, at the moment when the caller learns of the refusal.
  const refused = () => rename(page, 'Old', 'New', { ...LABEL, shownIn }).catch(() => page.list().length)
  expect(await refused()).toBe(0)
  shownIn.remove()
  expect(await refused()).toBe(1)
})

test('a dialog learns whether its change is stored, or has to wait', async () => {
  const page = openPage()
  // Takes the promise of a save: true once it is stored, false as soon as it has to wait, and a
  // rejection where it is refused.
  expect(await page.isStored(rename(page, 'Old', 'One'))).toBe(true)
  trouble = 'offline'
  expect(await page.isStored(rename(page, 'One', 'Two'))).toBe(false)
  trouble = codedError('LOCKED', '')
  const refused = page.isStored(rename(page, 'Two', 'Three'))
  await expect(refused).rejects.toBe(trouble)
})

test('a read that a save has overtaken is read again', async () => {
  const page = openPage()
  const read = vi.fn(async () => {
    const before = { ...stored }
    // Saves in the middle of the first read, whose copy is then out of date. The second read saves
    // nothing, or it would be overtaken as well.
    if (read.mock.calls.length === 1) await rename(page, 'Old', 'New')
    return before
  })
  expect(await page.latest(read)).toEqual({ name: 'New' })
})

test('what was typed while sign-in was off belongs to who signs in next', async () => {
  user = 'local'
  const page = openPage()
  trouble = codedError('AUTH_REQUIRED', 'Sign in')
  // Typed under 'local', and now the server wants a sign-in. Berta is the first to sign in, so the
  // change goes out with her.
  rename(page, 'Old', 'New')
  await pass()
  signIn('')
  trouble = undefined
  signIn('berta')
  await page.whenIdle()
  expect(stored.name).toBe('New')

  trouble = 'offline'
  rename(page, 'New', 'Newer')
  await pass()
  signIn('anna')
  // Anna does not see what Berta has left waiting.
  expect(page.list()).toEqual([])
  // Whoever works here while nobody signs in does so for all.
  trouble = undefined
  signIn('local')
  await page.whenIdle()
  expect(stored.name).toBe('Newer')
})

test('what was typed for another database is never sent, but stays in the list of whoever comes', async () => {
  const page = openPage()
  trouble = 'offline'
  rename(page, 'Old', 'New')
  page.save('settings', 'saveParameters', [{ values: { theme: 'dark' } }], { label: 'Appearance' })
  await pass()
  // Taken before `giveUp`, so this copy still holds its arguments and counts as waiting.
  const [left] = kept
  // From here on this page sends nothing more: neither the return of the network nor a retry gets
  // a request out, and what is typed later is listed as refused too.
  page.giveUp()
  trouble = undefined
  // A page that starts anew leaves the field in which somebody types.
  rename(page, 'New', 'Newer')
  received.mockClear()
  window.dispatchEvent(new Event('online'))
  page.retry()
  await page.whenIdle()

  user = 'berta'
  // A phone that was asleep had no time to give anything up.
  kept = [...kept, { ...left!, id: 'asleep', database: 'another' }]
  const next = openPage()
  await pass()
  // The two changes given up, the one typed after that, and the one of the sleeping phone, whose
  // database is not this one. Berta sees them all, although Anna typed them.
  expect(next.list().map(({ label, state }) => [label, state])).toEqual(
    ['Cup', 'Appearance', 'Cup', 'Cup'].map((label) => [label, 'refused']),
  )
  // Screens ask here for changes to show over what they have read, and must get none that belong
  // to other data.
  expect(next.of('tournament', 'updateTournament')).toEqual([])
  // The labels stay, but the typed values are gone from the browser, including those of the
  // sleeping phone.
  expect(JSON.stringify(kept)).not.toContain('New')
  // Neither a retry by id nor a general drop has an effect on these four, as the last line shows.
  next.retry(next.list()[0]!.id)
  next.drop()
  await next.whenIdle()
  expect(received).not.toHaveBeenCalled()
  // An ordinary change still goes through beside them.
  rename(next, 'Old', 'Other')
  await next.whenIdle()
  expect(states(next)).toEqual(Array(4).fill('refused'))
})
