import { isSameCode } from '../../core/engine/rules/codes'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { type MatchDuel, matchPairBase } from '../../core/engine/zedazire/match-duels'
import {
  type Filter,
  parseScanPayload,
  readAccessAddress,
  type ScanResult,
} from '../../core/engine/zedazire/scan-payload'
import type { ContextType } from '../../core/engine/zedazire/zedazire.store'
import type { ScannerState } from '../../core/ui/scanner/camera-scanner'
import type { ServiceLocator } from '../../core/ui/services'
import { createCardsViewModel } from './cards.vm'
import { createMatchesViewModel } from './matches.vm'
import { type Asked, followPlace, type Tab } from './place'
import { keepScan, readScans } from './recent-scans'

/** Leads to the cards and matches that are to be scored: by tabs, lists and codes. */
export async function createZedazireViewModel(locator: ServiceLocator) {
  const followed = await followPlace(locator)
  if (!followed) return null
  const { i18n, tournamentId, state, place, toastService, draw, show, load, isUnanswered } = followed
  const { t } = i18n
  const cards = createCardsViewModel(locator, followed)
  const matches = createMatchesViewModel(followed)
  let scanner: ScannerState = 'idle'
  let isCopied = false

  async function showList(type: ContextType, named: Filter = {}, asked: Asked = {}) {
    cards.leave()
    const filter = { ...named }
    Object.assign(place, { tab: 'scoring', type, filter, asked, card: undefined, duel: undefined })
    show({ list: undefined, ...(state.list?.type === 'qualification' && { cards: state.list }) })
    await load()
    // What names somebody, such as a code, may be of another target: there, none of the cards that are left shows.
    const isOfAll = type !== 'match' && !Object.keys(named).length
    const isWaiting = place.filter === filter && !state.list && isUnanswered()
    if (!isOfAll || !isWaiting || !state.cards) return
    Object.assign(place, { type: state.cards.type, filter: state.cards.filter, asked: undefined })
    show({ list: state.cards })
  }

  /** Opens what a code names. Without a network, the code waits among the recent ones. */
  async function openCode(text: string) {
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
  }

  return {
    ...followed,
    cards,
    matches,
    scanner: () => scanner,
    scans: () => readScans(tournamentId),
    isCopied: () => isCopied,
    setCopied() {
      isCopied = true
      draw()
    },
    mayLock: () => followed.may(tournamentOperations.setLock),

    async openTab(tab: Tab) {
      cards.leave()
      place.tab = tab
      scanner = 'idle'
      isCopied = false
      await load()
    },
    showList,

    /** Opens the card or match that a list was asked for. The answer may come late, or only to another try. */
    openAsked() {
      const { asked, type, filter } = place
      if (!asked || state.list?.filter !== filter) return
      place.asked = undefined
      if (type === 'qualification') cards.begin(asked.distance)
      if (!asked.code) return
      keepScan(tournamentId, { text: asked.code, waits: false })
      // For the match for gold, number 0, all matches of its event are answered.
      const pairBase = matchPairBase(filter.matchNo ?? 0)
      if (type === 'match') place.duel = matches.duels().find((duel) => duel.pairBase === pairBase)?.id
    },

    setScanner(next: ScannerState) {
      scanner = next
      draw()
    },

    openCode,
    /** A reader has typed it into the open card, which stays open unless the code names a card or match. */
    async takeScan(text: string) {
      if (parseScanPayload(text).subject.kind !== 'text') await openCode(text)
    },

    async search(search: string) {
      Object.assign(place, { type: place.type === 'match' ? 'match' : 'entry', filter: { search }, asked: undefined })
      await load()
    },

    /** Leads back to where the card was chosen. */
    async closeCard() {
      if (cards.isOneTarget()) await showList(place.filter.targetNo ? 'target' : 'entry')
      else cards.closeCard()
    },

    async showMatch({ id, eventCode, teamEvent, pairBase: matchNo }: MatchDuel) {
      await showList('match', { eventCode, teamEvent, matchNo })
      matches.turnTo(id)
    },
  }
}
export type ZedazireViewModel = NonNullable<Awaited<ReturnType<typeof createZedazireViewModel>>>
