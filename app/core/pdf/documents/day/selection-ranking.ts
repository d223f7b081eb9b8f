/*
 * Prints one table per event with the archers, their three placings and the weighted points, below
 * a line that explains the formula. Nothing is computed or sorted here: places, averages and
 * points arrive ready, and rows keep their order. Numbers with decimals pass through one helper,
 * so formula and tables use the same decimal sign.
 */
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import type { Block, DocumentDescription } from '../../description'
import { documentLabels } from '../../labels'
import { type Column, tableCell } from '../report-frame'
import { buildDayReport, buildPart, centred, toRight, valueCell } from './day-report'

type Data = PrintedData['selection']
/**
 * Derived from the printed data, so columns follow its shape without a second declaration.
 */
type Row = Data['events'][number]['rows'][number]

/** Numbers as the language of the page writes them. */
const decimal = (value: number | string, t: Translate) => String(value).replace('.', t('prints.decimal', '.'))

function columnsOf(t: Translate): Column<Row>[] {
  const labels = documentLabels(t)
  // Without an average the cell stays blank, rank included. Otherwise two decimals are kept and
  // the rank follows: 9.256 with rank 3 gives "9.26 (3)", or "9,26 (3)" where the language writes
  // a comma.
  const average = ({ average, averageRank }: Row) =>
    average === undefined ? '' : `${decimal(average.toFixed(2), t)} (${averageRank})`
  return [
    {
      header: labels.rank,
      width: 32,
      // The first three places are bold. `place` can be undefined, so that is tested before the
      // comparison.
      cell: ({ place }) => tableCell(place, { ...centred, bold: place !== undefined && place <= 3 }),
    },
    { header: labels.archer, width: '*', cell: ({ name }) => valueCell(name) },
    { header: labels.club, width: 120, cell: ({ club }) => valueCell(club, { muted: true }) },
    {
      header: t('prints.selection.qual', 'Qual.'),
      width: 52,
      cell: ({ qualRank, qualScore }) => valueCell(`${qualRank} · ${qualScore}`, centred),
    },
    { header: t('prints.selection.average', 'Arrow avg'), width: 62, cell: (row) => valueCell(average(row), centred) },
    { header: t('prints.selection.final', 'Final'), width: 40, cell: ({ finalRank }) => valueCell(finalRank, centred) },
    {
      header: t('prints.selection.points', 'Points'),
      width: 46,
      cell: ({ points }) => valueCell(decimal(points, t), { ...toRight, bold: true }),
    },
  ]
}

/** The archers of each event by their weighted places, for the selection of a team. */
export function buildSelectionDocument({ events, coeffs, ...report }: Data, t: Translate): DocumentDescription {
  // The weights become text before they enter the formula, so that 0.5 shows the same decimal sign
  // as the points.
  const [q, a, r] = [coeffs.qual, coeffs.arrow, coeffs.rank].map((value) => decimal(value, t))
  const formula = t(
    'prints.selection.formula',
    { q, a, r },
    'Points = {q} × qualification place + {a} × place by match arrow average + {r} × final place. Fewest points first.',
  )
  // Events without rows go before any table is built, so no title stands over nothing.
  const parts = events
    .filter(({ rows }) => rows.length)
    .flatMap(({ name, rows }): Block[] => buildPart({ title: name }, columnsOf(t), rows))
  // Placed in the content by hand: the formula is printed in any case, so the content list is
  // never empty and could not signal that there are no rankings.
  const empty = { text: t('prints.selection.empty', 'No qualification ranking yet.'), style: 'sectionMeta' }
  return buildDayReport(
    report,
    {
      title: printTitles(t).selection,
      content: [{ text: formula, style: 'sectionMeta', margin: [0, 0, 0, 8] }, ...(parts.length ? parts : [empty])],
    },
    t,
  )
}
