/*
 * Filters the rows of a race by search and by who is still out, and draws them as buttons with
 * marks, time and rank. The same filter serves the list and the search field's Enter key, so both
 * agree on who fits.
 */
import type { RaceView, RaceViewRow } from '../../core/engine/run-archery/race-view'
import { formatTime } from '../../core/engine/run-archery/times'
import { foldLetters } from '../../core/search'
import { type Html, html } from '../../core/ui/html'
import { poolName } from './race-texts'
import type { RunArcheryViewModel } from './run-archery.vm'

/**
 * Neither a running time nor an irm: one of the two takes an athlete off the list of those still
 * out.
 */
export const isOut = ({ running, irm }: RaceViewRow) => !running && !irm

/** Who matches the search, by the beginning of a bib or any part of a name. */
export function foundRows({ rows }: RaceView, { search, onlyOut }: RunArcheryViewModel['view']): RaceViewRow[] {
  // A blank search fits everybody.
  const sought = foldLetters(search.trim())
  return rows.filter(
    (row) =>
      !row.empty &&
      (!onlyOut || isOut(row)) &&
      (row.bib.toLowerCase().startsWith(sought) || foldLetters(row.name).includes(sought)),
  )
}

const renderShoots = ({ laps }: RaceViewRow, { shoots, spots }: RaceView['format']) =>
  shoots.map((_, index) => {
    // A lap not stored yet counts as zeros and shows a dot. With 4 spots, 3 hits show 3/4 as
    // missed, and 4 arrows without a hit show 0/4.
    const { arrows = 0, hits = 0 } = laps[index] ?? {}
    const isShot = arrows > 0 || hits > 0
    return html`<span class="race-mark ${isShot && (hits >= spots ? 'is-clean' : 'is-missed')}">${isShot ? `${hits}/${spots}` : '·'}</span>`
  })

/**
 * Ranks of 0 and from 29,999 up are not shown as places.
 */
const isRanked = ({ rank }: RaceViewRow) => rank > 0 && rank < 29_999

/** The athletes of a race, with what is known of each: whoever has no time is still out. */
export function renderRaceList(race: RaceView, vm: RunArcheryViewModel): Html {
  const { t } = vm.i18n
  const rows = foundRows(race, vm.view)
  if (!rows.length) return html`<p class="mw-list__item mw-muted">${t('runArchery.race.nobody', 'Nobody found.')}</p>`
  // The slice cuts hours, minutes and seconds out of the start's date and time; absent notes are
  // filtered out before joining. An irm label goes before the time.
  return html`${rows.map((row) => {
    const notes = [
      poolName(t, race.phase, row.pool),
      row.target > 0 && t('runArchery.targetN', { n: row.target }, 'target {n}'),
      row.startAt.slice(11, 19),
    ]
    return html`
      <button class="mw-list__item race-runner" type="button" data-runner="${row.key}" data-key="${row.key}" ${row.key === vm.view.selected && html`aria-current="true"`}>
        <strong class="race-bib">${row.bib || '–'}</strong>
        <span class="mw-list__text">
          <span class="mw-list__title">${row.name}</span>
          <span class="mw-list__note">${notes.filter(Boolean).join(' · ')}</span>
        </span>
        <span class="race-marks">${renderShoots(row, race.format)}</span>
        <span class="race-result mw-num">${row.irmLabel || formatTime(row.final) || t('runArchery.race.out', 'out')}${isRanked(row) && html`<small>${row.rank}</small>`}</span>
      </button>`
  })}`
}
