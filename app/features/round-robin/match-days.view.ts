/*
 * Draws and runs the part of the set-up that places rounds on match days. Rendering reads the
 * schedule of the set-up as the organiser has changed it so far. The handlers build a new list of
 * days from it and pass that to vm.change, which draws again, or to vm.note, which does not.
 * Saving looks for missing dates first, then for a clash of rounds, and only then calls
 * vm.saveDays. The matches have to be drawn before anything is rendered here, since their rounds
 * are what is ticked.
 */
import plusIcon from 'lucide-static/icons/plus.svg?raw'
import binIcon from 'lucide-static/icons/trash-2.svg?raw'
import { legOf } from '../../core/engine/round-robin/groups'
import { clashOf, type MatchDay, type MatchDays } from '../../core/engine/round-robin/round-robin'
import { failureText } from '../../core/i18n/failures'
import type { Translator } from '../../core/i18n/i18n'
import { on } from '../../core/ui/dom'
import { dayInput, timeInput } from '../../core/ui/form/fields'
import { valueIn } from '../../core/ui/form/read-fields'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import type { RoundRobinViewModel } from './round-robin.vm'
import { roundsOf, type SetUp } from './set-up'

/** "Leg 2 · R3" in home and away, else "Round 3". */
export function roundLabel(
  round: number,
  { legs, roundsPerLeg }: { legs: number; roundsPerLeg: number },
  { t }: Translator,
) {
  // Any other number of legs, three included, keeps the running number over the whole event.
  if (legs !== 2) return t('roundRobin.setup.roundFull', { n: round }, 'Round {n}')
  const { leg, day } = legOf(round, roundsPerLeg)
  // Past the return above there are exactly two legs, so whatever is not the first is the second.
  const name = leg === 1 ? t('roundRobin.setup.legA', 'Leg 1') : t('roundRobin.setup.legB', 'Leg 2')
  return `${name} · ${t('roundRobin.setup.roundN', { n: day }, 'R{n}')}`
}

/**
 * The index goes into data-day, from which the handlers find the day again: it has to be the
 * position in schedule.days. The names of the fields matter too, for date and time are written
 * back under them.
 */
function renderDay(vm: RoundRobinViewModel, { days }: MatchDays, index: number): Html {
  const { t } = vm.i18n
  const { date, time, rounds } = days[index]!
  const matches = vm.state.matches!
  // Rounds that are ticked on another day. With days of [1, 2] and [3], the first day marks 3 as
  // standing elsewhere. Its box stays usable, and ticking it moves the round here.
  const elsewhere = new Set(days.flatMap((day, other) => (other === index ? [] : day.rounds)))
  const title = t('roundRobin.setup.day', { n: index + 1 }, 'Day {n}')
  const locale = vm.i18n.getLocale()
  // A day can be removed only while there are two or more, so that one is left to fill in.
  return html`
    <fieldset class="pools-day" data-day="${index}">
      <legend><strong>${title}</strong></legend>
      <div class="mw-row">
        ${dayInput({ locale, value: date, attributes: html`name="date" aria-label="${t('roundRobin.setup.date', 'Date')}" data-lock-write` })}
        ${timeInput({ locale, value: time, attributes: html`name="time" aria-label="${t('roundRobin.setup.start', 'Start')}" data-lock-write` })}
        ${days.length > 1 && html`<button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-role="remove-day" aria-label="${t('roundRobin.setup.removeDay', { n: index + 1 }, 'Remove day {n}')}" data-lock-write>${icon(binIcon)}</button>`}
      </div>
      <div class="mw-row">
        ${roundsOf(matches).map(
          (round) => html`
            <label class="mw-chip ${elsewhere.has(round) && 'pools-elsewhere'}"><input type="checkbox" name="round" value="${round}" ${rounds.includes(round) && html`checked`} data-lock-write>${roundLabel(round, matches, vm.i18n)}</label>`,
        )}
      </div>
    </fieldset>`
}

