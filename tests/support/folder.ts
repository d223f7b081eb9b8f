import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll } from 'vitest'

/** A new folder for the tests of a file or of the `describe` around the call. */
export function useFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'marwen-'))
  afterAll(() => rmSync(folder, { recursive: true }))
  return folder
}
