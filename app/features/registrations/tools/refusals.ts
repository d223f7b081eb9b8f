/*
 * Turns a refusal code into a sentence for the user and appends the places or people concerned, if
 * any are given.
 */
import type { ParticipantRefusal } from '../../../core/engine/registrations/participants'
import type { Translator } from '../../../core/i18n/i18n'

/** Why a change of many, or of a club, is refused, with the places or people that it is about. */
export function refusalText(code: string, details: readonly string[] = [], { t }: Translator): string {
  // Typed as a full record, so a refusal code added to the type does not compile until it has a
  // text here.
  const texts: Record<ParticipantRefusal, string> = {
    NOTHING_TO_DO: t('participants.refusals.nothingToDo', 'Choose what is to change.'),
    BAD_STATUS: t('participants.refusals.badStatus', 'Choose the status.'),
    BAD_SESSION: t('participants.refusals.badSession', 'Choose the session to move to.'),
    TARGET_BELOW_ONE: t('participants.refusals.targetBelowOne', 'Some targets would go below target 1.'),
    TARGET_OUTSIDE: t('participants.refusals.targetOutside', 'Some places do not exist in their session'),
    TARGET_TAKEN: t('participants.refusals.targetTaken', 'Some places are already taken by other archers'),
    ALREADY_REGISTERED: t('participants.refusals.alreadyRegistered', 'Some archers are in that session already'),
    NO_SCORES: t('participants.refusals.noScores', 'Nobody in the selection has a qualification score.'),
    UNKNOWN_OPERATION: t('participants.refusals.unknownOperation', 'Choose what to do.'),
    CLUB_UNKNOWN: t('participants.refusals.clubUnknown', 'The competition has no club with this code.'),
    BAD_DAY: t('participants.refusals.badDay', 'This day does not exist.'),
    CLUB_SELF: t('participants.refusals.clubSelf', 'A club cannot belong to itself.'),
  }
  // A code without a text is shown as it is, so the user still sees a reason.
  const text = texts[code as ParticipantRefusal] ?? code
  // For TARGET_TAKEN with the details 1A and 1B this gives "Some places are already taken by other
  // archers (1A, 1B)"; with no details the brackets are left out.
  return details.length ? `${text} (${details.join(', ')})` : text
}
