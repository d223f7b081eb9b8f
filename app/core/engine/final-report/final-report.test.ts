/*
 * Tests the stored form of answers by itself, then the store against a database of each dialect.
 * Before each test, a field competition and five questions are inserted, which differ in kind and
 * in the categories that they concern. The tests then cover which questions are asked, judges who
 * write at once, and line ends.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { rowOf } from '../../db/rows'
import { FinalReportQ } from '../../db/schema/ceremonies'
import { insertRows } from '../../db/statements'
import { createFinalReportStore } from './final-report.store'
import { storedAnswer } from './questions'

// Only kind 4 is split, trimmed and freed of empty parts; a text keeps its last line break. A lone
// dash means no answer, except for kind 4, where it may be a choice.
test.each([
  [0, '-', ''],
  [1, 'Rain - and wind\n', 'Rain - and wind\n'],
  [3, 'A|B', 'A|B'],
  [4, ['Rain ', '', 'Wind'], 'Rain|Wind'],
  [4, '-', '-'],
  [4, [], ''],
])('to a question of kind %i, %j is stored as %j', (type, answer, stored) => {
  expect(storedAnswer(type, answer)).toBe(stored)
})

/**
 * Categories are single bits, so a question can concern several: 4 | 2 is 6, and 6 & 4 is above 0.
 */
const FIELD = 4
const INDOOR = 2

describe.each(DIALECTS)('the final report on %s', (dialect) => {
  const db = useDatabase(dialect)
  const store = createFinalReportStore(db)
  const answers = async () =>
    Object.fromEntries((await store.report(1)).questions.map(({ id, answer }) => [id, answer]))

  beforeEach(async () => {
    const competition = createCompetition({ archers: 4, individualEvents: 1, teamEvents: 0 })
    Object.assign(competition.Tournament[0]!, { ToCategory: FIELD })
    await insertCompetition(db, competition)
    // B is a heading, C1 concerns another category and C2 none at all. The empty part in the
    // options of B2 must vanish on reading.
    const question = (FrqId: string, FrqType: number, FrqStatus: number, FrqOptions = '') =>
      rowOf(FinalReportQ, { FrqId, FrqType, FrqStatus, FrqOptions, FrqQuestion: `Question ${FrqId}` })
    const questions = [
      question('B', -1, FIELD),
      question('B2', 4, FIELD | INDOOR, 'Rain||Wind'),
      question('B10', 1, FIELD),
      question('C1', 0, INDOOR),
      question('C2', 0, 0),
    ]
    await db.transaction(insertRows('FinalReportQ', questions))
  })

  test('asks what concerns the competition, and answers nothing else', async () => {
    const { questions } = await store.save(1, { answers: { B: 'x', B2: ['Rain', 'Wind'], C1: 'x', C2: 'x' } })
    // Ids are sorted as texts, which puts B10 before B2. The `x` for B is ignored, as it is for C1
    // and C2.
    expect(questions.map(({ id, options, answer }) => [id, options, answer])).toEqual([
      ['B', [], ''],
      ['B10', [], ''],
      ['B2', ['Rain', 'Wind'], 'Rain|Wind'],
    ])
    expect(await db.query('SELECT FraQuestion FROM FinalReportA')).toEqual([{ FraQuestion: 'B2' }])
    expect(await store.report(99)).toEqual({ questions: [] })
  })

  test('keeps the answers of two judges who write at once, and the first one to the same question', async () => {
    const before = { answers: { B2: '', B10: '' } }
    // The check covers the questions that a save names, so the second one passes although the
    // report has changed since it was read.
    await Promise.all([
      store.save(1, { answers: { B2: ['Rain'] }, was: { answers: { B2: '' } } }),
      store.save(1, { answers: { B10: 'Calm' }, was: { answers: { B10: '' } } }),
    ])
    // This judge still believes B2 to be empty, while Rain is stored. The whole save is refused
    // and Wind is not written.
    const late = store.save(1, { answers: { B2: ['Wind'], B10: 'Calm' }, was: before })
    await expect(late).rejects.toMatchObject({ code: 'CHANGED_MEANWHILE', stored: { answers: { B2: 'Rain' } } })
    expect(await answers()).toMatchObject({ B2: 'Rain', B10: 'Calm' })
  })

  test('takes a text with the line ends of Ianseo for the one that its reader has seen', async () => {
    // Written past the store, since the line ends have to be in the table as a form sends them.
    // The reader sees `\n` and sends that back as `was`, which must not count as a change by
    // somebody else.
    await db.execute('INSERT INTO FinalReportA VALUES (?, ?, ?)', ['B10', 1, 'Rain\r\nWind'])
    const was = { answers: { B10: (await answers()).B10! } }
    await store.save(1, { answers: { B10: 'Rain\nWind\nSun' }, was })
    expect((await answers()).B10).toBe('Rain\nWind\nSun')
  })
})
