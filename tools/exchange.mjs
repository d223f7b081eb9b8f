import * as fs from 'node:fs'
import { root } from './prepare.mjs'

/** What makes a folder a whole Marwen. */
const MARKERS = ['page/index.html', 'web/server.js', 'desktop/main.js']

/** Whoever tries a version renews the record of that more often. */
const SILENCE_MILLISECONDS = 3_000
const pause = (milliseconds) => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, milliseconds)

/** Windows moves nothing that a virus scanner holds open, as it does for a moment with all that is new. */
const HELD = ['EACCES', 'EBUSY', 'EPERM']
const HELD_MILLISECONDS = 10_000
const RETRY_MILLISECONDS = 100
const remove = (path) => fs.rmSync(path, { recursive: true, force: true, maxRetries: 10 })

const codedError = (code, message, cause) => Object.assign(new Error(message, { cause }), { code })

/** The moment as names have it, so that they sort by it: "20270101_090503". */
function nameOfNow() {
  const now = new Date()
  const local = new Date(now.getTime() - now.getTimezoneOffset() * 60_000)
  return local.toISOString().slice(0, 19).replace(/[-:]/g, '').replace('T', '_')
}

/** Lets a power cut take back nothing of a file or a folder. */
function flush(path) {
  let handle
  try {
    handle = fs.openSync(path, fs.statSync(path).isDirectory() ? 'r' : 'r+')
    fs.fsyncSync(handle)
  } catch {
    // Windows offers no such thing for folders.
  }
  // Nor does it move a folder in which something is open.
  if (handle !== undefined) fs.closeSync(handle)
}

/** Flushes a version that is to take over, which takes a while: whatever runs goes on meanwhile. */
export function flushVersion(folder) {
  for (const name of fs.readdirSync(folder, { recursive: true })) flush(`${folder}/${name}`)
  flush(folder)
}

/**
 * How another version takes the place of what runs in the folder `marwen`: by two renames, so that it is never half
 * there. Until the new one has answered, the former one waits beside it, and a start puts that one back.
 */
export function createExchange(dist = `${root}/dist`, wait = pause) {
  const live = `${dist}/marwen`
  const workspace = `${dist}/_marwen_updates`
  /** Stands there while a version is being tried, and names the former one. */
  const record = `${workspace}/untried.json`

  function readRecord() {
    try {
      return JSON.parse(fs.readFileSync(record, 'utf8'))
    } catch {
      // An empty one was cut off before anything was renamed.
      return fs.existsSync(record) ? { former: '' } : undefined
    }
  }

  function move(from, to) {
    const giveUpAt = Date.now() + HELD_MILLISECONDS
    for (;;) {
      try {
        return fs.renameSync(from, to)
      } catch (error) {
        if (!HELD.includes(error.code) || Date.now() > giveUpAt) throw error
      }
      renew()
      wait(RETRY_MILLISECONDS)
    }
  }

  /** Of a version that is on the disk already: nobody is served until it has started. */
  function begin(prepared) {
    const missing = MARKERS.filter((file) => !fs.existsSync(`${prepared}/${file}`))
    if (missing.length) throw codedError('UPD_PREPARED_INVALID', `The new version lacks ${missing.join(', ')}`)
    fs.mkdirSync(workspace, { recursive: true, mode: 0o775 })
    const former = `backup_marwen_${nameOfNow()}`
    remove(`${workspace}/${former}`)
    try {
      fs.writeFileSync(record, JSON.stringify({ former }), { flush: true })
      flush(workspace)
      if (fs.existsSync(live)) move(live, `${workspace}/${former}`)
    } catch (error) {
      remove(record)
      throw codedError('UPD_SWAP_BACKUP_FAIL', 'What runs could not be moved aside', error)
    }
    try {
      move(prepared, live)
    } catch (error) {
      throw Object.assign(codedError('UPD_SWAP_PROMOTE_FAIL', 'The new version could not be moved into place', error), {
        backupDir: `${workspace}/${former}`,
        rolledBack: putBack(),
      })
    }
    flush(dist)
  }

  /** Ends a trial well: the former version goes. */
  function keep() {
    remove(record)
    flush(workspace)
    for (const name of fs.readdirSync(workspace)) {
      if (name.startsWith('backup_marwen_')) remove(`${workspace}/${name}`)
    }
  }

  /** Removes what an update has left but for the record of its steps. */
  function clear() {
    for (const name of fs.readdirSync(workspace)) {
      if (name !== 'progress.json') remove(`${workspace}/${name}`)
    }
  }

  /** Ends a trial that failed. Whatever cuts this off, the next start goes on with it. */
  function putBack() {
    const former = `${workspace}/${readRecord()?.former || 'none'}`
    if (fs.existsSync(former)) {
      remove(live)
      move(former, live)
      flush(dist)
    }
    remove(record)
    return fs.existsSync(live)
  }

  /** Tells one version from the next. */
  const madeAt = () => fs.statSync(`${live}/stamp`, { throwIfNoEntry: false })?.mtimeMs

  /** Whether a version is still to show that it works. */
  const isUntried = () => fs.existsSync(record)

  /** Says that a version is still being tried. */
  const renew = () => isUntried() && fs.utimesSync(record, new Date(), new Date())

  /** Whether somebody else tries a version at this moment. A process that was killed may still have its number. */
  function isBusy() {
    const renewedAt = () => fs.statSync(record, { throwIfNoEntry: false })?.mtimeMs
    const last = renewedAt()
    if (last === undefined || Date.now() - last > SILENCE_MILLISECONDS) return false
    wait(SILENCE_MILLISECONDS)
    return ![last, undefined].includes(renewedAt())
  }

  return {
    live,
    madeAt,
    begin,
    renew,
    keep,
    clear,
    putBack,
    isBusy,
    isUntried,
    isCutOff: () => !isBusy() && isUntried(),
  }
}
