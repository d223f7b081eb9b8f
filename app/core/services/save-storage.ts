import { isRecord } from '../records'
import type { Save } from './save.service'

const PREFIX = 'marwen-saves'

/** What failed as data, and back. */
const toRecord = (error: unknown) => (error instanceof Error ? { ...error, message: error.message } : undefined)
const toError = (fields?: object) => fields && Object.assign(new Error(), fields)

/**
 * Keeps what a page still has to save in the browser's storage, and takes over what pages have left there that are
 * gone: phones discard them in a pocket. `place` tells installations at one address apart.
 */
export function createSaveStorage(place: string) {
  const beginning = `${PREFIX} ${place} `
  const ownKey = beginning + Math.random().toString(36).slice(2)
  const watched = new Set([ownKey])

  function read(key: string): Save[] {
    try {
      const kept: unknown = JSON.parse(localStorage.getItem(key) ?? '[]')
      return Array.isArray(kept) ? (kept.filter(isRecord) as unknown as Save[]) : []
    } catch {
      return []
    }
  }

  return {
    keep(saves: readonly Save[]) {
      const list = saves.map(({ id, domain, name, args, label, user, state, error, wasSent }) => ({
        ...{ id, domain, name, args, label, user, wasSent },
        state: state === 'refused' ? state : 'waiting',
        error: toRecord(error),
      }))
      try {
        if (list.length) localStorage.setItem(ownKey, JSON.stringify(list))
        else localStorage.removeItem(ownKey)
      } catch {
        // Where the browser keeps nothing more, the page still holds it.
      }
    },

    /** Hands over what each other page has left, as soon as that page is gone. */
    inherit(take: (saves: Save[]) => void) {
      function takeFrom(key: string) {
        const left = read(key).map((save) => ({ ...save, error: toError(save.error as object) }))
        if (left.length) take(left)
        localStorage.removeItem(key)
      }
      // Each page holds a lock for as long as it lives. At addresses without https, browsers have no locks.
      const { locks } = navigator
      function watch(key: string | null) {
        if (!key?.startsWith(beginning) || watched.has(key)) return
        watched.add(key)
        if (locks) locks.request(key, () => takeFrom(key))
        else takeFrom(key)
      }
      locks?.request(ownKey, () => new Promise(() => {}))
      for (const key of Object.keys(localStorage)) watch(key)
      if (locks) window.addEventListener('storage', ({ key }) => watch(key))
    },
  }
}
export type SaveStorage = ReturnType<typeof createSaveStorage>
