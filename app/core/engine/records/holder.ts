/*
 * Writes the holder of a record as PHP-serialized text and reads the first holder back from it.
 * Reading searches for the property names instead of parsing the whole structure.
 */
import { binaryOf, serializeText, textOf } from '../settings/serialized'
import type { RecordRow } from './records-list'

type Held = Pick<RecordRow, 'extra' | 'noc' | 'eventNoc' | 'place' | 'archer'>

/** Who holds a record, in Ianseo's serialized form. */
export function recordExtra({ extra, noc, eventNoc, place, archer }: Held): string {
  // Text that is already a serialized array passes unchanged.
  if (/^a:\d+:\{/.test(extra)) return extra
  const country = noc || 'FRA'
  // With only a club "ITA" given, NOC, EventNOC and Place all become "ITA".
  const shown = eventNoc || place || country
  const archers = archer ? `a:1:{i:0;a:1:{${serializeText('Archer')}${serializeText(archer)}}}` : 'a:0:{}'
  const properties = [
    ...[serializeText('NOC'), serializeText(country), serializeText('EventNOC'), serializeText(shown)],
    ...[serializeText('Place'), serializeText(place || shown), serializeText('Archers'), archers],
  ]
  return textOf(`a:1:{i:0;O:8:"stdClass":4:{${properties.join('')}}}`)
}

/** The first text that stands behind a name. */
function textBehind(binary: string, name: string) {
  // The length and the opening quote keep NOC from matching inside EventNOC, and Archer from
  // matching Archers.
  const found = new RegExp(`s:${name.length}:"${name}";s:(\\d+):"`).exec(binary)
  if (!found) return ''
  const start = found.index + found[0].length
  // The slice counts in the units of the stored length, hence the binary form until here.
  return textOf(binary.slice(start, start + Number(found[1])))
}

/** The first holder alone, of whom lists have room. */
export function parseRecordExtra(extra: string) {
  const binary = binaryOf(extra)
  return {
    holderName: textBehind(binary, 'Archer'),
    holderClubOrCountry: textBehind(binary, 'NOC'),
    place: textBehind(binary, 'EventNOC') || textBehind(binary, 'Place'),
  }
}
