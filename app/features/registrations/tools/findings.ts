/*
 * Turns the results of the registration checks and of the licence comparison into one flat list of
 * rows with ready-made texts. The registration checks are run here on the given entries, while the
 * comparison is passed in and may still be undefined, in which case its two kinds are simply
 * absent. Nothing is stored or changed, so the caller can rebuild the list whenever either source
 * changes.
 */
import { archerName, licenceOf, placeLabel } from '../../../core/engine/names'
import type { Difference } from '../../../core/engine/registrations/licence-checks'
import type { ParticipantsStore } from '../../../core/engine/registrations/participants.store'
import { type CheckedRegistration, checkRegistrations } from '../../../core/engine/registrations/registration-checks'
import { statusLabels } from '../../../core/engine/registrations/status-labels'
import type { I18n } from '../../../core/i18n/i18n'
import { writeDay } from '../../../core/i18n/typed'
import { sessionLabel } from '../roster'

export type Discrepancies = Awaited<ReturnType<ParticipantsStore['discrepancies']>>

/**
 * The order here is the order of the filter chips. The type is derived from the list, so a kind
 * added here also requires a label in the checks view.
 */
export const CHECKS = ['finals', 'doubled', 'crowded', 'incomplete', 'unplaced', 'differs', 'unknown'] as const
export type Check = (typeof CHECKS)[number]

/** Something to look into, with the archer's card as the place to mend it. */
export interface Finding {
  /**
   * Identifies the row in the table, so it must differ between findings. It joins the kind with
   * the entry, as in "doubled-17"; a licence difference adds the field, as in "differs-17-club",
   * because one entry can differ in several.
   */
  id: string
  check: Check
  EnCode: string
  name: string
  /** What is entered here. */
  entered: string
  /** What it should be, where that is known. */
  expected: string
}

/** All that is wrong with the registrations, and what they say otherwise than the licence base. */
export function findingsOf(
  entries: readonly CheckedRegistration[],
  licences: Discrepancies | undefined,
  i18n: Pick<I18n, 't' | 'getLocale'>,
): Finding[] {
  const { t } = i18n
  const { finals, doubled, crowded, incomplete, unplaced } = checkRegistrations(entries)
  // The finals changes carry only an entry's id, so the entry with its name and place is looked up
  // here.
  const byId = new Map(entries.map((entry) => [entry.EnId, entry]))
  const finding = (check: Check, entry: CheckedRegistration, entered: string, expected = ''): Finding => ({
    id: `${check}-${entry.EnId}`,
    check,
    EnCode: entry.EnCode,
    name: archerName(entry),
    entered,
    expected,
  })
  // Session and place together; a dash stands in for a place that is not given.
  const place = (entry: CheckedRegistration) =>
    [sessionLabel(entry.QuSession, i18n), placeLabel(entry) || '—'].join(' · ')
  const inFinals = (value: number) =>
    value
      ? t('participants.checks.inFinals', 'Counts for the finals')
      : t('participants.checks.notInFinals', 'Does not count for the finals')

  const fields: Record<Difference['field'], string> = {
    familyName: t('participants.checks.familyName', 'Family name'),
    givenName: t('participants.checks.givenName', 'Given name'),
    sex: t('participants.checks.sex', 'Sex'),
    club: t('registrations.club', 'Club'),
    division: t('registrations.division', 'Division'),
    class: t('registrations.class', 'Class'),
    status: t('registrations.ianseo.status', 'Status'),
  }
  const sexes = [t('participants.checks.man', 'Man'), t('participants.checks.woman', 'Woman')]
  const statuses = statusLabels(i18n)
  // Sex and status are positions in a list of labels: for sex, 0 gives "Man" and 1 gives "Woman".
  // A value without a label is shown as it is, and other fields that are blank show a dash.
  function valueText(field: Difference['field'], value: string | number) {
    if (field === 'sex') return sexes[Number(value)] ?? String(value)
    if (field === 'status') return statuses[Number(value)] ?? String(value)
    return String(value).trim() || '—'
  }
  // Gives nothing usable without a day; the caller filters that out before joining, so "undefined"
  // never ends up in the text.
  const untilText = (until?: string) =>
    until && ` (${t('participants.checks.until', { day: writeDay(until, i18n.getLocale()) }, 'licence until {day}')})`

  // The kinds follow each other as in `CHECKS`. Doubled and crowded come in groups and are
  // flattened, so two archers on one place make two rows.
  return [
    ...finals.map(({ enId, value }) => {
      // Always found, provided that the check answers with ids from the entries it was given,
      // which are the same ones the map is built from.
      const entry = byId.get(enId)!
      return finding('finals', entry, place(entry), inFinals(value))
    }),
    ...doubled.flat().map((entry) => finding('doubled', entry, place(entry))),
    ...crowded.flat().map((entry) => finding('crowded', entry, place(entry))),
    ...incomplete.map((entry) => {
      const codes = [entry.EnDivision, entry.EnAgeClass, entry.EnClass]
      // Blank codes are left out here, as they are missing and not unknown to the rules. With the
      // codes "R", blank and "X", of which "X" is unknown, the row reads "R / — / X" and the
      // expected text names only X.
      const gone = entry.unknownCodes.filter((code) => code.trim())
      return finding(
        'incomplete',
        entry,
        codes.map((code) => code.trim() || '—').join(' / '),
        gone.length
          ? t('participants.checks.gone', { codes: gone.join(', ') }, 'The rules have no {codes} any more')
          : '',
      )
    }),
    ...unplaced.map((entry) => finding('unplaced', entry, place(entry))),
    ...(licences?.rows ?? []).flatMap(({ enId, code, name, diffs }) =>
      diffs.map(({ field, entry, base, until }) => ({
        id: `differs-${enId}-${field}`,
        check: 'differs' as const,
        EnCode: code,
        name,
        entered: `${fields[field]}: ${valueText(field, entry)}`,
        expected: [valueText(field, base), untilText(until)].filter(Boolean).join(''),
      })),
    ),
    ...(licences?.missing ?? []).map(({ code, name }) => ({
      id: `unknown-${code}`,
      check: 'unknown' as const,
      EnCode: code,
      name,
      entered: licenceOf(code) || '—',
      expected: '',
    })),
  ]
}
