/*
 * Shows sessions, programme lines and finals as blocks in a calendar or a timeline, and takes the
 * changes to them. The chosen tab and the edit in place live in the closure of the view: handlers
 * set them and call `vm.draw`, and `render` builds the board from them and from the plan. The
 * fields in a session's block are stored through the plan directly, while everything else goes
 * through a dialog or the menu. A press elsewhere waits for a running save and then looks its
 * block up again, because storing may have changed the ids.
 */
import { areAlike } from '../../../core/records'
import { emptyState } from '../../../core/ui/empty-state'
import './planner.css'
import calendarIcon from 'lucide-static/icons/calendar-days.svg?raw'
import copyIcon from 'lucide-static/icons/copy.svg?raw'
import pencilIcon from 'lucide-static/icons/pencil.svg?raw'
import plusIcon from 'lucide-static/icons/plus.svg?raw'
import printIcon from 'lucide-static/icons/printer.svg?raw'
import trashIcon from 'lucide-static/icons/trash-2.svg?raw'
import type { SessionDraft } from '../../../core/engine/sessions/session-drafts'
import { sessionOperations } from '../../../core/engine/sessions/sessions.operations'
import { tournamentOperations } from '../../../core/engine/tournaments/tournament.operations'
import { failureText } from '../../../core/i18n/failures'
import { readTime } from '../../../core/i18n/typed'
import { addProgramMinutes, computeDurationMinutes } from '../../../core/times'
import type { ActionEntry } from '../../../core/ui/actions-menu/action-items'
import { createMenu } from '../../../core/ui/actions-menu/menu'
import { find, on } from '../../../core/ui/dom'
import { html } from '../../../core/ui/html'
import { icon } from '../../../core/ui/icons/icons'
import { openConfirmDialog } from '../../../core/ui/modal/dialogs'
import { placeBeside } from '../../../core/ui/placement'
import { tabPanel, tabs } from '../../../core/ui/tabs'
import type { TournamentViewModel } from '../tournament.vm'
import type { Tile, TournamentView } from '../view'
import type { PlannerBlock } from './blocks'
import { type Board, type PlaceEdit, renderCalendar, renderTimeline } from './board'
import { isOutside } from './calendar'
import { createPlannerSchedulerDraft, openLineDialog } from './line-dialog'
import { createPlan } from './plan'
import { removalTexts } from './removal'
import { openSessionDialog } from './session-dialog'

/** Where the days have no room side by side, they stand one below the other. */
const NARROW = matchMedia('(width <= 980px)')
/** A press anywhere on it opens it, save on what is changed in place. */
const EDITABLE_BLOCK = '.planner-block:has([data-role=more]:enabled)'

