import { archerOperations } from '../archers/archers.operations'
import { awardOperations } from '../awards/awards.operations'
import { badgeOperations } from '../badges/badges.operations'
import { beursaultOperations } from '../beursault/beursault.operations'
import { clubBadgeOperations } from '../club-badges/club-badges.operations'
import { dayOperations } from '../day/day.operations'
import { deviceOperations } from '../devices/devices.operations'
import { tvOperations } from '../display/tv.operations'
import { division1Operations } from '../division-1/division-1.operations'
import { fieldPlanOperations } from '../field/field-plan.operations'
import { finalReportOperations } from '../final-report/final-report.operations'
import { bracketOperations, teamBracketOperations } from '../finals/brackets.operations'
import { finalsGroupOperations } from '../finals/groups/finals-groups.operations'
import { greffeOperations } from '../greffe/greffe.operations'
import { leagueOperations } from '../league/league.operations'
import { publicationOperations } from '../publication/publication.operations'
import { recordOperations } from '../records/records.operations'
import { registrationImportOperations } from '../registration-import/registration-import.operations'
import { onlineRegistrationOperations } from '../registrations/online-registrations.operations'
import { participantOperations } from '../registrations/participants.operations'
import { registrationOperations } from '../registrations/registrations.operations'
import { resultsOperations } from '../results/results.operations'
import { roundRobinOperations } from '../round-robin/round-robin.operations'
import { rulesOperations } from '../rules/rules.operations'
import { runArcheryOperations } from '../run-archery/run-archery.operations'
import { sessionOperations } from '../sessions/sessions.operations'
import { settingsOperations } from '../settings/settings.operations'
import { teamOperations } from '../teams/teams.operations'
import { tournamentOperations } from '../tournaments/tournament.operations'
import { zedazireOperations } from '../zedazire/zedazire.operations'
import type { ApiOf } from './declare'

/** What screens and other programs can ask of the system, by the name under which screens get it. */
export const operations = {
  archers: archerOperations,
  awards: awardOperations,
  badges: badgeOperations,
  beursault: beursaultOperations,
  brackets: bracketOperations,
  clubBadges: clubBadgeOperations,
  fieldPlan: fieldPlanOperations,
  finalReport: finalReportOperations,
  finals: finalsGroupOperations,
  day: dayOperations,
  devices: deviceOperations,
  fftaD1: division1Operations,
  greffe: greffeOperations,
  league: leagueOperations,
  onlineRegistrations: onlineRegistrationOperations,
  participants: participantOperations,
  publication: publicationOperations,
  records: recordOperations,
  registration: registrationOperations,
  registrationImport: registrationImportOperations,
  results: resultsOperations,
  roundRobin: roundRobinOperations,
  rules: rulesOperations,
  runArchery: runArcheryOperations,
  session: sessionOperations,
  settings: settingsOperations,
  teams: teamOperations,
  teamBrackets: teamBracketOperations,
  tournament: tournamentOperations,
  tv: tvOperations,
  zedazire: zedazireOperations,
}

/** The functions behind it. Screens call the same ones on both editions. */
export type Api = { [Domain in keyof typeof operations]: ApiOf<(typeof operations)[Domain]> }
