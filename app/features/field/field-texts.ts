import type { TargetPlan, TargetState } from '../../core/engine/field/evaluation'
import { archerName, ownSessionName } from '../../core/engine/names'
import type { Translator } from '../../core/i18n/i18n'

export const nameOf = (archer: Parameters<typeof archerName>[0], { t }: Translator): string =>
  archerName(archer) || t('field.unknownArcher', 'Unknown archer')

export const sessionLabel = (n: number, { t }: Translator) => t('field.sessionLabel', { n }, 'Session {n}')

/** What a session is called besides. */
export const sessionName = ({ order, name }: { order: number; name: string }, i18n: Translator) =>
  ownSessionName(order, name, sessionLabel(order, i18n))

/** Each state of a target with the tone in which it is shown. */
export const STATE_TONES: Record<TargetState, 'danger' | 'warning' | 'info' | 'success' | 'muted'> = {
  sameLetter: 'danger',
  wrongFace: 'danger',
  reservedTaken: 'info',
  mixedDistance: 'danger',
  singleClub: 'warning',
  majorityClub: 'warning',
  full: 'success',
  free: 'muted',
}

export function stateLabel(state: TargetState, { t }: Translator): string {
  const labels: Record<TargetState, string> = {
    sameLetter: t('field.plan.state.sameLetter', 'Archers on the same letter'),
    wrongFace: t('field.plan.state.wrongFace', 'Incompatible face'),
    reservedTaken: t('field.plan.state.reservedTaken', 'Reserved place taken'),
    mixedDistance: t('field.plan.state.mixedDistance', 'Mixed distances'),
    singleClub: t('field.plan.state.singleClub', 'Single club'),
    majorityClub: t('field.plan.state.majorityClub', 'Majority club'),
    full: t('field.plan.state.full', 'Full'),
    free: t('field.plan.state.free', 'Free'),
  }
  return labels[state]
}

/** What is wrong on a target, in a few words each. */
export const issueTexts = ({ issues }: Pick<TargetPlan, 'issues'>, { t }: Translator): string[] =>
  issues.map((issue) => {
    if (issue.code === 'sameLetter') return t('field.plan.issue.sameLetter', issue, 'Two archers on {letters}')
    if (issue.code === 'wrongFace') return t('field.plan.issue.wrongFace', 'Different faces in one column')
    if (issue.code === 'reservedTaken')
      return t('field.plan.issue.reservedTaken', issue, 'Reserved place taken: {letters}')
    return t('field.plan.issue.mixedDistance', issue, 'Distances {distances} m')
  })

/** "70 m", however the distance was typed. */
export const distanceLabel = (distance: string) => distance && `${distance.trim().replace(/\s*m$/i, '')} m`

/** Why targets can neither be added nor taken away, nor the field plan be saved. */
export const dataLocked = ({ t }: Translator) => t('field.dataLocked', 'The tournament data is locked')
