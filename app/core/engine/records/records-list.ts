/*
 * Turns an uploaded list of records into rows with one fixed set of fields. The first character
 * decides between JSON and CSV; both give plain objects under whatever names the list uses. A
 * table of alternative names then finds and converts each field, and gaps are filled from related
 * fields. Records that lack a required field are reported by their place, while the others remain
 * usable.
 */
import { cellsIn } from '../../csv'
import { type Fields, isRecord } from '../../records'

// A list of records as federations and clubs write it, in whichever words: CSV with a line of names, or JSON.

const asText = (given: string) => given
const asCode = (given: string) => given.toUpperCase()
/**
 * Text that doesn't start with a number gives 0, which for the total counts as missing.
 */
const asWhole = (given: string) => Number.parseInt(given, 10) || 0
/**
 * Whatever isn't a known yes, an empty text included, is 0. A JSON true arrives here as the text
 * "true".
 */
const asFlag = (given: string) => Number(/^(1|true|yes|y|oui|o)$/i.test(given))

function asDate(given: string) {
  if (/^\d{4}-\d{2}-\d{2}$/.test(given)) return given
  // The day comes before the month, and both are padded to two digits. Text in neither form gives
  // the zero date.
  const [, day, month, year] = /^(\d{1,2})[/.-](\d{1,2})[/.-](\d{4})$/.exec(given) ?? []
  return year ? [year, month!.padStart(2, '0'), day!.padStart(2, '0')].join('-') : '0000-00-00'
}

/** The names of each field, the first one before the others, and how it is read. */
const FIELDS = {
  recordCode: [asCode, 'recordCode', 'code', 'areaCode', 'rtRecCode', 'RtRecCode'],
  category: [
    ...([asCode, 'category', 'eventCode', 'class', 'event', 'recordCategory'] as const),
    ...(['rtRecCategory', 'RtRecCategory'] as const),
  ],
  distance: [
    ...([asText, 'recordLabel', 'label', 'distance', 'recordDistance'] as const),
    ...(['rtRecDistance', 'RtRecDistance'] as const),
  ],
  total: [asWhole, 'total', 'score', 'record', 'rtRecTotal', 'RtRecTotal'],
  division: [asCode, 'division', 'recordDivision', 'rtRecDivision', 'RtRecDivision'],
  categoryName: [
    ...([asText, 'categoryName', 'eventName', 'recordCategoryName'] as const),
    ...(['rtRecCategoryName', 'RtRecCategoryName'] as const),
  ],
  localCategory: [asText, 'localCategory', 'rtRecLocalCategory', 'RtRecLocalCategory'],
  equivalents: [asText, 'equivalents', 'categoryEquivalents', 'rtRecCatEquivalents', 'RtRecCatEquivalents'],
  localEquivalents: [asText, 'localEquivalents', 'rtRecLocalEquivalents', 'RtRecLocalEquivalents'],
  xNine: [asWhole, 'tieBreaker', 'xNine', 'x10', 'x', 'rtRecXNine', 'RtRecXNine'],
  date: [asDate, 'date', 'recordDate', 'rtRecDate', 'RtRecDate'],
  phase: [asWhole, 'phase', 'rtRecPhase', 'RtRecPhase'],
  subphase: [asWhole, 'subphase', 'rtRecSubphase', 'RtRecSubphase'],
  double: [asFlag, 'isMixed', 'isDouble', 'double', 'rtRecDouble', 'RtRecDouble'],
  meters: [asWhole, 'meters', 'rtRecMeters', 'RtRecMeters'],
  maxScore: [asWhole, 'maxScore', 'rtRecMaxScore', 'RtRecMaxScore'],
  components: [asWhole, 'components', 'rtRecComponents', 'RtRecComponents'],
  targetCode: [asText, 'targetCode', 'rtRecTargetCode', 'RtRecTargetCode'],
  target: [asText, 'target', 'rtRecTarget', 'RtRecTarget'],
  team: [asFlag, 'isTeam', 'team', 'rtRecTeam', 'RtRecTeam'],
  para: [asFlag, 'isPara', 'para', 'rtRecPara', 'RtRecPara'],
  archer: [asText, 'holderName', 'archer', 'athlete', 'name', 'rtRecArcher', 'RtRecArcher'],
  noc: [
    ...([asText, 'holderClubOrCountry', 'noc', 'NOC', 'countryCode', 'clubCode'] as const),
    ...(['rtRecNoc', 'RtRecNoc'] as const),
  ],
  eventNoc: [
    ...([asText, 'holderLabel', 'eventNoc', 'EventNOC', 'countryName', 'clubName'] as const),
    ...(['rtRecEventNoc', 'RtRecEventNoc'] as const),
  ],
  place: [asText, 'place', 'location', 'recordPlace', 'rtRecPlace', 'RtRecPlace'],
  extra: [asText, 'extra', 'note', 'rtRecExtra', 'RtRecExtra'],
} as const satisfies Record<string, readonly [read: (given: string) => string | number, ...names: string[]]>

