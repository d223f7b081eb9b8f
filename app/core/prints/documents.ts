/*
 * Looks up a builder by the id of a document and throws where none is entered, before any data is
 * read. A builder gets the tournament, the trimmed notice and, spread over them, what the reader
 * of the same id returns.
 */
import type { PrintedDay } from '../engine/day/day'
import type { Translate } from '../i18n/i18n'
import type { DocumentDescription } from '../pdf/description'
import type { PrintOptions } from './print-options'
import { type PrintedData, readers } from './printed-data'

export type DocumentId = keyof PrintedData
type Builders = { [Id in DocumentId]: (data: PrintedData[Id], t: Translate) => DocumentDescription }

const builders: Partial<Builders> = {}

export function describePrintout<Id extends DocumentId>(
  id: Id,
  day: PrintedDay,
  options: PrintOptions,
  t: Translate,
): DocumentDescription {
  const build = builders[id]
  if (!build) throw new Error(`Unknown printout: ${id}`)
  const { tournament } = day
  const data = { tournament, notice: options.notice.trim(), ...readers[id](day, options, t) }
  return build(data as PrintedData[Id], t)
}
