/*
 * Turns planner blocks into the markup of two layouts: a timeline with one list for each day, and
 * a calendar with one column for each day on a common axis of hours. Both pass the same `Board`
 * down to `renderBlock`, which draws a block's text and, if the user may change it, its menu
 * button. Whether a block shows input fields instead of its title or times depends on `edit`
 * alone. Nothing is kept or listened to here; the `data-` attributes tell which block and which
 * part of it was pressed.
 */
import moreIcon from 'lucide-static/icons/ellipsis-vertical.svg?raw'
import type { Day } from '../../../core/days'
import { widthOf } from '../../../core/db/schema/columns'
import { Session } from '../../../core/db/schema/competition'
import type { SessionDraft } from '../../../core/engine/sessions/session-drafts'
import { formatDays } from '../../../core/i18n/days'
import type { I18n } from '../../../core/i18n/i18n'
import { writeTime } from '../../../core/i18n/typed'
import { type Html, html } from '../../../core/ui/html'
import { icon } from '../../../core/ui/icons/icons'
import { type PlannerBlock, typeLabels } from './blocks'
import {
  computePlannerCalendarAxis,
  getPlannerCalendarDays,
  isOutside,
  layoutPlannerDayBlocks,
  type Placed,
} from './calendar'

/** What is being changed in place: a session's name, or its times. */
export interface PlaceEdit {
  /**
   * Found among the drawn blocks by its id. The fields are filled from the block of the board, not
   * from this one.
   */
  block: PlannerBlock
  /** Stores the session as it was typed. */
  save: (session: SessionDraft) => Promise<unknown>
  /**
   * With `time`, the start and the end are opened together.
   */
  field: 'title' | 'time'
  isSaving?: boolean
}

export interface Board {
  i18n: I18n
  /**
   * Drawn in this order within a day of the timeline, since nothing here sorts them.
   */
  blocks: readonly PlannerBlock[]
  dates: { from: Day; to: Day }
  edit?: PlaceEdit
  /** Whether the user may change it. */
  mayEdit: (block: PlannerBlock) => boolean
}

/**
 * The tone becomes the class `is-…` of a block. The record covers the whole union, so a new block
 * type does not compile until it has a tone.
 */
const TONES: Record<PlannerBlock['type'], string> = {
  qualification: 'qualification',
  elimination: 'finals',
  final_individual: 'finals',
  final_team: 'finals',
  admin: 'neutral',
  info: 'info',
}

/** Only sessions are changed in place. */
const isOpen = (block: PlannerBlock, { mayEdit }: Board) => block.session !== undefined && mayEdit(block)

/** "09:00 – 12:00", or the start alone; pressed, the times of a session can be changed. */
function renderTimes(block: PlannerBlock, board: Board): Html | false {
  const { startTime, endTime } = block
  const written = [startTime, endTime]
    .filter(Boolean)
    .map((time) => writeTime(time, board.i18n.getLocale()))
    .join(' – ')
  // `false` and not an empty element, so that the timeline can put its "Time TBD" there and
  // `renderText` can leave out the separator.
  if (!written) return false
  return isOpen(block, board)
    ? html`<button type="button" data-edit="time" data-lock-write>${written}</button>`
    : html`${written}`
}

function renderFields({ title, startTime, endTime }: PlannerBlock, { i18n, edit }: Board): Html {
  const { t, getLocale } = i18n
  // `edit` is certain to be there, because `renderText` calls this only for the block being
  // edited. While it is saved, the fields are read-only but keep showing what the board has.
  const field = (name: string, label: string, value: string) =>
    html`<input class="mw-input" name="${name}" aria-label="${label}" value="${value}" maxlength="${widthOf(Session.SesName)}" autocomplete="off" ${edit!.isSaving && html`readonly aria-busy="true"`}>`
  if (edit!.field === 'title') return field('title', t('tournaments.plannerForm.title', 'Title'), title)
  return html`
    <span class="planner-block__times">
      ${field('startTime', t('tournaments.plannerForm.start', 'Start'), writeTime(startTime, getLocale()))}
      <span aria-hidden="true">–</span>
      ${field('endTime', t('tournaments.plannerForm.end', 'End'), writeTime(endTime, getLocale()))}
    </span>`
}

