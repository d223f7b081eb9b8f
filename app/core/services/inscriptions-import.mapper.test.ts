import { expect, test } from 'vitest'
import { buildInscriptionsImportRows } from './inscriptions-import.mapper'
import type { InscriptionsEntry } from './inscriptions-sync.service'

const build = (entry: InscriptionsEntry) =>
  buildInscriptionsImportRows({
    competition: { sessions: [{ id: 71 }, { id: 72 }, { id: 73 }], epreuves: [{ code: 'TAE' }] },
    entries: [
      {
        status: 'accepted',
        fftaLicence: ' 0398765B ',
        archerLastname: 'Dupont',
        archerFirstname: 'Anne',
        gender: 'F',
        category: 'S1',
        division: 'CL',
        epreuveCode: 'TAE',
        sessionId: 71,
        ...entry,
      },
    ],
    tournamentClasses: ['U15H', 'U18H', 'U18F', 'S1F', 'S1H'].map((ClId) => ({ ClId })),
    tournamentDivisions: [{ DivId: 'CL' }],
    tournamentSessions: [{ SesOrder: 2 }, { SesOrder: 5 }],
  })

test.each<[InscriptionsEntry, object]>([
  [{}, { licenseNumber: '0398765B', classCode: 'S1F', sex: 'F', sessionOrder: 2, targetLabel: '' }],
  [
    { category: 'U18', gender: 'D' },
    { classCode: 'U18F', sex: 'F' },
  ],
  [{ gender: 'x' }, { classCode: 'S1F', sex: '' }],
  [
    { category: 'U1', gender: 'H' },
    { classCode: 'U15H', sex: 'M' },
  ],
  [{ sessionId: 72 }, { sessionOrder: 5 }],
  [{ sessionId: 73 }, { sessionOrder: 2 }],
  [{ sessionId: '72' }, { sessionOrder: 2 }],
  [{ chosenSeat: '1a' }, { targetLabel: '' }],
  [{ chosenSeat: ' 1a', seatPublishedAt: '2026-05-01' }, { targetLabel: '1A' }],
])('an accepted entry with %j is registered with %j', (entry, row) => {
  expect(build(entry)).toMatchObject({ rows: [row], skipped: [] })
})

test.each<[InscriptionsEntry, string]>([
  [{ fftaLicence: ' ', epreuveCode: 'X' }, 'missingLicence'],
  [{ epreuveCode: 'X', category: '' }, 'unknownEpreuveCode'],
  [{ category: '' }, 'unresolvedClass'],
  [{ division: 'CO' }, 'unresolvedDivision'],
])('one with %j is left out: %s', (entry, reason) => {
  const skipped = [{ name: 'DUPONT Anne', reason: `inscriptionsSync.skipped.${reason}` }]
  expect(build(entry)).toMatchObject({ rows: [], skipped })
})

test.each([
  ['pending', []],
  ['cancelled', [{ licenseNumber: '0398765B', sessionOrder: 5 }]],
])('one that is %s registers nobody', (status, cancelled) => {
  expect(build({ status, sessionId: 72 })).toEqual({ rows: [], skipped: [], cancelled })
})
