/*
 * Opens the dialog in which the targets, times and warm-ups of one event are edited round by
 * round. `openSchedule` loads the settings and the stored schedule into one `OpenSchedule` object,
 * which the handlers change and the markup is drawn from. A handler works on the draft and then
 * redraws; the store is reached only on saving. What is sent is the difference between the draft
 * and the schedule as it was read, so `read` has to stay untouched while the draft moves on.
 */
import { type FinalsState, matchesOf } from '../../../core/engine/finals/bracket'
import type { BracketDetail } from '../../../core/engine/finals/bracket-detail'
import { namePhase } from '../../../core/engine/finals/phases'
import { isAwaited } from '../../../core/engine/finals/progression'
import { roundName } from '../../../core/engine/finals/round-names'
import { emptySlots } from '../../../core/engine/finals/seeding'
import { bracketPhases } from '../../../core/engine/finals/set-up/match-settings'
import { resolveDate, resolveTime } from '../../../core/engine/finals/set-up/round-times'
import { phaseNamed } from '../../../core/engine/locks/locks'
import { readDay } from '../../../core/i18n/typed'
import { on } from '../../../core/ui/dom'
import { problemOf } from '../../../core/ui/form/check-fields'
import { valueIn } from '../../../core/ui/form/read-fields'
import { html } from '../../../core/ui/html'
import { openFormDialog } from '../../../core/ui/modal/form-dialog'
import { tabPanel, tabs } from '../../../core/ui/tabs'
import type { FinalsViewModel } from '../finals.vm'
import { isDayMeant } from './competition-days'
import { layoutOf, type OpenSchedule, renderRound, WAVES } from './schedule.view'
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

/** The sides in which nobody will stand. */
function byesIn(bracket: FinalsState, { event }: BracketDetail, entrants?: number) {
  // Without `EvShootOff` the empty sides are worked out from the seeding and the expected number
  // of entrants; otherwise the sides of the bracket itself decide.
  if (!event.EvShootOff) return emptySlots(event, bracket.grids, { entrants })
  const sides = bracketPhases(event.EvFinalFirstPhase).flatMap((phase) => matchesOf(bracket, phase).flat())
  // A missing athlete alone does not make a bye: a side that is still awaited stays out of the
  // set.
  const empty = sides.filter(({ FinAthlete, FinMatchNo }) => !FinAthlete && !isAwaited(bracket, FinMatchNo))
  return new Set(empty.map(({ FinMatchNo }) => FinMatchNo))
}

/** Lets the controls change the draft, each answering what is not understood. */
function listen(
  vm: FinalsViewModel,
  schedule: OpenSchedule,
  startDate: string,
  element: HTMLElement,
  draw: () => void,
) {
  const { i18n } = vm
  const { t } = i18n
  const locale = i18n.getLocale()
  const { bracket, byes, draft } = schedule
  const inputOf = (role: string) => element.querySelector<HTMLInputElement>(`[data-role="${role}"]`)!
  const textIn = (role: string) => inputOf(role).value.trim()
  // Work reports a problem by returning its text. Any other result, also `false` or nothing,
  // clears the message of the previous action.
  const act = (work: () => unknown) => {
    const refusal = work()
    schedule.problem = typeof refusal === 'string' ? refusal : ''
    draw()
  }
  // The row carries the number of the first side only; `setMoment` writes to both sides of the
  // match.
  const matchOf = (control: Element) => Number(control.closest<HTMLElement>('[data-match-no]')!.dataset.matchNo)

  // Enter ends a box, or does what stands at the end of its line; "Save" would close all.
  on<HTMLInputElement, 'keydown'>(element, 'keydown', 'input', (input, event) => {
    if (event.key !== 'Enter') return
    event.preventDefault()
    // Leaving the box makes the browser send its pending change event, so the draft has the typed
    // value before the button is clicked. A box in the table stands in no bar, and there nothing
    // is clicked.
    input.blur()
    input.focus()
    input.closest('.finals-bar')?.querySelector<HTMLButtonElement>('.mw-btn--secondary')?.click()
  })
  on(element, 'click', '[data-tab]', ({ dataset }) =>
    act(() => {
      schedule.phase = Number(dataset.tab)
    }),
  )
  on<HTMLSelectElement>(element, 'change', '[data-role=waves]', ({ value }) =>
    act(() => {
      // The lookup turns the plain string back into one of the allowed values; the options are
      // drawn from the same list, so one is found.
      schedule.waves = WAVES.find((letters) => letters === value)!
    }),
  )
  on(element, 'change', '[data-role=target]', (box) =>
    act(() => {
      const matchNo = Number(box.dataset.side)
      const isUnderstood = setTarget(draft, matchNo, box.value, layoutOf(schedule), byes)
      // The box shows what is stored for it, not what was typed.
      box.value = targetText(rowOf(draft, matchNo))
      // `true` clears the message. On `false` the draft was left alone, so the box has gone back
      // to its earlier target; "12b" would now read "12B".
      return isUnderstood || t('finals.setup.badTarget', 'Target not understood: 12, 12B, 12+, 12* or 12-.')
    }),
  )
  on(element, 'change', '[data-match-no] :is([data-role=date], [data-role=time])', async (input) => {
    // Taken before anything is awaited, while the box still stands in its row.
    const [matchNo, { role = '' }] = [matchOf(input), input.dataset]
    const problem = problemOf(input, i18n)
    if (problem) return act(() => problem)
    const value = valueIn(input, locale) as string
    // Only a date is asked about. If the answer is no, the box returns to the value it was drawn
    // with and the draft stays as it is.
    if (role === 'date' && !(await isDayMeant(vm, value))) input.value = input.defaultValue
    else act(() => setMoment(draft, matchNo, { [role]: value }))
  })
  on(element, 'change', '[data-role=len]', (input) =>
    act(() => {
      // "20 min" gives 20, while "-5" and "abc" give 0, which the box shows as empty.
      const len = Math.max(0, Number.parseInt(input.value, 10) || 0)
      input.value = String(len || '')
      setMoment(draft, matchOf(input), { len })
    }),
  )

  const badTime = () =>
    t('finals.setup.badTime', 'Time not understood: use 14:30, or +20 for 20 minutes after the previous round.')
  on(element, 'click', '[data-role=apply-round]', async () => {
    const [date, time, len] = [textIn('round-date'), textIn('round-time'), textIn('round-len')]
    const matches = matchesOf(bracket, schedule.phase).map(([{ FinMatchNo }]) => FinMatchNo)
    // An empty box gives null, which lets matches keep the day they have; undefined stands for
    // text that was not understood.
    const day = date ? resolveDate(date, startDate, (text) => readDay(text, locale)) : null
    if (day === undefined) {
      return act(() => t('finals.setup.badDate', 'Date not understood: use d1, d2… or a date.'))
    }
    // A day that is not confirmed stops the whole action, so time and length are not applied
    // either.
    if (day && !(await isDayMeant(vm, day))) return
    // An empty length keeps that of each match, but a typed "0" sets it to 0.
    const moment = { day, time, len: len ? Math.max(0, Number.parseInt(len, 10) || 0) : null }
    act(() => setRound(draft, matches, moment) || badTime())
  })
  on(element, 'click', '[data-role=add-warmup]', () =>
    act(() => {
      const slot = slotOf(draft, schedule.phase)
      const time = resolveTime(textIn('warmup-start'))
      // A warm-up is tied to the day and time of its round, so it is refused until the round has
      // both.
      if (!slot || !time) return badTime()
      const warmup = {
        ...slot,
        time,
        duration: Math.max(0, Number.parseInt(textIn('warmup-length'), 10) || 0),
        targets: textIn('warmup-targets'),
        options: textIn('warmup-note'),
      }
      // Passed both as the one to go and the one to add: a second warm-up at 14:00 before the same
      // round replaces the first instead of standing beside it.
      replaceWarmup(draft, warmup, [warmup])
      // Reached only on success, so refused input stays in the boxes to be corrected.
      for (const role of ['start', 'length', 'targets', 'note']) inputOf(`warmup-${role}`).value = ''
    }),
  )
  on(element, 'click', '[data-role=remove-warmup]', ({ dataset }) =>
    act(() => {
      replaceWarmup(draft, warmupsOf(draft, schedule.phase).find(({ time }) => time === dataset.time)!)
    }),
  )
}

