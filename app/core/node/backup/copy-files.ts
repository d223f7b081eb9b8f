import { createHash } from 'node:crypto'
import { createReadStream } from 'node:fs'
import { mkdir, readdir, readFile, rename, rm, stat, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { BACKUP_FORMAT_VERSION, BACKUP_REASONS, safeCode } from '../../backup/backup.constants'
import type { BackupEntry, BackupManifest, BackupSubject } from '../../backup/manifest'
import { groupBy } from '../../collections'
import { isCoded } from '../../errors'
import { syncFolder } from '../sync-folder'
import type { Edition } from './edition'

const APP_NAME = 'Marwen'
const MANIFEST = 'manifest.json'
/** Ends the names of files that are not complete yet. */
const PART = '.part'
const BY_THE_CLOCK: readonly string[] = [BACKUP_REASONS.AUTO_STARTUP, BACKUP_REASONS.SCHEDULED]
const BEFORE_LOSSES: readonly string[] = [BACKUP_REASONS.BEFORE_RESTORE, BACKUP_REASONS.BEFORE_DELETE]
/** With what SQLite keeps beside a file while it writes it. */
const REMAINS = /\.part(?:-journal)?$/

/** What manifests of copies and kits have in common. */
export const describe = (
  edition: Edition,
  moment: Date,
  { reason, tournamentCode, tournamentId, lastCodeChange }: BackupSubject,
) => ({
  formatVersion: BACKUP_FORMAT_VERSION,
  appName: APP_NAME,
  appVersion: edition.appVersion,
  createdAt: edition.isoOf(moment),
  reason: safeCode(reason || BACKUP_REASONS.MANUAL),
  runtime: edition.runtime,
  database: edition.database,
  tournamentCode: safeCode(tournamentCode),
  tournamentId: tournamentId ?? 0,
  lastCodeChange,
})

export async function checksumOf(file: string) {
  const hash = createHash('sha256')
  for await (const part of createReadStream(file, { highWaterMark: 1 << 20 })) hash.update(part)
  return `sha256:${hash.digest('hex')}`
}

/** The names in a folder; none where it does not exist. */
export async function namesIn(folder: string): Promise<string[]> {
  return readdir(folder).catch((error) => {
    if (isCoded(error, 'ENOENT') || isCoded(error, 'ENOTDIR')) return []
    throw error
  })
}

/** The folders of one code, or of all. */
export const foldersIn = async (root: string, code?: string) =>
  (code ? [safeCode(code)] : await namesIn(root)).map((name) => join(root, name))

/** Compares for sorting. */
export const newestFirst = (a: { createdAt: string }, b: { createdAt: string }) =>
  Number(a.createdAt < b.createdAt) - Number(a.createdAt > b.createdAt)

/** Clocks of laptops are wrong at times, and the copies of that day would count as the oldest, or as the newest for good. */
const latestFirst = ({ entry: a }: Copy, { entry: b }: Copy) => (b.number ?? 0) - (a.number ?? 0) || newestFirst(a, b)

type CopyPaths = Partial<Record<'sql' | 'sqlite' | typeof MANIFEST, string>>

interface Copy {
  entry: BackupEntry
  files: CopyPaths
}

async function readManifest(file: string): Promise<BackupManifest | undefined> {
  try {
    return JSON.parse(await readFile(file, 'utf8'))
  } catch {
    return undefined
  }
}

/**
 * The copies below a folder: each has its files in the folder of its code, and a manifest beside them. One that is being
 * made has other names until it is whole, so that a full disk or a crash costs no older one.
 */
export function createCopyFiles(root: string, edition: Edition) {
  let ready: Promise<void> | undefined

  /** Ends what a crash has interrupted: a copy with its manifest is whole and gets its name, all other parts go. */
  async function clearRemains() {
    for (const folder of await foldersIn(root)) {
      const parts = (await namesIn(folder)).filter((name) => REMAINS.test(name))
      for (const name of parts.filter((part) => part.endsWith(MANIFEST + PART))) {
        if (await readManifest(join(folder, name)))
          await giveNames(folder, name.slice(0, -`.${MANIFEST}${PART}`.length))
      }
      for (const name of parts) await rm(join(folder, name), { force: true })
    }
  }

  async function giveNames(folder: string, id: string) {
    const names = await namesIn(folder)
    for (const extension of [...edition.files, MANIFEST]) {
      const name = `${id}.${extension}`
      if (names.includes(name + PART)) await rename(join(folder, name + PART), join(folder, name))
    }
    syncFolder(folder)
  }

  /** The files of a copy that exist, by extension. */
  const filesOf = (id: string, folder: string, names: readonly string[]): CopyPaths =>
    Object.fromEntries(
      [...edition.files, MANIFEST]
        .filter((extension) => names.includes(`${id}.${extension}`))
        .map((extension) => [extension, join(folder, `${id}.${extension}`)]),
    )

  async function list(code?: string): Promise<Copy[]> {
    const copies: Copy[] = []
    for (const folder of await foldersIn(root, code)) {
      const names = await namesIn(folder)
      for (const name of names.filter((each) => each.endsWith(`.${MANIFEST}`))) {
        const id = name.slice(0, -MANIFEST.length - 1)
        const manifest = await readManifest(join(folder, name))
        if (manifest) copies.push({ entry: { ...manifest, id }, files: filesOf(id, folder, names) })
      }
    }
    return copies.sort(latestFirst)
  }

  return {
    list,

    /** Makes a copy: `fill` writes its files under the names that it is given, in the order of the edition. */
    async make(request: BackupSubject, fill: (...files: string[]) => Promise<unknown>) {
      ready ??= clearRemains()
      await ready
      const moment = new Date()
      const description = describe(edition, moment, request)
      const { tournamentCode, reason } = description
      const folder = join(root, tournamentCode)
      await mkdir(folder, { recursive: true })
      const wanted = `${tournamentCode}_${edition.minuteOf(moment)}_${reason}`
      // What somebody has replaced or deleted may be needed again, also when he did so twice within a minute.
      const id = BEFORE_LOSSES.includes(reason) ? await freeId(folder, wanted) : wanted
      const names = edition.files.map((extension) => `${id}.${extension}`)
      const files = names.map((name) => join(folder, name + PART))
      const manifestFile = join(folder, `${id}.${MANIFEST}`)
      try {
        await fill(...files)
        const database = files.at(-1)!
        const [latest] = await list()
        const manifest: BackupManifest = {
          ...description,
          number: (latest?.entry.number ?? 0) + 1,
          schemaVersion: null,
          size: (await stat(database)).size,
          checksum: await checksumOf(database),
          ...(names.length > 1 ? { backupFiles: names } : { backupFile: names[0] }),
        }
        await writeFile(manifestFile + PART, JSON.stringify(manifest, null, edition.indent), { flush: true })
      } catch (error) {
        for (const name of await namesIn(folder)) if (REMAINS.test(name)) await rm(join(folder, name), { force: true })
        throw error
      }
      await giveNames(folder, id)
      return {
        id,
        path: join(folder, names.at(-1)!),
        manifestPath: manifestFile,
        manifest: (await readManifest(manifestFile))!,
      }
    },

    /** The files of a copy, also of one without a manifest. Paths are made of names that stand in the folders. */
    async find(id: string, code?: string): Promise<CopyPaths> {
      for (const folder of await foldersIn(root, code)) {
        const files = filesOf(id, folder, await namesIn(folder))
        if (Object.keys(files).length) return files
      }
      return {}
    },

    readManifest,

    remove,

    /**
     * Removes the automatic ones of these copies but for the latest. Those by the clock push none out that has what somebody
     * has replaced or deleted: of these, as many stay.
     */
    async prune(keepLast: number, listed: readonly Copy[]) {
      const automatic = listed.filter(({ entry }) => entry.reason !== BACKUP_REASONS.MANUAL)
      const kinds = groupBy(automatic, ({ entry }) => BY_THE_CLOCK.includes(entry.reason))
      const old = [...kinds.values()].flatMap((copies) => copies.slice(keepLast))
      for (const { files } of old) await remove(files).catch(() => {})
      return old.length
    },
  }
}

/** The manifest goes last: without it, nothing would ever list what is left. */
async function remove(files: CopyPaths) {
  for (const file of Object.values(files)) await rm(file, { force: true })
}

async function freeId(folder: string, wanted: string) {
  const names = await namesIn(folder)
  for (let number = 1; ; number++) {
    const id = number > 1 ? `${wanted}-${number}` : wanted
    if (!names.some((name) => name.startsWith(`${id}.`))) return id
  }
}
