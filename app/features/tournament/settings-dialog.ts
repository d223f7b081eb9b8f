/*
 * Opens the form for a competition's general settings and saves what the user changed in it.
 * `fieldsOf` lays out the fields, the `change` hook keeps dependent ones in step, and `problemsIn`
 * checks the changes before `save` sends them. Two copies of the stored values are kept: `shown`
 * stays as it was on opening and tells what has changed, while `seen` is brought up to date after
 * a conflict and goes along with each save. The preference for scoring with devices is stored by a
 * call of its own.
 */
import { dayOf } from '../../core/days'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { isCoded } from '../../core/errors'
import { changedMeanwhile } from '../../core/i18n/failures'
import type { I18n } from '../../core/i18n/i18n'
import { writeDay } from '../../core/i18n/typed'
import { guessOffset } from '../../core/timezone'
import { on } from '../../core/ui/dom'
import type { Option } from '../../core/ui/form/combobox'
import { checkField, dayField, selectField, textField } from '../../core/ui/form/fields'
import { type Form, fieldErrors } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import { createLogosForm } from './logos.view'
import { changedSettings, lastDayFrom, refusedSettings, type Settings, SHORT_NAME_LENGTH, settingsOf } from './settings'
import type { TournamentViewModel } from './tournament.vm'
import { charsets, PAPERS, printLanguages } from './tournament-texts'

/**
 * Each name becomes the element id `settings-<name>`, by which the dialog finds the section to
 * start in.
 */
export type SettingsSection = 'identity' | 'organizer' | 'place' | 'localization' | 'print' | 'rules' | 'branding'

/** What the dialog changes: the competition's own row, and a preference. */
type Values = Settings & { useScorekeeper: boolean }

/** What is stored stays a choice, also where another version of Ianseo has stored it. */
const withStored = (choices: readonly Option[], value: string) =>
  choices.some((choice) => choice.value === value) ? choices : [...choices, { value, label: value }]

/** In which language the documents are printed. */
const section = (id: SettingsSection, title: string, content: Html) => html`
  <section class="tournament-settings" id="settings-${id}">
    <h3>${title}</h3>
    ${content}
  </section>`

/**
 * `form` carries what is typed now, `shown` what was stored on opening. The latter keeps a stored
 * choice on offer after the user has picked another.
 */
function fieldsOf(form: Form<Values>, { i18n, state }: TournamentViewModel, shown: Settings): Html {
  const { t } = i18n
  // These are shown as plain text, not as fields, so this dialog cannot change them.
  const { ToLocRule, ToTypeName, ToTypeSubRule, ToCountry } = state.tournament
  const limit = (length: number) => html`maxlength="${length}"`
  // The code may be as long as the stored one when that exceeds 8: a stored code of 10 characters
  // gets a limit of 10. The club field refers to the list `settings-clubs`, which `suggestClubs`
  // adds later; until then it is an ordinary text field.
  return html`
    ${section(
      'identity',
      t('tournament.infos.identity', 'Identity'),
      html`
        <div class="mw-fields">
          ${textField(form, 'ToName', t('tournament.infos.name', 'Name'), { isWide: true })}
          ${textField(form, 'ToNameShort', t('tournament.infos.nameShort', 'Short name'), {
            attributes: html`${limit(SHORT_NAME_LENGTH)} placeholder="${form.values.ToName.slice(0, SHORT_NAME_LENGTH)}"`,
          })}
          ${textField(form, 'ToCode', t('tournament.infos.code', 'Competition code'), {
            hint: t('tournament.infos.codeHint', 'Up to 8 letters and digits'),
            attributes: html`${limit(Math.max(8, shown.ToCode.length))} autocapitalize="characters" spellcheck="false"`,
          })}
          ${dayField(form, 'ToWhenFrom', t('tournament.infos.from', 'From'))}
          ${dayField(form, 'ToWhenTo', t('tournament.infos.to', 'To'))}
        </div>`,
    )}
    ${section(
      'organizer',
      t('tournament.infos.organizer', 'Organizer'),
      html`
        <div class="mw-fields">
          ${textField(form, 'ToComDescr', t('tournament.infos.club', 'Organizing club'), {
            isWide: true,
            attributes: html`list="settings-clubs"`,
          })}
          ${textField(form, 'ToCommitee', t('tournament.infos.clubCode', 'Club code'), { attributes: limit(10) })}
          ${textField(form, 'ToIocCode', t('tournament.infos.lookup', 'Licence database'), {
            attributes: html`${limit(5)} placeholder="FRA" autocapitalize="characters"`,
          })}
        </div>`,
    )}
    ${section(
      'place',
      t('tournament.infos.place', 'Venue'),
      html`
        <div class="mw-fields">
          ${textField(form, 'ToWhere', t('tournament.infos.where', 'Venue'))}
          ${textField(form, 'ToVenue', t('tournament.infos.town', 'Town'))}
        </div>`,
    )}
    ${section(
      'localization',
      t('tournaments.settingsModal.localization', 'Localization'),
      html`
        <div class="mw-fields">
          ${textField(form, 'ToTimeZone', t('tournaments.form.timezone', 'Timezone'), {
            attributes: html`placeholder="${guessOffset()}"`,
          })}
          ${textField(form, 'ToCurrency', t('tournaments.form.currency', 'Currency'), {
            attributes: html`placeholder="EUR" autocapitalize="characters"`,
          })}
          ${selectField(form, 'ToPrintLang', t('tournaments.form.printLanguage', 'Print language'), {
            choices: withStored(printLanguages(i18n), shown.ToPrintLang),
          })}
          <div class="mw-field">
            <span class="mw-field__label">${t('tournaments.form.country', 'Country')}</span>
            <span class="tournament-fixed">${ToCountry || '—'}</span>
          </div>
        </div>`,
    )}
    ${section(
      'print',
      t('tournament.infos.print', 'Printing and scoring'),
      html`
        <div class="mw-fields">
          ${selectField(form, 'ToPrintPaper', t('tournament.infos.paper', 'Paper size'), {
            choices: withStored(PAPERS, shown.ToPrintPaper),
          })}
          ${selectField(form, 'ToPrintChars', t('tournament.infos.charset', 'Character set'), {
            choices: withStored(charsets(i18n), shown.ToPrintChars),
          })}
        </div>
        ${checkField(form, 'useScorekeeper', t('tournament.infos.isk', 'Scoring with devices'))}
        <div>
          ${checkField(form, 'ToIsORIS', t('tournament.infos.oris', 'ORIS compliance'))}
          <p class="mw-field__hint">${t('tournament.infos.orisHint', 'Every printout follows the ORIS (Olympic) layout.')}</p>
        </div>
      `,
    )}
    ${section(
      'rules',
      t('tournaments.settingsModal.rules', 'Rule set'),
      html`<p>${
        [ToLocRule, ToTypeName, ToTypeSubRule]
          .map((text) => text.trim())
          .filter(Boolean)
          .join(' · ') || '-'
      }</p>`,
    )}`
}

