/*
 * Checks the note under a refused score save, which sets what is stored by now against what the
 * user entered.
 */
import { expect, test } from 'vitest'
import { codedError } from '../../errors'
import { createI18n } from '../../i18n/i18n'
import type { Save } from '../../services/save'
import { renderUnsaved } from './unsaved-list'

const refused = (stored: object): Save[] => {
  const args = [{ QuId: 1, serie: 1, arrows: { 1: 'J' } }]
  const error = codedError('SCORE_CHANGED', 'errors.SCORE_CHANGED', { status: 409, stored })
  return [{ id: '1', name: 'writeQualificationScore', args, state: 'refused', label: '5A', error }] as unknown as Save[]
}

// The own arrow J prints as 9, the stored L as 10. A stored sum of 245 has no own value beside it,
// which selects the other wording.
test.each([
  [{ arrows: { 1: 'L' } }, 'Arrow 1 of the distance · Now: 10 · Yours: 9'],
  [{ typedScore: 245 }, 'Now: 245, typed as a sum. “Save mine” replaces it by the arrows alone.'],
])('says what arrows that were held up would replace: %j', (stored, text) => {
  expect(renderUnsaved(refused(stored), createI18n()).toString()).toContain(text)
})
