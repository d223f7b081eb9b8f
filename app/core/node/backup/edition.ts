import type { BackupManifest } from '../../backup/manifest'

/** How the copies of an edition are named and described; people and other programs read both. */
export interface Edition extends Pick<BackupManifest, 'runtime' | 'database'> {
  appVersion: string
  /** The files of a copy by their extension. The last one is the database that manifests describe. */
  files: readonly ('sql' | 'sqlite')[]
  /** The blanks by which JSON is indented. */
  indent: number
  /** The moment to the minute, as names have it: "2026-08-23_09-05". */
  minuteOf(moment: Date): string
  isoOf(moment: Date): string
  /** What people read in a kit about its way back. */
  kitTexts: { importInto: string; closing: readonly string[] }
}

const minute = (iso: string) => iso.slice(0, 16).replace('T', '_').replace(':', '-')

export const desktopEdition = (appVersion: string): Edition => ({
  appVersion,
  runtime: 'desktop',
  database: 'sqlite',
  files: ['sqlite'],
  indent: 2,
  minuteOf: (moment) => minute(new Date(moment.getTime() - moment.getTimezoneOffset() * 60_000).toISOString()),
  isoOf: (moment) => moment.toISOString(),
  kitTexts: {
    importInto: 'a fresh Marwen or Ianseo installation',
    closing: ['The kit opens without MariaDB or WAMP.', 'The database stays strictly read-only in recovery mode.'],
  },
})

export const webEdition = (appVersion: string): Edition => ({
  appVersion,
  runtime: 'web',
  database: 'mariadb',
  files: ['sql', 'sqlite'],
  indent: 4,
  minuteOf: (moment) => minute(moment.toISOString()),
  isoOf: (moment) => `${moment.toISOString().slice(0, 19)}+00:00`,
  kitTexts: {
    importInto: 'a fresh Marwen installation',
    closing: ['The kit needs neither MariaDB nor WAMP.'],
  },
})
