import type { Board, BoardArcher, FieldChange, FoundElsewhere, SessionField } from '../../core/engine/field/board'
import type { TargetState } from '../../core/engine/field/evaluation'
import { fieldPlanOperations } from '../../core/engine/field/field-plan.operations'
import {
  type FaceSettings,
  type PlaceReservation,
  withBlocked,
  withFaceSettings,
} from '../../core/engine/field/field-settings'
import { phaseNamed } from '../../core/engine/locks/locks'
import { placeLabel } from '../../core/engine/names'
import type { Operation } from '../../core/engine/operations/declare'
import { isCoded } from '../../core/errors'
import { createListeners } from '../../core/listeners'
import { sendPageEvent } from '../../core/page-events'
import type { Save } from '../../core/services/save.service'
import { selectedTournamentOf } from '../../core/services/session.service'
import { keep, readKept } from '../../core/storage/shell-preferences'
import { keepCurrent } from '../../core/ui/keep-current'
import { loadLocks, lockedPhase } from '../../core/ui/lock/lock-state'
import { createMoveState } from '../../core/ui/moves/moves'
import type { ServiceLocator } from '../../core/ui/services'
import { nameOf } from './field-texts'
import { keepBoard, showField, withChange, withPlaces } from './shown'

const FIELD_VIEWS = ['list', 'grid', 'shooting-line'] as const
export type FieldView = (typeof FIELD_VIEWS)[number]
export type DockSize = 'collapsed' | 'compact' | 'expanded'

const BUTTS_KEY = 'mw.field.showButts'
const VIEW_KEY = 'mw.field.view'
const sessionKey = (tournamentId: number) => `mw.field.session.${tournamentId}`

