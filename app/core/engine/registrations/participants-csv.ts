/*
 * Turns the registrations of several sessions into one CSV text, with a file name and a row count.
 * The archers are flattened into rows that carry their session, sorted by place, and read cell by
 * cell through the COLUMNS table, which gives the header too. A new column therefore needs an
 * entry in that table alone, but its position there is its position in the file.
 */
import { csvOf } from '../../csv'
import { dayOf } from '../../days'
import type { TournamentRow } from '../../db/schema'
import { placeLabel } from '../names'
import type { ParticipationFlag } from './participation-columns'
import { getParticipationFlags } from './participation-flags'
import type { RosterRow, SessionRegistrations } from './registration'

type Listed = RosterRow & { session: number }

const flag = (name: ParticipationFlag) => (row: Listed) => String(getParticipationFlags(row)[name])

/** In the order of Ianseo's own list, which the import reads by position. */
const COLUMNS = {
  license: ['Licence', (row) => row.EnCode],
  session: ['Session', ({ session }) => String(session || '')],
  division: ['Division', (row) => row.EnDivision],
  class: ['Class', (row) => row.EnClass],
  target: ['Target', placeLabel],
  indQual: ['Individual shoot', flag('indQual')],
  teamQual: ['Team shoot', flag('teamQual')],
  indFinEvent: ['Individual event', flag('indFinEvent')],
  teamFinEvent: ['Team event', flag('teamFinEvent')],
  mixedTeamFinEvent: ['Mixed team event', flag('mixedTeamFinEvent')],
  familyName: ['Family name', (row) => row.EnFirstName],
  givenName: ['Given name', (row) => row.EnName],
  sex: ['Sex', ({ EnSex }) => (EnSex ? 'F' : 'M')],
  clubCode: ['Club', (row) => row.clubCode],
  clubName: ['Club name', (row) => row.clubName || row.clubShortName],
  birthDate: ['Birth date', (row) => dayOf(row.EnDob) ?? dayOf(row.EnCtrlCode) ?? ''],
  subClass: ['Subclass', (row) => row.EnSubClass],
} satisfies Record<string, [label: string, value: (row: Listed) => string]>

interface Options {
  tournament?: Partial<Pick<TournamentRow, 'ToCode' | 'ToName'>>
  /** The headers in the user's language. */
  labels?: Partial<Record<keyof typeof COLUMNS, string>>
}

const { compare } = new Intl.Collator()
/**
 * Archers without a place have QuTarget 0 and so come first in their session; letters decide
 * between archers on one target.
 */
const byPlace = (a: Listed, b: Listed) =>
  a.session - b.session || a.QuTarget - b.QuTarget || compare(a.QuLetter, b.QuLetter)

/**
 * Runs of other characters become one hyphen, and hyphens at the ends go: ' Été 26/' turns into
 * '-t-26-' and then 't-26'. A name with nothing left gives 'tournament'.
 */
const nameFor = ({ ToCode, ToName }: NonNullable<Options['tournament']>) =>
  (ToCode || ToName || '').replace(/[^\w.-]+/g, '-').replace(/^-+|-+$/g, '') || 'tournament'

/** The registered archers as a list for spreadsheet programs, which can be imported again. */
export function buildRegistrationsParticipantsCsvExport(
  sessions: readonly SessionRegistrations[],
  { tournament = {}, labels = {} }: Options = {},
) {
  // The archers are copied into a new array, so sorting leaves the caller's lists as they were.
  const rows = sessions
    .flatMap(({ session, archers }) => archers.map((archer) => ({ ...archer, session })))
    .sort(byPlace)
  // Header and cells walk the same entries, which keeps them aligned.
  const columns = Object.entries(COLUMNS)
  const header = columns.map(([name, [label]]) => labels[name as keyof typeof COLUMNS] ?? label)
  return {
    filename: `participants-${nameFor(tournament)}.csv`,
    content: csvOf([header, ...rows.map((row) => columns.map(([, [, read]]) => read(row)))]),
    mimeType: 'text/csv;charset=utf-8',
    rowCount: rows.length,
  }
}
