import { badRequest } from '../../errors'
import type { Fields } from '../../records'
import { DIRECTIVE_FIELDS, DIRECTIVE_LISTS, type DirectiveList, ROW_FIELDS, type RowField } from './import-fields'
import { SIMPLE_KINDS, type SimpleKind } from './simple-kinds'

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

/** A fact of a kind that is known. */
export type SimpleDirective = Directive<'simpleDirectives'> & { kind: SimpleKind }

/** All that an import file says. */
export interface ParsedImportFile {
  rows: ParticipantImportRow[]
  sessionDirectives: Directive<'sessionDirectives'>[]
  teamDirectives: Directive<'teamDirectives'>[]
  targetDirectives: Directive<'targetDirectives'>[]
  addressDirectives: Directive<'addressDirectives'>[]
  simpleDirectives: SimpleDirective[]
}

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

const isKnown = (fact: Directive<'simpleDirectives'>): fact is SimpleDirective =>
  SIMPLE_KINDS.some((kind) => kind === fact.kind)

/** What is sent in place of a file: the rows of an earlier check with their corrections, or those of another program. */
export function parsedFrom(given: { [List in DirectiveList | 'rows']?: readonly Fields[] }): ParsedImportFile {
  for (const list of ['rows', ...DIRECTIVE_LISTS] as const) requireLines(given[list]?.length ?? 0)
  const linesOf = <List extends DirectiveList>(list: List): Directive<List>[] =>
    (given[list] ?? []).map((fields, place) => ({
      directiveIndex: Number(fields.directiveIndex) || place + 1,
      ...fieldsOf<(typeof DIRECTIVE_FIELDS)[List][number]>(DIRECTIVE_FIELDS[list], fields),
    }))
  return {
    rows: (given.rows ?? []).map(rowOfCells),
    sessionDirectives: linesOf('sessionDirectives'),
    teamDirectives: linesOf('teamDirectives'),
    targetDirectives: linesOf('targetDirectives'),
    addressDirectives: linesOf('addressDirectives'),
    simpleDirectives: linesOf('simpleDirectives')
      .map((fact) => ({ ...fact, kind: fact.kind.toUpperCase() }))
      .filter(isKnown),
  }
}
