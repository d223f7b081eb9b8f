/*
 * Renders the set-up of an event as numbered steps and turns what the organiser does there into
 * changes of the view model's SetUp. The groups are previewed once per render and handed to the
 * steps, so that hints, group selectors and match counts agree. Rendering and binding meet in the
 * name and data attributes of the markup: the handlers find their controls by them and read keys,
 * steps and limits from them. Edits go through vm.change, while generating and removing ask for
 * confirmation where matches would be lost. The result of the last pasted ranking is kept outside
 * the view model, in a module variable tied to the event's code.
 */
import arrowDown from 'lucide-static/icons/arrow-down.svg?raw'
import arrowUp from 'lucide-static/icons/arrow-up.svg?raw'
import { roundsPerLeg } from '../../core/engine/round-robin/circle-grid'
import { applyOrder, groupName, matchesPerTeam, parseRanking } from '../../core/engine/round-robin/groups'
import { MOST_GROUPS } from '../../core/engine/round-robin/round-robin'
import type { PoolMatch } from '../../core/engine/round-robin/round-robin.reads'
import { failureText } from '../../core/i18n/failures'
import { on } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { bindMatchDays, renderMatchDays } from './match-days.view'
import type { RoundRobinViewModel } from './round-robin.vm'
import { orderedTeams, type PoolTeam, previewGroups, type SetUp } from './set-up'

/** What the last pasted ranking came to, and for which event. */
let lastPasted: { event: string; found: number; unknown: string[] } | undefined

/**
 * A bye does not count, nor does a side that is confirmed but has neither ends nor an irm. One
 * confirmed side is enough, since a new draw would lose its result too.
 */
const isShot = ({ sides }: PoolMatch) =>
  sides.every(({ isBye }) => !isBye) && sides.some(({ confirmed, ends, irm }) => confirmed && (ends.length || irm))
/**
 * Gives 0 while no matches are loaded. The same count decides on the warning in step 3, on the
 * question before generating, and is handed to vm.generate.
 */
const shotMatches = ({ state: { matches } }: RoundRobinViewModel) => matches?.matches.filter(isShot).length ?? 0

/**
 * The value has to be of the same type as the chosen one, a number for legs and a string for
 * seeding, because renderChoices compares them strictly.
 */
interface Choice {
  value: string | number
  title: string
  hint: string
}

/**
 * The name is both the radio group and what the change handlers in bindSetUp look for, so renaming
 * it here alone would disconnect the choice.
 */
const renderChoices = (name: string, label: string, choices: readonly Choice[], chosen: string | number) => html`
  <fieldset class="pools-choices">
    <legend class="mw-visually-hidden">${label}</legend>
    ${choices.map(
      ({ value, title, hint }) => html`
        <label class="mw-card mw-check pools-choice">
          <input type="radio" name="${name}" value="${value}" ${value === chosen && html`checked`} data-lock-write>
          <span><strong>${title}</strong><span class="mw-muted">${hint}</span></span>
        </label>`,
    )}
  </fieldset>`

/**
 * Both limits are inclusive and end up in data attributes, from which the change handler reads
 * them back. Without a least value the field starts at 1, so a field that may be 0, such as the
 * points, has to say so.
 */
interface NumberOptions {
  most: number
  least?: number
  hint?: string
}

/**
 * The name must be that of a numeric field of SetUp, because the shared handler writes the number
 * under it. That handler recognises these inputs by data-least, so the attribute is needed even
 * where the limit is the default.
 */
const renderNumber = (name: string, label: string, value: number, { most, least = 1, hint }: NumberOptions) => html`
  <label class="mw-field">
    <span class="mw-field__label">${label}</span>
    <input class="mw-input" name="${name}" type="text" inputmode="numeric" pattern="[0-9]*" data-least="${least}" data-most="${most}" value="${value}" data-lock-write>
    ${hint && html`<span class="mw-field__hint">${hint}</span>`}
  </label>`

/**
 * Takes the number in the groups field from the set-up but the sizes from the preview, which may
 * hold fewer groups: with 5 teams and 4 groups wanted, previewGroups makes floor(5 / 2) = 2, and
 * the hint lists two sizes.
 */
