/*
 * Turns the registrations of one session or of all into printable lists. A builder reads the
 * filtered sessions and their flattened rows, picks columns from a shared set, and splits the rows
 * into tables by session, division or club. buildList then puts these into the common report
 * frame. Columns marked as filled in by hand also change the spacing and lines of their whole
 * table. No state is kept between calls.
 */
import { groupBy } from '../../collections'
import { licenceOf } from '../../engine/names'
import type { Block, DocumentDescription, Orientation, TableRules } from '../description'
import type { DocumentLabels } from '../labels'
import {
  compareAlphabetical,
  compareByClub,
  filterRegistrationSessions,
  flattenRegistrationSessions,
  type RegistrationPdfContext,
  type RegistrationReportRow,
} from './registration-rows'
import {
  buildColumnTable,
  buildCountSummary,
  buildRegistrationReportBase,
  buildTableHeading,
  type SummaryItem,
  type Column as TableColumn,
  tableCell,
} from './report-frame'
import { buildSessionLabel, countArchers, ownNameOf } from './row-labels'

/** A column of a list; one without a text is filled in by hand. */
interface Column extends TableColumn<RegistrationReportRow> {
  /**
   * Gives the column its vertical line, and a single such column is enough to switch the whole
   * table to the check list rules.
   */
  byHand?: boolean
}

/**
 * The header follows too, since buildDataTable takes its alignments from the cells of the first
 * row; without rows, headers stand on the left.
 */
const centred = { alignment: 'center' } as const

/** The columns that the lists share. */
const columnsOf = (labels: DocumentLabels) => ({
  name: { header: labels.name, width: '*', cell: (row) => tableCell(row.displayName) } as Column,
  club: { header: labels.club, width: '*', cell: (row) => tableCell(row.clubLabel, { muted: true }) } as Column,
  licence: (width: number): Column => ({
    header: labels.licence,
    width,
    cell: (row) => tableCell(licenceOf(row.EnCode)),
  }),
  category: (width: number): Column => ({
    header: labels.category,
    width,
    cell: (row) => tableCell(row.categoryLabel),
  }),
  classification: (width: number): Column => ({
    header: labels.classification,
    width,
    cell: (row) => tableCell(row.classLabel),
  }),
  target: (width: number): Column => ({
    header: labels.target,
    width,
    cell: (row) => tableCell(row.targetLabel, centred),
  }),
  // The cell stays empty on purpose; the flag, not the missing text, is what brings the lines to
  // write between.
  byHand: (header: string, width: number): Column => ({ header, width, cell: () => tableCell(''), byHand: true }),
})

/** Room to write, and lines around it. */
const checkListRules = (columns: readonly Column[]): TableRules => ({
  columnLines: columns.map(({ byHand }) => (byHand ? 0.75 : 0)),
  // Of any other colour, a black-and-white printer makes dots.
  lineColor: '#000000',
  padding: [6, 8, 6, 8],
})

const isCheckList = (columns: readonly Column[]) => columns.some(({ byHand }) => byHand)

/**
 * Sorts by name whatever order the rows arrive in, on a copy, so the caller's array stays as it
 * is. Undefined rules leave the usual look of buildDataTable in place. The check list rules
 * replace only the keys they name, so the horizontal lines of 0.75 remain.
 */
const tableOf = (heading: Block, columns: readonly Column[], rows: readonly RegistrationReportRow[]): Block => ({
  ...buildColumnTable(columns, rows.toSorted(compareAlphabetical), {
    heading,
    rules: isCheckList(columns) ? checkListRules(columns) : undefined,
  }),
  margin: [0, 0, 0, 10],
})

interface List {
  title: string
  summary: SummaryItem[]
  content: Block[]
  pageOrientation?: Orientation
}

function buildList(context: RegistrationPdfContext, { content, ...list }: List): DocumentDescription {
  const { tournament, sessions, selectedSessionId, labels } = context
  // A name of nothing but spaces becomes empty here, and the subtitle then falls back to the
  // session's number.
  const name = sessions.find(({ session }) => session === selectedSessionId)?.name.trim()
  // The note about missing registrations appears only if there is no table at all. Lists by
  // session print a table even for an empty session, so they reach it only when no session
  // matches; lists by division or club reach it as soon as there are no rows.
  return buildRegistrationReportBase({
    ...list,
    tournament,
    subtitle: selectedSessionId
      ? `${labels.registrationCurrentSessionScope} · ${name || selectedSessionId}`
      : labels.registrationAllSessionsScope,
    content: content.length ? content : [{ text: labels.noRegistrations, style: 'sectionMeta' }],
    labels,
  })
}

/** A table for each printed session, with or without archers. */
function sessionSections(
  context: RegistrationPdfContext,
  columns: readonly Column[],
  meta: (rows: readonly RegistrationReportRow[]) => string,
): Block[] {
  return filterRegistrationSessions(context).flatMap((session) => {
    // Flattening one session at a time keeps its rows, and the count in its heading, apart from
    // the others.
    const rows = flattenRegistrationSessions([session], context.labels)
    const title = buildSessionLabel(session.session, session.name, context.labels)
    return [tableOf(buildTableHeading(title, meta(rows)), columns, rows)]
  })
}

const readRows = (context: RegistrationPdfContext) => {
  // The same filter as in sessionSections, so the figures in the summary agree with the tables
  // below.
  const sessions = filterRegistrationSessions(context)
  return { sessions, rows: flattenRegistrationSessions(sessions, context.labels) }
}