/** Answers nothing while no competition is selected. */
export async function createFieldViewModel(locator: ServiceLocator) {
  const i18n = locator.get('i18n')
  const saveService = locator.get('saveService')
  const toastService = locator.get('toastService')
  const settingsService = locator.get('settingsService')
  const tournamentService = locator.get('tournamentService')
  const featureAccessService = locator.get('featureAccessService')
  const repositories = locator.get('repositoryFactory')
  const fieldPlan = repositories.create('fieldPlan')
  const tournamentId = selectedTournamentOf(await locator.get('sessionService').load())

  async function read(session?: number) {
    const [{ tournament }, board] = await Promise.all([
      tournamentService.getTournamentLists(tournamentId, 'sessions'),
      fieldPlan.board(tournamentId, { session }),
      // The first drawing already shows what is locked.
      loadLocks(tournamentId),
    ])
    // Somebody has taken the session away.
    if (session && !board.sessions.some(({ order }) => order === session))
      return { tournament, board: await fieldPlan.board(tournamentId, {}) }
    return { tournament, board }
  }
  /** The images of clubs, where there are any and the user may see them. */
  const readBadges = async () => {
    const { items } = await repositories.create('clubBadges').getClubBadges(tournamentId)
    return new Map(items.map(({ clubCode, imageUrl }) => [clubCode, imageUrl]))
  }
  if (!tournamentId) return null
  const badges = await readBadges().catch(() => new Map<string, string>())
  // Last, so that nothing is stored between this and the first drawing.
  const kept = Number(readKept(sessionKey(tournamentId))) || undefined
  const first = (await saveService.latest(() => read(kept))) ?? (await read(kept))
  const { tournament } = first
  if (!tournament) return null

  /** What the store held when it answered last. The screen adds to it what is not saved yet. */
  let stored = keepBoard(undefined, first.board)
  let asked = stored.session
  let screen: Element | undefined
  const listeners = createListeners()

  const isOnItsWay = ({ state, args }: Save) => state !== 'refused' && args[0] === tournamentId

  function shownBoard(): Board {
    let board = stored
    for (const { args } of saveService.of('fieldPlan', 'placeArchers').filter(isOnItsWay))
      board = withChange(board, args[1])
    for (const { args } of saveService.of('fieldPlan', 'setBlocked').filter(isOnItsWay)) {
      board = { ...board, blocked: withBlocked(board.blocked, args[1] as PlaceReservation) }
    }
    return board
  }

  const state = {
    field: showField(shownBoard()),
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

  function draw() {
    const { moves } = state
    state.field = showField(shownBoard(), state.field)
    // Somebody else has placed him.
    if (!state.field.waiting.some(({ QuId }) => String(QuId) === moves.chosen)) moves.chosen = null
    listeners.tell()
  }

  function take(board: Board) {
    stored = keepBoard(board.session === stored.session ? stored : undefined, board)
    draw()
  }

  function showCurrent({ tournament, board }: Awaited<ReturnType<typeof read>>) {
    if (!tournament) return void sendPageEvent('marwen:route-retry')
    // Another session was chosen meanwhile.
    if (board.session === stored.session || !board.sessions.some(({ order }) => order === stored.session)) take(board)
  }

  async function refresh() {
    const current = await saveService.latest(() => read(stored.session))
    if (current) showCurrent(current)
  }

  /** Says why an action was refused, and shows what is stored instead. */
  async function tellRefusal(error: unknown) {
    // On any other screen, the list of unsaved changes says it.
    if (!screen?.isConnected) return
    if (isCoded(error, 'FIELD_CHANGED')) {
      const { field, found } = error as unknown as { field: SessionField; found: FoundElsewhere[] }
      stored = withPlaces(stored, field)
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
    draw()
    await refresh()
  }

  /** Shows an action at once, and sends it after those before it. Answers whether it was stored in the end. */
  async function change(change: Omit<FieldChange, 'session'>, label: string): Promise<boolean> {
    if (!change.moves.length && change.targets === undefined) return true
    const { session } = state.field.board
    const args = [tournamentId, { session, ...change }] as const
    const saving = saveService.save('fieldPlan', 'placeArchers', [...args], { label, shownIn: screen })
    draw()
    try {
      stored = withPlaces(stored, await saving)
      draw()
      return true
    } catch (error) {
      await tellRefusal(error)
      return false
    }
  }

  const isLocked = (...phases: Parameters<typeof phaseNamed>[0][]) =>
    phases.some((phase) => lockedPhase(tournamentId, phaseNamed(phase)))
  const may = (operation: Operation) => featureAccessService.canAsk(operation, tournament.ToCode)

  return {
    i18n,
    toastService,
    settingsService,
    sessionService: locator.get('sessionService'),
    inscriptionsSync: locator.get('inscriptionsSync'),
    pdfExportService: locator.get('pdfExportService'),
    tournamentId,
    tournament,
    state,
    may,
    /** Whether archers may be moved now. */
    isOpen: () => may(fieldPlanOperations.placeArchers) && !isLocked('participant'),
    /** Whether the session may get more targets or fewer, which belongs to the competition's data. */
    canResize: () => may(fieldPlanOperations.placeArchers) && !isLocked('participant', 'tournamentData'),
    isDataLocked: () => isLocked('tournamentData'),

    draw,
    /** Calls the listener after each change, until the element has left the page. */
    onChange(element: Element, listener: () => void) {
      listeners.add(element, listener)
    },
    /** Shows in the screen what others change, and what was refused. */
    follow(element: Element) {
      screen = element
      keepCurrent(element, { saveService, read: () => read(stored.session), show: showCurrent })
    },
    refresh,

    async openSession(session: number) {
      state.moves.chosen = null
      state.filter = null
      asked = session
      keep(sessionKey(tournamentId), String(session))
      const current = (await saveService.latest(() => read(session))) ?? (await read(session))
      // Over a slow network, an answer may come after the user has gone on to another session.
      if (asked === session) take(current.board)
    },

    change,

    /** Those of all sessions. */
    async readAllArchers(): Promise<BoardArcher[]> {
      const boards = await Promise.all(
        stored.sessions.map(({ order }) => fieldPlan.board(tournamentId, { session: order })),
      )
      return boards.flatMap(({ archers }) => archers)
    },

    /** Keeps a place free, or gives it free. */
    async reserve(place: Omit<PlaceReservation, 'session'>, label: string) {
      const reservation = { session: stored.session, ...place }
      const saving = saveService.save('fieldPlan', 'setBlocked', [tournamentId, reservation], {
        label,
        shownIn: screen,
      })
      draw()
      try {
        const { blocked } = await saving
        stored = keepBoard(stored, { ...stored, blocked })
        draw()
      } catch (error) {
        await tellRefusal(error)
      }
    },

    /** Changes how many spare faces are ordered. */
    async orderFaces(change: Partial<FaceSettings>, label: string) {
      const { faces } = stored
      const rates = Object.keys(change.rates ?? {}).map((key) => [key, faces.rates[key]])
      const was = { ...(change.margin !== undefined && { margin: faces.margin }), rates: Object.fromEntries(rates) }
      stored = { ...stored, faces: withFaceSettings(faces, change) }
      draw()
      await saveService
        .save('fieldPlan', 'setFaceSettings', [tournamentId, { ...change, was }], { label, shownIn: screen })
        .catch(tellRefusal)
    },

    badgeOf: (clubCode: string) => badges.get(clubCode),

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
