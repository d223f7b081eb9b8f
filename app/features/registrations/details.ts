/*
 * Shows and saves the personal details of an archer in a part of the drawer that loads when it is
 * unfolded. Reading fills the form and keeps a flat copy of the same values; saving compares the
 * two and sends just the differences to each of the archer's registrations. That copy also tells
 * whether something unsent stands in the fields, so it has to be renewed with every read and save.
 */
import { lengthsOf } from '../../core/db/schema/columns'
import { Entries } from '../../core/db/schema/participants'
import type { Api } from '../../core/engine/operations/domains'
import { entryDetails } from '../../core/engine/registrations/entry-details'
import type { ParticipantDetails } from '../../core/engine/registrations/participants'
import { failureText } from '../../core/i18n/failures'
import { foldOut } from '../../core/ui/fold-out'
import { bindComboboxes, type Option, type OptionSource, optionsOf } from '../../core/ui/form/combobox'
import { checkField, comboboxField, dayField, numberField, selectField, textField } from '../../core/ui/form/fields'
import { bindForm, createForm, type Form, submitButton, submitProblem } from '../../core/ui/form/form'
import { valuesIn } from '../../core/ui/form/read-fields'
import { type Html, html } from '../../core/ui/html'
import { askTakenBack } from '../../core/ui/scores/taken-back'
import type { ArcherViewModel } from './archer.vm'
import { type ClubValues, clubFields, clubIn, clubSource, nameClub } from './club-fields'
import { sexChoices } from './new-archer'
import type { RegistrationsViewModel } from './registrations.vm'

/**
 * Status is not edited here; sex and the clubs are left out because the form holds them in another
 * shape.
 */
type Shown = Omit<ParticipantDetails, 'status' | 'sex' | 'club' | 'club2' | 'club3'>
/** As the fields hold it: a number may be left empty, and a club is chosen from a list. */
type Values = { [Name in keyof Shown]: Shown[Name] extends number ? number | null : Shown[Name] } & ClubValues & {
    /**
     * Text, as the choices of a select are; it is turned into a number again before it is compared
     * or sent.
     */
    sex: string
    club2: Option | null
    club3: Option | null
  }

/** The fields behind those that begin the form. */
type Further = Exclude<
  keyof Values,
  keyof ClubValues | 'lastName' | 'firstName' | 'sex' | 'birthDate' | 'wheelchair' | 'doubleSpace'
>

/**
 * Brings the form's values into the flat shape that is stored, so that two states can be compared
 * field by field. An emptied number becomes 0: a subTeam cleared from 2 is sent as 0, and one that
 * was 0 already counts as unchanged. Clubs shrink to their codes, with a name beside the first
 * only when it is new.
 */
const detailsIn = ({ sex, club, clubCode, clubName, club2, club3, ...values }: Values) => ({
  ...(Object.fromEntries(Object.entries(values).map(([name, value]) => [name, value ?? 0])) as Shown),
  sex: Number(sex),
  ...clubIn({ club, clubCode, clubName }),
  club2: club2?.value ?? '',
  club3: club3?.value ?? '',
})
type Details = ReturnType<typeof detailsIn>

