// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { DEFAULT_SETTINGS } from '../../core/engine/settings/settings'
import type { ServiceLocator } from '../../core/ui/services'
import { createViewModel } from './settings.view'

/**
 * Holds just the services that opening the page asks for. The router is missing, which works only
 * as long as no address here says section=account.
 */
const services: Record<string, unknown> = {
  runtime: 'desktop',
  i18n: {},
  featureAccessService: {
    ownsInstallation: () => true,
    canChangeInstallation: () => true,
    canAccessFeature: () => true,
  },
  settingsService: { getSettings: () => DEFAULT_SETTINGS },
}
const locator = { get: (name: string) => services[name] } as unknown as ServiceLocator

test('the address names the pane that opens, until its user chooses another', async () => {
  location.hash = '#/settings'
  // Deliberately not awaited: the model runs up to the loading of the pane at once, so the address
  // must already be complete in the next line.
  const opening = createViewModel(locator)
  expect(location.hash).toBe('#/settings?section=appearance')
  // Plays a user who opens another pane during that loading; finishing the first one must not
  // write over this address.
  location.hash = '#/settings?section=data'
  await opening
  expect(location.hash).toBe('#/settings?section=data')
})
