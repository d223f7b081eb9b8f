/*
 * Reads the one stored row about updates and fills its gaps from the configuration of the running
 * app.
 */
import type { AppConfig } from '../../config'
import type { Database } from '../../db/database'
import type { MwUpdateStateRow } from '../../db/schema'
import type { UpdateRepository } from '../contracts'

const CHANNELS = ['dev', 'stable']

/**
 * Takes the first name that is a known channel once trimmed and lowercased: 'beta' and ' DEV '
 * give 'dev', and no match gives 'stable'.
 */
const channelIn = (...names: unknown[]) =>
  names
    .map((name) =>
      String(name ?? '')
        .trim()
        .toLowerCase(),
    )
    .find((name) => CHANNELS.includes(name)) ?? 'stable'

/** What the database keeps of updates; nothing where that cannot be read. */
export const createUpdateSqliteRepository = ({
  appConfig,
  sqliteClient,
}: {
  appConfig: Partial<AppConfig>
  sqliteClient: Database
}): UpdateRepository => ({
  async getUpdateState() {
    const rows = await sqliteClient
      .query<MwUpdateStateRow>(
        'SELECT CurrentVersion, AvailableVersion, ChannelName, UpdatedAt FROM MwUpdateState LIMIT 1',
      )
      .catch(() => [])
    const [row] = rows
    // An empty `CurrentVersion` yields to the configured one, but an empty `AvailableVersion` is
    // kept, since `??` replaces only null and undefined.
    return {
      currentVersion: row?.CurrentVersion || appConfig.appVersion || '0.0.0',
      availableVersion: row?.AvailableVersion ?? null,
      channelName: channelIn(row?.ChannelName, appConfig.updateChannel),
      updatedAt: row?.UpdatedAt ?? null,
    }
  },
})
