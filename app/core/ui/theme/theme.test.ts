/*
 * Guards the themes in two ways: the written style sheet must equal what the table yields, and
 * text must stay readable in each pairing of theme and accent. The second part merges palettes as
 * the sheet layers them, then measures inks against grounds.
 */
import { describe, expect, test } from 'vitest'
import { contrast, type Hex, mix } from './color'
import { ACCENTS, accentPalette, paletteOf, schemePalette, TINT } from './palette'
import { themeSheet } from './sheet'
import { ROOT_THEME, THEMES } from './themes'

// Running vitest with -u rewrites the file after a wanted change.
test('the style sheet of the themes is current', async () => {
  await expect(themeSheet()).toMatchFileSnapshot('../../../styles/themes.css')
})

const GROUNDS = ['--ui-bg', '--ui-surface', '--ui-surface-2', '--ui-surface-3', '--ui-raised']
const INKS = ['--ui-text', '--ui-text-soft', '--ui-text-muted', '--ui-primary-text']
/** Each stands as text on its own tint, as pills and notices show it. */
const TONES = {
  '--ui-primary': '--ui-primary-text',
  '--ui-secondary': '--ui-secondary-text',
  '--ui-accent': '--ui-accent-text',
  '--ui-danger': '--ui-danger',
  '--ui-warning': '--ui-warning',
  '--ui-success': '--ui-success',
  '--ui-info': '--ui-info',
  '--ui-neutral': '--ui-neutral',
}

/**
 * The root theme has no `value`, so it gets one here for the test's title.
 */
const themes = [{ value: 'no theme', ...ROOT_THEME }, ...THEMES]
const accents: [string, Hex | undefined][] = [['auto', undefined], ...Object.entries(ACCENTS)]

describe.each(themes)('$value', (theme) => {
  test.each(accents)('can be read with the accent %s', (_name, accent) => {
    // The accent comes last so that its three primary colours replace the theme's own; `undefined`
    // spreads to nothing and keeps them.
    const palette = {
      ...schemePalette(theme.scheme),
      ...paletteOf(theme),
      ...(accent && accentPalette(accent, theme.scheme)),
    }
    const color = (name: string) => palette[name]!
    // `paletteOf` fits the muted text to a row tinted with the theme's own primary, so a row
    // tinted with an accent is measured here.
    const selected = mix(color('--ui-surface'), color('--ui-primary'), TINT)
    const pairs = [
      ...INKS.map((ink): [string, string, Hex] => [ink, 'a selected row', selected]),
      ...INKS.flatMap((ink) => GROUNDS.map((ground): [string, string, Hex] => [ink, ground, color(ground)])),
      ...Object.entries(TONES).flatMap(([tone, ink]): [string, string, Hex][] => [
        [ink, `a tint of ${tone}`, mix(color('--ui-surface'), color(tone), TINT)],
        [ink, '--ui-surface', color('--ui-surface')],
      ]),
      ...['--ui-primary-fill', '--ui-danger'].map((fill): [string, string, Hex] => ['--ui-on-fill', fill, color(fill)]),
    ]
    // Gathers the failing pairs first, so that one run names them all with their ratios.
    const faint = pairs
      .map(([ink, ground, behind]) => ({ ink, ground, ratio: contrast(color(ink), behind) }))
      .filter(({ ratio }) => ratio < 4.5)
    expect(faint).toEqual([])
    expect(contrast(color('--ui-border-strong'), color('--ui-surface'))).toBeGreaterThanOrEqual(3)
  })
})
