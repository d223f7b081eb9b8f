/*
 * Draws the live ranking as one block for each category and reuses the blocks in which nothing has
 * changed. rankingLists turns the ranked archers into labelled, sorted lists; renderCards and
 * renderCard make the markup; createRankingList keeps the last result by category key. The choice
 * between the best three and everybody lies in the exported ranking object, so whoever changes it
 * has to call draw afterwards.
 */
import { compareCodes } from '../../core/collections'
import { archerName, categoryCode, categoryName } from '../../core/engine/names'
import { irmMark } from '../../core/engine/ranking/irm'
import { categoryOf } from '../../core/engine/ranking/ranking'
import { shownRanking } from '../../core/engine/ranking/shown-ranking'
import type { ScoreRow } from '../../core/engine/results/score-rows'
import { type Html, html } from '../../core/ui/html'
import { createItems, setChildren } from '../../core/ui/items'
import type { ResultsViewModel } from './results.vm'
import { countText, placeOf } from './score-texts'
import { sessionLabel } from './timeline.view'

const TOP = 3
/** The mark that hides the scores, too. */
const DQB = 20

/** Whether the ranking shows the best three alone, for as long as the page lives. */
export const ranking = { isTop: false }

/**
 * One line of a list. The place is a rank in the main lists and a text such as "#1" among further
 * attempts.
 */
interface Shown {
  archer: ScoreRow
  place: string | number
}

/** What stands below a name: nothing of a score before anybody has shot, or where it is hidden. */
function detailsOf(
  { i18n, labels, state, isBeursault, typing: { shownText } }: ResultsViewModel,
  archer: ScoreRow,
): string[] {
  // The same test on the shown total serves both kinds of competition; without a total there are
  // no counts or distances either.
  if (archer.QuIrmType === DQB || !shownText(archer, 'QuScore')) return []
  const { QuArrow, QuGold, QuXnine } = archer
  const tieBreaks = [countText(labels.gold, QuGold, i18n), countText(labels.xnine, QuXnine, i18n)]
  if (isBeursault) return [`${i18n.t('beursault.honours', 'Honours')} ${QuArrow}`, ...tieBreaks]
  // A distance without a score keeps its position as a dash: 280 and nothing yet reads "280 + —".
  const distances = state.course.distances.map((distance) => shownText(archer, `QuD${distance}Score`) || '—')
  return [distances.join(' + '), ...tieBreaks]
}

function renderCard(vm: ResultsViewModel, { archer, place }: Shown): Html {
  const { i18n, state } = vm
  const { QuId, QuIrmType, QuSession } = archer
  /** Whoever gave up keeps his place. */
  const hasBoth = archer.IrmShowRank > 0 && QuIrmType > 0
  // With a single session this is false and is filtered out of the details below.
  const session = state.course.sessions.length > 1 && sessionLabel(QuSession || 1, i18n)
  // IrmShowRank decides what stands in front: the place if it is set, else the mark. With both a
  // place and a mark, the mark moves behind the name.
  return html`
    <li><button class="results-rank" type="button" data-archer="${QuId}" ${QuId === state.spot.archer && html`aria-current="true"`}>
      <span class="results-rank__place">${archer.IrmShowRank ? place || '—' : irmMark(QuIrmType) || '—'}</span>
      <span class="results-rank__name">${archerName(archer)}${hasBoth && html` <span class="mw-pill">${irmMark(QuIrmType)}</span>`}</span>
      <strong class="results-rank__total">${(QuIrmType !== DQB && vm.typing.shownText(archer, 'QuScore')) || '—'}</strong>
      <span class="results-rank__target">${placeOf(archer)}</span>
      <span class="results-rank__details">${[session, ...detailsOf(vm, archer)].filter(Boolean).join(' · ')}</span>
    </button></li>`
}

