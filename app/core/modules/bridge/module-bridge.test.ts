// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import { createI18n } from '../../i18n/i18n'
import { createModuleBridgeContext, type ModuleServices } from './module-bridge'

/**
 * Archer 1 shoots in two sessions, so three rows make two entries, his first row standing for him.
 * Two rows share a target; the blank one is counted under 000.
 */
const rows = [
  { EnId: 1, QuSession: 1, QuTargetNo: '10001A' },
  { EnId: 1, QuSession: 2, QuTargetNo: '' },
  { EnId: 2, QuSession: 1, QuTargetNo: '10001A' },
]
const judge = (typeId: number, typeDescription: string, lastName: string) => ({
  id: typeId,
  typeId,
  typeDescription,
  lastName,
  firstName: '',
})
/**
 * One for each way to a role: type 5 outranks its own description, an empty description becomes
 * Judge, and any other is kept as it is.
 */
const allJudges = [judge(5, 'Chairperson', 'Roux'), judge(1, '', 'Blanc'), judge(20, 'Deputy', 'Vert')]
const stored: Record<string, string> = {}
/**
 * load hands out this same object, so a changed id reaches a bridge that already exists.
 */
const session = { selectedTournamentId: 7 as number | string }

const services = {
  i18n: createI18n(),
  toastService: {},
  featureAccessService: { canAccessFeature: (feature: string) => feature === 'quizzes', canAsk: vi.fn(() => true) },
  sessionService: { load: async () => session },
  tournamentService: {
    getTournamentById: async (ToId: number) => ({ ToId }),
    getRuleTables: async () => ({}),
    listTournaments: async () => [],
    getJudges: async () => ({ allJudges }),
  },
  resultsService: { list: async () => rows },
  creationService: { createFromRawSet: vi.fn() },
  repositoryFactory: {
    // Adds the store's name to the value, so that a later read shows which store the bridge wrote
    // to.
    settingsOf: (name: string) => ({
      getAllSettings: async () => stored,
      setSetting: async (key: string, value: string) => void Object.assign(stored, { [key]: `${value} of ${name}` }),
    }),
  },
} as unknown as ModuleServices
const bridge = () => createModuleBridgeContext({ moduleId: 'quiz', ...services })

beforeEach(() => Object.assign(session, { selectedTournamentId: 7 }))

test('reads the selected competition as others’ modules count on it', async () => {
  const { data } = bridge()
  expect(await data.tournament.getCurrent()).toEqual({ ToId: 7 })
  expect(await data.entries.list({}, { moduleId: 'quiz' })).toEqual([rows[0], rows[2]])
  expect(await data.scores.readQualificationScores()).toEqual(rows)
  expect((await data.officials.list()).map(({ name, role }) => [name, role])).toEqual([
    ['Roux', 'Responsible Judge'],
    ['Blanc', 'Judge'],
    ['Vert', 'Deputy'],
  ])
  expect((await data.targets.list()).map(({ target, archers }) => [target, archers.length])).toEqual([
    ['10001A', 2],
    ['000', 1],
  ])
  await expect(data.request('scan')).rejects.toThrow('No marwen implementation for action: scan')

  // The bridge is still the same one: it looks up the selection at each call, and without an id it
  // gives null or an empty list.
  session.selectedTournamentId = ''
  expect(await data.tournament.getCurrent()).toBe(null)
  expect(await data.entries.list()).toEqual([])
  expect(await data.officials.list()).toEqual([])
})

test('keeps what a module stores, and gives it only what its user may do', async () => {
  const { settings, services: own, acl, data } = bridge()
  expect(await settings.get('best')).toBe(null)
  expect(await settings.get('best', 'none')).toBe('none')
  expect(await settings.set('best', 3)).toBe(3)
  expect(await settings.get('best')).toBe('3 of modules:quiz')
  own.register('quiz.vm', 'vm')
  expect([own.get('quiz.vm'), own.get('other')]).toEqual(['vm', null])
  expect(await acl.getAccess({ id: 'quizzes' })).toBe('write')
  // A subFeature takes precedence over the id, so access to quizzes does not help here.
  expect(await acl.getAccess({ id: 'quizzes', access: { subFeature: 'other' } })).toBe('none')

  expect(data.tournament.createFromRawSet).toBeTypeOf('function')
  // The right is asked while a bridge is built, so the refusal has to be set before the next
  // bridge() and leaves the one above as it was.
  vi.mocked(services.featureAccessService.canAsk).mockReturnValueOnce(false)
  expect(bridge().data.tournament).not.toHaveProperty('createFromRawSet')
})

test('opens a printout with the parameters that have a value', () => {
  const open = vi.spyOn(window, 'open').mockReturnValue(null)
  const { prints } = bridge().ianseo
  prints.open({ label: 'No path' })
  // The a of the parameters replaces the one in the path, the list gives one ev for each value,
  // and the empty x of the call removes the printout's own y.
  prints.open({ path: './Ranking.php?a=1', params: { a: 2, x: 'y' } }, { ev: ['CL', 'CO'], x: '' })
  expect(open.mock.calls.map(([address, target]) => [String(address), target])).toEqual([
    ['http://localhost:3000/Ranking.php?a=2&ev=CL&ev=CO', 'PrintOut'],
  ])
})
