// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import type { SaveService } from '../../services/save.service'
import { confirmLogout } from './confirm-logout'

// The dialog opens only where something waits, so the row without saves has nothing to press.
test.each([
  [0, '', true],
  [2, '[data-mw-modal-close=cancel]', false],
  [2, '[data-role=confirm]', true],
])('with %i saves that wait, a press on %j lets somebody log out: %j', async (count, pressed, leaves) => {
  // jsdom computes no layout, so code that asks for an element's rectangles gets none; one
  // rectangle lets each element count as rendered.
  vi.spyOn(HTMLElement.prototype, 'getClientRects').mockReturnValue([{}] as unknown as DOMRectList)
  const saveService = { whenIdle: async () => {}, list: () => Array(count).fill({}) } as unknown as SaveService
  const i18n = { t: (key: string) => key }
  const answer = confirmLogout({ saveService, i18n })
  // Until the dialog is there the click throws, and waitFor tries again.
  if (pressed) await vi.waitFor(() => document.querySelector<HTMLElement>(pressed)!.click())
  expect(await answer).toBe(leaves)
})
