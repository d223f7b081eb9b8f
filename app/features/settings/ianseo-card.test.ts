// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { type IanseoCardContext, ianseoCard } from './ianseo-card'

/**
 * Together with settings that have both `enabled` and `marwenLogin`, this state leaves nothing to
 * do, so each row names only what differs from it. The spread is shallow: a row that gives `oauth`
 * replaces the whole object.
 */
const ON = { userAuthEnabled: true, deployed: true, deployable: true, drift: false, oauth: { configured: true } }

test.each([
  ['asks too', {}, {}, 'Ianseo asks for a sign-in too.', []],
  ['is open', { userAuthEnabled: false, deployed: false }, {}, 'its pages are open to anyone', ['activate']],
  [
    'is open, with nothing to deploy',
    { userAuthEnabled: null, deployed: false, deployable: false },
    {},
    'open to anyone',
    [],
  ],
  ['is as open as Marwen', { userAuthEnabled: false }, { enabled: false }, 'does not ask for a sign-in either', []],
  ['knows no Marwen accounts', { oauth: { configured: false } }, {}, 'not active in Ianseo yet', ['marwen-register']],
  ['needs none', { oauth: { configured: false } }, { marwenLogin: false }, 'asks for a sign-in too', []],
  ['has an older module', { drift: true }, {}, 'An update', ['redeploy']],
])('where Ianseo %s, the card says so and offers what helps', (_, ianseo, settings, text, actions) => {
  const card = document.createElement('div')
  // A pair of rows shows the two ways to be open: with `deployable` true the card offers to
  // activate, while with `deployable` and `deployed` both false it keeps the warning but has no
  // button.
  card.innerHTML = String(
    ianseoCard({
      i18n: { t: (_key: string, text: string) => text },
      settings: { enabled: true, marwenLogin: true, ...settings },
      ianseo: { getState: () => ({ loaded: true, ianseoDetected: true, ...ON, ...ianseo }) },
    } as unknown as IanseoCardContext),
  )
  expect(card.textContent).toContain(text)
  const offered = [...card.querySelectorAll<HTMLElement>('button')].map(({ dataset }) => dataset.role)
  // The whole list is compared, so a button too many fails as surely as a missing one, and `[]`
  // demands that there is none.
  expect(offered).toEqual(actions.map((action) => `ianseo-auth-${action}`))
})