function renderFormat(vm: RoundRobinViewModel, setUp: SetUp, groups: readonly string[][]) {
  const { t } = vm.i18n
  const { legs, scoreMode, ends, arrows, winPoints, tiePoints } = setUp
  const sizes = groups.map((keys) => keys.length).join(' · ')
  const hint =
    setUp.groups === 1
      ? t('roundRobin.setup.singleGroup', 'One group: everyone meets everyone')
      : t('roundRobin.setup.groupSizes', { sizes }, 'Teams per group: {sizes}')
  return html`
    ${renderChoices(
      'legs',
      t('roundRobin.setup.format', 'Format'),
      [
        {
          value: 1,
          title: t('roundRobin.setup.oneLeg', 'One leg'),
          hint: t('roundRobin.setup.oneLegHint', 'Every team meets every other once'),
        },
        {
          value: 2,
          title: t('roundRobin.setup.twoLegs', 'Home and away'),
          hint: t('roundRobin.setup.twoLegsHint', 'Championship (D1, D2, DR): first leg, then return leg'),
        },
      ],
      legs,
    )}
    <div class="mw-fields">
      ${renderNumber('groups', t('roundRobin.setup.groups', 'Groups'), setUp.groups, { most: MOST_GROUPS, hint })}
      <label class="mw-field">
        <span class="mw-field__label">${t('roundRobin.form.scoreMode', 'Score mode')}</span>
        <select class="mw-input" name="scoreMode" data-lock-write>
          <option value="1" ${scoreMode === 1 && html`selected`}>${t('roundRobin.form.scoreMode.setSystem', 'Set system (2/1/0 per end)')}</option>
          <option value="0" ${scoreMode !== 1 && html`selected`}>${t('roundRobin.form.scoreMode.cumulative', 'Cumulative score')}</option>
        </select>
      </label>
      ${renderNumber('ends', t('roundRobin.form.ends', 'Ends per match'), ends, { most: 10 })}
      ${renderNumber('arrows', t('roundRobin.form.arrows', 'Arrows per end'), arrows, { most: 12 })}
      ${renderNumber('winPoints', t('roundRobin.setup.winPoints', 'Points for a win'), winPoints, { least: 0, most: 10 })}
      ${renderNumber('tiePoints', t('roundRobin.setup.tiePoints', 'Points for a draw'), tiePoints, { least: 0, most: 10 })}
    </div>`
}

/**
 * A result is shown only for the event it was pasted for; after a switch to another event the code
 * differs and the panel starts without one. The text itself is not put back into the field on a
 * new render, only the counts and the first three unknown lines: of 5 unknown lines, 5 are counted
 * and 3 are quoted.
 */
function renderPaste({ i18n: { t }, state }: RoundRobinViewModel) {
  const pasted = lastPasted?.event === state.event!.code ? lastPasted : undefined
  const counts = pasted && { n: pasted.found, m: pasted.unknown.length }
  const result = counts && t('roundRobin.setup.pasteFound', counts, '{n} team(s) placed, {m} line(s) not recognised')
  return foldOut(
    { id: 'pools-paste', title: t('roundRobin.setup.pasteTitle', 'Paste an outside ranking'), isOpen: pasted && true },
    html`
      <div class="mw-stack">
        <label class="mw-field">
          <span class="mw-field__hint">${t('roundRobin.setup.pasteHint', 'One team per line, with its club code or name (copy a column from a spreadsheet or a web page). The teams found go first, in that order.')}</span>
          <textarea class="mw-input" name="ranking" rows="5" aria-label="${t('roundRobin.setup.pasteTitle', 'Paste an outside ranking')}" data-lock-write></textarea>
        </label>
        <div class="mw-row">
          <button class="mw-btn mw-btn--secondary" type="button" data-role="paste" data-lock-write>${t('roundRobin.setup.pasteApply', 'Apply this ranking')}</button>
          <span role="status">${result}${pasted && pasted.unknown.length > 0 && `: ${pasted.unknown.slice(0, 3).join(' · ')}`}</span>
        </div>
      </div>`,
  )
}

/**
 * A seed of 0 marks a team that does not play: it gets a dash instead of a number, an unticked
 * box, and neither arrows nor a group selector. Playing teams count from 1 to last.
 */
