import { AUTO_THEME_VALUE } from '../../engine/settings/settings'
import { paletteOf } from './palette'
import { THEMES, type ThemeColors } from './themes'

interface ThemePreview extends ThemeColors {
  /** What the page's background looks like where it is more than one colour. */
  appBg?: string
  surface: string
  surface2: string
}

/** A theme as the pickers offer it. */
export interface ThemeOption {
  value: string
  /** Ends the key of the theme's name, and with `Desc` behind it that of its description. */
  labelKey: string
  description: string
  preview: ThemePreview
  previewAnimation?: string
}

const camelCase = (value: string) => value.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase())

const options = THEMES.map((theme): ThemeOption => {
  const palette = paletteOf(theme)
  return {
    value: theme.value,
    labelKey: camelCase(theme.value),
    description: theme.description,
    preview: { ...theme.colors, surface: palette['--ui-surface']!, surface2: palette['--ui-surface-2']! },
    previewAnimation: theme.animation,
  }
})
const [light, dark] = options as [ThemeOption, ThemeOption]

export const THEME_OPTIONS: readonly ThemeOption[] = [
  {
    value: AUTO_THEME_VALUE,
    labelKey: camelCase(AUTO_THEME_VALUE),
    description: 'Light or dark, as the system prefers',
    preview: { ...dark.preview, appBg: `linear-gradient(135deg, ${light.preview.bg} 50%, ${dark.preview.bg} 50%)` },
  },
  ...options,
]
