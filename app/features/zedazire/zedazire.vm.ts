import type { TargetsRow } from '../../core/db/schema'
import { BEURSAULT_TYPE } from '../../core/engine/beursault/beursault'
import type { MatchEntry } from '../../core/engine/finals/match-entry'
import type { Distance } from '../../core/engine/ranking/distances'
import { isSameCode } from '../../core/engine/rules/codes'
import { placeArrows } from '../../core/engine/scoring/placed-arrows'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { type MatchDuel, matchPairBase } from '../../core/engine/zedazire/match-duels'
import type { EntryContext, QualificationContext, TargetContext } from '../../core/engine/zedazire/qualification-cards'
import {
  type Filter,
  parseScanPayload,
  readAccessAddress,
  type ScanResult,
} from '../../core/engine/zedazire/scan-payload'
import type { QualificationScore } from '../../core/engine/zedazire/score-requests'
import { zedazireOperations } from '../../core/engine/zedazire/zedazire.operations'
import type { ContextType } from '../../core/engine/zedazire/zedazire.store'
import { isLost, isPassing } from '../../core/http/save-failures'
import { inTime } from '../../core/in-time'
import type { Repositories } from '../../core/repositories/contracts'
import { keptDrafts } from '../../core/storage/kept-drafts'
import { followCompetition } from '../../core/ui/competition-screen'
import { keepCurrent } from '../../core/ui/keep-current'
import type { ScannerState } from '../../core/ui/scanner/camera-scanner'
import { distanceText } from '../../core/ui/scores/distance-text'
import { createScoreEntry } from '../../core/ui/scores/entry'
import { printOf } from '../../core/ui/scores/face-keys'
import { lowScoreQuestion, replacedQuestion } from '../../core/ui/scores/slips'
import { tellTakenBack } from '../../core/ui/scores/taken-back'
import { type ScoreColumn, typedScoresOf } from '../../core/ui/scores/typed-scores'
import type { ServiceLocator } from '../../core/ui/services'
import { distanceOf, firstOpen, mostOf, nextSpot, openEnd, savesOf, typedSumOf, typedSumsOf, withChange } from './cards'
import { keepScan, readScans } from './recent-scans'
import { isAbout, resultRequest, standingIn, storedResult, type TypedResult } from './typed-result'

export const TABS = ['live', 'scoring', 'scan', 'infos', 'more'] as const
export type Tab = (typeof TABS)[number]

type Answers = { [Name in keyof Repositories['zedazire']]: Awaited<ReturnType<Repositories['zedazire'][Name]>> }

export type CardView = 'end' | 'arrow' | 'total'

/** What a list was asked for: by a code that was scanned, or that names a distance. */
interface Asked {
  code?: string
  distance?: number
}

/** The numbers of a distance that is entered by its sum. */
const SUM_KINDS = ['Score', 'Gold', 'Xnine'] as const

/** What is on the list, and where its user is typing. */
interface Place {
  tab: Tab
  type: ContextType
  filter: Filter
  /** Stands here until its list is there. */
  asked?: Asked
  /** The entry whose card is open. */
  card?: number
  /** The match that is open, by its id. */
  duel?: string
  distance: Distance
  end: number
  view: CardView
}

interface List {
  type: ContextType
  filter: Filter
  contexts: (TargetContext | EntryContext | QualificationContext | MatchDuel)[]
  /** What the cards are shot at. */
  faces: TargetsRow[]
}

interface Shown {
  live?: Answers['live']
  info?: Answers['info']
  /** Nothing while it is being read. */
  list?: List
}

const START: Place = { tab: 'live', type: 'target', filter: {}, distance: 1, end: 0, view: 'end' }

/** Whoever comes back to a competition, or whose screen is drawn anew meanwhile, goes on where he was. */
const places = new Map<number, Place>()

const namesOf = ({ sides }: MatchDuel) => sides.map(({ listedName }) => listedName).join(' – ')

/** Nobody stands in the rain for two minutes. */
const PATIENCE_MILLISECONDS = 8_000

