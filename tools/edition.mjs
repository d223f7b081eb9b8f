import { fork } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as pause } from 'node:timers/promises'
import { createExchange } from './exchange.mjs'
import { bringUpToDate, hasSources } from './prepare.mjs'
import { markAsBuilt } from './stamp.mjs'

const PROGRAMS = { desktop: 'desktop/main.js', web: 'web/server.js' }

/** Who waits for a version that never answers sees nothing of Marwen. The desktop's has to open a browser first. */
const TRIAL_MILLISECONDS = { desktop: 60_000, web: 20_000 }
const PAUSE_MILLISECONDS = 100
const LOOK_MILLISECONDS = 2_000

/** Whoever has the desktop's page open in a browser of his own can go on with it. */
const TAKES_OVER = { MARWEN_TAKES_OVER: '1' }

/** Nobody reads what an installed Marwen tells but for its failures, which `Marwen.exe` shows. */
const OUTPUT = ['inherit', hasSources() ? 'inherit' : 'ignore', 'inherit', 'ipc']

const hasEnded = ({ exitCode, signalCode }) => exitCode !== null || signalCode !== null

/** Lets a program end what it has begun. Windows' signals would not; a program whose starter has gone does it too. */
function stop(child, signal) {
  if (process.platform !== 'win32') child.kill(signal)
  else if (child.connected) child.disconnect()
}

async function end(child) {
  if (hasEnded(child)) return
  child.kill('SIGKILL')
  await once(child, 'exit')
}

/** Whether the web's server answers there at all, whatever its database does. */
async function isHealthy(address) {
  try {
    const answer = await fetch(address, { headers: { Accept: 'application/json' }, signal: AbortSignal.timeout(8000) })
    return answer.ok && 'online' in (await answer.json()).data
  } catch {
    return false
  }
}

/**
 * Runs an edition in a process of its own, and on its demand a new version in its place. Ends as that process does.
 */
export function runEdition(edition) {
  const versions = createExchange()
  if (versions.isCutOff() && versions.putBack()) {
    console.error('An update was cut off before its version had started. The former version starts.')
  }
  // Whoever tries a version at this moment has just brought it.
  if (!versions.isBusy()) bringUpToDate('marwen')

  const running = new Set()
  let isEnding = false
  /** Its end is that of all; nobody's while one version takes the place of the other. */
  let current = start()

  function start(changes = {}) {
    const env = { ...process.env, MARWEN_STARTER: '1', ...changes }
    const child = fork(`${versions.live}/${PROGRAMS[edition]}`, process.argv.slice(2), { env, stdio: OUTPUT })
    child.madeAt = versions.madeAt()
    running.add(child)
    child.on('message', (message) => {
      if (message.isUp) child.isUp = true
      else exchange(child, message)
    })
    child.on('exit', (code, signal) => {
      running.delete(child)
      if (child === current) endAs(code, signal)
    })
    return child
  }

  function endAs(code, signal) {
    if (!signal) process.exit(code)
    process.removeAllListeners(signal)
    process.kill(process.pid, signal)
  }

  async function answers(child, health) {
    const giveUpAt = Date.now() + TRIAL_MILLISECONDS[edition]
    while (!hasEnded(child) && Date.now() < giveUpAt) {
      versions.renew()
      if (health ? await isHealthy(health) : child.isUp) return !hasEnded(child)
      await pause(PAUSE_MILLISECONDS)
    }
    return false
  }

  /** Tries the version in the folder `prepared`. Without an address to ask, the former one ends first. */
  async function attempt(former, { prepared, health }) {
    try {
      if (!health && !hasEnded(former)) await once(former, 'exit')
      markAsBuilt(prepared)
      versions.begin(prepared)
    } catch ({ code, message, backupDir, rolledBack }) {
      return { code, message, backupDir, rolledBack }
    }
    const next = start(TAKES_OVER)
    if (await answers(next, health)) {
      current = next
      try {
        versions.keep()
        versions.clear()
      } catch {
        // What cannot be removed yet goes with the next update.
      }
      return {}
    }
    await end(next)
    return { code: 'UPD_HEALTH_CHECK_FAILED', rolledBack: putBack() }
  }

  /** What fails here is left to the next start. */
  function putBack() {
    try {
      return versions.putBack()
    } catch {
      return false
    }
  }

  async function exchange(former, asked) {
    current = undefined
    const outcome = await attempt(former, asked)
    if (isEnding) {
      await Promise.all([...running].map((child) => once(child, 'exit')))
      process.exit()
    }
    if (!current) current = hasEnded(former) ? start({ ...TAKES_OVER, MARWEN_NOT_UPDATED: outcome.code }) : former
    // It may end at this very moment.
    if (!hasEnded(former)) former.send(outcome, () => {})
  }

  /**
   * Goes on with what the other edition's start or update has put into the place of this one's files: its pages would
   * find none of theirs any more.
   */
  async function follow() {
    if (!current || versions.isUntried() || [current.madeAt, undefined].includes(versions.madeAt())) return
    console.error('Marwen was brought up to date beside this server, which starts anew.')
    const former = current
    current = undefined
    stop(former, 'SIGTERM')
    await once(former, 'exit')
    if (isEnding) process.exit()
    current = start()
  }
  // The desktop's window stays open: its page loads anew by itself.
  if (edition === 'web') setInterval(follow, LOOK_MILLISECONDS)

  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
    process.on(signal, () => {
      isEnding = true
      for (const child of running) stop(child, signal)
    })
  }
}
