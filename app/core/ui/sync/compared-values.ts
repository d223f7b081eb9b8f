/*
 * Puts a refused change into rows that people can compare: a name, and the value before, on the
 * web and here. comparedValues tries its sources in order, from the values of both sides, through
 * the conflicts that the web has reported, to the bare content of the change, and takes the first
 * that yields rows. Names come from columnName and values from written; both work on a path, whose
 * first part or last part that is not a number decides the wording. An archer deleted on the web
 * goes another way, through scoresLeft.
 */
import { writeAmount } from '../../engine/greffe/money'
import type { Tariff } from '../../engine/greffe/records'
import { operationOf } from '../../engine/linked/journal'
import type { LockKey } from '../../engine/locks/lock-bits'
import { phaseNamed } from '../../engine/locks/locks'
import { conflictsOf, disputedParts } from '../../engine/operations/changes'
import { irmMark } from '../../engine/ranking/irm'
import type { ParticipantDetails } from '../../engine/registrations/participants'
import { statusLabels } from '../../engine/registrations/status-labels'
import type { I18n, Translate } from '../../i18n/i18n'
import { isRecord, recordOf } from '../../records'
import type { SyncCoordinator } from '../../repositories/linked/sync-coordinator'
import { lockPhaseLabel } from '../lock/lock-toggle'
import { printOf } from '../scores/face-keys'

/**
 * Derived from what the coordinator delivers, so a change of its items shows up here as a type
 * error.
 */
export type RefusedItem = Awaited<ReturnType<SyncCoordinator['conflicts']>>['items'][number]

/** What is kept of an archer. */
const DETAILS: Readonly<Record<keyof ParticipantDetails, (t: Translate) => string>> = {
  lastName: (t) => t('sync.column.EnFirstName', 'Last name'),
  firstName: (t) => t('sync.column.EnName', 'First name'),
  sex: (t) => t('archers.add.gender', 'Gender'),
  birthDate: (t) => t('archers.add.birthDate', 'Birth date'),
  status: (t) => t('sync.column.EnStatus', 'Status'),
  club: (t) => t('sync.column.EnCountry', 'Club'),
  club2: (t) => t('registrations.ianseo.club2', '2nd club'),
  club3: (t) => t('registrations.ianseo.club3', '3rd club'),
  email: (t) => t('registrations.ianseo.email', 'E-mail'),
  localBib: (t) => t('registrations.ianseo.localBib', 'Local bib'),
  wheelchair: (t) => t('registrations.ianseo.wheelchair', 'Wheelchair'),
  doubleSpace: (t) => t('registrations.ianseo.doubleSpace', 'Needs a double space on the line'),
  subTeam: (t) => t('registrations.ianseo.subTeam', 'Team number in the club'),
  tvGivenName: (t) => t('registrations.ianseo.tvGivenName', 'Given name on screens'),
  tvFamilyName: (t) => t('registrations.ianseo.tvFamilyName', 'Family name on screens'),
  tvInitials: (t) => t('registrations.ianseo.tvInitials', 'Initials on screens'),
}

/**
 * The first pattern that matches gives the name, and its captured digit, if there is one, becomes
 * the number: QuD2Gold reads 'Distance 2, 10s'. The patterns are anchored at both ends, except
 * that for IrmType, which takes whatever column ends that way.
 */
const COLUMNS: readonly (readonly [RegExp, (t: Translate, number: string) => string])[] = [
  [/^QuD(\d)Score$/, (t, number) => t('sync.column.distance', { number }, 'Distance {number}')],
  [/^QuD(\d)Gold$/, (t, number) => t('sync.column.distanceGold', { number }, 'Distance {number}, 10s')],
  [/^QuD(\d)Xnine$/, (t, number) => t('sync.column.distanceXnine', { number }, 'Distance {number}, Xs / 9s')],
  [/^QuScore$|^score$/, (t) => t('sync.column.QuScore', 'Score')],
  [/^QuGold$|^golds$/, (t) => t('sync.column.QuGold', '10s')],
  [/^QuXnine$|^xnines$/, (t) => t('sync.column.QuXnine', 'Xs / 9s')],
  [/^QuTieBreak$/, (t) => t('finals.so', 'Shoot-off')],
  [/^match$/, (t) => t('sync.column.match', 'Match')],
  [/^result$/, (t) => t('sync.column.result', 'Result')],
  [/^QuTarget$|^target$|^targetNo$/, (t) => t('sync.column.QuTargetNo', 'Target')],
  [/^QuLetter$|^letter$|^targetLetter$/, (t) => t('sync.column.letter', 'Letter')],
  [/^QuSession$|^session$/, (t) => t('sync.column.QuSession', 'Session')],
  [/^EnStatus$|IrmType$/, DETAILS.status],
  [/^clubCode$/, DETAILS.club],
  [/^tariffs$/, (t) => t('greffe.settings.tariffs', 'Tariffs')],
  [/^exempt$/, (t) => t('greffe.status.exempt', 'Exempt')],
  [/^note$/, (t) => t('greffe.note', 'Note')],
  [/^label$|^name$/, (t) => t('sync.column.ToName', 'Name')],
  [/^positions$/, (t) => t('awards.col.positions', 'Places')],
  [/^nameTrans$/, (t) => t('awards.col.trans', 'Name (2nd language)')],
  [/^RarTimeTotal$|^RaLapTime$/, (t) => t('runArchery.race.running', 'Running time')],
  [/^RarTimeAdjustPlus$/, (t) => t('runArchery.race.plus', 'Time added (sanction)')],
  [/^RarTimeAdjustMinus$/, (t) => t('runArchery.race.minus', 'Time deducted')],
  [/^RarBib$/, (t) => t('runArchery.col.bib', 'Bib')],
  [/^RaArrowsShot$/, (t) => t('runArchery.race.arrows', 'Arrows shot')],
  [/^RaHits$/, (t) => t('runArchery.race.hits', 'Spots hit')],
  [/^RaLoopDone$/, (t) => t('runArchery.race.loopsDone', 'Loops run')],
]

