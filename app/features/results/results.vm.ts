import { groupBy, sum } from '../../core/collections'
import { BEURSAULT_TYPE } from '../../core/engine/beursault/beursault'
import { phaseNamed } from '../../core/engine/locks/locks'
import { DISTANCES, type Distance } from '../../core/engine/ranking/ranking'
import { participantName } from '../../core/engine/registrations/participants'
import { type DistanceStatus, distanceStatus } from '../../core/engine/results/completeness'
import { resultsOperations } from '../../core/engine/results/results.operations'
import { hasDistanceScores } from '../../core/engine/results/score-card'
import type { ArrowsChange, ScoreChange } from '../../core/engine/results/score-change'
import type { ScoreRow } from '../../core/engine/results/score-rows'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { selectedTournamentOf } from '../../core/services/session.service'
import { afterPaint } from '../../core/ui/dom'
import { keepCurrent } from '../../core/ui/keep-current'
import { loadLocks, lockedPhase } from '../../core/ui/lock/lock-state'
import { createScoreEntry } from '../../core/ui/scores/entry'
import type { ServiceLocator } from '../../core/ui/services'
import { type Course, enterAt, firstSpot, missingIn, nextSpot, previousSpot, type Spot } from './course'
import { cardRules, createScoreBook, isOfArrows, layoutOf } from './score-book'
import { describeChange, targetLabel } from './score-texts'
import { type ScoreColumn, typedScoresOf } from './typed-scores'

export const PHASE = phaseNamed('qualification')

/** How scores are typed: a sum for each distance, one for all of them, or each arrow. */
export type Mode = 'serie' | 'total' | 'arrow'

/** How and where somebody was typing. He finds it again when he comes back, or when the screen is opened anew meanwhile. */
const kept = {
  spots: new Map<number, Spot>(),
  mode: 'serie' as Mode,
  hasTieBreaks: true,
  /** Whoever has no keys needs them on the screen. */
  hasKeypad: matchMedia('(hover: none)').matches,
}

/** What was reached on the way from archer to archer: another distance or session, or the end. */
export type Notice = { from: Spot; to: Spot } | { missing: number }

const NOTICE_MILLISECONDS = 4_500
/** Arrows go out together once nobody types any more, or when their end is full. */
const TYPING_MILLISECONDS = 1_500
const END_MILLISECONDS = 100

const _MOST_POINTS = 99_999

