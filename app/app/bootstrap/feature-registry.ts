import type { FeatureDescriptor } from '../../core/ui/feature'
import { accountFeature } from '../../features/account/account.feature'
import { accreditationFeature } from '../../features/accreditation/accreditation.feature'
import { archersFeature } from '../../features/archers/archers.feature'
import { awardsFeature } from '../../features/awards/awards.feature'
import { beursaultFeature } from '../../features/beursault/beursault.feature'
import { dashboardFeature } from '../../features/dashboard/dashboard.feature'
import { designFeature } from '../../features/design/design.feature'
import { devicesFeature } from '../../features/devices/devices.feature'
import { devtoolsFeature } from '../../features/devtools/devtools.feature'
import { displayFeature } from '../../features/display/display.feature'
import { documentationFeature } from '../../features/documentation/documentation.feature'
import { fieldFeature } from '../../features/field/field.feature'
import { finalReportFeature } from '../../features/final-report/final-report.feature'
import { finalsFeature } from '../../features/finals/finals.feature'
import { greffeFeature } from '../../features/greffe/greffe.feature'
import { leagueFeature } from '../../features/league/league.feature'
import { liveFeature } from '../../features/live/live.feature'
import { loginFeature } from '../../features/login/login.feature'
import { teamFeature } from '../../features/organiser-team/organiser-team.feature'
import { printsFeature } from '../../features/prints/prints.feature'
import { profileFeature } from '../../features/profile/profile.feature'
import { recordsFeature } from '../../features/records/records.feature'
import { registrationsFeature } from '../../features/registrations/registrations.feature'
import { participantsFeature } from '../../features/registrations/tools/participants.feature'
import { releaseFeature } from '../../features/release/release.feature'
import { resultsFeature } from '../../features/results/results.feature'
import { division1Feature } from '../../features/round-robin/division-1.feature'
import { roundRobinFeature } from '../../features/round-robin/round-robin.feature'
import { runArcheryFeature } from '../../features/run-archery/run-archery.feature'
import { settingsFeature } from '../../features/settings/settings.feature'
import { speakerFeature } from '../../features/speaker/speaker.feature'
import { teamsFeature } from '../../features/teams/teams.feature'
import { tournamentFeature } from '../../features/tournament/tournament.feature'
import { zedazireFeature } from '../../features/zedazire/zedazire.feature'

/** Every built-in screen with its place in the menu. Screens of equal order keep the order of this list. */
export const createFeatureRegistry = (): FeatureDescriptor[] => [
  loginFeature,
  dashboardFeature,
  tournamentFeature,
  teamFeature,
  archersFeature,
  registrationsFeature,
  teamsFeature,
  participantsFeature,
  accreditationFeature,
  fieldFeature,
  greffeFeature,
  resultsFeature,
  printsFeature,
  zedazireFeature,
  finalsFeature,
  awardsFeature,
  speakerFeature,
  displayFeature,
  recordsFeature,
  liveFeature,
  devicesFeature,
  roundRobinFeature,
  division1Feature,
  runArcheryFeature,
  beursaultFeature,
  leagueFeature,
  finalReportFeature,
  accountFeature,
  profileFeature,
  settingsFeature,
  documentationFeature,
  devtoolsFeature,
  // Known when the page is built, so that a release does not even hold the files of these.
  ...(import.meta.env.MODE === 'production' ? [] : [releaseFeature, designFeature]),
]
