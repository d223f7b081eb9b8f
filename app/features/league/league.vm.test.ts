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
    i18n: {},
    toastService: { openCompetition() {} },
    featureAccessService: { followCodes() {} },
    pdfExportService: {},
  } as unknown as Partial<Services>)
  const vm = (await createLeagueViewModel(locator))!

  const points = (first: number) => [{ rank: 1, points: first }]
  const grids = (qualification: number, bracket: number) => ({
    qualificationPointsGrid: points(qualification),
    bracketPointsGrid: points(bracket),
  })
  const legs = (...labels: string[]) =>
    normalizeLeagueSettings({ stages: labels.map((label, index) => ({ order: index + 1, label })) }).stages
  // Set behind the view model's back, so the refresh has to follow: the drafts below record these
  // values as the ones they were changed from.
  stored = { ...stored, categoryPointSettings: { S1: grids(5, 5) }, stages: legs('One') }
  await vm.refresh()

  vm.change({ leagueName: 'Open' })
  // This second change starts from the settings with the first one in them, so 'Open' stays.
  vm.change({ categoryPointSettings: { S1: grids(8, 5) }, stages: legs('First') })
  // The colleague's part comes without a refresh, so the view model learns of it only within
  // `save`.
  stored = {
    ...stored,
    masterCode: 'B',
    categoryPointSettings: { S1: grids(5, 6), S2: grids(1, 1) },
    stages: legs('One', 'Two'),
  }
  await vm.save()
  // In S1 the user went from 5 to 8 and the colleague from 5 to 6, each in another grid, which
  // gives 8 and 6.
  expect(stored).toMatchObject({
    leagueName: 'Open',
    masterCode: 'B',
    categoryPointSettings: { S1: grids(8, 6), S2: grids(1, 1) },
    stages: legs('First', 'Two'),
  })
  // The change made during the request put a new draft in place of the sent one, so the save did
  // not delete it.
  expect(vm.settings().leagueName).toBe('Open 2027')

  await vm.save()
  expect(stored.leagueName).toBe('Open 2027')
  expect(vm.isChanged()).toBe(false)
})
