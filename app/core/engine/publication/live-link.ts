import type { Fields } from '../../records'

/** The module under whose parameters stands how a competition is linked to its live page. */
export const LIVE_MODULE = 'MarwenLive'

const KEYS = [
  /** The page, as the service knows it. */
  'LiveInstanceId',
  'PublicEventCode',
  /** Whoever has it can change the page. */
  'PublishSecret',
  'PreviewToken',
  /** `preview`, `public`, or `unknown` while the service has not answered a change. */
  'Visibility',
  /** The competition's code when the page was made: a copy of the competition has the link, but another code. */
  'LinkedTournamentCode',
  'PreviewUrl',
  'PublicUrl',
  'LastPublishAt',
  'LastPublishStatus',
  'LastPublishMessage',
] as const
export type LiveLink = Record<(typeof KEYS)[number], string>

/** The link from its stored parameters; what is missing is empty. */
export const normalizeLiveSettings = (stored: Fields) =>
  Object.fromEntries(KEYS.map((key) => [key, String(stored[key] ?? '').trim()])) as LiveLink

export const NO_LINK = normalizeLiveSettings({})

export type Visibility = 'preview' | 'public'
export const UNKNOWN_VISIBILITY = 'unknown'

/** What can be done with a link, from the code that the competition has now. */
export function stateOf(link: LiveLink, currentCode: string) {
  const isLinked = link.LiveInstanceId !== ''
  const hasCodeMismatch =
    isLinked && !!currentCode && !!link.LinkedTournamentCode && currentCode !== link.LinkedTournamentCode
  return {
    isLinked,
    hasCodeMismatch,
    canPublish:
      isLinked && link.PublishSecret !== '' && currentCode !== '' && currentCode === link.LinkedTournamentCode,
  }
}

/** An address that a browser may open: a link may come from somebody else's file. */
export const webAddress = (address: string) => (/^https?:\/\//i.test(address) ? address : '')
