/*
 * Tests that competitions are created by HTTP with the rules they should get: the default ones, a
 * rule set named by its file, a template in the request, or a pack from another program. Each
 * answer is compared with the new competition's row, and the tables behind it are read from an
 * SQLite database.
 */
import { expect, test } from 'vitest'
import { useDatabase } from '../../../../../tests/support/databases'
import { useOpenAccess } from '../../../../../tests/support/open-access'
import { useWebServer } from '../../../../../tests/support/web-server'
import { createTournamentStore } from '../../../../core/engine/tournaments/tournament.store'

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

// The `rulePack` of the last row has `tables`, so `templateIn` takes it as a finished template and
// does not translate it. The number at the end counts the sessions that the rules bring: only the
// Beursault set has one.
test.each([
  ['/tournaments', {}, { ToTypeSubRule: 'SetFRTAE-Valides', ToNumDist: 2 }, 0],
  ['/tournaments/create-from-rule-pack', { template_code: 'SetFrBeursault' }, { ToTypeSubRule: 'SetFrBeursault' }, 1],
  ['/tournaments/create-from-rule-pack', { rulePack: { tables: {} } }, { ToGolds: '10+X' }, 0],
])('POST %s with %j creates a competition', async (path, rules, created, sessions) => {
  expect(await send('POST', path, { ...body, ...rules })).toMatchObject({ status: 200, data: { ToId: 1, ...created } })
  expect(await db.query('SELECT SesTournament FROM Session')).toHaveLength(sessions)
})

// The name is compared with the files of the catalogue and is not joined to a path, so
// `../../package` matches none, even with `.json` added.
test('a file that is no rule set is not looked for', async () => {
  const answer = await send('POST', '/tournaments/create-from-rule-pack', { ...body, template_code: '../../package' })
  expect(answer).toMatchObject({ status: 400, error: { message: 'Missing rule template' } })
})

// This pack has neither `tables` nor `tournamentPatch`, so `templateForCreation` has to build the
// tables from it.
test('other programs describe the rules without Ianseo’s tables', async () => {
  const rulePack = {
    pack: { tournamentTypeId: 3, tournamentTypeCode: '70m Round', ruleName: 'Club' },
    formats: { config: { numDistances: 1, teams: '0', mixed: true }, series: [{ ends: 6, arrowsPerEnd: 6 }] },
    classes: [{ code: 'SM', gender: 'H' }, { code: 'SX' }],
    equipment: { divisions: [{ id: 'recurve' }, { id: 'COMPOUND' }, { id: 'BAREBOW' }] },
    eligibilityRules: [
      {
        classIds: ['SM', 'SX'],
        divisionIds: ['recurve', 'COMPOUND'],
        distanceIds: ['DIST_70M'],
        targetFaceIds: ['FACE_122'],
      },
    ],
  }
  const answer = await send('POST', '/tournaments/create-from-rule-pack', { ...body, rulePack })
  expect(answer).toMatchObject({ status: 200, data: { ToType: 3, ToTypeSubRule: 'Club', ToElabTeam: 0, ToDouble: 1 } })
  // Two classes times two divisions give the four rows of `EventClass`. `BAREBOW` is in no
  // eligibility rule, so it gets no division, and `SX` without a gender gets -1.
  const tables = await createTournamentStore(db).getRuleTables(1)
  expect(tables).toMatchObject({
    Classes: [
      { ClId: 'SM', ClSex: 0, ClDivisionsAllowed: 'CL,CO' },
      { ClId: 'SX', ClSex: -1 },
    ],
    Divisions: [{ DivId: 'CL' }, { DivId: 'CO' }],
    TargetFaces: [{ TfClasses: '%SM', TfT1: 5, TfW1: 122, TfT2: 0 }, { TfClasses: '%SX' }],
    TournamentDistances: [{ TdClasses: '%SM', TdType: 3, Td1: '70m-1', TdDist1: 70 }, { TdClasses: '%SX' }],
    DistanceInformation: [{ DiSession: 1, DiDistance: 1, DiEnds: 6, DiArrows: 6 }],
    Events: [{ EvCode: 'Q001CL', EvNumQualified: 2, EvTargetSize: 122, EvDistance: '70' }, { EvCode: 'Q002CO' }],
    EventClass: [{ EcDivision: 'CL' }, { EcDivision: 'CL' }, { EcDivision: 'CO' }, { EcDivision: 'CO' }],
    Session: [{ SesName: 'Qualification 1', SesDtStart: '2026-05-16 14:00:00' }],
  })
})
