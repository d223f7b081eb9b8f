/*
 * Holds the table of themes from which the palettes, the style sheet and the picker's options are
 * made. A theme gives five colours and a scheme; `paletteOf` mixes surfaces, borders and readable
 * text variants from them. Adding or changing an entry therefore changes the generated style
 * sheet, whose snapshot must be written anew.
 */
import type { Hex } from './color'

/**
 * Sets which way colours are pushed for contrast, black by day and white by night, and which
 * label, status and shadow values apply.
 */
export type Scheme = 'light' | 'dark'

/** The few colours a theme chooses; every other one is mixed from them. */
export interface ThemeColors {
  /**
   * The surfaces start from here: a light theme goes 85% of the way to white, a dark one 5, 10 and
   * 16% towards `text`. Write all six digits, as the type checks just the `#` and the colour
   * functions cut out pairs of digits.
   */
  bg: Hex
  /**
   * Used unchanged as the main text, and the limit to which muted text and strong borders are
   * pushed, so it must itself contrast well with the surfaces.
   */
  text: Hex
  /**
   * Kept as given for tints, while the button fill and the text variant may move towards black or
   * white until they reach 4.5. A chosen accent colour replaces all three.
   */
  primary: Hex
  secondary: Hex
  accent: Hex
}

export interface Theme {
  /**
   * Serves as the `data-theme` value, the class name and the radio value, so it must be unique. In
   * camel case it ends the translation key: `theme-all-pink` becomes `themeAllPink`.
   */
  value: `theme-${string}`
  scheme: Scheme
  description: string
  colors: ThemeColors
  /** Names the slow motion of the application's background. */
  animation?: string
}

/**
 * All five parameters share one type, so the compiler won't notice two that are swapped.
 */
const colors = (bg: Hex, text: Hex, primary: Hex, secondary: Hex, accent: Hex): ThemeColors => ({
  bg,
  text,
  primary,
  secondary,
  accent,
})

/** What the page shows before a theme is set, and for a theme that it does not know. */
export const ROOT_THEME = {
  scheme: 'dark',
  colors: colors('#0f172a', '#e5eefb', '#3b82f6', '#64748b', '#22c55e'),
} satisfies Pick<Theme, 'scheme' | 'colors'>

/**
 * The first two entries must stay light and dark, in that order: the catalogue takes them by
 * position for the automatic theme's preview, and the sheet prints with the first. Other entries
 * follow in the order the picker shows. A new theme can also shift the accent fills' text variants
 * throughout its scheme, because `accentPalette` makes them readable on the surfaces of all its
 * themes.
 */
