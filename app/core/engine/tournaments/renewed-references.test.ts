/*
 * Checks that ids of people and clubs are followed wherever a competition stores them. The first
 * two tests hold the reference map and the lists of tables against the schema, so a forgotten
 * table or column fails here. The others send single rows and module parameters through the
 * renewal with one small set of ids.
 */
import { expect, test } from 'vitest'
import type { Database } from '../../db/database'
import { ianseoTables, ownTables } from '../../db/schema'
import * as own from '../../db/schema/own'
import { encodeModuleParam } from '../settings/module-params'
import { IMPORTED } from '../tournament-files/import-tables'
import { readTournamentRows } from '../tournament-files/tournament-rows'
import { renewParameter } from './renewed-parameters'
import { renewReferences } from './renewed-references'
import { tournamentColumns, tournamentReferences } from './tournament-references'

/**
 * Each kind turns 5 into another number, so a result shows which map was used. 6 is in none of
 * them and stands for somebody who has not come along.
 */
const ids = { entry: new Map([[5, 50]]), country: new Map([[5, 70]]), involved: new Map([[5, 90]]) }

test('the map names columns of the schema, and every table that belongs to a competition', () => {
  const tables = { ...ianseoTables, ...ownTables }
  const { entry, country, involved, teamOrEntry, entryList, entryJoined, countryJoined } = tournamentReferences
  // Brings both shapes of the map, columns by table and pairs of table and column, to names like
  // 'Finals.FinAthlete'. A table may name one column or several, which `[columns].flat()` evens
  // out.
  const named = [
    ...[entry, country, involved, teamOrEntry, entryList].flatMap((columns) => Object.entries(columns)),
    ...[entryJoined, countryJoined, Object.fromEntries(tournamentColumns)].flatMap((columns) =>
      Object.entries(columns),
    ),
  ].flatMap(([table, columns]) => [columns].flat().map((column) => `${table}.${column}`))
  const known = Object.entries(tables).flatMap(([table, columns]) =>
    Object.keys(columns).map((name) => `${table}.${name}`),
  )
  expect(named.filter((name) => !known.includes(name))).toEqual([])
  // Scoring devices outlive their competition.
  const owned = known.filter((name) => /Tournament$/.test(name) && name !== 'IskDevices.IskDvTournament')
  // The opposite direction: a schema column ending in 'Tournament' has to be named in the map. The
  // leftover names are compared with an empty list, so a failure prints them.
  expect(owned.filter((name) => !named.includes(name))).toEqual([])
})

test('a table of our own goes wherever its competition goes, and ends with it', async () => {
  // A database without rows that hands itself to exclusive work. The reader runs to its end, and
  // the keys of its result tell which tables it covers.
  const empty = { exclusive: (work: (db: unknown) => unknown) => work(empty), query: async () => [] }
  const { entry, entryJoined } = tournamentReferences
  const lists = {
    'tournament-references.json': [...tournamentColumns.keys(), ...Object.keys(entryJoined)],
    '"entry" in tournament-references.json': [...tournamentColumns.keys(), ...Object.keys(entry)],
    'tournament-rows.ts': Object.keys(await readTournamentRows(empty as unknown as Database, 1)),
    'import-tables.ts': IMPORTED,
  }
  const missing = Object.entries(lists).flatMap(([list, tables]) =>
    Object.keys(own).flatMap((table) => (tables.includes(table) ? [] : `${table} in ${list}`)),
  )
  expect(missing).toEqual([])
})

