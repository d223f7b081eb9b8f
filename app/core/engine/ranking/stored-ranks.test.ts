/*
 * Checks `rankDivClass` on one set of archers, each reduced to a line of six ranks: category, tie
 * flag, sub-class and the first three distances.
 */
import { expect, test } from 'vitest'
import { archer } from '../../../../tests/support/archer'
import { rankDivClass } from './stored-ranks'

test('ranks within division, class and sub-class, and flags full ties', () => {
  const ranks = rankDivClass([
    archer(1, [[300, 9], [250]], { EnSubClass: '1' }),
    archer(2, [[280, 9], [270]], { EnSubClass: '2' }),
    archer(3, [[300, 8], [250]], { EnDivision: 'cl', EnClass: 's1h ', EnSubClass: '2' }),
    archer(
      4,
      [
        [300, 8],
        [0, 0, 0, 0],
      ],
      { EnClass: 'S1F' },
    ),
    archer(5, [[310], [310]], { EnSubClass: '2', IrmShowRank: 0 }),
    archer(6, [[310], [310]], { EnIndClEvent: 0 }),
    archer(7, [[310], [310]], { EnAthlete: 0 }),
    archer(8, [[310], [310]], { EnStatus: 6 }),
    archer(9, []),
  ])
  const table = [...ranks.values()].map((row) =>
    [row.QuClRank, row.QuTie, row.QuSubClassRank, row.QuD1Rank, row.QuD2Rank, row.QuD3Rank].join(' '),
  )
  // Archers 1 and 2 tie fully and share rank 1, so archer 3 gets 3, though his codes differ in
  // case and spacing. Archer 4's zero at the second distance earns no rank there.
  expect(table).toEqual(['1 1 1 1 2 0', '1 1 1 3 1 0', '3 0 2 2 2 0', '1 0 0 1 0 0', ...Array(5).fill('0 0 0 0 0 0')])
})