export const THEMES: Theme[] = [
  {
    value: 'theme-light',
    scheme: 'light',
    description: 'Daylight: ink on white, for bright halls',
    colors: colors('#f7f8f5', '#162428', '#00616a', '#51686f', '#d29922'),
  },
  {
    value: 'theme-dark',
    scheme: 'dark',
    description: 'Graphite, easy on the eyes',
    colors: colors('#0f1618', '#ecf1f1', '#6cd1cd', '#91a9b2', '#f0c04e'),
  },
  {
    value: 'theme-colorfull-light',
    scheme: 'light',
    description: 'Bright and lively, for desks by day',
    colors: colors('#f9f6fc', '#261f3a', '#703dc6', '#00747a', '#ef6c22'),
  },
  {
    value: 'theme-colorfull-dark',
    scheme: 'dark',
    description: 'Lively colours on a deep ground',
    colors: colors('#161227', '#f3f0f8', '#db96eb', '#51cade', '#d8da3c'),
  },
  {
    value: 'theme-midnight',
    scheme: 'dark',
    description: 'As dark as a control room',
    colors: colors('#090b10', '#e8ebf1', '#a3b0ee', '#959fb2', '#6bd8de'),
  },
  {
    value: 'theme-sunset',
    scheme: 'dark',
    description: 'The warm end of the day',
    colors: colors('#211112', '#f9f0eb', '#f6b162', '#d296b2', '#f29fb2'),
  },
  {
    value: 'theme-forest',
    scheme: 'dark',
    description: 'Quiet greens, under the trees',
    colors: colors('#0e1912', '#ecf0e8', '#90d192', '#a1b59d', '#e5bf6d'),
  },
  {
    value: 'theme-ocean',
    scheme: 'dark',
    description: 'Fresh blues, out at sea',
    colors: colors('#051a25', '#e8f2f5', '#6cd2e9', '#8bb1c5', '#f6ab6b'),
  },
  {
    value: 'theme-paper',
    scheme: 'light',
    description: 'Fountain pen on soft paper',
    colors: colors('#f6f2e9', '#30271f', '#324e73', '#695b4b', '#b7573f'),
  },
  {
    value: 'theme-legacy-blue',
    scheme: 'light',
    description: 'The classic blue desk',
    colors: colors('#f0f5fa', '#19273a', '#125ca1', '#52657a', '#1292c0'),
  },
  {
    value: 'theme-cyberpunk',
    scheme: 'dark',
    description: 'Neon glow after dark',
    colors: colors('#110a21', '#e7f5f6', '#ff78cc', '#50dfe6', '#efe345'),
    animation: 'cyberpunk',
  },
  {
    value: 'theme-flower-blossom',
    scheme: 'light',
    description: 'Soft pastels in bloom',
    colors: colors('#fff2f6', '#38242f', '#ac3e6b', '#735879', '#5e9660'),
    animation: 'flower',
  },
  {
    value: 'theme-moonlight',
    scheme: 'dark',
    description: 'Dark blue in the light of the moon',
    colors: colors('#111725', '#edf0f7', '#b2c8ef', '#9ea7c2', '#eedea1'),
    animation: 'moonlight',
  },
  {
    value: 'theme-aurora',
    scheme: 'dark',
    description: 'Northern lights, flowing slowly',
    colors: colors('#02161a', '#e9f3ef', '#69e2b2', '#5ac7d2', '#c49bf3'),
    animation: 'aurora',
  },
  {
    value: 'theme-energy-pulse',
    scheme: 'dark',
    description: 'Rings that pulse like a target under fire',
    colors: colors('#18110e', '#f6f1ed', '#fda258', '#c1a495', '#00c9d1'),
    animation: 'energy-pulse',
  },
  {
    value: 'theme-bullseye-night',
    scheme: 'dark',
    description: 'The range at night, one light on the gold',
    colors: colors('#08111c', '#ebf1f4', '#7ed4e1', '#96abbd', '#f6c755'),
  },
  {
    value: 'theme-field-moss',
    scheme: 'light',
    description: 'Moss and bark, for the field course',
    colors: colors('#f2f5ec', '#21291d', '#3f5c2d', '#65614a', '#ba7e2d'),
  },
  {
    value: 'theme-target-pulse',
    scheme: 'dark',
    description: 'The energy of the last end',
    colors: colors('#0f1117', '#eff2f6', '#79bee6', '#a5b0c2', '#f7cc4b'),
    animation: 'target-pulse',
  },
  {
    value: 'theme-all-pink',
    scheme: 'light',
    description: 'Candy pink, all of it',
    colors: colors('#ffe9f3', '#471d33', '#bc1e72', '#8c467e', '#e3406a'),
  },
  {
    value: 'theme-gold',
    scheme: 'dark',
    description: 'Gold on dark wood',
    colors: colors('#17130d', '#f4f0e5', '#ecc663', '#bfab8b', '#eca57d'),
  },
  {
    value: 'theme-purple',
    scheme: 'dark',
    description: 'Lavender on deep purple',
    colors: colors('#1a1029', '#f2eef8', '#cda6fb', '#b2a7ca', '#f8a7d4'),
  },
  {
    value: 'theme-fireworks',
    scheme: 'dark',
    description: 'Bursts of colour on the closing night',
    colors: colors('#0b0d1b', '#f2f3f9', '#f7cc4b', '#50d9ef', '#ff8fab'),
    animation: 'fireworks',
  },
  {
    value: 'theme-glossy',
    scheme: 'dark',
    description: 'Polished graphite with a moving sheen',
    colors: colors('#141619', '#f2f3f5', '#bcd9eb', '#a6abb2', '#56d3da'),
    animation: 'glossy',
  },
]