function renderTeam(
  vm: RoundRobinViewModel,
  team: PoolTeam,
  { seed, last }: { seed: number; last: number },
  groups: readonly string[][],
) {
  const { t } = vm.i18n
  const isManual = vm.setUp()!.seeding === 'manual'
  // Looked up in the preview rather than worked out from the seed, so the selector also shows a
  // group into which the team was moved by hand. It is -1 for a team that does not play.
  const own = groups.findIndex((keys) => keys.includes(team.key))
  const rank = { n: team.qualRank, s: team.qualScore }
  // A rank of 0 means no qualification result; that entry then becomes false and is filtered out
  // before the notes are joined.
  const notes = [
    team.code,
    t('roundRobin.setup.archers', { n: team.archers }, '{n} {n|archer|archers}'),
    team.qualRank > 0 && t('roundRobin.setup.qualRank', rank, 'qualification: #{n} ({s})'),
  ]
  // The step, -1 or 1, is added to the team's index by the click handler. That handler does not
  // check the ends of the list, so the disabled state on the first and last team is what keeps the
  // index in range.
  const move = (step: number, label: string, glyph: string, isDisabled: boolean) => html`
    <button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-move="${step}" data-team="${team.key}" aria-label="${label}: ${team.name}" ${isDisabled && html`disabled`} data-lock-write>${icon(glyph)}</button>`
  return html`
    <li class="mw-list__item pools-team ${!seed && 'is-out'}" data-key="${team.key}">
      <span class="mw-num">${seed || '—'}</span>
      <span class="mw-list__text">
        <span class="mw-list__title">${team.name}</span>
        <span class="mw-list__note">${notes.filter(Boolean).join(' · ')}</span>
      </span>
      ${team.missing > 0 && html`<span class="mw-pill mw-pill--warning">${t('roundRobin.setup.missing', { n: team.missing }, 'Archers missing: {n}')}</span>`}
      ${isManual && seed > 0 && html`${move(-1, t('roundRobin.setup.up', 'Up'), arrowUp, seed === 1)}${move(1, t('roundRobin.setup.down', 'Down'), arrowDown, seed === last)}`}
      ${
        groups.length > 1 &&
        seed > 0 &&
        html`
          <select class="mw-input pools-group" name="group" data-team="${team.key}" aria-label="${t('roundRobin.setup.group', 'Group')}: ${team.name}" data-lock-write>
            ${groups.map((_, index) => html`<option value="${index}" ${index === own && html`selected`}>${groupName(index + 1)}</option>`)}
          </select>`
      }
      <label class="mw-check" title="${t('roundRobin.setup.plays', 'Plays')}"><input type="checkbox" name="plays" value="${team.key}" ${seed > 0 && html`checked`} aria-label="${t('roundRobin.setup.plays', 'Plays')}: ${team.name}" data-lock-write></label>
    </li>`
}

/**
 * Lists the playing teams by seed, then those left out, beside the previewed groups. The arrows
 * and the paste panel appear only for a manual order, since a qualification order is worked out
 * anew from the ranks.
 */
