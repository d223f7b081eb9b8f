/*
 * Lays out up to two tables of records: those beaten today come first, then those that count in
 * the competition. Each has columns of its own but shares the code and category headers, and the
 * same two helpers write scores and holders in both. A table is skipped when its list is empty,
 * and a text for the case without records goes along to buildDayReport. Rows keep the order in
 * which they arrive.
 */
import type { Translate } from '../../../i18n/i18n'
import type { DocumentDescription } from '../../description'
import { buildDayReport, buildPart, toRight, valueCell } from './day-report'

/** A record of the competition, as it stands. */
export interface PrintedRecord {
  code: string
  category: string
  /**
   * May be empty; the table then prints the bare category instead.
   */
  categoryName: string
  label: string
  total: number
  xNine: number
  holderName: string
  holderClubOrCountry: string
  /**
   * Printed as it arrives, without translation into a local format.
   */
  date: string
}

/** A record that somebody has beaten today. */
export interface BeatenRecord {
  code: string
  category: string
  name: string
  club: string
  score: number
  xNine: number
  /**
   * Forms the old score together with previousX, written in the same way as the new one.
   */
  previous: number
  previousX: number
}

/**
 * The tournament type is read off the first parameter of buildDayReport, so a change of that
 * signature shows up here at compile time.
 */
interface Records {
  tournament: Parameters<typeof buildDayReport>[0]['tournament']
  records: readonly PrintedRecord[]
  /**
   * Leaving it out counts as an empty list, and the table of beaten records then disappears.
   */
  broken?: readonly BeatenRecord[]
}

/**
 * The second count follows in brackets: a total of 345 with an xNine of 12 becomes "345 (12)". A
 * zero is written out as well, as in "345 (0)".
 */
const scoreText = (total: number, xNine: number) => `${total} (${xNine})`
/**
 * Empty parts are dropped before joining, so a holder without a club reads "Name" and not "Name ·
 * ".
 */
const joined = (...parts: string[]) => parts.filter(Boolean).join(' · ')

/** The records that fell, and those that count here. */
export function buildRecordsDocument({ tournament, records, broken = [] }: Records, t: Translate): DocumentDescription {
  // Translated once, because both tables head their first two columns with these.
  const [code, category] = [t('records.code', 'Code'), t('records.category', 'Event')]
  return buildDayReport(
    { tournament, notice: '' },
    {
      title: t('records.title', 'Records'),
      content: [
        ...(broken.length
          ? buildPart(
              { title: t('records.brokenTitle', 'Records beaten') },
              [
                { header: code, width: 50, cell: (row) => valueCell(row.code) },
                { header: category, width: 60, cell: (row) => valueCell(row.category) },
                {
                  header: t('records.archer', 'Archer'),
                  width: '*',
                  cell: ({ name, club }) => valueCell(joined(name, club), { bold: true }),
                },
                {
                  header: t('records.new', 'New'),
                  width: 60,
                  cell: ({ score, xNine }) => valueCell(scoreText(score, xNine), { ...toRight, bold: true }),
                },
                {
                  header: t('records.old', 'Previous'),
                  width: 60,
                  cell: ({ previous, previousX }) => valueCell(scoreText(previous, previousX), toRight),
                },
              ],
              broken,
            )
          : []),
        ...(records.length
          ? buildPart(
              { title: t('records.currentTitle', 'Records') },
              [
                { header: code, width: 50, cell: (row) => valueCell(row.code) },
                { header: category, width: '*', cell: (row) => valueCell(row.categoryName || row.category) },
                { header: t('records.label', 'Record'), width: 80, cell: ({ label }) => valueCell(label) },
                {
                  header: t('records.total', 'Score'),
                  width: 50,
                  cell: ({ total, xNine }) => valueCell(scoreText(total, xNine), toRight),
                },
                {
                  header: t('records.holder', 'Holder'),
                  width: '*',
                  cell: ({ holderName, holderClubOrCountry }) => valueCell(joined(holderName, holderClubOrCountry)),
                },
                {
                  header: t('records.date', 'Date'),
                  width: 56,
                  // '0000-00-00' is the zero date that databases such as MySQL use for a day that
                  // is not set; it prints as a blank. The test compares the exact text, so a date
                  // in another form goes through unchanged.
                  cell: ({ date }) => valueCell(date === '0000-00-00' ? '' : date),
                },
              ],
              records,
            )
          : []),
      ],
      empty: t('records.noRecords', 'No record used in this tournament yet.'),
    },
    t,
  )
}
