/*
 * Packs a database into a ZIP with a manifest, a report and a text for people, and lists, finds
 * and thins out such kits below one folder. A kit is written under a name ending in `.part` and
 * renamed once it is whole, so listing, which goes by the ending, passes over unfinished ones.
 * Listing takes names and file times and opens no archive, while thinning has to open each listed
 * kit, because the reason for making it stands in its manifest alone. That is why the manifest has
 * to stay the first entry of the archive.
 */
import { createWriteStream, existsSync } from 'node:fs'
import { mkdir, open, readFile, rename, rm, stat } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { inflateRawSync } from 'node:zlib'
import { BACKUP_REASONS } from '../../backup/backup.constants'
import type { BackupSubject, Diagnostic, KitEntry, KitManifest } from '../../backup/manifest'
import { parseRecord } from '../../records'
import { syncFolder } from '../sync-folder'
import { describe, foldersIn, namesIn, newestFirst } from './copy-files'
import type { Edition } from './edition'
import { createZip } from './zip-writer'

const KIT = '_recovery.zip'
const PART = '.part'

const PAGE = 'open-kit.html'

/**
 * The keys become `contents` in the manifest, in this order, and the texts become lines of the
 * readme. A file added to the archive in `make` needs an entry here, or neither of them mentions
 * it.
 */
const CONTENTS: Record<string, string> = {
  'manifest.json': 'the metadata of this kit',
  [PAGE]: 'shows the competition in any browser, without Marwen and without a network',
  'database.sqlite': 'the competition as a read-only SQLite database',
  'diagnostic.json': 'the health report of that moment',
  'README.txt': 'this text',
}

const underlined = (title: string, sign: string) => [title, sign.repeat(title.length)]

const readMe = (edition: Edition, { createdAt, tournamentCode, contents }: KitManifest) =>
  [
    ...underlined('Marwen Recovery Kit', '='),
    `Created: ${createdAt}`,
    `Competition: ${tournamentCode}`,
    '',
    ...underlined('Contents', '-'),
    ...contents.map((name) => `${name}: ${CONTENTS[name]}`),
    '',
    ...underlined('How to use', '-'),
    contents.includes(PAGE)
      ? `1. Open ${PAGE} from this ZIP.`
      : '1. Open the recovery page (recovery/index beside the application).',
    '2. Choose "Open Recovery Kit" and select this ZIP.',
    '3. Browse the competition; nothing can be changed there.',
    `4. Export the data to import it into ${edition.kitTexts.importInto}.`,
    '',
    ...edition.kitTexts.closing,
    '',
  ].join('\n')

/** The first file of an archive that `createZip` made is its manifest. */
export async function readKitManifest(kit: string): Promise<Partial<KitManifest>> {
  // Opening stands outside the `try`: a missing file rejects, while one whose beginning makes no
  // sense gives an empty record.
  const file = await open(kit)
  try {
    const { buffer } = await file.read(Buffer.alloc(64 * 1024), 0, 64 * 1024, 0)
    // The fixed part of a local header has 30 bytes, and the name follows, its length at offset
    // 26; `createZip` puts no extra field behind it. With the 13 bytes of `manifest.json`, the
    // data starts at 43. Its written size stands at offset 18, and it has to end within the 64 KB
    // that were read.
    const start = 30 + buffer.readUInt16LE(26)
    const content = buffer.subarray(start, start + buffer.readUInt32LE(18))
    return parseRecord(String(buffer.readUInt16LE(8) ? inflateRawSync(content) : content))
  } catch {
    return {}
  } finally {
    await file.close()
  }
}

