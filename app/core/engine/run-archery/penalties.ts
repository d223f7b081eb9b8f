import { sum } from '../../collections'
import type { EventFormat } from './event-format'

interface Shoot {
  arrows: number
  hits: number
  loopsDone: number
}

/** What one shoot costs, in seconds: a loop for each spot left standing, and time for what was not shot or run. */
export function shootPenalties(
  { arrows, hits, loopsDone }: Shoot,
  format: Pick<EventFormat, 'arrows' | 'spots' | 'penalty' | 'loopPenalty'>,
) {
  const shot = Math.max(0, arrows)
  const hit = Math.min(format.spots, Math.max(0, hits))
  const done = Math.max(0, loopsDone)
  const isEntered = shot > 0 || hit > 0 || done > 0
  const loops = isEntered ? format.spots - hit : 0
  const extraArrows = Math.max(0, shot - format.arrows)
  const missingArrows = loops ? Math.max(0, format.arrows - shot) : 0
  const missingLoops = Math.max(0, loops - done)
  return {
    loops,
    extraArrows,
    missingArrows,
    missingLoops,
    arrowPenalty: (extraArrows + missingArrows) * format.penalty,
    loopPenalty: missingLoops * format.loopPenalty,
  }
}

interface Lap {
  lapTime: number
  arrowPenalty: number
  loopPenalty: number
}

export const toMilliseconds = (seconds: number) => Math.round(seconds * 1000) / 1000

/** Adds a race up, in seconds. `timeTotal` is the running time as it was measured, `plus` and `minus` the referees'. */
export function raceTotals(
  laps: readonly Lap[],
  { timeTotal, plus, minus }: { timeTotal: number; plus: number; minus: number },
) {
  const running = toMilliseconds(Math.max(timeTotal, sum(laps.map(({ lapTime }) => lapTime))))
  const arrowPenalty = sum(laps.map((lap) => lap.arrowPenalty))
  const loopPenalty = sum(laps.map((lap) => lap.loopPenalty))
  return {
    running,
    arrowPenalty,
    loopPenalty,
    lapsDone: laps.filter(({ lapTime }) => lapTime > 0).length,
    final: running > 0 ? toMilliseconds(running + arrowPenalty + loopPenalty + plus - minus) : 0,
  }
}
