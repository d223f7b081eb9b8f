import type { Change } from '../../core/engine/operations/seen'
import type { TeamProposal } from '../../core/engine/teams/team-checks'
import { buildTeamsView, type TeamEventView, type TeamRows } from '../../core/engine/teams/team-formation'
import { followCompetition } from '../../core/ui/competition-screen'
import type { ServiceLocator } from '../../core/ui/services'

/** The teams with the rows that they come from. */
const viewed = (rows: TeamRows) => ({ rows, events: buildTeamsView(rows) })

export async function createTeamsViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const teamsService = locator.get('repositoryFactory').create('teams')
  const competition = await followCompetition(locator, async (tournamentId) => {
    const [tournament, rows] = await Promise.all([
      tournamentService.getTournamentById(tournamentId),
      teamsService.load(tournamentId),
    ])
    return { tournament, ...viewed(rows) }
  })
  if (!competition) return null
  const { saveService, tournamentId, state, show } = competition
  let selected = ''

  const take = (rows: TeamRows) => show(viewed(rows))

  return {
    ...competition,

    /** The team event that is shown. */
    shown: () => state.events.find(({ code }) => code === selected) ?? state.events[0],
    select(code: string) {
      selected = code
    },

    /** Answers whether it is stored; while nobody answers, it is sent later by itself. */
    saveTeam(proposal: Change<TeamProposal>, shownIn: Element) {
      const options = { label: proposal.name, shownIn, onStored: take }
      return saveService.isStored(saveService.save('teams', 'saveTeam', [tournamentId, proposal], options))
    },
    deleteTeam: async (teamId: number) => take(await teamsService.deleteTeam(tournamentId, { teamId })),
    setMode({ code, name, mode: before }: TeamEventView, mode: number, shownIn: Element) {
      const change = { event: code, mode, was: { mode: before } }
      return saveService.save('teams', 'setMode', [tournamentId, change], { label: name, shownIn, onStored: take })
    },
  }
}
export type TeamsViewModel = NonNullable<Awaited<ReturnType<typeof createTeamsViewModel>>>
