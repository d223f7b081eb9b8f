/*
 * Starts the built desktop program with a real but headless browser and follows its life: one host
 * process, further starts that hand over to it, and an end when the last window closes. A script
 * in a temporary folder poses as the browser, and the test joins it through its debugging port to
 * open, count and close windows.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { chromium } from 'playwright-core'
import { expect, test } from 'vitest'
import { findBrowser } from '../../app/desktop/shell/programs'
import { useFolder } from '../support/folder'
import { PATIENCE_MILLISECONDS } from './support/edition'

const folder = useFolder()

/**
 * The temporary folder leads the PATH, so the script in it is found before an installed browser.
 * Output is piped because the test reads it.
 */
function startDesktop() {
  const env = {
    ...process.env,
    PATH: `${folder}:${process.env.PATH}`,
    DISPLAY: ':0',
    MARWEN_DATA_FOLDER: join(folder, 'data'),
  }
  return spawn(process.execPath, ['dist/desktop/main.js'], { env, stdio: ['ignore', 'pipe', 'inherit'] })
}

// The browser is found by name on the path, so that here one without a display can stand in its place.
test.skipIf(process.platform !== 'linux')(
  'the desktop runs once, as long as a window is open, and shows its own at each start',
  async () => {
    const program = join(folder, 'google-chrome-stable')
    // With exec the browser takes the place of the shell, so the host watches the browser itself.
    // Port 0 lets it choose a free one.
    writeFileSync(program, `#!/bin/sh\nexec ${findBrowser()} --headless=new --remote-debugging-port=0 "$@"`)
    chmodSync(program, 0o755)

    const host = startDesktop()
    const [opened] = await once(host.stdout, 'data')
    expect(String(opened)).toContain('its own window')

    const portFile = join(folder, 'data/browser/DevToolsActivePort')
    await expect.poll(() => existsSync(portFile)).toBe(true)
    // The browser writes its chosen port on the first line of this file.
    const [port] = readFileSync(portFile, 'utf8').split('\n')
    const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
    const context = browser.contexts()[0]!
    context.setDefaultTimeout(PATIENCE_MILLISECONDS)
    const [first] = context.pages()
    await first!.reload()
    await first!.getByRole('navigation').waitFor()

    // One more start shows the window, which may be closed while another one is open.
    const [other] = await Promise.all([context.waitForEvent('page'), first!.evaluate(() => void window.open('./'))])
    await first!.close()
    // text() returns when the output ends, so this also waits for the second process to let go of
    // it.
    const startAgain = async () => expect(await text(startDesktop().stdout)).toContain('already running')
    const [shown] = await Promise.all([context.waitForEvent('page'), startAgain()])
    await shown.getByRole('navigation').waitFor()
    await startAgain()
    // The last start found a window of its own still open and added no other.
    expect(context.pages()).toEqual([other, shown])
    expect(host.exitCode).toBe(null)

    // The exit is listened for before the windows close, or it could be missed.
    await Promise.all([once(host, 'exit'), other.close(), shown.close()])
    expect(host.exitCode).toBe(0)
  },
)
