// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { type LeagueSettings, normalizeLeagueSettings } from '../../core/engine/league/league-settings'
import { createServiceLocator } from '../../core/services/locator'
import { createSaveService } from '../../core/services/save.service'
import type { Services } from '../../core/ui/services'
import { createLeagueViewModel } from './league.vm'

test('a save takes along what a colleague has stored, and leaves what is typed meanwhile for the next one', async () => {
  let stored = normalizeLeagueSettings({ leagueName: 'Cup', masterCode: 'A' })
  const saveSettings = vi.fn(async (_id: number, settings: LeagueSettings) => {
    stored = settings
    if (settings.leagueName === 'Open') vm.change({ leagueName: 'Open 2027' })
  })
  const league = { saveSettings, getSettings: async () => ({ settings: stored, teams: [] }) }
  const authService = { getState: () => ({ user: null }) }
  const repositoryFactory = { create: () => league }
  const locator = createServiceLocator<Services>({
    authService,
    repositoryFactory,
    saveService: createSaveService({ repositories: repositoryFactory, authService } as never),
    sessionService: { load: async () => ({ TourId: 1 }) },
    tournamentService: { getTournamentById: async () => ({}), listTournaments: async () => [] },
    ...{ i18n: {}, toastService: { openCompetition() {} }, featureAccessService: {}, pdfExportService: {} },
  } as unknown as Partial<Services>)
  const vm = (await createLeagueViewModel(locator))!

  vm.change({ leagueName: 'Open' })
  stored = { ...stored, masterCode: 'B' }
  await vm.save()
  expect(stored).toMatchObject({ leagueName: 'Open', masterCode: 'B' })
  expect(vm.settings().leagueName).toBe('Open 2027')

  await vm.save()
  expect(stored.leagueName).toBe('Open 2027')
  expect(vm.isChanged()).toBe(false)
})