/** Everybody, session by session, to look a name up. */
export function buildRegistrationAlphaListDocument(context: RegistrationPdfContext): DocumentDescription {
  const { labels } = context
  const { sessions, rows } = readRows(context)
  const { name, club, licence, category, classification, target } = columnsOf(labels)
  return buildList(context, {
    title: labels.registrationAlphaListTitle,
    summary: [
      buildCountSummary(labels.session, sessions.length),
      buildCountSummary(labels.archer, rows.length, 'success'),
      buildCountSummary(labels.target, new Set(rows.map(({ targetLabel }) => targetLabel)).size, 'warning'),
    ],
    content: sessionSections(
      context,
      [name, club, licence(68), category(64), classification(64), target(54)],
      ({ length }) => `${countArchers(length, labels)} • ${labels.registrationAlphaListHint}`,
    ),
  })
}

/** For the registration desk: who has come, and who has paid. */
export function buildRegistrationGreffeDocument(context: RegistrationPdfContext): DocumentDescription {
  const { labels } = context
  const { sessions, rows } = readRows(context)
  const { name, club, licence, target, byHand } = columnsOf(labels)
  // Takes the place of the shared category column: division and class share one cell, which saves
  // the width of a column for the two that are filled in by hand.
  const category: Column = {
    header: labels.category,
    width: 64,
    cell: (row) => tableCell(`${row.categoryLabel} · ${row.classLabel}`),
  }
  return buildList(context, {
    title: labels.registrationGreffeListTitle,
    summary: [
      buildCountSummary(labels.session, sessions.length),
      buildCountSummary(labels.archer, rows.length, 'success'),
      buildCountSummary(labels.payment, labels.registrationGreffePaymentSummary, 'warning'),
    ],
    content: sessionSections(
      context,
      [name, club, licence(68), category, target(50), byHand(labels.checkIn, 48), byHand(labels.payment, 54)],
      () => labels.registrationGreffeListHint,
    ),
  })
}

/** For the judges who inspect the equipment, bow by bow. */
export function buildRegistrationEquipmentControlDocument(context: RegistrationPdfContext): DocumentDescription {
  const { labels } = context
  const { sessions, rows } = readRows(context)
  const { name, club, licence, classification, byHand } = columnsOf(labels)
  const columns = [
    ...[name, club, licence(60), classification(50)],
    ...[byHand(labels.equipmentCheck, 48), byHand(labels.attireCheck, 48), byHand(labels.signature, 90)],
  ]
  // Groups run across sessions, so an archer registered in two of them has two rows here. The
  // label is the map's key, hence the sort on the first item of each entry.
  const divisions = [...groupBy(rows, ({ categoryLabel }) => categoryLabel)].sort(([one], [other]) =>
    one.localeCompare(other),
  )
  return buildList(context, {
    title: labels.registrationEquipmentControlListTitle,
    summary: [
      buildCountSummary(labels.category, divisions.length),
      buildCountSummary(labels.archer, rows.length, 'success'),
      buildCountSummary(labels.session, sessions.length, 'warning'),
    ],
    content: divisions.map(([division, archers]) => {
      const meta = `${countArchers(archers.length, labels)} • ${labels.registrationEquipmentControlListHint}`
      return tableOf(buildTableHeading(division, meta), columns, archers)
    }),
  })
}

/** One for each session that has archers; a single one needs no name. */
export function buildSessionColumns(rows: readonly RegistrationReportRow[], labels: DocumentLabels): Column[] {
  // Keyed by number, so the many rows of a session leave one entry. Rows with session number 0 are
  // dropped and get no column.
  const names = new Map(
    rows
      .filter(({ sessionNumber }) => sessionNumber)
      .map(({ sessionNumber, sessionName }) => [sessionNumber, ownNameOf(sessionNumber, sessionName, labels)]),
  )
  // Seven sessions take 7 × 26 = 182 points, where six take 6 × 34 = 204.
  const width = names.size > 6 ? 26 : 34
  // With several sessions a header reads like "1 · Morning", or just "1" if the session has no
  // name of its own. A row belongs to one session, so it shows its target in that column and a
  // pale dash in the others.
  return [...names]
    .sort(([one], [other]) => one - other)
    .map(([session, name]) => ({
      header: names.size > 1 ? [session, name].filter(Boolean).join(' · ') : labels.target,
      width,
      cell: (row) =>
        row.sessionNumber === session
          ? tableCell(row.targetLabel, centred)
          : tableCell('—', { ...centred, muted: true }),
    }))
}

/** Who comes from each club, and where they shoot in each session. */
export function buildRegistrationClubListDocument(context: RegistrationPdfContext): DocumentDescription {
  const { labels } = context
  const { sessions, rows } = readRows(context)
  const { name, licence, category, classification } = columnsOf(labels)
  // Built from the rows of all clubs rather than of each, so that every club's table has the same
  // columns.
  const sessionColumns = buildSessionColumns(rows, labels)
  const columns = [name, licence(60), category(54), classification(54), ...sessionColumns]
  // Sorting before grouping puts the clubs in order; the groups are not sorted again.
  const clubs = [...groupBy(rows.toSorted(compareByClub), ({ clubLabel }) => clubLabel)]
  // Names get what the fixed columns leave. Upright, with 547 points and 14 of spacing per column,
  // four sessions leave about 131 for the name, and a fifth would leave only about 83, so the page
  // is turned.
  return buildList(context, {
    title: labels.registrationClubListTitle,
    summary: [
      buildCountSummary(labels.club, clubs.length),
      buildCountSummary(labels.archer, rows.length, 'success'),
      buildCountSummary(labels.session, sessions.length, 'warning'),
    ],
    content: clubs.map(([club, archers]) =>
      tableOf(buildTableHeading(club, countArchers(archers.length, labels)), columns, archers),
    ),
    pageOrientation: sessionColumns.length > 4 ? 'landscape' : 'portrait',
  })
}
