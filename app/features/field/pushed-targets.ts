import type { BoardArcher } from '../../core/engine/field/board'
import { writePlace } from '../../core/engine/names'
import type { PushedTarget } from '../../core/services/inscriptions-sync.service'

/** How the online registration service writes a place: 01A. */
const targetNumber = ({ QuTarget, QuLetter }: BoardArcher) =>
  QuTarget > 0 && QuLetter.trim() ? writePlace(QuTarget, QuLetter, 2) : null

/** One place for each licence of the session. Who waits in it and has a place in another would lose that one. */
export function targetsToPush(archers: readonly BoardArcher[], session: number): PushedTarget[] {
  const licenceOf = ({ EnCode }: BoardArcher) => EnCode.trim()
  const elsewhere = new Set(
    archers.filter((archer) => archer.QuSession !== session && targetNumber(archer)).map(licenceOf),
  )
  return archers
    .filter((archer) => archer.QuSession === session && licenceOf(archer))
    .map((archer) => ({ fftaLicence: licenceOf(archer), targetNumber: targetNumber(archer) }))
    .filter(({ fftaLicence, targetNumber }) => targetNumber || !elsewhere.has(fftaLicence))
}
