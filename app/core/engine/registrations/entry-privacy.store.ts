import type { Database } from '../../db/database'
import { parametersOf } from '../settings/parameters'
import { formerOpponents, formerParameter, optedOutEntries, optOutParameter, PRIVACY_MODULE } from './entry-privacy'

const parameters = (db: Database, tournamentId: number) => parametersOf(db, PRIVACY_MODULE, tournamentId, String)

/** Who opposes the publication of results, by their entries, and who did so and is registered no more. */
export async function readOppositions(db: Database, tournamentId: number) {
  const { texts } = await parameters(db, tournamentId).read()
  return { optedOut: optedOutEntries(texts), formerOpponents: formerOpponents(texts) }
}

export const readOptedOutEntries = async (db: Database, tournamentId: number): Promise<Set<number>> =>
  (await readOppositions(db, tournamentId)).optedOut

export const publicationChoice = (db: Database, tournamentId: number, entryId: number, isOpposed: boolean) =>
  parameters(db, tournamentId).set(optOutParameter(entryId), Number(isOpposed))

export const withoutChoice = (db: Database, tournamentId: number, entryId: number) =>
  parameters(db, tournamentId).set(optOutParameter(entryId))

/** Keeps under his name that somebody opposes it until he is registered again; without a name, forgets it. */
export const formerChoice = (db: Database, tournamentId: number, archerCode: string, name?: string) =>
  parameters(db, tournamentId).set(formerParameter(archerCode), name)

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
