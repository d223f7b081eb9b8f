import { groupBy } from '../../core/collections'
import { BEURSAULT_TYPE } from '../../core/engine/beursault/beursault'
import { phaseNamed } from '../../core/engine/locks/locks'
import { countDistances, DISTANCES, type Distance } from '../../core/engine/ranking/distances'
import { type DistanceStatus, distanceStatus } from '../../core/engine/results/completeness'
import { resultsOperations } from '../../core/engine/results/results.operations'
import type { ScoreRow } from '../../core/engine/results/score-rows'
import { createDistanceNamer } from '../../core/engine/rules/category-distances'
import { distanceLayout } from '../../core/engine/scoring/distance-rules'
import { createListeners } from '../../core/listeners'
import { placeInTab } from '../../core/storage/place-in-tab'
import { followCompetition } from '../../core/ui/competition-screen'
import { afterPaint } from '../../core/ui/dom'
import { lockedPhase } from '../../core/ui/lock/lock-state'
import { printsAddress } from '../../core/ui/prints-address'
import { createScoreEntry, type ScoreEntry } from '../../core/ui/scores/entry'
import { type ScoreColumn, typedScoresOf } from '../../core/ui/scores/typed-scores'
import type { ServiceLocator } from '../../core/ui/services'
import {
  type Course,
  callAt,
  cardKey,
  enterAt,
  firstSpot,
  missingBehind,
  missingIn,
  nextSpot,
  previousSpot,
  type Spot,
} from './course'
import { createScoreBook } from './score-book'
import { createDistanceTexts } from './score-texts'
import { createScoreTyping, type Mode, padSettings } from './score-typing'

const PHASE = phaseNamed('qualification')

/** Where somebody types, and how. */
interface TypingPlace {
  spot: Spot
  entry: ScoreEntry
  settings: typeof padSettings
}

/**
 * What was reached on the way from archer to archer: those who were left out, another distance or session, or the end; and
 * how many scores are missing there or were left behind. Or that somebody is back where he was typing, has typed on a
 * card that takes nothing, has ended some arrows, or has read a code that is no score.
 */
export type Notice =
  { from: Spot; to: Spot; missing: number } | { missing: number } | 'back' | 'lost' | 'ended' | 'code'

const NOTICE_MILLISECONDS = 4_500

/** What decides about scores, and how archers and their categories are called. */
const LISTS = 'distance_info,tournament_distances,divisions,classes,events,target_faces,targets'

