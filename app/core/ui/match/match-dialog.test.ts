// @vitest-environment jsdom
import { beforeAll, expect, test, vi } from 'vitest'
import { drawnBracketOf, enterSides } from '../../../../tests/support/brackets'
import { matchAt } from '../../engine/finals/bracket'
import { type MatchScreen, openMatchDialog } from './match-dialog'

beforeAll(() => {
  vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {}, removeEventListener() {} }))
  Element.prototype.scrollIntoView = () => {}
})

/** A screen of an event, for the first quarter-final. */
function openDialog(
  state: () => ReturnType<typeof drawnBracketOf>,
  more: Partial<Record<keyof MatchScreen, unknown>> = {},
) {
  // Its `t` gives back the last argument as it is, so texts keep their braces unfilled.
  const screen = {
    i18n: { t: (_key: string, ...more: unknown[]) => String(more.at(-1)) },
    tournamentId: 1,
    user: '',
    saveService: {},
    refresh() {},
    mayEnterMatches: () => true,
    // Asks for the state on each call, so a test that assigns its `state` anew changes what the
    // open dialog gets next.
    brackets: () => new Map([['MAIN', state()]]),
    entrant: () => undefined,
    detail: () => ({ team: false, face: null }),
    onChange() {},
    ...more,
  } as unknown as MatchScreen
  openMatchDialog(screen, 'MAIN', 8)
}

// The ids end in row and column, both from 0: match-1-0 is the first arrow of the first side in
// the second end. The stored three arrows a side fill the first end, so an untouched dialog moves
// on to there, while two presses of the down key have already led to row 2.
test.each([
  ['begins where its arrows end', [], 'match-1-0'],
  ['leaves the typing where its user has gone', ['ArrowDown', 'ArrowDown'], 'match-2-0'],
])('an end that a colleague stores meanwhile %s', (_name, keys, at) => {
  let state = drawnBracketOf(4, 8)
  let tell = () => {}
  openDialog(() => state, {
    onChange(_dialog: Element, listener: () => void) {
      tell = listener
    },
  })
  const cells = document.querySelector('.match-dialog [data-scores]')!
  for (const key of keys) cells.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  // A copy, so that the state which the dialog was opened with does not change under it; the
  // dialog learns of the new one only through `tell`.
  state = structuredClone(state)
  enterSides(state, 8, [{ arrows: 'LLL' }, { arrows: 'JJJ' }])
  tell()
  expect(document.querySelector('.match-dialog .mw-score[aria-selected=true]')?.id).toBe(at)
  // The next case looks for the first dialog in the document, which would otherwise still be this
  // one.
  document.querySelector('.match-dialog')!.remove()
})

test('ends behind the decision go once somebody agrees, and are named before', async () => {
  let state = drawnBracketOf(4, 8)
  let tell = () => {}
  // The first side wins ends 1 to 3 by 30 to 20, which decides the match. Ends 4 and 5 stand
  // behind the decision and are the ones to go.
  const shot = [{ ends: [30, 30, 30, 27, 28] }, { ends: [20, 20, 20, 29, 26] }]
  enterSides(state, 8, shot, 'totals')
  // Never settles, so the dialog stays at its saving and the test sees just what was handed over.
  const enterMatch = vi.fn((..._args: unknown[]) => new Promise(() => {}))
  openDialog(() => state, {
    enterMatch,
    saveService: { isStored: () => new Promise(() => {}) },
    onChange(_dialog: Element, listener: () => void) {
      tell = listener
    },
  })
  // Tries again until the button is there, because a missing one throws and `waitFor` repeats what
  // throws.
  const press = (button: string) => vi.waitFor(() => document.querySelector<HTMLElement>(button)!.click())
  await press('.match-dialog [data-role=save]')
  await vi.waitFor(() => expect(document.querySelector('.mw-confirm')?.textContent).toContain('{ends}'))
  await press('.mw-confirm [data-mw-modal-close=cancel]')
  await press('.match-dialog [data-role=save]')
  // Neither the refused question nor the second one, still open, may have saved anything.
  expect(enterMatch).not.toHaveBeenCalled()
  // What a colleague stores meanwhile was not seen.
  state = structuredClone(state)
  // Comes while the question is open: the first end now reads 25 to 26 in the store's state.
  enterSides(state, 8, [{ ends: [25] }, { ends: [26] }], 'totals')
  tell()
  await press('.mw-confirm [data-role=confirm]')
  await vi.waitFor(() => expect(enterMatch).toHaveBeenCalled())
  const [, , entry] = enterMatch.mock.calls[0]!
  // The entry holds the three ends the user agreed to, not the colleague's 25. Its `was` still has
  // all five ends as they stood when the question was asked, and the empty object leaves the other
  // side unchecked.
  expect(entry).toMatchObject({
    sides: [{ ends: ['30', '30', '30'] }, { ends: ['20', '20', '20'] }],
    was: { sides: [{ ends: ['30', '30', '30', '27', '28'] }, {}] },
  })
})

test('the winner on show is saved, though a former version had given the match to the other side', async () => {
  const state = drawnBracketOf(4, 8)
  enterSides(state, 8, [{ arrows: 'LLLLLL', irm: 5 }, { arrows: 'JJJJJJ' }])
  // Swaps 1 and 0 on both sides, so the stored winner contradicts the arrows.
  for (const side of matchAt(state, 8)!) side.FinWinLose = 1 - side.FinWinLose
  const enterMatch = vi.fn(() => new Promise(() => {}))
  openDialog(() => state, { enterMatch, holdsTeams: true, saveService: { isStored: () => new Promise(() => {}) } })
  // The dialog of the test before is still in the document, so the last one is this test's own.
  const dialog = [...document.querySelectorAll('.match-dialog')].at(-1)!
  dialog.querySelector<HTMLElement>('[data-role=save]')!.click()
  await vi.waitFor(() => expect(enterMatch).toHaveBeenCalled())
})

test('no stray key wins an end by "Save mine" either', async () => {
  const state = drawnBracketOf(4, 8)
  enterSides(state, 8, [{ ends: [30, 30] }, { ends: [20, 20] }], 'totals')
  const stored = { mode: 'totals', sides: [] }
  const enterMatch = vi.fn()
  // Refuses the save as a conflict and brings along what is stored, upon which the dialog offers
  // the button to save one's own entry.
  const isStored = () => Promise.reject(Object.assign(new Error(), { code: 'SCORE_CHANGED', stored }))
  openDialog(() => state, { enterMatch, saveService: { isStored } })
  const dialog = [...document.querySelectorAll('.match-dialog')].at(-1)!
  const press = (role: string) => vi.waitFor(() => dialog.querySelector<HTMLElement>(`[data-role=${role}]`)!.click())
  const type = (key: string) =>
    dialog.querySelector('[data-scores]')!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  for (const key of '27') type(key)
  await press('save')
  await vi.waitFor(() => expect(dialog.querySelector('[data-role=mine]')).toBeTruthy())
  // Three digits fit into the cell, but 272 is more than the 30 that three arrows can reach.
  for (const key of '272') type(key)
  await press('mine')
  // The one call is that of the first save with 27; the second button must not let 272 through.
  expect(enterMatch).toHaveBeenCalledTimes(1)
})
