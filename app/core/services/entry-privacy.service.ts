import { optedOutEntries } from '../engine/registrations/entry-privacy'
import type { SettingsRepository } from '../repositories/contracts'

/** Knows who opposes the publication of results. */
export const createEntryPrivacyService = ({
  entryPrivacyRepository,
}: {
  entryPrivacyRepository: Pick<SettingsRepository, 'getAllSettings'>
}) => ({
  getOptedOutEntryIds: async (tournamentId: number) =>
    optedOutEntries(await entryPrivacyRepository.getAllSettings(tournamentId)),
})
export type EntryPrivacyService = ReturnType<typeof createEntryPrivacyService>
