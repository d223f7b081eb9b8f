import { createHash } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { hasSources, root } from './prepare.mjs'

/** What a server keeps among its sources: configuration, the key to its codes, copies of competitions. */
const KEPT = [
  'api/data',
  'api/v1/logs',
  'backups',
  'config',
  'ianseo-authentication',
  'ianseo-config.inc.php',
  'marwen.key',
  'recovery-kits',
  'tenants',
].map((path) => `app/${path}`)
const isKept = (path) => KEPT.includes(path) || /\.sqlite(?:-\w+)?$/.test(path)

/** Changes with the path, size and time of every source that may end up in a bundle. */
export function stampOf({ without = /^$/, folders = ['app'] } = {}, base = root) {
  const hash = createHash('sha256').update(base)
  const add = (file) => {
    const { size, mtimeMs } = statSync(`${base}/${file}`)
    hash.update(`${file} ${size} ${mtimeMs}\n`)
  }
  const visit = (folder) => {
    for (const entry of readdirSync(`${base}/${folder}`, { withFileTypes: true })) {
      const path = `${folder}/${entry.name}`
      if (without.test(`${path}/`) || isKept(path) || path.endsWith('.test.ts')) continue
      if (entry.isDirectory()) visit(path)
      else add(path)
    }
  }
  for (const file of ['package-lock.json', 'vite.config.ts', 'tools/build.mjs']) add(file)
  folders.forEach(visit)
  return hash.digest('hex')
}

const stampIn = (folder) => `${folder}/stamp`

/** Has a bundle count as built from the present sources. */
export const markAsBuilt = (folder, stamp = hasSources() ? stampOf() : '') =>
  writeFileSync(stampIn(folder), stamp, { flush: true })

export const isBuiltFrom = (folder, stamp) =>
  existsSync(stampIn(folder)) && readFileSync(stampIn(folder), 'utf8') === stamp
