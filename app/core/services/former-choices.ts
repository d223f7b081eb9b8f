import type { Database } from '../db/database'
import type { ApiClient } from '../http/api-client'

/**
 * Gives the publication choices that earlier versions kept for all competitions together to their own ones. Runs at
 * each start, which goes on meanwhile; after a failure, the next one does it.
 */
export async function keepFormerChoices({
  sqliteClient,
  apiClient,
}: {
  sqliteClient: Database | null
  apiClient: Pick<ApiClient, 'post'>
}) {
  try {
    if (!sqliteClient) return void (await apiClient.post('/module-preferences/migrate-legacy-entry-privacy', {}))
    // The web's page loads no stores.
    const { migrateLegacyEntryPrivacyRows } = await import('../engine/registrations/entry-privacy.store')
    await migrateLegacyEntryPrivacyRows(sqliteClient)
  } catch (error) {
    console.warn('[entry-privacy] legacy row migration failed', error)
  }
}
