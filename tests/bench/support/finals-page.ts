import { redraw } from '../../../app/core/ui/dom'
import { html } from '../../../app/core/ui/html'
import { openMatchDialog } from '../../../app/core/ui/match/match-dialog'
import '../../../app/features/finals/finals.css'
import { type FinalsState, treeOf, windowOf } from '../../../app/core/engine/finals/bracket'
import type { BracketDetail } from '../../../app/core/engine/finals/bracket-detail'
import { bracketOperations } from '../../../app/core/engine/finals/brackets.operations'
import { displayName } from '../../../app/core/engine/finals/entrant-names'
import type { BracketEntrant } from '../../../app/core/engine/finals/entrants'
import { targetKeypad } from '../../../app/core/engine/finals/keypad'
import { shownBrackets } from '../../../app/core/engine/finals/shown-brackets'
import { FAMILY_NAMES, WOMEN } from '../../../app/features/design/french-names'
import { createMatches } from '../../../app/features/finals/board.view'
import { renderBrackets } from '../../../app/features/finals/brackets.view'
import type { FinalsViewModel } from '../../../app/features/finals/finals.vm'
import { drawnBracketOf, enterSides, playRound } from '../../support/brackets'

const i18n = { t: (_key: string, ...more: unknown[]) => String(more.at(-1)) }

const entrantsOf = ({ individuals }: FinalsState) =>
  [...individuals].map(([id, { IndRank, IndRankFinal }], index) => ({
    ...{
      id,
      rank: IndRank,
      place: IndRank,
      finalRank: IndRankFinal,
      withdrawn: false,
      clubCode: '1',
      score: 600 - index,
    },
    ...{ familyName: FAMILY_NAMES[index % FAMILY_NAMES.length]!, givenName: WOMEN[index % WOMEN.length]! },
    club: 'Compagnie d’Arc',
  })) as BracketEntrant[]

/** What the store answers of an event. */
const detailOf = (state: FinalsState): BracketDetail => ({
  ...{ team: false, event: state.event, locRule: '', startDate: '', keypad: targetKeypad(), face: null, grids: [] },
  finals: [...state.finals.values()].map((row) => ({ ...row })),
  entrants: entrantsOf(state),
  pendingTies: [],
  classification: treeOf(state)
    .slice(1)
    .map(({ event, finals }) => ({
      ...{ event, isLevel: false, from: windowOf(event).first, to: windowOf(event).last },
      finals: [...finals.values()].map((row) => ({ ...row })),
    })),
  ...{ shotMatches: 1, rankingChanged: false, unfinished: [] },
})

/** The screen of an event whose first round is being shot, with its matches for every place. */
function openScreen(archers: number) {
  const state = drawnBracketOf(archers / 2, archers, { places: archers })
  playRound(state, archers / 2)
  const screen = document.createElement('main')
  document.body.replaceChildren(screen)
  const place = { tab: 'brackets', events: { brackets: 'MAIN', teamBrackets: '' } }
  const shown = { kind: 'brackets', events: [], detail: detailOf(state) }
  let brackets = shownBrackets(shown.detail)
  let entrants = new Map(shown.detail.entrants.map((entrant) => [entrant.id, entrant]))
  const vm = {
    ...{
      i18n,
      tournamentId: 0,
      state: { brackets: { ...shown, events: [{ code: 'MAIN', name: 'Women', parent: '' }] } },
    },
    ...{ place: () => place, may: () => true, mayEnterMatches: () => true, operations: () => bracketOperations },
    ...{ brackets: () => brackets, detail: () => shown.detail, entrant: (id: number) => entrants.get(id) },
  } as unknown as FinalsViewModel
  const drawMatches = createMatches(screen, vm)

  return {
    state,
    vm,
    /** Takes over what is stored, as after each answer. */
    draw() {
      const detail = detailOf(state)
      vm.state.brackets!.detail = detail
      const start = performance.now()
      brackets = shownBrackets(detail)
      entrants = new Map(detail.entrants.map((entrant) => [entrant.id, entrant]))
      redraw(screen, renderBrackets(vm))
      drawMatches()
      screen.getBoundingClientRect()
      return performance.now() - start
    },
    names: () =>
      [...brackets.values()].flatMap(({ finals }) =>
        [...finals.values()].flatMap(({ FinAthlete }) => displayName(entrants.get(FinAthlete)) || []),
      ),
  }
}

/** Milliseconds until the bracket is laid out after another match, beside those of a bare list of its names. */
function timeRedraw() {
  const { state, draw, names } = openScreen(128)
  draw()
  const list = document.createElement('ul')
  document.body.append(list)
  return Array.from({ length: 21 }, (_, round) => {
    const sides = [{ arrows: 'LLLLLLLLL' }, { arrows: 'JJJJJJJJJ' }]
    enterSides(state, 64, round % 2 ? sides : sides.toReversed())
    const work = draw()
    const all = names()
    list.replaceChildren()
    list.getBoundingClientRect()
    const start = performance.now()
    list.innerHTML = html`${all.map((name) => html`<li>${name}</li>`)}`.toString()
    list.getBoundingClientRect()
    return { work, baseline: performance.now() - start }
  })
}

/** Milliseconds until the score is laid out after an arrow, in a match of a bracket of so many. */
function timeArrows(archers: number) {
  const { vm, draw } = openScreen(archers)
  draw()
  openMatchDialog(vm, 'MAIN', archers / 2)
  const cells = document.querySelector<HTMLElement>('.match-dialog [data-scores]')!
  const times = [...'X98X98X98X98'].map((key) => {
    const start = performance.now()
    cells.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }))
    document.body.getBoundingClientRect()
    return performance.now() - start
  })
  document.querySelector('.match-dialog')!.remove()
  return times
}

Object.assign(window, { timeRedraw, timeArrows })
