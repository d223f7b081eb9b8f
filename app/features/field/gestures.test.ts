// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { archerOn } from '../../../tests/support/field'
import type { FieldViewModel } from './field.vm'
import { bindGestures } from './gestures'
import { openArcherSelector, releaseArcher } from './placing'

vi.mock('./placing', async (load) => ({
  ...(await load<typeof import('./placing')>()),
  archerOf: () => archerOn('1A'),
  openArcherSelector: vi.fn(),
  releaseArcher: vi.fn(),
}))

test.each([
  ['mouse', 1, 0],
  ['touch', 0, 1],
])('two presses by %s on a placed archer', (pointerType, removed, asked) => {
  vi.useFakeTimers()
  vi.clearAllMocks()
  document.body.innerHTML = '<main><button class="field-slot" data-place="1A" data-thing="1">ABEL</button></main>'
  const [root, slot] = [document.querySelector('main')!, document.querySelector('button')!]
  const state = { moves: { chosen: null }, field: { board: { archers: [] }, targets: [] } }
  bindGestures(root, { i18n: { t: String }, state, isOpen: () => true, draw() {} } as unknown as FieldViewModel)
  for (const detail of [1, 2]) {
    slot.dispatchEvent(Object.assign(new Event('pointerdown', { bubbles: true }), { pointerType, button: 1 }))
    slot.dispatchEvent(new Event('pointerup', { bubbles: true }))
    slot.dispatchEvent(new MouseEvent('click', { bubbles: true, detail }))
  }
  vi.runAllTimers()
  expect([vi.mocked(releaseArcher).mock.calls.length, vi.mocked(openArcherSelector).mock.calls.length]).toEqual([
    removed,
    asked,
  ])
})
