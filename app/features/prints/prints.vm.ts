/*
 * Prepares what a printing page needs for one competition: its tournament, sessions, events and
 * privacy settings, and a form of choices per printout in the catalog. The address can name one
 * printout and fill in its form beforehand. The loaded state decides which printouts and events
 * are offered, and what a form holds goes through print to the prints service as options beside
 * the tournament's id.
 */
import { isOnCourse } from '../../core/engine/field/courses'
import type { BracketSummary } from '../../core/engine/finals/bracket-list'
import { optedOutEntries } from '../../core/engine/registrations/entry-privacy'
import { isSameCode } from '../../core/engine/rules/codes'
import { PRINT_CATALOG, type PrintId } from '../../core/prints/catalog'
import { followCompetition } from '../../core/ui/competition-screen'
import { createForm, type Form } from '../../core/ui/form/form'
import type { ServiceLocator } from '../../core/ui/services'
import { type Choices, choicesIn, optionsOf, START } from './choices'

export type Printout = (typeof PRINT_CATALOG)[number]

/** Few of these change while somebody prints. */
const PAUSE_MILLISECONDS = 60_000

export async function createPrintsViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const repositories = locator.get('repositoryFactory')
  const brackets = [repositories.create('brackets'), repositories.create('teamBrackets')]
  const competition = await followCompetition(
    locator,
    async (tournamentId) => {
      // The order of the calls has to match the names on the left. The rest element takes one
      // overview per entry of brackets, so another repository there needs no change here, while a
      // call added between the others does.
      const [{ tournament, sessions = [] }, privacy, ...kinds] = await Promise.all([
        tournamentService.getTournamentLists(tournamentId, 'sessions'),
        repositories.create('entryPrivacy').getAllSettings(tournamentId),
        ...brackets.map((kind) => kind.overview(tournamentId)),
      ])
      return {
        tournament,
        sessions,
        events: kinds.flatMap(({ events }) => events),
        /** Whether somebody opposes the publication of results. */
        hasOpponents: optedOutEntries(privacy).size > 0,
      }
    },
    { pauseMilliseconds: PAUSE_MILLISECONDS },
  )
  // The null is passed on to the caller, and the exported type at the end leaves it out.
  if (!competition) return null
  const { i18n, tournamentId, state, draw } = competition
  const printsService = locator.get('printsService')

  /** The printout that the address names, and its choices. */
  const address = new URLSearchParams(location.hash.split('?')[1])
  // An id that the catalog lacks gives undefined, and then no form takes over the choices of the
  // address. With "#/x?doc=a&team=1" only the part after the question mark is read.
  const named = PRINT_CATALOG.find(({ id }) => id === address.get('doc'))?.id
  const choices = choicesIn(address)

  // Later spreads win: START fills in the defaults, and the address overrides them for the named
  // printout alone. For the others the condition is false, and spreading false adds nothing.
  const formOf = ({ id }: Printout): [PrintId, Form<Choices>] => [
    id,
    createForm({ id, i18n, values: { ...START, ...(id === named && choices) } }),
  ]
  const forms = new Map(PRINT_CATALOG.map(formOf))

  return {
    ...competition,
    named,
    // The map is filled from the catalog, so an id taken from there has its form.
    form: (id: PrintId) => forms.get(id)!,

    // An entry without a tournamentType fits any tournament. The isOfFaces test goes by the
    // presence of the key and not by its value, so an entry with the key set to false would also
    // be dropped on a course.
    printouts: () =>
      PRINT_CATALOG.filter(
        (each) =>
          (!('tournamentType' in each) || each.tournamentType === state.tournament.ToType) &&
          (!('isOfFaces' in each) || !isOnCourse(state.tournament)),
      ),

    /** The events that can be chosen: those for the places behind them go along with them. */
    eventsOf: ({ team }: Pick<Choices, 'team'>): BracketSummary[] =>
      state.events.filter((each) => each.team === team && !each.parent),

    /** Those whose matches are printed. */
    playedBy: ({ team, event }: Pick<Choices, 'team' | 'event'>) =>
      state.events.filter((each) => each.team === team && (!event || isSameCode(each.code, event))),

    // The event is emptied because the one chosen may not exist among those of the other kind. An
    // empty event makes playedBy take all events of that kind.
    chooseKind(id: PrintId, team: boolean) {
      const form = forms.get(id)!
      form.values = { ...form.values, team, event: '' }
      draw()
    },

    /** One at a time: its user waits for the paper. */
    async print(id: PrintId, chosen: Choices) {
      // The form's own isSaving is left out of the test, so it cannot block its own printing.
      // While another form is saving, the call ends without printing and without a message.
      const isOther = [...forms].some(([other, { isSaving }]) => other !== id && isSaving)
      if (!isOther) await printsService.print(id, { tournamentId, ...optionsOf(chosen) })
    },
  }
}
export type PrintsViewModel = NonNullable<Awaited<ReturnType<typeof createPrintsViewModel>>>
