/*
 * Shows and edits the days, clubs, match length and bonus points of a Division 1 competition. The
 * view model loads the division with its tournament and says how each unsaved change alters what
 * is shown. Rendering draws from that state, and the handlers read the changed field, check or
 * normalise it, and pass it to the save service together with the value it had before. A stored
 * answer replaces the division on the screen; a refusal shows a message, refreshes the state and
 * takes the typed text back. Pasted club lists go straight to the division's service instead.
 */
import { emptyState } from '../../core/ui/empty-state'
import { problemOf } from '../../core/ui/form/check-fields'
import { dayInput, timeInput } from '../../core/ui/form/fields'
import { valueIn } from '../../core/ui/form/read-fields'
import { renderIcon } from '../../core/ui/icons/icons'
import './division-1.css'
import { D1_DEFAULT_MATCH_LENGTH } from '../../core/engine/division-1/division-1'
import type { D1Settings, Division1 } from '../../core/engine/division-1/division-1.store'
import { isCoded } from '../../core/errors'
import { failureText } from '../../core/i18n/failures'
import { joinFields } from '../../core/records'
import { competitionPage } from '../../core/ui/competition-page'
import { followCompetition } from '../../core/ui/competition-screen'
import { find, on, redraw } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import type { ServiceLocator } from '../../core/ui/services'

const MINUTES_A_DAY = 24 * 60

/** The division with what is not stored yet. */
const changed = (division: Division1 | undefined, change: (shown: Division1) => Partial<Division1>) => ({
  division: division && { ...division, ...change(division) },
})

/**
 * Returns a new list in which items whose property equals the value are copied with the change
 * merged in. The others stay the same objects, and the input is not altered. If nothing matches,
 * the result has the same content.
 */
const withItem = <Item, Name extends keyof Item>(
  items: readonly Item[],
  name: Name,
  value: Item[Name],
  change: (item: Item) => Partial<Item>,
) => items.map((item) => (item[name] === value ? { ...item, ...change(item) } : item))

export async function createViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const service = locator.get('repositoryFactory').create('fftaD1')
  const competition = await followCompetition(
    locator,
    async (tournamentId) => {
      // Both requests run at the same time. A tournament that is not a Division 1 is an expected
      // answer and leaves the division undefined, which the screen explains; any other error makes
      // the loading fail.
      const [tournament, division] = await Promise.all([
        tournamentService.getTournamentById(tournamentId),
        service.config(tournamentId).catch((error) => {
          if (isCoded(error, 'NOT_D1')) return undefined
          throw error
        }),
      ])
      return { tournament, division }
    },
    {
      unsaved: {
        fftaD1: {
          // A different code clears the name, because the name in the state belongs to the club
          // before it. The same code changes nothing, so its name stays visible.
          assignTeam: ({ division }, _tournamentId, { event, pos, club }) =>
            changed(division, ({ events }) => ({
              events: withItem(events, 'code', event, ({ teams }) => ({
                teams: withItem(teams, 'pos', pos, (team) => (team.code === club ? {} : { code: club, name: '' })),
              })),
            })),
          // The earlier values in was are stripped, so that they do not end up in the day that is
          // shown. Fields missing from the change keep their value, so a change with just a day
          // number alters nothing here.
          saveDay: ({ division }, _tournamentId, { was: _was, ...change }) =>
            changed(division, ({ days }) => ({ days: withItem(days, 'day', change.day, () => change) })),
          // A bonus change holds a single size and place, such as { 16: { 3: 5 } }. A plain spread
          // would put that in place of the whole bonus table, so the fields are joined instead.
          saveSettings: ({ division }, _tournamentId, { was: _was, ...settings }) =>
            changed(division, (shown) => joinFields({ ...shown }, { ...settings })),
        },
      },
    },
  )
  // The service is handed on because filling the places from a list calls it directly. Without a
  // competition, the result is falsy and there is no view model.
  return competition && { ...competition, service }
}
type ViewModel = NonNullable<Awaited<ReturnType<typeof createViewModel>>>

/**
 * The names date, time and place are also the property names of a day: the change handler uses
 * them as keys, so renaming an input changes what is saved.
 */
