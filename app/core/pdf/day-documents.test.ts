/*
 * Prints documents from a small competition in the database and checks the texts that end up in
 * the PDF. Each test inserts its competition, changed in memory beforehand where needed, and may
 * then move its finals on through the bracket store. The helper for printing reads the day afresh
 * each time, so it shows the state at the moment of the call.
 */
import { expect, test } from 'vitest'
import { type Competition, createCompetition, insertCompetition } from '../../../tests/support/competition'
import { useDatabase } from '../../../tests/support/databases'
import { english } from '../../../tests/support/document-context'
import { textsOf } from '../../../tests/support/pdf-text'
import { rowOf } from '../db/rows'
import { FinSchedule } from '../db/schema/finals'
import { insertRows } from '../db/statements'
import { createDayStore } from '../engine/day/day.store'
import { createBracketStore } from '../engine/finals/bracket.store'
import { PRINT_DEFAULTS, type PrintOptions } from '../prints/print-options'
import { type DocumentId, describePrintout } from './day-documents'
import { drawDocument } from './library/draw-document'

const db = useDatabase('sqlite')

/**
 * The change is made to the rows before they are inserted. What reads them later counts on the
 * competition having the id 1.
 */
async function insert(archers: number, change: (competition: Competition) => void = () => {}) {
  const competition = createCompetition({ archers, individualEvents: 2, teamEvents: 1 })
  change(competition)
  await insertCompetition(db, competition)
}

/** The texts of a printout, from one of them on. */
async function print(id: DocumentId, from = '', options: Partial<PrintOptions> = {}) {
  const day = await createDayStore(db).readPrinted(1, {})
  const description = describePrintout(id, day, { ...PRINT_DEFAULTS, ...options }, english.t)
  const texts = (await textsOf(await drawDocument(description))).flat()
  // Where `from` is not among the texts, indexOf gives -1 and just the last text is left, so a
  // wrong heading shows up as a failed expectation.
  return texts.slice(from ? texts.indexOf(from) : 0)
}

test('the start list names empty targets where that is asked, and last who has none', async () => {
  // Target 0 stands for none and gets no letter.
  const move = (row: object, QuTarget: number) =>
    Object.assign(row, { QuTarget, QuLetter: QuTarget ? 'A' : '', QuTargetNo: '' })
  // Targets 1 and 3 are taken and 2 is left free between them, while the third archer has no
  // target.
  await insert(3, ({ Qualifications: [first, second, third] }) => {
    move(first!, 1)
    move(second!, 3)
    move(third!, 0)
  })
  const list = await print('start-list', 'Session 1 · Départ 1', { showEmpty: true })
  expect(list.slice(1, 2)).toEqual(['2 targets'])
  const empty = list.indexOf('2')
  // The free target fills a whole row: its number, the word, and a dash in each of the three other
  // columns.
  expect(list.slice(empty, empty + 5)).toEqual(['2', 'empty', '—', '—', '—'])
  expect(list[list.indexOf('3') + 1]).toMatch(/^A\s+\S/)
  expect(list.slice(-8)).toContain('—')
  // The same competition without the option: the row for target 2 has to go.
  expect(await print('start-list', 'Session 1 · Départ 1')).not.toContain('empty')
})

test('a ranking marks who is out, and the archers whose scores a team leaves out', async () => {
  await insert(24, ({ Qualifications }) => Object.assign(Qualifications[0]!, { QuIrmType: 15 }))
  const ranking = await print('event-rankings', 'Individual event')
  expect(ranking.slice(1, 7)).toEqual(['Rank', 'Archer', 'Club', 'Score', '10+X', 'X'])
  expect(ranking).toContain('DSQ')
  const teams = await print('event-rankings', 'Team event', { team: true })
  // A score that does not count is printed with a star right behind it, such as "540*", and the
  // note below explains the star.
  expect(teams.filter((text) => /^\d+\*$/.test(text))).not.toEqual([])
  expect(teams.join(' ')).toContain('* Score not counted in the team total')
})

test('the finals schedule tells a bye from a match that waits', async () => {
  await insert(12)
  const bracket = createBracketStore(db)
  await bracket.setPhase(1, 'CLS1F', { phase: 4, shotMatches: 0 })
  await bracket.shootOff(1, 'CLS1F')
  const at = { FSTournament: 1, FSEvent: 'CLS1F', FSScheduledDate: '2026-05-17' }
  // The times come from the match numbers: match 8 is at 18:00 and match 4 at 14:00, so the later
  // one is inserted first.
  const planned = [8, 4].map((FSMatchNo) =>
    rowOf(FinSchedule, { ...at, FSMatchNo, FSScheduledTime: `1${FSMatchNo}:00` }),
  )
  await db.transaction(insertRows('FinSchedule', planned))
  const schedule = await print('finals-schedule', '2026-05-17')
  // Exactly two lines may have a dash between spaces, and their order counts, too: the open match
  // comes before the bye.
  expect(schedule.filter((text) => text.includes('  —  ') || / — /.test(text))).toEqual([
    expect.stringMatching(/to be decided$/),
    expect.stringMatching(/bye$/),
  ])
})

test('brackets are printed once somebody plays in them', async () => {
  await insert(24)
  const brackets = createBracketStore(db)
  for (const code of ['CLS1F', 'CLS1H']) await brackets.shootOff(1, code)
  // Both events were drawn up alike, so it is the reset alone that has to keep the second one out
  // of both printouts.
  await brackets.reset(1, 'CLS1H', { shotMatches: 0 })
  const printed = (await print('brackets')).concat(await print('match-cards', '', { phase: 'all' }))
  expect(printed.join(' ')).toContain('Arc classique Senior 1 Femme')
  expect(printed.join(' ')).not.toContain('Arc classique Senior 1 Homme')
})
