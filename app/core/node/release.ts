import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Fields, recordOf } from '../records'

/** What describes this release; nothing where that cannot be read: it still starts. */
export function readRelease(appFolder: string): Fields {
  try {
    return recordOf(JSON.parse(readFileSync(join(appFolder, 'app/config/release-info.json'), 'utf8')))
  } catch {
    return {}
  }
}

export const versionOf = (appFolder: string) => String(readRelease(appFolder).version || '0.0.0')