/** Places the matches of the open event on targets and in time, round by round, with the warm-ups before them. */
export async function openSchedule(vm: FinalsViewModel, detail: BracketDetail) {
  const { event, startDate } = detail
  const { i18n, tournamentId } = vm
  const { t } = i18n
  const service = vm.repositories.create(vm.kind())
  const readSchedule = () => service.schedule(tournamentId, event.EvCode)
  const [settings, read] = await Promise.all([service.settings(tournamentId, event.EvCode), readSchedule()])
  const bracket = vm.brackets().get(event.EvCode)!
  // Rounds without matches get no tab; the first one left is shown at the start.
  const rounds = bracketPhases(event.EvFinalFirstPhase).filter((phase) => matchesOf(bracket, phase).length)
  // `read` and `draft` start from the same rows. That works because the draft functions put new
  // arrays and rows in place and never write into the old ones.
  const schedule: OpenSchedule = {
    settings,
    bracket,
    byes: byesIn(bracket, detail, settings.expected),
    read,
    draft: draftSchedule(read),
    phase: rounds[0] ?? 0,
    waves: 'AB',
    problem: '',
  }
  let dialog: HTMLElement

  const title = t('finals.setup.scheduleTitle', 'Targets and times')
  await openFormDialog<object, boolean>({
    i18n,
    isWide: true,
    title: `${title} · ${settings.name}`,
    lock: { i18n, tournamentId, phase: phaseNamed('tournamentData') },
    values: {},
    // Compares values, so a target typed and then typed back counts as unchanged. Once a warm-up
    // was added or removed, the draft counts as changed.
    isChanged: () => changesOf(schedule.draft, schedule.read) !== undefined,
    listen(element, draw) {
      dialog = element
      listen(vm, schedule, startDate, element, draw)
    },
    fields: () => html`
      ${tabs({
        id: 'finals-times',
        label: t('finals.rounds', 'Rounds'),
        tabs: rounds.map((phase) => ({
          id: String(phase),
          label: roundName(namePhase(event.EvFinalFirstPhase, phase), t),
        })),
        selected: String(schedule.phase),
      })}
      ${tabPanel('finals-times', String(schedule.phase), renderRound(vm, schedule))}`,
    async save() {
      const change = changesOf(schedule.draft, schedule.read)
      if (!change) return true
      const saving = vm.saveService.save(vm.kind(), 'saveSchedule', [tournamentId, event.EvCode, change], {
        label: `${settings.name}: ${title}`,
        shownIn: dialog,
      })
      // The callback reads the stored schedule again and lays the own rows over it. `read` must be
      // renewed along with the draft, or the next comparison would start from outdated values.
      await storeChange(vm, saving, async () => {
        schedule.read = await readSchedule()
        keepOwn(schedule.draft, change.rows, schedule.read)
      })
      return true
    },
  })
}