export async function createZedazireViewModel(locator: ServiceLocator) {
  const zedazire = locator.get('repositoryFactory').create('zedazire')
  const tournamentService = locator.get('tournamentService')
  let place = START

  async function readList(tournamentId: number): Promise<List> {
    const { type, filter } = place
    const answer = await zedazire.scoringContext({ ...filter, tournamentId, type })
    return { type, filter, contexts: answer.contexts, faces: 'faces' in answer ? answer.faces : [] }
  }

  const reads: Record<Tab, (tournamentId: number) => Promise<Shown>> = {
    live: async (tournamentId) => ({ live: await zedazire.live({ tournamentId }) }),
    scoring: async (tournamentId) => ({ list: await readList(tournamentId) }),
    infos: async (tournamentId) => ({ info: await zedazire.info({ tournamentId }) }),
    scan: async () => ({}),
    more: async () => ({}),
  }

  async function read(tournamentId: number) {
    place = places.get(tournamentId) ?? { ...START }
    places.set(tournamentId, place)
    for (;;) {
      const { tab, filter } = place
      const [tournament, shown] = await Promise.all([
        tournamentService.getTournamentById(tournamentId),
        reads[tab](tournamentId),
      ])
      // The user may have gone elsewhere meanwhile.
      if (place.tab === tab && place.filter === filter) return { tournament, ...shown }
    }
  }

  const competition = await followCompetition(locator, read)
  if (!competition) return null
  const { i18n, tournamentId, user, state, saveService, toastService, draw, show, refresh } = competition
  const { t } = i18n
  const router = locator.get('router')
  const typed = typedScoresOf(tournamentId, user)
  const entry = createScoreEntry('card')

  const results = keptDrafts<TypedResult>('typed-results', tournamentId, user)
  let scanner: ScannerState = 'idle'
  let isCopied = false
  /** Whether nobody has answered when the list was asked for. */
  let isUnanswered = false

  /** Reads what the tab shows. */
  async function load() {
    isUnanswered = false
    draw()
    try {
      await inTime(refresh(), PATIENCE_MILLISECONDS, 'No answer')
    } catch (error) {
      if (!isLost(error) && !isPassing(error)) throw error
      isUnanswered = true
      draw()
    }
  }

  /** The cards of the list, with what is on its way to the store already on them. */
  function cards(): QualificationContext[] {
    if (state.list?.type !== 'qualification') return []
    const changes = savesOf(saveService, tournamentId).filter((save) => save.state !== 'refused')
    return (state.list.contexts as QualificationContext[]).map((card) =>
      changes.reduce((card, { args: [change] }) => withChange(card, change), card),
    )
  }
  const card = () => cards().find(({ qualificationId }) => qualificationId === place.card)

  /** Several archers of one target are scored in turns; of others, one is chosen. */
  const isOneTarget = ([first, ...others]: readonly QualificationContext[]) =>
    others.every(
      ({ session, place }) =>
        place !== '' && session === first!.session && place.slice(0, -1) === first!.place.slice(0, -1),
    )

  function begin(distance?: number) {
    const all = cards()
    const [first] = all
    if (!first || !isOneTarget(all)) return
    Object.assign(place, firstOpen(all, distance))
    const waiting = all.find((card) => openEnd(distanceOf(card, place.distance)) === place.end)
    place.card = (waiting ?? first).qualificationId
  }

  async function showList(type: ContextType, filter: Filter = {}, asked: Asked = {}) {
    leaveTotal()
    Object.assign(place, { tab: 'scoring', type, filter: { ...filter }, asked, card: undefined, duel: undefined })
    show({ list: undefined })
    await load()
  }

  /** Opens the card or match that a list was asked for. The answer may come late, or only to another try. */
  function openAsked() {
    const { asked, type, filter } = place
    if (!asked || state.list?.filter !== filter) return
    place.asked = undefined
    if (type === 'qualification') begin(asked.distance)
    if (!asked.code) return
    keepScan(tournamentId, { text: asked.code, waits: false })
    // For the match for gold, number 0, all matches of its event are answered.
    const pairBase = matchPairBase(filter.matchNo ?? 0)
    if (type === 'match') place.duel = duels().find((duel) => duel.pairBase === pairBase)?.id
  }

  function save(change: Omit<QualificationScore, 'tournamentId'>) {
    const own = card()
    if (!own) return
    const whole = { tournamentId, ...change }
    const { name, distance, arrowString, arrowsPerEnd, score } = distanceOf(withChange(own, whole), place.distance)
    const end = [...arrowString.slice(place.end * arrowsPerEnd, (place.end + 1) * arrowsPerEnd)]
    const what = change.arrows ? end.map((arrow) => printOf(arrow) || '—').join(' ') : score
    const label = `${own.place} ${own.listedName} · ${distanceText(name, distance, i18n)} ${what}`
    const take = ({ takenBack }: { takenBack: readonly string[] }) => {
      tellTakenBack(takenBack, i18n, toastService)
      const { list } = state
      if (list?.type !== 'qualification') return
      const contexts = (list.contexts as QualificationContext[]).map((card) => withChange(card, whole))
      show({ list: { ...list, contexts } })
    }
    const answer = saveService.save('zedazire', 'writeQualificationScore', [whole], { label, onStored: take })
    // A refusal stands on the card; by then, there may be news of others too.
    answer.catch(refresh)
    draw()
  }

  /** Enters an arrow by its place on the card, from 1. It goes out at once. */
  function enterArrow(number: number, letter: string) {
    const own = card()
    if (!own) return
    const shown = distanceOf(own, place.distance)
    const was = { arrows: { [number]: shown.arrowString[number - 1]?.trim() ?? '' }, ...typedSumsOf(own, shown) }
    const { qualificationId } = own
    save({ qualificationId, distance: shown.distance, arrows: { [number]: letter }, confirm: false, was })
  }

  let isReadingMatch = false
  const duels = () => (state.list?.type === 'match' ? (state.list.contexts as MatchDuel[]) : [])
  function typedResult(duel: MatchDuel) {
    const typed = results.get(duel.id)
    return typed && isAbout(typed, duel) ? typed : undefined
  }
  const named = ({ teamEvent, eventCode, pairBase }: MatchDuel) => ({ tournamentId, teamEvent, eventCode, pairBase })

  /** The card and distance of which somebody has said that a number typed as a whole may go. */
  let replaced = ''
  const spotOf = (own: QualificationContext) => [own.qualificationId, place.distance].join()

  function typedSum(own: QualificationContext) {
    const isBySum = place.view === 'total'
    const sum = typedSumOf(own, distanceOf(own, place.distance), isBySum)
    return sum && { ...sum, isHeld: replaced !== spotOf(own) && (sum.of === 'total' || !isBySum) }
  }

  const columnOf = (distance: Distance, kind: (typeof SUM_KINDS)[number]): ScoreColumn => `QuD${distance}${kind}`

  /** Saves the numbers that were typed for the open distance. */
  function sendTotal(confirm: boolean) {
    const own = card()
    if (!own) return
    const { distance, score, gold, xnine } = distanceOf(own, place.distance)
    const [points, golds, xnines] = typedOf(own, distance)
    save({
      ...{ qualificationId: own.qualificationId, distance, score: points ? Number(points.text) : score, confirm },
      ...(golds && { gold: Number(golds.text) }),
      ...(xnines && { xnine: Number(xnines.text) }),
      was: {
        ...{ score: points?.was ?? score, gold: golds?.was ?? gold, xnine: xnines?.was ?? xnine },
        typedTotal: own.typedTotal,
      },
    })
    typed.drop(
      own.qualificationId,
      SUM_KINDS.map((kind) => columnOf(distance, kind)),
    )
  }
  const typedOf = ({ qualificationId }: QualificationContext, distance: Distance) =>
    SUM_KINDS.map((kind) => typed.of(qualificationId)[columnOf(distance, kind)])

  /** Asks about a sum that looks like a slip. */
  function questionAbout(own: QualificationContext): string | undefined {
    const { distance, ...shown } = distanceOf(own, place.distance)
    const typing = typedOf(own, distance)
    const numbers = typing.map((number) => number && Number(number.text))
    const [score = shown.score, golds = shown.gold, xnines = shown.xnine] = numbers
    return (
      replacedQuestion(`${own.place} ${own.listedName}`, typing, i18n) ??
      lowScoreQuestion({ score, golds, xnines }, own.counting, i18n)
    )
  }
  /** The question that was put last. */
  let asked: string | undefined

  /**
   * Sends what was typed before another card or distance is shown: whoever goes on by a touch means it, too. What cannot
   * be right or looks like a slip waits there, as do tens without their score.
   */
  function leaveTotal() {
    const own = place.view === 'total' ? card() : undefined
    if (!own) return
    const shown = distanceOf(own, place.distance)
    const numbers = typedOf(own, shown.distance)
    const canBe = numbers.every((number, index) => {
      const most = mostOf(shown)[SUM_KINDS[index]!]
      return !number || !most || Number(number.text) <= most
    })
    if (numbers.some(Boolean) && canBe && !questionAbout(own) && (numbers[0] || shown.status !== 'empty'))
      sendTotal(false)
  }

  return {
    ...competition,
    place: () => place,
    entry,
    typed,
    cards,
    card,
    scanner: () => scanner,
    isUnanswered: () => isUnanswered,
    scans: () => readScans(tournamentId),
    isCopied: () => isCopied,
    setCopied() {
      isCopied = true
      draw()
    },
    isBeursault: () => state.tournament.ToType === BEURSAULT_TYPE,
    mayOpenBeursault: () => router.accessTo('/beursault') === 'open',
    mayLock: () => competition.may(tournamentOperations.setLock),
    mayScore: () => competition.may(zedazireOperations.writeQualificationScore),
    /** What this phone has still to save of cards. */
    saves: () => savesOf(saveService, tournamentId),

    async openTab(tab: Tab) {
      leaveTotal()
      place.tab = tab
      scanner = 'idle'
      isCopied = false
      await load()
    },
    showList,
    openAsked,
    retry: load,

    setScanner(next: ScannerState) {
      scanner = next
      draw()
    },

    /** Opens what a code names. Without a network, the code waits among the recent ones. */
    async openCode(text: string) {
      const named = readAccessAddress(text)
      if (named && named !== tournamentId) {
        location.hash = `#/zedazire?tournamentId=${named}`
        return
      }
      const scan: ScanResult = parseScanPayload(text)
      const { tournamentCode, contextType, filter, distance } = scan
      if (tournamentCode && !isSameCode(tournamentCode, state.tournament.ToCode)) {
        const message = t(
          'zedazire.scan.otherCompetition',
          { code: tournamentCode },
          'This code belongs to another competition: {code}.',
        )
        toastService.error(message)
        return
      }
      keepScan(tournamentId, { text: scan.rawValue, waits: true })
      await showList(contextType, filter, { code: scan.rawValue, distance })
    },

    async search(search: string) {
      Object.assign(place, { type: place.type === 'match' ? 'match' : 'entry', filter: { search }, asked: undefined })
      await load()
    },

    openCard(id: number) {
      const own = cards().find(({ qualificationId }) => qualificationId === id)
      if (!own) return
      leaveTotal()
      // Whoever turns to a neighbour stays at the same end.
      if (!place.card) Object.assign(place, firstOpen([own]))
      place.card = id
      replaced = ''
      draw()
    },
    /** Leads back to where the card was chosen. */
    async closeCard() {
      leaveTotal()
      place.card = undefined
      if (isOneTarget(cards())) await showList(place.filter.targetNo ? 'target' : 'entry')
      else draw()
    },
    turn(change: Partial<Pick<Place, 'distance' | 'end' | 'view' | 'duel'>>) {
      leaveTotal()
      Object.assign(place, change)
      draw()
    },

    /** A number that was typed as a whole, and whether it keeps its parts from being typed. */
    typedSum,
    /** Lets its parts take the place of that number. Arrows that are there do so at once. */
    replaceTypedSum() {
      const own = card()!
      replaced = spotOf(own)
      const { arrowString } = distanceOf(own, place.distance)
      const first = arrowString.search(/\S/)
      if (first >= 0) enterArrow(first + 1, arrowString[first]!)
      draw()
    },
    enterArrow,

    isOpenDuel: ({ id }: MatchDuel) => id === place.duel,
    openDuel: () => duels().find(({ id }) => id === place.duel),
    async showMatch(duel: MatchDuel) {
      const { eventCode, teamEvent, pairBase: matchNo } = duel
      await showList('match', { eventCode, teamEvent, matchNo })
      place.duel = duel.id
      draw()
    },

    isReadingMatch: () => isReadingMatch,
    /** The event of a match, to score it; nothing while somebody waits for it already. */
    async readMatch(duel: MatchDuel) {
      if (isReadingMatch) return
      isReadingMatch = true
      draw()
      try {
        return await inTime(zedazire.match(named(duel)), PATIENCE_MILLISECONDS, 'No answer')
      } finally {
        isReadingMatch = false
        draw()
      }
    },

    /** Reads it again while its dialog is open. */
    followMatch: (dialog: Element, duel: MatchDuel, show: (event: Answers['match']) => void) =>
      keepCurrent(dialog, { saveService, read: () => zedazire.match(named(duel)), show }),

    /** What is typed of a match, until it is saved. */
    resultOf: (duel: MatchDuel) => typedResult(duel) ?? storedResult(duel),
    hasTypedResult: (duel: MatchDuel) => typedResult(duel) !== undefined,
    typeResult(duel: MatchDuel, typed: TypedResult) {
      results.set(duel.id, { ...typed, standing: standingIn(duel) })
      draw()
    },
    /** Saves it if `mayEnter` agrees, or shows what is missing. */
    async saveResult(duel: MatchDuel, mayEnter: (entry: MatchEntry) => Promise<boolean>) {
      const typed = typedResult(duel)
      if (!typed) return
      const request = resultRequest(typed, duel)
      if (typeof request === 'string') return this.typeResult(duel, { ...typed, lacks: request })
      if (!(await mayEnter(request))) return
      results.set(duel.id, undefined)
      const label = `${namesOf(duel)} ${typed.scores.join('–')}`
      saveService.save('zedazire', 'writeMatchScore', [{ tournamentId, ...request }], { label, onStored: refresh })
      draw()
    },
    /** What this phone has still to save of matches. */
    matchSaves: () =>
      saveService.of('zedazire', 'writeMatchScore').filter(({ args: [score] }) => score.tournamentId === tournamentId),

    confirmMatch(duel: MatchDuel) {
      saveService.save('zedazire', 'confirmMatch', [{ ...named(duel), sides: standingIn(duel) }], {
        label: `${namesOf(duel)} · ${t('zedazire.scoring.confirmMatch', 'Confirm match')}`,
        onStored() {
          toastService.success(t('zedazire.scoring.matchConfirmed', 'Match confirmed'))
          refresh()
        },
      })
    },

    /** Sends the winner on, and says whether anybody moved. */
    async advance(duel: MatchDuel) {
      await saveService.whenIdle()
      const { propagation } = await inTime(zedazire.advancePhase(named(duel)), PATIENCE_MILLISECONDS, 'No answer')
      const hasMoved = 'updates' in propagation && propagation.updates.some(({ updated }) => updated)
      if (hasMoved) toastService.success(t('zedazire.scoring.phaseAdvanced', 'Winner advanced to next round'))
      else toastService.info(t('zedazire.scoring.notAdvanced', 'Nobody had to move: the next round is up to date.'))
      await refresh()
    },

    columnOf,
    /** The question that waits for its answer. */
    openQuestion: (own: QualificationContext) => (asked && asked === questionAbout(own) ? asked : undefined),
    /** Saves the numbers that were typed for the open distance, which then counts as confirmed; or asks about them first. */
    saveTotal(): boolean {
      const own = card()
      const question = own && questionAbout(own)
      asked = question === asked ? undefined : question
      if (!asked) sendTotal(true)
      return !asked
    },

    /** Marks a complete distance as confirmed, as it is shown here. */
    confirm() {
      const own = card()
      if (!own) return
      const shown = distanceOf(own, place.distance)
      const { distance, arrowString, ends, arrowsPerEnd } = shown
      const was = { arrows: placeArrows(arrowString, ends * arrowsPerEnd), ...typedSumsOf(own, shown) }
      save({ qualificationId: own.qualificationId, distance, confirm: true, was })
    },

    /** Where `next` leads. */
    nextSpot: () => nextSpot(cards(), { ...place, card: place.card ?? 0 }),
    next() {
      Object.assign(place, this.nextSpot())
      draw()
    },
  }
}
export type ZedazireViewModel = NonNullable<Awaited<ReturnType<typeof createZedazireViewModel>>>
