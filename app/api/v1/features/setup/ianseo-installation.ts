import { existsSync, readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { appFolder } from '../../../../core/node/app-folder'
import type { DetectedIanseo } from '../../../../core/server-setup'

export interface IanseoInstallation extends DetectedIanseo {
  pass: string
}

export const IANSEO_CONFIG = 'Common/config.inc.php'
const LANDMARKS = [IANSEO_CONFIG, 'Common/Fun_DB.inc.php']

const MOST_FOLDERS = 8

/** `$CFG->NAME = 'value';`, in either kind of quotes. */
const ASSIGNMENT = /^\s*\$CFG->(\w+)\s*=\s*(['"])((?:\\.|(?!\2).)*)\2\s*;/gms

/** The database settings in the text of Ianseo's configuration, which is never run. */
function readSettings(configuration: string) {
  const settings = new Map(
    [...configuration.matchAll(ASSIGNMENT)].map(([, name, , value = '']) => [name, value.replace(/\\(['"\\])/g, '$1')]),
  )
  const [host, user, pass, dbName] = ['W_HOST', 'W_USER', 'W_PASS', 'DB_NAME'].map((name) => settings.get(name))
  if (host === undefined || user === undefined || pass === undefined || dbName === undefined) return
  return { host, user, pass, dbName }
}

/** Empty where the server may not read it. */
function readText(file: string) {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return ''
  }
}

/** The installations of Ianseo around a folder, the nearest first. */
function installationsAround(folder: string, left = MOST_FOLDERS): string[] {
  const parent = dirname(folder)
  const further = left > 1 && parent !== folder ? installationsAround(parent, left - 1) : []
  return LANDMARKS.every((file) => existsSync(join(folder, file))) ? [folder, ...further] : further
}

/** The folder of the Ianseo into which this server was placed, as one of its modules. */
export const findIanseoRoot = (folder = appFolder): string | undefined => installationsAround(folder)[0]

/** The Ianseo into which this server was placed, with its database. */
export function findIanseo(folder = appFolder): IanseoInstallation | undefined {
  for (const ianseoRoot of installationsAround(folder)) {
    const settings = readSettings(readText(join(ianseoRoot, IANSEO_CONFIG)))
    if (settings) return { ...settings, ianseoRoot }
  }
}
