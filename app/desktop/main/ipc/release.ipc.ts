/*
 * Makes a release by running a script from the application's folder in a Node process of its own.
 * payloadOf completes the page's fields, which go into a temporary file whose path the script gets
 * as an argument. The exit code and the output then become the result or the error.
 */
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join, resolve } from 'node:path'
import { text } from 'node:stream/consumers'
import { type Fields, recordOf } from '../../../core/records'
import type { ReleaseResult } from '../../../core/updates/release'
import type { BridgeHost } from '../bridge-host'

const SCRIPT = 'scripts/release/release.mjs'
const INTERPRETER = process.platform === 'win32' ? 'node.exe' : 'node'

/** What the script reads; a field without a value is left out. */
function payloadOf(given: Fields, projectRoot: string) {
  const { version, channel, title, notes, targets, publishUrl, publishSecret, buildDate, updateBaseUrl } = given
  return {
    version,
    channel: channel || 'dev',
    title: title || `marwen_v${version}`,
    notes: Array.isArray(notes) ? notes : [],
    targets: Array.isArray(targets) && targets.length ? targets : ['web', 'desktop'],
    publishUrl,
    publishSecret,
    resetPatchNotesAfterStableRelease: Boolean(given.resetPatchNotesAfterStableRelease),
    buildDate: buildDate || new Date().toISOString().slice(0, 10),
    updateBaseUrl,
    projectRoot,
    desktopProjectPath: given.desktopProjectPath || projectRoot,
  }
}

async function runScript(script: string, payloadFile: string, folder: string): Promise<ReleaseResult> {
  const child = spawn(INTERPRETER, [script, '--payload-file', payloadFile], {
    cwd: folder,
    stdio: ['ignore', 'pipe', 'pipe'],
    windowsHide: true,
  })
  // The close event, unlike exit, waits for both streams to end; error comes when the process
  // cannot be started.
  const ended = new Promise<number | null>((settle, fail) => child.once('error', fail).once('close', settle))
  // Both streams are read while the script runs, since a full pipe would hold it up.
  const [code, output, errors] = await Promise.all([ended, text(child.stdout), text(child.stderr)])
  const [raw, stderr] = [output.trim(), errors.trim()]
  // A script ended by a signal has the code null and fails too.
  if (code !== 0) throw new Error(stderr || raw || `Release command failed with code ${code}`)
  try {
    // Output that is no JSON, even none at all, counts as a success, since the code was 0.
    return JSON.parse(raw)
  } catch {
    return { ok: true, raw, stderr }
  }
}

/** Has the script in the application's folder make a release. Its secret stands in a file only while that runs. */
export async function runRelease(applicationFolder: string, given: unknown): Promise<ReleaseResult> {
  const folder = resolve(applicationFolder)
  const script = join(folder, SCRIPT)
  if (!existsSync(script)) throw new Error(`Release script not found: ${script}`)
  const payloadFile = join(tmpdir(), `marwen-release-${Date.now()}.json`)
  try {
    const payload = JSON.stringify(payloadOf(recordOf(given), folder), null, 2)
    // With wx this fails rather than write into a file that is already there.
    await writeFile(payloadFile, payload, { mode: 0o600, flag: 'wx' })
    // Without await, the file would be removed while the script still needs it.
    return await runScript(script, payloadFile, folder)
  } finally {
    // A removal that fails must not take the place of the script's result or error.
    await rm(payloadFile, { force: true }).catch(() => {})
  }
}

export const registerReleaseIpc = (host: BridgeHost, applicationFolder: string) =>
  host.register('release', () => ({ run: (payload) => runRelease(applicationFolder, payload) }))
