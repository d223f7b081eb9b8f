import { AUTO_THEME_VALUE } from '../engine/settings/settings'

/** Nothing where the browser cannot tell what the system prefers. */
const darkScheme = () => window.matchMedia?.('(prefers-color-scheme: dark)')

export function resolveTheme(theme: string): string {
  if (theme !== AUTO_THEME_VALUE) return theme
  return darkScheme()?.matches ? 'theme-dark' : 'theme-light'
}

export const watchColorScheme = (listener: () => void) => darkScheme()?.addEventListener('change', listener)
