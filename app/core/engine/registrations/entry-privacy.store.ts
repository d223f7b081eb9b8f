import type { Database, Statement } from '../../db/database'
import { deleteRows, upsertRow } from '../../db/statements'
import { createSettingsStore } from '../settings/settings.store'
import { optedOutEntries, optOutParameter, PRIVACY_MODULE } from './entry-privacy'

/** The entries of those who oppose the publication of results. */
export const readOptedOutEntries = async (db: Database, tournamentId: number): Promise<Set<number>> =>
  optedOutEntries(await createSettingsStore(db, PRIVACY_MODULE, tournamentId).getAllSettings())

const keyOf = (tournamentId: number, entryId: number) => ({
  MpModule: PRIVACY_MODULE,
  MpParameter: optOutParameter(entryId),
  MpTournament: tournamentId,
})

export function publicationChoice(db: Database, tournamentId: number, entryId: number, isOpposed: boolean): Statement {
  const key = keyOf(tournamentId, entryId)
  return upsertRow(db.dialect, 'ModulesParameters', { ...key, MpValue: isOpposed ? '1' : '0' }, Object.keys(key))
}

export const withoutChoice = (tournamentId: number, entryId: number) =>
  deleteRows('ModulesParameters', keyOf(tournamentId, entryId))

/**
 * Earlier versions kept the archers who oppose publication in one list for all tournaments. Gives each choice to its
 * entry's tournament and answers how many it moved; nothing is left for a second run.
 */
export const migrateLegacyEntryPrivacyRows = (db: Database) =>
  db.exclusive(async (db) => {
    const legacy = `MpModule = 'MarwenPrivacy' AND MpTournament = 0 AND MpParameter LIKE 'optout.%' AND MpValue = '1'`
    const { changes } = await db.execute(
      `REPLACE INTO ModulesParameters (MpModule, MpParameter, MpTournament, MpValue)
       SELECT MpModule, CONCAT('gdpr.optout.', EnId), EnTournament, MpValue
       FROM ModulesParameters JOIN Entries ON EnId = CAST(SUBSTR(MpParameter, 8) AS UNSIGNED) WHERE ${legacy}`,
    )
    await db.execute(`UPDATE ModulesParameters SET MpValue = '0' WHERE ${legacy}`)
    return changes
  })
