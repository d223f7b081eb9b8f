/*
 * Settles for each change of badges what has to be known beforehand: `chosen` gives values such as
 * the number of a new model or the time of a passage, and `was` gives what is stored now.
 */
import type { Database } from '../../db/database'
import { localSqlDateTime } from '../../db/date-time'
import type { LinkedChanges } from '../linked/linked-changes'
import { photoOf } from './badges.store'
import { findCard, readCards } from './cards.store'

const MOST_MODELS = 255

/** One that hardly anybody takes on the web meanwhile. */
async function freeNumber(db: Database, tournamentId: number, type: unknown) {
  // Numbers count by type, so a bib with the number 1 leaves 1 free for a badge.
  const taken = new Set(
    (await readCards(db, tournamentId)).flatMap((card) => (card.type === type ? [card.number] : [])),
  )
  const free = Array.from({ length: MOST_MODELS }, (_, index) => index + 1).filter((number) => !taken.has(number))
  return free[Math.floor(Math.random() * free.length)]
}

export const badgeChanges = {
  saveCard: {
    // Should another model have that number nevertheless, that one stays.
    chosen: async (db, tournamentId, { number, type }) =>
      number ? {} : { number: await freeNumber(db, tournamentId, type), was: { name: '' } },
  },
  deleteCard: {
    // Where there is no such model, `was` is an empty record.
    was: async (db, tournamentId, type, number) => findCard(await readCards(db, tournamentId), type, number) ?? {},
  },
  setPhoto: { was: (db, _tournamentId, enId) => photoOf(db, enId) },
  deletePhoto: { was: (db, _tournamentId, enId) => photoOf(db, enId) },
  scan: { chosen: async (_db, _tournamentId, { at = localSqlDateTime() }) => ({ at }) },
} satisfies LinkedChanges<'badges'>