/**
 * Parts of a path that are mere digits are ids or positions, and cannot name a column.
 */
const ID = /^\d+$/

/**
 * Gives undefined for an unknown column; comparedValues uses that to leave out fields that would
 * mean nothing to people. Object.hasOwn keeps inherited names such as 'constructor' from passing
 * for a detail of an archer.
 */
function labelOf(column: string, t: Translate): string | undefined {
  if (Object.hasOwn(DETAILS, column)) return DETAILS[column as keyof ParticipantDetails](t)
  for (const [pattern, name] of COLUMNS) {
    const found = pattern.exec(column)
    if (found) return name(t, found[1] ?? '')
  }
}

/** A column as people know it; one that has no name here stands for itself. */
function columnName(path: readonly string[], i18n: I18n): string {
  // The last part that is not a number, or an empty string if there is none.
  const column = path.findLast((name) => !ID.test(name)) ?? ''
  if (path[0] === 'locked') return lockPhaseLabel(phaseNamed(column as LockKey), i18n)
  // The number of the arrow is the second part of the path: ['arrows', '1'] reads 'Arrow 1 of the
  // distance'. The column alone would be 'arrows' and lose it.
  if (path[0] === 'arrows') return i18n.t('shell.unsaved.arrow', { n: path[1] ?? '' }, 'Arrow {n} of the distance')
  // Without a label the path itself is shown, less its numbers: ['a', '3', 'b'] becomes 'a · b'.
  return labelOf(column, i18n.t) ?? path.filter((name) => !ID.test(name)).join(' · ')
}

/** A tariff by its name, or by whom it is for, with the price of each start. */
const writtenTariff = ({ label, classes = [], divisions = [], ranks = [] }: Tariff) =>
  [label || [...classes, ...divisions].join(' '), ranks.map(writeAmount).join(' / ')].filter(Boolean).join(' ')

/** A value as people read it. */
function written(value: unknown, path: readonly string[], i18n: I18n): string {
  const { t } = i18n
  const column = path.findLast((name) => !ID.test(name)) ?? ''
  // The branches go from the particular to the general. Locks, marks, sex and status hold codes
  // that the last line would print as bare numbers, so they have to be caught before it.
  if (path[0] === 'locked') {
    return value ? t('locks.toggle.lockedReadOnly', 'Locked - read only') : t('locks.toggle.open', 'Open')
  }
  if (/IrmType$/.test(column)) return irmMark(Number(value)) || '—'
  if (column === 'sex') return Number(value) ? t('archers.gender.F', 'Woman') : t('archers.gender.M', 'Man')
  // Matches both 'EnStatus' and 'status'. A missing value becomes NaN, finds no label and ends as
  // a dash.
  if (/^(En)?status$/i.test(column)) return statusLabels(i18n)[Number(value)] ?? '—'
  // Arrows are stored as letters.
  if (column === 'QuTieBreak' || column === 'arrows')
    return [...String(value ?? '')].map(printOf).join(' ').trim() || '—'
  // Has to stand before the branch for lists, which would write each tariff as '…'. Ranks of 1200
  // and 800 read '12,00 / 8,00', and an empty list gives a dash.
  if (column === 'tariffs') return (value as Tariff[] | undefined)?.map(writtenTariff).join(' · ') || '—'
  // The items keep the path of their list, so the rules for its column hold for each of them.
  if (Array.isArray(value)) return value.map((item) => written(item, path, i18n)).join(', ')
  if (typeof value === 'boolean') return value ? t('common.yes', 'Yes') : t('common.no', 'No')
  // Zero is a value and is written as '0'; undefined, null and the empty string become a dash. An
  // object has no short form here.
  return value === undefined || value === null || value === '' ? '—' : typeof value === 'object' ? '…' : String(value)
}

