import type { RowValues } from '../../db/statements'

const textIn = (row: RowValues, column: string) => String(row[column] ?? '').trim()

/** In what the editions differ for those who import a file; companion programs count on either. */
export interface ImportRules {
  /** Whether a file may come without compression. */
  acceptsPlain: boolean
  /** The code that the competition gets: the one that was asked for, or else the file's own. */
  targetCode(requested: string, own: string): string
  /** Which codes a competition can have. */
  codes: RegExp
  /** Whether a competition without a short name gets one although its name is the file's. */
  namesShort: boolean
  /** What a preview says of the competition's row in a way of its own. */
  details(tournament: RowValues): object
  refusals: Record<'empty' | 'notCompressed' | 'noTournament' | 'noCode' | 'invalidCode' | 'codeTaken', string>
}

export const desktopImport: ImportRules = {
  acceptsPlain: true,
  targetCode: (requested, own) =>
    (requested || own)
      .toUpperCase()
      .replace(/[^A-Z0-9]/g, '')
      .slice(0, 8),
  codes: /^[A-Z0-9]{1,8}$/,
  namesShort: true,
  details: (tournament) => ({ sourceCode: textIn(tournament, 'ToCode').toUpperCase() }),
  refusals: {
    empty: 'Missing input file content.',
    notCompressed: 'Unable to decode the provided Ianseo file.',
    noTournament: 'Unable to decode the provided Ianseo file.',
    noCode: 'Missing target tournament code.',
    invalidCode: 'Tournament code must contain 1 to 8 letters or digits.',
    codeTaken: 'Tournament code already exists.',
  },
}

export const webImport: ImportRules = {
  acceptsPlain: false,
  targetCode: (requested, own) =>
    (requested ? requested.toUpperCase().replace(/[^A-Z0-9._-]/g, '') : own.trim()).slice(0, 8),
  codes: /^[A-Za-z0-9._-]{1,8}$/,
  namesShort: false,
  details: (tournament) => ({
    sourceCode: textIn(tournament, 'ToCode'),
    timezone: textIn(tournament, 'ToTimeZone'),
    organizerCode: textIn(tournament, 'ToCommitee'),
    organizerName: textIn(tournament, 'ToComDescr'),
    ruleSetId: textIn(tournament, 'ToTypeSubRule'),
    confidence: { ruleSet: textIn(tournament, 'ToTypeSubRule') ? 'medium' : 'none' },
    warnings: textIn(tournament, 'ToName') ? [] : ['No tournament metadata found in the uploaded file.'],
  }),
  refusals: {
    empty: 'Unable to read uploaded file',
    notCompressed: 'Unable to decode the provided Ianseo file',
    noTournament: 'Invalid Ianseo tournament file',
    noCode: 'Missing target tournament code',
    invalidCode: 'Tournament code must contain 1 to 8 letters, digits, or -_. characters',
    codeTaken: 'Tournament code already exists',
  },
}
