/*
 * Prepares a version from a package made for the test and renames its folder into the live place,
 * with file access going through byWindowsRules.
 */
import { readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { useFolder } from '../../../../tests/support/folder'
import { packageOf } from '../../../../tests/support/update-server'
import { prepareVersion } from './package'
import { openWorkspace } from './workspace'

// The replacement holds for package.ts and workspace.ts too, not just for the renameSync below.
vi.mock('node:fs', async (load) =>
  (await import('../../../../tests/support/windows-files')).byWindowsRules(await load()),
)

const folder = useFolder()

test('a version that is ready can be moved into its place', async () => {
  const workspace = openWorkspace(folder)
  writeFileSync(workspace.package, packageOf('2'))
  const live = join(folder, 'marwen')
  renameSync(await prepareVersion(workspace, live), live)
  expect(readFileSync(join(live, 'web/server.js'), 'utf8')).toBe('2')
})
