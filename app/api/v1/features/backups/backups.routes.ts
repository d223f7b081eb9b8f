/*
 * Connects the backup operations to the service and decides who may see or use a copy. Lists are
 * cut down by allowed to what the caller may read, while restoring, deleting and validating go
 * through withCopy, which finds the copy and then compares the caller's level. Both rely on
 * levelsOf, which judges a copy by the present code of its competition. Paths on the server are
 * replaced by file names before an answer leaves.
 */
import { codeKey, GLOBAL_CODE } from '../../../../core/backup/backup.constants'
import { backupOperations } from '../../../../core/backup/backup.operations'
import { groupBy } from '../../../../core/collections'
import { ACL_READ_ONLY, ACL_READ_WRITE, type AccessLevel } from '../../../../core/engine/access/access-rules'
import { badRequest, codedError, isCoded, notFound } from '../../../../core/errors'
import { callerOf, levelOf } from '../../access/caller'
import type { ApiRequest } from '../../lib/request'
import { route } from '../../lib/routes'
import {
  createBackup,
  createRecoveryKit,
  deleteBackup,
  type FoundBackup,
  findBackup,
  listBackups,
  listRecoveryKits,
  restoreBackup,
  sendKit,
  validateBackup,
} from './backup-service'
import type { Present } from './present-codes'

/** Tells what somebody may do with the copies of a competition; of a lost one, only who has the right to all may use them. */
async function levelsOf(request: ApiRequest) {
  // The caller and the codes are read once, and the function returned below then judges any number
  // of copies without asking the database again.
  const caller = await callerOf(request)
  const rows = await request.db.query<{ ToCode: string }>('SELECT ToCode FROM Tournament')
  const standing = groupBy(
    rows.map(({ ToCode }) => ToCode),
    codeKey,
  )
  return ({ tournamentCode: code, lost }: Present) => {
    // While "A 1" and "A.1" both stand, a copy of either asks for the level of both, and the lower
    // one counts: writing for one and reading for the other gives reading. A code that no
    // competition holds stands for itself.
    const codes = lost || code === GLOBAL_CODE ? [''] : (standing.get(codeKey(code)) ?? [code])
    // Ianseo's "A 1" and "A.1" are filed alike: the right to one of them opens no copy of the other.
    return Math.min(...codes.map((each) => levelOf(caller, 'marwen.settings', each)))
  }
}

async function allowed<Item extends Present>(request: ApiRequest, items: readonly Item[]) {
  const levelFor = await levelsOf(request)
  return items.filter((item) => levelFor(item) >= ACL_READ_ONLY)
}

/** Hands a copy to those who have the right to the settings of its competition. */
const withCopy =
  <Result>(level: AccessLevel, handle: (request: ApiRequest, copy: FoundBackup) => Promise<Result>) =>
  async (request: ApiRequest, backupId: string) => {
    const copy = await findBackup(request, backupId)
    // The entry already carries the present code, so the rights follow a competition when its code
    // changes. An id that is not listed has ended as not found before this.
    const levelFor = await levelsOf(request)
    if (levelFor(copy.entry) < level) {
      throw codedError('APP_FORBIDDEN', 'Ton rôle ne permet pas cette action dans Marwen.', { status: 403 })
    }
    return handle(request, copy)
  }

/**
 * A missing value, an empty one and '0' mean no. Anything else means yes, even 'false'.
 */
const isAsked = (value = '') => !['', '0'].includes(value)

/** Where the server keeps its files is nobody's business. */
const withoutPath = <Kit extends { filename: string }>(kit: Kit) => ({ ...kit, filePath: kit.filename })

const {
  create,
  list,
  restore,
  delete: remove,
  validate,
  createRecoveryKit: makeKit,
  listRecoveryKits: listKits,
} = backupOperations

export const backups = [
  route(create, createBackup),
  route(list, async (request, { tournamentCode }) => allowed(request, await listBackups(request, tournamentCode))),
  route(restore, withCopy(ACL_READ_WRITE, restoreBackup)),
  route(remove, withCopy(ACL_READ_WRITE, deleteBackup)),
  route(validate, async (request, backupId) => {
    try {
      return await withCopy(ACL_READ_ONLY, (_request, copy) => validateBackup(copy))(request, backupId)
    } catch (error) {
      // A missing copy is a result of the validation and no failure of the request. Other errors,
      // such as a missing right, go on to the caller.
      if (!isCoded(error, 'NOT_FOUND')) throw error
      return { ok: false, checks: {}, errors: ['Backup not found.'] }
    }
  }),

  route(makeKit, async (request, asked) => {
    const made = await createRecoveryKit(request, asked)
    if (!isAsked(request.query.download)) return { ...made, kitPath: made.kitFilename }
    // Looked up in the list because sendKit needs the size, which the answer about a recent kit
    // does not hold.
    const kit = (await listRecoveryKits(request)).find(({ filePath }) => filePath === made.kitPath)
    return sendKit(kit!)
  }),
  route(listKits, async (request, { tournamentCode, kit: wanted, download }) => {
    // The rights are applied before the search below, so a kit of somebody else's competition is
    // answered as not found.
    const kits = await allowed(request, await listRecoveryKits(request, tournamentCode))
    if (!isAsked(download)) return kits.map(withoutPath)
    if (!wanted && !kits.length) throw badRequest('There is no recovery kit yet')
    // A wanted kit can be named by its id or its file name. Without a name, the first in the list
    // is sent.
    const kit = wanted ? kits.find(({ id, filename }) => [id, filename].includes(wanted)) : kits[0]
    if (!kit) throw notFound(`Recovery kit not found: ${wanted}`)
    return sendKit(kit)
  }),
]
