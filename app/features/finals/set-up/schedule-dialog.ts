import binIcon from 'lucide-static/icons/trash-2.svg?raw'
import { type Match, matchesOf, numberInRound } from '../../../core/engine/finals/bracket'
import type { BracketDetail } from '../../../core/engine/finals/bracket-detail'
import { displayName, shortName } from '../../../core/engine/finals/entrant-names'
import { clashing } from '../../../core/engine/finals/match-places'
import { bracketPhases } from '../../../core/engine/finals/match-settings'
import { namePhase } from '../../../core/engine/finals/phases'
import { isAwaited } from '../../../core/engine/finals/progression'
import { roundName } from '../../../core/engine/finals/round-names'
import { resolveDate, resolveTime } from '../../../core/engine/finals/round-times'
import { emptySlots } from '../../../core/engine/finals/seeding'
import type { TargetLayout } from '../../../core/engine/finals/target-filling'
import { phaseNamed } from '../../../core/engine/locks/locks'
import { readDay } from '../../../core/i18n/typed'
import { on } from '../../../core/ui/dom'
import { foldOut } from '../../../core/ui/fold-out'
import { problemOf } from '../../../core/ui/form/check-fields'
import { dayInput, timeInput } from '../../../core/ui/form/fields'
import { valueIn } from '../../../core/ui/form/read-fields'
import { helpTooltipMarkup } from '../../../core/ui/help-tooltip/help-tooltip'
import { type Html, html } from '../../../core/ui/html'
import { icon } from '../../../core/ui/icons/icons'
import { openFormDialog } from '../../../core/ui/modal/form-dialog'
import { tabPanel, tabs } from '../../../core/ui/tabs'
import type { FinalsViewModel } from '../finals.vm'
import { isDayMeant } from './competition-days'
import {
  changesOf,
  draftSchedule,
  keepOwn,
  replaceWarmup,
  rowOf,
  setMoment,
  setRound,
  setTarget,
  slotOf,
  targetText,
  warmupsOf,
} from './schedule-draft'
import { storeChange } from './store-change'

const WAVES = ['AB', 'CD', 'ABCD'] as const