function renderTeams(vm: RoundRobinViewModel, setUp: SetUp, groups: readonly string[][]) {
  const { t } = vm.i18n
  const { teams } = vm.state.teams!
  const playing = orderedTeams(teams, setUp)
  // Compares team objects, not keys, so orderedTeams has to hand back the very objects of this
  // list; copies would appear twice, once as playing and once as left out.
  const others = teams.filter((team) => !playing.includes(team))
  // The preview carries keys only, so names are looked up here, and a key without a team is shown
  // as it is.
  const names = new Map(teams.map(({ key, name }) => [key, name]))
  // Without any rank the teams tie in orderedTeams and fall back on their names, which is the
  // alphabetical order the warning speaks of.
  const isUnranked = setUp.seeding === 'qualification' && !teams.some(({ qualRank }) => qualRank > 0)
  return html`
    ${renderChoices(
      'seeding',
      t('roundRobin.setup.teams', 'Teams and seeding'),
      [
        {
          value: 'qualification',
          title: t('roundRobin.setup.fromQualif', 'From the qualification'),
          hint: t('roundRobin.setup.fromQualifHint', 'Teams ranked on their best archers’ scores'),
        },
        {
          value: 'manual',
          title: t('roundRobin.setup.manual', 'My own order'),
          hint: t('roundRobin.setup.manualHint', 'Last season, an outside ranking: you place the teams'),
        },
      ],
      setUp.seeding,
    )}
    ${isUnranked && html`<p class="mw-alert mw-alert--warning">${t('roundRobin.setup.noQualif', 'No qualification score yet: teams are in alphabetical order. Shoot the qualification first, or choose "My own order".')}</p>`}
    ${setUp.seeding === 'manual' && renderPaste(vm)}
    <div class="pools-columns">
      ${
        teams.length
          ? html`
            <ul class="mw-list pools-teams">
              ${playing.map((team, index) => renderTeam(vm, team, { seed: index + 1, last: playing.length }, groups))}
              ${others.map((team) => renderTeam(vm, team, { seed: 0, last: 0 }, groups))}
            </ul>`
          : html`<p class="mw-muted">${t('roundRobin.setup.noTeams', 'No club has archers in this event yet: register them first (Registrations).')}</p>`
      }
      <div class="mw-grid pools-preview">
        ${groups.map(
          (keys, index) => html`
            <section class="mw-card mw-card--secondary">
              <header class="mw-card__header">
                <h3 class="mw-card__title">${t('roundRobin.config.groupLabel', { name: groupName(index + 1) }, 'Group {name}')}</h3>
                <span class="mw-muted">${t('roundRobin.setup.teamCount', { n: keys.length }, '{n} {n|team|teams}')}</span>
              </header>
              <ol>${keys.map((key) => html`<li>${names.get(key) ?? key}</li>`)}</ol>
            </section>`,
        )}
      </div>
    </div>`
}

/**
 * The figures come from the preview, before anything is stored, so they follow each edit. Fewer
 * than 2 playing teams disable the button; a single team within one of several groups is caught
 * only on the click.
 */
function renderMatches(vm: RoundRobinViewModel, { legs }: SetUp, groups: readonly string[][]) {
  const { t } = vm.i18n
  const { config } = vm.state
  // The largest group decides how long the event lasts: with groups of 4 and 3 teams, the 4 need 3
  // rounds a leg, so two legs take 6 rounds. Teams in smaller groups may have fewer matches than
  // the summary says.
  const size = Math.max(...groups.map((keys) => keys.length))
  const playing = groups.flat().length
  const rounds = roundsPerLeg(size)
  const counts = { teams: playing, groups: groups.length, matches: matchesPerTeam(size, legs), rounds: rounds * legs }
  // Generated and configured are separate: the first changes the wording and weight of the button,
  // the second decides whether there is something to remove.
  const isAgain = config!.generated
  return html`
    <p>
      ${t('roundRobin.setup.summary', counts, '{teams} teams in {groups} group(s): {matches} matches per team, over {rounds} rounds.')}
      ${legs === 2 && t('roundRobin.setup.summaryLegs', { n: rounds }, 'Rounds 1 to {n}: first leg; then the return leg, sides swapped.')}
    </p>
    ${shotMatches(vm) > 0 && html`<p class="mw-alert mw-alert--warning">${t('roundRobin.setup.regenWarn', 'Scores have been entered: generating again deletes them.')}</p>`}
    <div class="mw-row">
      <button class="mw-btn ${isAgain ? 'mw-btn--secondary' : 'mw-btn--primary'}" type="button" data-role="generate" ${playing < 2 && html`disabled`} data-lock-write>${
        isAgain
          ? t('roundRobin.setup.regenerate', 'Save and generate again')
          : t('roundRobin.setup.saveGenerate', 'Save and generate the matches')
      }</button>
      ${config!.configured && html`<button class="mw-btn mw-btn--ghost" type="button" data-role="remove" data-lock-write>${t('roundRobin.actions.remove', 'Remove Round Robin')}</button>`}
    </div>`
}

const renderStep = (number: number, title: string, content: Html) => html`
  <section class="mw-card">
    <h2 class="mw-card__title"><span class="mw-pill">${number}</span>${title}</h2>
    ${content}
  </section>`

