/*
 * Renders the live panel from a stubbed view model and checks its text for a list cut off within a
 * target.
 */
import { expect, test } from 'vitest'
import { createI18n } from '../../core/i18n/i18n'
import { renderLive } from './live.view'
import type { ZedazireViewModel } from './zedazire.vm'

test('a list that ends within a target leaves that target to those who follow', () => {
  const card = (target: string, listedName: string) => ({
    contextType: 'qualification',
    session: 1,
    target,
    listedName,
  })
  const needsScoring = [card('10001A', 'ROUX Anne'), card('10001B', 'PETIT Luc'), card('10002A', 'MOREL Eve')]
  const live = { summary: { pending: 6, qualificationPending: 6, matchPending: 0 }, needsScoring }
  const shown = renderLive({ i18n: createI18n(), state: { live } } as unknown as ZedazireViewModel).toString()
  expect(shown).toContain('ROUX Anne, PETIT Luc')
  expect(shown).not.toContain('MOREL')
  // 6 are pending and 2 shown, which leaves 4: the card held back counts among them.
  expect(shown).toContain('And 4 more')
})
