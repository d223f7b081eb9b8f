/*
 * Draws the form for the league's settings and turns what is entered into changes of the view
 * model's draft. A handler reads `vm.settings()`, builds a new value for one of its top-level
 * fields and passes it to `vm.change`, which keeps it and has the screen drawn again. Legs, ranks
 * and criteria are addressed by their position in the list, which drawing writes into data
 * attributes and the handlers read back, so both sides must count in the same order. Within these
 * handlers only the save button stores anything, and it has the settings checked first.
 */
import arrowDown from 'lucide-static/icons/arrow-down.svg?raw'
import arrowUp from 'lucide-static/icons/arrow-up.svg?raw'
import plusIcon from 'lucide-static/icons/plus.svg?raw'
import removeIcon from 'lucide-static/icons/x.svg?raw'
import { leagueOperations } from '../../core/engine/league/league.operations'
import {
  type CategoryGrids,
  type GridEntry,
  LEAGUE_MAX_STAGES,
  type LeagueStage,
  normalizeLeagueSettings,
  TIE_BREAK_CRITERIA,
  type TieBreakCriterion,
} from '../../core/engine/league/league-settings'
import { failureText } from '../../core/i18n/failures'
import type { Translator } from '../../core/i18n/i18n'
import { writeDay } from '../../core/i18n/typed'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import type { LeagueViewModel } from './league.vm'
import { legText } from './leg-text'

/**
 * From this number on the select for a further criterion is not drawn. The hint in the card names
 * the same number in its text, so the two have to change together.
 */
const MOST_CRITERIA = 3

const criterionText = (criterion: TieBreakCriterion, { t }: Translator) =>
  ({
    match_points_total: t('league.tieBreak.matchPointsTotal', 'Cumulative match/set points'),
    match_points_diff: t('league.tieBreak.matchPointsDiff', 'Cumulative match/set point differential'),
    qualification_score_total: t('league.tieBreak.qualificationScoreTotal', 'Cumulative qualification raw score'),
    match_wins_total: t('league.tieBreak.matchWinsTotal', 'Cumulative match wins'),
  })[criterion]

/**
 * A status that has no text here is shown as it stands.
 */
const statusText = (status: string, { t }: Translator) =>
  ({
    linked: t('league.leg.status.linked', 'Linked'),
    missing: t('league.leg.status.missing', 'No tournament found'),
    synced: t('league.leg.status.synced', 'Synchronised'),
    warning: t('league.leg.status.warning', 'Unmatched teams'),
  })[status] ?? status

/**
 * `key` takes a further attribute that tells the handler which entry is meant. It is empty where
 * an enclosing element already says so, as `data-stage` and `data-grid` do.
 */
const removeButton = (role: string, label: string, key: Html | string) => html`
  <button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-role="${role}" ${key} aria-label="${label}" title="${label}">${icon(removeIcon)}</button>`

/**
 * `index` is the position in the list and identifies the leg for the handlers. `order` cannot do
 * that, since the user edits it and two legs may share a number for a while.
 */
