import type { Fields } from '../../records'

// The lists among an organiser's preferences for a competition. Each function answers the list as it is to be stored,
// the very same one where there is nothing to change.

/** An official whom the organiser has noted down for a role, whoever stands in the competition's own list. */
export interface PreferredOfficial {
  id: string
  roleId: string
  displayName: string
  license: string
}

const textOf = (value: unknown) => String(value ?? '').trim()

/** Reads a list as it is stored, as JSON; anything else gives the fallback. */
export function readPreferredList<Item>(stored: unknown, fallback: Item[] = []): Item[] {
  if (Array.isArray(stored)) return stored
  try {
    const list: unknown = JSON.parse(textOf(stored))
    return Array.isArray(list) ? list : fallback
  } catch {
    return fallback
  }
}

/** Turns a module of the rules on or off, if the discipline has it. */
export function toggleRuleModule(active: string[], moduleId: string, available: readonly string[]): string[] {
  const id = moduleId.trim()
  if (!available.includes(id)) return active
  return active.includes(id) ? active.filter((other) => other !== id) : [...active, id]
}

/** Notes somebody down for a role, in place of the entry with the same id. */
export function upsertOfficialRolePerson(
  officials: PreferredOfficial[],
  roleId: string,
  person: Fields,
): PreferredOfficial[] {
  const [role, displayName] = [roleId.trim(), textOf(person.displayName) || textOf(person.name)]
  if (!role || !displayName) return officials
  const id = textOf(person.id) || `${role}-${Date.now()}`
  const others = officials.filter((other) => other.id !== id)
  return [...others, { id, roleId: role, displayName, license: textOf(person.license) }]
}

export function removeOfficialRolePerson(officials: PreferredOfficial[], personId: string): PreferredOfficial[] {
  const others = officials.filter(({ id }) => id !== personId.trim())
  return others.length < officials.length ? others : officials
}

/** Offers a further type of officials among the roles. */
export function addOfficialRole(typeIds: number[], typeId: number): number[] {
  return typeId > 0 && !typeIds.includes(typeId) ? [...typeIds, typeId] : typeIds
}
