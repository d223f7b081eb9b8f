/*
 * Draws each back number into a field of the page: the whole of a landscape sheet, or one half of
 * a portrait one. Heights and tops are parts of the field's height, so both layouts share the same
 * drawing code. The pages are functions that drawnDocument receives together with the orientation.
 */
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import type { DocumentDescription } from '../../description'
import type { Kit } from '../drawing-kit'
import { drawnDocument } from '../drawn-pages'
import { nothingYet } from './day-report'

/** Printers leave a margin white. */
const MARGIN = 8

/** In millimetres, sizes of letters in points. */
const LAYOUTS = {
  1: { pageOrientation: 'landscape', w: 297, h: 210, number: 210, name: 34, club: 20 },
  2: { pageOrientation: 'portrait', w: 210, h: 148.5, number: 150, name: 26, club: 16 },
} as const

/** What archers wear on their backs: one number a page, or two to be cut apart. */
export function buildBackNumbersDocument(
  { tournament, items, perPage }: PrintedData['back-numbers'],
  t: Translate,
): DocumentDescription {
  const title = printTitles(t)['back-numbers']
  const { pageOrientation, w, h, ...sizes } = LAYOUTS[perPage === 2 ? 2 : 1]
  const width = w - 2 * MARGIN
  const write = (form: Kit, y: number, height: number, text: string | number, size: number, bold = false) =>
    form.cell(MARGIN, y, width, height, text, { size, bold, align: 'C' })
  // Without items there would be no page at all, so one page with a short notice takes their
  // place.
  if (!items.length) return drawnDocument(title, [(form) => write(form, 20, 8, nothingYet(t), 12)], { pageOrientation })

  // Any value but 2 counts as 1, as in the choice of the layout above; the two must agree.
  const onPage = perPage === 2 ? 2 : 1
  // Five archers at two a page make three pages, the last one with its lower half empty.
  const pages = Array.from({ length: Math.ceil(items.length / onPage) }, (_, page) => (form: Kit) => {
    for (const [slot, { number, name, club, line }] of items.slice(page * onPage, (page + 1) * onPage).entries()) {
      const top = slot * h
      // The line to cut along lies at the top of the second field, at 148.5 mm.
      if (slot) form.line(7, top, w - 7, top)
      // A number of 0 prints as a blank.
      write(form, top + 0.08 * h, 0.45 * h, number || '', sizes.number, true)
      write(form, top + 0.57 * h, 0.12 * h, name, sizes.name, true)
      write(form, top + 0.71 * h, 0.09 * h, club, sizes.club)
      write(form, top + h - 14, 5, [line, tournament.ToName].filter(Boolean).join(' · '), 9)
    }
  })
  return drawnDocument(title, pages, { pageOrientation })
}
