/*
 * Holds what the page shows and does. The view object records the choices of the user,
 * followCompetition reads the data that fits them, and the unsaved handlers lay changes that are
 * not stored yet over that data. Answers can arrive after the user has moved on, so race and start
 * list are checked against the chosen event and phase before they are shown. Work that may cost
 * results goes through change, and single entries go through the save service.
 */
import { phasesOf } from '../../core/engine/run-archery/phases'
import type { RaceView, RaceViewRow } from '../../core/engine/run-archery/race-view'
import type { AthleteChange, AthleteSave, LapChange } from '../../core/engine/run-archery/races.store'
import { runArcheryOperations } from '../../core/engine/run-archery/run-archery.operations'
import type { StartSettings } from '../../core/engine/run-archery/start-list'
import type { StartRow, StartView } from '../../core/engine/run-archery/start-view'
import type { EntryChange, RunArcheryOverview } from '../../core/engine/run-archery/starts.store'
import { isCoded } from '../../core/errors'
import { recordOf } from '../../core/records'
import { followCompetition } from '../../core/ui/competition-screen'
import type { ServiceLocator } from '../../core/ui/services'
import type { TimeField } from './race-times'

/**
 * The one list of tabs: the type is derived from it, and tabIn accepts nothing else.
 */
export const TABS = ['event', 'start', 'race', 'results', 'field'] as const
export type Tab = (typeof TABS)[number]
export type RaceEvent = RunArcheryOverview['events'][number]

/** The tab that an address names. */
function tabIn(hash: string): Tab {
  // An address ending in "?tab=race" opens the race tab. Without a question mark the second part
  // is undefined, which gives empty parameters and so the event tab, as does an unknown name.
  const named = new URLSearchParams(hash.split('?')[1]).get('tab')
  return TABS.find((tab) => tab === named) ?? 'event'
}

/**
 * The team number keeps events apart that share a code.
 */
const keyOf = ({ team, code }: RaceEvent) => `${team}-${code}`

/** Begins with an event in which somebody races, or could. */
const firstOf = (events: readonly RaceEvent[]) =>
  events.find(({ racing }) => racing) ?? events.find(({ eligible }) => eligible) ?? events[0]

/** The values that a change names. */
const changed = <Values extends object>({ was: _was, ...values }: { was?: object } & Partial<Values>) =>
  Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined)) as Partial<Values>

/**
 * The same order as the arguments of the service calls, which lets the unsaved handlers pass
 * theirs straight on.
 */
type RaceArgs = [tournamentId: number, team: number, event: string, phase: number, key: string]

/**
 * Compares event, team and phase; the tournament and the key are not looked at. A missing view
 * never matches.
 */
const isOf = (view: Pick<RaceView, 'event' | 'phase'> | undefined, [, team, event, phase]: RaceArgs) =>
  view?.event.code === event && view.event.team === team && view.phase === phase

/** A race in which somebody has values that are not stored yet. */
function withRow(race: RaceView | undefined, args: RaceArgs, change: (row: RaceViewRow) => RaceViewRow) {
  // A change for another event or phase leaves the race as it is.
  if (!race || !isOf(race, args)) return { race }
  return { race: { ...race, rows: race.rows.map((row) => (row.key === args[4] ? change(row) : row)) } }
}

/**
 * Gives null where followCompetition finds no competition to show.
 */
