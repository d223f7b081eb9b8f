import { matchScan } from '../../core/engine/badges/people'
import type { GreffeBundle } from '../../core/engine/greffe/bundle'
import type { GreffeLedger, LedgerPerson } from '../../core/engine/greffe/ledger'

/** What a badge says behind the licence: its category, which may have changed since. */
const REST_OF_BADGE = /^(-\S*)?$/
const SHORTEST_LICENCE = 5

const capital = (text: string) => text.trim().toUpperCase()

/** Finds people by what a barcode reader types: a licence, or all that a badge says. */
export function createHolders({ entries }: Pick<GreffeBundle, 'entries'>, { people }: Pick<GreffeLedger, 'people'>) {
  const badges = entries.map(({ id, code, lastName, firstName, division, cls }) => ({
    id,
    code,
    familyName: lastName,
    givenName: firstName,
    division,
    klass: cls,
  }))

  return {
    /** Whose licence or badge that is; nobody where it could be several. */
    of(typed: string): LedgerPerson | undefined {
      const code = capital(typed)
      if (!code) return
      const withLicence = people.find((person) => capital(person.code) === code)
      if (withLicence || !code.includes('-')) return withLicence
      const badge = matchScan(code, badges)
      return people.find(({ entryIds }) => badge && entryIds.includes(badge.id))
    },

    /** Whose was scanned into a field behind what stood there, and how long what was scanned is. */
    behind(text: string): { person: LedgerPerson; length: number } | undefined {
      const typed = capital(text)
      for (const person of people) {
        const licence = capital(person.code)
        const start = licence.length < SHORTEST_LICENCE ? -1 : typed.lastIndexOf(licence)
        const isScanned = start >= 0 && REST_OF_BADGE.test(typed.slice(start + licence.length))
        if (isScanned) return { person, length: typed.length - start }
      }
    },
  }
}
