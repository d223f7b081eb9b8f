import type { TargetsRow } from '../../core/db/schema'
import type { Distance } from '../../core/engine/ranking/distances'
import type { MatchDuel } from '../../core/engine/zedazire/match-duels'
import type { EntryContext, QualificationContext, TargetContext } from '../../core/engine/zedazire/qualification-cards'
import type { Filter } from '../../core/engine/zedazire/scan-payload'
import { zedazireOperations } from '../../core/engine/zedazire/zedazire.operations'
import type { ContextType } from '../../core/engine/zedazire/zedazire.store'
import { isLost, isPassing } from '../../core/http/save-failures'
import { inTime } from '../../core/in-time'
import type { Repositories } from '../../core/repositories/contracts'
import { placeInTab } from '../../core/storage/place-in-tab'
import { followCompetition } from '../../core/ui/competition-screen'
import type { ServiceLocator } from '../../core/ui/services'

export const TABS = ['live', 'scoring', 'scan', 'infos', 'more'] as const
export type Tab = (typeof TABS)[number]

export type Answers = { [Name in keyof Repositories['zedazire']]: Awaited<ReturnType<Repositories['zedazire'][Name]>> }

export type CardView = 'end' | 'arrow' | 'total'

/** What a list was asked for: by a code that was scanned, or that names a distance. */
export interface Asked {
  code?: string
  distance?: number
}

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
  /** The cards that were read last, for whoever comes back to them while nobody answers. */
  cards?: List
}

const START: Place = { tab: 'live', type: 'target', filter: {}, distance: 1, end: 0, view: 'end' }

/** Nobody stands in the rain for two minutes. */
export const PATIENCE_MILLISECONDS = 8_000

/** What cards and matches share: where on the screen somebody is, and what is read for that place. */
export async function followPlace(locator: ServiceLocator) {
  const zedazire = locator.get('repositoryFactory').create('zedazire')
  const tournamentService = locator.get('tournamentService')

  const user = locator.get('authService').getState().user?.user ?? ''
  const kept = (tournamentId: number) => placeInTab<Place>('phone', tournamentId, user)

  /** Whether nobody has answered when the list was asked for. */
  let isUnanswered = false
  let place: Place | undefined
  /** Whoever comes back to a competition goes on where he was. */
  function placeIn(tournamentId: number): Place {
    place ??= { ...START, ...kept(tournamentId).read() }
    return place
  }

  async function readList(tournamentId: number): Promise<List> {
    const { type, filter } = placeIn(tournamentId)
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
    const place = placeIn(tournamentId)
    for (;;) {
      const { tab, filter } = place
      const [tournament, shown] = await Promise.all([
        tournamentService.getTournamentById(tournamentId),
        reads[tab](tournamentId),
      ])
      // The user may have gone elsewhere meanwhile.
      if (place.tab !== tab || place.filter !== filter) continue
      isUnanswered = false
      return { tournament, ...shown }
    }
  }

  const competition = await followCompetition(locator, read)
  if (!competition) return null
  const { tournamentId, draw, refresh } = competition

  return {
    ...competition,
    zedazire,
    place: placeIn(tournamentId),
    keepPlace: () => kept(tournamentId).keep(placeIn(tournamentId)),
    isUnanswered: () => isUnanswered,
    mayScore: () => competition.may(zedazireOperations.writeQualificationScore),

    /** Reads what the place shows. */
    async load() {
      isUnanswered = false
      draw()
      try {
        await inTime(refresh(), PATIENCE_MILLISECONDS, 'No answer')
      } catch (error) {
        if (!isLost(error) && !isPassing(error)) throw error
        isUnanswered = true
        draw()
      }
    },
  }
}
export type FollowedPlace = NonNullable<Awaited<ReturnType<typeof followPlace>>>
