import { groupBy } from '../../collections'
import type { EntriesRow } from '../../db/schema'
import type { Fields } from '../../records'
import { PARTICIPATION_COLUMNS, PARTICIPATION_FLAG_FIELDS, type ParticipationFlag } from './participation-columns'

export type ParticipationFlags = Record<ParticipationFlag, number>

/** All but the individual ranking: they belong to an archer's first shoot of a category. */
const MAIN_FLAGS = PARTICIPATION_FLAG_FIELDS.filter((flag) => flag !== 'indQual')

const flagsOf = (flagOf: (flag: ParticipationFlag) => number) =>
  Object.fromEntries(PARTICIPATION_FLAG_FIELDS.map((flag) => [flag, flagOf(flag)])) as ParticipationFlags

type FlagColumns = Pick<EntriesRow, (typeof PARTICIPATION_COLUMNS)[ParticipationFlag]>

export const flagColumns = (flags: Partial<ParticipationFlags>) =>
  Object.fromEntries(
    PARTICIPATION_FLAG_FIELDS.filter((flag) => flag in flags).map((flag) => [PARTICIPATION_COLUMNS[flag], flags[flag]]),
  ) as FlagColumns

/** An archer's first shoot of a category counts for everything, later ones for the individual ranking alone. */
export const expectedParticipationFlagsForShoot = (shootIndex = 0) =>
  flagsOf((flag) => Number(flag === 'indQual' || shootIndex <= 1))

/** A flag as forms, files and databases give it; what is left out counts as `fallback`. */
export function normalizeFlag(value: unknown, fallback = 0): 0 | 1 {
  const given = value === undefined || value === null || value === '' ? fallback : Number(value)
  return given ? 1 : 0
}

/** A value by the name that screens give it, else by that of its column. */
const valueIn = (row: Fields, name: string, column: string) => row[name] ?? row[column]

/** The flags of a registration, be it a row of the database or one of a screen. */
export const getParticipationFlags = (row: object) =>
  flagsOf((flag) =>
    normalizeFlag(valueIn(row as Fields, flag, PARTICIPATION_COLUMNS[flag]), Number(flag === 'indQual')),
  )

const GROUP = [
  ['archerCode', 'EnCode'],
  ['ageClassCode', 'EnAgeClass'],
  ['classCode', 'EnClass'],
  ['divisionCode', 'EnDivision'],
] as const

/** Names the registrations of one archer in one category. */
export const buildParticipationGroupKey = (row: object) =>
  GROUP.map(([name, column]) => String(valueIn(row as Fields, name, column) ?? '').trim()).join('|')

const ORDER = [
  ['sessionOrder', 'session', 'QuSession'],
  ['qualificationId', 'QuId'],
  ['entryId', 'EnId'],
] as const

/** For `sort`: the order in which an archer shoots. Who is in no session may never do so. */
export function compareParticipationRegistrations(one: object, other: object): number {
  for (const names of ORDER) {
    const numberIn = (row: object) =>
      Number(names.map((name) => (row as Fields)[name]).find((value) => value != null)) || Number.POSITIVE_INFINITY
    const difference = numberIn(one) - numberIn(other)
    if (difference) return difference
  }
  return 0
}

export type ParticipationWarning = 'multipleIndividualFinals' | 'missingMainParticipation' | 'mainParticipationNotFirst'

/** Where a registration stands among those of its archer in the same category. */
export interface Participation {
  /** Counted from 1. */
  shootIndex: number
  shootLabelKey: string
  groupSize: number
  groupKey: string
  /** What is wrong with the flags of the group. */
  warnings: ParticipationWarning[]
}

function warningsOf(group: readonly object[]): ParticipationWarning[] {
  const flags = group.map(getParticipationFlags)
  const isMain = flags.map((each) => MAIN_FLAGS.some((flag) => each[flag]))
  const warnings: [ParticipationWarning, boolean][] = [
    ['multipleIndividualFinals', flags.filter(({ indFinEvent }) => indFinEvent).length > 1],
    ['missingMainParticipation', !isMain[0]],
    ['mainParticipationNotFirst', isMain.slice(1).some(Boolean)],
  ]
  return warnings.flatMap(([warning, applies]) => (applies ? [warning] : []))
}

const idOf = (row: object) => String(valueIn(row as Fields, 'qualificationId', 'QuId') ?? '')

const isRegistered = ({ isRegistered = true }: Fields) => isRegistered === null || Boolean(Number(isRegistered))

/** The rows with their flags, and with their places among the registrations of the same archer and category. */
export function annotateParticipationRegistrations<Row extends object>(
  rows: readonly Row[],
): (Row & { participationFlags: ParticipationFlags; participation: Participation | null })[] {
  const registered = rows.filter((row) => isRegistered(row as Fields) && /[^|]/.test(buildParticipationGroupKey(row)))
  const found = new Map<string, Participation>()
  for (const [groupKey, group] of groupBy(registered, buildParticipationGroupKey)) {
    const shoots = group.toSorted(compareParticipationRegistrations)
    const warnings = warningsOf(shoots)
    for (const [index, row] of shoots.entries()) {
      found.set(idOf(row), {
        shootIndex: index + 1,
        shootLabelKey: 'registrations.participation.shootLabel',
        groupSize: shoots.length,
        groupKey,
        warnings: [...warnings],
      })
    }
  }
  return rows.map((row) => ({
    ...row,
    participationFlags: getParticipationFlags(row),
    participation: (idOf(row) && found.get(idOf(row))) || null,
  }))
}
