/*
 * Makes, lists, checks, restores and deletes copies of one competition or of the whole database,
 * and packs recovery kits that can be downloaded. A request is first turned into a subject, the
 * competition with its present code, and its rows are then written to files in the folders of the
 * tenant. Making, restoring and deleting wait for their turn in one queue per tenant, and what
 * already runs in a turn must not ask for another. Lists put the present code of a competition
 * over the one that was filed, and finding, pruning and the search for a recent copy all build on
 * these lists. A restore first copies what stands, so that it can be taken back.
 */
import { createReadStream } from 'node:fs'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { BACKUP_REASONS, codeKey, GLOBAL_CODE, safeCode } from '../../../../core/backup/backup.constants'
import type { BackupEntry, BackupRequest, Validation } from '../../../../core/backup/manifest'
import { readBackupSettings } from '../../../../core/backup/stored-settings'
import type { Database } from '../../../../core/db/database'
import { createQueue } from '../../../../core/db/drivers/connection'
import { placeholders } from '../../../../core/db/statements'
import { readCodeChanges } from '../../../../core/engine/tournaments/former-codes'
import { codeOf, holderOf, tournamentCode } from '../../../../core/engine/tournaments/tournament-code'
import { codedError, notFound } from '../../../../core/errors'
import { checksumOf, createCopyFiles } from '../../../../core/node/backup/copy-files'
import { webEdition } from '../../../../core/node/backup/edition'
import { createKitFiles, readKitManifest } from '../../../../core/node/backup/kit-files'
import { orDiskFull } from '../../../../core/node/disk-full'
import { inThread } from '../../../../core/node/in-thread'
import { versionOf } from '../../../../core/node/release'
import { type Databases, folderOf } from '../../config/databases'
import { pageFolder } from '../../config/folders'
import { Answer } from '../../lib/answers'
import type { ApiRequest } from '../../lib/request'
import { outdateTold } from '../companion/told-cards'
import { syncOfficials } from '../roles/officials'
import { writeCopy } from './copied-rows'
import { type Present, readPresentCodes } from './present-codes'
import { restoreMirror } from './restore'
import { noteRestored } from './restored-competitions'

/** What is copied by itself is so at most this often. */
const HOUR = 60 * 60 * 1000
/** A clock that was wrong and is set right holds no copy up. */
export const isRecent = (moment: number) => Math.abs(Date.now() - moment) < HOUR

/**
 * The queue is made together with the folders, so copies and kits of one tenant wait for each
 * other, while another tenant has a queue of its own.
 */
function openFolders(folder: string, tenant: string) {
  const edition = webEdition(versionOf())
  const own = folderOf(folder, tenant)
  const queue = createQueue()
  return {
    copies: createCopyFiles(join(own, 'backups'), edition),
    kits: createKitFiles(join(own, 'recovery-kits'), edition, join(pageFolder, 'recovery/index.html')),
    // Two at a time would write the same files, and each takes its share of the database.
    inTurn: <T>(work: () => Promise<T>) => orDiskFull(queue.run(work)),
  }
}

/** What the server keeps of each installation, from request to request. */
const opened = new WeakMap<Databases, Map<string, ReturnType<typeof openFolders>>>()

/**
 * Hands out the same folders and queue for a tenant as long as its Databases object lives. Nothing
 * is awaited between looking up and storing, so two requests at once cannot end up with two
 * queues, which would let them write at the same time.
 */
function foldersOf({ databases, tenant }: ApiRequest) {
  const folders = opened.get(databases) ?? new Map<string, ReturnType<typeof openFolders>>()
  const own = folders.get(tenant) ?? openFolders(databases.folder, tenant)
  opened.set(databases, folders.set(tenant, own))
  return own
}

