/*
 * Writes a file by hand whose key starts with the token's hash, then checks that looking up the
 * card still finds its arrows.
 */
import { join } from 'node:path'
import Sqlite from 'better-sqlite3'
import { expect, test } from 'vitest'
import { useFolder } from '../../../../../tests/support/folder'
import type { Databases } from '../../config/databases'
import { createLog } from '../../lib/log'
import { sha256 } from '../auth/passwords'
import { toldOf } from './told-cards'

const folder = useFolder()

test('what phones were told by the release before is still known', () => {
  // The file must exist before the first lookup, since keys are rearranged when it is opened.
  const file = new Sqlite(join(folder, 'told-cards.sqlite'))
  file.exec('CREATE TABLE Told (Card TEXT PRIMARY KEY, Arrows TEXT NOT NULL)')
  file.prepare('INSERT INTO Told VALUES (?, ?)').run(`${sha256('mwapp_1')},30001,1`, '9,8')
  file.close()
  const asking = {
    headers: { authorization: 'Bearer mwapp_1' },
    databases: { folder } as Databases,
    log: createLog(join(folder, 'log')),
  }
  // Distance 2 was not stored, so it must stay unknown.
  expect([toldOf(asking, 30_001, 1), toldOf(asking, 30_001, 2)]).toEqual([['9', '8'], undefined])
})
