/*
 * Builds a licence list from the row number alone, without chance, so the same count gives the
 * same list each time.
 */
import { FAMILY_NAMES, MEN, TOWNS, WOMEN } from '../../app/features/design/french-names'

const GIVEN_NAMES = [...WOMEN, ...MEN]
/**
 * Wraps round at the end of the list, which must not be empty.
 */
const at = <Item>(list: readonly Item[], place: number) => list[place % list.length]!

/** A federation's list of so many licensed archers, in clubs of about a hundred. */
export const createLicenceList = (archers: number) =>
  Array.from({ length: archers }, (_, index) => {
    // For 250 archers there are 3 clubs: archers 0, 3, 6 and so on share club 0, which makes 83 or
    // 84 in each.
    const club = index % Math.ceil(archers / 100)
    return {
      Id: `${100_000 + index}${at(['A', 'D', 'K', 'T'], index)}`,
      FamilyName: `${at(FAMILY_NAMES, index)}-${at(FAMILY_NAMES, Math.floor(index / 31))}`.toUpperCase(),
      GivenName: at(GIVEN_NAMES, Math.floor(index / 7)),
      Gender: at(['M', 'F'], index),
      BirthDate: `${1950 + (index % 65)}-05-16`,
      CountryCode: String(1_000_000 + club),
      CountryName: `COMPAGNIE D'ARC D'${at(TOWNS, club).toUpperCase()} ${club}`,
      ShortCountryName: `ARC ${at(TOWNS, club).toUpperCase()}`,
      Status: 1,
      NameOrder: 0,
    }
  })
