import { createHash } from 'node:crypto'
import { cpSync, existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs'
import { join, relative } from 'node:path'
import { messageOf } from '../../../../core/errors'
import type { Log } from '../../lib/log'
import { refusal } from '../auth/refusals'
import { PROOF_OF_MODULE } from './configuration'

/** By their paths below the folder, with "/" between its parts. */
function filesIn(folder: string): string[] {
  if (!existsSync(folder)) return []
  return readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map((entry) => relative(folder, join(entry.parentPath ?? entry.path, entry.name)).replaceAll('\\', '/'))
    .sort()
}

const digestOf = (file: string) => createHash('md5').update(readFileSync(file)).digest('hex')

/** How far the sign-in module stands in Ianseo, and whether it is the one that this installation brings. */
export function compareModule(source: string, target: string) {
  const files = Object.fromEntries(
    filesIn(source).map((file) => {
      const deployed = existsSync(join(target, file))
      return [file, { deployed, same: deployed && digestOf(join(source, file)) === digestOf(join(target, file)) }]
    }),
  )
  const all = Object.values(files)
  return {
    // A folder alone proves nothing: Ianseo would refuse every page.
    deployed: existsSync(join(target, PROOF_OF_MODULE)) && all.every(({ deployed }) => deployed),
    drift: all.some(({ deployed, same }) => deployed && !same),
    files,
  }
}

/** Copies the module into Ianseo. */
export function deployModule(source: string, target: string, log: Log) {
  if (!existsSync(source)) throw refusal('Module source introuvable dans ce paquet Marwen.')
  try {
    mkdirSync(target, { recursive: true, mode: 0o755 })
  } catch {
    throw refusal(`Impossible de créer ${target}`)
  }
  for (const file of filesIn(source)) {
    try {
      cpSync(join(source, file), join(target, file))
    } catch (error) {
      log.error('IanseoAuth', 'file not deployed', { file, error: messageOf(error) })
    }
  }
}
