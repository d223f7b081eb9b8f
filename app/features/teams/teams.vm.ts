/*
 * Supplies the teams screen with the rows of a competition, the events built from them and the
 * operations that change them. Every set of rows, whether loaded or returned by a change, goes
 * through viewed, so rows and events are replaced together. Saving a team and setting a mode go
 * through the save service, while deleting calls the repository directly. The selected event is
 * remembered by its code, so the choice survives a rebuild of the events.
 */
import type { Change } from '../../core/engine/operations/seen'
import type { TeamProposal } from '../../core/engine/teams/team-checks'
import { buildTeamsView, type TeamEventView, type TeamRows } from '../../core/engine/teams/team-formation'
import { followCompetition } from '../../core/ui/competition-screen'
import { askTakenBack } from '../../core/ui/scores/taken-back'
import type { ServiceLocator } from '../../core/ui/services'

/** The teams with the rows that they come from. */
const viewed = (rows: TeamRows) => ({ rows, events: buildTeamsView(rows) })

export async function createTeamsViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const teamsService = locator.get('repositoryFactory').create('teams')
  const competition = await followCompetition(locator, async (tournamentId) => {
    // The two loads do not depend on each other and run side by side; if either fails, both
    // results are lost.
    const [tournament, rows] = await Promise.all([
      tournamentService.getTournamentById(tournamentId),
      teamsService.load(tournamentId),
    ])
    return { tournament, ...viewed(rows) }
  })
  // Without a competition there is no view model, and TeamsViewModel strips this null from its
  // type.
  if (!competition) return null
  const { saveService, tournamentId, state, show } = competition
  // The first that somebody has to look at.
  let selected = state.events.find(({ counts }) => counts.toFix)?.code

  const take = (rows: TeamRows) => show(viewed(rows))

  return {
    ...competition,

    /** The team event that is shown. */
    shown: () => state.events.find(({ code }) => code === selected) ?? state.events[0],
    // Changes the selection without any notice, so callers have to draw afterwards.
    select(code: string) {
      selected = code
    },

    /** Answers whether it is stored; while nobody answers, it is sent later by itself. */
    saveTeam(proposal: Change<TeamProposal>, shownIn: Element) {
      // The label is the name the user gave the team, and onStored brings the answered rows into
      // the state.
      const options = { label: proposal.name, shownIn, onStored: take }
      const saving = askTakenBack({ ...competition, shownIn }, (takenBack) =>
        saveService.save('teams', 'saveTeam', [tournamentId, { ...proposal, takenBack }], options),
      )
      return saveService.isStored(saving)
    },
    // Waits for the answer and takes the rows from it. A failure goes to the caller and leaves the
    // state unchanged.
    deleteTeam: async (teamId: number) =>
      take(
        await askTakenBack(competition, (takenBack) => teamsService.deleteTeam(tournamentId, { teamId, takenBack })),
      ),
    // The present mode is sent along as was, so a switch from 1 to 2 goes out as mode 2 with
    // was.mode 1. The promise of the save is returned as it is; a caller that must know whether it
    // is stored passes it to isStored.
    setMode({ code, name, mode: before }: TeamEventView, mode: number, shownIn: Element) {
      const change = { event: code, mode, was: { mode: before } }
      const options = { label: name, shownIn, onStored: take }
      return askTakenBack({ ...competition, shownIn }, (takenBack) =>
        saveService.save('teams', 'setMode', [tournamentId, { ...change, takenBack }], options),
      )
    },
  }
}
export type TeamsViewModel = NonNullable<Awaited<ReturnType<typeof createTeamsViewModel>>>
