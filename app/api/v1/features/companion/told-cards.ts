import { deviceTokenOf } from '../../lib/device-token'
import type { ApiRequest } from '../../lib/request'
import { sha256 } from '../auth/passwords'

/** How many distances are remembered, over all phones. Those told longest ago go first. */
const MOST = 20_000

/** The arrows that each phone was last told of a distance, as printed. */
const lastTold = new Map<string, string>()

function keyOf({ headers }: Pick<ApiRequest, 'headers'>, card: number, distance: number) {
  const token = deviceTokenOf(headers)
  return token && [sha256(token), card, distance].join()
}

/** What the phone that asks was last told of a distance of a card. */
export const toldOf = (request: Pick<ApiRequest, 'headers'>, card: number, distance: number) =>
  lastTold.get(keyOf(request, card, distance) ?? '')?.split(',')

export function rememberTold(
  request: Pick<ApiRequest, 'headers'>,
  card: number,
  distance: number,
  arrows: readonly string[],
) {
  const key = keyOf(request, card, distance)
  if (!key) return
  lastTold.delete(key)
  lastTold.set(key, arrows.join())
  if (lastTold.size > MOST) lastTold.delete(lastTold.keys().next().value!)
}
