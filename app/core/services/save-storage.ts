import { isRecord } from '../records'
import { createPageLists } from '../storage/page-lists'
import type { Save } from './save'

/** What failed as data, and back. */
const toRecord = (error: unknown) => (error instanceof Error ? { ...error, message: error.message } : undefined)
const toError = (fields: unknown) => (isRecord(fields) ? Object.assign(new Error(), fields) : undefined)

/**
 * Keeps what a page still has to save in the browser, and takes over what pages have left there that are gone: phones
 * discard them in a pocket. `place` tells installations at one address apart.
 */
export function createSaveStorage(place: string) {
  const lists = createPageLists<Save>(`marwen-saves ${place}`)

  return {
    keep(saves: readonly Save[]) {
      lists.keep(
        saves.map(({ id, domain, name, args, label, user, database, state, error, wasSent }) => ({
          id,
          domain,
          name,
          args,
          label,
          user,
          database,
          wasSent,
          state: state === 'refused' ? state : 'waiting',
          error: toRecord(error),
        })),
      )
    },

    /** Completes once what is left by now has been handed over, or cannot be had. */
    inherit: (take: (saves: Save[]) => void) =>
      lists.inherit((left) => take(left.map((save) => ({ ...save, error: toError(save.error) })))).catch(() => {}),
  }
}
export type SaveStorage = ReturnType<typeof createSaveStorage>
