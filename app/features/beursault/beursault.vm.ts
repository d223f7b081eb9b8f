import {
  BEURSAULT_MAX_ARROWS,
  type BeursaultScore,
  computeScore,
  type TopZone,
} from '../../core/engine/beursault/beursault'
import { beursaultOperations } from '../../core/engine/beursault/beursault.operations'
import type { BeursaultArcher } from '../../core/engine/beursault/beursault.store'
import { phaseNamed } from '../../core/engine/locks/locks'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { isCoded } from '../../core/errors'
import { createListeners } from '../../core/listeners'
import type { Save } from '../../core/services/save.service'
import { selectedTournamentOf } from '../../core/services/session.service'
import { afterPaint } from '../../core/ui/dom'
import { keepCurrent } from '../../core/ui/keep-current'
import { loadLocks, lockedPhase } from '../../core/ui/lock/lock-state'
import { createScoreEntry } from '../../core/ui/scores/entry'
import type { ServiceLocator } from '../../core/ui/services'

export const PHASE = phaseNamed('qualification')

type Zones = Readonly<Record<number, number>>
type ZoneSave = Save<[tournamentId: number, archer: number, change: { zones: Zones }]>

/** A line that somebody is typing: its counts, and those that stood there before. */
interface Draft {
  zones: Zones
  was: Zones
}

/** What its user finds again when he comes back, or when the screen is opened anew meanwhile. */
const kept = { session: 0, from: '', to: '', drafts: new Map<number, Draft>() }

/** Answers nothing while no competition is selected, and no archers where it is of another type. */
export async function createBeursaultViewModel(locator: ServiceLocator) {
  const i18n = locator.get('i18n')
  const saveService = locator.get('saveService')
  const featureAccessService = locator.get('featureAccessService')
  const service = locator.get('repositoryFactory').create('beursault')
  const tournamentId = selectedTournamentOf(await locator.get('sessionService').load())
  if (!tournamentId) return null

  async function read() {
    // Whoever waits for an open padlock sees it open.
    const [data] = await Promise.all([service.list(tournamentId, {}), loadLocks(tournamentId)])
    return data
  }
  const [{ tournament, sessions = [] }, first] = await Promise.all([
    locator.get('tournamentService').getTournamentLists(tournamentId, 'sessions'),
    saveService.latest(read).then(
      (data) => data ?? read(),
      (error) => {
        if (isCoded(error) && error.code === 'NOT_BEURSAULT') return null
        throw error
      },
    ),
  ])
  if (!tournament) return null

  const state = {
    isBeursault: first !== null,
    top: first?.top ?? (4 as TopZone),
    maxArrows: first?.maxArrows ?? BEURSAULT_MAX_ARROWS,
    archers: first?.rows ?? [],
    /** Whose line was stored since the screen was opened. */
    stored: new Set<number>(),
  }
  const listeners = createListeners()
  const tell = afterPaint(() => {
    listeners.tell()
  })

  const saves = () =>
    (saveService.of('beursault', 'save') as unknown as ZoneSave[]).filter(({ args }) => args[0] === tournamentId)
  const mayWrite = featureAccessService.canAsk(beursaultOperations.save, tournament.ToCode)

  /** The counts as they are shown: those being typed, else those on their way, else the stored ones. */
  function zonesOf({ id, zones, honours }: BeursaultArcher): Zones {
    const save = saves().findLast(({ args: [, archer] }) => archer === id)
    return kept.drafts.get(id)?.zones ?? save?.args[2].zones ?? ((honours && zones) || {})
  }
  const scoreOf = (archer: BeursaultArcher): BeursaultScore => computeScore(zonesOf(archer), state.top, state.maxArrows)

  async function refresh() {
    const data = await saveService.latest(read)
    if (data) show(data)
  }
  function show({ rows }: Awaited<ReturnType<typeof read>>) {
    state.archers = rows
    tell()
  }

  return {
    i18n,
    saveService,
    tournamentId,
    state,
    kept,
    sessions: sessions.filter(({ SesType }) => SesType === 'Q'),
    entry: createScoreEntry('zones'),
    mayWrite,
    mayLock: featureAccessService.canAsk(tournamentOperations.setLock, tournament.ToCode),
    isReadOnly: () => !mayWrite || lockedPhase(tournamentId, PHASE),
    saves,
    zonesOf,
    scoreOf,

    /** The archers of the chosen session, from one target to another. */
    archers() {
      const [from, to] = [Number(kept.from) || 0, Number(kept.to) || Number.POSITIVE_INFINITY]
      return state.archers.filter(({ session, target }) => {
        const number = Number.parseInt(target, 10)
        return (!kept.session || session === kept.session) && number >= from && number <= to
      })
    },

    /** Keeps a count while its line is being typed. */
    type(archer: BeursaultArcher, zone: number, count: string) {
      const was = kept.drafts.get(archer.id)?.was ?? archer.zones ?? {}
      kept.drafts.set(archer.id, { zones: { ...zonesOf(archer), [zone]: Number(count) || 0 }, was })
      state.stored.delete(archer.id)
    },

    /** Saves a line once its user has left it. One with more honours than arrows waits until he says that it is right. */
    save(archer: BeursaultArcher, force = false) {
      const draft = kept.drafts.get(archer.id)
      const { zones, honours, points, valid } = scoreOf(archer)
      if (!draft || (!valid && !force)) return
      const label = i18n.t(
        'beursault.saveLabel',
        { target: archer.target, name: archer.name, honours, points },
        '{target} {name} · {honours} honours, {points} points',
      )
      kept.drafts.delete(archer.id)
      saveService
        .save('beursault', 'save', [tournamentId, archer.id, { zones, force, was: { zones: draft.was } }], {
          label,
          onStored(stored) {
            state.archers = state.archers.map((other) => (other.id === stored.id ? stored : other))
            state.stored.add(stored.id)
          },
        })
        .catch(refresh)
    },

    /** Calls the listener after each change from elsewhere, until the element has left the page. */
    onChange(element: Element, listener: () => void) {
      listeners.add(element, listener)
    },
    follow(screen: Element) {
      saveService.onChange(screen, tell)
      keepCurrent(screen, { saveService, read, show })
    },
  }
}
export type BeursaultViewModel = NonNullable<Awaited<ReturnType<typeof createBeursaultViewModel>>>
