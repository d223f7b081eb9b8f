/*
 * Asks for the details of an unknown archer in a form and turns them into a registration card.
 * What was typed in the search fills the first fields, and clubs already present among the
 * registered archers are offered as choices. Saving looks up the licence first, so an archer who
 * turns out to be known comes back with his own card. Nothing is registered here; the caller
 * receives the card and goes on with it.
 */
import { makeArcherCode } from '../../core/engine/archers/archer'
import { readName } from '../../core/engine/names'
import { getAllowedAgeClasses } from '../../core/engine/registrations/eligibility'
import type { ArcherRegistrationCard } from '../../core/engine/registrations/registration'
import { normalizeDisplayText } from '../../core/engine/registrations/stored-texts'
import type { Translator } from '../../core/i18n/i18n'
import type { Option } from '../../core/ui/form/combobox'
import { dayField, selectField, textField } from '../../core/ui/form/fields'
import { html } from '../../core/ui/html'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import { clubFields, clubIn, clubSource, nameClub } from './club-fields'
import type { RegistrationsViewModel } from './registrations.vm'

/**
 * The values are strings because they pass through a form field; `save` turns them back into the
 * numbers 1 and 0.
 */
export const sexChoices = ({ t }: Translator) => [
  { value: '1', label: t('archers.gender.F', 'Woman') },
  { value: '0', label: t('archers.gender.M', 'Man') },
]

/** Asks who somebody is that the licence base does not know; null when the user gives up. */
export function askForNewArcher(vm: RegistrationsViewModel, typed: string): Promise<ArcherRegistrationCard | null> {
  const { i18n, state, tournamentId } = vm
  const { t } = i18n
  // Takes the first row of each entry and skips those without a club code. Keyed by code, a club
  // with ten archers appears once, with the names from the last row read.
  const clubs = new Map(
    [...state.archers.values()].flatMap(([row]) => (row?.clubCode ? [[row.clubCode, row] as const] : [])),
  )
  const clubOptions = [...clubs].map(([value, { clubName, clubShortName }]) => ({
    value,
    label: clubName || clubShortName || value,
    note: value,
  }))
  // A typed text with a digit in it is taken for a licence and goes into `archerCode`; any other
  // text is split into names by `readName`. The spread has to come after the empty defaults, or
  // they would overwrite it.
  return openFormDialog({
    i18n,
    title: t('registrations.newArcher.title', 'New archer'),
    values: {
      lastName: '',
      firstName: '',
      archerCode: '',
      ...(/\d/.test(typed) ? { archerCode: typed.trim() } : readName(typed)),
      sex: '',
      birthDate: '',
      club: null as Option | null,
      clubCode: '',
      clubName: '',
    },
    fields: (form) => html`
      <div class="mw-fields">
        ${textField(form, 'lastName', t('archers.add.lastName', 'Last name'), { required: true, attributes: html`maxlength="30"` })}
        ${textField(form, 'firstName', t('archers.add.firstName', 'First name'), { required: true, attributes: html`maxlength="30"` })}
        ${selectField(form, 'sex', t('archers.add.gender', 'Gender'), {
          required: true,
          choices: [{ value: '', label: '' }, ...sexChoices(i18n)],
        })}
        ${dayField(form, 'birthDate', t('archers.add.birthDate', 'Birth date'), {
          hint: t('registrations.newArcher.birthDateHint', 'Leaves the age classes that are open.'),
        })}
        ${clubFields(form, i18n)}
        ${textField(form, 'archerCode', t('registrations.licence', 'License'), {
          hint: t('registrations.newArcher.licenceHint', 'Where there is one.'),
          attributes: html`maxlength="25" autocapitalize="characters" spellcheck="false"`,
        })}
      </div>`,
    change: nameClub,
    sources: { club: clubSource(clubOptions, i18n) },
    saveLabel: t('registrations.newArcher.next', 'Go on'),
    async save({ lastName, firstName, archerCode, sex, birthDate, ...values }) {
      // Without a licence a code is made up, since the card is looked up by code either way.
      const code = archerCode || makeArcherCode()
      const card = await vm.registrationService.getArcher(tournamentId, code)
      // Somebody has this licence.
      if (card.identity.lastName) return card
      const { club, clubName: newName = '' } = clubIn(values)
      // A club found in the map keeps its stored names. For any other code, the name entered in
      // the form serves as both long and short name.
      const { clubName = newName, clubShortName = newName } = clubs.get(club) ?? {}
      const { allowedOptions } = card
      const day = state.tournament.ToWhenFrom
      // The fetched card stays the base. Its age classes are worked out again from `allClasses`,
      // because they depend on the sex and birth date just entered and on the competition's first
      // day.
      return {
        ...card,
        identity: {
          archerCode: code,
          lastName,
          firstName: normalizeDisplayText(firstName),
          sex: Number(sex),
          birthDate,
          clubCode: club,
          clubName,
          clubShortName,
        },
        allowedOptions: {
          ...allowedOptions,
          ageClasses: getAllowedAgeClasses(allowedOptions.allClasses, Number(sex), birthDate, day),
        },
      }
    },
  })
}
