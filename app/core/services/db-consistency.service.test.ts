import { expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { useDatabase } from '../../../tests/support/databases'
import { createDbConsistencyService } from './db-consistency.service'

const db = useDatabase('sqlite')
const run = () => createDbConsistencyService({ sqliteClient: db }).runCheck()
const findings = async () => {
  const found = (await run()).checks.filter(({ count, status }) => count || status === 'skipped')
  return Object.fromEntries(found.map(({ id, count, status }) => [id, count || status]))
}

test('a sound database is clean, also where archers shoot on shared faces', async () => {
  await insertCompetition(db, createCompetition({ archers: 4 }))
  await db.execute('UPDATE TargetFaces SET TfTournament = 0')
  expect(await run()).toMatchObject({
    ok: true,
    readOnly: true,
    summary: { status: 'clean', issueCount: 0, checkedRelations: 14, skippedChecks: 0 },
    foreignKeys: { count: 0, issues: [] },
  })
})

test('what was lost is counted once, with ten rows of it at most', async () => {
  await insertCompetition(db, createCompetition({ archers: 24 }))
  await db.execute('DELETE FROM Entries WHERE EnId > 10002')
  await db.execute('UPDATE Entries SET EnCountry = 9 WHERE EnId = 10001')
  await db.execute('DROP TABLE Session')
  expect(await findings()).toEqual({
    'entries.country': 1,
    'qualifications.entry': 22,
    'qualifications.session': 'skipped',
    'available_target.session': 'skipped',
  })
  const { summary, checks } = await run()
  expect(summary).toMatchObject({ status: 'issues', issueCount: 23, orphanCount: 22, brokenRelationCount: 1 })
  expect(checks.find(({ id }) => id === 'qualifications.entry')?.samples).toHaveLength(10)
  expect(checks.find(({ id }) => id === 'entries.country')?.samples).toMatchObject([{ id: 10001, missingCountryId: 9 }])
})

test('the web has no such database', async () => {
  expect(await createDbConsistencyService({ sqliteClient: null }).runCheck()).toMatchObject({
    ok: false,
    summary: { status: 'unsupported', issueCount: 0, checkedRelations: 0, skippedChecks: 14 },
  })
})