/** What is kept of a registered archer besides his registrations, the same for all of them. */
export function createDetails(vm: RegistrationsViewModel, archer: ArcherViewModel) {
  const { i18n, participantsService, saveService, toastService, tournamentId } = vm
  const { t } = i18n
  // Undefined until the details have been read, which is also how the other functions know that
  // nothing can be unsaved yet.
  let form: Form<Values> | undefined
  let stored: Details
  // Empty until read replaces them; ownClubs then also offers the typed text as a new club.
  let clubs: OptionSource = () => []
  let ownClubs = clubs

  async function read() {
    // Needs at least one registration. The first one speaks for all, and save relies on the same
    // choice.
    const entryId = archer.entries()[0]!.QuId
    const [details, found] = await Promise.all([
      participantsService.details(tournamentId, entryId),
      participantsService.clubs(tournamentId),
    ])
    const options = found.map(({ code, name }) => ({ value: code, label: name, note: code }))
    // A code that is not in the list gives null and leaves the field empty.
    const clubOf = (code: string) => options.find(({ value }) => value === code) ?? null
    clubs = optionsOf(options)
    ownClubs = clubSource(options, i18n)
    const { enId, status, ...rest } = details
    const values: Values = {
      ...rest,
      sex: String(rest.sex),
      club: clubOf(rest.club),
      clubCode: '',
      clubName: '',
      club2: clubOf(rest.club2),
      club3: clubOf(rest.club3),
    }
    // Made from the form's values, not from the answer, so that what the form cannot hold does not
    // look like a change. A club missing from the list is empty on both sides and is therefore not
    // overwritten.
    stored = detailsIn(values)
    return values
  }

  // Goes by the typed names, so the clubName of a new club counts as changed although the stored
  // side has no such field.
  const changedIn = (typed: Details) =>
    (Object.keys(typed) as (keyof Details)[]).filter((name) => typed[name] !== stored[name])

  /** Sends what was changed, to all registrations of the archer. */
  async function save(values: Values) {
    const typed = detailsIn(values)
    const names = changedIn(typed)
    if (!names.length) return
    const pick = (from: Details) => Object.fromEntries(names.map((name) => [name, from[name]]))
    // Only the first registration gets the former values as was, since they were read from it.
    // With three registrations, three saves go out, each with the same changes.
    const [first, ...others] = archer.entries().map(({ QuId }) => QuId)
    const options = { label: archer.name, shownIn: archer.drawer() }
    const saveOf = (id: number, change: Parameters<Api['participants']['saveDetails']>[2]) =>
      saveService.save('participants', 'saveDetails', [tournamentId, id, change], options)
    const saving = askTakenBack({ i18n, toastService, shownIn: options.shownIn }, (takenBack) =>
      Promise.all([
        saveOf(first!, { ...pick(typed), was: pick(stored), takenBack }),
        ...others.map((id) => saveOf(id, { ...pick(typed), takenBack })),
      ]),
    )
    // The archer is reloaded before the details, because read takes the registration from him.
    // Reading again renews the stored copy and the club lists as well.
    if (await saveService.isStored(saving)) {
      toastService.success(t('registrations.ianseo.saved', 'Details saved.'))
      await archer.reload()
      form!.values = await read()
    } else {
      vm.tellWaiting()
      // A failure may come long after this function has returned, and is still shown.
      saving.catch((error) => toastService.error(failureText(error, i18n)))
      // What is waiting counts as sent, so the next save holds only what was changed after it.
      stored = typed
    }
  }

  function renderFields(form: Form<Values>): Html {
    const { t } = i18n
    // The type demands a field for each remaining detail: one added to ParticipantDetails does not
    // compile until it is placed here or among the fields that begin the form. They appear in the
    // order written.
    const further: Readonly<Record<Further, Html>> = {
      club2: comboboxField(form, 'club2', t('registrations.ianseo.club2', '2nd club')),
      club3: comboboxField(form, 'club3', t('registrations.ianseo.club3', '3rd club')),
      subTeam: numberField(form, 'subTeam', t('registrations.ianseo.subTeam', 'Team number in the club'), {
        min: 0,
        max: 9,
      }),
      localBib: textField(form, 'localBib', t('registrations.ianseo.localBib', 'Local bib')),
      email: textField(form, 'email', t('registrations.ianseo.email', 'E-mail'), { type: 'email', isWide: true }),
      tvGivenName: textField(form, 'tvGivenName', t('registrations.ianseo.tvGivenName', 'Given name on screens')),
      tvFamilyName: textField(form, 'tvFamilyName', t('registrations.ianseo.tvFamilyName', 'Family name on screens')),
      tvInitials: textField(form, 'tvInitials', t('registrations.ianseo.tvInitials', 'Initials on screens')),
    }
    return html`
      <form class="mw-stack" data-form="${form.id}" novalidate autocomplete="off">
        <fieldset class="mw-stack" data-lock-write>
        <div class="mw-fields registrations-category">
          ${textField(form, 'lastName', t('archers.add.lastName', 'Last name'), { required: true })}
          ${textField(form, 'firstName', t('archers.add.firstName', 'First name'))}
          ${selectField(form, 'sex', t('archers.add.gender', 'Gender'), { choices: sexChoices(i18n) })}
          ${dayField(form, 'birthDate', t('archers.add.birthDate', 'Birth date'))}
          ${clubFields(form, i18n)}
        </div>
        <div class="mw-row">
          ${checkField(form, 'wheelchair', t('registrations.ianseo.wheelchair', 'Wheelchair'))}
          ${checkField(form, 'doubleSpace', t('registrations.ianseo.doubleSpace', 'Needs a double space on the line'))}
        </div>
        <div class="mw-fields registrations-category">${Object.values(further)}</div>
        ${submitProblem(form)}
        <div class="mw-row mw-row--end">${submitButton(form, t('common.save', 'Save'))}</div>
        </fieldset>
      </form>`
  }

  return {
    render: (): Html =>
      foldOut(
        { id: 'registrations-details-fold', title: t('registrations.ianseoDetails', 'More details') },
        form ? renderFields(form) : html`<p class="mw-waiting" role="status">${t('common.loading', 'Loading…')}</p>`,
      ),

    /** Whether something stands in the fields that was not sent. */
    hasUnsaved() {
      const element = form && archer.drawer().querySelector<HTMLFormElement>(`form[data-form="${form.id}"]`)
      // Fields that are not on the screen, or are just being saved, hold nothing to warn about.
      if (!element || form!.isSaving) return false
      // Reads the inputs themselves over the form's values, so that text still being typed counts
      // too.
      return changedIn(detailsIn({ ...form!.values, ...valuesIn(element, i18n.getLocale()) })).length > 0
    },

    /** Reads the details once they are unfolded. */
    bind(element: HTMLElement, draw: () => void) {
      // The toggle event does not bubble, so it is caught on its way down, by the true at the end.
      element.addEventListener(
        'toggle',
        async ({ target }) => {
          // Other folds inside the element fire the same event, and a form that exists is not read
          // again.
          if (form || (target as HTMLElement).id !== 'registrations-details-fold') return
          form = createForm({
            id: 'registrations-details',
            i18n,
            values: await read(),
            lengths: lengthsOf(Entries, entryDetails.columns),
          })
          bindForm(element, form, { draw, save, change: nameClub })
          // Puts the fields in place of the loading line.
          draw()
        },
        true,
      )
      // Looks up clubs at each search. Handing over the variable itself would bind the empty
      // source for good, as read replaces it later.
      const search: OptionSource = (typed) => clubs(typed)
      bindComboboxes(element, i18n, { club: (typed) => ownClubs(typed), club2: search, club3: search })
    },
  }
}
