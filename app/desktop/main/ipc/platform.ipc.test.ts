/*
 * Tests the app and files groups by calling their methods directly, through a fake host that keeps
 * what is registered, with no socket between. Each test gets a fresh temporary folder, which
 * serves both as the release folder and as the first place on the path. Small shell scripts put
 * there take the place of the system's programs and note their arguments, so a test can check what
 * was handed over as well as what came back.
 */
import { chmodSync, existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { DesktopApi } from '../../../core/platform/desktop-api'
import type { BridgeHost } from '../bridge-host'
import { registerAppIpc } from './app.ipc'
import { registerFilesIpc } from './files.ipc'

let folder: string
let api: DesktopApi

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'marwen-'))
  // The folder comes first, so a fake program is found before a real one of the same name.
  vi.stubEnv('PATH', `${folder}:/bin:/usr/bin`)
  const groups: Record<string, unknown> = {}
  const host = {
    register(name: string, create: (gone: AbortSignal) => unknown) {
      // Runs the callback at once, with a signal that never aborts; these two groups take none.
      groups[name] = create(new AbortController().signal)
    },
  } as BridgeHost
  registerFilesIpc(host)
  registerAppIpc(host, { releaseFolder: folder, dataFolder: '/data', updateBaseUrl: '', browserVersion: () => null })
  api = groups as unknown as DesktopApi
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(folder, { recursive: true })
})

/** Puts a program on the path that notes its arguments, one a line, and then does as told. */
function fakeProgram(name: string, script: string) {
  // Each run overwrites the notes, so givenArguments tells of the last run only.
  writeFileSync(join(folder, name), `#!/bin/sh\nprintf '%s\\n' "$@" > ${folder}/arguments\n${script}`)
  chmodSync(join(folder, name), 0o755)
}
const givenArguments = () => readFileSync(join(folder, 'arguments'), 'utf8').trimEnd().split('\n')

describe.runIf(process.platform === 'linux')('on Linux', () => {
  test('the open dialog begins where asked and answers every chosen file', async () => {
    fakeProgram('zenity', 'printf "/a b.csv\\n/c.csv\\n"')
    const filters = [{ name: 'Lists', extensions: ['csv', 'txt'] }]
    const chosen = await api.files.openDialog({ defaultPath: folder, filters, properties: ['multiSelections'] })
    expect(chosen).toEqual({ canceled: false, filePaths: ['/a b.csv', '/c.csv'] })
    // The slash at the end marks the folder as a place to begin in, not as a file to propose.
    expect(givenArguments()).toEqual(
      expect.arrayContaining([`--filename=${folder}/`, '--multiple', '--file-filter=Lists | *.csv *.txt']),
    )
  })

  test('a cancelled dialog is no failure, a broken one is', async () => {
    // Exit code 1 without output is how zenity reports a cancel; the 255 below, with a message,
    // stands for a failure.
    fakeProgram('zenity', 'exit 1')
    expect(await api.files.saveDialog({ defaultPath: '/tmp/new.csv' })).toEqual({ canceled: true, filePath: undefined })
    expect(givenArguments()).toContain('--filename=/tmp/new.csv')
    fakeProgram('zenity', 'echo no display >&2; exit 255')
    await expect(api.files.openDialog()).rejects.toThrow('no display')
  })

  test.each(['file:///etc/passwd', 'javascript:alert(1)', '/usr/bin/true', ''])('refuses to open %j', async (url) => {
    fakeProgram('xdg-open', '')
    await expect(api.app.openExternal(url)).rejects.toThrow('Only web and mail addresses')
    // No notes means that no program was started: the address was refused before that.
    expect(existsSync(join(folder, 'arguments'))).toBe(false)
  })

  test('hands web addresses to the system, and tells when it refuses them', async () => {
    fakeProgram('xdg-open', '')
    expect(await api.app.openExternal('https://example.org/?a=1&b=2')).toEqual({
      ok: true,
      url: 'https://example.org/?a=1&b=2',
    })
    // The ampersand arrives untouched, within a single argument.
    expect(givenArguments()).toEqual(['https://example.org/?a=1&b=2'])
    fakeProgram('xdg-open', 'exit 3')
    await expect(api.app.openExternal('mailto:club@example.org')).rejects.toThrow('code 3')
  })
})

describe('the description of the release', () => {
  const describeAs = (content: string) => {
    mkdirSync(join(folder, 'app/config'), { recursive: true })
    // Written after the registration, which works because getInfo reads the description when it is
    // called.
    writeFileSync(join(folder, 'app/config/release-info.json'), content)
    return api.app.getInfo()
  }

  test('comes from its file', async () => {
    // These notes are text and not a list, so an empty list comes out.
    const info = await describeAs('{"version":"1.2.0","buildChannel":"beta","notes":"none"}')
    expect(info).toMatchObject({
      appName: 'Marwen',
      appVersion: '1.2.0',
      updateChannel: 'beta',
      releaseTitle: 'Marwen 1.2.0',
      releaseNotes: [],
    })
  })

  test.each(['', 'null', '[]', '{"broken'])('falls back field by field when the file holds %j', async (content) => {
    // Counts here because none of the contents names a channel; it is the last source before dev.
    vi.stubEnv('MARWEN_UPDATE_CHANNEL', 'stable')
    expect(await describeAs(content)).toMatchObject({
      appVersion: '0.0.0',
      buildChannel: 'stable',
      buildDate: null,
      environmentName: null,
      releaseSource: 'desktop-runtime',
    })
  })
})
