/*
 * Loads a tournament together with its awards config and offers the writes of an awards screen on
 * top of them. Settings and edited ceremonies go through saveService, and the two reducers under
 * "unsaved" lay such changes over the config until they are stored. Presenters, additions and
 * removals call the service directly and wait for its answer. Both ways end in onStored, which
 * shows the config that came back in place of the old one.
 */
import { awardOperations } from '../../core/engine/awards/awards.operations'
import type { AwardSettings, CeremonyPatch } from '../../core/engine/awards/awards.store'
import type { AwardsConfig, Ceremony } from '../../core/engine/awards/ceremonies'
import { followCompetition } from '../../core/ui/competition-screen'
import type { ServiceLocator } from '../../core/ui/services'

/** The settings with changes that are not stored yet. */
function withSettings(config: AwardsConfig, { options, languages, texts }: Partial<AwardSettings>) {
  // Merges slot by slot, so that changing one slot keeps the others of that key: { a: { 2: 'y' } }
  // over { a: { 1: 'o', 2: 'p' } } gives { a: { 1: 'o', 2: 'y' } }.
  const written = Object.entries(texts ?? {}).map(([key, slots]) => [
    key,
    { ...config.texts[key as keyof typeof config.texts], ...slots },
  ])
  return {
    ...config,
    options: { ...config.options, ...options },
    languages: { ...config.languages, ...languages },
    texts: { ...config.texts, ...Object.fromEntries(written) },
  }
}

const withCeremony = (config: AwardsConfig, key: string, patch: Partial<CeremonyPatch>) => ({
  ...config,
  ceremonies: config.ceremonies.map((ceremony) => (ceremony.key === key ? { ...ceremony, ...patch } : ceremony)),
})

export async function createAwardsViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const service = locator.get('repositoryFactory').create('awards')
  const competition = await followCompetition(
    locator,
    async (tournamentId) => {
      const [tournament, config] = await Promise.all([
        tournamentService.getTournamentById(tournamentId),
        service.config(tournamentId),
      ])
      return { tournament, config }
    },
    {
      unsaved: {
        awards: {
          // The previous values in "was" travel with the save but are no settings, so they are
          // taken out before the change is merged.
          saveSettings: ({ config }, _id, { was: _was, ...change }) => ({ config: withSettings(config, change) }),
          updateCeremony: ({ config }, _id, { key, patch }) => ({ config: withCeremony(config, key, patch) }),
        },
      },
    },
  )
  if (!competition) return null
  const { saveService, tournamentId, state, may, show } = competition
  const onStored = (config: AwardsConfig) => show({ config })

  return {
    ...competition,
    printsService: locator.get('printsService'),
    mayWrite: may(awardOperations.saveSettings),
    /** The ceremony that somebody is about to add, while the list around it changes. */
    chosen: { key: '' },

    saveSettings: (change: Partial<AwardSettings>, was: Partial<AwardSettings>, label: string) =>
      saveService.save('awards', 'saveSettings', [tournamentId, { ...change, was }], { label, onStored }),

    /** At once: the numbers of presenters hold only for the stored list. */
    savePresenters: async (awarders: AwardSettings['awarders'], was: AwardSettings['awarders']) =>
      onStored(await service.saveSettings(tournamentId, { awarders, was: { awarders: was } })),

    saveCeremony({ key, name, ...stored }: Ceremony, patch: Partial<CeremonyPatch>) {
      // Collects the old value of just those fields that the patch changes, so the save carries
      // both sides of each one.
      const was = Object.fromEntries(Object.keys(patch).map((field) => [field, stored[field as keyof typeof stored]]))
      return saveService.save('awards', 'updateCeremony', [tournamentId, { key, patch, was: { patch: was } }], {
        label: name,
        onStored,
      })
    },

    async add(keys: readonly string[]) {
      // One after another, so each answer is shown before the next request starts. The loop keeps
      // walking the list it began with, even though onStored replaces the config. If one call
      // fails, the ceremonies before it stay added and the rest are not tried.
      for (const { key, event, finEvent, team } of state.config.available) {
        if (keys.includes(key)) onStored(await service.addCeremony(tournamentId, { event, finEvent, team }))
      }
    },

    remove: async (key: string) => onStored(await service.deleteCeremony(tournamentId, { key })),
  }
}
export type AwardsViewModel = NonNullable<Awaited<ReturnType<typeof createAwardsViewModel>>>
