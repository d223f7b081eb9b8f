import type { Database } from '../../../../core/db/database'
import { sqlDateTime } from '../../../../core/db/date-time'
import { deleteRows } from '../../../../core/db/statements'
import { createSettingsStore } from '../../../../core/engine/settings/settings.store'
import type { Records, TokenRecord } from './device-records'
import { readLegacyDevices } from './legacy-devices'

type Kind = keyof Records

export interface Stored<Content> {
  id: string
  record: Content
  parameter: string
  /** The record as it was read. */
  text: string
}

const MODULE = 'MarwenDevices'
const MIGRATED = 'migrated.tables'

const DAY = 86_400
const IDLE_SECONDS = 30 * DAY

/** A clock that runs ahead ends everything at once: so much stays, and holds again once the clock is right. */
const KEPT = 100

/** The time so many seconds from now, in the form in which times are stored and compared. */
export const timeIn = (seconds: number) => sqlDateTime(Date.now() + 1000 * seconds)

export const isIdle = ({ lastUsedAt }: TokenRecord) => lastUsedAt < timeIn(-IDLE_SECONDS)
export const isExpired = ({ expiresAt }: { expiresAt: string }) => expiresAt < timeIn(0)

const latestFirst = <Content>(records: Stored<Content>[], timeOf: (record: Content) => string) =>
  records.sort((a, b) => timeOf(b.record).localeCompare(timeOf(a.record)))

/** Tokens, codes and who was shut out, each under its kind and an id of its own. */
export function createDeviceRecordsStore(db: Database) {
  const settings = createSettingsStore(db, MODULE)

  async function list<Name extends Kind>(kind: Name): Promise<Stored<Records[Name]>[]> {
    const rows = await settings.list()
    if (!rows.some(({ parameter }) => parameter === MIGRATED)) {
      const records = await readLegacyDevices(db)
      await settings.setMany([
        ...records.map(([name, record]) => [name, JSON.stringify(record)] as const),
        [MIGRATED, '1'],
      ])
      return list(kind)
    }
    return rows
      .filter(({ parameter }) => parameter.startsWith(`${kind}.`))
      .map(({ parameter, value: text }) => ({
        id: parameter.slice(kind.length + 1),
        record: JSON.parse(text),
        parameter,
        text,
      }))
  }

  const remove = (records: readonly Stored<unknown>[]) =>
    db.transaction(
      records.map(({ parameter }) =>
        deleteRows('ModulesParameters', { MpModule: MODULE, MpParameter: parameter, MpTournament: 0 }),
      ),
    )

  return {
    list,
    remove,

    async write<Name extends Kind>(kind: Name, id: string, record: Records[Name]) {
      await settings.setSetting(`${kind}.${id}`, JSON.stringify(record))
    },

    /** Changes a record unless somebody else has changed it since it was read; answers whether it did. */
    async change<Content extends object>({ parameter, text, record }: Stored<Content>, changes: Partial<Content>) {
      const written = await db.execute(
        `UPDATE ModulesParameters SET MpValue = ?
         WHERE MpModule = ? AND MpParameter = ? AND MpTournament = 0 AND MpValue = ?`,
        [JSON.stringify({ ...record, ...changes }), MODULE, parameter, text],
      )
      return written.changes === 1
    },

    /** Removes what has ended; a revoked token stays for a day. */
    async prune() {
      const yesterday = timeIn(-DAY)
      const tokens = await list('tok')
      const idle = tokens.filter(({ record }) => isIdle(record))
      const expired = (await list('inv')).filter(({ record }) => isExpired(record))
      await remove([
        ...tokens.filter(({ record }) => record.revokedAt !== null && record.revokedAt < yesterday),
        ...latestFirst(idle, ({ lastUsedAt }) => lastUsedAt).slice(KEPT),
        ...(await list('pair')).filter(({ record }) => record.usedAt !== null || isExpired(record)),
        ...latestFirst(expired, ({ expiresAt }) => expiresAt).slice(KEPT),
      ])
    },
  }
}
