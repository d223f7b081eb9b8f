/*
 * Reads and writes a module's named settings, with a fallback for databases that lack Ianseo's
 * parameter table. Each operation tries Ianseo's table first and goes to `MwSettings` only when
 * the error says that a table or column is missing; other errors reach the caller. Reading never
 * creates the fallback table, whereas writing does so on demand.
 */
import type { Database } from '../../../../core/db/database'
import { isMissingTableOrColumn } from '../../../../core/db/missing'
import { placeholders, upsertRow } from '../../../../core/db/statements'
import { createSettingsStore } from '../../../../core/engine/settings.store'

const FALLBACK_TABLE = `CREATE TABLE IF NOT EXISTS MwSettings (
  SettingKey VARCHAR(120) NOT NULL PRIMARY KEY,
  SettingValue TEXT NOT NULL,
  UpdatedAt VARCHAR(32) NOT NULL
)`

interface Setting {
  name: string
  value: string
}

/**
 * A module's parameters for the whole installation. Where Ianseo's table of them is missing, a table of our own takes
 * its place; `prefix` tells the module's rows apart there.
 */
export function createInstallationSettings(db: Database, moduleName: string, prefix: string) {
  // `run` is a promise already under way, while `otherwise` is a function, so that the fallback's
  // statements start only if they are needed.
  async function without<T>(run: Promise<T>, otherwise: () => Promise<T>): Promise<T> {
    try {
      return await run
    } catch (error) {
      if (isMissingTableOrColumn(error)) return otherwise()
      throw error
    }
  }

  async function readFallback(names: readonly string[]) {
    const keys = names.map((name) => prefix + name)
    const rows = await db.query<Setting>(
      `SELECT SettingKey AS name, SettingValue AS value FROM MwSettings WHERE SettingKey IN (${placeholders(keys)})`,
      keys,
    )
    // Takes the prefix off again, so callers see the names they asked for: with the prefix `a.`,
    // `enabled` is stored as `a.enabled` and comes back as `enabled`.
    return rows.map(({ name, value }) => ({ name: name.slice(prefix.length), value }))
  }

  return {
    async read(names: readonly string[]): Promise<Record<string, string>> {
      const rows = await without(
        db.query<Setting>(
          `SELECT MpParameter AS name, MpValue AS value FROM ModulesParameters
           WHERE MpModule = ? AND MpTournament = 0 AND MpParameter IN (${placeholders(names)})`,
          [moduleName, ...names],
        ),
        () => without(readFallback(names), async () => []),
      )
      // A name without a row is absent from the result, and with both tables missing the result is
      // an empty object.
      return Object.fromEntries(rows.map(({ name, value }) => [name, value]))
    },

    async write(name: string, value: string): Promise<void> {
      await without<unknown>(createSettingsStore(db, moduleName).setSetting(name, value), async () => {
        // Harmless to repeat, thanks to IF NOT EXISTS; the upsert then keeps one row for each
        // prefixed key.
        await db.execute(FALLBACK_TABLE)
        const row = { SettingKey: prefix + name, SettingValue: value, UpdatedAt: new Date().toISOString() }
        await db.transaction([upsertRow(db.dialect, 'MwSettings', row, ['SettingKey'])])
      })
    },
  }
}
