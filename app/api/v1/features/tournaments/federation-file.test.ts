/*
 * Tests the export of results for the French federation over HTTP: first the refusals, then the
 * file with its headers. The order of the test matters, as the judge without whom the export is
 * refused is added only halfway.
 */
import { expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../../tests/support/competition'
import { useDatabase } from '../../../../../tests/support/databases'
import { useOpenAccess } from '../../../../../tests/support/open-access'
import { useWebServer } from '../../../../../tests/support/web-server'
import { rowOf } from '../../../../core/db/rows'
import { TournamentInvolved } from '../../../../core/db/schema/competition'
import { insertRow } from '../../../../core/db/statements'

const db = useDatabase('sqlite')
const { fetch } = useWebServer(db)
useOpenAccess(db)

const ask = (query: string, id = 1) => fetch(`/api/v1/tournaments/${id}/export/ffta-results${query}`)

test('the federation’s file tells in its headers how many archers it has', async () => {
  const competition = createCompetition()
  // One archer loses his score and his arrows, so he has to be counted as skipped: 23 exported and
  // 1 without a score.
  Object.assign(competition.Qualifications[0]!, { QuScore: 0, QuD1Arrowstring: '' })
  await insertCompetition(db, competition)
  // The last of these asks for a valid level and competition, so only the judge is lacking, which
  // is a 422 and not a 400.
  const refusals = [await ask('?lev='), await ask('?lev=X'), await ask('?lev=S', 0), await ask('?lev=S')]
  expect(await Promise.all(refusals.map(async (answer) => [answer.status, (await answer.json()).error]))).toEqual([
    [400, { code: 'BAD_REQUEST', message: 'Invalid competition level' }],
    [400, { code: 'BAD_REQUEST', message: 'Invalid competition level' }],
    [400, { code: 'BAD_REQUEST', message: 'Invalid tournament id' }],
    [422, { code: 'MISSING_RESPONSIBLE_JUDGE', message: 'A responsible judge is required to export FFTA results.' }],
  ])

  const judge = rowOf(TournamentInvolved, { TiId: 1, TiTournament: 1, TiType: 5, TiCode: '123456A' })
  await db.transaction([insertRow('TournamentInvolved', judge)])
  // The level arrives as a blank and a small `s`, and has to be understood as `S`.
  const answer = await ask('?lev=%20s')
  expect(Object.fromEntries(answer.headers)).toMatchObject({
    'content-type': 'application/octet-stream',
    'content-disposition': expect.stringContaining('attachment; filename="AT0000000.txt"'),
    'x-ffta-export-exported-count': '23',
    'x-ffta-export-skipped-no-score-count': '1',
  })
  expect(await answer.text()).toMatch(/^VERSION : \tMarwen.ffta-export\t\r\nRARBITRES\t123456A\r\n/)
})