/** The recovery kits below a folder, which is laid out as that of the copies. Each brings the page that opens it. */
export function createKitFiles(root: string, edition: Edition, recoveryPage: string) {
  async function list(code?: string): Promise<KitEntry[]> {
    const kits: KitEntry[] = []
    for (const folder of await foldersIn(root, code)) {
      for (const filename of (await namesIn(folder)).filter((name) => name.endsWith(KIT))) {
        const filePath = join(folder, filename)
        // The time is that of the file, not the `createdAt` of its manifest, so touching a kit
        // changes its place in the order.
        const { size, mtime } = await stat(filePath)
        kits.push({
          id: filename.slice(0, -'.zip'.length),
          filename,
          filePath,
          tournamentCode: basename(folder),
          size,
          createdAt: edition.isoOf(mtime),
        })
      }
    }
    return kits.sort(newestFirst)
  }

  /** What a crash has left behind of a kit. */
  async function clearRemains() {
    // This goes through the folders of all codes, so it has to run before `make` opens its own
    // part file, which it would delete too.
    for (const folder of await foldersIn(root)) {
      for (const name of await namesIn(folder)) if (name.endsWith(PART)) await rm(join(folder, name))
    }
  }

  return {
    list,

    /** Puts a database into a kit, with what was found when it was examined. */
    async make(
      request: BackupSubject,
      moment: Date,
      file: string,
      findings: Pick<Diagnostic, 'checks' | 'tables' | 'errors'>,
    ) {
      const description = describe(edition, moment, request)
      const { createdAt, runtime, database, tournamentCode } = description
      // The page is missing where none has been built.
      const page = existsSync(recoveryPage) ? [{ name: PAGE, data: await readFile(recoveryPage) }] : []
      // Where the page is missing, the manifest and the readme leave it out as well.
      const contents = Object.keys(CONTENTS).filter((name) => name !== PAGE || page.length)
      const manifest: KitManifest = { ...description, type: 'recovery-kit', contents }
      const diagnostic: Diagnostic = { createdAt, runtime, database, tournamentCode, ...findings }
      // Names are exact to the minute: a second kit of the same code within that minute replaces
      // the first when it is renamed.
      const kitFilename = `${tournamentCode}_${edition.minuteOf(moment)}${KIT}`
      const kitPath = join(root, tournamentCode, kitFilename)
      const json = (value: object) => JSON.stringify(value, null, edition.indent)
      // Nothing is read from the database yet. Once `pipeline` asks for parts, the file is read
      // twice, for the checksum and then for the content, so it must not change until `make` ends.
      const archive = createZip([
        { name: 'manifest.json', data: json(manifest) },
        ...page,
        { name: 'database.sqlite', data: { file } },
        { name: 'diagnostic.json', data: json(diagnostic) },
        { name: 'README.txt', data: readMe(edition, manifest) },
      ])
      await clearRemains()
      await mkdir(dirname(kitPath), { recursive: true })
      try {
        await pipeline(archive, createWriteStream(kitPath + PART, { flush: true }))
        await rename(kitPath + PART, kitPath)
        syncFolder(dirname(kitPath))
      } finally {
        // After the rename nothing has this name any more, which `force` lets pass; after a
        // failure this removes the half-written file.
        await rm(kitPath + PART, { force: true })
      }
      return { ok: true as const, kitPath, kitFilename, manifest, diagnostic }
    },

    /** The kit of that name, as far as it is listed. */
    find: async (name: string, code?: string) =>
      (await list(code)).find(({ id, filename, filePath }) => [id, filename, filePath].includes(name)),

    /** Removes the automatic ones of these kits but for the latest. */
    async prune(keepLast: number, listed: readonly KitEntry[]) {
      // Expects the newest first, as `list` returns them. With `keepLast` 1 and the order
      // automatic, manual, automatic, the manual kit is not counted, the last one makes 2 and
      // goes.
      let kept = 0
      for (const { filePath } of listed) {
        // A kit whose manifest is unreadable or names no reason counts as made by hand, and stays.
        const { reason = BACKUP_REASONS.MANUAL } = await readKitManifest(filePath)
        if (reason !== BACKUP_REASONS.MANUAL && ++kept > keepLast) await rm(filePath, { force: true })
      }
    },
  }
}