/**
 * Holds a key for each changed setting alone; an emptied field is present with an empty text.
 */
type Changes = Partial<Record<keyof Settings, string>>

/** What is wrong with the changes, below the fields that they were made in. */
function problemsIn(changed: Changes, { ToWhenFrom, ToWhenTo }: Settings, { t }: I18n) {
  // Sees the changes alone, so an odd value that was already stored does not keep the user from
  // saving something else.
  const { code, missing } = refusedSettings(changed)
  // The order of the days matters once either was changed. The full values are needed for it, as
  // the other day may be untouched and thus not among the changes.
  const isReversed = (changed.ToWhenFrom || changed.ToWhenTo) && ToWhenTo && ToWhenTo < ToWhenFrom
  // Later spreads win: a code that is refused shows its own message even if it is also listed as
  // missing. No problems give an empty object.
  return {
    ...(isReversed && { ToWhenTo: t('tournament.checks.dates', 'Tournament end date is before the start date.') }),
    ...Object.fromEntries(missing.map((name) => [name, t('form.errors.missing', 'Fill this in.')])),
    ...(code && { ToCode: t('tournaments.errors.invalidCode', 'A code has 1 to 8 letters or digits.') }),
  }
}

/** What the fields show for a stored value. */
function shownAs(name: string, stored: unknown, i18n: I18n): string {
  const text = String(stored ?? '').trim()
  // Fields outside these three have no choices, and their stored text is shown as it is.
  const choices = { ToPrintPaper: PAPERS, ToPrintChars: charsets(i18n), ToPrintLang: printLanguages(i18n) }[name]
  // The name decides, so that a text which merely looks like a day is not rewritten in another
  // field.
  const day = name.startsWith('ToWhen') && dayOf(text)
  if (day) return writeDay(day, i18n.getLocale())
  // A stored value that is not among the choices is shown raw.
  return choices?.find(({ value }) => value === text)?.label ?? text
}

/** Says below each field what somebody else has stored there meanwhile. */
const conflictsIn = (stored: object, i18n: I18n) =>
  fieldErrors(
    Object.fromEntries(
      Object.entries(stored).map(([name, value]) => [name, changedMeanwhile(shownAs(name, value, i18n), i18n)]),
    ),
  )

/** Offers the clubs of the licence base for the organiser. */
async function suggestClubs({ tournamentService }: TournamentViewModel, dialog: HTMLElement) {
  const clubs = await tournamentService.listOrganizerHints()
  const list = document.createElement('datalist')
  // Has to match the `list` attribute of the organiser field in `fieldsOf`.
  list.id = 'settings-clubs'
  list.innerHTML =
    html`${clubs.map(({ LueCoDescr, LueCountry }) => html`<option value="${LueCoDescr}">${LueCountry}</option>`)}`.toString()
  dialog.append(list)
  // Handed back so that the `change` hook can find the code of the club that was picked.
  return clubs
}