export async function createRunArcheryViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const service = locator.get('repositoryFactory').create('runArchery')
  /** What is shown: people choose it anew each time that they come. */
  const view = {
    tab: tabIn(location.hash),
    event: '',
    phase: 0,
    selected: '',
    search: '',
    onlyOut: false,
    /** In which field the last time was typed, where the next one goes too. */
    timeField: 'running' as TimeField,
    imported: undefined as { imported: number; errors: string[] } | undefined,
    /** Targets on the range, as far as somebody has typed them. */
    targets: undefined as number | undefined,
  }

  // Falls back to the first sensible event when none is chosen yet or the chosen one is gone;
  // undefined for an empty list.
  const eventIn = (events: readonly RaceEvent[]) =>
    events.find((event) => keyOf(event) === view.event) ?? firstOf(events)

  const competition = await followCompetition(
    locator,
    async (tournamentId) => {
      const tournament = await tournamentService.getTournamentById(tournamentId)
      // Without a tournament there is no overview, hence no event, and the steps below read
      // nothing.
      const overview = tournament ? await service.overview(tournamentId) : undefined
      const event = eventIn(overview?.events ?? [])
      // A phase that the event's format does not have becomes 0, so a choice made for another
      // event cannot ask for a race that does not exist.
      const phase = event && phasesOf(event.format).includes(view.phase) ? view.phase : 0
      // Reads just what the open tab needs, and both stay undefined on the event and field tabs.
      const [start, race] = event
        ? await Promise.all([
            view.tab === 'start' ? service.participants(tournamentId, event.team, event.code, phase) : undefined,
            ['race', 'results'].includes(view.tab)
              ? service.race(tournamentId, event.team, event.code, phase)
              : undefined,
          ])
        : []
      return { tournament, overview, start, race }
    },
    {
      unsaved: {
        runArchery: {
          // Lays a typed change over its row. The finish is dropped because a row has none of its
          // own: shownTime works it out from the start and the running time. Old values under
          // "was" are removed by changed.
          saveAthlete: ({ race }, id, team, event, phase, key, { finish: _finish, ...change }) =>
            withRow(race, [id, team, event, phase, key], (row) => ({
              ...row,
              ...(changed<AthleteChange>(change) as Partial<RaceViewRow>),
            })),
          // Finds the lap by its number and not by its place in the list.
          saveLap: ({ race }, id, team, event, phase, key, number, change) =>
            withRow(race, [id, team, event, phase, key], (row) => ({
              ...row,
              laps: row.laps.map((lap) =>
                lap.lap === number ? { ...lap, ...(changed<LapChange>(change) as Partial<typeof lap>) } : lap,
              ),
            })),
          // As for athletes, on the start list. The keepFinish flag is an instruction to the
          // service and no value of the row, so it is taken out.
          updateEntry: ({ start }, id, team, event, phase, key, { keepFinish: _kept, runner, ...change }) => {
            if (!start || !isOf(start, [id, team, event, phase, key])) return { start }
            // Laps count from 1 and the runners from 0, so a runner for lap 2 replaces index 1.
            // The with call returns a new array and leaves the old one untouched.
            const withEntry = (row: StartRow): StartRow => ({
              ...row,
              ...changed<EntryChange>(change),
              ...(runner && { runners: row.runners?.with(runner.lap - 1, runner.id) }),
            })
            return { start: { ...start, rows: start.rows.map((row) => (row.key === key ? withEntry(row) : row)) } }
          },
        },
      },
    },
  )
  if (!competition) return null
  const { saveService, tournamentId, state, may, draw, show, refresh } = competition

  const event = () => eventIn(state.overview?.events ?? [])
  // Checks the chosen phase against the event at each call, by the same rule as the reading above,
  // so that what is asked for and what is shown agree.
  const phase = () => {
    const shown = event()
    return shown && phasesOf(shown.format).includes(view.phase) ? view.phase : 0
  }
  /** Names what is shown to an operation. */
  const here = () => [tournamentId, event()!.team, event()!.code, phase()] as const
  // The empty string stands in the place of the key, which isOf ignores.
  const isShown = (answer: StartView | RaceView | undefined) => isOf(answer, [...here(), ''])

  /** Shows something else at once, and reads what belongs to it. */
  function choose(change: Partial<typeof view>) {
    // The order matters: drawing first shows the new choice straight away, with the loading text
    // where data is still to come, and the refresh then fills it in.
    Object.assign(view, change)
    draw()
    return refresh()
  }

  // Takes the race that a save returns, unless the user has gone to another event or phase
  // meanwhile.
  function takeRace(race: RaceView) {
    if (isShown(race)) show({ race })
  }

  return {
    ...competition,
    service,
    tournamentService,
    pdfExportService: locator.get('pdfExportService'),
    view,
    /** Times that cannot be, by field: they stay until somebody corrects them, or insists on their seconds. */
    refused: new Map<string, { text: string; problem: string; seconds?: number }>(),
    /** The same athlete has a time in each phase. */
    fieldId: ({ key }: RaceViewRow, field: TimeField) => [...here(), key, field].join('|'),
    event,
    phase,
    choose,
    mayWrite: may(runArcheryOperations.saveAthlete),

    /** What is known of the chosen phase; nothing until it is read. */
    start: () => (event() && isShown(state.start) ? state.start : undefined),
    // The state can still hold the race that was read before the last choice, so it is given out
    // only if it matches.
    race: () => (event() && isShown(state.race) ? state.race : undefined),

    // Everything that belongs to the event being left is reset, while the tab stays.
    chooseEvent: (key: string) => choose({ event: key, phase: 0, selected: '', search: '', imported: undefined }),

    /**
     * Does something with the chosen event, and shows what has come of it. Where that would cost results, `confirm` is
     * asked with their number first.
     */
    async change<Answer>(
      work: (id: ReturnType<typeof here>, known: { results: number }) => Promise<Answer>,
      confirm: (results: number) => Promise<boolean>,
    ): Promise<Answer | undefined> {
      // Fixed before the loop: a second attempt goes to the same event and phase even if the
      // choice has changed while the question was open.
      const id = here()
      // The first attempt claims that no results are known. If the service refuses with 4 results,
      // confirm is asked about 4, and after a yes the work runs again with that number. If it is
      // refused once more, the question comes again with the new number.
      for (let results = 0; ; ) {
        try {
          const answer = await work(id, { results })
          // Refreshed before returning, so callers that go on to draw or move find current data.
          await refresh()
          return answer
        } catch (error) {
          // Any other error goes to the caller.
          if (!isCoded(error, 'RESULTS_ENTERED')) throw error
          results = Number(recordOf(error.stored).results)
          // A no gives undefined, which callers take as nothing done.
          if (!(await confirm(results))) return
        }
      }
    },

    // Sends the changed fields together with the values that they replace, under "was". The label
    // names the row for the save service and skips a missing bib or name.
    saveAthlete({ key, name, bib }: RaceViewRow, change: Partial<AthleteChange>, was: AthleteSave['was']) {
      const options = { label: [bib, name].filter(Boolean).join(' · '), onStored: takeRace }
      return saveService.save('runArchery', 'saveAthlete', [...here(), key, { ...change, was }], options)
    },

    // Like saveAthlete, with the lap number before the change; the saveLap handler above expects
    // that order.
    saveLap({ key, name, bib }: RaceViewRow, lap: number, change: Partial<LapChange>, was: Partial<LapChange>) {
      const options = { label: [bib, name].filter(Boolean).join(' · '), onStored: takeRace }
      return saveService.save('runArchery', 'saveLap', [...here(), key, lap, { ...change, was }], options)
    },

    saveEntry({ key, name }: StartRow, change: Partial<EntryChange>, was: Partial<EntryChange>, keepFinish?: boolean) {
      // The flag is sent only when it is set, and left out otherwise.
      const sent = { ...change, ...(keepFinish && { keepFinish }), was }
      return saveService.save('runArchery', 'updateEntry', [...here(), key, sent], {
        label: name,
        // The same guard as takeRace, for the start list.
        onStored(start) {
          if (isShown(start)) show({ start })
        },
      })
    },

    /** The start settings as they would be drawn now. */
    settingsOf(start: StartView): StartSettings {
      // The first ten characters are the day, to which 10:00:00 is added as the start. A start
      // that is already set wins.
      const day = (state.overview?.tournament.date ?? '').slice(0, 10)
      return { ...start.settings, start: start.settings.start || `${day} 10:00:00` }
    },
  }
}
/**
 * Derived from the factory, so a new member is known to the tabs without a second declaration;
 * null is taken out because the views are drawn with a view model.
 */
export type RunArcheryViewModel = NonNullable<Awaited<ReturnType<typeof createRunArcheryViewModel>>>
