import type { BracketDetail } from '../../core/engine/finals/bracket-detail'
import type { BracketSummary } from '../../core/engine/finals/bracket-list'
import { followCompetition } from '../../core/ui/competition-screen'
import type { ServiceLocator } from '../../core/ui/services'
import { mostUrgent } from './event-groups'
import { addressOf, type Kind, openPlace, type Place, type TabName } from './place'

/** What the tabs show; each reads its own part. */
interface Shown {
  brackets?: {
    kind: Kind
    events: BracketSummary[]
    /** The open event; nothing where there is none. */
    detail?: BracketDetail
  }
}

/** Answers nothing while no competition is selected. */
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

  const reads: Record<TabName, (tournamentId: number) => Promise<Shown>> = {
    brackets: (tournamentId) => readBrackets(tournamentId, 'brackets'),
    teamBrackets: (tournamentId) => readBrackets(tournamentId, 'teamBrackets'),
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
      const isOpen = place.tab === tab && (!kind || place.events[kind] === (detail?.event.EvCode ?? ''))
      if (isOpen) return { tournament, ...shown }
    }
  }

  const competition = await followCompetition(locator, read)
  if (!competition) return null
  const { draw, refresh } = competition

  /** Shows another tab or event, with what is known of it until it is read. */
  async function goTo(change: Partial<Place>) {
    Object.assign(place, change)
    history.replaceState(history.state, '', addressOf(place))
    draw()
    await refresh()
  }

  return {
    ...competition,
    place: () => place,
    openTab: (tab: TabName) => goTo({ tab }),
    openEvent: (kind: Kind, code: string) => goTo({ events: { ...place.events, [kind]: code } }),
  }
}
export type FinalsViewModel = NonNullable<Awaited<ReturnType<typeof createFinalsViewModel>>>
