import type { ClassesRow, DivisionsRow, EntriesRow, QualificationsRow } from '../db/schema'

// How an archer's name, place and category are written, wherever they stand. Screens and lists have the family name in
// capitals; phones, cards and files carry names as they are stored.

type Text = string | null | undefined

const joined = (...parts: Text[]) =>
  parts
    .map((part) => part?.trim())
    .filter(Boolean)
    .join(' ')

/** DUPONT Anne. */
export const listedName = (familyName: Text, givenName: Text) => joined(familyName?.toUpperCase(), givenName)

/** Dupont Anne, or however the two are spelled. */
export const storedName = (familyName: Text, givenName: Text) => joined(familyName, givenName)

/** A., for given names. */
export const initialOf = (givenName: Text) => givenName?.trim() && `${[...givenName.trim()][0]}.`

/** DUPONT A., where a name has little room. */
export const shortName = (familyName: Text, givenName: Text) =>
  familyName?.trim() ? listedName(familyName, initialOf(givenName)) : joined(givenName)

const MOST_NAMES = 8

/** Names in a sentence; of many, the last are only counted. */
export function fewNames(names: readonly string[]) {
  const more = names.length - MOST_NAMES
  return [...names.slice(0, MOST_NAMES), ...(more > 0 ? [`+ ${more}`] : [])].join(', ')
}

const plain = (text: string) => text.normalize('NFD').replace(/\p{M}/gu, '')

/** How the results service of international competitions names an archer: "J.P. DUPONT". */
export function buildOdfShortname(familyName: string, givenName: string): string {
  const initials = plain(givenName)
    .replace(/([a-z])[a-z]*/gi, '$1.')
    .replace(/[^a-z.]/gi, '')
  return `${initials} ${plain(familyName).toUpperCase()}`.trim()
}

type Named = Pick<EntriesRow, 'EnFirstName' | 'EnName'> & Partial<Pick<EntriesRow, 'EnCode' | 'EnId'>>

/** An archer in a list: DUPONT Anne, or what else tells who it is. `EnFirstName` is the family name. */
export const archerName = ({ EnFirstName, EnName, EnCode, EnId }: Named) =>
  listedName(EnFirstName, EnName) || EnCode?.trim() || (EnId ? `#${EnId}` : '')

/** Whom somebody means who has typed a name: the family name comes first, as in lists. */
export function readName(typed: string) {
  const [lastName = '', ...firstNames] = typed.trim().split(/\s+/)
  return { lastName, firstName: firstNames.join(' ') }
}

/** Begins the code of somebody without a licence. */
export const NO_LICENCE = 'MANUAL-'

/** The licence, as far as the archer's code is one. */
export const licenceOf = (code: Text) => (code?.startsWith(NO_LICENCE) ? '' : (code ?? '').trim())

/** What a session is called beside its label; nothing for "Session 2", as those are stored that nobody has named. */
export const ownSessionName = (session: number, name: string, label: string) =>
  [`Session ${session}`, label].includes(name.trim()) ? '' : name.trim()

/** A place such as 12A, or 012A where its number has three `digits`; nothing without a target. */
export const writePlace = (target: number | null, letter: Text, digits = 0) =>
  target && target > 0 ? String(target).padStart(digits, '0') + (letter ?? '').trim().toUpperCase() : ''

/** Where an archer stands: 12A. */
export const placeLabel = ({ QuTarget, QuLetter }: Pick<QualificationsRow, 'QuTarget' | 'QuLetter'>) =>
  writePlace(QuTarget, QuLetter)

/** The session, three digits of the target and its letter, in databases where a place has no columns of its own. */
const PLACE_NUMBER = /^\d*?(\d{1,3})([a-z]?)$/i

/** Where an archer stands, for printouts: they know a place by its old number, too. */
export function targetLabel(row: Pick<QualificationsRow, 'QuTarget' | 'QuLetter' | 'QuTargetNo'>): string {
  if (row.QuTarget > 0) return placeLabel(row)
  const [, target, letter] = row.QuTargetNo.trim().match(PLACE_NUMBER) ?? []
  return writePlace(Number(target ?? 0), letter)
}

/** A category by its codes: CL S1F. */
export const categoryCode = ({ EnDivision, EnClass }: Pick<EntriesRow, 'EnDivision' | 'EnClass'>) =>
  joined(EnDivision, EnClass)

/** A category by its names, where there is room: Arc classique Senior 1 Femme. */
export const categoryName = (
  { DivId, DivDescription }: Partial<Pick<DivisionsRow, 'DivId' | 'DivDescription'>>,
  { ClId, ClDescription }: Partial<Pick<ClassesRow, 'ClId' | 'ClDescription'>>,
) => joined(DivDescription || DivId, ClDescription || ClId)

const collator = new Intl.Collator('fr', { sensitivity: 'base', numeric: true })

/** For `sort`: names and labels as people look them up, whatever their accents and capitals, and 2 before 10. */
export const compareText = (a: unknown, b: unknown) => collator.compare(String(a ?? '').trim(), String(b ?? '').trim())
