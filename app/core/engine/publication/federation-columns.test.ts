/*
 * Checks how one start of an archer turns into a row of the federation's file, with no database
 * involved. Rows are built in memory from table defaults and a few given values, then handed
 * straight to the functions under test. Positions in the row matter more than names here, since
 * the file is read by column, so the expectations pick columns by index.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../db/rows'
import { Tournament, TournamentDistances } from '../../db/schema/competition'
import { Countries, Entries } from '../../db/schema/participants'
import { Qualifications } from '../../db/schema/qualification'
import { TargetFaces } from '../../db/schema/targets'
import { federationCategory, federationColumns, fileNameOf, matchColumn } from './federation-columns'
import type { FederationLevel } from './federation-levels'

const entryOf = (values: object) => {
  // The defaults come first and the given values last, so a test names only the fields it depends
  // on.
  const keys = { EnId: 1, EnTournament: 1, QuId: 1 }
  return Object.assign(rowOf(Entries, keys), rowOf(Qualifications, keys), values)
}

test.each([
  ['CL', 'S1F', 1, 'CL S1'],
  ['OJCO', 'U21H', 0, 'CO OP'],
  ['FECL', 'S1H', 0, 'CL FED'],
  ['W1', 'W1F', 1, '1F W1'],
  ['HV2', 'HV2H', 0, '2H HV2'],
  ['HLCO', 'S1H', 0, 'CO HVL'],
  ['SU2', 'S1H', 0, 'CL SU2'],
])('%s %s of sex %i is ranked in %s', (EnDivision, EnClass, EnSex, category) => {
  expect(federationCategory(entryOf({ EnDivision, EnClass, EnSex })).join(' ')).toBe(category)
})

// The first and third cases stand on either side of 2019-01-01, from which level decides the
// letter of category 1. With no committee code the name is filled with seven zeros.
test.each<[number, string, string, FederationLevel, string]>([
  [1, '2019-01-01', '', 'S', 'AT'],
  [1, '2026-05-16', '', 'SP', 'AH'],
  [1, '2018-12-31', 'SetFRChampsFederal', 'S', 'AE'],
  [1, '2018-12-31', '', 'SP', 'AF'],
  [2, '2026-01-10', '', 'S', 'AS'],
  [2, '2026-01-10', '', 'SP', 'AI'],
  [4, '2026-01-10', '', 'SP', 'AC'],
  [8, '2026-01-10', '', 'S', 'A3'],
  [16, '2026-01-10', '', 'S', 'AB'],
  [32, '2026-01-10', '', 'S', 'AF'],
])('a competition of category %i on %s (%s) at level %s begins its file with %s', (...given) => {
  const [ToCategory, ToWhenFrom, ToTypeSubRule, level, beginning] = given
  const tournament = rowOf(Tournament, { ToId: 1, ToCategory, ToWhenFrom, ToTypeSubRule })
  expect(fileNameOf(tournament, level)).toBe(`${beginning}0000000.txt`)
})

const columnsOf = (ToCategory: number, entry: object, TfName = '') =>
  federationColumns(
    rowOf(Tournament, { ToId: 1, ToCategory, ToWhenFrom: '0000-00-00' }),
    'S',
    entryOf({ EnDivision: 'CL', EnClass: 'S1H', ...entry }),
    {
      club: rowOf(Countries, { CoId: 1, CoTournament: 1 }),
      face: rowOf(TargetFaces, { TfId: 1, TfTournament: 1, TfName, TfW1: 80 }),
      distances: rowOf(TournamentDistances, { TdClasses: '%', TdType: 1, TdTournament: 1, Td1: '50m' }),
    },
    { start: 1, qualificationPlace: 1, finalPlace: 1 },
  )

test('at a Beursault, the honours stand before the points', () => {
  // Honours 5 and score 12 join as 5 and 012. The honours also displace the second distance, so
  // its 7 appears nowhere.
  const columns = columnsOf(16, { QuArrow: 5, QuScore: 12, QuGold: 1, QuXnine: 2, QuD1Score: 12, QuD2Score: 7 })
  expect([columns[13], columns[15], columns[16], columns[22], columns[23], columns[19]]).toEqual([
    ...['5012', '2', '1', '5', '12', ''],
  ])
})

test('a course has stakes in place of distances', () => {
  expect(columnsOf(4, {}, 'Piquet Bleu').slice(17, 19)).toEqual(['2', ''])
  expect(columnsOf(1, {}).slice(17, 19)).toEqual(['50', '80'])
})

test('each round has its columns, from that of 64 archers on', () => {
  // Phase 32 lands on 26, the first match column; phase 64 would land on 23, inside the distances,
  // hence undefined.
  expect([0, 1, 2, 4, 8, 16, 32, 64].map(matchColumn)).toEqual([44, 41, 38, 35, 32, 29, 26, undefined])
})
