/*
 * Pairs each domain of `Api` with a function that builds its store on a given database. Loading
 * the table builds no store: that happens when an entry is called, and the caller chooses the
 * database. The mapped type has no optional entries, so a domain added to the operations does not
 * compile until it has a store here whose functions fit. Most entries are a factory as it stands;
 * the two bracket domains put theirs together from several.
 */
import type { Database } from '../../db/database'
import { createArchersStore } from '../archers/archers.store'
import { createAwardsStore } from '../awards/awards.store'
import { createBadgesStore } from '../badges/badges.store'
import { createBeursaultStore } from '../beursault/beursault.store'
import { createClubBadgesStore } from '../club-badges/club-badges.store'
import { createDayStore } from '../day/day.store'
import { createDevicesStore } from '../devices/devices.store'
import { createTvStore } from '../display/tv.store'
import { createDivision1Store } from '../division-1/division-1.store'
import { createFieldPlanStore } from '../field/field-plan.store'
import { createFinalReportStore } from '../final-report/final-report.store'
import { createBracketStore } from '../finals/bracket.store'
import { createFinalsGroupsStore } from '../finals/groups/finals-groups.store'
import { createFinalsSetupStore } from '../finals/set-up/finals-setup.store'
import { createLineupsStore } from '../finals/set-up/lineups.store'
import { createGreffeStore } from '../greffe/greffe.store'
import { createLeagueStore } from '../league/league.store'
import { createPublicationStore } from '../publication/publication.store'
import { createRecordsStore } from '../records/records.store'
import { createRegistrationImportStore } from '../registration-import/registration-import.store'
import { createOnlineRegistrationsStore } from '../registrations/online-registrations.store'
import { createParticipantsStore } from '../registrations/participants.store'
import { createRegistrationsStore } from '../registrations/registrations.store'
import { createResultsStore } from '../results/results.store'
import { createRoundRobinStore } from '../round-robin/round-robin.store'
import { createRulesStore } from '../rules/rules.store'
import { createRunArcheryStore } from '../run-archery/run-archery.store'
import { createSessionsStore } from '../sessions/sessions.store'
import { createParametersStore } from '../settings/settings.store'
import { createTeamsStore } from '../teams/teams.store'
import { createTournamentStore } from '../tournaments/tournament.store'
import { createZedazireStore } from '../zedazire/zedazire.store'
import type { Api } from './domains'

/** The store that answers for each domain, on both editions. The page of the web never loads this file. */
export const stores: { [Domain in keyof Api]: (db: Database) => Api[Domain] } = {
  archers: createArchersStore,
  awards: createAwardsStore,
  // Hands on `db` and nothing else, so a further argument from a caller would not reach the
  // factory. The same holds for `greffe`, `publication` and `runArchery` below.
  badges: (db) => createBadgesStore(db),
  beursault: createBeursaultStore,
  // `Api` wants one flat object for the domain, so the functions of both stores are spread into
  // one, over the same `db`. Spreading copies own properties only, so methods on a class prototype
  // would be lost. Where both have a function of one name, the later store's stands.
  brackets: (db) => ({ ...createBracketStore(db), ...createFinalsSetupStore(db) }),
  clubBadges: createClubBadgesStore,
  fieldPlan: createFieldPlanStore,
  finalReport: createFinalReportStore,
  finals: createFinalsGroupsStore,
  day: createDayStore,
  devices: createDevicesStore,
  fftaD1: createDivision1Store,
  greffe: (db) => createGreffeStore(db),
  league: createLeagueStore,
  onlineRegistrations: createOnlineRegistrationsStore,
  participants: createParticipantsStore,
  publication: (db) => createPublicationStore(db),
  records: createRecordsStore,
  registration: createRegistrationsStore,
  registrationImport: createRegistrationImportStore,
  results: createResultsStore,
  roundRobin: createRoundRobinStore,
  rules: createRulesStore,
  runArchery: (db) => createRunArcheryStore(db),
  session: createSessionsStore,
  settings: createParametersStore,
  teams: createTeamsStore,
  // The same two factories as for `brackets`, told by `team` to work for teams; the flag has to go
  // to both, or one half of the domain would be built as it is for individuals. Lineups are added
  // for teams alone and, being spread last, win where names are equal.
  teamBrackets: (db) => ({
    ...createBracketStore(db, { team: true }),
    ...createFinalsSetupStore(db, { team: true }),
    ...createLineupsStore(db),
  }),
  tournament: createTournamentStore,
  tv: createTvStore,
  zedazire: createZedazireStore,
}