function renderStage(vm: LeagueViewModel, stage: LeagueStage, index: number): Html {
  const { t, getLocale } = vm.i18n
  const { order, label, tournamentId, enabled, status, lastSyncAt, lastSyncMatched, lastSyncUnmatched } = stage
  // Parts that do not apply come out as false or empty and are filtered out before joining, so a
  // count of 0 leaves no text. The slice keeps the day of a timestamp: 2027-03-14 of
  // 2027-03-14T09:30.
  const notes = [
    statusText(status, vm.i18n),
    lastSyncAt &&
      t('league.leg.lastSync', { date: writeDay(lastSyncAt.slice(0, 10), getLocale()) }, 'Last sync: {date}'),
    lastSyncMatched > 0 && t('league.leg.matched', { count: lastSyncMatched }, '{count} matched'),
    lastSyncUnmatched > 0 && t('league.leg.unmatched', { count: lastSyncUnmatched }, '{count} unmatched'),
    stage.isProvisional && t('league.leg.provisional', 'provisional'),
  ]
  // The competition that holds the league is left out of the choice, so it cannot be picked as a
  // leg of its own. The button to synchronise needs a leg that is both linked and enabled. A
  // competition with neither code nor text is offered by its number, such as #12.
  return html`
    <li class="league-stage ${!enabled && 'is-off'}" data-stage="${index}">
      <label class="mw-check"><input type="checkbox" name="enabled" ${enabled && html`checked`} aria-label="${t('league.fields.enabled', 'Enabled')}: ${label}"></label>
      <input class="mw-input" name="order" inputmode="numeric" value="${order}" aria-label="${t('league.fields.stageOrder', 'Order')}">
      <input class="mw-input" name="label" value="${label}" aria-label="${t('league.fields.stageLabel', 'Manche label')}">
      <select class="mw-input" name="tournamentId" aria-label="${t('league.fields.stageTournament', 'Tournament')}">
        <option value="0">${t('league.fields.selectTournament', 'Select tournament')}</option>
        ${vm.state.tournaments
          .filter(({ ToId }) => ToId !== vm.tournamentId)
          .map(
            (tournament) =>
              html`<option value="${tournament.ToId}" ${tournament.ToId === tournamentId && html`selected`}>${[tournament.ToCode, legText(tournament, vm.i18n)].filter(Boolean).join(' - ') || `#${tournament.ToId}`}</option>`,
          )}
      </select>
      <span class="mw-muted league-stage__note">${notes.filter(Boolean).join(' · ')}</span>
      <span class="mw-row">
        ${tournamentId > 0 && enabled && html`<button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-sync-leg="${order}" ${vm.isBusy() && html`disabled`}>${t('league.leg.actions.sync', 'Sync this manche')}</button>`}
        ${removeButton('remove-stage', `${t('league.actions.removeStage', 'Remove')}: ${label}`, '')}
      </span>
    </li>`
}

type GridName = keyof CategoryGrids

function renderGrid(vm: LeagueViewModel, category: string, name: GridName, title: string): Html {
  const { t } = vm.i18n
  // The category exists for certain, because the codes drawn are the keys of these same settings.
  const grid = vm.settings().categoryPointSettings[category]![name]
  // Each field carries its index beside the rank, since `takePoints` writes by position. Only the
  // last rank can be removed, which keeps the ranks free of gaps, and the button for it is missing
  // while the grid is empty.
  return html`
    <fieldset class="league-grid" data-category="${category}" data-grid="${name}">
      <legend>${title}</legend>
      ${!grid.length && html`<span class="mw-muted">${t('league.empty.points', 'No rank configured.')}</span>`}
      ${grid.map(
        ({ rank, points }, index) => html`
          <label><span class="mw-muted">${rank}</span><input class="mw-input" name="points" data-index="${index}" inputmode="numeric" value="${points}" aria-label="${t('league.points.ofRank', { rank }, 'Points of rank {rank}')}"></label>`,
      )}
      <button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-role="add-rank" aria-label="${t('league.actions.addPointsRow', 'Add rank row')}" title="${t('league.actions.addPointsRow', 'Add rank row')}">${icon(plusIcon)}</button>
      ${grid.length > 0 && removeButton('remove-rank', t('league.actions.removePointsRow', 'Remove the last rank'), '')}
    </fieldset>`
}

const renderCategory = (vm: LeagueViewModel, code: string): Html => {
  const { t } = vm.i18n
  // The categories that teams of the league really have, each once. A grid whose code is not among
  // them gets a warning, which also shows up a mistyped code.
  const ofTeams = [...new Set(vm.state.league.teams.map(({ categoryKey }) => categoryKey))]
  return html`
    <section class="mw-stack league-category" data-key="${code}">
      <h3 class="mw-row">${code}${removeButton('remove-category', `${t('league.actions.removeCategory', 'Remove')}: ${code}`, html`data-category="${code}"`)}</h3>
      ${
        !ofTeams.includes(code) &&
        html`<p class="mw-alert mw-alert--warning">${
          ofTeams.length
            ? t(
                'league.categories.otherTeams',
                { codes: ofTeams.join(', ') },
                'No team has this category. The teams have: {codes}.',
              )
            : t('league.categories.noTeams', 'No team has this category yet.')
        }</p>`
      }
      ${renderGrid(vm, code, 'qualificationPointsGrid', t('league.categories.qualificationGrid', 'Qualification points'))}
      ${renderGrid(vm, code, 'bracketPointsGrid', t('league.categories.bracketGrid', 'Bracket / final points'))}
    </section>`
}

