/*
 * Compares the entries of a competition with the licence base and tells who is not found there and
 * whose details differ. compareWithLicences groups both lists by folded licence code, picks one
 * licence for the first entry under a code, and hands the pair to differencesOf. Nothing is
 * written: the caller gets a count and two lists sorted by name.
 */
import { compareCodes, groupBy } from '../../collections'
import { type Day, dayOf } from '../../days'
import { folded } from '../../db/folded'
import type { EntriesRow, LookUpEntriesRow } from '../../db/schema'
import { archerName } from '../names'
import { STATUS_UNKNOWN, STATUS_WITHDRAWN } from './licence-statuses'

/**
 * EnFirstName holds the family name and EnName the given name: differencesOf sets them against
 * LueFamilyName and LueName.
 */
export type CheckedEntry = Pick<
  EntriesRow,
  'EnId' | 'EnCode' | 'EnFirstName' | 'EnName' | 'EnSex' | 'EnDivision' | 'EnClass' | 'EnStatus'
> & { CoCode: string }

/** Something that an entry says otherwise than the licence base. */
export interface Difference {
  field: 'familyName' | 'givenName' | 'sex' | 'club' | 'division' | 'class' | 'status'
  entry: string | number
  base: string | number
  /** The last day of a licence that ends before the competition does. */
  until?: Day
}

/** What the licence base says of an archer who shoots this category: he may have a licence for each. */
const licenceFor = ({ EnDivision, EnClass }: CheckedEntry, licences: readonly LookUpEntriesRow[]) =>
  licences.find(({ LueDivision, LueClass }) => LueDivision === EnDivision && LueClass === EnClass) ??
  licences.find(({ LueDefault }) => LueDefault) ??
  licences[0]

function differencesOf(entry: CheckedEntry, licence: LookUpEntriesRow, lastDay: Day | undefined): Difference[] {
  const validUntil = dayOf(licence.LueStatusValidUntil)
  // A licence that ends on the last day itself still counts; one that ends a day earlier sets
  // until. Without a last day or an end date, none is taken to have ended.
  const until = lastDay && validUntil && validUntil < lastDay ? validUntil : undefined
  // An ended licence makes 5 the expected status: where entry and base both hold 1, the entry's 1
  // is reported against 5, together with until.
  const status = until ? STATUS_UNKNOWN : licence.LueStatus
  const compared: (Difference | false)[] = [
    { field: 'familyName', entry: entry.EnFirstName, base: licence.LueFamilyName },
    { field: 'givenName', entry: entry.EnName, base: licence.LueName },
    { field: 'sex', entry: entry.EnSex, base: licence.LueSex },
    entry.CoCode.trim() !== '' &&
      licence.LueCountry.trim() !== '' && { field: 'club', entry: entry.CoCode, base: licence.LueCountry },
    licence.LueDivision.trim() !== '' && { field: 'division', entry: entry.EnDivision, base: licence.LueDivision },
    licence.LueClass.trim() !== '' && { field: 'class', entry: entry.EnClass, base: licence.LueClass },
    // Whoever has withdrawn may well have a licence.
    entry.EnStatus !== STATUS_WITHDRAWN && {
      field: 'status',
      entry: entry.EnStatus,
      base: status,
      ...(until && status !== licence.LueStatus && { until }),
    },
  ]
  // Numbers and text compare alike, whatever their case or outer blanks: 1 equals '1', and 'Dupont
  // ' equals 'DUPONT'. Accents still count.
  const textOf = (value: string | number) => String(value).trim().toUpperCase()
  return compared.flatMap((each) => (each && textOf(each.entry) !== textOf(each.base) ? [each] : []))
}

const byName = (a: { name: string }, b: { name: string }) => compareCodes(a.name, b.name)

/** What the entries say otherwise than the licence base; each licence is compared once. */
export function compareWithLicences(
  entries: readonly CheckedEntry[],
  licences: readonly LookUpEntriesRow[],
  { lastDay, baseSize }: { lastDay?: Day; baseSize: number },
) {
  const byCode = groupBy(licences, ({ LueCode }) => folded(LueCode))
  const archers = [...groupBy(entries, ({ EnCode }) => folded(EnCode))]
  const compared = archers.map(([code, [entry]]) => {
    const { EnId: enId, EnCode } = entry!
    const licence = licenceFor(entry!, byCode.get(code) ?? [])
    // Undefined means no licence was found and leads to missing; an empty list means that all
    // agrees, and the archer appears in neither list.
    const diffs = licence && differencesOf(entry!, licence, lastDay)
    return { enId, code: EnCode, name: archerName(entry!), diffs }
  })
  // An empty base leaves missing empty, as it would otherwise name every archer.
  return {
    checked: archers.length,
    missing: baseSize ? compared.flatMap(({ code, name, diffs }) => (diffs ? [] : [{ code, name }])).sort(byName) : [],
    rows: compared.flatMap(({ diffs, ...one }) => (diffs?.length ? [{ ...one, diffs }] : [])).sort(byName),
    baseSize,
  }
}
