import { createScoreEntry } from '../../core/ui/scores/entry'
import type { ServiceLocator } from '../../core/ui/services'
import { THEME_OPTIONS } from '../../core/ui/theme/catalogue'

export const DENSITY_OPTIONS = ['compact', 'comfortable', 'spacious']
export const TEXT_SIZE_OPTIONS = ['compact', 'default', 'large', 'extraLarge']

/** The settings are a copy: a change of theme, density or text size makes the router build the screen again. */
export function createDesignViewModel(locator: ServiceLocator) {
  const settingsService = locator.get('settingsService')
  return {
    locator,
    /** Which of the screen's pages is shown: the look when none is named. */
    page: new URLSearchParams(location.hash.split('?')[1]).get('page') ?? '',
    entry: createScoreEntry(),
    i18n: locator.get('i18n'),
    toastService: locator.get('toastService'),
    onboardingService: locator.get('onboardingService'),
    authService: locator.get('authService'),
    runtime: locator.get('runtime'),
    settingsService,
    settings: settingsService.getSettings(),
    themeOptions: THEME_OPTIONS,
    densityOptions: DENSITY_OPTIONS,
    textSizeOptions: TEXT_SIZE_OPTIONS,
  }
}
export type DesignViewModel = ReturnType<typeof createDesignViewModel>
