import { ACCENTS, accentPalette, paletteOf, schemePalette } from './palette'
import { ROOT_THEME, type Scheme, THEMES, type Theme } from './themes'

/** A shadow must be deeper to show on a dark ground. */
const SHADOW_DEPTH: Record<Scheme, string> = { light: '1', dark: '3' }

const block = (selector: string, lines: string[]) => [`${selector} {`, ...lines.map((line) => `  ${line}`), '}']
const declarations = (values: Record<string, string>) =>
  Object.entries(values).map(([name, value]) => `${name}: ${value};`)

const schemeDeclarations = (scheme: Scheme) =>
  declarations({ 'color-scheme': scheme, '--shadow-depth': SHADOW_DEPTH[scheme], ...schemePalette(scheme) })

const schemeBlock = (selector: string, scheme: Scheme) =>
  block(selector, [
    ...schemeDeclarations(scheme),
    ...Object.entries(ACCENTS).flatMap(([name, accent]) => [
      '',
      ...block(`&[data-accent-color="${name}"]`, declarations(accentPalette(accent, scheme))),
    ]),
  ])

/** Paper is white whatever the theme; the selector is as strong as those of the themes. */
const paper = ({ scheme, colors }: Theme) =>
  block(
    '@media print',
    block(':root:root', [...schemeDeclarations(scheme), ...declarations(paletteOf({ scheme, colors }))]),
  )

/** The style sheet that gives every theme and accent colour its values: `styles/themes.css`. */
export function themeSheet() {
  const selectors = ({ value }: Theme) => [`[data-theme="${value}"]`, `.${value}`]
  const light = THEMES.filter(({ scheme }) => scheme === 'light').flatMap(selectors)
  return [
    ['/* Written by the tests of core/ui/theme from its table of themes: change that, then run vitest with -u. */'],
    block(':root', declarations(paletteOf(ROOT_THEME))),
    ...THEMES.map((theme) => block(`:root:has(> :is(${selectors(theme).join(', ')}))`, declarations(paletteOf(theme)))),
    schemeBlock(':root', 'dark'),
    schemeBlock(`:root:has(\n  > :is(\n      ${light.join(',\n      ')}\n    )\n)`, 'light'),
    paper(THEMES[0]!),
  ]
    .map((lines) => `${lines.join('\n').replaceAll(/ +$/gm, '')}\n`)
    .join('\n')
}
