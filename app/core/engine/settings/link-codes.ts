/** Codes that open a competition at an outside service, by whose business they are. */
export const LINK_CODES = [
  { pattern: /^inscriptionsSync\.code\.(\d+)$/i, area: 'marwen.registrations' },
  { pattern: /^resultsSync\.token\.(\d+)$/i, area: 'marwen.live' },
] as const

/** Seals texts with a key that is kept outside the database: a copy of it opens none of them. */
export interface Vault {
  seal(text: string): Promise<string>
  /** Gives nothing for what another key has sealed, and any text that is not sealed as it is. */
  open(stored: string): Promise<string>
}

export const isLinkCode = (parameter: string) => LINK_CODES.some(({ pattern }) => pattern.test(parameter.trim()))
