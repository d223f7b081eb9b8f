/*
 * Tests runRelease with small scripts that run in a real child process. Every script first copies
 * its payload file and notes that file's path, so the tests can read what was sent and check that
 * the original is gone afterwards.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { useFolder } from '../../../../tests/support/folder'
import { runRelease } from './release.ipc'

const folder = useFolder()
const kept = (file: string) => readFileSync(join(folder, file), 'utf8')

/** Its secret must not stay behind. */
const isPayloadThere = () => existsSync(kept('payload-file.txt'))

function writeScript(code: string) {
  mkdirSync(join(folder, 'scripts/release'), { recursive: true })
  // argv holds the interpreter, the script, the flag and then the file, hence index 3. The bare
  // names land in the test's folder because the script runs there.
  const keep = `import fs from 'node:fs'
    fs.copyFileSync(process.argv[3], 'payload.json')
    fs.writeFileSync('payload-file.txt', process.argv[3])
  `
  writeFileSync(join(folder, 'scripts/release/release.mjs'), keep + code)
}

test('the script gets a whole payload, and its answer comes back', async () => {
  await expect(runRelease(folder, {})).rejects.toThrow('Release script not found: ')
  writeScript('console.log(JSON.stringify({ ok: false, error: "No notes" }))')
  // Notes that are no list become an empty one, no targets become both, and the given projectRoot
  // gives way to the folder.
  const given = { version: '0.2.17', notes: 'x', targets: [], publishUrl: '', projectRoot: '/elsewhere' }
  expect(await runRelease(folder, given)).toEqual({ ok: false, error: 'No notes' })
  expect(JSON.parse(kept('payload.json'))).toEqual({
    version: '0.2.17',
    channel: 'dev',
    title: 'marwen_v0.2.17',
    notes: [],
    targets: ['web', 'desktop'],
    publishUrl: '',
    resetPatchNotesAfterStableRelease: false,
    buildDate: new Date().toISOString().slice(0, 10),
    projectRoot: folder,
    desktopProjectPath: folder,
  })
  expect(isPayloadThere()).toBe(false)
})

// With no output the code is told, output alone becomes the message, and error output goes before
// it.
test.each([
  ['process.exit(3)', 'Release command failed with code 3'],
  ['console.log("out"); process.exitCode = 1', 'out'],
  ['console.log("out"); console.error("wrong"); process.exitCode = 1', 'wrong'],
])('%s fails with %j', async (code, message) => {
  writeScript(code)
  // Given an Error, toThrow compares the whole message, not a part.
  await expect(runRelease(folder, { version: '1' })).rejects.toThrow(new Error(message))
  expect(isPayloadThere()).toBe(false)
})

test('an answer in plain text counts as a success', async () => {
  writeScript('console.log(" Done "); console.error("1 file")')
  expect(await runRelease(folder, { version: '1' })).toEqual({ ok: true, raw: 'Done', stderr: '1 file' })
})