/** Which competition is meant, with its own code: no request files a copy under another's. */
const subjectOf = (db: Database, { tournamentId = 0, tournamentCode: code = '' }: BackupRequest) =>
  db.exclusive(async (db) => {
    // An id goes before a code: with id 3 and code 'X', the copy is about 3 and 'X' is not looked
    // up. With neither of them, or with GLOBAL_CODE alone, everything is meant.
    const isGlobal = !tournamentId && (!code || code === GLOBAL_CODE)
    const id = tournamentId || (isGlobal ? 0 : await holderOf(db, codeOf(code)))
    const known = id ? await tournamentCode(db, id) : undefined
    // Without this, a code that nobody holds would fall through to id 0 and GLOBAL_CODE below, and
    // be answered with a copy of everything.
    if (!isGlobal && known === undefined) throw notFound('Tournament not found')
    // This travels with the copy or kit: restoreBackup hands it on to restoreMirror, and kitsOf to
    // presentOf. It is undefined as long as no change of a code is noted.
    const lastCodeChange = (await readCodeChanges(db)).at(-1)?.at
    return { tournamentId: id ?? 0, tournamentCode: known || GLOBAL_CODE, lastCodeChange }
  })

const titleOf = (code: string) => `Marwen backup | tournament: ${safeCode(code)} | ${new Date().toISOString()}`

/** Many people open the page, and each of them asks for a copy and a kit. */
const isFresh = ({ createdAt }: { createdAt: string }) => isRecent(Date.parse(createdAt))

/** The copies of a competition, or all: they stay with it when it gets another code. */
async function copiesOf(request: ApiRequest, code?: string) {
  // The present code is spread over the filed entry before the filter runs, so the filter and the
  // callers go by the code of today and not by the one in the manifest.
  const presentOf = await readPresentCodes(request.db)
  const all = (await foldersOf(request).copies.list()).map(({ entry, files }) => {
    return { entry: { ...entry, ...presentOf(entry) }, files }
  })
  return all.filter(({ entry }) => isAbout(entry, code))
}

/**
 * Works like copiesOf, but takes lastCodeChange from the manifest inside each kit. The manifests
 * are read side by side, and Promise.all keeps the order of the list.
 */
async function kitsOf(request: ApiRequest, code?: string) {
  const presentOf = await readPresentCodes(request.db)
  const all = (await foldersOf(request).kits.list()).map(async (kit) => {
    const { lastCodeChange } = await readKitManifest(kit.filePath)
    return { ...kit, ...presentOf({ ...kit, lastCodeChange }) }
  })
  return (await Promise.all(all)).filter((kit) => isAbout(kit, code))
}

/**
 * Without a code, everything passes. With one, a lost copy is left out even if its code matches.
 * Both codes go through codeKey, so two that are filed alike count as the same here.
 */
const isAbout = ({ tournamentCode, lost }: Present, code?: string) =>
  !code || (!lost && codeKey(tournamentCode) === codeKey(code))

/** Makes room for the next of those that nobody asked for by hand. */
async function prune(request: ApiRequest, code: string) {
  // Runs within the turn of its caller: a turn of its own would wait for the caller's, which in
  // turn waits for this. The lists are read after the new copy or kit was made, so they include
  // it.
  const { copies, kits } = foldersOf(request)
  const { keepLast } = await readBackupSettings(request.db)
  await copies.prune(keepLast, await copiesOf(request, code))
  await kits.prune(keepLast, await kitsOf(request, code))
}

/**
 * Looks for a recent copy inside the turn and not before it: of two pages that ask at once, the
 * second then finds what the first has made and gets that instead of a second copy.
 */
export async function createBackup(request: ApiRequest, asked: BackupRequest) {
  const { copies, inTurn } = foldersOf(request)
  const { db } = request
  // An empty reason counts as manual too. Manual copies are made whenever they are asked for, and
  // no pruning follows them.
  const reason = asked.reason || BACKUP_REASONS.MANUAL
  return inTurn(async () => {
    const subject = await subjectOf(db, asked)
    const { tournamentCode, tournamentId } = subject
    const isAutomatic = reason === BACKUP_REASONS.AUTO_STARTUP
    // Those of a deleted one that had this code say nothing about this one.
    const isEarlier = ({ entry }: FoundBackup) => entry.reason === reason && entry.tournamentId === tournamentId
    // For any other reason the list stays empty, which switches off both the reuse of a recent
    // copy and the removal of an equal one below.
    const earlier = isAutomatic ? (await copiesOf(request, tournamentCode)).filter(isEarlier) : []
    // With a copy from 08:00, a request at 08:20 gets that copy back, and one at 09:05 makes a new
    // one.
    const recent = earlier.find(({ entry }) => isFresh(entry))?.entry
    if (recent) return { ok: true, id: recent.id, tournamentCode: recent.tournamentCode, manifest: recent }
    const { id, manifest } = await copies.make({ reason, ...subject }, (sql, sqlite) =>
      writeCopy(db, { tournamentId, title: titleOf(tournamentCode) }, { sql, sqlite }),
    )
    // A page that stays open over night pushes none out that holds something else.
    const [last] = earlier
    // The older copy goes only once the new one is there, so the state is held by one of them at
    // any moment. Copies of everything, with id 0, stay even if they are equal.
    if (tournamentId && last?.entry.checksum === manifest.checksum) await copies.remove(last.files)
    // A copy made before a deletion prunes as well. The one that restoreBackup makes goes straight
    // to copies.make and does not pass here.
    if (reason !== BACKUP_REASONS.MANUAL) await prune(request, tournamentCode)
    return { ok: true, id, tournamentCode: manifest.tournamentCode, manifest }
  })
}

