/*
 * Joins the change descriptions that the domains keep beside their own code into one lookup, keyed
 * by the domain names of `Api`. `Api` comes in as a type alone, so that import loads nothing at
 * run time. The table is put together once, when the module loads, and then exported under a type
 * that ties each entry to its own domain.
 */
import { awardChanges } from '../awards/awards.linked'
import { badgeChanges } from '../badges/badges.linked'
import { tvChanges } from '../display/tv.linked'
import { division1Changes } from '../division-1/division-1.linked'
import { fieldPlanChanges } from '../field/field-plan.linked'
import { bracketChanges, teamBracketChanges } from '../finals/brackets.linked'
import { finalsGroupChanges } from '../finals/groups/finals-groups.linked'
import { greffeChanges } from '../greffe/greffe.linked'
import type { Exact, LinkedChanges } from '../linked/linked-changes'
import { recordChanges } from '../records/records.linked'
import { registrationImportChanges } from '../registration-import/registration-import.linked'
import { participantChanges } from '../registrations/participants.linked'
import { registrationChanges } from '../registrations/registrations.linked'
import { resultsChanges } from '../results/results.linked'
import { roundRobinChanges } from '../round-robin/round-robin.linked'
import { rulesChanges } from '../rules/rules.linked'
import { runArcheryChanges } from '../run-archery/run-archery.linked'
import { teamChanges } from '../teams/teams.linked'
import { tournamentChanges } from '../tournaments/tournament.linked'
import type { Api } from './domains'

/** What a linked computer has to know of changes, by their domains. Only the page of such a computer loads this file. */
const changes = {
  awards: awardChanges,
  badges: badgeChanges,
  brackets: bracketChanges,
  fieldPlan: fieldPlanChanges,
  finals: finalsGroupChanges,
  fftaD1: division1Changes,
  greffe: greffeChanges,
  participants: participantChanges,
  records: recordChanges,
  registration: registrationChanges,
  registrationImport: registrationImportChanges,
  results: resultsChanges,
  roundRobin: roundRobinChanges,
  rules: rulesChanges,
  runArchery: runArcheryChanges,
  teams: teamChanges,
  teamBrackets: teamBracketChanges,
  tournament: tournamentChanges,
  tv: tvChanges,
}

/**
 * Each domain is optional here: `settings` or `league`, for example, has no entry, so a lookup
 * gives undefined and the reader has to allow for that. The annotation alone would let a surplus
 * name through, since TypeScript looks for those only in fresh literals; `satisfies` puts a
 * further condition on the inferred type.
 */
export const linkedChanges: { readonly [Domain in keyof Api]?: LinkedChanges<Domain> } = changes satisfies Exact<
  typeof changes
>
