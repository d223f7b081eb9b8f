import type { Runtime } from '../config'
import { keepPreference } from '../storage/shell-preferences'

/** What the page runs in, and the language and theme that it shows. */
export function createAppStateService({ runtime }: { runtime: Runtime }) {
  const state = { runtime, locale: 'fr', theme: 'theme-bullseye-night' }
  return {
    getState: () => ({ ...state }),
    setLocale(locale: string) {
      state.locale = locale
      keepPreference('locale', locale)
    },
    /** The theme as applied: never the automatic one, but the light or dark theme that it stands for. */
    setTheme(theme: string) {
      state.theme = theme
      document.body.dataset.theme = theme
      keepPreference('theme', theme)
      // The bar around the page, of a phone's browser or of the window, continues the page.
      const background = getComputedStyle(document.body).getPropertyValue('--ui-bg')
      document.querySelector('meta[name=theme-color]')?.setAttribute('content', background)
    },
  }
}
export type AppStateService = ReturnType<typeof createAppStateService>
