import { identityOf, type Person } from '../../core/engine/badges/people'

// People with what this page has changed of them and not stored yet.

/** Stands for the time of a photo that the store does not have. */
export const UNSAVED = 'unsaved'

/** Those who share a photo: the starts of one archer. */
export function startsOf(people: readonly Person[], enId: number): Person[] {
  const shown = people.find(({ id }) => id === enId)
  return shown ? people.filter((person) => identityOf(person) === identityOf(shown)) : []
}

export function withPhoto(people: readonly Person[], enId: number): Person[] {
  const starts = new Set(startsOf(people, enId))
  return people.map((person) =>
    starts.has(person) ? { ...person, hasPhoto: true, photoTime: UNSAVED, printed: '' } : person,
  )
}

export function withMarks(people: readonly Person[], ids: readonly number[], type: unknown): Person[] {
  const marked = new Set(ids)
  const mark = type === 'Q' ? 'bibPrinted' : 'printed'
  return people.map((person) => (marked.has(person.id) ? { ...person, [mark]: UNSAVED } : person))
}