/** Places the matches of the open event on targets and in time, round by round, with the warm-ups before them. */
export async function openSchedule(vm: FinalsViewModel, { event, startDate }: BracketDetail) {
  const { i18n, tournamentId } = vm
  const { t } = i18n
  const locale = i18n.getLocale()
  const service = vm.repositories.create(vm.kind())
  const readSchedule = () => service.schedule(tournamentId, event.EvCode)
  const [settings, stored] = await Promise.all([service.settings(tournamentId, event.EvCode), readSchedule()])
  const state = vm.brackets().get(event.EvCode)!
  const rounds = bracketPhases(event.EvFinalFirstPhase).filter((phase) => matchesOf(state, phase).length)

  /** What the user has seen stored. */
  let read = stored
  const draft = draftSchedule(stored)
  let phase = rounds[0] ?? 0
  let waves: (typeof WAVES)[number] = 'AB'
  let problem = ''
  let dialog: HTMLElement

  const settingsOf = (phase: number) => settings.phases.find((round) => round.phase === phase)
  const layoutOf = (phase: number): TargetLayout => ({
    ...{ twoPerTarget: false, twoMatches: false, ...settingsOf(phase) },
    waves,
  })
  /** The sides in which nobody will stand. */
  const byes = event.EvShootOff
    ? new Set(
        rounds
          .flatMap((phase) => matchesOf(state, phase).flat())
          .filter(({ FinAthlete, FinMatchNo }) => !FinAthlete && !isAwaited(state, FinMatchNo))
          .map(({ FinMatchNo }) => FinMatchNo),
      )
    : emptySlots(event, state.grids, { entrants: settings.expected })

  const labels = {
    target: t('finals.setup.target', 'Target'),
    date: t('finals.setup.date', 'Date'),
    time: t('finals.setup.time', 'Time'),
    len: t('finals.setup.length', 'Length (min)'),
  }

  function renderMatch(match: Match, wrong: ReadonlySet<number>): Html {
    const [{ FinMatchNo }] = match
    const { date, time, len } = rowOf(draft, FinMatchNo)
    const number = numberInRound(FinMatchNo)
    const name = `${t('finals.setup.match', 'Match')} ${number}`
    const attributesOf = (field: 'date' | 'time' | 'len') =>
      html`data-role="${field}" aria-label="${labels[field]}: ${name}" data-lock-write`
    return html`
      <tr data-key="${FinMatchNo}" data-match-no="${FinMatchNo}">
        <th scope="row" data-label="${t('finals.setup.match', 'Match')}">${number}</th>
        ${match.map((side, index) => {
          const entrant = vm.entrant(side.FinAthlete)
          const text = entrant
            ? shortName(entrant)
            : byes.has(side.FinMatchNo)
              ? t('finals.bye', 'bye')
              : t('finals.tbd', 'to be decided')
          const row = rowOf(draft, side.FinMatchNo)
          const who = entrant ? displayName(entrant) : `${name}, ${index + 1}`
          return html`
            <td data-label="${index ? t('finals.setup.sideB', 'Opponent') : t('finals.setup.sideA', 'Archer')}" data-key="${side.FinMatchNo}">
              <span class="finals-placed ${!entrant && 'is-open'}">
                ${entrant && entrant.rank > 0 && html`<small>${entrant.rank}</small>`}<span title="${displayName(entrant)}">${text}</span>
                <input class="mw-input" data-role="target" data-side="${side.FinMatchNo}" value="${targetText(row)}" placeholder="—" autocomplete="off" spellcheck="false" aria-label="${labels.target}: ${who}" ${wrong.has(side.FinMatchNo) && html`aria-invalid="true"`} data-lock-write>
              </span>
            </td>`
        })}
        <td data-label="${labels.date}">${dayInput({ locale, value: date, attributes: attributesOf('date') })}</td>
        <td data-label="${labels.time}">${timeInput({ locale, value: time, attributes: attributesOf('time') })}</td>
        <td data-label="${labels.len}"><input class="mw-input" inputmode="numeric" value="${len || ''}" ${attributesOf('len')}></td>
      </tr>`
  }

  const field = (role: string, label: string, attributes: Html = html``, isWide = false) => html`
    <label class="mw-field ${isWide && 'is-wide'}">
      <span class="mw-field__label">${label}</span>
      <input class="mw-input" data-role="${role}" autocomplete="off" ${attributes} data-lock-write>
    </label>`

  const renderRoundBar = () => html`
    <fieldset class="finals-bar">
      <legend class="mw-field__label">${t('finals.setup.wholeRound', 'Whole round')}</legend>
      ${field('round-date', labels.date, html`placeholder="${t('finals.setup.datePh', 'd1, d2 or 2027-06-13')}"`, true)}
      ${field('round-time', labels.time, html`placeholder="${t('finals.setup.timePh', '14:30 or +20')}"`, true)}
      ${field('round-len', labels.len, html`inputmode="numeric"`)}
      <button class="mw-btn mw-btn--secondary" type="button" data-role="apply-round" data-lock-write>${t('finals.setup.applyRound', 'Apply to the round')}</button>
    </fieldset>`

  function renderWarmups(): Html {
    const title = t('finals.setup.warmup', 'Warm-up')
    const needsTime = t('finals.setup.warmupNeedsTime', 'Give the round a date and a time first.')
    const warmups = warmupsOf(draft, phase)
    const isPlanned = slotOf(draft, phase) !== undefined
    const note = isPlanned ? warmups.map(({ time }) => time).join(', ') : needsTime
    const content = html`
      <fieldset class="finals-bar" ${!isPlanned && html`disabled`}>
        <legend class="mw-visually-hidden">${title}</legend>
        ${field('warmup-start', t('finals.setup.warmupStart', 'Starts at'), html`placeholder="14:30"`)}
        ${field('warmup-length', labels.len, html`inputmode="numeric"`)}
        ${field('warmup-targets', t('finals.setup.warmupTargets', 'Targets'), html`placeholder="1-8"`)}
        ${field('warmup-note', t('finals.setup.warmupNote', 'Remark'), undefined, true)}
        <button class="mw-btn mw-btn--secondary" type="button" data-role="add-warmup" data-lock-write>${t('finals.setup.addWarmup', 'Add')}</button>
        <ul class="finals-warmups">
          ${warmups.map(({ time, duration, targets, options }) => {
            const line = t('finals.setup.warmupLine', { d: duration, t: targets || '—' }, '{d} min, targets {t}')
            return html`
              <li data-key="${time}">
                <strong class="mw-num">${time}</strong> ${[line, options].filter(Boolean).join(' · ')}
                <button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-role="remove-warmup" data-time="${time}" aria-label="${t('common.delete', 'Delete')}: ${time}" data-lock-write>${icon(binIcon)}</button>
              </li>`
          })}
        </ul>
      </fieldset>`
    return foldOut({ id: 'finals-warmups', title, note }, content)
  }

  function renderRound(): Html {
    const round = layoutOf(phase)
    const layout = [
      round.twoPerTarget
        ? t('finals.setup.layout2', 'Both opponents on one target')
        : t('finals.setup.layout1', 'One target per archer'),
      round.twoMatches && t('finals.setup.layoutDouble', 'two matches per target'),
    ]
    const taken = clashing(draft.rows)
    const missing = draft.rows.filter(({ target }) => Number(target) > settings.targetCount)
    const wrong = new Set([...taken, ...missing].map(({ matchNo }) => matchNo))
    return html`
      ${renderRoundBar()}
      ${renderWarmups()}
      <div class="mw-row">
        <strong>${layout.filter(Boolean).join(' · ')}</strong>
        ${helpTooltipMarkup({
          label: t('finals.setup.targetHelpLabel', 'How to type targets'),
          title: t('finals.setup.targetHelpLabel', 'How to type targets'),
          text: t(
            'finals.setup.targetHelp',
            'In a target box: 12 = this archer only; 12+ = this one and the rest of the round; 12* = the same, leaving a free target after each match; 12- = the rest of the round, matches against a bye left out. Add a letter (12B) to choose the place on the target.',
          ),
        })}
        ${
          round.twoMatches &&
          html`
            <label class="mw-row">
              ${t('finals.setup.waves', 'Places')}
              <select class="mw-input finals-waves" data-role="waves">${WAVES.map((letters) => html`<option ${letters === waves && html`selected`}>${letters}</option>`)}</select>
            </label>`
        }
      </div>
      <p class="mw-field__error" role="alert">${problem}</p>
      ${taken.size > 0 && html`<p class="mw-field__error">${t('finals.setup.clash', 'Targets in red are used twice at the same time.')}</p>`}
      ${missing.length > 0 && html`<p class="mw-field__error">${t('finals.schedule.badTarget', { n: settings.targetCount }, 'Targets go from 1 to {n}.')}</p>`}
      <table class="mw-table finals-times">
        <thead>
          <tr>
            <th scope="col">${t('finals.setup.match', 'Match')}</th>
            <th scope="col">${t('finals.setup.sideA', 'Archer')}</th>
            <th scope="col">${t('finals.setup.sideB', 'Opponent')}</th>
            <th scope="col">${labels.date}</th>
            <th scope="col">${labels.time}</th>
            <th scope="col">${labels.len}</th>
          </tr>
        </thead>
        <tbody>${matchesOf(state, phase).map((match) => renderMatch(match, wrong))}</tbody>
      </table>`
  }

  /** Lets the controls change the draft, each answering what is not understood. */
  function listen(element: HTMLElement, draw: () => void) {
    dialog = element
    const inputOf = (role: string) => element.querySelector<HTMLInputElement>(`[data-role="${role}"]`)!
    const textIn = (role: string) => inputOf(role).value.trim()
    const act = (work: () => unknown) => {
      const refusal = work()
      problem = typeof refusal === 'string' ? refusal : ''
      draw()
    }
    const matchOf = (control: Element) => Number(control.closest<HTMLElement>('[data-match-no]')!.dataset.matchNo)

    // Enter ends a box, or does what stands at the end of its line; "Save" would close all.
    on<HTMLInputElement, 'keydown'>(element, 'keydown', 'input', (input, event) => {
      if (event.key !== 'Enter') return
      event.preventDefault()
      input.blur()
      input.focus()
      input.closest('.finals-bar')?.querySelector<HTMLButtonElement>('.mw-btn--secondary')?.click()
    })
    on(element, 'click', '[data-tab]', ({ dataset }) =>
      act(() => {
        phase = Number(dataset.tab)
      }),
    )
    on<HTMLSelectElement>(element, 'change', '[data-role=waves]', ({ value }) =>
      act(() => {
        waves = WAVES.find((letters) => letters === value)!
      }),
    )
    on(element, 'change', '[data-role=target]', (box) =>
      act(() => {
        const matchNo = Number(box.dataset.side)
        const isUnderstood = setTarget(draft, matchNo, box.value, layoutOf(phase), byes)
        // The box shows what is stored for it, not what was typed.
        box.value = targetText(rowOf(draft, matchNo))
        return isUnderstood || t('finals.setup.badTarget', 'Target not understood: 12, 12B, 12+, 12* or 12-.')
      }),
    )
    on(element, 'change', '[data-match-no] :is([data-role=date], [data-role=time])', async (input) => {
      const [matchNo, { role = '' }] = [matchOf(input), input.dataset]
      const problem = problemOf(input, i18n)
      if (problem) return act(() => problem)
      const value = valueIn(input, locale) as string
      if (role === 'date' && !(await isDayMeant(vm, value))) input.value = input.defaultValue
      else act(() => setMoment(draft, matchNo, { [role]: value }))
    })
    on(element, 'change', '[data-role=len]', (input) =>
      act(() => {
        const len = Math.max(0, Number.parseInt(input.value, 10) || 0)
        input.value = String(len || '')
        setMoment(draft, matchOf(input), { len })
      }),
    )

    const badTime = () =>
      t('finals.setup.badTime', 'Time not understood: use 14:30, or +20 for 20 minutes after the previous round.')
    on(element, 'click', '[data-role=apply-round]', async () => {
      const [date, time, len] = [textIn('round-date'), textIn('round-time'), textIn('round-len')]
      const matches = matchesOf(state, phase).map(([{ FinMatchNo }]) => FinMatchNo)
      const day = date ? resolveDate(date, startDate, (text) => readDay(text, locale)) : null
      if (day === undefined) {
        return act(() => t('finals.setup.badDate', 'Date not understood: use d1, d2… or a date.'))
      }
      if (day && !(await isDayMeant(vm, day))) return
      const moment = { day, time, len: len ? Math.max(0, Number.parseInt(len, 10) || 0) : null }
      act(() => setRound(draft, matches, moment) || badTime())
    })
    on(element, 'click', '[data-role=add-warmup]', () =>
      act(() => {
        const slot = slotOf(draft, phase)
        const time = resolveTime(textIn('warmup-start'))
        if (!slot || !time) return badTime()
        const warmup = {
          ...{ ...slot, time },
          duration: Math.max(0, Number.parseInt(textIn('warmup-length'), 10) || 0),
          targets: textIn('warmup-targets'),
          options: textIn('warmup-note'),
        }
        replaceWarmup(draft, warmup, [warmup])
        for (const role of ['start', 'length', 'targets', 'note']) inputOf(`warmup-${role}`).value = ''
      }),
    )
    on(element, 'click', '[data-role=remove-warmup]', ({ dataset }) =>
      act(() => {
        replaceWarmup(draft, warmupsOf(draft, phase).find(({ time }) => time === dataset.time)!)
      }),
    )
  }

  const title = t('finals.setup.scheduleTitle', 'Targets and times')
  await openFormDialog<object, boolean>({
    i18n,
    isWide: true,
    title: `${title} · ${settings.name}`,
    lock: { i18n, tournamentId, phase: phaseNamed('tournamentData') },
    values: {},
    isChanged: () => changesOf(draft, read) !== undefined,
    listen,
    fields: () => html`
      ${tabs({
        id: 'finals-times',
        label: t('finals.rounds', 'Rounds'),
        tabs: rounds.map((phase) => ({
          id: String(phase),
          label: roundName(namePhase(event.EvFinalFirstPhase, phase), t),
        })),
        selected: String(phase),
      })}
      ${tabPanel('finals-times', String(phase), renderRound())}`,
    async save() {
      const change = changesOf(draft, read)
      if (!change) return true
      const saving = vm.saveService.save(vm.kind(), 'saveSchedule', [tournamentId, event.EvCode, change], {
        label: `${settings.name}: ${title}`,
        shownIn: dialog,
      })
      await storeChange(vm, saving, async () => {
        read = await readSchedule()
        keepOwn(draft, change.rows, read)
      })
      return true
    },
  })
}
