/*
 * Checks how template rows are completed from one competition, each case giving a table, a sparse
 * row and the columns expected afterwards. Only the listed columns are compared, so a case can
 * leave out the rest of the whole row.
 */
import { expect, test } from 'vitest'
import { rowOf } from '../../db/rows'
import { Tournament } from '../../db/schema/competition'
import type { RuleTemplate } from '../rules/rule-template'
import { rowsOfTemplate } from './creation-rows'

const tournament = rowOf(Tournament, {
  ToId: 7,
  ToCode: 'CUP26',
  ToWhenFrom: '2026-05-16',
  ToTieBreaker3: 'Nines',
  ToGolds: '10+X',
  ToGoldsChars: 'KL',
  ToXNineChars: 'K',
})

// Null counts as left out and takes the competition's value, whereas an empty text is kept. The
// fixture sets no ToMaxDistScore, so 6 ends of 6 arrows give 10 × 6 × 6 = 360.
test.each<[string, object, object]>([
  ['Classes', { ClId: 'S1H', ClTournament: '{ToId}', ClAgeTo: null }, { ClId: 'S1H', ClTournament: 7, ClAgeTo: 0 }],
  ['Classes', { ClDescription: '{ToId}-{ToCode} {Nobody}' }, { ClDescription: '7-CUP26 {Nobody}' }],
  ['Classes', { ClTournament: 8 }, { ClTournament: 7 }],
  ['Events', { EvTieBreaker3: '' }, { EvTieBreaker3: '', EvOdfCode: '' }],
  ['Events', { EvTieBreaker3: null }, { EvTieBreaker3: 'Nines' }],
  ['TargetFaces', { TfT2: 5 }, { TfWaTarget: 5, TfDefault: '0', TfGoldsChars: 'KL', TfGoldsChars8: 'KL' }],
  [
    'TargetFaces',
    { TfGoldsChars: 'L' },
    { TfGolds: '10+X', TfGoldsChars: 'L', TfGoldsChars1: 'L', TfXNineChars1: 'K' },
  ],
  [
    'DistanceInformation',
    { DiEnds: 6, DiArrows: 6 },
    { DiMaxpoints: 360, DiDay: '2026-05-16', DiWarmStart: '00:00:00' },
  ],
  [
    'Sessions',
    { SesOrder: 2, SesType: 'Q' },
    { SesTournament: 7, SesDtStart: '2026-05-16 00:00:00', SesFirstTarget: 1 },
  ],
])('in %s, %j is completed', (table, row, completed) => {
  const template = { tables: { [table]: [row] } } as unknown as RuleTemplate
  // Comparing values alone leaves the table's name open, since 'Sessions' comes back as 'Session'.
  expect(Object.values(rowsOfTemplate(template, tournament))).toMatchObject([[completed]])
})