/** Places the rounds on days; all matches of a round begin together. */
export function renderMatchDays(vm: RoundRobinViewModel, { schedule }: SetUp): Html {
  const { t } = vm.i18n
  const placed = new Set(schedule.days.flatMap(({ rounds }) => rounds))
  // Six rounds with 1, 2 and 3 placed leave three open. The count only feeds the warning; saving
  // goes ahead without those rounds.
  const open = roundsOf(vm.state.matches!).filter((round) => !placed.has(round)).length
  // The name serves twice: as the key that is read from the schedule here, and as the key under
  // which the data-schedule handler writes the number back.
  const number = (name: 'length' | 'firstTarget', label: string) => html`
    <label class="mw-field">
      <span class="mw-field__label">${label}</span>
      <input class="mw-input" name="${name}" type="text" inputmode="numeric" value="${schedule[name]}" data-schedule data-lock-write>
    </label>`
  // The options of perMatch have no value attribute, so the select yields their text, "2" or "1",
  // and goes through the same numeric handler as the two text fields.
  return html`
    <p class="mw-muted">${t('roundRobin.setup.daysHint', 'Tick the rounds shot on each day: they follow each other from the start time, one match length apart. Targets are given round by round.')}</p>
    ${schedule.days.map((_, index) => renderDay(vm, schedule, index))}
    <button class="mw-btn mw-btn--secondary pools-add" type="button" data-role="add-day" data-lock-write>${icon(plusIcon)}${t('roundRobin.setup.addDay', 'Add a day')}</button>
    <div class="mw-fields">
      ${number('length', t('roundRobin.setup.length', 'Match length (min)'))}
      ${number('firstTarget', t('roundRobin.setup.firstTarget', 'First target'))}
      <label class="mw-field">
        <span class="mw-field__label">${t('roundRobin.setup.perMatch', 'Targets per match')}</span>
        <select class="mw-input" name="perMatch" data-schedule data-lock-write>
          ${[2, 1].map((count) => html`<option ${count === schedule.perMatch && html`selected`}>${count}</option>`)}
        </select>
      </label>
    </div>
    ${open > 0 && html`<p class="mw-alert mw-alert--warning">${t('roundRobin.setup.unplanned', { n: open }, '{n} round(s) not placed on a day yet.')}</p>`}
    <button class="mw-btn mw-btn--primary pools-add" type="button" data-role="save-days" data-lock-write>${t('roundRobin.setup.saveDays', 'Save the match days')}</button>`
}

export function bindMatchDays(content: HTMLElement, vm: RoundRobinViewModel) {
  const { i18n, toastService } = vm
  const { t } = i18n
  // Read anew at each use: every change puts another schedule object into the set-up, and one that
  // was kept would be out of date.
  const schedule = () => vm.setUp()!.schedule
  const dayOf = (element: Element) => Number(element.closest<HTMLElement>('[data-day]')!.dataset.day)
  // vm.change replaces the schedule as a whole, so the match length and the targets have to be
  // copied along with the new days.
  const changeDays = (days: MatchDay[]) => vm.change({ schedule: { ...schedule(), days } })
  // Gives a new list in which one day differs; it stores nothing by itself.
  const changeDay = (index: number, change: Partial<MatchDay>) =>
    schedule().days.map((day, other) => (other === index ? { ...day, ...change } : day))

  on(content, 'input', '[data-day] :is([name=date], [name=time])', (field) => {
    // What nobody can read counts as missing.
    const days = changeDay(dayOf(field), { [field.name]: valueIn(field, i18n.getLocale()) ?? '' })
    // Noted without drawing, so that the field is not replaced while somebody types in it.
    vm.note({ schedule: { ...schedule(), days } })
  })
  // Keeps a round on one day at most: it is taken off every day, then added to the day of the box
  // if that was ticked. With [1, 2] and [3], ticking 2 on the second day gives [1] and [2, 3].
  // Unticking stops after the first step.
  on(content, 'change', '[data-day] [name=round]', (box) => {
    const round = Number(box.value)
    // Each day is copied here, which is why its rounds can be assigned below without touching the
    // schedule in use.
    const days = schedule().days.map((day) => ({ ...day, rounds: day.rounds.filter((other) => other !== round) }))
    const own = days[dayOf(box)]!
    // Without the comparison, sort would go by text and put round 10 before round 2.
    if (box.checked) own.rounds = [...own.rounds, round].sort((a, b) => a - b)
    changeDays(days)
  })
  // The rounds of the removed day go to no other day; they count as open again.
  on(content, 'click', '[data-role=remove-day]', (button) =>
    changeDays(schedule().days.filter((_, index) => index !== dayOf(button))),
  )
  on(content, 'click', '[data-role=add-day]', () =>
    changeDays([...schedule().days, { date: '', time: '09:00', rounds: [] }]),
  )
  on(content, 'change', '[data-schedule]', (input) => {
    // Gives a whole number of 1 or more: "45.9" becomes 45, while "abc", an empty field and "-3"
    // all become 1.
    const number = Math.max(1, Math.trunc(Number(input.value)) || 0)
    // Shows the number that is really kept, in place of what was typed.
    input.value = String(number)
    vm.change({ schedule: { ...schedule(), [input.name]: number } })
  })
  on(content, 'click', '[data-role=save-days]', async () => {
    // A day without rounds may lack its date, since vm.saveDays leaves such days out.
    const isMissing = schedule().days.some(({ date, time, rounds }) => rounds.length && !(date && time))
    if (isMissing) {
      toastService.error(t('roundRobin.setup.dayMissingDate', 'Give a date and a start time to every day with rounds.'))
      return
    }
    const clash = clashOf(schedule())
    if (clash) {
      const [one, other] = clash.map((round) => roundLabel(round, vm.state.matches!, i18n))
      toastService.error(
        t(
          'roundRobin.setup.clash',
          { one, other },
          '{one} and {other} are at the same time, and every team shoots in both. Give them other days or starts.',
        ),
      )
      return
    }
    // The changed set-up is let go only after the service has answered, so a failure leaves
    // everything as it was entered.
    try {
      await vm.saveDays()
      toastService.success(
        t('roundRobin.setup.daysSaved', 'Match days saved: times and targets are on the matches (Scoring tab).'),
      )
    } catch (error) {
      toastService.error(failureText(error, i18n))
    }
  })
}