/**
 * The timeline passes `hasTimes` as false because it writes the times beside the block. The fields
 * for changing them still open in here, whatever `hasTimes` says.
 */
function renderText(block: PlannerBlock, board: Board, hasTimes: boolean): Html {
  const { i18n, edit } = board
  const { id, title, type, details } = block
  // Empty for every block but the edited one, so at most one of the two branches below shows
  // fields.
  const edited = edit?.block.id === id ? edit.field : ''
  const times = hasTimes && renderTimes(block, board)
  return html`
    ${
      edited === 'title'
        ? renderFields(block, board)
        : html`<strong class="planner-block__title">${
            isOpen(block, board)
              ? html`<button type="button" data-edit="title" data-lock-write>${title}</button>`
              : title
          }</strong>`
    }
    ${
      edited === 'time'
        ? renderFields(block, board)
        : html`<span class="planner-block__time">${times}<span class="planner-block__type">${times && ' · '}${typeLabels(i18n.t)[type]}</span></span>`
    }
    ${details.length > 0 && html`<span class="planner-block__note">${details.join(' · ')}</span>`}`
}

interface BlockOptions {
  hasTimes?: boolean
  /** Its place in the calendar. */
  style?: Html
  isShort?: boolean
}

/**
 * `style` and `isShort` come only from the calendar's hour columns. Elsewhere the block is laid
 * out by its list.
 */
function renderBlock(block: PlannerBlock, board: Board, { hasTimes = true, style, isShort }: BlockOptions = {}) {
  const { t } = board.i18n
  const { id, title, type } = block
  const isEdited = board.edit?.block.id === id
  return html`
    <li class="planner-block is-${TONES[type]} ${isEdited && 'is-edited'} ${isShort && 'is-short'}" data-key="${id}" data-block="${id}" ${style && html`style="${style}"`}>
      <div class="planner-block__text">${renderText(block, board, hasTimes)}</div>
      ${
        board.mayEdit(block) &&
        html`<button class="mw-btn mw-btn--ghost mw-btn--icon planner-block__more" type="button" data-role="more" aria-haspopup="menu" aria-expanded="false"
          aria-label="${t('tournaments.planner.actions', { title }, 'Actions: {title}')}" data-lock-write>${icon(moreIcon)}</button>`
      }
    </li>`
}

function renderDay(day: Day, { i18n, dates }: Board): Html {
  const { t, getLocale } = i18n
  if (!day) return html`${t('tournaments.cockpit.planner.unscheduled', 'Unscheduled')}`
  // `as const` keeps the literal types that the date options ask for; plain strings would be too
  // wide.
  const shape = { weekday: 'long', day: 'numeric', month: 'short' } as const
  // The same day is given as first and last, which makes a range of one day. The year is added
  // only for days outside the competition, where it could be another one.
  if (!isOutside(day, dates)) return html`${formatDays(getLocale(), day, day, shape)}`
  // What was taken over from last year's competition has its days.
  const written = formatDays(getLocale(), day, day, { ...shape, year: 'numeric' })
  return html`<span class="mw-muted">${t('tournaments.cockpit.planner.outsideRange', 'Outside tournament')} ·</span> ${written}`
}

/**
 * An empty day selects the blocks that have none.
 */
const onDay = ({ blocks }: Board, day: Day) => blocks.filter((block) => block.day === day)

/** One list for each day, the times beside the blocks. */
export function renderTimeline(board: Board): Html {
  const { i18n } = board
  // The empty day comes last, so what is unscheduled stands below all dated sections. Days without
  // blocks are skipped further down.
  const days = [...getPlannerCalendarDays(board.blocks, board.dates), '']
  return html`
    <div class="planner-timeline">
      ${days.map((day) => {
        const blocks = onDay(board, day)
        if (!blocks.length) return false
        return html`
          <section data-key="${day}">
            <h2>${renderDay(day, board)}</h2>
            <ol>
              ${blocks.map(
                (block) => html`
                  <li class="planner-timeline__row" data-key="${block.id}" data-block="${block.id}">
                    <span class="planner-timeline__time">${renderTimes(block, board) || (day && i18n.t('tournaments.plannerNoTime', 'Time TBD'))}</span>
                    <ul>${renderBlock(block, board, { hasTimes: false })}</ul>
                  </li>`,
              )}
            </ol>
          </section>`
      })}
    </div>`
}