/** Leads through the set-up of an event, step by step. */
export function renderSetUp(vm: RoundRobinViewModel): Html {
  const { t } = vm.i18n
  // The set-up, the teams and the config must be loaded before this is called; the assertions here
  // and in the steps do not check it.
  const setUp = vm.setUp()!
  const groups = previewGroups(vm.state.teams!.teams, setUp)
  // Match days need existing rounds, so step 4 appears only once matches are generated. An unsaved
  // change shows its own badge and the button that drops it, with or without generated matches.
  const { generated } = vm.state.config!
  return html`
    ${
      (generated || setUp.isChanged) &&
      html`
        <p class="mw-row">
          ${generated && html`<span class="mw-pill mw-pill--success">${t('roundRobin.setup.generatedBadge', 'Matches generated')}</span>`}
          ${
            setUp.isChanged &&
            html`
              <span class="mw-pill mw-pill--warning">${t('roundRobin.setup.changed', 'Changes not saved yet')}</span>
              <button class="mw-btn mw-btn--ghost mw-btn--small" type="button" data-role="forget">${t('roundRobin.setup.forget', 'Drop them')}</button>`
          }
        </p>`
    }
    ${renderStep(1, t('roundRobin.setup.format', 'Format'), renderFormat(vm, setUp, groups))}
    ${renderStep(2, t('roundRobin.setup.teams', 'Teams and seeding'), renderTeams(vm, setUp, groups))}
    ${renderStep(3, t('roundRobin.setup.generate', 'Matches'), renderMatches(vm, setUp, groups))}
    ${generated && renderStep(4, t('roundRobin.setup.days', 'Match days'), renderMatchDays(vm, setUp))}`
}

/**
 * Connects the controls rendered above with the view model. Handlers read vm.setUp() when an event
 * occurs, not when they are bound, so that an edit builds on the one before it.
 */