function renderDays({ i18n }: ViewModel, { matchLength, days }: Division1) {
  const { t } = i18n
  const locale = i18n.getLocale()
  return html`
  <section class="mw-card">
    <h2 class="mw-card__title">${t('d1.days', 'Days')}</h2>
    <p class="mw-muted">${t('d1.daysHelp', 'With a date and a start time, the rounds of the day are scheduled one match length apart, as in Ianseo.')}</p>
    <label class="mw-field d1-length">
      <span class="mw-field__label">${t('d1.matchLength', 'Team match length (min)')}</span>
      <input class="mw-input" name="matchLength" inputmode="numeric" value="${matchLength}" data-lock-write>
    </label>
    ${days.map(
      ({ day, date, time, place }) => html`
        <fieldset class="d1-day" data-day="${day}">
          <legend><strong>${t('d1.dayN', { n: day }, 'Day {n}')}</strong></legend>
          ${dayInput({ locale, value: date, attributes: html`name="date" aria-label="${t('d1.date', 'Date')}" data-lock-write` })}
          ${timeInput({ locale, value: time, attributes: html`name="time" aria-label="${t('d1.start', 'Start')}" data-lock-write` })}
          <input class="mw-input" name="place" value="${place}" placeholder="${t('d1.place', 'Host club / place')}" aria-label="${t('d1.place', 'Host club / place')}" data-lock-write>
        </fieldset>`,
    )}
  </section>`
}

/**
 * The event code on each section and the position on each input tell the handlers which place was
 * changed. The drawn value also serves as the input's default value, from which a refused code is
 * restored.
 */
const renderClubs = ({ i18n: { t } }: ViewModel, { events }: Division1) => html`
  <section class="mw-card">
    <h2 class="mw-card__title">${t('d1.teams', 'Clubs in competition')}</h2>
    <p class="mw-muted">${t('d1.teamsHelp', 'The club code (licence base) in each place; the club joins the first round-robin level in that place. Pasting a list fills the places in order.')}</p>
    ${!events.length && html`<p>${t('d1.noEvents', 'No Division 1 team event in this tournament.')}</p>`}
    <div class="mw-grid">
      ${events.map(
        ({ code, name, teams }) => html`
          <section class="mw-stack" data-event="${code}" data-key="${code}">
            <h3>${code} · ${name}</h3>
            <ol class="d1-places">
              ${teams.map(
                (team) => html`
                  <li>
                    <span class="mw-num">${team.pos}</span>
                    <input class="mw-input" name="club" data-pos="${team.pos}" value="${team.code}" aria-label="${t('d1.placeN', { n: team.pos }, 'Place {n}')}" data-lock-write>
                    <span title="${team.name}">${team.name}</span>
                  </li>`,
              )}
            </ol>
            <textarea class="mw-input" name="clubs" rows="3" placeholder="${t('d1.pasteList', 'Paste the club codes, in order')}" aria-label="${t('d1.pasteList', 'Paste the club codes, in order')}" data-lock-write></textarea>
            <button class="mw-btn mw-btn--secondary" type="button" data-role="fill" data-lock-write>${t('d1.applyList', 'Fill the places')}</button>
          </section>`,
      )}
    </div>
  </section>`

/**
 * The sizes and places are numeric keys, which JavaScript lists in ascending order, so the fields
 * appear by final place without sorting.
 */
const renderBonus = ({ i18n: { t } }: ViewModel, { bonus }: Division1) => html`
  <section class="mw-card">
    <h2 class="mw-card__title">${t('d1.bonus', 'Bonus points')}</h2>
    <p class="mw-muted">${t('d1.bonusHelp', 'Points given by final place, for events of 16 and of 8 clubs. They are kept for Ianseo, which adds them up: no table here counts them.')}</p>
    ${Object.entries(bonus).map(
      ([size, points]) => html`
        <fieldset class="d1-bonus" data-size="${size}">
          <legend><strong>${t('d1.bonusSize', { n: size }, '{n} {n|club|clubs}')}</strong></legend>
          ${Object.entries(points).map(
            ([place, value]) => html`
              <label><span class="mw-muted">${place}</span><input class="mw-input" name="bonus" data-place="${place}" inputmode="numeric" value="${value}" data-lock-write></label>`,
          )}
        </fieldset>`,
    )}
  </section>`

