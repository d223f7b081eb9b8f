/*
 * Runs in a browser page and times the finals screen without a server behind it. A bracket is kept
 * in memory as state, and stubbed repositories answer from it, while the view model, the rendering
 * and the match dialog are the real ones. One measurement redraws the bracket after a changed
 * match, the other enters arrows in the dialog. Both force a layout before stopping the clock, so
 * that laying out the page is counted too.
 */
import { type FinalsState, treeOf, windowOf } from '../../../app/core/engine/finals/bracket'
import type { BracketDetail } from '../../../app/core/engine/finals/bracket-detail'
import type { BracketSummary } from '../../../app/core/engine/finals/bracket-list'
import { displayName } from '../../../app/core/engine/finals/entrant-names'
import type { BracketEntrant } from '../../../app/core/engine/finals/entrants'
import { targetKeypad } from '../../../app/core/engine/finals/keypad'
import { createServiceLocator } from '../../../app/core/services/locator'
import { createSaveService } from '../../../app/core/services/save.service'
import { html } from '../../../app/core/ui/html'
import { openMatchDialog } from '../../../app/core/ui/match/match-dialog'
import type { Services } from '../../../app/core/ui/services'
import { createToastService } from '../../../app/core/ui/toast/toast.service'
import { FAMILY_NAMES, WOMEN } from '../../../app/features/design/french-names'
import { bind, createViewModel, render } from '../../../app/features/finals/finals.view'
import { drawnBracketOf, enterSides, playRound } from '../../support/brackets'

/**
 * Answers with the last extra argument as text and ignores the key.
 */
const i18n = { t: (_key: string, ...more: unknown[]) => String(more.at(-1)) }

/**
 * Names are taken in turn and start over when a list ends, so they repeat in a large bracket.
 * Scores fall by one from 600.
 */
const entrantsOf = ({ individuals }: FinalsState) =>
  [...individuals].map(([id, { IndRank, IndRankFinal }], index) => ({
    id,
    rank: IndRank,
    place: IndRank,
    finalRank: IndRankFinal,
    withdrawn: false,
    clubCode: '1',
    score: 600 - index,
    familyName: FAMILY_NAMES[index % FAMILY_NAMES.length]!,
    givenName: WOMEN[index % WOMEN.length]!,
    club: 'Compagnie d’Arc',
  })) as BracketEntrant[]

/** What the store answers of an event. */
const detailOf = (state: FinalsState): BracketDetail => ({
  team: false,
  event: state.event,
  locRule: '',
  startDate: '',
  keypad: targetKeypad(),
  face: null,
  grids: [],
  finals: [...state.finals.values()].map((row) => ({ ...row })),
  entrants: entrantsOf(state),
  pendingTies: [],
  classification: treeOf(state)
    .slice(1)
    .map(({ event, finals }) => ({
      event,
      isLevel: false,
      from: windowOf(event).first,
      to: windowOf(event).last,
      finals: [...finals.values()].map((row) => ({ ...row })),
    })),
  shotMatches: 1,
  rankingChanged: false,
  unfinished: [],
})

/** The screen of an event whose first round is being shot, with its matches for every place. */
async function openScreen(archers: number) {
  // For 128 archers the first phase is 64, with matches for all 128 places; the next line then
  // plays that round.
  const state = drawnBracketOf(archers / 2, archers, { places: archers })
  playRound(state, archers / 2)
  const event: BracketSummary = {
    code: 'MAIN',
    name: 'Women',
    parent: '',
    team: false,
    matchMode: 1,
    status: 'running',
    openPlaces: '',
    firstPhase: archers / 2,
    firstQualified: 1,
    numQualified: archers,
    registered: archers,
    entrants: archers,
    ranked: archers,
    pendingTies: 0,
  }
  // Each call builds its answer from state as it is then, so later changes show up when asked
  // again.
  const brackets = { overview: async () => ({ events: [event] }), detail: async () => detailOf(state) }
  // Whichever repository is asked for, the same brackets come back.
  const repositoryFactory = { create: () => brackets } as never
  const authService = { getState: () => ({ user: null }) } as never
  const vm = (await createViewModel(
    createServiceLocator<Services>({
      repositoryFactory,
      authService,
      i18n: i18n as never,
      toastService: createToastService({ i18n }),
      saveService: createSaveService({ repositories: repositoryFactory, authService }),
      sessionService: { load: async () => ({ TourId: 1 }) } as never,
      tournamentService: { getTournamentById: async () => ({ ToCode: 'CUP', ToName: 'Cup' }) } as never,
      featureAccessService: { canAsk: () => true, followCodes() {} } as never,
      router: { accessTo: () => 'open' } as never,
    }),
  ))!
  // Replaces all that an earlier screen left in the body.
  const screen = document.createElement('main')
  document.body.replaceChildren(screen)
  // The markup has to stand before bind can attach to its elements.
  screen.innerHTML = render(vm).toString()
  bind(screen, vm)

  return {
    state,
    vm,
    /** Takes over what is stored, as after each answer. */
    draw() {
      // Built before the clock starts, since it stands for the answer of the store. Its match rows
      // are copies, so changing state afterwards does not alter what the view already holds.
      const detail = detailOf(state)
      const start = performance.now()
      vm.show({ brackets: { ...vm.state.brackets!, detail } })
      // Asking for a box makes the browser finish the layout at once instead of after the clock
      // has stopped.
      screen.getBoundingClientRect()
      return performance.now() - start
    },
    // A side without a name yields an empty list, which flatMap drops.
    names: () =>
      [...vm.brackets().values()].flatMap(({ finals }) =>
        [...finals.values()].flatMap(({ FinAthlete }) => displayName(vm.entrant(FinAthlete)) || []),
      ),
  }
}

/** Milliseconds until the bracket is laid out after another match, beside those of a bare list of its names. */
async function timeRedraw() {
  const { state, draw, names } = await openScreen(128)
  // The first drawing is not counted.
  draw()
  const list = document.createElement('ul')
  document.body.append(list)
  return Array.from({ length: 21 }, (_, round) => {
    const sides = [{ arrows: 'LLLLLLLLL' }, { arrows: 'JJJJJJJJJ' }]
    // The two sides trade arrows each round, so match 64 has a changed result to draw every time.
    enterSides(state, 64, round % 2 ? sides : sides.toReversed())
    const work = draw()
    const all = names()
    // The old list is removed and laid out before the clock starts, so the baseline pays only for
    // the new one.
    list.replaceChildren()
    list.getBoundingClientRect()
    const start = performance.now()
    list.innerHTML = html`${all.map((name) => html`<li>${name}</li>`)}`.toString()
    list.getBoundingClientRect()
    return { work, baseline: performance.now() - start }
  })
}

/** Milliseconds until the score is laid out after an arrow, in a match of a bracket of so many. */
async function timeArrows(archers: number) {
  const { vm } = await openScreen(archers)
  openMatchDialog(vm, 'MAIN', archers / 2)
  const cells = document.querySelector<HTMLElement>('.match-dialog [data-scores]')!
  // Twelve keys give twelve times. dispatchEvent returns after the listeners have run, so their
  // synchronous work falls within the measurement.
  const times = [...'X98X98X98X98'].map((key) => {
    const start = performance.now()
    cells.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
    document.body.getBoundingClientRect()
    return performance.now() - start
  })
  document.querySelector('.match-dialog')!.remove()
  return times
}

// Makes both reachable by name for a script evaluated in the page from outside.
Object.assign(window, { timeRedraw, timeArrows })
