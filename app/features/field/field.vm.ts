import type { BoardArcher, FieldChange, FoundElsewhere } from '../../core/engine/field/board'
import type { TargetState } from '../../core/engine/field/evaluation'
import { fieldPlanOperations } from '../../core/engine/field/field-plan.operations'
import {
  type FaceSettings,
  type PlaceReservation,
  reservationAt,
  withBlocked,
  withFaceSettings,
} from '../../core/engine/field/field-settings'
import { phaseNamed } from '../../core/engine/locks/locks'
import { placeLabel } from '../../core/engine/names'
import { isCoded } from '../../core/errors'
import { keep, readKept } from '../../core/storage/shell-preferences'
import { followCompetition } from '../../core/ui/competition-screen'
import { lockedPhase } from '../../core/ui/lock/lock-state'
import { createMoveState } from '../../core/ui/moves/moves'
import type { ServiceLocator } from '../../core/ui/services'
import { nameOf } from './field-texts'
import { keepBoard, type ShownField, showField, withChange } from './shown'

const FIELD_VIEWS = ['list', 'grid', 'shooting-line'] as const
export type FieldView = (typeof FIELD_VIEWS)[number]
export type DockSize = 'collapsed' | 'compact' | 'expanded'

const BUTTS_KEY = 'mw.field.showButts'
const VIEW_KEY = 'mw.field.view'
const sessionKey = (tournamentId: number) => `mw.field.session.${tournamentId}`

