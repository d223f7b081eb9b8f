import { type Hex, mix, standOut } from './color'
import { ROOT_THEME, type Scheme, THEMES, type Theme } from './themes'

type Palette = Record<string, Hex>
type Colored = Pick<Theme, 'scheme' | 'colors'>

/** The least contrast of text with what lies behind it, and of a control's outline with its surface. */
const TEXT = 4.5
const OUTLINE = 3

/** How much of a colour the kit mixes into a surface, for selected rows, pills and notices. */
export const TINT = 0.12

/** Labels on filled buttons: white on deep colours by day, ink on bright ones by night. */
const LABEL: Record<Scheme, Hex> = { light: '#ffffff', dark: '#0a0f14' }

/** Where a colour goes to become readable without losing its hue. */
const STRONG: Record<Scheme, Hex> = { light: '#000000', dark: '#ffffff' }

/** How far each surface lies from the page's background, towards white by day and towards the text by night. */
function surfacesOf({ scheme, colors: { bg, text } }: Colored): [Hex, Hex, Hex] {
  if (scheme === 'dark') return [mix(bg, text, 0.05), mix(bg, text, 0.1), mix(bg, text, 0.16)]
  const paper = mix(bg, '#ffffff', 0.85)
  return [paper, mix(paper, text, 0.04), mix(paper, text, 0.09)]
}

/** The primary colour as it is named, as a button's fill, and as text on any of the grounds. */
const primaryOf = (primary: Hex, scheme: Scheme, grounds: Hex[]): Palette => ({
  '--ui-primary': primary,
  '--ui-primary-fill': standOut(primary, STRONG[scheme], [LABEL[scheme]], TEXT),
  '--ui-primary-text': standOut(primary, STRONG[scheme], grounds, TEXT),
})

export function paletteOf(theme: Colored): Palette {
  const { scheme, colors } = theme
  const { bg, text, primary, secondary, accent } = colors
  const surfaces = surfacesOf(theme)
  const [surface, surface2, surface3] = surfaces
  const selected = mix(surface, primary, TINT)
  return {
    '--ui-bg': bg,
    '--ui-surface': surface,
    '--ui-surface-2': surface2,
    '--ui-surface-3': surface3,
    '--ui-raised': scheme === 'light' ? surface : surface2,
    '--ui-border': mix(surface, text, 0.13),
    '--ui-border-strong': standOut(mix(surface, text, 0.3), text, [surface], OUTLINE),
    '--ui-text': text,
    '--ui-text-soft': mix(text, surface, 0.2),
    '--ui-text-muted': standOut(mix(text, surface, 0.45), text, [...surfaces, selected], TEXT),
    ...primaryOf(primary, scheme, surfaces),
    '--ui-secondary': secondary,
    '--ui-secondary-text': standOut(secondary, STRONG[scheme], surfaces, TEXT),
    '--ui-accent': accent,
    '--ui-accent-text': standOut(accent, STRONG[scheme], surfaces, TEXT),
  }
}

export const ACCENTS: Record<string, Hex> = {
  blue: '#3b82f6',
  green: '#22c55e',
  orange: '#f97316',
  purple: '#8b5cf6',
  amber: '#f59e0b',
  red: '#ef4444',
}

/** An accent colour in place of the primary one, readable in every theme of the scheme. */
export function accentPalette(accent: Hex, scheme: Scheme): Palette {
  const themes = [ROOT_THEME, ...THEMES].filter((theme) => theme.scheme === scheme)
  return primaryOf(accent, scheme, themes.flatMap(surfacesOf))
}

const STATUS: Record<Scheme, Palette> = {
  light: {
    '--ui-danger': '#b42318',
    '--ui-warning': '#92400e',
    '--ui-success': '#065f46',
    '--ui-info': '#1d4ed8',
    '--ui-neutral': '#475569',
  },
  dark: {
    '--ui-danger': '#f87171',
    '--ui-warning': '#fbbf24',
    '--ui-success': '#34d399',
    '--ui-info': '#60a5fa',
    '--ui-neutral': '#cbd5e1',
  },
}

/** The colours that all themes of a scheme share. */
export const schemePalette = (scheme: Scheme): Palette => ({ ...STATUS[scheme], '--ui-on-fill': LABEL[scheme] })
