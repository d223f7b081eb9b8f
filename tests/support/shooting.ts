import { letterOf } from '../../app/core/engine/scoring/arrows'

/** Numbers between 0 and 1 that look random and are the same at every run. */
export function createRandom(seed: number) {
  let state = seed
  return () => {
    state = (state * 48_271) % 2_147_483_647
    return state / 2_147_483_647
  }
}

const weightOf = (arrow: string) => letterOf(arrow)!.weight

/** An arrow string of ends of six, best arrow first; the hits scatter around the centre by `spread` rings. */
export function shoot(random: () => number, spread: number, arrows: number): string {
  const shot = Array.from({ length: arrows }, () => {
    const rings = spread * Math.sqrt(-2 * Math.log(random()))
    return rings < 0.5 ? 'K' : ('LJIHGFEDCB'[Math.floor(rings)] ?? 'A')
  })
  const ends = Array.from({ length: Math.ceil(arrows / 6) }, (_, end) => shot.slice(6 * end, 6 * end + 6))
  return ends.flatMap((end) => end.sort((a, b) => weightOf(b) - weightOf(a))).join('')
}