function renderContent(vm: ViewModel): Html {
  const { division } = vm.state
  // The division is undefined when the tournament answered NOT_D1. The sections below need a
  // division, so this check must come first.
  if (!division) {
    return emptyState({
      icon: renderIcon('round-robin'),
      title: vm.i18n.t('d1.notD1', 'This screen is for Division 1 tournaments (FFTA rule set).'),
    })
  }
  return html`
    ${renderDays(vm, division)}
    ${renderClubs(vm, division)}
    ${division.subRule === 'SetFRD12026' && renderBonus(vm, division)}`
}

/**
 * The data-role on the wrapper is what bind looks for. Later redraws replace its content and leave
 * the page heading alone.
 */
export function render(vm: ViewModel): Html {
  const { t } = vm.i18n
  return competitionPage(
    vm,
    {
      title: t('d1.title', 'Division 1'),
      lead: t(
        'd1.lead',
        'Clubs, days and match length of the Division 1. Saved as Ianseo saves them, so the competition opens the same way in Ianseo.',
      ),
      phase: 'tournamentData',
      actions: html`<a class="mw-btn mw-btn--secondary" href="#/round-robin">${t('d1.back', 'Back to pool play')}</a>`,
    },
    html`<div class="mw-stack" data-role="content">${renderContent(vm)}</div>`,
  )
}

