/** The tokens that the screen shows; their values come from the page's own styles. */
export interface ColorToken {
  /**
   * The name of a CSS custom property, with its leading dashes.
   */
  token: string
  /**
   * A translation key. It is spelled on its own and not derived from the token: --ui-surface-2
   * goes with surface2.
   */
  label: string
  /**
   * The English text that goes with the key.
   */
  labelFallback: string
}

/**
 * General colours of the interface: brand, surfaces, borders and text. The array order groups
 * related shades, from the plain one to its variants.
 */
export const SEMANTIC_COLOR_TOKENS: ColorToken[] = [
  { token: '--ui-primary', label: 'design.tokens.primary', labelFallback: 'Primary' },
  { token: '--ui-secondary', label: 'design.tokens.secondary', labelFallback: 'Secondary' },
  { token: '--ui-accent', label: 'design.tokens.accent', labelFallback: 'Accent' },
  { token: '--ui-surface', label: 'design.tokens.surface', labelFallback: 'Surface' },
  { token: '--ui-surface-2', label: 'design.tokens.surface2', labelFallback: 'Surface 2' },
  { token: '--ui-surface-3', label: 'design.tokens.surface3', labelFallback: 'Surface 3' },
  { token: '--ui-border', label: 'design.tokens.border', labelFallback: 'Border' },
  { token: '--ui-border-strong', label: 'design.tokens.borderStrong', labelFallback: 'Border (strong)' },
  { token: '--ui-text', label: 'design.tokens.text', labelFallback: 'Text' },
  { token: '--ui-text-soft', label: 'design.tokens.textSoft', labelFallback: 'Text (soft)' },
  { token: '--ui-text-muted', label: 'design.tokens.textMuted', labelFallback: 'Text (muted)' },
]

/**
 * Colours that carry a meaning, such as success or danger, kept in a list apart from the general
 * ones although they share the --ui- prefix.
 */
export const STATUS_COLOR_TOKENS: ColorToken[] = [
  { token: '--ui-success', label: 'design.tokens.success', labelFallback: 'Success' },
  { token: '--ui-warning', label: 'design.tokens.warning', labelFallback: 'Warning' },
  { token: '--ui-danger', label: 'design.tokens.danger', labelFallback: 'Danger' },
  { token: '--ui-info', label: 'design.tokens.info', labelFallback: 'Info' },
  { token: '--ui-neutral', label: 'design.tokens.neutral', labelFallback: 'Neutral' },
]

/**
 * Colours of the target rings, under a prefix of their own.
 */
export const TARGET_COLOR_TOKENS: ColorToken[] = [
  { token: '--target-gold', label: 'design.tokens.gold', labelFallback: 'Gold' },
  { token: '--target-red', label: 'design.tokens.red', labelFallback: 'Red' },
  { token: '--target-blue', label: 'design.tokens.blue', labelFallback: 'Blue' },
  { token: '--target-black', label: 'design.tokens.black', labelFallback: 'Black' },
  { token: '--target-white', label: 'design.tokens.white', labelFallback: 'White' },
]

/**
 * Puts the prefix before each word: '--shadow-' with 'soft card' gives --shadow-soft and
 * --shadow-card. Words must be parted by exactly one space, since a double space would yield a
 * bare prefix.
 */
const named = (prefix: string, names: string) => names.split(' ').map((name) => `${prefix}${name}`)

export const TYPE_SCALE_TOKENS = named('--mw-font-size-', 'xs sm md lg xl 2xl 3xl')
/**
 * The steps are names, not a full count: 7 and 9 are not in the list.
 */
export const SPACE_TOKENS = named('--space-', '1 2 3 4 5 6 8 10')
/**
 * The sizes here are s, m and l, whereas the font sizes use sm, md and lg.
 */
export const RADIUS_TOKENS = named('--radius-', 's m l xl 2xl pill')
export const SHADOW_TOKENS = named('--shadow-', 'soft card pop')
