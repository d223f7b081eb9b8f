import { positive } from '../numbers'

/** The screen that prepares what hangs in the hall, and plays it. */
export const DISPLAY_PATH = '/display'

export interface PlayerAddress {
  /** A screen of the competition. */
  play: number
  /** Or a channel of the installation. */
  channel: number
  /** Under this name, the router selects nothing: another choice elsewhere changes no picture. 0 for the selected one. */
  competition: number
}

/**
 * What an address plays, if it does. Nobody stands there: whoever shows it asks nothing, and tries again by himself
 * whatever fails.
 */
export function playerAt(address: string): PlayerAddress | undefined {
  const [path, query] = address.replace(/^#/, '').split('?')
  const fields = new URLSearchParams(query)
  if (path !== DISPLAY_PATH || !(fields.get('play') || fields.get('channel'))) return undefined
  const numberOf = (name: string) => positive(fields.get(name)) ?? 0
  return { play: numberOf('play'), channel: numberOf('channel'), competition: numberOf('competition') }
}

export const playerAddress = (shown: Partial<PlayerAddress>) =>
  `#${DISPLAY_PATH}?${new URLSearchParams(Object.entries(shown).map(([name, id]) => [name, String(id)]))}`
