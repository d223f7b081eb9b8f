/*
 * Lays out the order for target faces as a day report. Order lines, totals and the coefficient
 * arrive ready computed in the printed data; here they are only grouped by session, sorted and
 * turned into cells. Each session that has lines becomes a part with six columns, and one closing
 * part shows the totals with three. Both kinds of part share the cells for face, size and
 * quantity, so a change to one of these shows in both.
 */
import { groupBy } from '../../../collections'
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import type { Cell, DocumentDescription } from '../../description'
import { documentLabels } from '../../labels'
import type { Column } from '../report-frame'
import { buildDayReport, buildPart, centred, nothingYet, sessionTitle, toRight, valueCell } from './day-report'

type Order = PrintedData['faces']['order']
type Total = Order['totals'][number]

/**
 * The unit is added only to a size that is there: 40 becomes "40 cm", while an empty or zero size
 * is passed on as it is.
 */
const sizeCell = ({ size }: Total): Cell => valueCell(size && `${size} cm`, centred)

/** How many target faces each session takes, and all of them together. */
export function buildTargetFaceOrderDocument(
  { order: { lines, totals, coefficient }, sessions, ...report }: PrintedData['faces'],
  t: Translate,
): DocumentDescription {
  const face: Column<Total> = {
    header: t('prints.col.face', 'Target face'),
    width: '*',
    cell: ({ face }) => valueCell(face),
  }
  const size = t('prints.col.size', 'Size')
  // A function rather than a fixed column, because the two kinds of table give it different
  // widths: 60 beside five other columns, 70 beside two.
  const quantity = (width: number): Column<Total> => ({
    header: t('prints.col.quantity', 'To order'),
    width,
    cell: ({ quantity }) => valueCell(quantity, { ...toRight, bold: true }),
  })
  const columns: Column<Order['lines'][number]>[] = [
    {
      header: documentLabels(t).distance,
      width: 50,
      cell: ({ distances }) => valueCell(distances.join(', '), centred),
    },
    face,
    { header: size, width: 44, cell: sizeCell },
    { header: t('prints.col.archers', 'Archers'), width: 50, cell: ({ archers }) => valueCell(archers, toRight) },
    { header: t('prints.col.targets', 'Targets'), width: 50, cell: ({ targets }) => valueCell(targets, toRight) },
    quantity(60),
  ]
  // The groups are spread into an array so that they can be sorted by session number, whatever the
  // order of the lines. Without lines and totals the content is an empty list.
  return buildDayReport(
    report,
    {
      title: printTitles(t).faces,
      content: [
        ...[...groupBy(lines, ({ session }) => session)]
          .sort(([one], [other]) => one - other)
          .flatMap(([session, lines]) => buildPart({ title: sessionTitle(sessions, session, t) }, columns, lines)),
        ...(totals.length
          ? buildPart(
              {
                title: t('prints.faces.total', 'Total to order'),
                meta: t('prints.faces.coefficient', { n: coefficient }, 'Faces per archer: {n}'),
              },
              [face, { header: size, width: 60, cell: sizeCell }, quantity(70)],
              totals,
            )
          : []),
      ],
      empty: nothingYet(t),
    },
    t,
  )
}
