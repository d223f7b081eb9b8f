import type { FinalsState } from '../../core/engine/finals/bracket'
import type { BracketDetail } from '../../core/engine/finals/bracket-detail'
import type { BracketSummary } from '../../core/engine/finals/bracket-list'
import type { BracketEntrant } from '../../core/engine/finals/entrants'
import { enterMatch, type MatchEntry } from '../../core/engine/finals/match-entry'
import { shownBrackets } from '../../core/engine/finals/shown-brackets'
import { operations } from '../../core/engine/operations/domains'
import type { PrintId } from '../../core/prints/catalog'
import type { Repositories } from '../../core/repositories/contracts'
import { keptDrafts } from '../../core/storage/kept-drafts'
import { followCompetition } from '../../core/ui/competition-screen'
import { printsAddress } from '../../core/ui/prints-address'
import type { ServiceLocator } from '../../core/ui/services'
import { mostUrgent } from './event-groups'
import { addressOf, isKind, type Kind, openPlace, type Place, type TabName } from './place'
import { inOwnWords } from './set-up/refusals'
import { decisionOf, draftOf, type TieDraft } from './tie-drafts'

type Finals = Repositories['finals']

/** What the tabs show; each reads its own part. */
interface Shown {
  brackets?: {
    kind: Kind
    events: BracketSummary[]
    /** The open event; nothing where there is none. */
    detail?: BracketDetail
  }
  occupancy?: Awaited<ReturnType<Finals['getSchedule']>>
  groups?: Awaited<ReturnType<Finals['listGroups']>>['groups']
  /** What groups can be made of. */
  context?: Awaited<ReturnType<Finals['context']>>
}

/** The event with what the answer to a match says of it, or of a bracket below it. */
function withAnswer(detail: BracketDetail, answer: BracketDetail): BracketDetail {
  if (answer.event.EvCode === detail.event.EvCode) return answer
  const { event, finals, entrants, classification } = answer
  const told = new Map([{ event, finals }, ...classification].map((bracket) => [bracket.event.EvCode, bracket]))
  return {
    ...detail,
    entrants,
    classification: detail.classification.map((bracket) => ({ ...bracket, ...told.get(bracket.event.EvCode) })),
  }
}

