import { strFromU8, Unzip, UnzipInflate, unzipSync } from 'fflate'
import { MOST_COLUMNS } from '../../csv'
import { inTurns, othersTurn } from '../../turns'
import { requireLines } from './import-file'

/** A sheet with its rows of texts. Numbers and dates stand as they are stored. */
export interface Sheet {
  name: string
  rows: string[][]
}

export interface Workbook {
  sheets: Sheet[]
  /** The day before the first one: days are stored as numbers. */
  epoch: number
}

/** A small archive may hold far more than fits into memory. */
const MOST_BYTES = 50_000_000
/** Is unpacked at once, to a thousand times as much at worst. */
const PART = 4096
const MOST_SHEETS = 100
/** Sheets have no more columns, and cells hold no longer texts with all that says how they look. */
const MOST_CELLS = 16_384
const LONGEST_TEXT = 200_000

const SIGNS: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'" }
const decoded = (text: string) =>
  text.replace(/&(?:#x([\da-f]+)|#(\d+)|(\w+));/gi, (entity, hex, decimal, name) => {
    if (name) return SIGNS[name] ?? entity
    const code = hex ? Number.parseInt(hex, 16) : Number(decimal)
    return code <= 0x10ffff ? String.fromCodePoint(code) : entity
  })

interface Element {
  attributes: Record<string, string>
  content: string
}

const ATTRIBUTE = /([\w:.-]+)\s*=\s*(?:"([^"]*)"|'([^']*)')/g
const attributesIn = (text: string) =>
  Object.fromEntries([...text.matchAll(ATTRIBUTE)].map(([, name, one, other]) => [name, decoded(one ?? other ?? '')]))

/** More attributes than any element has that is read here. */
const MOST_ATTRIBUTES = 50
const tags = new Map<string, { opening: RegExp; closing: RegExp }>()

/** How elements of that name begin and end, whatever their prefix. */
function tagsOf(name: string) {
  const attributes = `((?:\\s+[\\w:.-]+\\s*=\\s*(?:"[^"]*"|'[^']*')){0,${MOST_ATTRIBUTES}})`
  const known = tags.get(name) ?? {
    opening: new RegExp(`<(?:\\w+:)?${name}${attributes}\\s*(/?)>`, 'g'),
    closing: new RegExp(`</(?:\\w+:)?${name}\\s*>`, 'g'),
  }
  tags.set(name, known)
  return known
}

/**
 * The elements of that name; none of those that are read here holds another of its name. One that does not end is the
 * last: looking on behind each of many such would take for ever.
 */
function* elementsIn(xml: string, name: string, most = Number.POSITIVE_INFINITY): Generator<Element> {
  const { opening, closing } = tagsOf(name)
  let place = 0
  for (let count = 0; count < most; count++) {
    opening.lastIndex = place
    const begun = opening.exec(xml)
    if (!begun) return
    const [, given = '', isEmpty] = begun
    const start = opening.lastIndex
    closing.lastIndex = start
    const ended = isEmpty ? undefined : closing.exec(xml)
    if (ended === null) return
    place = ended ? closing.lastIndex : start
    yield { attributes: attributesIn(given), content: xml.slice(start, ended?.index ?? start) }
  }
}

/** A text, which may be in parts that look different. How it is spoken stands behind it. */
const textIn = (xml: string) =>
  Array.from(elementsIn(xml.slice(0, LONGEST_TEXT).split(/<(?:\w+:)?rPh\b/, 1)[0]!, 't'), ({ content }) =>
    decoded(content),
  ).join('')

/** A is 0 and AA is 26. */
const columnOf = (reference = 'A') =>
  [...reference.replace(/[^a-z]/gi, '').toUpperCase()].reduce(
    (sum, letter) => 26 * sum + letter.charCodeAt(0) - 64,
    0,
  ) - 1

function cellText({ attributes: { t: type }, content }: Element, strings: readonly string[]) {
  if (type === 'inlineStr') return textIn(content)
  const value = decoded(elementsIn(content, 'v', 1).next().value?.content ?? '')
  return type === 's' ? (strings[Number(value) || 0] ?? '') : value
}

async function rowsIn(xml: string, strings: readonly string[]): Promise<string[][]> {
  const rows = await inTurns(elementsIn(xml, 'row'), ({ content }) => {
    const row: string[] = []
    for (const cell of elementsIn(content, 'c', MOST_CELLS)) {
      const column = Math.max(0, columnOf(cell.attributes.r))
      if (column < MOST_COLUMNS) row[column] = cellText(cell, strings)
    }
    return Array.from(row, (text = '') => text)
  })
  return rows.filter((row) => row.length)
}

const invalid = () => new Error('registrations.import.errors.invalidXlsx')

/** Unpacks the sheets no further than there may be rows in them: a long list would keep everybody else waiting. */
async function checkLength(bytes: Uint8Array) {
  let rows = 0
  let size = 0
  const letters = new TextDecoder('latin1')
  const unzip = new Unzip((file) => {
    if (!file.name.startsWith('xl/worksheets/')) return
    file.ondata = (_error, part) => {
      rows += part ? (letters.decode(part).match(/<(?:\w+:)?row\b/g)?.length ?? 0) : 0
      requireLines(rows)
      size += part?.length ?? 0
      if (size > MOST_BYTES) throw invalid()
    }
    file.start()
  })
  unzip.register(UnzipInflate)
  for (let start = 0; start < bytes.length; start += PART) {
    unzip.push(bytes.subarray(start, start + PART))
    await othersTurn()
  }
}

function unpack(bytes: Uint8Array): Record<string, Uint8Array> {
  let size = 0
  try {
    return unzipSync(bytes, {
      filter({ name, originalSize }) {
        if (!/^xl\/.*\.(xml|rels)$/.test(name)) return false
        size += originalSize
        if (size > MOST_BYTES) throw invalid()
        return true
      },
    })
  } catch {
    throw invalid()
  }
}

/** Reads the sheets of an XLSX file. */
export async function readWorkbook(bytes: Uint8Array): Promise<Workbook> {
  await checkLength(bytes)
  const parts = unpack(bytes)
  const partAt = (path: string) => (parts[path] ? strFromU8(parts[path]) : '')
  const workbook = partAt('xl/workbook.xml')
  const strings = await inTurns(elementsIn(partAt('xl/sharedStrings.xml'), 'si'), ({ content }) => textIn(content))
  const targets = new Map(
    Array.from(
      elementsIn(partAt('xl/_rels/workbook.xml.rels'), 'Relationship'),
      ({ attributes: { Id, Target = '' } }) => [Id, Target.startsWith('/') ? Target.slice(1) : `xl/${Target}`],
    ),
  )
  const sheets: Sheet[] = []
  // Several may name one part, so that their rows are more than the archive holds.
  let lines = 0
  for (const { attributes } of elementsIn(workbook, 'sheet', MOST_SHEETS)) {
    const id = Object.entries(attributes).find(([name]) => name.endsWith(':id'))?.[1]
    const xml = partAt(targets.get(id) ?? '')
    if (!attributes.name || !xml) continue
    const rows = await rowsIn(xml, strings)
    lines += rows.length
    requireLines(lines)
    sheets.push({ name: attributes.name, rows })
  }
  if (!sheets.length) throw invalid()
  // Some programs begin in 1904.
  const startsLater = /date1904\s*=\s*["'](1|true)/.test(workbook)
  return { sheets, epoch: startsLater ? Date.UTC(1904, 0, 1) : Date.UTC(1899, 11, 30) }
}
