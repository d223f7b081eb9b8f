import {
  BEURSAULT_MAX_ARROWS,
  type BeursaultScore,
  computeScore,
  type TopZone,
} from '../../core/engine/beursault/beursault'
import { beursaultOperations } from '../../core/engine/beursault/beursault.operations'
import type { BeursaultArcher } from '../../core/engine/beursault/beursault.store'
import { phaseNamed } from '../../core/engine/locks/locks'
import { isCoded } from '../../core/errors'
import type { Save } from '../../core/services/save'
import { keptDrafts } from '../../core/storage/kept-drafts'
import { followCompetition } from '../../core/ui/competition-screen'
import { afterPaint } from '../../core/ui/dom'
import { keptByCompetition } from '../../core/ui/kept'
import { lockedPhase } from '../../core/ui/lock/lock-state'
import { printsAddress } from '../../core/ui/prints-address'
import { createScoreEntry } from '../../core/ui/scores/entry'
import type { ServiceLocator } from '../../core/ui/services'

const PHASE = phaseNamed('qualification')

type Zones = Readonly<Record<number, number>>
type ZoneSave = Save<[tournamentId: number, archer: number, change: { zones: Zones }]>

/** A line that somebody is typing: its counts, and those that stood there before. */
interface Draft {
  zones: Zones
  was: Zones
}

/** The archers that its user finds again when he comes back; those of the first session to begin with. */
const keptOf = keptByCompetition(() => ({ session: 0, from: '', to: '' }))

/** The target that the address names, as a phone does from a card of its archers. */
function takeTarget(kept: ReturnType<typeof keptOf>) {
  const [screen, query] = location.hash.split('?')
  const named = new URLSearchParams(query)
  const target = named.get('target')
  if (!target) return
  Object.assign(kept, { session: Number(named.get('session')), from: target, to: target })
  // Whoever looks at others from then on finds those again.
  history.replaceState(history.state, '', screen)
}

const EMPTY = { top: 4 as TopZone, maxArrows: BEURSAULT_MAX_ARROWS, rows: [] as BeursaultArcher[] }

/** A competition of another type has no such archers. */
function unlessOther(error: unknown) {
  if (isCoded(error) && error.code === 'NOT_BEURSAULT') return undefined
  throw error
}

export async function createBeursaultViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const service = locator.get('repositoryFactory').create('beursault')
  const competition = await followCompetition(locator, async (tournamentId) => {
    const [{ tournament, sessions = [] }, list] = await Promise.all([
      tournamentService.getTournamentLists(tournamentId, 'sessions'),
      service.list(tournamentId, {}).catch(unlessOther),
    ])
    return {
      tournament,
      sessions: sessions.filter(({ SesType }) => SesType === 'Q'),
      isBeursault: list !== undefined,
      ...(list ?? EMPTY),
    }
  })
  if (!competition) return null

  const { i18n, saveService, tournamentId, user, state, may, draw, show, refresh } = competition
  const mayWrite = may(beursaultOperations.save)
  const kept = keptOf(tournamentId)
  takeTarget(kept)
  // Places repeat from session to session.
  if (!state.sessions.some(({ SesOrder }) => SesOrder === kept.session)) kept.session = state.sessions[0]?.SesOrder ?? 0
  const drafts = keptDrafts<Draft>('typed-zones', tournamentId, user)
  /** The line as it was before the number that is being typed. */
  let before: { id: number; draft: Draft | undefined } | undefined
  /** Whose line was stored since the screen was opened. */
  const stored = new Set<number>()
  const saves = () =>
    (saveService.of('beursault', 'save') as unknown as ZoneSave[]).filter(({ args }) => args[0] === tournamentId)

  /** The counts as they are shown: those being typed, else those on their way, else the stored ones. */
  function zonesOf({ id, zones, honours }: BeursaultArcher): Zones {
    const save = saves().findLast(({ args: [, archer] }) => archer === id)
    return drafts.get(id)?.zones ?? save?.args[2].zones ?? ((honours && zones) || {})
  }
  const scoreOf = (archer: BeursaultArcher): BeursaultScore => computeScore(zonesOf(archer), state.top, state.maxArrows)

  return {
    ...competition,
    kept,
    /** Where the cards of the shown archers are printed. */
    cardsAddress: () =>
      printsAddress(locator.get('router'), 'beursault-scorecards', {
        session: String(kept.session),
        from: kept.from,
        to: kept.to,
      }),
    stored,
    entry: createScoreEntry('zones'),
    isReadOnly: () => !mayWrite || lockedPhase(tournamentId, PHASE),
    saves,
    zonesOf,
    scoreOf,
    isTyped: ({ id }: BeursaultArcher) => drafts.get(id) !== undefined,

    /** The archers of the chosen session, from one target to another. */
    archers() {
      const [from, to] = [Number(kept.from) || 0, Number(kept.to) || Number.POSITIVE_INFINITY]
      return state.rows.filter(({ session, target }) => {
        const number = Number.parseInt(target, 10)
        return (!kept.session || session === kept.session) && number >= from && number <= to
      })
    },

    /** Keeps a count while its line is being typed. */
    type(archer: BeursaultArcher, zone: number, count: string) {
      before ??= { id: archer.id, draft: drafts.get(archer.id) }
      const was = drafts.get(archer.id)?.was ?? archer.zones ?? {}
      drafts.set(archer.id, { zones: { ...zonesOf(archer), [zone]: Number(count) || 0 }, was })
      stored.delete(archer.id)
    },

    /** Gives up the number that is being typed. */
    takeBack() {
      if (before) drafts.set(before.id, before.draft)
    },
    /** The number is entered: what comes is another one. */
    settle() {
      before = undefined
    },

    /** Saves a line once its user has left it. One with more honours than arrows waits until he says that it is right. */
    save(archer: BeursaultArcher, force = false) {
      const draft = drafts.get(archer.id)
      const { zones, honours, points, valid } = scoreOf(archer)
      if (!draft || (!valid && !force)) return
      const label = i18n.t(
        'beursault.saveLabel',
        { target: archer.target, name: archer.name, honours, points },
        '{target} {name} · {honours} honours, {points} points',
      )
      drafts.set(archer.id, undefined)
      saveService
        .save('beursault', 'save', [tournamentId, archer.id, { zones, force, was: { zones: draft.was } }], {
          label,
          onStored(row) {
            stored.add(row.id)
            show({ rows: state.rows.map((other) => (other.id === row.id ? row : other)) })
          },
        })
        .catch(refresh)
    },

    /** Shows what others enter, and what becomes of this page's own saves. */
    follow(screen: Element) {
      saveService.onChange(screen, afterPaint(draw))
      competition.follow(screen)
    },
  }
}
export type BeursaultViewModel = NonNullable<Awaited<ReturnType<typeof createBeursaultViewModel>>>
