import { mkdirSync, readdirSync, readFileSync, rmSync, statSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { codedError, isCoded } from '../../errors'
import { isRecord } from '../../records'
import { IDLE, STEPS, type UpdateProgress, type UpdateStep } from '../../updates/progress'
import { diskFull } from '../disk-full'

/** Who has not taken a step for so long has died. */
const LOCK_MILLISECONDS = 600_000

const alreadyRunning = () => codedError('UPD_ALREADY_RUNNING', 'An update is already in progress.', { status: 409 })

/** Tells this process from the one before: in a container, both have the same number. */
const RUN = crypto.randomUUID()

/** Whether the process that has written a lock is still there. */
function isRunning({ pid, run }: { pid?: unknown; run?: unknown }) {
  if (run === RUN) return true
  if (typeof pid !== 'number' || pid === process.pid) return false
  try {
    return process.kill(pid, 0)
  } catch (error) {
    return isCoded(error, 'EPERM')
  }
}

/** The moment as folders have it, so that they sort by it: "20270101_090503". */
export function stampOfNow() {
  const now = new Date()
  const local = new Date(now.getTime() - now.getTimezoneOffset() * 60_000)
  return local.toISOString().slice(0, 19).replace(/[-:]/g, '').replace('T', '_')
}

/** The folder beside what runs, in which the next version is made ready. */
export function openWorkspace(dist: string) {
  const folder = join(dist, '_marwen_updates')
  const progressFile = join(folder, 'progress.json')
  const lockFile = join(folder, 'apply.lock')
  let isOurs = false
  try {
    mkdirSync(folder, { recursive: true, mode: 0o775 })
  } catch {
    throw codedError('UPD_WORKSPACE_FAIL', `Cannot create update workspace: ${folder}`, { status: 500 })
  }

  function isLocked() {
    const lock = statSync(lockFile, { throwIfNoEntry: false })
    if (!lock || Date.now() - lock.mtimeMs > LOCK_MILLISECONDS) return false
    try {
      return isRunning(JSON.parse(readFileSync(lockFile, 'utf8')))
    } catch {
      // Its owner is just writing it.
      return true
    }
  }

  return {
    folder,
    /** The release as it came, from the update server or from somebody's browser. */
    package: join(folder, 'latest-web.zip'),

    readProgress(): UpdateProgress {
      try {
        const progress = JSON.parse(readFileSync(progressFile, 'utf8'))
        return isRecord(progress) ? (progress as unknown as UpdateProgress) : IDLE
      } catch {
        return IDLE
      }
    },

    /** Tells how far the update has come. A full disk ends it elsewhere. */
    reach(step: UpdateStep) {
      const [pct, message] = STEPS[step]
      const progress: UpdateProgress = { step, pct, message, ok: step !== 'error', ts: Math.floor(Date.now() / 1000) }
      try {
        writeFileSync(progressFile, JSON.stringify(progress))
        if (isOurs) utimesSync(lockFile, new Date(), new Date())
      } catch {}
    },

    requireUnlocked() {
      if (isLocked()) throw alreadyRunning()
    },

    lock() {
      if (isLocked()) throw alreadyRunning()
      rmSync(lockFile, { force: true })
      const content = JSON.stringify({ startedAt: new Date().toISOString(), pid: process.pid, run: RUN }, null, 4)
      try {
        writeFileSync(lockFile, content, { flag: 'wx' })
        isOurs = true
      } catch (error) {
        if (isCoded(error, 'EEXIST')) throw alreadyRunning()
        rmSync(lockFile, { force: true })
        if (isCoded(error, 'ENOSPC')) throw diskFull()
        throw codedError('UPD_LOCK_FAIL', 'Cannot create update lock file', { status: 500 })
      }
    },

    /** Removes what the update needs no more, and lets the next one in. */
    leave() {
      for (const name of readdirSync(folder)) {
        if (/^(?:extract|prepared_marwen)_/.test(name)) rmSync(join(folder, name), { recursive: true, force: true })
      }
      if (isOurs) rmSync(lockFile, { force: true })
      isOurs = false
    },
  }
}
export type Workspace = ReturnType<typeof openWorkspace>