export async function createFinalsViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const repositories = locator.get('repositoryFactory')
  let place: Place

  async function readBrackets(tournamentId: number, kind: Kind): Promise<Shown> {
    const service = repositories.create(kind)
    const { events } = await service.overview(tournamentId)
    const code = place.events[kind]
    const event = events.find((event) => event.code === code && !event.parent) ?? mostUrgent(events)
    place.events[kind] = event?.code ?? ''
    const detail = event && (await service.detail(tournamentId, event.code, { archers: false }))
    return { brackets: { kind, events, detail } }
  }

  async function readGroups(tournamentId: number): Promise<Shown> {
    const service = repositories.create('finals')
    const [context, { groups }] = await Promise.all([service.context(tournamentId), service.listGroups(tournamentId)])
    return { context, groups }
  }

  const reads: Record<TabName, (tournamentId: number) => Promise<Shown>> = {
    brackets: (tournamentId) => readBrackets(tournamentId, 'brackets'),
    teamBrackets: (tournamentId) => readBrackets(tournamentId, 'teamBrackets'),
    results: (tournamentId) => readBrackets(tournamentId, place.kind),
    occupancy: async (tournamentId) => ({ occupancy: await repositories.create('finals').getSchedule(tournamentId) }),
    groups: readGroups,
  }

  async function read(tournamentId: number) {
    place ??= openPlace(tournamentId)
    for (;;) {
      const { tab } = place
      const [tournament, shown] = await Promise.all([
        tournamentService.getTournamentById(tournamentId),
        reads[tab](tournamentId),
      ])
      // The user may have gone on to another tab or event meanwhile.
      const { kind, detail } = shown.brackets ?? {}
      const isOpen =
        place.tab === tab && (!kind || (place.kind === kind && place.events[kind] === (detail?.event.EvCode ?? '')))
      if (isOpen) return { tournament, ...shown }
    }
  }

  const competition = await followCompetition(locator, read)
  if (!competition) return null
  const { tournamentId, state, saveService, draw, show, refresh } = competition

  /** Shows another tab or event, with what is known of it until it is read. */
  async function goTo(change: Partial<Place>) {
    Object.assign(place, change)
    history.replaceState(history.state, '', addressOf(place))
    draw()
    await refresh()
  }

  const kind = () => state.brackets!.kind
  const service = () => repositories.create(kind())

  /** Takes over what a change of the open event has answered, then reads what else that has changed. */
  async function take(answer: BracketDetail) {
    const { brackets } = state
    const { detail } = brackets ?? {}
    const isShown =
      detail && [detail, ...detail.classification].some(({ event }) => event.EvCode === answer.event.EvCode)
    if (isShown && answer.team === detail.team) show({ brackets: { ...brackets!, detail: withAnswer(detail, answer) } })
    await refresh()
  }

  /** The matches that this page has entered and that are not stored yet. */
  const pendingMatches = () =>
    saveService.of(kind(), 'enterMatch').filter(({ args: [id], state }) => id === tournamentId && state !== 'refused')

  let drawn: { of: unknown[]; brackets: ReadonlyMap<string, FinalsState> } | undefined

  /** The open event's brackets by code, with what is on its way to the store already in them. */
  function brackets(): ReadonlyMap<string, FinalsState> {
    const { detail } = state.brackets!
    const saves = pendingMatches()
    const of = [detail, ...saves.map(({ id }) => id)]
    if (drawn?.of.length === of.length && drawn.of.every((one, index) => one === of[index])) return drawn.brackets
    const brackets = shownBrackets(saves.length ? structuredClone(detail!) : detail!)
    for (const { args } of saves) {
      const [, code, matchNo, entry] = args
      const bracket = brackets.get(code)
      if (bracket) enterMatch(bracket, matchNo, entry)
    }
    drawn = { of, brackets }
    return brackets
  }

  let known: { of?: BracketDetail; entrants: ReadonlyMap<number, BracketEntrant> } = { entrants: new Map() }

  const tieDrafts = keptDrafts<TieDraft>('typed-ties', tournamentId, competition.user)
  const tieKey = (rank: number) => [kind(), state.brackets!.detail!.event.EvCode, rank].join('/')
  const ties = () =>
    state.brackets!.detail!.pendingTies.map((tie) => [tie, draftOf(tieDrafts.get(tieKey(tie.rank)), tie)] as const)

  return {
    ...competition,
    repositories,
    /** Where the open event is printed. */
    printsAddress: (doc: PrintId) =>
      printsAddress(locator.get('router'), doc, {
        event: place.events[kind()],
        team: String(Number(kind() === 'teamBrackets')),
      }),
    place: () => place,
    openTab: (tab: TabName) => goTo({ tab, ...(isKind(tab) && { kind: tab }), round: undefined }),
    openEvent: (kind: Kind, code: string) =>
      goTo({ kind, events: { ...place.events, [kind]: code }, round: undefined }),
    /** Shows the open event in another way. */
    turn(change: Partial<Pick<Place, 'round' | 'hidesEvents' | 'showsOrganisation'>>) {
      Object.assign(place, change)
      draw()
    },

    /** The open kind of brackets. */
    kind,
    /** What may be asked of it. */
    operations: () => operations[kind()],
    detail: () => state.brackets!.detail!,
    mayEnterMatches: () => competition.may(operations[kind()].enterMatch),
    brackets,
    entrant(id: number): BracketEntrant | undefined {
      const { detail } = state.brackets!
      if (known.of !== detail) {
        known = { of: detail, entrants: new Map(detail?.entrants.map((entrant) => [entrant.id, entrant])) }
      }
      return known.entrants.get(id)
    },

    /** The ties to settle before the draw, each with what has been decided of it. */
    ties,
    /** Takes up what somebody decides of the tie at a rank. */
    settleTie(rank: number, change: (draft: TieDraft) => void) {
      const [, draft] = ties().find(([tie]) => tie.rank === rank)!
      change(draft)
      tieDrafts.set(tieKey(rank), draft)
      draw()
    },

    // These delete results, so that their user waits for them. `shotMatches` is what he knows to be shot.
    async setSize(phase: number, shotMatches: number) {
      await saveService.whenIdle()
      place.round = undefined
      await take(await service().setPhase(tournamentId, place.events[kind()], { phase, shotMatches, archers: false }))
    },
    async drawBracket(shotMatches: number) {
      await saveService.whenIdle()
      place.round = undefined
      const draw = { ...decisionOf(ties()), shotMatches, archers: false }
      await take(await service().shootOff(tournamentId, place.events[kind()], draw))
    },
    async startOver(shotMatches: number) {
      await saveService.whenIdle()
      place.round = undefined
      await take(await service().reset(tournamentId, place.events[kind()], { shotMatches, archers: false }))
    },

    /** Lets the opponents of a match change places, before it is shot. */
    async swap(code: string, matchNo: number) {
      await saveService.whenIdle()
      try {
        await service().swap(tournamentId, code, matchNo)
      } catch (error) {
        throw inOwnWords(error, competition.i18n)
      }
      await refresh()
    },

    /** Enters a match of the open event, or of a bracket below it. */
    enterMatch(
      code: string,
      matchNo: number,
      entry: MatchEntry & { was: MatchEntry },
      label: string,
      shownIn: Element,
    ) {
      const args = [tournamentId, code, matchNo, { ...entry, archers: false }] as const
      return saveService.save(kind(), 'enterMatch', [...args], { label, shownIn, onStored: take })
    },
  }
}
export type FinalsViewModel = NonNullable<Awaited<ReturnType<typeof createFinalsViewModel>>>