function renderCriteria(vm: LeagueViewModel): Html {
  const { t } = vm.i18n
  const chosen = vm.settings().tieBreakCriteria
  // Only criteria not chosen yet are offered, which keeps the list free of duplicates; the handler
  // that adds one does not test for them.
  const others = TIE_BREAK_CRITERIA.filter((criterion) => !chosen.includes(criterion))
  // `step` is -1 for up and 1 for down. The button is disabled at the end of the list it points
  // to, and the handler relies on that to stay within the list.
  const move = (index: number, step: number, label: string, glyph: string, isDisabled: boolean) => html`
    <button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-role="move-criterion" data-index="${index}" data-step="${step}" aria-label="${label}" ${isDisabled && html`disabled`}>${icon(glyph)}</button>`
  return html`
    <section class="mw-card">
      <h2 class="mw-card__title">${t('league.cards.tieBreak.title', 'Departage criteria, in order')}</h2>
      <p class="mw-muted">${t('league.tieBreak.hint', 'Up to 3 criteria, cumulated across manches. Order matters: the 1st is checked first.')}</p>
      ${!chosen.length && html`<p>${t('league.empty.tieBreak', 'No tie-break criterion configured — ties are left as-is.')}</p>`}
      <ol class="league-criteria">
        ${chosen.map(
          (criterion, index) => html`
            <li data-key="${criterion}">
              <span>${index + 1}. ${criterionText(criterion, vm.i18n)}</span>
              ${move(index, -1, t('league.actions.moveUp', 'Move up'), arrowUp, index === 0)}
              ${move(index, 1, t('league.actions.moveDown', 'Move down'), arrowDown, index === chosen.length - 1)}
              ${removeButton('remove-criterion', t('common.remove', 'Remove'), html`data-index="${index}"`)}
            </li>`,
        )}
      </ol>
      ${
        chosen.length < MOST_CRITERIA &&
        html`
          <select class="mw-input league-criterion" name="criterion" data-key="after-${chosen.length}" aria-label="${t('league.tieBreak.addCriterion', 'Add a criterion')}">
            <option value="">${t('league.tieBreak.selectPlaceholder', 'Select a criterion...')}</option>
            ${others.map((criterion) => html`<option value="${criterion}">${criterionText(criterion, vm.i18n)}</option>`)}
          </select>`
      }
    </section>`
}

