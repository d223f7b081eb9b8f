import { badRequest } from '../../errors'
import type { Fields } from '../../records'
import {
  DIRECTIVE_FIELDS,
  DIRECTIVE_LISTS,
  type DirectiveList,
  ROW_FIELDS,
  type RowField,
  SIMPLE_KINDS,
} from './import-fields'

/** An archer in one session, as texts; an empty one says nothing. */
export type ParticipantImportRow = Record<RowField, string> & { rowIndex: number }

/** Stands in the list that people fill in, to show how it is done. */
export const EXAMPLE = { licenseNumber: '012345A', familyName: 'MARTEL' } as const

export const isExample = ({ licenseNumber, familyName }: ParticipantImportRow) =>
  licenseNumber === EXAMPLE.licenseNumber && familyName === EXAMPLE.familyName

export type Directive<List extends DirectiveList = DirectiveList> = Record<
  (typeof DIRECTIVE_FIELDS)[List][number],
  string
> & { directiveIndex: number }

/** All that an import file says. */
export type ParsedImportFile = { rows: ParticipantImportRow[] } & { [List in DirectiveList]: Directive<List>[] }

/** No competition has as many: whoever sends more has picked the federation's list of all licences. */
const MOST_LINES = 20_000

export function requireLines(count: number) {
  if (count > MOST_LINES) throw badRequest('registrations.import.errors.tooLong')
}

const textOf = (value: unknown) => (value === undefined || value === null ? '' : String(value).trim())

/** The fields of a record, be they given by name or, as in a list of cells, by place. */
const fieldsOf = <Name extends string>(names: readonly Name[], given: Fields) =>
  Object.fromEntries(names.map((name, place) => [name, textOf(given[name] ?? given[place])])) as Record<Name, string>

export const rowOfCells = (given: Fields, place: number): ParticipantImportRow => ({
  rowIndex: Number(given.rowIndex) || place + 1,
  ...fieldsOf(ROW_FIELDS, given),
})

export const directiveOfCells = <List extends DirectiveList>(list: List, given: Fields, place: number) =>
  ({
    directiveIndex: Number(given.directiveIndex) || place + 1,
    ...fieldsOf(DIRECTIVE_FIELDS[list], given),
  }) as Directive<List>

/** What is sent in place of a file: the rows of an earlier check with their corrections, or those of another program. */
export function parsedFrom(given: { [List in DirectiveList | 'rows']?: readonly Fields[] }): ParsedImportFile {
  for (const list of ['rows', ...DIRECTIVE_LISTS] as const) requireLines(given[list]?.length ?? 0)
  const directives = DIRECTIVE_LISTS.map((list) => [
    list,
    (given[list] ?? []).map((fields, place) => directiveOfCells(list, fields, place)),
  ])
  const parsed = { rows: (given.rows ?? []).map(rowOfCells), ...Object.fromEntries(directives) } as ParsedImportFile
  const simple = parsed.simpleDirectives.map((fact) => ({ ...fact, kind: fact.kind.toUpperCase() }))
  return { ...parsed, simpleDirectives: simple.filter(({ kind }) => SIMPLE_KINDS.some((known) => known === kind)) }
}