/** What takes place when: shooting sessions, the programme, and the finals as their own screen has planned them. */
export function planningView(vm: TournamentViewModel): TournamentView {
  const { i18n, may, toastService } = vm
  const { t } = i18n
  const plan = createPlan(vm)
  let view = 'calendar'
  // At most one block is edited in place. The object stays the same from opening to closing, and
  // `isSaving` on it is what keeps a second save from starting.
  let edit: PlaceEdit | undefined

  const mayEditSessions = () => may(sessionOperations.replaceTournamentSessions)
  const mayEditProgram = () => may(tournamentOperations.replaceProgram)
  // A block with neither a session nor a line can be changed by nobody here. The two others depend
  // on separate permissions.
  const mayEdit = ({ session, line }: PlannerBlock) =>
    session ? mayEditSessions() : line !== undefined && mayEditProgram()

  function statusOf(sessions: readonly SessionDraft[]): Pick<Tile, 'status' | 'tone'> {
    if (!sessions.length) return { status: t('tournament.tile.planning.todo', 'No session yet'), tone: 'todo' }
    if (sessions.some(({ date }) => isOutside(date, plan.dates()))) {
      return { status: t('tournament.tile.planning.days', 'Days of the sessions to check'), tone: 'todo' }
    }
    return { status: t('tournament.tile.planning.ok', 'Schedule ready'), tone: 'ok' }
  }

  function tile(): Tile {
    const [sessions, blocks] = [plan.sessions().length, plan.blocks().length]
    return {
      lines: [
        sessions === 1
          ? t('tournament.tile.planning.sessionsOne', { n: sessions }, '{n} session')
          : t('tournament.tile.planning.sessions', { n: sessions }, '{n} sessions'),
        blocks === 1
          ? t('tournament.tile.planning.blocksOne', { n: blocks }, '{n} item in the schedule')
          : t('tournament.tile.planning.blocks', { n: blocks }, '{n} items in the schedule'),
      ],
      ...statusOf(plan.sessions()),
    }
  }

  function render() {
    const board: Board = { i18n, blocks: plan.blocks(), dates: plan.dates(), edit, mayEdit }
    // Part of every result below, even of the empty one, because `bind` looks it up to create the
    // menu.
    const menu = html`<div data-role="menu" data-kept></div>`
    if (!board.blocks.length) {
      const none = { icon: icon(calendarIcon), title: t('tournaments.cockpit.planner.empty', 'No planner item yet.') }
      return html`${emptyState(none)}${menu}`
    }
    // The chosen tab is passed over but not changed, so it is back as soon as the window is wide
    // enough.
    if (NARROW.matches) return html`${renderTimeline(board)}${menu}`
    return html`
      ${tabs({
        id: 'planner',
        label: t('tournaments.cockpit.planner.views', 'Planner views'),
        tabs: [
          { id: 'calendar', label: t('tournaments.cockpit.planner.calendar', 'Calendar') },
          { id: 'timeline', label: t('tournaments.cockpit.planner.timeline', 'Timeline') },
        ],
        selected: view,
      })}
      ${tabPanel('planner', view, view === 'timeline' ? renderTimeline(board) : renderCalendar(board))}
      ${menu}`
  }

  // Needs a block with a session or a line; `mayEdit` refuses those that have neither.
  const openBlock = ({ session, line }: PlannerBlock) =>
    session ? openSessionDialog(vm, plan, session) : openLineDialog(vm, plan, line!)

  function copyBlock({ session, line }: PlannerBlock) {
    // "Lunch" becomes "Lunch Copy", while an empty title stays empty. The copies also lose their
    // number or id, so that they are not taken for the stored item.
    const copyOf = (title: string) => title && t('tournaments.planner.copyOf', { title }, '{title} Copy')
    if (session)
      return openSessionDialog(
        vm,
        plan,
        { ...session, originalOrder: null, name: copyOf(session.name) },
        { isNew: true },
      )
    return openLineDialog(vm, plan, { ...line!, uid: '', title: copyOf(line!.title) }, true)
  }

  async function removeBlock({ session, line }: PlannerBlock, root: HTMLElement) {
    const confirmLabel = t('common.delete', 'Delete')
    // Only a session gets the function that counts its archers; a line has none.
    const { title, message } = removalTexts(t, session && (() => plan.countArchers(session)))
    if (!(await openConfirmDialog({ i18n, title, message: await message(), confirmLabel, danger: true }))) return
    // The plan compares the stored item with the one this block showed. If somebody changed it
    // while the question was open, this throws and nothing is removed.
    await (session ? plan.editSession(session) : plan.editLine(line)).remove()
    toastService.success(t('tournaments.feedback.schedulerDeleted', 'Schedule entry deleted.'))
    // The button that opened the menu is gone.
    if (document.activeElement === document.body) find(root, 'add').focus()
  }

  const actionsOf = (block: PlannerBlock, root: HTMLElement): ActionEntry[] => [
    { id: 'edit', label: t('common.edit', 'Edit'), icon: pencilIcon, handler: () => openBlock(block) },
    { id: 'copy', label: t('common.copy', 'Copy'), icon: copyIcon, handler: () => copyBlock(block) },
    {
      id: 'delete',
      label: t('common.delete', 'Delete'),
      icon: trashIcon,
      danger: true,
      handler: () => removeBlock(block, root),
    },
  ]

  /** The session as the fields in its block describe it; nothing where they cannot be read. */
  function typedSession(session: SessionDraft, fields: HTMLElement): SessionDraft | undefined {
    // The number of inputs tells what is edited: one is the name, two are start and end. A name
    // left blank keeps the old one.
    const [field, end] = fields.querySelectorAll('input')
    if (!end) return { ...session, name: field!.value.trim() || session.name }
    const [main, ...others] = session.distanceDetails
    const [startTime, typedEnd] = [readTime(field!.value), readTime(end.value)]
    // Both fields are marked before the return below, so that two unreadable times show up
    // together.
    field!.ariaInvalid = String(!startTime)
    end.ariaInvalid = String(!typedEnd)
    if (!startTime || !typedEnd) return
    // A session that only starts at another time keeps its length.
    const length = computeDurationMinutes(main.startTime, main.endTime)
    // From 09:00 to 12:00 with only the start changed to 10:00, the end moves to 13:00. If 12:30
    // was typed as well, that end is taken as it is. Just the first distance changes.
    const endTime = typedEnd === main.endTime ? addProgramMinutes(startTime, length) : typedEnd
    return { ...session, distanceDetails: [{ ...main, startTime, endTime }, ...others] }
  }

  function bind(root: HTMLElement) {
    const blockOf = (element: Element) => {
      const { block } = element.closest<HTMLElement>('[data-block]')!.dataset
      return plan.blocks().find(({ id }) => id === block)
    }
    /** Sessions may have changed their numbers. */
    function findAgain({ id, title, day, startTime }: PlannerBlock) {
      // Title, day and start are tried first, since after a renumbering the old id may belong to
      // another session. The id is for a block whose title or time has just been changed.
      const blocks = plan.blocks()
      const isSame = (block: PlannerBlock) =>
        block.title === title && block.day === day && block.startTime === startTime
      return blocks.find(isSame) ?? blocks.find((block) => block.id === id)
    }

    function open(next: PlaceEdit) {
      // Has to be set before drawing: the input that is selected afterwards exists only once the
      // block is drawn as edited.
      edit = next
      vm.draw()
      root.querySelector<HTMLInputElement>('.is-edited input')?.select()
    }

    function close() {
      // Remembered before it is cleared, to find the button that the input has replaced. Focus
      // returns there only if the redraw left it on the body, so a user who has moved on is not
      // pulled back.
      const left = edit
      edit = undefined
      vm.draw()
      if (!left || document.activeElement !== document.body) return
      const block = root.querySelector(`[data-block="${CSS.escape(left.block.id)}"]`)
      block?.querySelector<HTMLElement>(`[data-edit=${left.field}]`)?.focus({ preventScroll: true })
    }

    /** What was typed stays in its place until it is stored. */
    async function save(edit: PlaceEdit, fields: HTMLElement) {
      const { session } = edit.block
      const typed = typedSession(session!, fields)
      if (!typed) return
      // Nothing was changed, so nothing is sent and the fields just close.
      if (areAlike(typed, session)) return close()
      // Set before the redraw and the request, so that an Enter or a lost focus in the meantime
      // does not store the same again.
      edit.isSaving = true
      vm.draw()
      try {
        await edit.save(typed)
        close()
      } catch (error) {
        // The edit stays open with its own `save`. That function remembers that the user was told
        // of a conflict, so storing once more replaces what the others have done.
        edit.isSaving = false
        vm.draw()
        toastService.error(failureText(error, i18n))
      }
    }
    // The latest save, for the press handlers to wait on. It is also fulfilled when the save
    // failed, because the error is caught; whether the fields have closed shows in `edit`.
    let saving: Promise<void> | undefined
    const leave = (fields: HTMLElement) => {
      if (edit && !edit.isSaving) saving = save(edit, fields)
    }

    let chosen: PlannerBlock | undefined
    const menu = createMenu(find(root, 'menu'), {
      label: () => t('common.actions.more', 'More actions'),
      getItems: () => (chosen ? actionsOf(chosen, root) : []),
      place: (menu, button) => placeBeside(menu, button, 'right'),
    })

    on<HTMLElement>(root, 'click', '[data-tab]', ({ dataset }) => {
      view = dataset.tab!
      vm.draw()
    })
    on(root, 'click', '[data-role=schedule-pdf]', vm.exportSchedule)
    on(root, 'click', '[data-role=add]', () => openLineDialog(vm, plan, createPlannerSchedulerDraft(plan), true))
    on<HTMLElement>(root, 'click', '[data-role=more]', (button) => {
      // Comes before `toggle`, as the menu asks for its items through `chosen`.
      chosen = blockOf(button)
      menu.toggle(button)
    })
    on<HTMLElement>(root, 'click', '[data-edit]', async (button) => {
      const field = button.dataset.edit as PlaceEdit['field']
      // Looked up before waiting: the redraw after a save may replace the button and give its id
      // to another block.
      const pressed = blockOf(button)
      // The field that the press has left is stored first.
      await saving
      const block = pressed && findAgain(pressed)
      // An edit that is still open could not be read or stored, and keeps its fields. Otherwise
      // the new edit starts from the lists as they are after the save.
      if (block && !edit) open({ block, field, save: plan.editSession(block.session).save })
    })
    on(root, 'click', EDITABLE_BLOCK, async (element, { target }) => {
      // Buttons and inputs inside the block have handlers of their own; without this, pressing one
      // would open the dialog too.
      if ((target as Element).closest('button, input')) return
      const pressed = blockOf(element)
      await saving
      const block = pressed && findAgain(pressed)
      if (block && !edit) openBlock(block)
    })
    on<HTMLElement, 'keydown'>(root, 'keydown', '.planner-block__text', (fields, { key, target }) => {
      if (!(target instanceof HTMLInputElement)) return
      // `close` clears `edit` before it draws, so if the vanishing input loses focus, `leave`
      // finds nothing to store and the typed text is dropped.
      if (key === 'Escape') close()
      if (key === 'Enter') leave(fields)
    })
    on<HTMLElement, 'focusout'>(root, 'focusout', '.planner-block__text', (fields, { target, relatedTarget }) => {
      // Going from the start to the end field stays inside and stores nothing. With no next
      // element `relatedTarget` is null, which counts as left.
      const isLeft = !fields.contains(relatedTarget as Node | null)
      // An input that a redraw has removed was not left by the user, and neither was one whose
      // window lost focus; both would otherwise store half-typed values.
      if (target instanceof HTMLInputElement && target.isConnected && isLeft && document.hasFocus()) leave(fields)
    })
    // Assigned, not added as a listener, since the query is shared by the whole module: binding
    // again replaces the handler instead of piling up redraws.
    NARROW.onchange = () => vm.draw()
  }

  return {
    id: 'planning',
    icon: calendarIcon,
    title: t('tournament.view.planning', 'Planning and sessions'),
    help: t(
      'tournament.help.planning',
      'What happens during the competition: sessions, practice, finals, breaks, prize-giving.',
    ),
    tile,
    // One of the two permissions is enough for adding, as the line dialog can also go on to a new
    // session. The PDF button is there for everybody.
    actions: () =>
      html`<button class="mw-btn mw-btn--secondary" type="button" data-role="schedule-pdf">${icon(printIcon)}${t('tournament.action.schedulePdf', 'Schedule PDF')}</button>${
        (mayEditProgram() || mayEditSessions()) &&
        html`<button class="mw-btn mw-btn--primary" type="button" data-role="add" data-lock-write>${icon(plusIcon)}${t('tournaments.cockpit.planner.addItem', 'Add item')}</button>`
      }`,
    render,
    bind,
  }
}