/** What makes up the league. Nothing of it is stored before the button is pressed. */
export function renderSettings(vm: LeagueViewModel): Html {
  const { t } = vm.i18n
  const { leagueName, masterCode, stages, categoryPointSettings } = vm.settings()
  // Sorted for display only. The order of the keys in the settings stays as it is, and adding a
  // category goes by that one.
  const codes = Object.keys(categoryPointSettings).sort()
  // Suggestions for the code field: categories of the teams that have no grid yet. Other codes can
  // still be typed.
  const offered = [...new Set(vm.state.league.teams.map(({ categoryKey }) => categoryKey))].filter(
    (code) => code && !codes.includes(code),
  )
  // A disabled fieldset disables the controls inside it, so this one condition locks the whole
  // form for a user who may not save. The field for a new category is no part of the settings; its
  // text is read when the add button is pressed.
  return html`
    <fieldset class="mw-stack" ${!vm.may(leagueOperations.saveSettings) && html`disabled`}>
      <section class="mw-card">
        <div class="mw-fields">
          <label class="mw-field"><span class="mw-field__label">${t('league.fields.leagueName', 'League name')}</span><input class="mw-input" name="leagueName" value="${leagueName}" placeholder="Division Régionale 2027"></label>
          <label class="mw-field"><span class="mw-field__label">${t('league.fields.masterCode', 'Master code')}</span><input class="mw-input" name="masterCode" maxlength="10" value="${masterCode}" placeholder="2027DR"></label>
        </div>
        ${
          vm.may(leagueOperations.createLeague) &&
          html`<div class="mw-row"><button class="mw-btn mw-btn--secondary" type="button" data-role="create">${icon(plusIcon)}${t('league.setup.createNew', 'Create from scratch')}</button></div>`
        }
      </section>
      <section class="mw-card">
        <header class="mw-card__header">
          <h2 class="mw-card__title">${t('league.cards.stages.title', 'Linked manches')}</h2>
          ${stages.length < LEAGUE_MAX_STAGES && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="add-stage" data-once>${icon(plusIcon)}${t('league.actions.addStage', 'Add manche')}</button>`}
        </header>
        ${!stages.length && html`<p class="mw-muted">${t('league.empty.stages', 'No linked manche yet.')}</p>`}
        <ul class="league-stages">${stages.map((stage, index) => renderStage(vm, stage, index))}</ul>
      </section>
      <section class="mw-card">
        <header class="mw-card__header">
          <h2 class="mw-card__title">${t('league.cards.categories.title', 'Category point grids')}</h2>
          <div class="mw-row">
            <input class="mw-input league-code" name="category" list="league-categories" maxlength="12" placeholder="SHCL" aria-label="${t('league.fields.category', 'Category')}">
            <datalist id="league-categories">${offered.map((code) => html`<option value="${code}"></option>`)}</datalist>
            <button class="mw-btn mw-btn--secondary" type="button" data-role="add-category" data-once>${icon(plusIcon)}${t('league.actions.addCategory', 'Add category')}</button>
          </div>
        </header>
        ${!codes.length && html`<p class="mw-muted">${t('league.empty.categories', 'No category configured yet.')}</p>`}
        ${codes.length > 0 && html`<p class="mw-muted">${t('league.categories.hint', 'Several points in one field, typed or pasted, fill the ranks from there on: 10 8 6 5.')}</p>`}
        ${codes.map((code) => renderCategory(vm, code))}
      </section>
      ${renderCriteria(vm)}
      <div class="mw-row">
        <button class="mw-btn mw-btn--primary" type="button" data-role="save" ${vm.isBusy() && html`disabled`}>${t('league.actions.saveSettings', 'Save settings')}</button>
        ${vm.isChanged() && html`<button class="mw-btn mw-btn--ghost" type="button" data-role="forget">${t('league.actions.forget', 'Drop the changes')}</button>`}
      </div>
    </fieldset>`
}

/**
 * Counts on from the last entry and not from the length: after rank 4 comes 5, and an empty grid
 * starts with 1.
 */
const nextRank = (grid: readonly GridEntry[]): GridEntry => ({ rank: (grid.at(-1)?.rank ?? 0) + 1, points: 0 })

/**
 * Cuts off decimals and turns what is no number into 0: '3.7' gives 3, while 'abc' and an empty
 * field give 0.
 */
const wholeIn = (text: string) => Math.trunc(Number(text)) || 0

/**
 * To be called with the element that `renderSettings` is drawn into. The listeners sit on that
 * container and name their targets by selector.
 */
export function bindSettings(content: HTMLElement, vm: LeagueViewModel) {
  const { i18n, toastService } = vm
  const { t } = i18n

  // The names of these two fields are keys of the settings, so the name can serve as the key of
  // the change. Renaming a field in the form alone would break that.
  on(content, 'change', '[name=leagueName], [name=masterCode]', ({ name, value }) =>
    vm.change({ [name]: value.trim() }, { isTyped: true }),
  )

  // The position of the leg that an element belongs to, as of the last drawing.
  const indexOf = (element: Element) => Number(element.closest<HTMLElement>('[data-stage]')!.dataset.stage)
  on(content, 'change', '[data-stage] [name]', (field) => {
    const { name, value, checked } = field
    // A checkbox tells its state by `checked` and not by its value. The label stays text, and what
    // remains, the order and the competition, must become numbers, because drawing compares the
    // competition strictly with `ToId`.
    const changed = name === 'enabled' ? checked : name === 'label' ? value.trim() : wholeIn(value)
    const stages = vm
      .settings()
      .stages.map((stage, index) => (index === indexOf(field) ? { ...stage, [name]: changed } : stage))
    vm.change({ stages }, { isTyped: true })
  })
  on(content, 'click', '[data-role=add-stage]', () => {
    const { stages } = vm.settings()
    // Takes the lowest free number of the first four: with legs 1, 2 and 4 the new one gets 3. If
    // all four are taken, it goes by the length of the list.
    const order = [1, 2, 3, 4].find((order) => !stages.some((stage) => stage.order === order)) ?? stages.length + 1
    // Passing the single leg through `normalizeLeagueSettings` makes a full stage out of just an
    // order and a label.
    const { stages: added } = normalizeLeagueSettings({ stages: [{ order, label: vm.legName(order) }] })
    vm.change({ stages: [...stages, ...added] })
  })
  on(content, 'click', '[data-role=remove-stage]', (button) =>
    vm.change({ stages: vm.settings().stages.filter((_, index) => index !== indexOf(button)) }),
  )

  // Hands `change` a deep copy that it may alter in place. `vm.change` takes its snapshot of the
  // stored settings only afterwards, so an edit that reached those objects directly would be in
  // the snapshot too and no longer count as a change.
  const changeCategories = (change: (categories: Record<string, CategoryGrids>) => void, isTyped = false) => {
    const categoryPointSettings = structuredClone(vm.settings().categoryPointSettings)
    change(categoryPointSettings)
    vm.change({ categoryPointSettings }, { isTyped })
  }
  // Returns the array inside the given categories and no copy, so pushing to it or popping from it
  // alters them. Call it with the copy that `changeCategories` passes in.
  const gridOf = (element: Element, categories: Record<string, CategoryGrids>) => {
    const { category, grid } = element.closest<HTMLElement>('[data-grid]')!.dataset
    return categories[category!]![grid as GridName]
  }
  on(content, 'click', '[data-role=add-category]', () => {
    const field = content.querySelector<HTMLInputElement>('[name=category]')!
    // Upper case makes 'shcl' and 'SHCL' the same key, so the test for an existing category finds
    // both.
    const code = field.value.trim().toUpperCase()
    if (!code) {
      toastService.warning(t('league.feedback.categoryCodeRequired', 'Enter a category code (e.g. SHCL).'))
    } else if (vm.settings().categoryPointSettings[code]) {
      toastService.warning(t('league.feedback.categoryExists', { code }, 'Category {code} already exists.'))
    } else {
      // Emptied only once the code is accepted; after a warning the text stays there to be
      // corrected.
      field.value = ''
      // A function, so that each of the two grids gets an array of its own.
      const first = () => [{ rank: 1, points: 0 }]
      changeCategories((categories) => {
        // Most leagues give the same points in all categories.
        const other = Object.values(categories).at(-1)
        // Starts with the grids of the category that comes last in the settings, or with a single
        // rank of 0 points if there is none. The clone is needed because `structuredClone` keeps
        // shared references: two categories with the same arrays would stay tied together in later
        // copies, and an edit of one could show in both.
        categories[code] = structuredClone(other ?? { qualificationPointsGrid: first(), bracketPointsGrid: first() })
      })
    }
  })
  on(content, 'click', '[data-role=remove-category]', ({ dataset }) =>
    changeCategories((categories) => {
      delete categories[dataset.category!]
    }),
  )
  // Selecting the last field afterwards lets the user type the points of the new rank straight
  // away. It relies on the change being drawn by then and on the button still standing in its
  // grid.
  on(content, 'click', '[data-role=add-rank]', (button) => {
    changeCategories((categories) => {
      const grid = gridOf(button, categories)
      grid.push(nextRank(grid))
    })
    ;[...button.closest('[data-grid]')!.querySelectorAll<HTMLInputElement>('[name=points]')].at(-1)?.select()
  })
  on(content, 'click', '[data-role=remove-rank]', (button) =>
    changeCategories((categories) => {
      // The last rank may go too; the grid then stays as an empty list, and the next rank added is
      // 1 again.
      gridOf(button, categories).pop()
    }),
  )
  /** Takes up the points of a rank; several at once are those of the ranks from there on. */
  const takePoints = (field: HTMLInputElement, text: string) =>
    changeCategories((categories) => {
      const grid = gridOf(field, categories)
      // Each run of digits is one number and anything else separates. Text without digits counts
      // as a single 0, so emptying a field sets its rank to 0 points.
      for (const [offset, points] of (text.match(/\d+/g) ?? ['0']).entries()) {
        const index = Number(field.dataset.index) + offset
        // An existing rank keeps its number and gets new points; past the end a rank is added.
        // With ranks 1 and 2, typing '10 8 6' at rank 2 gives it 10 and adds rank 3 with 8 and
        // rank 4 with 6. As the index rises by one each time, no hole can arise.
        grid[index] = { ...(grid[index] ?? nextRank(grid)), points: Number(points) }
      }
    }, true)
  on(content, 'change', '[name=points]', (field) => takePoints(field, field.value))
  on(content, 'paste', '[name=points]', (field, event) => {
    // A field would join the lines of a column to one number.
    const text = event.clipboardData?.getData('text') ?? ''
    // Looks for two digits with something else between them: '10 8' is taken over here, while
    // '108' is a single number and is left to the browser to paste.
    if (!/\d\D+\d/.test(text)) return
    // Otherwise the browser would put the pasted text into the field as well.
    event.preventDefault()
    takePoints(field, text)
  })

  on(content, 'change', '[name=criterion]', ({ value }) => {
    // The placeholder option has an empty value and adds nothing. A new criterion goes to the end,
    // where it counts last.
    if (value) vm.change({ tieBreakCriteria: [...vm.settings().tieBreakCriteria, value as TieBreakCriterion] })
  })
  on(content, 'click', '[data-role=move-criterion]', ({ dataset }) => {
    // A copy, because `splice` alters the array it is called on.
    const criteria = [...vm.settings().tieBreakCriteria]
    const index = Number(dataset.index)
    const [criterion] = criteria.splice(index, 1)
    // The target is counted in the list without the moved entry. From a, b, c, moving c up takes
    // it out at 2 and puts it in at 1: a, c, b. Moving a down puts it in at 1 after b: b, a, c. A
    // target of -1 would be counted from the end, which the disabled button at the top prevents.
    criteria.splice(index + Number(dataset.step), 0, criterion!)
    vm.change({ tieBreakCriteria: criteria })
  })
  on(content, 'click', '[data-role=remove-criterion]', ({ dataset }) =>
    vm.change({
      tieBreakCriteria: vm.settings().tieBreakCriteria.filter((_, index) => index !== Number(dataset.index)),
    }),
  )

  // Drops all unsaved changes of this competition at once and shows the settings as last loaded,
  // without fetching them again.
  on(content, 'click', '[data-role=forget]', () => vm.forget())
  on(content, 'click', '[data-role=save]', async () => {
    // `check` also fills the list of issues and draws it, so the message here only points to it.
    // The next change empties that list.
    if (!vm.check()) {
      toastService.warning(t('league.feedback.validationIssues', 'Check the league configuration before continuing.'))
      return
    }
    try {
      // `save` loads the current settings first and merges the draft into them. If the request
      // fails, the draft is kept, so nothing typed is lost and the button can be pressed again.
      await vm.save()
      toastService.success(t('league.feedback.saved', 'League settings saved.'))
    } catch (error) {
      toastService.error(failureText(error, i18n))
    }
  })
}
