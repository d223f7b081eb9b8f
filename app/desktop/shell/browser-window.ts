import { spawn } from 'node:child_process'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { Readable, Writable } from 'node:stream'
import { setTimeout as pause } from 'node:timers/promises'
import { connectDevtools } from './devtools'
import { findBrowser } from './programs'

export interface BrowserWindow {
  /** Name and version of the browser, where that is known. */
  browser: string | null
  /** Brings the window to the front. */
  show(): Promise<void>
  close(): Promise<unknown>
  /** Settles when the last window is closed. */
  closed: Promise<null>
}

interface ScreenWindow {
  windowId: number
  bounds: { windowState: string }
}

/** A busy machine takes a while. A browser that cannot show a window ends at once. */
const START_MILLISECONDS = 45_000

/** Opens the address in a window of its own; null without a display, or without a browser that comes up. */
export async function openBrowserWindow(address: string, dataFolder: string): Promise<BrowserWindow | null> {
  const program = hasDisplay() && findBrowser()
  if (!program) return null
  const browser = spawn(program, flags(program, address, dataFolder), {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe', 'pipe'],
  })
  const closed = new Promise<null>((resolve) => {
    browser.once('exit', () => resolve(null)).once('error', () => resolve(null))
  })
  const devtools = connectDevtools(browser.stdio[3] as Writable, browser.stdio[4] as Readable)
  const opened = await Promise.race([
    openPage(devtools, address),
    closed,
    pause(START_MILLISECONDS, null, { ref: false }),
  ])
  if (!opened) browser.kill()
  return opened && { ...opened, closed }
}

async function openPage({ events, send }: ReturnType<typeof connectDevtools>, address: string) {
  const pages = new Set<string>()
  const first = new Promise<string>((resolve) => {
    events.on('Target.targetCreated', ({ targetInfo }: { targetInfo: { type: string; targetId: string } }) => {
      if (targetInfo.type !== 'page') return
      pages.add(targetInfo.targetId)
      resolve(targetInfo.targetId)
    })
  })
  events.on('Target.targetDestroyed', ({ targetId }: { targetId: string }) => {
    // Some systems keep a browser running without windows.
    if (pages.delete(targetId) && !pages.size) send('Browser.close')
  })
  send('Target.setDiscoverTargets', { discover: true })

  let targetId = await first
  const { sessionId } = await send<{ sessionId: string }>('Target.attachToTarget', { targetId, flatten: true })
  await send('Page.navigate', { url: address }, sessionId)
  const { product } = await send<{ product: string }>('Browser.getVersion')

  return {
    browser: product,
    close: () => send('Browser.close'),
    async show() {
      const window = await send<ScreenWindow | undefined>('Browser.getWindowForTarget', { targetId })
      if (!window) {
        // It was closed, while another one that the page has opened keeps the program running.
        const opened = await send<{ targetId: string }>('Target.createTarget', { url: address, newWindow: true })
        targetId = opened.targetId
      } else if (window.bounds.windowState === 'minimized') {
        await send('Browser.setWindowBounds', { windowId: window.windowId, bounds: { windowState: 'normal' } })
      }
      await send('Target.activateTarget', { targetId })
    },
  }
}

/** Windows and macOS name no display; an empty name asks for none there, too. */
export function hasDisplay() {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env
  const isNamed = !['win32', 'darwin'].includes(process.platform)
  return isNamed ? Boolean(DISPLAY || WAYLAND_DISPLAY) : DISPLAY !== ''
}

function flags(program: string, address: string, dataFolder: string) {
  // A browser from a snap may write only below its own folder.
  const profile = program.startsWith('/snap/')
    ? join(homedir(), 'snap', 'chromium', 'common', 'marwen')
    : join(dataFolder, 'browser')
  return [
    // Other users of the machine can read this line, so the key follows over the pipe.
    `--app=${new URL('/', address)}`,
    `--user-data-dir=${profile}`,
    '--window-size=1440,960',
    '--remote-debugging-pipe',
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--disable-features=Translate',
    '--password-store=basic',
    // Chromium does not run as root with its sandbox; the second flag spares the user a bar that says so.
    ...(process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []),
  ]
}
