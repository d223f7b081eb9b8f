import { folded } from '../../db/folded'
import type { CardOptions, CardType } from './card-options'
import { cardElements, PLACE_ELEMENTS, QR_PATTERN } from './templates'

/** Somebody who gets a badge or a bib: an archer for each of his starts, or an official. */
export interface Person {
  /** The entry. */
  id: number
  /** The licence. */
  code: string
  familyName: string
  givenName: string
  club: string
  clubCode: string
  division: string
  klass: string
  /** The codes of both. */
  category: string
  categoryLabel: string
  isAthlete: boolean
  /** That of the category, as are the zones. */
  color: string
  /** Whether each zone may be entered. */
  areas: boolean[]
  /** All of them may. */
  star: boolean
  /** 0 for whoever is in none. */
  session: number
  /** Such as 12A. */
  target: string
  /** When the badge was printed; empty where it was not, or is out of date. */
  printed: string
  /** When the bib was printed; empty where it was not, or is out of date. */
  bibPrinted: string
  hasPhoto: boolean
  /** When the photo was taken. */
  photoTime: string
  /** Whether Ianseo's users want another one. */
  retake: boolean
  /** As a data URI, where photos were asked for. */
  photo: string
}

const textsOf = ({ code, clubCode, division, klass }: Partial<Person>, tourCode: string) =>
  Object.entries({
    '{ENCODE}': code,
    '{COUNTRY}': clubCode,
    '{DIVISION}': division,
    '{CLASS}': klass,
    '{TOURNAMENT}': tourCode,
  })

/** What the QR code on somebody's card says. */
export const qrText = (person: Partial<Person>, pattern = QR_PATTERN, tourCode = '') =>
  textsOf(person, tourCode).reduce(
    (text, [place, value]) => text.replace(place, () => (value ?? '').trim()),
    pattern || QR_PATTERN,
  )

/** Tells people apart: an archer has an entry for each start, all with one licence and one name. */
export function identityOf({ id, code, familyName, givenName }: Partial<Person>): string | number | undefined {
  const name = [familyName, givenName].map((part) => folded(part ?? '')).join(' ')
  return code?.trim() && name.trim() ? `${folded(code)} ${name}` : id
}

const capital = (text: string | undefined) => (text ?? '').trim().toUpperCase()

/** Whose starts these are, which say the same on their cards; nobody where they are of several people. */
function onePerson<Found extends Partial<Person>>(starts: readonly Found[], code: string): Found | undefined {
  const identities = new Set(starts.map((start) => identityOf({ ...start, code })))
  return identities.size === 1 ? starts[0] : undefined
}

/** Whom a scanned badge or a typed licence stands for; nobody where it could be several. */
export function matchScan<Found extends Partial<Person>>(scanned: string, people: readonly Found[]): Found | undefined {
  const text = capital(scanned)
  if (!text) return undefined
  const exact = people.filter((person) => qrText(person).toUpperCase() === text)
  if (exact[0]) return capital(exact[0].code) ? exact[0] : onePerson(exact, text)
  const [licence = ''] = text.split('-')
  const starts = people.filter(({ code }) => licence && capital(code) === licence)
  return onePerson(starts, licence)
}

export interface PeopleFilter {
  /** A code. */
  category?: string
  session?: number | string
  notPrinted?: boolean
  withPhoto?: boolean
  withoutPhoto?: boolean
  ids?: readonly number[]
}

/** Those who pass all that is set; whose badge or whose bib was not printed goes by the type of card. */
export function filterPeople<Kept extends Partial<Person>>(
  people: readonly Kept[],
  { category, session, notPrinted, withPhoto, withoutPhoto, ids = [] }: PeopleFilter = {},
  type: CardType = 'A',
): Kept[] {
  const chosen = new Set(ids)
  return people.filter(
    (person) =>
      (!category || person.category === category) &&
      (!session || person.session === Number(session)) &&
      (!notPrinted || !(type === 'Q' ? person.bibPrinted : person.printed)) &&
      (!withPhoto || person.hasPhoto) &&
      (!withoutPhoto || !person.hasPhoto) &&
      (!chosen.size || chosen.has(person.id!)),
  )
}

/** The zones that a badge opens, by their places; "*" alone stands for all of them. */
export const zonesOf = ({ areas = [], star }: Pick<Partial<Person>, 'areas' | 'star'>): string[] =>
  star ? ['*'] : areas.flatMap((isAllowed, zone) => (isAllowed ? [String(zone)] : []))

/** What of somebody a printed card is out of date by once it changes. */
const shownOf = (person: Person) => ({
  code: person.code,
  familyName: person.familyName,
  givenName: person.givenName,
  club: person.club,
  category: person.category,
  photo: person.photoTime,
  zones: zonesOf(person).join(),
  place: [person.session, person.target].join(),
})
export type Shown = Partial<ReturnType<typeof shownOf>>

/** What the cards of a model show of somebody. */
export function shownOn(
  { type, template, options }: { type: CardType; template: string; options: CardOptions },
  person: Person,
): Shown {
  const { photo, zones, place, ...always } = shownOf(person)
  if (type === 'Q') return { ...always, place }
  const hasPlace = cardElements(template, options).some((element) => PLACE_ELEMENTS.includes(element.type))
  return { ...always, ...(options.photo && { photo }), ...(options.zones && { zones }), ...(hasPlace && { place }) }
}

/** Whether a card that shows this would be printed the same now. */
export function isUpToDate(shown: Shown, person: Person): boolean {
  const now = shownOf(person)
  return Object.entries(shown).every(([name, value]) => now[name as keyof Shown] === value)
}

interface Model {
  type: CardType
  /** Codes; none for everybody without another model. */
  categories: readonly string[]
}

/** The model that somebody gets. */
export function cardFor<Card extends Model>(
  { category = '' }: Pick<Partial<Person>, 'category'>,
  cards: readonly Card[],
  type: CardType = 'A',
): Card | undefined {
  const models = cards.filter((card) => card.type === type)
  return (
    models.find(({ categories }) => categories.includes(category)) ??
    models.find(({ categories }) => !categories.length) ??
    models[0]
  )
}