type Field = keyof typeof FIELDS
/**
 * The type of each field follows from its reader, so a new line in the table extends the row as
 * well.
 */
export type RecordRow = { [Name in Field]: ReturnType<(typeof FIELDS)[Name][0]> }

const REQUIRED = ['recordCode', 'category', 'distance', 'total'] as const satisfies readonly Field[]
/**
 * The cast is for the type checker alone, since the field names arrive as plain strings.
 */
const isRequired = (field: string) => REQUIRED.includes(field as (typeof REQUIRED)[number])

/** What a category may end with, as the federation writes its bows. */
const DIVISIONS = ['CL', 'CO', 'BB', 'AD', 'AC', 'AN', 'OL', 'CU', 'W1']

/** A record in the names of this system, whatever names it came with; its own are among them. */
export function recordRowOf(given: Fields): RecordRow {
  const row = Object.fromEntries(
    Object.entries(FIELDS).map(([field, [read, ...names]]) => {
      const values = names.map((name) => given[name]).filter((value) => value !== undefined && value !== null)
      const texts = values.map((value) => String(value).trim())
      // A required field takes the first name with any text, so an empty "recordCode" gives way to
      // a filled "code". Other fields take the first name present, even if it is empty. A phase
      // under no name at all becomes 1, the phase that the store compares with qualification
      // scores.
      const text = (isRequired(field) ? texts.find(Boolean) : texts[0]) ?? (field === 'phase' ? '1' : '')
      return [field, read(text)]
    }),
  ) as RecordRow
  // Settled beforehand because the local equivalents fall back on it too.
  const localCategory = row.localCategory || row.category
  // A category "S1HCL" without a division gets "CL" from its ending; with no known ending the
  // division stays empty.
  return {
    ...row,
    division: row.division || (DIVISIONS.find((division) => row.category.endsWith(division)) ?? ''),
    categoryName: row.categoryName || row.category,
    equivalents: row.equivalents || row.category,
    localCategory,
    localEquivalents: row.localEquivalents || localCategory,
    components: Math.max(1, row.components),
    eventNoc: row.eventNoc || row.noc,
  }
}

const SEPARATORS = [';', ',', '\t']

function recordsInCsv(text: string): Fields[] {
  // Empty lines go before anything is counted, so they don't shift the numbers of the records.
  const [header = '', ...lines] = text.split(/\r?\n/).filter(Boolean)
  const counts = SEPARATORS.map((separator) => cellsIn(header, separator).length)
  // The separator that cuts the header into the most cells wins: "code;category;total" gives 3
  // cells by semicolon and 1 by the others. On a tie the earlier in the list is taken.
  const separator = SEPARATORS[counts.indexOf(Math.max(...counts))]!
  const names = cellsIn(header, separator)
  return lines
    .filter((line) => line.trim())
    .map((line) => {
      const cells = cellsIn(line, separator)
      // A line shorter than the header has empty texts for its last columns.
      return Object.fromEntries(names.map((name, index) => [name, cells[index] ?? '']))
    })
}

function recordsInJson(text: string): Fields[] {
  const content: unknown = JSON.parse(text)
  // Takes an object with a list under "records", a bare list, or a single record, which flat()
  // leaves as a list of one.
  const records = isRecord(content) && Array.isArray(content.records) ? content.records : [content].flat()
  // An entry that is no object stays as an empty record, so that later ones keep their numbers and
  // it is reported itself.
  return records.map((record) => (isRecord(record) ? record : {}))
}

export interface LineProblem {
  /** The record's place in the list, from 1; 0 for the list as a whole. */
  line: number
  message: string
  /** The columns that the record lacks, by their usual names. */
  missing: readonly string[]
}

/** The records of a list, and what is wrong with its others. Fails where JSON cannot be read. */
export function parseRecordsImport(content: string): { validRows: RecordRow[]; errors: LineProblem[] } {
  const text = content.replace(/^\uFEFF/, '').trim()
  if (!text) return { validRows: [], errors: [{ line: 0, message: 'Empty import content.', missing: [] }] }
  const records = /^[[{]/.test(text) ? recordsInJson(text) : recordsInCsv(text)
  // Numbered before the split into good and bad. The header of a CSV is not counted, so its first
  // record is 1. An empty text and a total of 0 both count as missing.
  const rows = records
    .map(recordRowOf)
    .map((row, index) => ({ row, line: index + 1, missing: REQUIRED.filter((field) => !row[field]) }))
  return {
    validRows: rows.filter(({ missing }) => !missing.length).map(({ row }) => row),
    errors: rows
      .filter(({ missing }) => missing.length)
      .map(({ line, missing }) => ({
        line,
        message: `Missing required fields: ${missing.join(', ')}`,
        missing: missing.map((field) => FIELDS[field][1]),
      })),
  }
}
