/*
 * Runs the CSV export over two archers of a made-up competition and takes the resulting text apart
 * again. The input comes in the wrong order and with awkward values, so one call covers sorting,
 * quoting, dates, header labels and the file name.
 */
import { expect, test } from 'vitest'
import { createCompetition } from '../../../../tests/support/competition'
import { buildRegistrationsParticipantsCsvExport } from './participants-csv'
import type { RosterRow } from './registration'

const { Entries, Qualifications, Countries } = createCompetition({ archers: 2 })
const [first, second] = Entries.map((entry, index): RosterRow => {
  const { CoCode: clubCode, CoName: clubShortName } = Countries[0]!
  return { ...entry, ...Qualifications[index]!, clubCode, clubShortName, clubName: '', targetFaceLabel: '' }
}) as [RosterRow, RosterRow]

test('archers stand by sessions and places, those without a place first, in cells that any program takes apart', () => {
  // Carries a separator, a quote and a line break in one name, and an empty day that leaves the
  // birth date to EnCtrlCode.
  const odd = {
    EnFirstName: 'O;"\nX',
    EnDob: '0000-00-00',
    EnCtrlCode: '1990-02-03 00:00',
    EnTeamMixEvent: 0,
    QuTarget: 0,
  }
  const sessions = [
    { session: 2, name: '', archers: [{ ...first, EnCode: 'LAST' }] },
    { session: 1, name: '', archers: [first, { ...second, ...odd }] },
  ]
  const { filename, content, rowCount } = buildRegistrationsParticipantsCsvExport(sessions, {
    tournament: { ToCode: ' Été 26/' },
    labels: { license: 'N° de licence' },
  })
  expect([filename, rowCount]).toEqual(['participants-t-26.csv', 3])
  // A line break after the last row would leave an empty string in `rest`.
  const [header, unplaced, placed, last, ...rest] = content.split('\r\n')
  expect(header).toMatch(/^\uFEFFN° de licence;Session;Division;/)
  expect(unplaced).toMatch(/^[^;]+;1;CL;S1H;;1;1;1;1;0;"O;"" X";[^;]+;M;1300037;[^;]+;1990-02-03;$/)
  expect(placed).toMatch(/;1A;1;1;1;1;1;/)
  expect(last).toMatch(/^LAST;2;/)
  expect(rest).toEqual([])
})
