import { sum } from '../../collections'
import { toMilliseconds } from './penalties'
import { parseTime } from './times'

interface SheetRow {
  bib: string
  /** Seconds, as the laps. */
  total: number
  laps: number[]
}

/** Each lap is rounded by itself, so that together they may exceed the total: then the last one gives way. */
function fitted(total: number, laps: readonly number[]): number[] {
  const excess = toMilliseconds(sum(laps) - total)
  const last = laps.findLastIndex((lap) => lap > 0)
  if (excess <= 0 || excess > 0.1 * laps.length + 1e-6) return [...laps]
  return laps.with(last, toMilliseconds(laps[last]! - excess))
}

/** Reads lines of a bib, its time and its laps, parted by tabs or semicolons. The others come back as errors. */
export function parseTimeSheet(text: string): { rows: SheetRow[]; errors: string[] } {
  const rows: SheetRow[] = []
  const errors: string[] = []
  for (const line of text.split('\n').map((line) => line.trim())) {
    if (!line) continue
    const [bib = '', time = '', ...cells] = line.split(/[\t;]/).map((cell) => cell.trim())
    const total = parseTime(time)
    if (bib && total) rows.push({ bib, total, laps: fitted(total, cells.map(parseTime)) })
    else errors.push(line)
  }
  return { rows, errors }
}
