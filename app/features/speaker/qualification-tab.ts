/*
 * Draws the qualification tab: a choice of category, a choice of length, and one board for each
 * category shown. The choices are filled from the full boards of vm.reading(), while the boards on
 * screen come from vm.shownBoards(), which follows the choices; so a chosen category does not
 * empty its own list of options. Changes since an earlier reading are matched to rows by archer
 * id.
 */
import type { Board, BoardRow, Change } from '../../core/engine/day/announcer'
import { irmMark, losesRank } from '../../core/engine/ranking/irm'
import type { Translate } from '../../core/i18n/i18n'
import { emptyState } from '../../core/ui/empty-state'
import { type Html, html } from '../../core/ui/html'
import { renderIcon } from '../../core/ui/icons/icons'
import type { SpeakerViewModel } from './speaker.vm'

/**
 * The view model starts with a top of 8, so 8 has to stay among these for the select to show it.
 * Everyone is added separately as 0.
 */
const TOPS = [3, 8, 16]

/** What ranks an archer before the points, at a Beursault. */
const honoursText = (honours: number, t: Translate) =>
  honours ? `${t('beursault.honours', 'Honours')} ${honours}` : ''

/**
 * The empty default is for archers without an entry in the map of changes.
 */
function renderRow(
  { rank, name, club, honours, score, irm }: BoardRow,
  { up, down, scored }: Change = {},
  t: Translate,
): Html {
  // Who loses the rank gets the mark in its place, and neither honours nor points.
  const isOut = losesRank(irm)
  return html`
    <li class="speaker-row ${up && 'is-up'} ${down && 'is-down'}">
      <span class="speaker-rank">${isOut ? irmMark(irm) : rank || '—'}</span>
      <span class="mw-list__text">
        <span class="mw-list__title">${name}${up && html` <span class="speaker-up">▲${up}</span>`}${down && html` <span class="speaker-down">▼${down}</span>`}</span>
        <span class="mw-list__note">${[club, !isOut && honoursText(honours, t)].filter(Boolean).join(' · ')}</span>
      </span>
      ${!isOut && (rank > 0 || score > 0) && html`<span class="speaker-score ${scored && 'has-scored'}">${score}</span>`}
    </li>`
}

/**
 * The last line appears only if the board is cut: 8 rows of 20 archers add '20 archers in this
 * category'.
 */
function renderBoard({ label, count, rows }: Board, changes: ReadonlyMap<number, Change>, vm: SpeakerViewModel): Html {
  return html`
    <section class="mw-card mw-card--flush">
      <header class="mw-card__header"><h2 class="mw-card__title">${label}</h2></header>
      <ol class="mw-list">${rows.map((row) => renderRow(row, changes.get(row.id), vm.i18n.t))}</ol>
      ${rows.length < count && html`<p class="speaker-more mw-muted">${vm.i18n.t('speaker.more', { n: count }, '{n} archers in this category')}</p>`}
    </section>`
}

export function renderQualificationTab(vm: SpeakerViewModel): Html {
  const { t } = vm.i18n
  const { top, category } = vm.view
  const { boards, changes } = vm.reading()
  if (!boards.length) {
    return emptyState({ icon: renderIcon('archers'), title: t('speaker.noQualif', 'No archer in a session yet.') })
  }
  // Compared strictly, so view.top must be a number and view.category a text.
  const option = (value: string | number, label: string, selected: string | number) =>
    html`<option value="${value}" ${value === selected && html`selected`}>${label}</option>`
  return html`
    <div class="speaker-choices">
      <select class="mw-input" name="category" aria-label="${t('speaker.category', 'Category')}">
        ${option('', t('speaker.allCategories', 'Every category'), category)}
        ${boards.map((board) => option(board.category, board.label, category))}
      </select>
      <select class="mw-input" name="top" aria-label="${t('speaker.top', 'How many archers')}">
        ${TOPS.map((n) => option(n, t('speaker.topN', { n }, 'First {n}'), top))}
        ${option(0, t('speaker.everyone', 'Everyone'), top)}
      </select>
    </div>
    <div class="speaker-boards">${vm.shownBoards().map((board) => renderBoard(board, changes, vm))}</div>`
}
