import type { PrintedDay } from '../day/day'
import { participantRows } from '../day/participants'
import { awaitsFinals, openTies, podium } from '../day/standings'
import { compareText } from '../names'
import { type AwardsConfig, type Ceremony, type Prize, parsePositions, type TextKey, type TwoTexts } from './ceremonies'
import { fillText, withDefaultTexts } from './default-texts'

/** A text in the ceremony's first language, and in its second one; empty where there is none. */
export type Spoken = readonly [first: string, second: string]

/** What the announcer reads at one ceremony, in this order. */
export interface CeremonyText {
  key: string
  /** 0 where the ceremonies are not numbered. */
  order: number
  title: string
  /** Whether the places are those of the qualification, and the finals are still to be drawn. */
  isBeforeFinals: boolean
  /** The names of those who are level and may still change places. */
  openTies: string[]
  intro: Spoken
  presenters: Spoken[]
  /** The winner last. */
  places: { rank: number; medal: Spoken; name: string; archers?: string; representing?: Spoken }[]
  special?: Spoken
  anthem?: Spoken
  applause: Spoken
  /** Whether nobody has one of its places yet. */
  empty: boolean
}

/** Somebody who has a place. */
export interface CeremonyResult {
  rank: number
  name: string
  club: string
  team: boolean
  /** Who shoots for a team; the announcer calls them, too. */
  archers?: string
  /** For the anthem; empty where a club is none. */
  country: string
  /** Whether the finals may still take the place away. */
  isBeforeFinals?: boolean
  /** The best place of those who are level with this one while their order is open. */
  openFrom?: number | undefined
}

const PRESENTED: readonly [Prize, TextKey][] = [
  ['1', 'award1'],
  ['2', 'award2'],
]
const MEDALS: Readonly<Record<number, TextKey>> = { 1: 'med1', 2: 'med2', 3: 'med3', 4: 'med4' }

function textOf(ceremony: Ceremony, results: readonly CeremonyResult[], config: AwardsConfig): CeremonyText {
  const { options, awarders } = config
  const texts = withDefaultTexts(config)
  const both = (first: string, second: string): Spoken => [first, options.secondLanguage ? second : '']
  const say = (key: TextKey, value = '', other = value): Spoken =>
    both(fillText(texts[key][1], value), fillText(texts[key][2], other))
  const presenterOf = (prize: Prize): TwoTexts | undefined => awarders[(ceremony.awarders[prize] ?? 0) - 1]
  const sayName = (key: TextKey, presenter: TwoTexts) => say(key, presenter[1], presenter[2] || presenter[1])

  const positions = parsePositions(ceremony.positions)
  const placed = results
    .filter(({ rank }) => positions.includes(rank))
    .toSorted((one, other) => positions.indexOf(other.rank) - positions.indexOf(one.rank))
  const winner = placed.find(({ rank }) => rank === 1)
  const special = winner && presenterOf('S')
  const { name, nameTrans, key, order } = ceremony
  return {
    key,
    order,
    title: name,
    isBeforeFinals: placed.some(({ isBeforeFinals }) => isBeforeFinals),
    openTies: openTies(results, placed),
    intro: say('intro', name, nameTrans || name),
    presenters: PRESENTED.flatMap(([prize, text]) => {
      const presenter = presenterOf(prize)
      return presenter ? [sayName(text, presenter)] : []
    }),
    places: placed.map(({ rank, name, archers, club, team }) => ({
      rank,
      name,
      ...(archers && { archers }),
      medal: MEDALS[rank] ? say(MEDALS[rank]) : both(String(rank), String(rank)),
      ...(options.representCountry && club && { representing: say(team ? 'representingTeam' : 'representing', club) }),
    })),
    ...(special && { special: sayName('special', special) }),
    ...(options.playAnthem &&
      winner?.country && {
        anthem: both(`${texts.anthem[1]} ${winner.country}`, `${texts.anthem[2]} ${winner.country}`),
      }),
    applause: say('applause'),
    empty: !placed.length,
  }
}

/** What is read at every ceremony that takes place, one after the other. */
export const buildCeremonyScript = (
  config: AwardsConfig,
  results: (ceremony: Ceremony) => readonly CeremonyResult[],
): CeremonyText[] =>
  config.ceremonies
    .filter(({ included }) => included)
    .toSorted((one, other) => one.order - other.order || compareText(one.key, other.key))
    .map((ceremony) => textOf(ceremony, results(ceremony), config))

const NATION = /^[A-Z]{3}$/
/** A club's code of three letters is that of a nation. */
const countryOf = (code: string, club: string) => (NATION.test(code) ? club : '')

/** Whoever has places in a ceremony by now: in an event by its final ranks, in a category by the qualification. */
export const resultsOf =
  (day: PrintedDay) =>
  ({ event: code, finEvent, team }: Ceremony): CeremonyResult[] => {
    if (finEvent) {
      const event = day.brackets.find((each) => each.code === code && each.team === Boolean(team))
      if (!event) return []
      const isBeforeFinals = awaitsFinals(event)
      return podium(event).map(({ rank, name, club, clubName, clubCode, openFrom }) => ({
        rank,
        name,
        club: clubName,
        team: event.team,
        archers: event.team ? club : '',
        country: countryOf(clubCode, clubName),
        isBeforeFinals,
        openFrom,
      }))
    }
    if (team) return []
    return participantRows(day)
      .filter(({ category, classRank }) => category === code && classRank > 0)
      .toSorted((one, other) => one.classRank - other.classRank)
      .map(({ classRank, name, club }) => ({ rank: classRank, name, club, team: false, country: '' }))
  }
