// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { drawnBracketOf, enterSides } from '../../../../tests/support/brackets'
import { type MatchScreen, openMatchDialog } from './match-dialog'

test.each([
  ['begins where its arrows end', [], 'match-1-0'],
  ['leaves the typing where its user has gone', ['ArrowDown', 'ArrowDown'], 'match-2-0'],
])('an end that a colleague stores meanwhile %s', (_name, keys, at) => {
  vi.stubGlobal('matchMedia', () => ({ matches: false, addEventListener() {}, removeEventListener() {} }))
  let state = drawnBracketOf(4, 8)
  let tell = () => {}
  const screen = {
    i18n: { t: (_key: string, ...more: unknown[]) => String(more.at(-1)) },
    ...{ tournamentId: 1, user: '', saveService: {}, refresh() {}, mayEnterMatches: () => true },
    ...{ brackets: () => new Map([['MAIN', state]]), entrant: () => undefined },
    detail: () => ({ team: false, face: null }),
    onChange: (_dialog: Element, listener: () => void) => {
      tell = listener
    },
  } as unknown as MatchScreen
  openMatchDialog(screen, 'MAIN', 8)
  const cells = document.querySelector('.match-dialog [data-scores]')!
  for (const key of keys) cells.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }))
  state = structuredClone(state)
  enterSides(state, 8, [{ arrows: 'LLL' }, { arrows: 'JJJ' }])
  tell()
  expect(document.querySelector('.match-dialog .mw-score[aria-selected=true]')?.id).toBe(at)
  document.querySelector('.match-dialog')!.remove()
})