/** Answers nothing while no competition is selected. */
export async function createResultsViewModel(locator: ServiceLocator) {
  const i18n = locator.get('i18n')
  const saveService = locator.get('saveService')
  const featureAccessService = locator.get('featureAccessService')
  const results = locator.get('repositoryFactory').create('results')
  const tournamentId = selectedTournamentOf(await locator.get('sessionService').load())
  if (!tournamentId) return null

  async function read() {
    const [archers, ties] = await Promise.all([results.scores(tournamentId, {}), results.tiedEvents(tournamentId)])
    return { archers, ties }
  }
  const [lists, first] = await Promise.all([
    locator
      .get('tournamentService')
      .getTournamentLists(tournamentId, 'distance_info,divisions,classes,events,target_faces,targets'),
    saveService.latest(read).then((data) => data ?? read()),
    // The first drawing already shows what is locked.
    loadLocks(tournamentId),
  ])
  const { tournament, distance_info = [], events = [], target_faces = [], targets = [] } = lists
  if (!tournament) return null

  const rules = { tournament, distance_info, events, target_faces, targets }
  const labels = {
    gold: tournament.ToGolds.trim() || i18n.t('results.grid.gold10', '10'),
    xnine: tournament.ToXNine.trim() || i18n.t('results.grid.x', 'X'),
  }
  const book = createScoreBook(rules, saveService)
  const typed = typedScoresOf(tournamentId, locator.get('authService').getState().user?.user ?? '')
  const distances = DISTANCES.slice(0, tournament.ToNumDist || 2)

  /** What was found out of a row, which is another one after each change. */
  const statuses = new WeakMap<ScoreRow, Map<Distance, DistanceStatus>>()
  function statusOf(archer: ScoreRow, distance: Distance): DistanceStatus {
    const known = statuses.get(archer) ?? new Map<Distance, DistanceStatus>()
    const status =
      known.get(distance) ?? distanceStatus(archer, distance, layoutOf(rules, archer.QuSession || 1, distance))
    statuses.set(archer, known.set(distance, status))
    return status
  }

  function courseOf(archers: readonly ScoreRow[]): Course {
    const sessions = groupBy(archers, ({ QuSession }) => QuSession || 1)
    return {
      sessions: [...sessions].map(([session, archers]) => ({ session, archers })).sort((a, b) => a.session - b.session),
      distances,
      statusOf,
    }
  }

  book.store(first.archers)
  const archers = book.rows()
  const state = {
    archers,
    course: courseOf(archers),
    ties: first.ties,
    get spot(): Spot {
      return kept.spots.get(tournamentId)!
    },
    notice: undefined as Notice | undefined,
  }

  const listeners = new Map<() => void, Element>()
  function tell() {
    for (const [listener, element] of listeners) {
      if (element.isConnected) listener()
      else listeners.delete(listener)
    }
  }

  /** Begins where the first score is missing, or where somebody was typing before. */
  function findSpot() {
    if (!book.row(state.spot?.archer)) kept.spots.set(tournamentId, firstSpot(state.course))
  }
  findSpot()

  /** Works out anew what follows from the scores. */
  function update() {
    state.archers = book.rows()
    state.course = courseOf(state.archers)
    findSpot()
    tell()
  }
  const updateLater = afterPaint(update)

  function show({ archers, ties }: Awaited<ReturnType<typeof read>>) {
    book.store(archers)
    state.ties = ties
    updateLater()
  }
  async function refresh() {
    const data = await saveService.latest(read)
    if (data) show(data)
  }

  const mayWrite = featureAccessService.canAsk(resultsOperations.set, tournament.ToCode)
  const isReadOnly = () => !mayWrite || lockedPhase(tournamentId, PHASE)
  const current = () => book.row(state.spot.archer)

  const nameOf = (archer: ScoreRow) => `${targetLabel(archer)} ${participantName(archer)}`

  function save(change: ScoreChange | ArrowsChange) {
    const archer = book.row(change.QuId!)
    if (!archer) return
    const options = {
      label: `${nameOf(archer)} · ${describeChange(change, labels, i18n)}`,
      onStored: () => book.confirm(change),
    }
    const answer = isOfArrows(change)
      ? saveService.save('results', 'setArrowString', [tournamentId, change], options)
      : saveService.save('results', 'set', [tournamentId, change], options)
    // A refusal stands in the list; by then, there may be news of others too.
    answer.catch(refresh)
  }

  let typing: ReturnType<typeof setTimeout> | undefined
  function saveArrows() {
    clearTimeout(typing)
    for (const change of book.takeArrows()) save(change)
  }

  /** The most that a field takes: what the distance allows, or all distances together. */
  function limitOf(archer: ScoreRow, column: ScoreColumn): number {
    const { limitsOf } = cardRules(rules, archer)
    const [, own, kind] = column.match(/^Qu(?:D(\d))?(\w+)$/)!
    const counted = own ? [Number(own) as Distance] : distances
    return sum(counted.map((distance) => limitsOf(distance)[kind === 'Score' ? 'score' : 'arrows']))
  }

  /** Nothing where nobody has shot. */
  function shownText(archer: ScoreRow, column: ScoreColumn): string {
    const [, distance] = column.match(/^QuD(\d)/) ?? []
    const isShot = distance
      ? archer[`QuD${Number(distance) as Distance}Status`] || archer[`QuD${Number(distance) as Distance}Score`]
      : archer.QuScore || hasDistanceScores(archer)
    return isShot ? String(archer[column]) : ''
  }

  /** The fields of the mode, the score first. */
  function columns(): ScoreColumn[] {
    const prefix = kept.mode === 'total' ? 'Qu' : (`QuD${state.spot.distance}` as const)
    return [`${prefix}Score`, ...(kept.hasTieBreaks ? ([`${prefix}Gold`, `${prefix}Xnine`] as const) : [])]
  }

  /** Saves what was typed of the archer on the pad. Answers false where that cannot be right. */
  function saveTyped(): boolean {
    saveArrows()
    const archer = current()
    if (!archer || kept.mode === 'arrow' || isReadOnly()) return true
    const numbers = typed.of(archer.QuId)
    const own = columns().filter((column) => numbers[column])
    if (own.some((column) => Number(numbers[column]!.text) > limitOf(archer, column))) return false
    if (!own.length) return true
    const values = own.map((column) => [column, numbers[column]!.text ? Number(numbers[column]!.text) : null])
    const was = own.map((column) => [column, numbers[column]!.was])
    typed.drop(archer.QuId, own)
    save({ QuId: archer.QuId, ...Object.fromEntries(values), was: Object.fromEntries(was) })
    return true
  }

  let noticeEnd: ReturnType<typeof setTimeout> | undefined
  function tellNotice(notice?: Notice) {
    clearTimeout(noticeEnd)
    state.notice = notice
    if (!notice) return
    noticeEnd = setTimeout(() => {
      state.notice = undefined
      tell()
    }, NOTICE_MILLISECONDS)
  }

  function go(spot: Spot) {
    saveArrows()
    kept.spots.set(tournamentId, spot)
    update()
  }

  function goOn(spot: Spot | undefined) {
    const from = state.spot
    const isFar = spot && (spot.session !== from.session || spot.distance !== from.distance)
    if (!spot) tellNotice({ missing: missingIn(state.course) })
    else tellNotice(isFar ? { from, to: spot } : undefined)
    go(spot ?? from)
  }

  const isByTotal = () => kept.mode === 'total'

  return {
    i18n,
    saveService,
    toastService: locator.get('toastService'),
    pdfExportService: locator.get('pdfExportService'),
    tournamentId,
    rules,
    lists: { divisions: lists.divisions ?? [], classes: lists.classes ?? [] },
    isBeursault: tournament.ToType === BEURSAULT_TYPE,
    mayLock: featureAccessService.canAsk(tournamentOperations.setLock, tournament.ToCode),
    entry: createScoreEntry('score'),
    labels,
    kept,
    state,
    book,
    typed,
    mayWrite,
    isReadOnly,
    current,
    nameOf,
    columns,
    savesOf: (archer: number) => book.saves().filter(({ args: [, change] }) => change.QuId === archer),
    limitOf,
    shownText,
    go,

    /** Keeps a number as it is typed, until Enter saves it; nothing in its place gives it up. */
    type(column: ScoreColumn, text: string | null) {
      const archer = current()
      if (!archer) return
      if (text === null || text === shownText(archer, column)) typed.drop(archer.QuId, [column])
      else typed.set(archer.QuId, column, text, archer[column])
    },

    /** Gives up what was typed and never saved. */
    dropTyped(archer: number, columns: readonly ScoreColumn[]) {
      typed.drop(archer, columns)
      tell()
    },

    /** Enters an arrow by its place on the card, from 1. */
    enterArrow(place: number, letter: string, isEndFull: boolean) {
      const { archer, distance } = state.spot
      const was = current()![`QuD${distance}Arrowstring`][place - 1]?.trim() ?? ''
      book.enterArrow({ QuId: archer, serie: distance }, place, letter, was)
      clearTimeout(typing)
      typing = setTimeout(saveArrows, isEndFull ? END_MILLISECONDS : TYPING_MILLISECONDS)
    },
    saveArrows,

    /** Saves and goes to the next archer at once; answers whether what was typed can be right. */
    next(): boolean {
      if (!saveTyped()) return false
      goOn(nextSpot(state.course, state.spot, isByTotal()))
      return true
    },

    /** Goes back to the archer before; what was typed waits. */
    previous() {
      tellNotice()
      go(previousSpot(state.course, state.spot, isByTotal()) ?? state.spot)
    },

    /** Saves, and goes to the archer beside. */
    turn(by: 1 | -1): boolean {
      if (by > 0) return this.next()
      if (!saveTyped()) return false
      this.previous()
      return true
    },

    openDistance(session: number, distance: Distance) {
      const target = session === state.spot.session ? current()?.QuTarget : 0
      go(enterAt(state.course, session, distance, target))
    },

    /** Another distance of the same archer. */
    setDistance(distance: Distance) {
      go({ ...state.spot, distance })
    },

    openArcher(id: number, distance = state.spot.distance) {
      const archer = book.row(id)
      if (archer) go({ session: archer.QuSession || 1, distance, archer: id })
    },

    setMode(mode: Mode) {
      saveArrows()
      kept.mode = mode
      update()
    },

    /** Marks an invalid result with its reason, or takes the mark back, and goes on. */
    saveMark(type: number, note: string) {
      const archer = current()
      if (!archer) return
      const { QuId, QuIrmType, QuNotes } = archer
      if (type !== QuIrmType || note !== QuNotes) {
        save({ QuId, QuIrmType: type, QuNotes: note, was: { QuIrmType, QuNotes } })
      }
      goOn(nextSpot(state.course, state.spot, isByTotal()))
    },

    /** Calls the listener after each change, until the element has left the page. */
    onChange(element: Element, listener: () => void) {
      listeners.set(listener, element)
    },

    /** Shows what other machines and phones enter, and what becomes of this page's own saves. */
    follow(screen: Element) {
      saveService.onChange(screen, updateLater)
      keepCurrent(screen, { saveService, read, show })
    },
  }
}
export type ResultsViewModel = NonNullable<Awaited<ReturnType<typeof createResultsViewModel>>>
