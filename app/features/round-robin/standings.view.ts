/*
 * Draws one standings table per group and takes back the tie order set by hand. renderStandings
 * reads the groups from vm.state and leaves each to renderGroup, which adds order inputs and a
 * save button where teams are level and the user may decide. bindStandings listens for that
 * button, collects the inputs of its group and hands them to vm.saveTieOrder. Drawing and saving
 * meet only in the markup, so data-group, data-role, data-team and the input name must stay the
 * same on both sides.
 */
import { roundRobinOperations } from '../../core/engine/round-robin/round-robin.operations'
import type { PoolStanding, PoolStandings } from '../../core/engine/round-robin/round-robin.reads'
import { failureText } from '../../core/i18n/failures'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import type { RoundRobinViewModel } from './round-robin.vm'
import { isUnfinished } from './scoring.view'

type Group = PoolStandings['groups'][number]

/** Who is level with another team on points and difference. */
const isTied = (row: PoolStanding, { standings }: Group) =>
  standings.some((other) => other !== row && other.points === row.points && other.diff === row.diff)

/**
 * Needs vm.state.matches to be loaded as soon as the standings hold a group: the assertion below
 * is not checked at run time.
 */
function renderGroup(vm: RoundRobinViewModel, group: Group): Html {
  const { t } = vm.i18n
  const matches = vm.state.matches!
  const unfinished = matches.matches.filter(
    (match) => match.group === group.group && isUnfinished(matches, match),
  ).length
  // Permission is part of this flag, so the row mark, the order column and the save button come
  // and go together. Two teams with 6 points and a difference of +4 are tied; 6 points with +4 and
  // +2 are not.
  const hasTies = group.standings.some((row) => isTied(row, group)) && vm.may(roundRobinOperations.setTieOrder)
  // Same order as the cells in renderRow: played, won, tied, lost. The first column goes without
  // the pools-detail class in the head and in the rows, so a change here needs one there too.
  const columns = [
    [t('roundRobin.standings.played', 'P'), t('roundRobin.standings.playedLong', 'Matches played')],
    [t('roundRobin.standings.won', 'W'), t('roundRobin.standings.wonLong', 'Won')],
    [t('roundRobin.standings.tied', 'D'), t('roundRobin.standings.tiedLong', 'Drawn')],
    [t('roundRobin.standings.lost', 'L'), t('roundRobin.standings.lostLong', 'Lost')],
  ] as const
  const order = t('roundRobin.standings.tieOrder', 'Tie order')
  const renderRow = (row: PoolStanding) => {
    // Decided per row: where the group has ties, a row that is not level still gets a cell in the
    // order column, but no input, which keeps the cells under their headings.
    const isLevel = isTied(row, group)
    // An empty name is passed over like a missing one, so a team with neither name nor code shows
    // as # and its id.
    const name = row.teamName || row.teamCode || `#${row.teamId}`
    return html`
      <tr data-key="${row.teamId}" class="${hasTies && isLevel && 'is-tied'}">
        <td class="mw-num">${row.rank || '–'}</td>
        <th scope="row">${name}</th>
        <td class="mw-num">${row.played}</td>
        ${[row.won, row.tied, row.lost].map((count) => html`<td class="mw-num pools-detail">${count}</td>`)}
        <td class="mw-num"><strong>${row.points}</strong></td>
        <td class="mw-num">${row.diff > 0 && '+'}${row.diff}</td>
        ${hasTies && html`<td>${isLevel && html`<input class="mw-input pools-order" inputmode="numeric" name="order" data-team="${row.teamId}" value="${row.manualOrder}" aria-label="${order}: ${name}" data-lock-write>`}</td>`}
      </tr>`
  }
  return html`
    <section class="mw-card mw-card--flush" data-group="${group.group}" data-key="${group.group}">
      <header class="mw-card__header">
        <h2 class="mw-card__title">${t('roundRobin.standings.groupLabel', { name: group.groupName }, 'Group {name}')}</h2>
        ${unfinished > 0 && html`<span class="mw-pill mw-pill--warning">${t('roundRobin.standings.unfinished', { n: unfinished }, 'Matches not finished: {n}')}</span>`}
        ${hasTies && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="save-order" data-lock-write>${t('roundRobin.standings.saveTieOrder', 'Save tie order')}</button>`}
      </header>
      <div class="mw-frame">
        <table class="mw-table mw-table--across pools-table">
          <thead>
            <tr>
              <th scope="col" class="mw-num">${t('roundRobin.standings.rank', 'Rank')}</th>
              <th scope="col">${t('roundRobin.standings.team', 'Team')}</th>
              ${columns.map(([short, long], index) => html`<th scope="col" class="mw-num ${index > 0 && 'pools-detail'}"><abbr title="${long}">${short}</abbr></th>`)}
              <th scope="col" class="mw-num">${t('roundRobin.standings.points', 'Points')}</th>
              <th scope="col" class="mw-num">${t('roundRobin.standings.diff', 'Diff.')}</th>
              ${hasTies && html`<th scope="col">${order}</th>`}
            </tr>
          </thead>
          <tbody>${group.standings.map(renderRow)}</tbody>
        </table>
      </div>
    </section>`
}

/** The table of each group; who is level on everything is put in order here. */
export function renderStandings(vm: RoundRobinViewModel): Html {
  const { t } = vm.i18n
  const groups = vm.state.standings?.groups ?? []
  // One bye in any group is enough, and the note then stands once above all the tables.
  const hasRests = vm.state.matches?.matches.some(({ sides }) => sides.some(({ isBye }) => isBye))
  if (groups.length) {
    return html`
      ${hasRests && html`<p class="mw-muted">${t('roundRobin.standings.rests', 'A round without an opponent counts as a win: its points are in the table, but it is not a match played.')}</p>`}
      ${groups.map((group) => renderGroup(vm, group))}`
  }
  return html`<p class="mw-card mw-muted">${t('roundRobin.standings.empty', 'No standings yet - generate the pools in the Configuration tab first.')}</p>`
}

export function bindStandings(content: HTMLElement, vm: RoundRobinViewModel) {
  const { i18n, toastService } = vm
  on(content, 'click', '[data-role=save-order]', async (button) => {
    // Only the group around the pressed button is read; numbers typed in another group are not
    // sent with it.
    const fields = button.closest('[data-group]')!.querySelectorAll<HTMLInputElement>('[name=order]')
    // An empty field and a text that is no number both become order 0, while "2" becomes 2.
    const decisions = [...fields].map(({ dataset, value }) => ({
      teamId: Number(dataset.team),
      order: Number(value) || 0,
    }))
    try {
      // Awaited inside the try, so the success message follows a finished save and a rejected one
      // ends in the error message instead.
      await vm.saveTieOrder(decisions, vm.state.event!.label, content)
      toastService.success(i18n.t('roundRobin.standings.tieOrderSaved', 'Tie order saved.'))
    } catch (error) {
      toastService.error(failureText(error, i18n))
    }
  })
}
