import type { MwDeviceEndsRow } from '../../db/schema'
import { alignRows, type RowValues } from '../../db/statements'
import type { Distance } from '../ranking/distances'
import { holdsTyped } from '../results/score-card'
import { type DeviceCards, type DevicePlace, placeKey } from './device-cards'
import type { KeptEnd } from './late-ends'
import { mergeDistanceArrows, readEnd } from './staged-arrows'

const KEY = ['DeTournament', 'DeSession', 'DeTarget', 'DeLetter', 'DeDistance', 'DeEnd']

interface Kept extends KeptEnd {
  place: DevicePlace
  /** What is stored of it; nothing of one that is new. */
  row?: MwDeviceEndsRow
}

/** What has come from each place of a competition, with what is being added. */
export function openKept(tournamentId: number, rows: readonly MwDeviceEndsRow[], cards: DeviceCards) {
  /** Whoever has cleared an end waits for another one: it may be from the practice, and others stand there by now. */
  function isCleared({ DeArcher, DeDistance, DeEnd, DeArrows, DeIsDropped }: MwDeviceEndsRow) {
    const card = cards.of(DeArcher)
    const distance = DeDistance as Distance
    if (!card || DeIsDropped) return false
    const end = { end: DeEnd, arrows: DeArrows }
    const stands = readEnd(card.row[`QuD${distance}Arrowstring`], end, card.layoutOf(distance))
    return !stands.trim() && !holdsTyped(card.row, distance)
  }

  const byPlace = new Map<string, Kept[]>()
  const changed = new Set<Kept>()
  const cleared: MwDeviceEndsRow[] = []

  function at(place: DevicePlace) {
    const key = placeKey(place)
    const ends = byPlace.get(key) ?? []
    byPlace.set(key, ends)
    return ends
  }
  for (const row of rows) {
    const place = { session: row.DeSession, target: row.DeTarget, letter: row.DeLetter }
    if (isCleared(row)) cleared.push(row)
    else
      at(place).push({
        place,
        row,
        distance: row.DeDistance,
        end: row.DeEnd,
        arrows: row.DeArrows,
        archer: row.DeArcher,
        isDropped: row.DeIsDropped !== 0,
      })
  }

  return {
    at: (place: DevicePlace): readonly KeptEnd[] => at(place),

    /** Keeps an end as the last one from its place; a blank leaves what came before. */
    keep(place: DevicePlace, { distance, end, arrows, archer, isDropped }: KeptEnd) {
      const ends = at(place)
      const last = ends.find((one) => one.distance === distance && one.end === end)
      const kept = last ?? { place, distance, end, arrows: '', archer, isDropped }
      if (!last) ends.push(kept)
      const before = kept.archer === archer ? kept.arrows : ''
      changed.add(Object.assign(kept, { arrows: mergeDistanceArrows(before, arrows), archer, isDropped }))
    },

    statements() {
      const stored = [...cleared, ...[...changed].flatMap(({ row }) => row ?? [])]
      const wanted = [...changed].map(({ place, distance, end, arrows, archer, isDropped }) => ({
        DeTournament: tournamentId,
        DeSession: place.session,
        DeTarget: place.target,
        DeLetter: place.letter ?? '',
        DeDistance: distance,
        DeEnd: end,
        DeArrows: arrows,
        DeArcher: archer,
        DeIsDropped: Number(isDropped),
      }))
      return alignRows('MwDeviceEnds', KEY, stored as unknown as RowValues[], wanted)
    },
  }
}
export type KeptEnds = ReturnType<typeof openKept>
