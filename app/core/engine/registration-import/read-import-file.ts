import { cellsIn, MOST_COLUMNS, plainText } from '../../csv'
import type { FileContent } from '../../files'
import { type Fields, recordOf } from '../../records'
import { textIn } from '../../text-files'
import { inTurns } from '../../turns'
import type { DirectiveList } from './import-fields'
import { isExample, type ParsedImportFile, parsedFrom, requireLines, rowOfCells } from './import-file'
import { SIMPLE_FACTS } from './simple-facts'
import { SIMPLE_KINDS } from './simple-kinds'
import { readWorkbook, type Sheet } from './workbook'

interface Line {
  list: DirectiveList
  /** The cells that its marker stands for. */
  cells?: readonly string[]
  /** What people call the sheet that holds such lines in a workbook. */
  sheets: readonly string[]
}

/** Each kind of line that is no archer, by its marker. */
const LINES: Readonly<Record<string, Line>> = {
  SESSION: {
    list: 'sessionDirectives',
    sheets: ['sessions', 'session', 'departs', 'départs', 'seances', 'séances'],
  },
  TEAM2: { list: 'teamDirectives', cells: ['2'], sheets: ['team2', 'équipe2', 'equipe2', 'équipe 2', 'equipe 2'] },
  TEAM3: { list: 'teamDirectives', cells: ['3'], sheets: ['team3', 'équipe3', 'equipe3', 'équipe 3', 'equipe 3'] },
  TARGET: { list: 'targetDirectives', sheets: ['target', 'targetface', 'target face', 'blason', 'blasons'] },
  ADDRESS: { list: 'addressDirectives', sheets: ['address', 'adresse'] },
  ...Object.fromEntries(
    SIMPLE_KINDS.map((kind) => [
      kind,
      { list: 'simpleDirectives', cells: [kind], sheets: SIMPLE_FACTS[kind].sheets } as const,
    ]),
  ),
}
const ARCHER_SHEETS = ['participants', 'archers', 'inscriptions', 'registrations', 'archives']
const LICENCE_HEADERS = ['code', 'licence', 'license', 'archer', 'archercode']

interface Lines {
  archers: string[][]
  directives: { marker: string; cells: string[] }[]
}

const isNumber = (text: string) => /^\d+$/.test(text)

/** A day as spreadsheet programs write it where people live who import such files: 14/03/1990. */
const DAY = /^(\d{1,2})[./-](\d{1,2})[./-](\d{4})$/
function readDay(text: string) {
  const [, day = '', month = '', year] = DAY.exec(text) ?? []
  return year && Number(month) <= 12 ? [year, month.padStart(2, '0'), day.padStart(2, '0')].join('-') : text
}

async function parse({ archers, directives }: Lines): Promise<ParsedImportFile> {
  const written = await inTurns(archers, (cells) => rowOfCells(recordOf(cells.map(plainText)), 0))
  const [first] = written
  const isHeader = first?.licenseNumber && first.sessionOrder && !isNumber(first.sessionOrder)
  const rows = written.slice(isHeader ? 1 : 0).filter((row) => !isExample(row))
  const lines: Partial<Record<DirectiveList, Fields[]>> = {}
  for (const { marker, cells } of directives) {
    const { list, cells: lead = [] } = LINES[marker]!
    lines[list] ??= []
    lines[list].push(recordOf([...lead, ...cells.map(plainText)]))
  }
  const parsed = parsedFrom(lines)
  return {
    ...parsed,
    rows: rows.map((row, place) => ({
      ...row,
      rowIndex: place + 1,
      birthDate: readDay(row.birthDate),
    })),
    simpleDirectives: parsed.simpleDirectives.map((fact) =>
      fact.kind === 'DOB' ? { ...fact, value: readDay(fact.value) } : fact,
    ),
  }
}

const markerIn = (text: string) => {
  const [, marker = ''] = /^\s*(?:"\s*)?##([\w-]+)##/.exec(text) ?? []
  return Object.hasOwn(LINES, marker.toUpperCase()) ? marker.toUpperCase() : undefined
}

const SEPARATORS = [';', '\t', ','] as const

/** What stands between the cells: behind a marker, else most often. */
function separatorOf(line: string) {
  const behindMarker = markerIn(line) && /##"?\s*?([;\t,])/.exec(line)?.[1]
  if (behindMarker) return behindMarker
  const counts = SEPARATORS.map((separator) => line.split(separator, MOST_COLUMNS).length)
  return SEPARATORS[counts.indexOf(Math.max(...counts))]!
}

export async function parseRegistrationsCsv(text: string): Promise<ParsedImportFile> {
  const lines: Lines = { archers: [], directives: [] }
  const written = text
    // Some programs name the separator in a line of its own.
    .replace(/^\uFEFF?(sep=.[\r\n])?/i, '')
    .split(/\r\n?|\n/)
    .filter((line) => line.trim())
  requireLines(written.length)
  await inTurns(written, (line) => {
    const cells = cellsIn(line, separatorOf(line))
    const marker = cells[0]!.endsWith('##') && markerIn(cells[0]!)
    if (marker) lines.directives.push({ marker, cells: cells.slice(1) })
    else lines.archers.push(cells)
  })
  return parse(lines)
}

/** The rows of a sheet without the headers that it may begin with. */
function dataRows(marker: string, { rows }: Sheet) {
  const first = rows[0]?.[0]?.trim().toLowerCase() ?? ''
  const isHeader = marker === 'SESSION' ? first && !isNumber(first) : LICENCE_HEADERS.includes(first)
  return isHeader ? rows.slice(1) : rows
}

const BIRTH_DATE = 15

export async function parseRegistrationsXlsx(bytes: Uint8Array): Promise<ParsedImportFile> {
  const { sheets, epoch } = await readWorkbook(bytes)
  const named = (names: readonly string[]) => sheets.find(({ name }) => names.includes(name.trim().toLowerCase()))
  const found = Object.entries(LINES).flatMap(([marker, line]) => {
    const sheet = named(line.sheets)
    return sheet ? [{ marker, sheet }] : []
  })
  const archers = named(ARCHER_SHEETS) ?? sheets.find((sheet) => !found.some((other) => other.sheet === sheet))

  /** A day that the program has taken for one is a number; a year alone has four digits. */
  const dayIn = (text = '') =>
    /^\d{5}(\.\d+)?$/.test(text)
      ? new Date(epoch + Math.trunc(Number(text)) * 86_400_000).toISOString().slice(0, 10)
      : text
  const withDay = (cells: readonly string[], place: number) =>
    place < cells.length ? cells.with(place, dayIn(cells[place])) : [...cells]

  return parse({
    archers: archers?.rows.map((cells) => withDay(cells, BIRTH_DATE)) ?? [],
    directives: found.flatMap(({ marker, sheet }) =>
      dataRows(marker, sheet).map((cells) => ({ marker, cells: marker === 'DOB' ? withDay(cells, 1) : cells })),
    ),
  })
}

/** No list that is short enough takes more as a text. */
const MOST_BYTES = 5_000_000

/** Reads a list of archers to register, which may be a workbook or a text. */
export async function parseRegistrationsImportFile({ name, bytes }: FileContent): Promise<ParsedImportFile> {
  if (/\.xlsx$/i.test(name)) return parseRegistrationsXlsx(bytes)
  if (bytes.length > MOST_BYTES) requireLines(Number.POSITIVE_INFINITY)
  const text = textIn(bytes)
  // No text has this character: it is a workbook by another name, or nothing that can be read.
  return text.includes('\0') ? parseRegistrationsXlsx(bytes) : parseRegistrationsCsv(text)
}