export const listBackups = async (request: ApiRequest, code?: string): Promise<(BackupEntry & Present)[]> =>
  (await copiesOf(request, code)).map(({ entry }) => entry)

const backupNotFound = (id: string) => notFound(`Backup not found: ${id}`)

/**
 * The given id is compared with those in the list and never becomes part of a path. Whatever is
 * not listed ends as not found.
 */
export async function findBackup(request: ApiRequest, id: string) {
  const found = (await copiesOf(request)).find(({ entry }) => entry.id === id)
  if (!found) throw backupNotFound(id)
  return found
}
export type FoundBackup = Awaited<ReturnType<typeof findBackup>>

/**
 * Works in a fixed order: check the file, save what stands, put the rows back, then set right what
 * depends on them. All of it is one turn, so no other copy is made or removed in between.
 */
export async function restoreBackup(request: ApiRequest, { entry, files }: FoundBackup) {
  const { copies, inTurn } = foldersOf(request)
  const { db } = request
  const { sqlite } = files
  if (!sqlite) throw notFound(`SQLite file not found for backup: ${entry.id}`)
  const { createdAt, lastCodeChange } = entry
  await inTurn(async () => {
    // Compared before restoreMirror starts, so a file that has changed on the disk leaves the
    // database as it was.
    if (entry.checksum !== (await checksumOf(sqlite))) {
      throw codedError('DAMAGED', 'errors.copyDamaged', { status: 409 })
    }
    const ids = await restoreMirror(db, { file: sqlite, lastCodeChange }, async (db, standing) => {
      // A copy of everything saves everything, with id 0. That 0 must pass the next check, which
      // is why it compares with undefined instead of asking for a truthy id.
      const tournamentId = entry.tournamentCode === GLOBAL_CODE ? 0 : standing[0]
      // Of a competition that was deleted, nothing stands that could be saved.
      if (tournamentId === undefined) return
      // The subject is looked up anew, so the saved state is filed under the code that the
      // competition has now and not under that of the copy being restored.
      const subject = await subjectOf(db, { tournamentId })
      // Calls copies.make directly, since createBackup would wait for the turn that this restore
      // is holding.
      await copies.make({ reason: BACKUP_REASONS.BEFORE_RESTORE, ...subject }, (sql, sqlite) =>
        writeCopy(db, { tournamentId, title: titleOf(subject.tournamentCode), holds: true }, { sql, sqlite }),
      )
    })
    for (const id of ids) await syncOfficials(db, id)
    // Asked for after the restore and by the ids it returned, because a competition may have come
    // back under another id than the one in the copy.
    const archers = await db.query<{ EnId: number }>(
      `SELECT EnId FROM Entries WHERE EnTournament IN (${placeholders(ids)})`,
      ids,
    )
    const cards = archers.map(({ EnId }) => EnId)
    outdateTold(request, cards)
    noteRestored(db, ids, createdAt)
  })
  return { ok: true, restoredFrom: entry.id }
}

export async function deleteBackup(request: ApiRequest, { entry, files }: FoundBackup) {
  const { copies, inTurn } = foldersOf(request)
  await inTurn(() => copies.remove(files))
  return { ok: true, deleted: entry.id }
}

