import type { Database } from '../../db/database'
import { createRacesStore } from './races.store'
import { createStartsStore } from './starts.store'

/** The races of a Run Archery competition, in Ianseo's own tables. Lots are drawn by `random`. */
export const createRunArcheryStore = (db: Database, random?: () => number) => ({
  ...createStartsStore(db, random),
  ...createRacesStore(db, random),
})
export type RunArcheryStore = ReturnType<typeof createRunArcheryStore>
