/*
 * Reading a list and storing a holder are checked as plain functions, then the records store is
 * run against a database of each dialect. The store tests share a competition that is set up again
 * before each test, with a list of one record at 600 points. They follow the list by its code and
 * write scores straight into the table, so the store has to find out by itself what has changed.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { updateRows } from '../../db/statements'
import { parseRecordExtra, recordExtra } from './holder'
import { createRecordsStore } from './records.store'
import { parseRecordsImport, recordRowOf } from './records-list'

// An empty phase reads as 0, but a list without that column gives 1. With x at 3 and tieBreaker at
// 5, xNine takes the 5. Dates are read day first, so 3/9/2024 is the third of September.
test.each([
  [
    'code,category,label,score\nfr,s1hcl,70 m,675',
    { recordCode: 'FR', category: 'S1HCL', distance: '70 m', total: 675 },
  ],
  ['code,category,label,score,phase\nFR,A;B;C;D,"70 m, ""wind""",1,', { phase: 0, distance: '70 m, "wind"' }],
  ['code;category;label;score;x;tieBreaker;date\nFR;A;L;1;3;5;3/9/2024', { xNine: 5, date: '2024-09-03', phase: 1 }],
  [
    '{"code":"FR","category":"S1HCL","label":"L","score":"675,5","isTeam":"Oui"}',
    { total: 675, team: 1, division: 'CL' },
  ],
])('a list reads %j', (text, row) => {
  expect(parseRecordsImport(text)).toMatchObject({ validRows: [row], errors: [] })
})

test('what is wrong with a list is told by record', () => {
  // Errors count records, not lines of text: the header and the blank line are left out, so the
  // last line is record 3. Its total of 0 is told as missing.
  const lines = ['code;category;label;score', ';A;L;1', '', 'FR;A;L;675', 'FR;;L;0']
  const { validRows, errors } = parseRecordsImport(lines.join('\r\n'))
  expect(validRows).toHaveLength(1)
  expect(errors).toEqual([
    { line: 1, message: 'Missing required fields: recordCode', missing: ['recordCode'] },
    { line: 3, message: 'Missing required fields: category, total', missing: ['category', 'total'] },
  ])
  expect(parseRecordsImport(' ').errors).toEqual([{ line: 0, message: 'Empty import content.', missing: [] }])
  expect(parseRecordsImport('[]')).toEqual({ validRows: [], errors: [] })
  // Broken JSON throws instead of being listed among the errors, so a caller has to catch it.
  expect(() => parseRecordsImport('[')).toThrow()
})

test('a holder comes back as written, whatever signs the name holds', () => {
  // PHP's serialized strings carry a length in bytes and leave quotes unescaped, so accents and
  // quotes are what could break the way back.
  const holder = { holderName: 'Zoé "Bow" Ñ', holderClubOrCountry: '4541', place: 'Orléans' }
  const row = recordRowOf({ ...holder, holderLabel: 'Orléans' })
  expect(parseRecordExtra(recordExtra(row))).toEqual(holder)
  expect(recordExtra(recordRowOf({}))).toBe(
    'a:1:{i:0;O:8:"stdClass":4:{s:3:"NOC";s:3:"FRA";s:8:"EventNOC";s:3:"FRA";s:5:"Place";s:3:"FRA";s:7:"Archers";a:0:{}}}',
  )
})

describe.each(DIALECTS)('the records of a competition on %s', (dialect) => {
  const db = useDatabase(dialect)
  const store = createRecordsStore(db)
  const record = { recordCode: 'FR', category: 'CLS1F', distance: '70 m', total: 600, xNine: 2, maxScore: 720 }
  const shoots = async (index: number, score: object) => {
    const { sql, params } = updateRows('Qualifications', { ...score }, { QuId: ids[index]! })
    await db.execute(sql, params)
  }
  let ids: number[]

  beforeEach(async () => {
    const competition = createCompetition({ archers: 12 })
    // Two distances of 360 make 720, the maxScore of the record. The last test sets four
    // distances, which make 1440, and then expects no broken record.
    Object.assign(competition.Tournament![0]!, { ToNumDist: 2, ToMaxDistScore: 360 })
    ids = competition.Entries!.filter(({ EnClass }) => EnClass === 'S1F').map(({ EnId }) => Number(EnId))
    await insertCompetition(db, competition)
    await db.execute('UPDATE Qualifications SET QuScore = 500')
    await store.importRecords(1, { rows: [record], areaName: 'French records' })
  })

  test('a competition follows lists as they are that day', async () => {
    const again = await store.importRecords(1, {
      rows: [
        { ...record, total: 610 },
        { ...record, distance: '50 m' },
        { ...record, total: -1 },
        { recordCode: 'BE' },
        7,
      ],
    })
    // Only the 50 m row counts as imported. The 70 m record, given as 610 and then as -1, is told
    // as replaced and is absent from the list followed below.
    expect(again).toMatchObject({ imported: 1, replaced: ['CLS1F 70 m'], areas: [{ name: 'French records' }] })

    await store.activate(1, { codes: [] })
    expect((await store.dashboard(1)).records).toEqual([])
    const followed = { code: 'FR', header: 'French records', team: 0, para: 0 }
    for (const codes of ['fr; FR', ['FR']]) {
      expect(await store.activate(1, { codes })).toMatchObject({
        monitored: [followed],
        records: [{ label: '50 m', total: 600 }],
        areas: [{ catalogCount: 1, tournamentCount: 1 }],
      })
    }
    // It came with the competition.
    await db.execute('DELETE FROM RecTournament WHERE RtTournament = 0')
    expect((await store.activate(1, { codes: ['FR'] })).records).toHaveLength(1)
  })

  test('who beats a record is found, and forgotten when a correction takes it back', async () => {
    await store.activate(1, { codes: ['FR'] })
    // The record stands at 600 with 2 in QuXnine. An equal score with 3 beats it, one with 2 does
    // not, and 700 is left out because of its QuIrmType. The 601 comes first, as the higher total.
    await shoots(0, { QuScore: 600, QuXnine: 3 })
    await shoots(1, { QuScore: 600, QuXnine: 2 })
    await shoots(2, { QuScore: 700, QuIrmType: 15 })
    await shoots(3, { QuScore: 601 })
    const { broken } = await store.checkBroken(1)
    expect(broken.map(({ athlete }) => athlete)).toEqual([ids[3], ids[0]])
    expect(broken[1]).toMatchObject({ code: 'FR', category: 'CLS1F', previous: 600, previousX: 2 })

    await shoots(3, { QuScore: 599 })
    await shoots(1, { QuScore: 604 })
    // The dashboard works from the scores as they now are, but isStored stays false until
    // checkBroken has run again.
    const corrected = await store.dashboard(1)
    expect([corrected.broken.map(({ athlete }) => athlete), corrected.isStored]).toEqual([[ids[1], ids[0]], false])
    const checked = await store.checkBroken(1)
    expect([checked.broken, checked.isStored]).toEqual([corrected.broken, true])
    await db.execute('UPDATE Tournament SET ToNumDist = 4')
    expect((await store.checkBroken(1)).broken).toEqual([])
  })
})