function renderCards(vm: ResultsViewModel, label: string, archers: readonly Shown[], most = archers.length): Html {
  const { t } = vm.i18n
  // The heading counts everybody, also those not drawn: of 12 archers with a limit of 3 it says
  // 12, draws 3 and adds "9 more". A limit of undefined falls back to the full length, so nothing
  // is left over.
  const more = archers.length - most
  return html`
    <h3 class="results-category__head">${label}<small>${t('results.center.archersCount', { n: archers.length }, 'Archers {n}')}</small></h3>
    <ol>${archers.slice(0, most).map((shown) => renderCard(vm, shown))}</ol>
    ${more > 0 && html`<p class="results-category__more">${t('results.ranking.more', { n: more }, '{n} more')}</p>`}`
}

type Names = ReadonlyMap<string, { order: number; label: string }>

/** The names of all categories, in the order of the competition's rules. */
function categoryNames({ lists: { divisions, classes } }: ResultsViewModel): Names {
  const names = new Map<string, { order: number; label: string }>()
  for (const division of divisions) {
    for (const archerClass of classes) {
      const label = categoryName(division, archerClass)
      // The size before adding serves as a running number. With three classes, the first division
      // takes 0 to 2 and the second starts at 3.
      names.set(categoryOf(division.DivId, archerClass.ClId), { order: names.size, label })
    }
  }
  return names
}

/** The categories as lists to be drawn; further attempts stand last. */
function rankingLists({ state, isBeursault, i18n: { t } }: ResultsViewModel, names: Names) {
  // Two passes over the same sorted categories, so that main lists and further attempts come in
  // the same order.
  const categories = shownRanking(state.archers, isBeursault)
    .map((category) => {
      const { division, archerClass } = category
      const key = categoryOf(division, archerClass)
      return {
        key,
        order: names.size,
        label: categoryCode({ EnDivision: division, EnClass: archerClass }),
        ...names.get(key),
        category,
      }
    })
    .sort((a, b) => a.order - b.order || compareCodes(a.key, b.key))
  const main = categories.map(({ key, label, category: { ranking } }) => ({
    key,
    label,
    isOther: false,
    archers: ranking.map(({ entry, rank }): Shown => ({ archer: entry, place: rank })),
  }))
  const others = categories.map(({ key, label, category: { others } }) => ({
    key: `${key} others`,
    label: `${label} · ${t('results.center.otherAttempts', 'Other attempts')}`,
    isOther: true,
    archers: others.map(
      (archer, index): Shown => ({
        archer,
        place: t('results.center.otherAttemptShort', { n: index + 1 }, '#{n}'),
      }),
    ),
  }))
  // Filtered last, so a category with nothing but further attempts still shows those, without an
  // empty block above.
  return [...main, ...others].filter(({ archers }) => archers.length)
}

/** Draws the ranking into a list, and of it only the categories in which something has changed. */
export function createRankingList(list: HTMLElement, vm: ResultsViewModel) {
  const items = createItems<string>('div')
  // Read once. Divisions or classes that change later show up with the next createRankingList.
  const names = categoryNames(vm)
  let drawn = new Map<string, { shown: readonly unknown[]; content: Html }>()

  return function draw() {
    const { archer: current } = vm.state.spot
    const next: typeof drawn = new Map()
    for (const { key, label, isOther, archers } of rankingLists(vm, names)) {
      const isCurrent = archers.some(({ archer }) => archer.QuId === current)
      // Everything that decides whether a block is drawn again: the size, the current archer if he
      // is in this list, and the rows themselves. Moving from one archer to another thus touches
      // only the blocks of these two.
      const shown = [ranking.isTop, isCurrent && current, ...archers.map(({ archer }) => archer)]
      const before = drawn.get(key)
      // Rows are compared by identity and in order, so a new score has to arrive as a new row
      // object; one changed in place would look the same.
      const isSame = before?.shown.length === shown.length && shown.every((each, index) => each === before.shown[index])
      const most = ranking.isTop && !isOther ? TOP : undefined
      // An unchanged block hands on its former content object. The map is built anew each time, so
      // categories that have vanished drop out of it.
      next.set(key, isSame ? before : { shown, content: renderCards(vm, label, archers, most) })
    }
    drawn = next
    setChildren(list, items.draw([...next].map(([key, { content }]) => [key, content])))
  }
}