/** Each field is saved as soon as it is left. */
export function bind(container: HTMLElement, vm: ViewModel) {
  const { i18n, toastService, saveService, tournamentId, service } = vm
  const { t } = i18n
  const content = find(container, 'content')
  const draw = () => redraw(content, renderContent(vm))

  /** Shows what is stored in place of what was refused. */
  function takeBack(field: HTMLInputElement) {
    // The default value is the value attribute from the drawing, not the last text typed.
    field.value = field.defaultValue
  }

  // The number of scheduled rounds is split off, so that it does not become part of the division
  // in the state. If it is 0 or absent, the plain message appears; with 7, the message says that 7
  // rounds are scheduled.
  function show({ scheduled, ...division }: Division1 & { scheduled?: number }, stored: string) {
    vm.show({ division })
    const timed = scheduled && t('d1.scheduled', { n: scheduled }, '{n} {n|round|rounds} scheduled.')
    toastService.success(timed || stored)
  }
  async function refuse(error: unknown) {
    toastService.error(
      isCoded(error, 'CLUB_NOT_FOUND')
        ? t('d1.clubNotFound', 'Club not found in the licence base: check the code.')
        : failureText(error, i18n),
    )
    // The refresh comes after the message and brings the state back in line with what is stored,
    // for a save may have been refused after part of it was done.
    await vm.refresh()
  }

  /** What was typed in a field; the screen says itself why it was refused. */
  const typedIn = (field: HTMLInputElement, stored: string) => {
    // The text is remembered now, because the answer comes later and the field may have changed by
    // then. It labels the save and decides whether a refusal may reset the field.
    const typed = field.value
    return {
      options: { label: typed, shownIn: container, onStored: (division: Division1) => show(division, stored) },
      async refuse(error: unknown) {
        // This calls the function of the outer scope, not the method itself: a method's short name
        // is not a variable inside its body.
        await refuse(error)
        // By now, somebody may be typing there again.
        if (field.value === typed) takeBack(field)
      },
    }
  }

  /** A club at a place with results takes them over from the one before. */
  function mayReplace(code: string) {
    // Gives true at once when no match has been shot, otherwise a promise of the user's answer.
    // Callers must therefore await it, as an unawaited promise would count as a yes.
    const event = vm.state.division!.events.find((event) => event.code === code)!
    if (!event.shotMatches) return true
    return openConfirmDialog({
      i18n,
      title: event.name,
      message: t(
        'd1.confirmClub',
        { n: event.shotMatches },
        'Matches already entered: {n}. A new club takes over the results of the club before it.',
      ),
      confirmLabel: t('d1.replace', 'Replace'),
      danger: true,
    })
  }

  const codeOf = (element: Element) => element.closest<HTMLElement>('[data-event]')!.dataset.event!

  on(content, 'change', '[name=club]', async (field) => {
    // The place, the earlier code and the typed text are all read before the question is asked,
    // since a redraw while the dialog is open could change the field.
    const place = { event: codeOf(field), pos: Number(field.dataset.pos), club: field.value.trim() }
    const was = { club: field.defaultValue }
    const { options, refuse } = typedIn(field, t('d1.teamSaved', 'Club saved.'))
    // Saying no restores the earlier code, and nothing is sent.
    if (!(await mayReplace(place.event))) return takeBack(field)
    saveService.save('fftaD1', 'assignTeam', [tournamentId, { ...place, was }], options).catch(refuse)
  })
  on(content, 'click', '[data-role=fill]', async (button) => {
    const event = codeOf(button)
    const area = button.closest('[data-event]')!.querySelector('textarea')!
    // The blank check comes first, so an empty list raises no question. Blank or declined, the
    // text area is left as it is.
    if (!area.value.trim() || !(await mayReplace(event))) return
    try {
      const division = await service.assignTeams(tournamentId, { event, clubs: area.value })
      // The list is cleared only after success; when a code is refused, it remains there to be
      // corrected.
      area.value = ''
      show(division, t('d1.teamsSaved', 'Clubs saved.'))
    } catch (error) {
      // The clubs before the unknown one are placed.
      await refuse(error)
    }
  })

  on(content, 'change', '[data-day] [name]', (field) => {
    // An invalid entry is reported and reset before anything is saved.
    const problem = problemOf(field, i18n)
    if (problem) {
      toastService.error(problem)
      return takeBack(field)
    }
    const day = Number(field.closest<HTMLElement>('[data-day]')!.dataset.day)
    const name = field.name as 'date' | 'time' | 'place'
    const change = { [name]: valueIn(field, i18n.getLocale()) as string }
    // This relies on the days being in order and numbered from 1: day 2 is found at index 1. The
    // earlier value is taken from the state, under the same key as the new one.
    const was = { [name]: vm.state.division!.days[day - 1]![name] }
    const { options, refuse } = typedIn(field, t('d1.daySaved', 'Day saved.'))
    saveService.save('fftaD1', 'saveDay', [tournamentId, { day, ...change, was }], options).catch(refuse)
  })

  // Shared by the match length and the bonus points. Both arguments must have the same shape, so
  // that the earlier value can be matched to the new one.
  const saveSettings = (field: HTMLInputElement, settings: D1Settings, was: D1Settings) => {
    const { options, refuse } = typedIn(field, t('d1.settingsSaved', 'Saved.'))
    saveService.save('fftaD1', 'saveSettings', [tournamentId, { ...settings, was }], options).catch(refuse)
  }
  on(content, 'change', '[name=matchLength]', (input) => {
    // Decimals are cut off, so '90.7' gives 90. An empty field, a text or 0 falls back to the
    // default length.
    const matchLength = Math.trunc(Number(input.value)) || D1_DEFAULT_MATCH_LENGTH
    // A barcode reader has typed a licence.
    if (matchLength > MINUTES_A_DAY) return takeBack(input)
    // The earlier length is read before the save starts, because the unsaved change may already
    // show the new one in the state.
    const { matchLength: before, days } = vm.state.division!
    // The field gets the normalised number before saveSettings, which reads it again as the label
    // and for the comparison after a refusal.
    input.value = String(matchLength)
    saveSettings(input, { matchLength }, { matchLength: before })
    // The days that have their times already follow the new length.
    for (const { day } of days.filter(({ date, time }) => date && time)) {
      const options = {
        label: t('d1.dayN', { n: day }, 'Day {n}'),
        // Updates the screen without a message of its own, so one new length does not raise a
        // message for each day.
        onStored: (division: Division1) => vm.show({ division }),
      }
      // Just the day number is sent: the date, time and place have not changed. Days lacking a
      // date or a time were filtered out above.
      saveService.save('fftaD1', 'saveDay', [tournamentId, { day }], options)
    }
  })
  on(content, 'change', '[name=bonus]', (input) => {
    const [size, place] = [Number(input.closest<HTMLElement>('[data-size]')!.dataset.size), Number(input.dataset.place)]
    // Builds the nested form of one bonus value: 5 points for place 3 of size 16 become { bonus: {
    // 16: { 3: 5 } } }. The new and the earlier value both pass through it and so have the same
    // shape.
    const points = (value: number) => ({ bonus: { [size]: { [place]: value } } })
    // '4.8' becomes 4, while '-3', an empty field and a text become 0. The result is written back,
    // so that the field shows what is saved.
    const typed = Math.max(0, Math.trunc(Number(input.value)) || 0)
    input.value = String(typed)
    saveSettings(input, points(typed), points(vm.state.division!.bonus[size]![place]!))
  })

  vm.onChange(container, draw)
  vm.follow(container)
}
