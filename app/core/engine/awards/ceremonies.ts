/** A ceremony is about the final ranking of an event, or about the qualification of a category. */
export interface CeremonyId {
  /** The event's code, or those of the division and the class together. */
  event: string
  finEvent: number
  team: number
}

export const ceremonyKey = ({ event, finEvent, team }: CeremonyId) => `${event}|${finEvent ? 1 : 0}|${team ? 1 : 0}`

const MOST_PLACES = 16

const PLACES = Array.from({ length: MOST_PLACES }, (_, index) => index + 1)
/** A number, and the one up to which a dash behind it counts. */
const SPAN = /(\d+)(?:[^\d–-]*[–-]\D*(?=(\d+)))?/g

/** The places that a ceremony rewards, however they were written: "3, 2 and 1", "1-4". */
export function parsePositions(positions: string): number[] {
  const places = [...positions.matchAll(SPAN)].flatMap(([, first, last = first]) => {
    const [from, to] = [Number(first), Number(last)]
    const between = PLACES.filter((place) => place >= Math.min(from, to) && place <= Math.max(from, to))
    return from > to ? between.reverse() : between
  })
  return [...new Set(places)]
}

/** What presenters hand over: the medals, the gifts and the special prize, by Ianseo's marks. */
export const PRIZES = ['1', '2', 'S'] as const
export type Prize = (typeof PRIZES)[number]

/** Whoever presents each prize, by his place in the list of presenters, from 1. */
export type Presenting = Partial<Record<Prize, number>>

/** Texts in the ceremony's two languages; one that nobody has written is null. */
export type TwoTexts<Text = string> = Record<1 | 2, Text>

export interface Ceremony extends CeremonyId {
  key: string
  name: string
  /** In the second language. */
  nameTrans: string
  positions: string
  order: number
  /** Whether it takes place. */
  included: boolean
  awarders: Presenting
}

/** How ceremonies are held. */
export const OPTIONS = {
  representCountry: { parameter: 'RepresentCountry', otherwise: true },
  playAnthem: { parameter: 'PlayAnthem', otherwise: true },
  secondLanguage: { parameter: 'SecondLanguage', otherwise: false },
  swapLanguages: { parameter: 'SwapLanguages', otherwise: false },
} as const
export type AwardOptions = Record<keyof typeof OPTIONS, boolean>

/** The parameter of each text, for the first language and the second one. */
export const TEXT_PARAMS = {
  intro: (slot: 1 | 2) => `Aw-Intro-${slot}`,
  award1: (slot: 1 | 2) => `Aw-Award-${slot}-1`,
  award2: (slot: 1 | 2) => `Aw-Award-${slot}-2`,
  special: (slot: 1 | 2) => `Aw-Special-${slot}`,
  med1: (slot: 1 | 2) => `Aw-Med1-${slot}`,
  med2: (slot: 1 | 2) => `Aw-Med2-${slot}`,
  med3: (slot: 1 | 2) => `Aw-Med3-${slot}`,
  med4: (slot: 1 | 2) => `Aw-Med4-${slot}`,
  representing: (slot: 1 | 2) => `Aw-representing-${slot}`,
  representingTeam: (slot: 1 | 2) => `Aw-representingTeam-${slot}`,
  anthem: (slot: 1 | 2) => `Aw-Anthem-${slot}`,
  applause: (slot: 1 | 2) => `Aw-Applause-${slot}`,
}
export type TextKey = keyof typeof TEXT_PARAMS
export const TEXT_KEYS = Object.keys(TEXT_PARAMS) as TextKey[]

/** All that is kept of a competition's ceremonies. */
export interface AwardsConfig {
  options: AwardOptions
  languages: { first: string; second: string }
  texts: Record<TextKey, TwoTexts<string | null>>
  /** The presenters; the first one has the number 1. */
  awarders: TwoTexts[]
  ceremonies: Ceremony[]
  /** Those that can still be added; others than the main ones are about places without a medal, or nobody shoots them. */
  available: (CeremonyId & { name: string; key: string; isMain: boolean; isShot: boolean })[]
}
