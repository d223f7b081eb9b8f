/*
 * Opens a form for one club and sends only the fields that the user changed, together with the
 * values last seen for them. The form works with options for the two parents while the service
 * takes codes, so `inputOf` turns the one into the other before anything is compared or sent. When
 * somebody else has changed the same club meanwhile, the stored values are shown at their fields
 * and remembered, so that saving again starts from them.
 */
import { isRefusal, type ParticipantClub } from '../../../core/engine/registrations/participants'
import { isCoded } from '../../../core/errors'
import { changedMeanwhile } from '../../../core/i18n/failures'
import { type Option, optionsOf } from '../../../core/ui/form/combobox'
import { comboboxField, textField } from '../../../core/ui/form/fields'
import { fieldErrors } from '../../../core/ui/form/form'
import { html } from '../../../core/ui/html'
import { openFormDialog } from '../../../core/ui/modal/form-dialog'
import type { ParticipantsViewModel } from './participants.vm'
import { refusalText } from './refusals'

interface Values {
  name: string
  nameComplete: string
  parent1: Option | null
  parent2: Option | null
}

/**
 * Flattens the form to plain strings, which can be compared with `!==`; option objects would be
 * compared by identity. No parent chosen becomes an empty string.
 */
const inputOf = ({ name, nameComplete, parent1, parent2 }: Values) => ({
  name,
  nameComplete,
  parent1: parent1?.value ?? '',
  parent2: parent2?.value ?? '',
})
type Input = ReturnType<typeof inputOf>

/** Changes the names of a club, and what it belongs to; answers nothing when it is left as it is. */
export function openClub(vm: ParticipantsViewModel, clubs: readonly ParticipantClub[], club: ParticipantClub) {
  const { i18n, saveService, toastService, tournamentId, lock } = vm
  const { t } = i18n
  // The club itself is left out, so it cannot be picked as its own parent. A club without a name
  // is listed by its code.
  const options = clubs
    .filter(({ id }) => id !== club.id)
    .map(({ code, name }) => ({ value: code, label: name || code, note: code }))
  // A code that is empty or not among the options gives null, and the field then starts out empty.
  const optionOf = (code: string) => options.find(({ value }) => value === code) ?? null
  const shown: Values = {
    name: club.name,
    nameComplete: club.nameComplete,
    parent1: optionOf(club.parent1),
    parent2: optionOf(club.parent2),
  }
  /** The values that the user has seen stored. */
  const seen: Input = inputOf(shown)
  // Set by `listen`, and handed on by `save` to say where the saving is shown.
  let dialog: Element

  /** Answers whether the change is stored, and nothing where there is none. */
  async function save(values: Values): Promise<boolean | undefined> {
    const typed = inputOf(values)
    // Compared with what the form opened with and not with `seen`, which moves on after a
    // conflict. A field that the user changed therefore still counts as changed at the second
    // attempt.
    const names = (Object.keys(typed) as (keyof Input)[]).filter((name) => typed[name] !== inputOf(shown)[name])
    if (!names.length) return
    // Picks the same fields from both sides. Changing just the name from "North" to "North Bow"
    // sends that name, and `was` holds only the name "North".
    const pick = (from: Input) => Object.fromEntries(names.map((name) => [name, from[name]]))
    const saving = saveService.save(
      'participants',
      'saveClub',
      [tournamentId, club.id, { ...pick(typed), was: pick(seen) }],
      { label: club.name || club.code, shownIn: dialog },
    )
    try {
      // False means that the change is not stored yet: the user is told that it waits, and the
      // caller gets false instead of true.
      const isStored = await saveService.isStored(saving)
      if (isStored) toastService.success(t('participants.clubs.saved', 'Club saved.'))
      else vm.tellWaiting()
      return isStored
    } catch (error) {
      if (isRefusal(error)) throw new Error(refusalText(error.code, error.details, i18n))
      if (!isCoded(error, 'CHANGED_MEANWHILE')) throw error
      // The next attempt sends these stored values as `was`, so the user can knowingly overwrite
      // what he has now been shown.
      Object.assign(seen, error.stored)
      // Puts the stored value at the field it concerns. Parents arrive as codes, so they are first
      // turned into the label that the field shows.
      throw fieldErrors(
        Object.fromEntries(
          Object.entries(error.stored as Partial<Input>).map(([name, value]) => [
            name,
            changedMeanwhile(name.startsWith('parent') ? optionOf(value)?.label : value, i18n),
          ]),
        ),
      )
    }
  }

  return openFormDialog<Values, boolean | undefined>({
    i18n,
    lock,
    title: [club.code, club.name].filter(Boolean).join(' · '),
    values: shown,
    fields: (form) => html`
      ${textField(form, 'name', t('participants.clubs.name', 'Name'), { attributes: html`maxlength="30"` })}
      ${textField(form, 'nameComplete', t('participants.clubs.nameComplete', 'Full name'), { attributes: html`maxlength="80"` })}
      <div class="mw-fields">
        ${comboboxField(form, 'parent1', t('participants.clubs.parent1', 'Belongs to'), {
          hint: t('participants.clubs.parentHint', 'Such as its district or region.'),
        })}
        ${comboboxField(form, 'parent2', t('participants.clubs.parent2', 'Belongs to as well'))}
      </div>`,
    listen(element) {
      dialog = element
    },
    sources: { parent1: optionsOf(options), parent2: optionsOf(options) },
    save,
  })
}
