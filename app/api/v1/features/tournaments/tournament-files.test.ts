/*
 * Tests how a competition leaves as an `.ianseo` file and comes back, by the same repository that
 * the app uses, with its requests going to a test server on a MySQL database. Competition 7 and
 * one judge are inserted before each test. The tests cover the round trip, which tables the file
 * may name, and the answers to uploads that cannot be read.
 */
import { deflateSync } from 'node:zlib'
import { beforeEach, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../../tests/support/competition'
import { useDatabase } from '../../../../../tests/support/databases'
import { useOpenAccess } from '../../../../../tests/support/open-access'
import { useWebServer } from '../../../../../tests/support/web-server'
import { rowOf } from '../../../../core/db/rows'
import { ownTables } from '../../../../core/db/schema'
import { TournamentInvolved } from '../../../../core/db/schema/competition'
import { insertRow } from '../../../../core/db/statements'
import type { TournamentFile } from '../../../../core/engine/tournament-files/tournament-file'
import { createApiClient } from '../../../../core/http/api-client'
import { readTournamentFile } from '../../../../core/node/tournament-file'
import { createRepositoryFactory } from '../../../../core/repositories/factory'

const db = useDatabase('mysql')
const server = useWebServer(db)
useOpenAccess(db)
/**
 * Without an SQLite client the repository works through the API client, so the HTTP routes are
 * tested along with it.
 */
const tournaments = async () =>
  (await createRepositoryFactory({ apiClient: createApiClient(server), sqliteClient: null })).create('tournament')

beforeEach(async () => {
  await insertCompetition(db, createCompetition({ tournamentId: 7 }))
  const judge = { TiId: 1, TiTournament: 7, TiType: 1, TiCode: '123456A', TiName: 'Weber' }
  await db.transaction([insertRow('TournamentInvolved', rowOf(TournamentInvolved, judge))])
})

test('a competition leaves as a file, which brings another one with its judges as referees', async () => {
  const { exportIanseoTournament, previewIanseoImport, importIanseoTournament } = await tournaments()
  const file = await exportIanseoTournament(7)
  expect(file).toMatchObject({ name: 'TEST7.ianseo', type: 'application/octet-stream' })
  expect(await previewIanseoImport({ file })).toMatchObject({
    sourceCode: 'TEST7',
    targetCode: 'TEST7',
    targetCodeExists: true,
    name: 'Grand Prix du Val de Loire',
    entries: 24,
    confidence: { ruleSet: 'none' },
    warnings: [],
  })
  // The overrides win over the rest: `new-1` beats `targetCode` and is stored as `NEW-1`, while
  // the empty `endDate` counts as not given and leaves the date of the file.
  const overrides = { code: 'new-1', name: 'Revanche', endDate: '' }
  const imported = await importIanseoTournament({ file, targetCode: 'OTHER', overrides, setCurrent: false })
  expect(imported).toMatchObject({ ToCode: 'NEW-1', ToName: 'Revanche', ToWhenTo: '2026-05-16', ToCurrent: 0 })
  expect(imported._import.summary).toMatchObject({ tables: 40, rowsSkipped: 0 })
  // The judge's code has become a user whose rights reach only the new competition, by its code
  // `NEW-1`.
  const referees = "SELECT AclUFPattern FROM AclUserFeatures WHERE AclUFUser = '123456A'"
  expect(await db.query(referees)).toEqual([{ AclUFPattern: 'NEW-1' }])
})

test('the file names no table that Ianseo does not know, unless ties were decided', async () => {
  const { exportIanseoTournament } = await tournaments()
  // Lists the server's own tables among those that the file names.
  const ownIn = async () => {
    const { bytes } = await exportIanseoTournament(7)
    const { tables } = readTournamentFile(bytes, false) as TournamentFile
    return Object.keys(tables).filter((table) => table in ownTables)
  }
  const [archer] = await db.query<{ EnId: number }>('SELECT EnId FROM Entries WHERE EnTournament = 7')
  const { EnId } = archer!
  const gate = { GaTournament: 7, GaEntry: EnId, GaDateTime: '2026-05-16 11:00:00', GaDirection: 1 }
  // A passage through a gate is stored in an own table, so there is something that the export has
  // to leave out.
  await db.transaction([insertRow('MwGates', { ...gate, GaZone: 0 })])
  expect(await ownIn()).toEqual([])
  // The decision of a tie is the exception: without it, the ranking could not be told from the
  // file.
  await db.transaction([insertRow('QuTieBreakExtra', { QuId: EnId, QuTbClosest: 1 })])
  expect(await ownIn()).toEqual(['QuTieBreakExtra'])
})

// Each row gets one step further: no file at all, an empty one, text that is not compressed, and
// compressed text that unpacks to an empty PHP array and so holds no competition.
test.each([
  [400, 'Missing uploaded file', undefined],
  [500, 'Unable to read uploaded file', ''],
  [500, 'Unable to decode the provided Ianseo file', 'a:0:{}'],
  [500, 'Invalid Ianseo tournament file', deflateSync('a:0:{}')],
])('%i "%s" is answered to %j', async (status, message, content) => {
  const body = new FormData()
  // An empty string still sends a file, of zero bytes; only `undefined` leaves the field out.
  if (content !== undefined) body.set('file', new File([content as BlobPart], 'x.ianseo'))
  const response = await server.fetch('/api/v1/tournaments/import/ianseo', { method: 'POST', body })
  expect([response.status, (await response.json()).error.message]).toEqual([status, message])
})
