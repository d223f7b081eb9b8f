// What documents are made by, which a page loads with the first of them.
import { buildFieldOfPlayDocument } from './documents/field-plan-document'
import { buildQualificationResultsDocument } from './documents/qualification-results'
import { buildRegistrationListDocument } from './documents/registration-list'
import {
  buildRegistrationAlphaListDocument,
  buildRegistrationClubListDocument,
  buildRegistrationEquipmentControlDocument,
  buildRegistrationGreffeDocument,
} from './documents/registration-lists'
import { buildSchedulerDocument } from './documents/schedule-document'

export { withReadImages } from './document-images'
export { buildLeagueStandingsDocument } from './documents/league-standings'
export { archersWithoutCard } from './documents/score-cards/lanes'
export { buildTargetPlanDocument } from './documents/target-plan'
export { buildPdfContextFromBundle } from './pdf-context'
export { scoreCardContext } from './score-card-context'

/** Of what is stored of a competition, by what stands in the name of the file. */
export const reports = {
  'qualification-results': buildQualificationResultsDocument,
  'registration-list': buildRegistrationListDocument,
  'field-of-play': buildFieldOfPlayDocument,
  schedule: buildSchedulerDocument,
}

/** Of who is registered, in the same way. */
export const registrationLists = {
  'registered-archers-by-club': buildRegistrationClubListDocument,
  'registered-archers-alphabetical': buildRegistrationAlphaListDocument,
  'check-in-list': buildRegistrationGreffeDocument,
  'equipment-control-list': buildRegistrationEquipmentControlDocument,
}
