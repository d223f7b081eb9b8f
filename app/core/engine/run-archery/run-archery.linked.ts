/*
 * Reads a stored race and derives what three operations leave open: who wears each bib of a timing
 * sheet and his time so far, the drawn start order, and who took the places of the next phase. The
 * results carry the names of the operations' own fields, so chosen yields wearers and was, and
 * outcome yields order.
 */
import type { LinkedChanges } from '../linked/linked-changes'
import { orderOf } from './advancement'
import { slotsOf } from './phases'
import { readRace } from './race-reads'
import { rankKey } from './race-rows'
import { phaseBehind, timesOf, wearersOf } from './races.store'
import { isoStart } from './start-times'

export const runArcheryChanges = {
  importTimes: {
    async chosen(db, tournamentId, team, event, phase, { text = '' }) {
      const race = await readRace(db, { tournamentId, team, event, phase })
      const wearers = wearersOf(race, text)
      return { wearers, was: { times: timesOf(race, wearers) } }
    },
  },
  drawStart: {
    async outcome(db, tournamentId, team, event, phase) {
      const { ranks } = await readRace(db, { tournamentId, team, event, phase })
      // Padding lets plain text comparison follow the numbers: group 2 becomes 0002 and sorts
      // before 0010. A rank without a start has an empty first part and sorts first.
      const placeOf = (rank: (typeof ranks)[number]) =>
        `${isoStart(rank.RarStartlist)} ${String(rank.RarGroup).padStart(4, '0')} ${String(rank.RarTarget).padStart(4, '0')}`
      const order = ranks.toSorted((one, other) => (placeOf(one) < placeOf(other) ? -1 : 1)).map(rankKey)
      return { order, keepOrder: false }
    },
  },
  advance: {
    /** Who took which place of the next phase: among equals, lots have decided. */
    async outcome(db, tournamentId, team, event, phase) {
      const { id, format } = await readRace(db, { tournamentId, team, event, phase })
      const next = phaseBehind(id.phase, format)
      const { ranks } = await readRace(db, { ...id, phase: next })
      return { order: orderOf(slotsOf(next, format), ranks) }
    },
  },
} satisfies LinkedChanges<'runArchery'>
