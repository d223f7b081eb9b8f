/*
 * Turns a competition's columns into the short lines that describe it, and supplies the choices
 * for how its documents are printed. Place and identity share one joining rule, while the dates
 * are worded through the translator and locale passed in.
 */
import { dayOf } from '../../core/days'
import type { TournamentDetails } from '../../core/engine/tournaments/tournament-details'
import type { I18n } from '../../core/i18n/i18n'
import { writeDay } from '../../core/i18n/typed'

type Dated = Pick<TournamentDetails, 'ToWhenFrom' | 'ToWhenTo'>

/** When the competition takes place, in a line; empty while that is open. */
export function formatDates({ ToWhenFrom, ToWhenTo }: Dated, { t, getLocale }: I18n): string {
  const [start, end] = [dayOf(ToWhenFrom), dayOf(ToWhenTo)]
  // An end without a start also counts as open.
  if (!start) return ''
  const from = writeDay(start, getLocale())
  // A missing end reads as a one-day competition, as does an end equal to the start.
  if (!end || end === start) return t('tournament.dates.single', { date: from }, 'On {date}')
  return t('tournament.dates.range', { from, to: writeDay(end, getLocale()) }, 'From {from} to {to}')
}

/**
 * Trimming comes before the set, so `Paris` and ` Paris ` give one `Paris`; blanks are dropped and
 * leave no stray separator.
 */
const joined = (texts: readonly string[], sign: string) =>
  [...new Set(texts.map((text) => text.trim()).filter(Boolean))].join(sign)

export const placeLine = ({ ToWhere, ToVenue }: Pick<TournamentDetails, 'ToWhere' | 'ToVenue'>) =>
  joined([ToWhere, ToVenue], ', ')

export const identityLine = ({ ToCode, ToComDescr }: Pick<TournamentDetails, 'ToCode' | 'ToComDescr'>) =>
  joined([ToCode, ToComDescr], ' · ')

/** What the documents are printed on, by the number that Ianseo has for it. */
export const PAPERS = [
  { value: '0', label: 'A4' },
  { value: '1', label: 'Letter' },
]

export const charsets = ({ t }: I18n) => [
  { value: '0', label: t('tournament.infos.charset.normal', 'Normal') },
  { value: '1', label: t('tournament.infos.charset.cyrillic', 'Cyrillic') },
  { value: '2', label: t('tournament.infos.charset.chinese', 'Chinese') },
  { value: '3', label: t('tournament.infos.charset.japanese', 'Japanese') },
]

/**
 * The empty value stands for no fixed language, so it comes first and apart from the locales.
 */
export const printLanguages = ({ t, getAvailableLocales }: I18n) => [
  { value: '', label: t('tournament.infos.printLangUser', 'Each user’s own') },
  ...getAvailableLocales().map(({ code, nativeName }) => ({ value: code, label: nativeName })),
]
