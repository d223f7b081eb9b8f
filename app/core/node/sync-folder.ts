import { closeSync, fsyncSync, openSync } from 'node:fs'

/** Lets a power cut take back no file that was made, renamed or removed in the folder. */
export function syncFolder(folder: string) {
  let handle: number | undefined
  try {
    handle = openSync(folder, 'r')
    fsyncSync(handle)
  } catch {
    // Windows and some network drives offer no such thing, and what was done stands.
  }
  // Windows moves no folder in which something is open.
  if (handle !== undefined) closeSync(handle)
}
