import { expect, test } from 'vitest'
import { useDatabase } from '../../../../../tests/support/databases'
import { useOpenAccess } from '../../../../../tests/support/open-access'
import { useWebServer } from '../../../../../tests/support/web-server'

const db = useDatabase('sqlite')
const { send } = useWebServer(db)
useOpenAccess(db)

const body = {
  code: 'CUP26',
  name: 'Coupe',
  start_date: '2026-05-16',
  end_date: '2026-05-16',
  organizer_code: 'LOCAL',
  organizer_descr: 'Arc Club',
}

test.each([
  ['/tournaments', {}, { ToTypeSubRule: 'SetFRTAE-Valides', ToNumDist: 2 }, 0],
  ['/tournaments/create-from-rule-pack', { template_code: 'SetFrBeursault' }, { ToTypeSubRule: 'SetFrBeursault' }, 1],
  ['/tournaments/create-from-rule-pack', { rulePack: { tables: {} } }, { ToGolds: '10+X' }, 0],
])('POST %s with %j creates a competition', async (path, rules, created, sessions) => {
  expect(await send('POST', path, { ...body, ...rules })).toMatchObject({ status: 200, data: { ToId: 1, ...created } })
  expect(await db.query('SELECT SesTournament FROM Session')).toHaveLength(sessions)
})

test('a file that is no rule set is not looked for', async () => {
  const answer = await send('POST', '/tournaments/create-from-rule-pack', { ...body, template_code: '../../package' })
  expect(answer).toMatchObject({ status: 400, error: { message: 'Missing rule template' } })
})