/** In fewer minutes, title and times stand side by side. */
const TWO_LINES = 40

/** In pixels. */
const NARROWEST_DAY = 180
/**
 * For each lane, so that blocks side by side stay readable. Two lanes need 248 pixels and widen
 * the day; a single one stays below `NARROWEST_DAY`.
 */
const NARROWEST_LANE = 124

const twoDigits = (number: number) => String(number).padStart(2, '0')

/** One column for each day on common hours; what has no time stands above them, and what has no day below. */
export function renderCalendar(board: Board): Html {
  const { t } = board.i18n
  const days = getPlannerCalendarDays(board.blocks, board.dates)
  // Worked out over all blocks and not day by day, so that the same hour stands at the same height
  // in each column.
  const { start, end, hours } = computePlannerCalendarAxis(board.blocks)
  const unscheduled = onDay(board, '')
  // `untimed`, `columns` and `widths` follow the order of `days`, and the markup relies on the
  // shared index. A dated block lands in exactly one of the first two, as the layout leaves out
  // those without a start.
  const untimed = days.map((day) => onDay(board, day).filter(({ startTime }) => !startTime))
  const columns = days.map((day) => layoutPlannerDayBlocks(onDay(board, day)))
  const widths = columns.map((items) => {
    // The 1 covers a day without timed blocks, for which there is nothing to take the largest of.
    // Three lanes give 3 × 124 = 372 pixels, while one gives 180.
    const lanes = Math.max(1, ...items.map((item) => item.lanes))
    return `minmax(${Math.max(NARROWEST_DAY, lanes * NARROWEST_LANE)}px, 1fr)`
  })
  // Minutes serve as pixels, counted from the start of the axis. With an axis from 08:00 (480), a
  // block from 09:00 to 12:00 gets a top of 540 − 480 = 60 and a height of 720 − 540 = 180. One of
  // 30 minutes counts as short, one of exactly 40 does not.
  const placeOf = (item: Placed<PlannerBlock>) => ({
    style: html`--top: ${item.start - start}px; --height: ${item.end - item.start}px; --lane: ${item.lane}; --lanes: ${item.lanes}`,
    isShort: item.end - item.start < TWO_LINES,
  })
  // Without any day there is no calendar at all, and only the unscheduled blocks remain.
  return html`
    ${
      days.length > 0 &&
      html`
        <div class="mw-card mw-card--flush">
          <div class="mw-frame planner-calendar" style="--days: ${widths.join(' ')}; --length: ${end - start}px" tabindex="0" role="region" aria-label="${t('tournaments.cockpit.planner.calendar', 'Calendar')}">
            <div class="planner-calendar__row mw-frame__top">
              <span class="mw-frame__side"></span>
              ${days.map((day) => html`<h2>${renderDay(day, board)}</h2>`)}
            </div>
            ${
              untimed.some(({ length }) => length) &&
              html`
                <div class="planner-calendar__row planner-calendar__untimed">
                  <span class="mw-frame__side"></span>
                  ${untimed.map((blocks) => html`<ul>${blocks.map((block) => renderBlock(block, board))}</ul>`)}
                </div>`
            }
            <div class="planner-calendar__row planner-calendar__hours">
              <div class="mw-frame__side" aria-hidden="true">
                ${hours.map((hour) => html`<span style="--top: ${60 * hour - start}px">${twoDigits(hour)}:00</span>`)}
              </div>
              ${days.map(
                (day, index) => html`
                  <ul data-key="${day}">
                    ${columns[index]!.map((item) => renderBlock(item.block, board, placeOf(item)))}
                  </ul>`,
              )}
            </div>
          </div>
        </div>`
    }
    ${
      unscheduled.length > 0 &&
      html`
        <section class="mw-stack">
          <h2 class="mw-card__title">${renderDay('', board)}</h2>
          <ul class="mw-grid planner-unscheduled">${unscheduled.map((block) => renderBlock(block, board))}</ul>
        </section>`
    }`
}
