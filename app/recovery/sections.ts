/*
 * Builds what the recovery viewer shows in each section. SECTIONS links a name to a label and a
 * render function; the viewer makes its navigation from it and calls the render of the active
 * section with the open kit. The sections read the manifest and the diagnostic or query the
 * database, and show a notice where a table they need is missing. The exports section only draws
 * buttons, whose data-download values are the keys of downloads in recovery.ts.
 */
import { type Html, html } from '../core/ui/html'
import type { Kit, KitRow } from './kit'

const TEXTS = {
  loadingEngine: 'Loading SQLite engine…',
  loadingKit: 'Reading Recovery Kit…',
  alertOffline:
    'Database unavailable. Recovery Mode lets you inspect the latest backup and export data for a fresh installation.',
  readOnly: 'Read-only — no edits in recovery mode',
  exportDiag: 'Export diagnostic report',
  exportSqlite: 'Download raw SQLite',
  noData: 'No data.',
}
export const text = (key: keyof typeof TEXTS) => TEXTS[key]

/**
 * Screen readers announce an alert at once, but a status only when they are free.
 */
export const notice = (tone: 'info' | 'warning' | 'danger', content: unknown) =>
  html`<p class="notice notice--${tone}" role="${tone === 'danger' ? 'alert' : 'status'}">${content}</p>`

const card = (title: string, content: unknown) => html`<section class="card"><h2>${title}</h2>${content}</section>`
const noData = () => html`<p class="card">${text('noData')}</p>`
/**
 * A falsy value becomes a dash, even a 0, which is why row numbers go through counts instead.
 */
const pairs = (values: readonly (readonly [name: string, value: unknown])[]) =>
  html`<dl>${values.map(([name, value]) => html`<div><dt>${name}</dt><dd>${value || '—'}</dd></div>`)}</dl>`

const counts = (tables: Record<string, number>) =>
  html`<dl class="counts">${Object.entries(tables).map(
    ([table, rows]) => html`<div><dt>${table}</dt><dd>${rows}</dd></div>`,
  )}</dl>`

/**
 * A missing date gives an empty text, for which pairs draws its dash; a text that is no date is
 * shown as it came.
 */
function localTime(moment = '') {
  const time = new Date(moment)
  return Number.isNaN(time.getTime()) ? moment : time.toLocaleString()
}

function summary({ manifest, diagnostic }: Kit) {
  return html`
    ${notice('warning', text('alertOffline'))}
    ${notice('info', text('readOnly'))}
    ${card(
      'Tournament identity',
      pairs([
        ['Tournament', manifest.tournamentCode],
        ['Created', localTime(manifest.createdAt)],
        ['App version', manifest.appVersion],
        ['Runtime', manifest.runtime],
        ['Database', manifest.database],
        ['Reason', manifest.reason],
      ]),
    )}
    ${diagnostic?.tables && card('Database snapshot', counts(diagnostic.tables))}`
}

function table(title: string, rows: readonly KitRow[]) {
  // The first row names the columns for all, as the rows of one query share them. The number in
  // the heading is that of the rows handed in, so it does not exceed the LIMIT of the query.
  const columns = Object.keys(rows[0] ?? {})
  return html`
    <header class="table-head"><h2>${title}</h2><p>${rows.length} rows</p></header>
    ${
      rows.length === 0
        ? noData()
        : html`
          <div class="table" tabindex="0">
            <table>
              <thead><tr>${columns.map((column) => html`<th scope="col">${column}</th>`)}</tr></thead>
              <tbody>${rows.map((row) => html`<tr>${columns.map((column) => html`<td>${row[column]}</td>`)}</tr>`)}</tbody>
            </table>
          </div>`
    }`
}

/** Whole rows of the first of the tables that the kit has. */
function wholeRows(
  kit: Kit,
  names: readonly string[],
  most: number,
  titleOf: (name: string) => string,
  missing: string,
) {
  // The order of names decides: where a kit has both Session and Sessions, Session is shown.
  const name = names.find(kit.hasTable)
  // SQL cannot bind a table name as a parameter, so it is written into the query; it comes from
  // the fixed lists in SECTIONS.
  return name ? table(titleOf(name), kit.query(`SELECT * FROM "${name}" LIMIT ${most}`)) : notice('warning', missing)
}

function archers(kit: Kit) {
  // A failed query gives no rows either, so without this check a missing table would look like an
  // empty one.
  if (!kit.hasTable('Entries')) return notice('warning', 'No entries table found in this backup.')
  // Ianseo keeps the family name as the first one.
  const rows = kit.query(`SELECT EnCode AS "Code", EnFirstName AS "Last name", EnName AS "First name",
    EnDivision AS "Division", EnClass AS "Class", CASE WHEN EnSex = 0 OR EnSex = '0' THEN 'M' ELSE 'F' END AS "Sex"
    FROM Entries LIMIT 500`)
  return table('Archers / Entries', rows)
}

const exports = () =>
  card(
    'Available exports',
    html`
      <p>Download the raw database or a diagnostic report for reimport or support.</p>
      <p class="actions">
        <button class="primary" type="button" data-download="database">${text('exportSqlite')}</button>
        <button type="button" data-download="diagnostic">${text('exportDiag')}</button>
      </p>`,
  )

/**
 * True and 'ok' count as passed, false and 'fail' as failed, and anything else gets a dash. As
 * diagnostics draws the chip before pairs sees the value, a false result is not taken for a
 * missing one.
 */
function chip(result: unknown) {
  const [tone, label] =
    result === true || result === 'ok'
      ? ['ok', 'OK']
      : result === false || result === 'fail'
        ? ['fail', 'FAIL']
        : ['none', '—']
  return html`<span class="chip chip--${tone}">${label}</span>`
}

function diagnostics({ diagnostic }: Kit) {
  if (!diagnostic) return noData()
  // The defaults stand in for fields that the report lacks, so that errors.length and
  // Object.entries work without them.
  const { errors = [], checks = {}, tables } = diagnostic
  const found = Object.entries(checks)
  return html`
    ${
      errors.length > 0 &&
      notice(
        'danger',
        errors.map((error) => html`${error}<br>`),
      )
    }
    ${card('Health checks', found.length ? pairs(found.map(([name, result]) => [name, chip(result)])) : html`<p>No checks recorded.</p>`)}
    ${tables && card('Table row counts', counts(tables))}
    ${card('Diagnostic JSON', html`<pre tabindex="0">${JSON.stringify(diagnostic, null, 2)}</pre>`)}`
}

/** The parts of the viewer in the order of its navigation. */
export const SECTIONS: Record<string, { label: string; render(kit: Kit): Html }> = {
  summary: { label: 'Summary', render: summary },
  archers: { label: 'Archers', render: archers },
  sessions: {
    label: 'Sessions',
    render: (kit) =>
      wholeRows(kit, ['Session', 'Sessions'], 100, () => 'Sessions', 'No sessions table found in this backup.'),
  },
  targets: {
    label: 'Targets',
    // The title names the table that was found, since either of two can be the source.
    render: (kit) =>
      wholeRows(
        kit,
        ['AvailableTarget', 'Scheduler'],
        500,
        (name) => `Target assignments (${name})`,
        'No target assignment table found in this backup.',
      ),
  },
  scores: {
    label: 'Scores',
    render: (kit) =>
      wholeRows(
        kit,
        ['Qualifications'],
        500,
        () => 'Qualification scores',
        'No qualifications table found in this backup.',
      ),
  },
  exports: { label: 'Exports', render: exports },
  diagnostics: { label: 'Diagnostics', render: diagnostics },
}