/** Changes who the competition is, where it takes place and how it is printed. Only what was changed is saved. */
export async function openSettings(vm: TournamentViewModel, startIn: SettingsSection = 'identity') {
  const { i18n, state } = vm
  const { t } = i18n
  // The base for finding changes for as long as the dialog is open. It is not updated after a
  // conflict, so what the user typed still counts as changed when they save again.
  const shown = settingsOf(state.tournament)
  const hadDevices = vm.preferences().useScorekeeper === '1'
  /** The values that the user has seen stored. */
  const seen: Record<string, unknown> = { ...state.tournament }
  const logos = createLogosForm(vm)
  /** As it follows from the first day, unless the user types another. */
  let lastDay = shown.ToWhenTo
  /** The beginning of the name, unless the user types another. */
  let shortName = shown.ToName.slice(0, SHORT_NAME_LENGTH)
  // Set by `listen`, and passed by `save` as the place where its calls show their outcome.
  let dialog: HTMLElement
  // Undefined until the clubs are asked for, an empty array while they load, then the list.
  let clubs: Awaited<ReturnType<typeof suggestClubs>> | undefined

  // `useScorekeeper` is split off because it is a preference and not a column of the competition's
  // row.
  async function save({ useScorekeeper, ...typed }: Values) {
    const changed = changedSettings(shown, typed)
    // For each changed field, the stored value that the user last saw. The update gets it along,
    // to notice what somebody else has stored meanwhile.
    const was = Object.fromEntries(Object.keys(changed).map((name) => [name, seen[name]]))
    // One entry for each call that was made: true when stored, false when it waits to be sent.
    const answers: boolean[] = []
    try {
      // Awaited before the preference is touched, so that a refused update leaves the preference
      // unsent too.
      if (Object.keys(changed).length) answers.push(await vm.updateTournament(changed, was, dialog))
    } catch (error) {
      if (!isCoded(error, 'CHANGED_MEANWHILE')) throw error
      // From here on the user has seen the other value, so saving again goes through. Say "Cup"
      // was seen, the user typed "Cup A" and somebody stored "Cup B": the first save fails and
      // shows "Cup B", the second one sends "Cup B" as the value seen. `seen` is a copy, so the
      // state is not altered.
      Object.assign(seen, error.stored)
      throw conflictsIn(error.stored!, i18n)
    }
    if (useScorekeeper !== hadDevices) {
      // True becomes "1" and false "0", which matches how `hadDevices` is read.
      answers.push(await vm.savePreference('useScorekeeper', String(Number(useScorekeeper)), dialog))
    }
    return answers
  }

  const answers = await openFormDialog<Values, boolean[]>({
    i18n,
    lock: vm.lock,
    title: t('tournament.view.infos', 'General information'),
    values: { ...shown, useScorekeeper: hadDevices },
    startIn: `#settings-${startIn}`,
    fields: (form) =>
      html`${fieldsOf(form, vm, shown)}${section('branding', t('tournaments.form.branding', 'Branding'), logos.render())}`,
    listen(element, draw) {
      dialog = element
      logos.bind(element, draw)
      // Comes after the logos are bound, as these are needed without this right too. Without it,
      // the organiser field simply offers no clubs.
      if (!vm.may(tournamentOperations.listOrganizerHints)) return
      on(element, 'focusin', '[name=ToComDescr]', async () => {
        if (clubs) return
        // An empty array is truthy, so a second focus while the list is loading does not ask again
        // or add a second list.
        clubs = []
        clubs = await suggestClubs(vm, element)
      })
    },
    // Adjusts the other fields by writing to `values` directly.
    change(name, values) {
      // Only an exact match with a listed club sets the code; free text leaves the code as it
      // stands.
      const club = name === 'ToComDescr' && clubs?.find(({ LueCoDescr }) => LueCoDescr === values.ToComDescr)
      if (club) values.ToCommitee = club.LueCountry
      // The short name follows as long as it equals the one last derived. With "Cup" in both,
      // typing "Cup A" as the name changes both; once the user has typed "C1" as the short name,
      // it stays.
      if (name === 'ToName' && values.ToNameShort === shortName) {
        shortName = values.ToName.slice(0, SHORT_NAME_LENGTH)
        values.ToNameShort = shortName
      }
      const { ToWhenFrom: from, ToWhenTo: to } = values
      // Changing the last day moves nothing, and an emptied day gives nothing to reckon from.
      if (name !== 'ToWhenFrom' || !from || !to) return
      // A last day that the user has not touched is derived anew and remembered, so that it goes
      // on following. One that the user typed is kept, unless it would come before the new first
      // day; then it becomes that day.
      if (to === lastDay && shown.ToWhenFrom) {
        lastDay = lastDayFrom(from, shown)
        values.ToWhenTo = lastDay
      } else if (to < from) values.ToWhenTo = from
    },
    check: (values) => problemsIn(changedSettings(shown, values), values, i18n),
    save,
  })
  // Closing the dialog or changing nothing tells the user nothing. If either of the two calls
  // still waits, the whole is reported as waiting.
  if (answers?.length) vm.tellSaved(answers.every(Boolean))
}
