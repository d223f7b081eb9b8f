/*
 * Turns an import's report into a list of what was left behind. Tables that skipped rows are
 * gathered under the words a user knows, tables without such a word keep their own name, and lost
 * columns share one last entry.
 */
import { sum } from '../../collections'
import type { ImportReport, TableReport } from '../../engine/tournament-files/import-report'
import type { Translator } from '../../i18n/i18n'
import { html } from '../html'

/** What tables hold, in the words of those who run a competition. */
const contents = ({ t }: Translator) => [
  { label: t('tournaments.import.archers', 'Archers'), tables: ['Entries', 'ExtraData', 'AccEntries'] },
  { label: t('tournaments.import.clubs', 'Clubs'), tables: ['Countries', 'Flags'] },
  { label: t('tournaments.import.photos', 'Photos'), tables: ['Photos'] },
  { label: t('tournaments.import.officials', 'Officials'), tables: ['TournamentInvolved'] },
  {
    label: t('tournaments.import.scores', 'Scores'),
    tables: ['Qualifications', 'Individuals', 'QuTieBreakExtra', 'MwDeviceEnds'],
  },
  { label: t('tournaments.import.finals', 'Finals'), tables: ['Finals', 'TeamFinals', 'RoundRobinMatches'] },
  { label: t('tournaments.import.teams', 'Teams'), tables: ['Teams', 'TeamComponent', 'TeamFinComponent'] },
  {
    label: t('tournaments.import.settings', 'Settings, among them all that hold accounts or passwords'),
    tables: ['ModulesParameters'],
  },
]

/**
 * Adds up several tables into one count: 2 of 10 and 1 of 5 become '3 of 15'.
 */
const countOf = (reports: readonly TableReport[], i18n: Translator) =>
  i18n.t(
    'tournaments.import.lost',
    { skipped: sum(reports.map(({ skipped }) => skipped)), total: sum(reports.map(({ total }) => total)) },
    '{skipped} of {total}',
  )

/** What an import could not take over; nothing when all came along. */
export function renderLosses({ tables }: ImportReport, i18n: Translator) {
  // Tables that skipped nothing drop out here, totals included. If Countries lost 3 of 12 and
  // Flags 0 of 8, the clubs read '3 of 12', not '3 of 20'.
  const lost = Object.entries(tables).filter(([, { skipped }]) => skipped)
  const known = contents(i18n).flatMap((content) => {
    const reports = lost.filter(([table]) => content.tables.includes(table)).map(([, report]) => report)
    return reports.length ? [{ label: content.label, count: countOf(reports, i18n) }] : []
  })
  // A table missing from every group is still reported, under its raw name, so a new table needs
  // no entry here to be noticed.
  const named = contents(i18n).flatMap((content) => content.tables)
  const others = lost
    .filter(([table]) => !named.includes(table))
    .map(([table, report]) => ({ label: table, count: countOf([report], i18n) }))
  // Taken from all tables, not just those in lost, because a table may bring every row along and
  // still lack room for a column.
  const columns = Object.values(tables).flatMap(({ lostColumns = [] }) => lostColumns)
  // Both have to be empty: lost columns alone are reason enough for the section.
  if (!lost.length && !columns.length) return false
  return html`
    <section class="mw-problems">
      <p class="mw-alert mw-alert--warning"><strong>${i18n.t('tournaments.import.losses', 'Not taken over')}</strong></p>
      <ul class="mw-problems__list" tabindex="0" aria-label="${i18n.t('tournaments.import.losses', 'Not taken over')}">
        ${[...known, ...others].map(({ label, count }) => html`<li><span class="mw-num">${count}</span><span>${label}</span></li>`)}
        ${columns.length > 0 && html`<li><span class="mw-num">${columns.length}</span><span>${i18n.t('tournaments.import.columns', { names: columns.join(', ') }, 'Details that this database has no room for: {names}')}</span></li>`}
      </ul>
    </section>`
}
