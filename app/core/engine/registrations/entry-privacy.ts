import { folded } from '../../db/folded'
import type { EntriesRow } from '../../db/schema'
import { licenceOf, listedName } from '../names'

/** The module under whose parameters stands who opposes the publication of results. Ianseo's own pages read them, too. */
export const PRIVACY_MODULE = 'MarwenPrivacy'

const PREFIX = 'gdpr.optout.'

/** The parameter that holds an entry's choice: "1" for an opposition. */
export const optOutParameter = (entryId: number) => `${PREFIX}${entryId}`

/** The entries of those who oppose it, from the module's parameters of a competition. */
export const optedOutEntries = (parameters: Readonly<Record<string, string>>): Set<number> =>
  new Set(
    Object.entries(parameters).flatMap(([parameter, value]) => {
      const id = parameter.startsWith(PREFIX) && value === '1' ? Number(parameter.slice(PREFIX.length)) : 0
      return id > 0 ? [id] : []
    }),
  )

/** Kept for whoever is registered no more. With any longer name, some licences would outgrow Ianseo's column. */
const FORMER_PREFIX = 'code.'

export const formerParameter = (archerCode: string) => `${FORMER_PREFIX}${folded(archerCode)}`

/** Those who opposed it and are registered no more: their names by their codes. */
export const formerOpponents = (parameters: Readonly<Record<string, string>>): Map<string, string> =>
  new Map(
    Object.entries(parameters).flatMap(([parameter, name]) =>
      parameter.startsWith(FORMER_PREFIX) ? [[parameter.slice(FORMER_PREFIX.length), name]] : [],
    ),
  )

type Named = Pick<EntriesRow, 'EnCode' | 'EnFirstName' | 'EnName'>

/** By what somebody is known again who is registered anew: the licence, or the name of who has none. */
export const knownBy = ({ EnCode, EnFirstName, EnName }: Named) =>
  licenceOf(EnCode) ? folded(EnCode) : folded(listedName(EnFirstName, EnName))

export const formerPeople = (opponents: ReadonlyMap<string, string>): Named[] =>
  [...opponents].map(([EnCode, EnFirstName]) => ({ EnCode, EnFirstName, EnName: '' }))

/** The codes under which it is kept that somebody has opposed it. */
export const formerCodesOf = (opponents: ReadonlyMap<string, string>, person: Named) =>
  formerPeople(opponents)
    .filter((one) => knownBy(one) === knownBy(person))
    .map(({ EnCode }) => EnCode)

/** What stands in the place of a name. */
export const anonymousName = (entryId: number) => `Archer #${entryId}`

/** Those, by their entries, whose own names stand in what is published. */
export const namedAmong = (people: readonly { id: number; name: string }[]): number[] =>
  people.filter(({ id, name }) => name !== anonymousName(id)).map(({ id }) => id)

/** The entries, without name and licence of those who oppose it. */
export const anonymized = <Entry extends Pick<EntriesRow, 'EnId' | 'EnFirstName' | 'EnName' | 'EnCode'>>(
  entries: readonly Entry[],
  optedOut: ReadonlySet<number>,
): Entry[] =>
  entries.map((entry) =>
    optedOut.has(entry.EnId) ? { ...entry, EnFirstName: anonymousName(entry.EnId), EnName: '', EnCode: '' } : entry,
  )