export async function createFieldViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const repositories = locator.get('repositoryFactory')
  const fieldPlan = repositories.create('fieldPlan')
  /** The session that was chosen last; 0 where the store says which one comes first. */
  let session: number | undefined
  let field: ShownField | undefined
  let badges: Map<string, string> | undefined

  /** The images of clubs, where there are any and the user may see them. */
  async function readBadges(tournamentId: number) {
    const { items } = await repositories.create('clubBadges').getClubBadges(tournamentId)
    return new Map(items.map(({ clubCode, imageUrl }) => [clubCode, imageUrl]))
  }

  async function read(tournamentId: number) {
    session ??= Number(readKept(sessionKey(tournamentId)))
    for (;;) {
      const asked: number = session
      const [{ tournament }, board] = await Promise.all([
        tournamentService.getTournamentLists(tournamentId, 'sessions'),
        fieldPlan.board(tournamentId, { session: asked || undefined }),
      ])
      badges ??= await readBadges(tournamentId).catch(() => new Map())
      // Over a slow network, an answer may come after the user has gone on to another session.
      if (asked !== session) continue
      if (asked && !board.sessions.some(({ order }) => order === asked)) {
        // Somebody has taken it away.
        session = 0
        continue
      }
      session = board.session
      return { tournament, board: keepBoard(field?.board.session === session ? field.board : undefined, board) }
    }
  }

  const competition = await followCompetition(locator, read, {
    unsaved: {
      fieldPlan: {
        placeArchers: ({ board }, _id, change) => ({ board: withChange(board, change) }),
        setBlocked: ({ board }, _id, place) => ({
          board: { ...board, blocked: withBlocked(board.blocked, place as PlaceReservation) },
        }),
        setFaceSettings: ({ board }, _id, { was: _was, ...change }) => ({
          board: { ...board, faces: withFaceSettings(board.faces, change) },
        }),
      },
    },
  })
  if (!competition) return null
  const { i18n, toastService, saveService, tournamentId, may, draw, refresh } = competition
  let screen: Element | undefined

  const state = {
    get tournament() {
      return competition.state.tournament
    },
    /** The open session, with what is not stored yet. */
    get field(): ShownField {
      const { board } = competition.state
      if (field?.board === board) return field
      field = showField(board, field)
      // Somebody else has placed him.
      if (!field.waiting.some(({ QuId }) => String(QuId) === this.moves.chosen)) this.moves.chosen = null
      return field
    },
    view: FIELD_VIEWS.find((view) => view === readKept(VIEW_KEY)) ?? 'list',
    // A phone needs its room for the board.
    dock: (matchMedia('(width <= 640px)').matches ? 'collapsed' : 'compact') as DockSize,
    /** Narrows those who wait. */
    query: '',
    /** The state of targets that stands out on the board. */
    filter: null as TargetState | null,
    showButts: readKept(BUTTS_KEY) !== '0',
    /** Who waits and is chosen, to get a place next. */
    moves: createMoveState(),
  }

  /** Says why an action was refused, and shows what is stored instead. */
  async function tellRefusal(error: unknown) {
    // On any other screen, the list of unsaved changes says it.
    if (!screen?.isConnected) return
    draw()
    if (isCoded(error, 'FIELD_CHANGED')) {
      const { found } = error as unknown as { found: FoundElsewhere[] }
      toastService.warning({
        title: i18n.t('field.changed.title', 'Somebody else has changed the field'),
        message: [
          ...found.map(
            (archer) => `${nameOf(archer, i18n)}: ${placeLabel(archer) || i18n.t('field.waiting', 'waiting')}.`,
          ),
          i18n.t(
            'field.changed.message',
            'Your last action was not carried out. The board shows who stands where now.',
          ),
        ].join(' '),
      })
    } else if (!isCoded(error, 'DROPPED')) toastService.error(error as Error)
    await refresh()
  }

  /** Shows an action at once, and answers whether it was stored in the end. */
  async function isStored(saving: Promise<unknown>): Promise<boolean> {
    draw()
    try {
      await saving
      return true
    } catch (error) {
      await tellRefusal(error)
      return false
    }
  }

  const isLocked = (...phases: Parameters<typeof phaseNamed>[0][]) =>
    phases.some((phase) => lockedPhase(tournamentId, phaseNamed(phase)))

  return {
    ...competition,
    settingsService: locator.get('settingsService'),
    sessionService: locator.get('sessionService'),
    inscriptionsSync: locator.get('inscriptionsSync'),
    pdfExportService: locator.get('pdfExportService'),
    state,
    /** Whether archers may be moved now. */
    isOpen: () => may(fieldPlanOperations.placeArchers) && !isLocked('participant'),
    /** Whether the session may get more targets or fewer, which belongs to the competition's data. */
    canResize: () => may(fieldPlanOperations.placeArchers) && !isLocked('participant', 'tournamentData'),
    isDataLocked: () => isLocked('tournamentData'),

    /** Shows in the screen what others change, and what was refused. */
    follow(element: Element) {
      screen = element
      competition.follow(element)
    },

    async openSession(chosen: number) {
      state.moves.chosen = null
      state.filter = null
      session = chosen
      keep(sessionKey(tournamentId), String(chosen))
      // Own saves may overtake the answer.
      while (screen?.isConnected && session !== state.field.board.session) await refresh()
    },

    /** Sends an action after those before it. */
    async change(change: Omit<FieldChange, 'session'>, label: string): Promise<boolean> {
      if (!change.moves.length && change.targets === undefined) return true
      const { session } = state.field.board
      return isStored(
        saveService.save('fieldPlan', 'placeArchers', [tournamentId, { session, ...change }], {
          label,
          shownIn: screen,
        }),
      )
    },

    /** Those of all sessions. */
    async readAllArchers(): Promise<BoardArcher[]> {
      const boards = await Promise.all(
        state.field.board.sessions.map(({ order }) => fieldPlan.board(tournamentId, { session: order })),
      )
      return boards.flatMap(({ archers }) => archers)
    },

    /** Keeps a place free, or gives it free. */
    reserve(place: Omit<PlaceReservation, 'session'>, label: string) {
      const reserved = { session: state.field.board.session, ...place }
      const reservation = { ...reserved, was: { label: reservationAt(state.field.board.blocked, reserved) } }
      return isStored(
        saveService.save('fieldPlan', 'setBlocked', [tournamentId, reservation], { label, shownIn: screen }),
      )
    },

    /** Changes how many spare faces are ordered. */
    orderFaces(change: Partial<FaceSettings>, label: string) {
      const { faces } = state.field.board
      const rates = Object.keys(change.rates ?? {}).map((key) => [key, faces.rates[key]])
      const was = { ...(change.margin !== undefined && { margin: faces.margin }), rates: Object.fromEntries(rates) }
      return isStored(
        saveService.save('fieldPlan', 'setFaceSettings', [tournamentId, { ...change, was }], {
          label,
          shownIn: screen,
        }),
      )
    },

    badgeOf: (clubCode: string) => badges?.get(clubCode),

    showAs(view: FieldView) {
      state.view = view
      keep(VIEW_KEY, view)
      draw()
    },
    showButts(shown: boolean) {
      state.showButts = shown
      keep(BUTTS_KEY, shown ? '1' : '0')
      draw()
    },
  }
}
export type FieldViewModel = NonNullable<Awaited<ReturnType<typeof createFieldViewModel>>>
