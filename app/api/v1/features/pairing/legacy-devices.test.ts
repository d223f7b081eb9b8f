/*
 * Builds the old token and team tables by hand, fills them, and then asks the current stores what
 * they make of the rows. It runs once per database dialect, and ends by checking that access which
 * is withdrawn later stays withdrawn.
 */
import { describe, expect, test } from 'vitest'
import { DIALECTS, useDatabase } from '../../../../../tests/support/databases'
import { sha256 } from '../auth/passwords'
import { createRolesStore } from '../roles/roles.store'
import { createAppTokensStore } from './app-tokens.store'
import { timeIn } from './device-records.store'

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)

  test('devices and teams of earlier versions are taken over once', async () => {
    const now = timeIn(0)
    const [tokens, roles] = [createAppTokensStore(db), createRolesStore(db)]
    for (const sql of [
      `CREATE TABLE MwAppTokens (TokId VARCHAR(32), TokHash VARCHAR(64), TokUser VARCHAR(16), TokLabel VARCHAR(100),
         TokCreatedAt DATETIME, TokLastUsedAt DATETIME, TokRevokedAt DATETIME)`,
      `INSERT INTO MwAppTokens VALUES
         ('0123456789abcdef0', '${sha256('kept')}', 'ANNA', 'Phone', '${now}', NULL, NULL),
         ('1123456789abcdef0', '${sha256('revoked')}', 'ANNA', 'Phone', '${now}', '${now}', '${now}')`,
      'CREATE TABLE MwAppTeam (TeamUser VARCHAR(16), TeamRoles VARCHAR(100))',
      "INSERT INTO MwAppTeam VALUES ('ANNA', 'manager,bar'), ('BERTA', 'bar'), ('', 'manager')",
    ]) {
      await db.execute(sql)
    }
    expect([await tokens.resolve('kept'), await tokens.resolve('revoked')]).toEqual(['ANNA', undefined])
    // Of 'manager,bar' only organizer comes out, held for tournamentId 0; BERTA, who has just
    // 'bar', is still listed as managed, and the row without a user is not.
    expect(await roles.assignmentsFor('ANNA')).toMatchObject([{ tournamentId: 0, roles: ['organizer'] }])
    expect(await roles.managedUsernames()).toEqual(['ANNA', 'BERTA'])

    await tokens.revokeUser('ANNA')
    await roles.forget('ANNA')
    // The old rows still lie in their tables here, so a second takeover would bring both back.
    expect([await tokens.resolve('kept'), await roles.assignmentsFor('ANNA')]).toEqual([undefined, []])
  })
})