export function bindSetUp(content: HTMLElement, vm: RoundRobinViewModel) {
  const { i18n, toastService } = vm
  const { t } = i18n
  // A function, so that a list loaded later is used instead of the one present when the handlers
  // were bound.
  const teams = () => vm.state.teams!.teams
  // Returns nothing, so it serves both as an early return and as a catch handler.
  const fail = (error: unknown) => void toastService.error(failureText(error, i18n))

  /** Asks before matches go that somebody has entered, or that a rule set has made. */
  function confirm(message: string, confirmLabel: string) {
    return openConfirmDialog({ i18n, title: vm.state.event!.label, message, confirmLabel, danger: true })
  }

  // An input's value is a string, and renderChoices compares strictly: with '2' instead of 2,
  // neither radio would be ticked on the next render.
  on(content, 'change', '[name=legs]', ({ value }) => vm.change({ legs: Number(value) }))
  on(content, 'change', '[name=scoreMode]', ({ value }) => vm.change({ scoreMode: Number(value) }))
  on(content, 'change', '[data-least]', (input) => {
    const { name, value, dataset } = input
    // Text that is no number and an empty field both become 0, and decimals are cut off, so 7.9
    // counts as 7.
    const typed = Math.trunc(Number(value)) || 0
    // Raises to the least value first, then cuts at the most: for the ends, 1 to 10, an empty
    // field gives 1 and 15 gives 10, while empty win points stay at 0.
    const number = Math.min(Number(dataset.most), Math.max(Number(dataset.least), typed))
    input.value = String(number)
    // Moves point to groups by index, so they lose their meaning when the number of groups changes
    // and are emptied with it.
    vm.change({ [name]: number, ...(name === 'groups' && { moves: {} }) })
  })
  on(content, 'change', '[name=seeding]', ({ value }) => {
    const setUp = vm.setUp()!
    // The list stays as it is seen.
    const order = [...orderedTeams(teams(), setUp).map(({ key }) => key), ...setUp.excluded]
    // Going back to the qualification leaves the manual order in place, but choosing manual again
    // replaces it with the list as then shown.
    if (value === 'manual') vm.change({ seeding: 'manual', order })
    else vm.change({ seeding: 'qualification' })
  })
  // Puts the teams found in the pasted text first and keeps the rest in their present order behind
  // them. Teams left out stay out, even when the ranking names them.
  on(content, 'click', '[data-role=paste]', () => {
    const text = content.querySelector<HTMLTextAreaElement>('[name=ranking]')!.value
    const { order, unknown } = parseRanking(text, teams())
    // Set before vm.change, so that a render following the change already finds the new counts.
    lastPasted = { event: vm.state.event!.code, found: order.length, unknown }
    const manual = applyOrder(teams(), vm.setUp()!.order).map(({ key }) => key)
    // A Set keeps the first place of a repeated key: C, A pasted over A, B, C, D gives C, A, B, D.
    // Moves made for the former order are dropped.
    vm.change({ order: [...new Set([...order, ...manual])], moves: {} })
  })
  on(content, 'click', '[data-move]', ({ dataset }) => {
    const setUp = vm.setUp()!
    const keys = orderedTeams(teams(), setUp).map(({ key }) => key)
    const from = keys.indexOf(dataset.team!)
    const [key] = keys.splice(from, 1)
    // The index applies after the team has been taken out: in A, B, C, moving B down removes it at
    // 1 and inserts it at 2, giving A, C, B. From the first place, a step of -1 would count from
    // the end of the list instead.
    keys.splice(from + Number(dataset.move), 0, key!)
    // Keys of teams left out go to the end, so the order stays complete; such a team comes back
    // last if it plays again.
    vm.change({ order: [...keys, ...setUp.excluded] })
  })
  // The option values are indexes from 0, as SetUp.moves expects. A later choice for the same team
  // replaces the earlier one, and moves of other teams are copied along.
  on(content, 'change', '[name=group]', ({ value, dataset }) =>
    vm.change({ moves: { ...vm.setUp()!.moves, [dataset.team!]: Number(value) } }),
  )
  on(content, 'change', '[name=plays]', ({ value, checked }) => {
    // Taking the key out first means it is never listed twice. Order and moves are left alone, so
    // a team ticked again can return to its former place and group.
    const others = vm.setUp()!.excluded.filter((key) => key !== value)
    vm.change({ excluded: checked ? others : [...others, value] })
  })
  on(content, 'click', '[data-role=forget]', () => vm.forget())

  on<HTMLButtonElement>(content, 'click', '[data-role=generate]', async (button) => {
    const groups = previewGroups(teams(), vm.setUp()!)
    // Moving teams by hand can leave one alone in a group, with nobody to meet. An emptied group
    // passes, as settingsOf counts only groups that have teams.
    if (groups.some((keys) => keys.length === 1)) {
      return fail(t('roundRobin.setup.groupTooSmall', 'Each group needs at least 2 teams.'))
    }
    // Read once before the question, so vm.generate receives the very number the organiser agreed
    // to, even if matches change while the dialog is open.
    const shot = shotMatches(vm)
    const again = t('roundRobin.setup.regenerate', 'Save and generate again')
    if (shot) {
      const warning = t(
        'roundRobin.setup.confirmScores',
        { n: shot },
        'Matches already entered: {n}. Generating again deletes them.',
      )
      if (!(await confirm(warning, again))) return
    } else if (vm.isD1 && vm.state.config!.generated) {
      const warning = t(
        'roundRobin.setup.confirmD1',
        'This replaces the pools that came with the rule set of the Division 1.',
      )
      if (!(await confirm(warning, again))) return
    }
    // Set only after the questions, so a cancelled dialog leaves the button as it was; the finally
    // block clears it after success and failure alike.
    button.ariaBusy = 'true'
    try {
      const answer = await vm.generate(shot)
      // Byes are part of matchCount but nobody shoots them: a group with 6 matches, 3 of them
      // byes, adds 3 to the total in the message.
      const matches = answer.groups.reduce((sum, { matchCount, byeCount }) => sum + matchCount - byeCount, 0)
      const counts = { n: answer.rankedCount, m: matches }
      toastService.success(
        t(
          'roundRobin.setup.generated',
          counts,
          '{n} {n|team|teams} placed, {m} {m|match|matches} created. Plan the match days below.',
        ),
      )
    } catch (error) {
      fail(error)
      // Reloads after a failure, since what is on screen may no longer match what is stored. The
      // button stays busy until that is done.
      await vm.refresh()
    } finally {
      button.ariaBusy = null
    }
  })
  // Always asks, even when no score has been entered, because the set-up and the matches go too. A
  // failure is shown as a message instead of leaving a rejected promise unhandled.
  on(content, 'click', '[data-role=remove]', async () => {
    const message = t(
      'roundRobin.setup.confirmRemove',
      'Remove the round robin of this event, with its matches and scores?',
    )
    if (!(await confirm(message, t('roundRobin.actions.remove', 'Remove Round Robin')))) return
    await vm.remove().catch(fail)
  })
  // Bound whether or not step 4 is on screen at this moment.
  bindMatchDays(content, vm)
}