// An id that is not in the map becomes 0. RrMatchTeam 1 sends the id 5 to the clubs, hence 70,
// while RarTeam counts as an individual's both as '0' and as 0. 4294966295 lies above the limit
// for free places and stays. In lists, the text "5" comes back as the number 50.
test.each([
  ['Finals', { FinAthlete: '5', FinCoach: 6 }, { FinAthlete: 50, FinCoach: 0 }],
  ['FinSchedule', { FsLJudge: 5 }, { FsLJudge: 90 }],
  ['RoundRobinMatches', { RrMatchTeam: 1, RrMatchAthlete: 5 }, { RrMatchTeam: 1, RrMatchAthlete: 70 }],
  ['RunArcheryRank', { RarTeam: '0', RarEntry: 5 }, { RarTeam: '0', RarEntry: 50 }],
  ['RunArcheryRank', { RarTeam: 0, RarEntry: 4294966295 }, { RarTeam: 0, RarEntry: 4294966295 }],
  ['TeamFinals', { TfShootingArchers: '[5,"5",6]' }, { TfShootingArchers: '[50,50,0]' }],
  ['TeamFinals', { TfShootingArchers: '{"1":{"2":5}}' }, { TfShootingArchers: '{"1":{"2":50}}' }],
  ['TeamFinals', { TfShootingArchers: '' }, { TfShootingArchers: '' }],
])('a row of %s with %j follows its people', (table, row, renewed) => {
  expect(renewReferences(table, row, ids)).toEqual(renewed)
})

/**
 * `legs` is none of the fields that are kept of a stage, so it has to be gone from the expected
 * settings.
 */
const team = { legs: 2, order: 1, label: 'Manche 1' }

// Null means that the parameter is dropped, an empty object that it stays as it was. In the
// payment record the note '#5' stays, because only `key` and `person` are renewed. The null stage
// becomes an empty record, of which JSON keeps just the tournamentId 0.
test.each([
  ['MarwenPrivacy', 'gdpr.optout.5', '1', { MpParameter: 'gdpr.optout.50' }],
  ['MarwenPrivacy', 'gdpr.optout.6', '1', null],
  ['MarwenTeams', 'named', '[5,6]', { MpValue: '[70]' }],
  ['MarwenGreffe', 'p.#5', '{}', { MpParameter: 'p.#50' }],
  ['MarwenGreffe', 'p.5', '{}', {}],
  [
    'MarwenGreffe',
    'pay.abc123',
    '{"note":"#5","payer":{"key":"#5"},"allocations":[{"person":"#5"},{"person":"123456A"}]}',
    { MpValue: '{"note":"#5","payer":{"key":"#50"},"allocations":[{"person":"#50"},{"person":"123456A"}]}' },
  ],
  ['MarwenGreffe', 'inv.seq', '12', {}],
  ['MarwenFinals', 'finals.order.OPEN', encodeModuleParam({ 5: 2 }), { MpValue: encodeModuleParam({ 50: 2 }) }],
  ['Marwen-RoundRobin', 'Order-FCL', encodeModuleParam(['5-0']), { MpValue: encodeModuleParam(['70-0']) }],
  [
    'Marwen-RunArchery',
    'Notes-0-W-1',
    encodeModuleParam({ '5-0': 'a' }),
    { MpValue: encodeModuleParam({ '50-0': 'a' }) },
  ],
  [
    'Marwen-RunArchery',
    'Notes-1-W-1',
    encodeModuleParam({ '5-1': 'a' }),
    { MpValue: encodeModuleParam({ '70-1': 'a' }) },
  ],
  [
    'marwen',
    'league.settings',
    JSON.stringify({ leagueName: 'DRE', stages: [{ ...team, tournamentId: 5 }, null], manualMappings: { '5:HCL': 5 } }),
    {
      MpValue:
        '{"leagueName":"DRE","manualMappings":{},"stages":[{"order":1,"tournamentId":0,"label":"Manche 1"},{"tournamentId":0}]}',
    },
  ],
  ['marwen', 'league.mappings', '{}', null],
  ['Awards', 'Aw-Intro-1', '5', {}],
])('the parameter %s %s with %j follows its people', (MpModule, MpParameter, MpValue, changes) => {
  const row = { MpModule, MpParameter, MpValue }
  // A null in `changes` passes through the && and is expected as the result itself.
  expect(renewParameter(row, ids)).toEqual(changes && { ...row, ...changes })
})
