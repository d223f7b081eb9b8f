import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { chmodSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'
import { chromium } from 'playwright-core'
import { expect, test } from 'vitest'
import { findBrowser } from '../../app/desktop/shell/programs'
import { useFolder } from '../support/folder'

const folder = useFolder()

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
test.skipIf(process.platform !== 'linux')('the desktop runs once, and as long as its window is open', async () => {
  const program = join(folder, 'google-chrome-stable')
  writeFileSync(program, `#!/bin/sh\nexec ${findBrowser()} --headless=new --remote-debugging-port=0 "$@"`)
  chmodSync(program, 0o755)

  const host = startDesktop()
  const [opened] = await once(host.stdout, 'data')
  expect(String(opened)).toContain('its own window')

  const second = startDesktop()
  expect(await text(second.stdout)).toContain('already running')

  const [port] = readFileSync(join(folder, 'data/browser/DevToolsActivePort'), 'utf8').split('\n')
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const [page] = browser.contexts()[0]!.pages()
  await page!.reload()
  await page!.getByRole('navigation').waitFor()
  expect(host.exitCode).toBe(null)

  await Promise.all([once(host, 'exit'), page!.close()])
  expect(host.exitCode).toBe(0)
})