/**
 * Compared with the first part of a path in toldValues.
 */
const UNSPOKEN = ['photoLength', 'length', 'members', 'pages', 'awarders', 'options', 'template', 'paper', 'typeId']

/** One line of a comparison. What is not known is left out. */
export interface ComparedValue {
  name: string
  before?: string
  web?: string
  here?: string
}

/** The scores of an archer whom the web has deleted: whoever gives him up may want to write them down. */
function scoresLeft({ here }: RefusedItem, i18n: I18n): ComparedValue[] {
  const row = recordOf(here.archer?.Qualifications?.[0])
  // Keeps the totals and the score of each distance, and those only above zero; the 10s of a
  // single distance are left out.
  const isShown = ([column, value]: [string, unknown]) =>
    /^Qu(D\dScore|Score|Gold|Xnine)$/.test(column) && Number(value) > 0
  // Columns of races, such as RaHits or RarBib, come from the values of this side and are kept
  // even at zero.
  const races = Object.entries(here.values).filter(([column]) => /^Rar?[A-Z]/.test(column))
  const shown = [...Object.entries(row).filter(isShown), ...races]
  // Just `here` is filled, so the table that shows these rows has no column for the web.
  return shown.map(([column, value]) => ({ name: columnName([column], i18n), here: written(value, [column], i18n) }))
}

/** What stands there on both sides, as far as that differs, and what stood there before. */
export function comparedValues(item: RefusedItem, i18n: I18n): ComparedValue[] {
  const { args, web, here, gone, refusal } = item
  if (gone) return scoresLeft(item, i18n)
  // The last argument carries the change, and its `was` what stood there when it was made.
  const sent = recordOf(args.at(-1))
  const was = recordOf(sent.was)
  const operation = operationOf(item)
  // The parts of the operation that are really in dispute. Without an operation, or without such
  // parts, the filter below lets all columns through.
  const parts = operation && disputedParts(operation, refusal.stored ?? {})
  // Nothing is named here that stays, whatever is decided.
  const columns = Object.keys({ ...here.values, ...web?.values }).filter(
    (column) => !parts?.length || parts.includes(operation!.partOf!(column) ?? ''),
  )
  // Both sides are compared as written, not as stored: null and an empty string both read '—' and
  // make no row. With 200 before, 240 on the web and 236 here, the distance gives one row with all
  // three.
  const differing = columns
    .map((column) => ({
      name: columnName([column], i18n),
      before: was[column] ? written(was[column], [column], i18n) : undefined,
      web: written(web?.values[column], [column], i18n),
      here: written(here.values[column], [column], i18n),
    }))
    .filter((row) => row.web !== row.here)
  // What earlier versions have set aside stands here as on the web by now.
  const values = web && differing.length ? differing : toldValues(item, i18n)
  // What follows is the last resort. It takes the plain values of the change that have a label;
  // null drops out too, since its typeof is 'object'.
  if (values.length) return values
  // Nothing else stands there: its user sees at least what he would change.
  return Object.entries(sent)
    .filter(([name, value]) => typeof value !== 'object' && labelOf(name, i18n.t))
    .map(([name, value]) => ({ name: columnName([name], i18n), here: written(value, [name], i18n) }))
}

/** What the web has told of the fields that a change names. */
function toldValues({ args, refusal }: RefusedItem, i18n: I18n): ComparedValue[] {
  // Works from the conflicts that conflictsOf finds between the arguments and what the web has
  // stored, not from the values of both sides. `before` and `here` stay undefined when `was` or
  // the change lacks the field, which is different from a dash for an empty value.
  const sent = recordOf(args.at(-1))
  const was = recordOf(sent.was)
  // One value may stand for all whom a change names.
  const at = (value: unknown, path: readonly string[]) =>
    path.reduce<unknown>((found, name) => (isRecord(found) ? found[name] : found), value)
  // Of a list, nobody can tell here which item is meant, and some of what is compared says nothing to people.
  const isNamed = ([name = '']: readonly string[]) => !UNSPOKEN.includes(name) && (name in was || name in sent)
  // Each path is followed through `was` and the change by `at`, which stops at the first value
  // that is not a record: with { note: 'x' }, the path ['note', '5'] still gives 'x'.
  return conflictsOf(args, refusal.stored)
    .filter(({ path }) => isNamed(path))
    .map(({ path, stored }) => ({
      name: columnName(path, i18n),
      before: path[0]! in was ? written(at(was, path), path, i18n) : undefined,
      web: written(stored, path, i18n),
      here: path[0]! in sent ? written(at(sent, path), path, i18n) : undefined,
    }))
}