export async function createResultsViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const results = locator.get('repositoryFactory').create('results')

  async function readScores(tournamentId: number) {
    const [archers, ties] = await Promise.all([results.scores(tournamentId, {}), results.tiedEvents(tournamentId)])
    return { archers, ties }
  }
  async function read(tournamentId: number) {
    const [lists, scores] = await Promise.all([
      tournamentService.getTournamentLists(tournamentId, LISTS),
      readScores(tournamentId),
    ])
    return { ...lists, ...scores }
  }
  const competition = await followCompetition(locator, read, {
    async readAgain(tournamentId) {
      const [tournament, scores] = await Promise.all([
        tournamentService.getTournamentById(tournamentId),
        readScores(tournamentId),
      ])
      return { tournament, ...scores }
    },
  })
  if (!competition) return null
  const { i18n, saveService, toastService, tournamentId, state: stored, may, refresh } = competition
  const { tournament, distance_info = [], events = [], target_faces = [], targets = [], ...lists } = stored

  const rules = { tournament, distance_info, events, target_faces, targets }
  const labels = {
    gold: tournament.ToGolds.trim() || i18n.t('results.grid.gold10', '10'),
    xnine: tournament.ToXNine.trim() || i18n.t('results.grid.x', 'X'),
    distance: createDistanceTexts(
      createDistanceNamer(lists.tournament_distances ?? [], tournament.ToType),
      stored.archers,
      i18n,
    ),
  }
  const book = createScoreBook(rules, saveService)
  const typed = typedScoresOf(tournamentId, competition.user)
  const shoots = tournament.ToNumDist || 2
  const distances = DISTANCES.slice(0, countDistances(shoots, stored.archers))

  /** What was found out of a row, which is another one after each change. */
  const statuses = new WeakMap<ScoreRow, Map<Distance, DistanceStatus>>()
  function statusOf(archer: ScoreRow, distance: Distance): DistanceStatus {
    // One that is shot no longer shows what was shot, and waits for nobody.
    if (distance > shoots) return 'complete'
    const known = statuses.get(archer) ?? new Map<Distance, DistanceStatus>()
    const status =
      known.get(distance) ??
      distanceStatus(archer, distance, distanceLayout(distance_info, archer.QuSession || 1, distance))
    statuses.set(archer, known.set(distance, status))
    return status
  }

  function courseOf(archers: readonly ScoreRow[]): Course {
    // Who has no place yet comes last.
    const inOrder = archers.toSorted((a, b) => Number(a.QuTarget < 1) - Number(b.QuTarget < 1))
    const sessions = groupBy(inOrder, ({ QuSession }) => QuSession || 1)
    return {
      sessions: [...sessions].map(([session, archers]) => ({ session, archers })).sort((a, b) => a.session - b.session),
      distances,
      statusOf,
    }
  }

  book.store(stored.archers)
  const archers = book.rows()
  const course = courseOf(archers)
  const place = placeInTab<TypingPlace>('scores', tournamentId, competition.user)
  const kept = place.read()
  /** There may be fewer distances by now, or other archers. */
  const isThere = ({ distance, archer, behind = 0 }: Spot) =>
    distances.includes(distance) && [archer, behind].some((id) => book.row(id))
  const former = kept && isThere(kept.spot) ? kept : undefined
  const entry = former?.entry ?? createScoreEntry('score')
  Object.assign(padSettings, former?.settings)
  const state = {
    /** The header says it. */
    get tournament() {
      return stored.tournament
    },
    archers,
    course,
    ties: stored.ties,
    spot: former?.spot ?? callAt(course, firstSpot(course)),
    notice: undefined as Notice | undefined,
  }

  const listeners = createListeners()
  function tell() {
    listeners.tell()
  }

  /** Works out anew what follows from the scores. */
  function readBook() {
    state.archers = book.rows()
    state.course = courseOf(state.archers)
  }
  function update() {
    readBook()
    // The first archer of a competition has come.
    if (!state.spot.archer) state.spot = callAt(state.course, firstSpot(state.course))
    tell()
  }
  const updateLater = afterPaint(update)

  function takeScores() {
    book.store(stored.archers)
    state.ties = stored.ties
    updateLater()
  }

  const mayWrite = may(resultsOperations.set)
  const isReadOnly = () => !mayWrite || lockedPhase(tournamentId, PHASE)
  const current = () => book.row(state.spot.archer)
  const typing = createScoreTyping({
    i18n,
    saveService,
    toastService,
    rules,
    distances,
    labels,
    book,
    typed,
    isReadOnly,
    refresh,
  })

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

  if (former && current()) tellNotice('back')

  /** The cards that somebody has gone past without typing anything: their archers are not there. */
  const passed = new Set<string>()
  function cardText() {
    const { distance } = state.spot
    const archer = current()
    return archer ? [archer[`QuD${distance}Score`], archer[`QuD${distance}Arrowstring`]].join() : ''
  }
  let textBefore = cardText()

  const keepPlace = () => place.keep({ spot: state.spot, entry, settings: padSettings })

  function go(spot: Spot) {
    typing.leave()
    if (spot !== state.spot) state.spot = callAt(state.course, spot)
    update()
    textBefore = cardText()
    keepPlace()
  }

  const isByTotal = () => padSettings.mode === 'total'

  /** On to the next archer, with a word where that is in another distance or session, or where nobody is left. */
  function goOn() {
    const from = state.spot
    readBook()
    if (cardText() === textBefore) passed.add(cardKey(from))
    else passed.delete(cardKey(from))
    const to = nextSpot(state.course, from, isByTotal(), passed)
    const isFar = to && (to.session !== from.session || to.distance !== from.distance || to.isBack !== from.isBack)
    if (to) tellNotice(isFar ? { from, to, missing: missingBehind(state.course, from, to) } : undefined)
    else tellNotice({ missing: missingIn(state.course) })
    go(to ?? from)
  }

  /** Saves and goes to the next archer at once; answers whether what was typed can be right. */
  function next(): boolean {
    const isRight = typing.saveTyped(state.spot)
    if (isRight) goOn()
    return isRight
  }

  /** Goes back to the archer before; what was typed waits. */
  function previous() {
    tellNotice()
    go(previousSpot(state.course, state.spot, isByTotal()) ?? state.spot)
  }

  return {
    i18n,
    saveService,
    toastService,
    pdfExportService: locator.get('pdfExportService'),
    publication: locator.get('repositoryFactory').create('publication'),
    tournamentService,
    tournamentId,
    rules,
    lists: { divisions: lists.divisions ?? [], classes: lists.classes ?? [] },
    isBeursault: tournament.ToType === BEURSAULT_TYPE,
    /** Its cards count the arrows of each zone, and are printed elsewhere. */
    beursaultCardsAddress: () =>
      printsAddress(locator.get('router'), 'beursault-scorecards', { session: String(state.spot.session) }),
    may,
    mayWrite,
    isReadOnly,
    /** Where on the pad somebody is typing. */
    entry,
    keepPlace,
    labels,
    state,
    book,
    typed,
    typing,
    current,
    /** The archers of the session that is being scored. */
    sessionArchers: () => state.course.sessions.find(({ session }) => session === state.spot.session)?.archers ?? [],
    savesOf: (archer: number) => book.saves().filter(({ args: [, change] }) => change.QuId === archer),
    saveArrows: typing.saveArrows,
    next,
    previous,
    tellNotice,

    /** Saves, and goes to the archer beside. That answers no question: what it is about waits where it was typed. */
    turn(by: 1 | -1) {
      if (!typing.openQuestion(state.spot) && !typing.saveTyped(state.spot)) return
      if (by > 0) goOn()
      else previous()
    },

    /** Gives up what was typed and never saved. */
    dropTyped(archer: number, columns: readonly ScoreColumn[]) {
      typed.drop(archer, columns)
      tell()
    },

    openDistance(session: number, distance: Distance) {
      const target = session === state.spot.session ? current()?.QuTarget : 0
      go(enterAt(state.course, session, distance, target))
    },

    /** Another distance of the same archer. */
    setDistance(distance: Distance) {
      const { session, archer } = state.spot
      go({ session, distance, archer })
    },

    openArcher(id: number, distance = state.spot.distance) {
      const archer = book.row(id)
      if (archer) go({ session: archer.QuSession || 1, distance, archer: id })
    },

    setMode(mode: Mode) {
      typing.saveArrows()
      padSettings.mode = mode
      update()
    },

    /** Marks an invalid result with its reason, or takes the mark back, and goes on. */
    saveMark(type: number, note: string) {
      const archer = current()
      if (!archer) return
      const { QuId, QuIrmType, QuNotes } = archer
      if (type !== QuIrmType || note !== QuNotes) {
        typing.save({ QuId, QuIrmType: type, QuNotes: note, was: { QuIrmType, QuNotes } })
      }
      goOn()
    },

    /** Calls the listener after each change, until the element has left the page. */
    onChange(element: Element, listener: () => void) {
      listeners.add(element, listener)
    },

    /** Shows what other machines and phones enter, and what becomes of this page's own saves. */
    follow(screen: Element) {
      saveService.onChange(screen, updateLater)
      competition.onChange(screen, takeScores)
      competition.follow(screen)
    },
  }
}
export type ResultsViewModel = NonNullable<Awaited<ReturnType<typeof createResultsViewModel>>>
