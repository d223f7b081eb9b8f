/*
 * Checks how a new competition is put together from a rule set, the settings and the caller's
 * fields. The collaborators are fakes that log their calls into one list, so the tests can compare
 * the order of creating, copying logos and selecting as well as the values passed.
 */
import { expect, test, vi } from 'vitest'
import { DEFAULT_SETTINGS } from '../engine/settings/settings'
import { createCreationService, normalizeCreateCode } from './creation.service'

const LOGO = 'data:image/png;base64,iVBORw0KGgo='
const SET = {
  Tournament: { ToType: 3, ToTypeName: 'Type_70m Round', ToIocCode: 'ITA' },
  Sessions: [{ SesTar4Session: 12 }],
}

function setUp(settings = {}) {
  const steps: unknown[][] = []
  const failure = vi.fn()
  const service = createCreationService({
    i18n: { t: (_key, _variables, fallback = _variables) => String(fallback) },
    toastService: { error: failure },
    settingsService: {
      getSettings: () => ({ ...DEFAULT_SETTINGS, ...settings }),
      getLogos: async () => ({ ...DEFAULT_SETTINGS, ...settings }),
    },
    sessionService: { save: async (selection) => void steps.push(['select', selection]) as never },
    tournamentService: {
      createFromRulePack: async (fields) => {
        steps.push(['create', fields])
        return { ToId: 5, ToCode: fields.code } as never
      },
      async uploadTournamentLogo(id, slot) {
        // Logged before the throw, so a failed upload still shows among the steps.
        steps.push(['logo', id, slot])
        if (slot === 'R') throw new Error('No room')
        return { ok: true, slot }
      },
    },
  })
  return { service, steps, failure }
}

test('a competition starts with what its organiser has chosen for all of them, and is selected', async () => {
  const settings = { organizerName: ' Arc Club ', organizerCode: '1345678', brandingLogoLeft: LOGO }
  const { service, steps } = setUp(settings)
  // The code loses its hyphen and gains capitals, CUP26. With a start date but no end date, the
  // competition lasts that one day instead of ending with the next weekend.
  const competition = { code: 'cup-26', label: 'TAE', startDate: '2026-05-16', location: 'Orléans' }
  await service.createFromRawSet(SET, competition)
  // The length of the list counts too: a logo step for an unset slot would fail the test.
  expect(steps).toMatchObject([
    [
      'create',
      {
        code: 'CUP26',
        name: 'TAE',
        start_date: '2026-05-16',
        end_date: '2026-05-16',
        location: 'Orléans',
        organizer_descr: 'Arc Club',
        organizer_code: '1345678',
        country: 'ITA',
        targets_per_session: 12,
        archers_per_target: 4,
        ruleTemplate: { tables: { Sessions: { length: 1 } } },
      },
    ],
    ['logo', 5, 'L'],
    ['select', { selectedTournamentId: 5, selectedTournamentCode: 'CUP26' }],
  ])
})

test('it stands and is selected even where a logo cannot be copied', async () => {
  // Slot R fails first and ends the copying, so B is never tried and only one logo step is logged.
  const { service, steps, failure } = setUp({ brandingLogoRight: LOGO, brandingLogoBottom: LOGO })
  await service.createFromRawSet(SET)
  expect(steps.map(([step]) => step)).toEqual(['create', 'logo', 'select'])
  expect(failure).toHaveBeenCalledWith(new Error('No room'))
})

test('its clock is that of its first day', () => {
  const offset = (day: string) => setUp().service.getCreateDefaults(day).timezone
  // January and July differ only where the machine's zone changes its clocks, so the comparison
  // holds in whatever zone the tests run.
  const shift = (month: number) => new Date(2026, month, 1).getTimezoneOffset()
  expect(offset('2026-01-15') === offset('2026-07-15')).toBe(shift(0) === shift(6))
  expect(setUp({ timezone: '+04:00' }).service.getCreateDefaults('2026-07-15').timezone).toBe('+04:00')
})

// Empty, nine characters where eight are allowed, and empty once the hyphen is removed.
test.each(['', '123456789', '-'])('%j is no code, and gives way to a new one', (given) => {
  expect(normalizeCreateCode(given)).toMatch(/^[A-Z0-9]{8}$/)
})
