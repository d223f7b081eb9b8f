import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { type Fields, recordOf } from '../records'

/** Holds what the running release brought along. */
export const releaseFolder = join(import.meta.dirname, '../..')

export const releaseInfoFile = (folder: string) => join(folder, 'app/config/release-info.json')

/** What describes a release; nothing where that cannot be read: it still starts. */
export function readRelease(folder = releaseFolder): Fields {
  try {
    return recordOf(JSON.parse(readFileSync(releaseInfoFile(folder), 'utf8')))
  } catch {
    return {}
  }
}

export const versionOf = (folder?: string) => String(readRelease(folder).version || '0.0.0')