/**
 * Reports damage instead of throwing: a check that fails adds a line to errors, and ok means that
 * there is none. Checks that need a file or a checksum are skipped where it is missing.
 */
export async function validateBackup({ entry, files }: FoundBackup): Promise<Validation> {
  const { sql, sqlite } = files
  const checks: Validation['checks'] = { sqlFileExists: Boolean(sql), sqliteFileExists: Boolean(sqlite) }
  const errors: string[] = []
  if (sqlite && entry.checksum) {
    checks.checksum = entry.checksum === (await checksumOf(sqlite))
    if (!checks.checksum) errors.push('Checksum mismatch.')
  }
  if (sqlite) {
    const { integrity, error } = await inThread('inspectSnapshot', [sqlite])
    checks.integrity = integrity === 'ok'
    // A file that cannot be opened fails the integrity check as well. The else keeps it from being
    // reported twice.
    if (error) errors.push(`Cannot open SQLite backup: ${error}`)
    else if (!checks.integrity) errors.push('SQLite integrity check failed.')
  }
  const { id: _id, ...manifest } = entry
  return { ok: !errors.length, checks, errors, manifest }
}

/**
 * The reason is read from the manifest, and only for kits of the last hour. Kits made for another
 * reason are passed over. Without a match the answer is undefined, and createRecoveryKit goes on.
 */
async function findRecentKit(request: ApiRequest, code: string) {
  for (const { filePath: kitPath, filename: kitFilename } of (await listRecoveryKits(request, code)).filter(isFresh)) {
    const manifest = await readKitManifest(kitPath)
    if (manifest.reason === BACKUP_REASONS.AUTO_STARTUP) return { ok: true, kitPath, kitFilename, manifest }
  }
}

/**
 * Writes the rows to a SQLite file in a temporary folder, inspects that file and packs it into the
 * kit. As in createBackup, the search for a recent one happens inside the turn.
 */
export async function createRecoveryKit(request: ApiRequest, asked: BackupRequest) {
  const { kits, inTurn } = foldersOf(request)
  const { db } = request
  const isAutomatic = asked.reason === BACKUP_REASONS.AUTO_STARTUP
  return inTurn(async () => {
    const subject = await subjectOf(db, asked)
    const { tournamentCode, tournamentId } = subject
    const recent = isAutomatic && (await findRecentKit(request, tournamentCode))
    if (recent) return recent
    const moment = new Date()
    const folder = await mkdtemp(join(tmpdir(), 'mw_recovery_'))
    try {
      const sqlite = join(folder, 'database.sqlite')
      await writeCopy(db, { tournamentId, title: titleOf(tournamentCode) }, { sqlite })
      const { integrity, tables, error } = await inThread('inspectSnapshot', [sqlite])
      // A failed inspection does not stop the kit: its result is packed with it as a diagnostic.
      const made = await kits.make({ reason: asked.reason, ...subject }, moment, sqlite, {
        checks: { mariadbConnection: 'ok', sqliteIntegrity: integrity === 'ok' ? 'ok' : 'fail' },
        tables,
        errors: error ? [error] : [],
      })
      if (isAutomatic) await prune(request, tournamentCode)
      return made
    } finally {
      // Runs after a failure too, so a kit that could not be made leaves no copy of the database
      // in the temporary folder.
      await rm(folder, { recursive: true, force: true })
    }
  })
}

export const listRecoveryKits = kitsOf

export const sendKit = ({ filePath, filename, size }: { filePath: string; filename: string; size: number }) =>
  new Answer(createReadStream(filePath), 200, {
    'Content-Type': 'application/zip',
    'Content-Disposition': `attachment; filename="${filename}"`,
    'Content-Length': String(size),
  })

/** Keeps what somebody deletes, unless the installation does without. */
export async function copyBeforeDeletion(request: ApiRequest, tournamentId: number) {
  // An id without a competition ends here, since subjectOf would answer it with a not-found error.
  if (request.isOffline || (await tournamentCode(request.db, tournamentId)) === undefined) return
  const { beforeDangerousActions } = await readBackupSettings(request.db)
  if (beforeDangerousActions) await createBackup(request, { reason: BACKUP_REASONS.BEFORE_DELETE, tournamentId })
}
