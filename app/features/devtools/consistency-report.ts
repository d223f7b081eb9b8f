/*
 * Turns a consistency report into plain text: a fixed head of totals, then foreign key violations,
 * checks that found something and checks that were skipped. Each later block is left out when it
 * has nothing to show and starts with an empty line, which the final join turns into a gap.
 */
import type { ConsistencyReport } from '../../core/services/db-consistency.service'

/**
 * One row gives one line, since JSON without indentation escapes line breaks inside values.
 */
const listed = (items: readonly object[]) => items.map((item) => `- ${JSON.stringify(item)}`)

/** The report in plain lines, as people read and send it. */
export function formatConsistencyReport(report: ConsistencyReport | null): string {
  if (!report) return 'No consistency report available.'
  const { summary, readOnly, generatedAt, foreignKeys, checks } = report
  // Both lists keep the order of the checks. One goes by count and the other by status,
  // independently of each other.
  const found = checks.filter(({ count }) => count > 0)
  const skipped = checks.filter(({ status }) => status === 'skipped')
  const lines = [
    `Status: ${summary.status || 'unknown'}`,
    `Read-only: ${readOnly ? 'yes' : 'unknown'}`,
    `Generated: ${generatedAt || '-'}`,
    `Issues: ${summary.issueCount}`,
    `Orphans: ${summary.orphanCount}`,
    `Broken relations: ${summary.brokenRelationCount}`,
    `Checked relations: ${summary.checkedRelations}`,
    `Skipped checks: ${summary.skippedChecks}`,
  ]
  if (foreignKeys.count) {
    lines.push('', `SQLite foreign key violations: ${foreignKeys.count}`, ...listed(foreignKeys.issues))
  }
  // Foreign key violations are counted apart from the checks, so both must be empty before this
  // sentence may appear.
  if (!found.length && !foreignKeys.count) lines.push('', 'No orphan records or broken relations detected.')
  for (const { label, count, samples } of found) lines.push('', `${label}: ${count}`, ...listed(samples))
  if (skipped.length) {
    lines.push(
      '',
      'Skipped checks:',
      ...skipped.map(({ label, message }) => `- ${label}: ${message ?? 'not available'}`),
    )
  }
  return lines.join('\n')
}
