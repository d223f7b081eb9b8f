/*
 * Wraps Node's file functions so that tests meet two of Windows' refusals on any platform. It
 * keeps a map of the handles opened through the wrapper; files opened in other ways, even by the
 * real functions underneath, go unnoticed.
 */
import type * as Fs from 'node:fs'
import { resolve, sep } from 'node:path'
import { codedError } from '../../app/core/errors'

const refusal = (task: string) => codedError('EPERM', `EPERM: operation not permitted, ${task}`)

/** Node's files as Windows has them: it flushes no folder, and moves none in which something is open. */
export function byWindowsRules(fs: typeof Fs): typeof Fs {
  const open = new Map<number, string>()
  const rules: Partial<typeof Fs> = {
    openSync(path, ...rest) {
      const handle = fs.openSync(path, ...rest)
      open.set(handle, resolve(String(path)))
      return handle
    },
    closeSync(handle) {
      open.delete(handle)
      fs.closeSync(handle)
    },
    fsyncSync(handle) {
      if (fs.fstatSync(handle).isDirectory()) throw refusal('fsync')
      fs.fsyncSync(handle)
    },
    renameSync(from, to) {
      // The separator at the end keeps `next2` from counting as inside `next`, while the folder's
      // own handle still counts.
      const isWithin = (path: string) => `${path}${sep}`.startsWith(`${resolve(String(from))}${sep}`)
      if ([...open.values()].some(isWithin)) throw refusal(`rename '${from}'`)
      fs.renameSync(from, to)
    },
  }
  return { ...fs, ...rules }
}
