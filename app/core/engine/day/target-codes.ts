import type { SessionRow } from '../../db/schema'
import { expandTargetRanges, targetRequestPayload } from '../devices/device-codes'
import { groupIndex, groupLetter } from '../devices/device-target'
import { isQualification } from './participants'

/** As many targets as most fields have, where no session tells. */
const USUAL_TARGETS = 25

type Size = Pick<SessionRow, 'SesType' | 'SesFirstTarget' | 'SesTar4Session'>

const lastTarget = (sessions: readonly Size[]) =>
  Math.max(
    0,
    ...sessions
      .filter(isQualification)
      .map(({ SesFirstTarget, SesTar4Session }) => (SesFirstTarget || 1) + SesTar4Session - 1),
  ) || USUAL_TARGETS

/** The codes that send scoring devices to the targets: "1-20, 25", or all of them. */
export function targetCodes(
  tourCode: string,
  sessions: readonly Size[],
  { targets, group }: { targets: string; group: string },
) {
  const last = lastTarget(sessions)
  const index = groupIndex(group)
  return expandTargetRanges(targets.trim() || `1-${last}`, last).map((target) => ({
    target,
    /** The letter of the devices' group, if they are in one. */
    group: groupLetter(index),
    payload: targetRequestPayload(tourCode, target, index),
  }))
}
