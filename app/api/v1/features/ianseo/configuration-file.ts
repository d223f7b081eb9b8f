import {
  chmodSync,
  chownSync,
  mkdirSync,
  readFileSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { syncFolder } from '../../../../core/node/sync-folder'
import { refusal } from '../auth/refusals'

/** Keeps passwords in whatever encoding they have. */
const ENCODING = 'latin1'

/** A web server runs what it takes for PHP, and hands out anything else with the database's password in it. */
const COPY = 'ianseo-config.inc.php'
const NEXT = 'config.inc.new.php'

export function readConfiguration(file: string): string {
  try {
    return readFileSync(file, ENCODING)
  } catch {
    throw refusal('Lecture de config.inc.php impossible.')
  }
}

/** Lets those who read one file read the other: Ianseo may run as another user than this server. */
function shareAs(file: string, like: string) {
  const { uid, gid, mode } = statSync(like)
  try {
    chownSync(file, uid, gid)
    chmodSync(file, mode)
  } catch {
    // Only root gives files away. Whoever belongs to the group keeps it.
    chownSync(file, -1, gid)
    chmodSync(file, mode | 0o040)
  }
}

/**
 * Changes Ianseo's configuration, which is whole at every moment: without it, Ianseo stands still. The former one is
 * kept in `backupFolder`, where the server alone reads it.
 */
export function changeConfiguration(path: string, backupFolder: string, change: (configuration: string) => string) {
  const former = readConfiguration(path)
  // Some installations keep it elsewhere, and have a link in its place.
  const file = realpathSync(path)
  const text = change(former)
  if (text === former) return
  try {
    mkdirSync(backupFolder, { recursive: true, mode: 0o700 })
    const copy = join(backupFolder, COPY)
    rmSync(copy, { force: true })
    writeFileSync(copy, former, { encoding: ENCODING, mode: 0o600, flush: true })
  } catch {
    throw refusal('Sauvegarde .bak de config.inc.php impossible.')
  }
  const next = join(dirname(file), NEXT)
  try {
    rmSync(next, { force: true })
    writeFileSync(next, text, { encoding: ENCODING, mode: 0o600, flush: true })
    shareAs(next, file)
    renameSync(next, file)
  } catch {
    rmSync(next, { force: true })
    throw refusal('Écriture de config.inc.php impossible.')
  }
  syncFolder(dirname(file))
}
