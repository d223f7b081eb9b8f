/*
 * Prints the questions of the final report with their answers. One pass over the list gathers
 * questions as table rows until a heading comes; then the table is written out and the heading
 * follows it. The order of the list is thus the order on the page.
 */
import { answerText, isHeading, type ReportQuestion } from '../../../engine/final-report/questions'
import type { Translate } from '../../../i18n/i18n'
import type { Block, DocumentDescription } from '../../description'
import { tableCell } from '../report-frame'
import { buildDayReport, valueCell } from './day-report'

type PrintedQuestion = Pick<ReportQuestion, 'id' | 'type' | 'question' | 'answer'>

interface Report {
  tournament: Parameters<typeof buildDayReport>[0]['tournament']
  questions: readonly PrintedQuestion[]
}

/** What the judges report of the competition, heading by heading. */
export function buildFinalReportDocument({ tournament, questions }: Report, t: Translate): DocumentDescription {
  const content: Block[] = []
  let rows: PrintedQuestion[] = []
  function closeTable() {
    // Two headings in a row, or a heading at the very start, must not produce an empty table.
    if (!rows.length) return
    content.push({
      table: {
        widths: [36, '*', '*'],
        body: rows.map((row) => [
          tableCell(row.id),
          tableCell(row.question),
          valueCell(answerText(row, t), { bold: true }),
        ]),
      },
      rules: { lines: { rows: 0.75, bottom: 0.75 }, padding: [5, 4, 5, 4] },
      margin: [0, 0, 0, 10],
    })
    rows = []
  }
  for (const question of questions) {
    if (!isHeading(question)) {
      rows.push(question)
      continue
    }
    // The rows gathered so far belong above this heading, so they are written before it.
    closeTable()
    content.push({
      text: `${question.id} · ${question.question}`,
      style: 'sectionTitle',
      margin: [0, 8, 0, 4],
      keepWithNext: true,
    })
  }
  // No heading follows the last questions; without this call they would be missing from the
  // report.
  closeTable()
  return buildDayReport(
    { tournament, notice: '' },
    {
      title: t('finalReport.title', 'Final report'),
      content,
      empty: t('finalReport.empty', 'No final report question in this database for this kind of tournament.'),
    },
    t,
  )
}
