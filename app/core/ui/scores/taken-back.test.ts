// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { codedError } from '../../errors'
import type { I18n } from '../../i18n/i18n'
import { createToastService, type ToastService } from '../toast/toast.service'
import { askTakenBack, tellDrawn, tellTakenBack } from './taken-back'

const refusal = (...takenBack: string[]) => codedError('BRACKETS_TAKEN_BACK', '', { stored: { takenBack } })
const i18n = { t: (_key: string, names: object | string) => JSON.stringify(names) } as unknown as I18n

async function change(shownIn: Element, ...pressed: string[]) {
  // jsdom lays nothing out, so elements have no client rects; with one, those of the dialog count
  // as laid out.
  vi.spyOn(HTMLElement.prototype, 'getClientRects').mockReturnValue([{}] as unknown as DOMRectList)
  const save = vi
    .fn()
    .mockRejectedValueOnce(refusal('Men'))
    .mockRejectedValueOnce(refusal('Women'))
    .mockResolvedValue(7)
  const toastService = { warning: vi.fn() }
  const answer = askTakenBack({ i18n, toastService: toastService as unknown as ToastService, shownIn }, save)
  // The handler is attached before the presses, as the promise may reject during them and would
  // then be reported as unhandled.
  const outcome = answer.catch(({ code }) => code)
  for (const button of pressed) {
    // Until the dialog is there, `click` on null throws, and `waitFor` tries again.
    await vi.waitFor(() => document.querySelector<HTMLElement>(button)!.click())
  }
  // `flat` leaves the one argument of each call. The lists differ since `askTakenBack` makes a new
  // one after a refusal instead of adding to the old.
  return [await outcome, save.mock.calls.flat(), toastService.warning.mock.calls.flat()]
}

test('a change that costs brackets is made once its user has given up each of them', async () => {
  const [confirm, cancel] = ['[data-role=confirm]', '[data-mw-modal-close=cancel]']
  const told = [expect.objectContaining({ message: '{"names":"Men, Women"}' })]
  expect(await change(document.body, confirm, confirm)).toEqual([7, [[], ['Men'], ['Men', 'Women']], told])
  // Giving up Men is not enough: the second refusal brings Women, and cancelling there ends
  // without a third `save` and without a notice.
  expect(await change(document.body, confirm, cancel)).toEqual(['DROPPED', [[], ['Men']], []])
  // By then, the list of unsaved changes asks.
  expect(await change(document.createElement('div'))).toEqual(['BRACKETS_TAKEN_BACK', [[]], []])
})

test('the notice names a bracket until that is drawn again', () => {
  const toastService = createToastService({ i18n })
  const told = () => toastService.getState().active.map(({ about }) => about)
  tellTakenBack(['Men', 'Women'], i18n, toastService)
  tellDrawn('Men', i18n, toastService)
  // The notice for both was dismissed and told again for Women; after the last name, nothing is
  // left to tell.
  expect(told()).toEqual([['Women']])
  tellDrawn('Women', i18n, toastService)
  expect(told()).toEqual([])
})
