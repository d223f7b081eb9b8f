/*
 * Opens the form that adds or edits an official, and stores the outcome. Choosing somebody in the
 * person search goes through change, which copies the details into the other fields, and save
 * turns the form's values into an input with numeric ids. For an existing official it sends just
 * the changed fields, along with their values as last seen, so that a change by somebody else in
 * between is noticed. Such a conflict comes back as texts below the fields, and saving again then
 * counts as having seen them.
 */
import leavesIcon from 'lucide-static/icons/user-round-minus.svg?raw'
import { readName, storedName } from '../../core/engine/names'
import { JUDGE_TYPES, type OfficialInput } from '../../core/engine/tournaments/official-input'
import type { Official } from '../../core/engine/tournaments/officials.store'
import { isCoded } from '../../core/errors'
import { changedMeanwhile } from '../../core/i18n/failures'
import { type Option, optionsOf } from '../../core/ui/form/combobox'
import { comboboxField, selectField, textField } from '../../core/ui/form/fields'
import { type Form, fieldErrors } from '../../core/ui/form/form'
import { html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import { type OfficialRole, officialPersonName, roleLabel } from './officials'
import type { TournamentViewModel } from './tournament.vm'

/**
 * What the form holds while it is open. Ids are strings here, as the select and the comboboxes use
 * them, and inputOf makes numbers of them for storing.
 */
interface Values {
  typeId: string
  /** Whom the search in the licence base has found. */
  person: Option | null
  firstName: string
  lastName: string
  license: string
  country: Option | null
  /** Comes along with whom the search has found. */
  gender: number
}

/** Stands before the name of somebody whom the search does not know. */
const NEW_PERSON = 'new:'

/** One letter finds half the licence base. */
const LEAST_SEARCHED = 2

/**
 * What an official and somebody found by the search have in common, so that valuesOf can fill the
 * form from either.
 */
type Person = Pick<
  Official,
  'firstName' | 'lastName' | 'license' | 'countryId' | 'countryCode' | 'countryName' | 'gender'
>

/**
 * A countryId of 0 means no country and gives null, which inputOf turns back into 0. A countryId
 * of 12 becomes the value "12" and then 12 again.
 */
const valuesOf = ({ firstName, lastName, license, countryId, countryCode, countryName, gender }: Person) => ({
  firstName,
  lastName,
  license,
  country: countryId ? { value: String(countryId), label: countryName, note: countryCode } : null,
  gender,
})

/**
 * Fills the form for a new official. It also clears licence, country and gender of a person chosen
 * earlier when a new name is taken instead.
 */
const NOBODY: Person = {
  firstName: '',
  lastName: '',
  license: '',
  countryId: 0,
  countryCode: '',
  countryName: '',
  gender: 0,
}

/** An official as the store takes one. Without its number, a former country would stay. */
const inputOf = ({ typeId, firstName, lastName, license, country }: Values) => ({
  typeId: Number(typeId),
  firstName,
  lastName,
  license,
  countryId: Number(country?.value ?? 0),
})
type Input = ReturnType<typeof inputOf>

/** Adds an official in the given role, or changes one. Completes once that is stored, or was given up. */
export async function openOfficial(
  vm: TournamentViewModel,
  roles: readonly OfficialRole[],
  role: OfficialRole,
  official?: Official,
) {
  const { i18n, state, tournamentService, saveService, toastService } = vm
  const { t } = i18n
  const { ToId } = state.tournament
  // These values start the form, and save compares with them to find the changed fields. A
  // conflict updates seen but not these, so a field that was in conflict still counts as changed
  // at the next try.
  const shown: Values = { typeId: String(role.typeId), person: null, ...valuesOf(official ?? NOBODY) }
  /** The values that the user has seen stored. */
  const seen: Partial<Input> = inputOf(shown)
  /** Whom the user has seen to leave, since a competition has one chairman of judges. */
  let replaced: Official | null = null
  // The people of the search that completed last. Their options carry the position in this array
  // as value, so array and options must stay in the same order.
  let found: Person[] = []
  // Assigned in listen, which has to run before save reads it.
  let dialog: HTMLElement

  // A new official has no former type, so choosing the chairman's role counts. Editing the licence
  // of the present chairman does not, and replaces nobody.
  const becomesChairman = ({ typeId }: Values) =>
    Number(typeId) === JUDGE_TYPES.responsible && official?.typeId !== JUDGE_TYPES.responsible

  function fieldsOf(form: Form<Values>) {
    // Worked out anew whenever the fields are drawn, so that it follows the chosen role. save
    // sends the same person as the one leaving, so what is sent agrees with the warning shown.
    replaced = becomesChairman(form.values) ? state.officials.responsibleJudge : null
    const name = replaced && officialPersonName(replaced, i18n)
    return html`
      ${selectField(form, 'typeId', t('tournaments.cockpit.officials.role', 'Role'), {
        choices: roles.map(({ typeId, name }) => ({ value: String(typeId), label: roleLabel(name, i18n) })),
      })}
      ${
        name &&
        html`
          <p class="mw-alert mw-alert--warning" role="status">
            ${icon(leavesIcon)}
            ${t('tournaments.cockpit.officials.replaces', { name }, '{name} is chairman of judges now, and will leave the list of officials.')}
          </p>`
      }
      ${
        !official &&
        comboboxField(form, 'person', t('tournaments.cockpit.officials.search', 'Person search'), {
          hint: t(
            'tournaments.cockpit.officials.searchHint',
            'Where the search finds nobody, fill in the fields below.',
          ),
          attributes: html`data-kind="search" placeholder="${t('tournaments.judges.searchPlaceholder', 'Search by license, name, or club')}"`,
        })
      }
      <div class="mw-fields">
        ${textField(form, 'firstName', t('tournaments.cockpit.officials.firstName', 'First name'))}
        ${textField(form, 'lastName', t('tournaments.cockpit.officials.lastName', 'Last name'))}
        ${textField(form, 'license', t('tournaments.cockpit.officials.license', 'License'), {
          attributes: html`maxlength="25" autocapitalize="characters" spellcheck="false"`,
        })}
${state.countries.length > 0 && comboboxField(form, 'country', t('tournaments.cockpit.officials.country', 'Country or club'))}
      </div>`
  }

  async function search(typed: string) {
    // Spaces around the text do not count: one letter between two spaces is still too short, and
    // no request is made.
    if (typed.trim().length < LEAST_SEARCHED) return null
    const people = await tournamentService.searchJudges(ToId, { q: typed })
    found = people
    // Stands last in the list, also when people were found. The value carries the typed text, so
    // that change can read the name from it: typing abc gives "new:abc". Found people have plain
    // positions such as "0", which cannot be mistaken for it.
    const newPerson = {
      value: NEW_PERSON + typed,
      label: t('tournaments.cockpit.officials.newPerson', { name: typed.trim() }, 'New person: {name}'),
    }
    return [
      ...people.map(({ displayName, license, countryName }, place) => ({
        value: String(place),
        label: displayName,
        note: [license, countryName].filter(Boolean).join(' - '),
      })),
      newPerson,
    ]
  }

  /** Says below each field what somebody else has stored there meanwhile. */
  function conflictsIn(stored: Partial<Input> & { responsibleJudge?: string }) {
    // The form has no fields named countryId or responsibleJudge, so these two are taken out and
    // reported below country and typeId. The other keys are already names of fields.
    const { typeId, countryId, responsibleJudge, ...texts } = stored
    const role = roles.find((role) => role.typeId === typeId)
    const now: Record<string, string | undefined> = { ...texts }
    // Compared with undefined, because a stored 0 is news as well: somebody has taken the country
    // away.
    if (countryId !== undefined) now.country = state.countries.find(({ CoId }) => CoId === countryId)?.CoName
    if (role) now.typeId = roleLabel(role.name, i18n)
    // Set after the role, so that the chairman's name wins where both would stand below the role
    // field.
    if (responsibleJudge) now.typeId = responsibleJudge
    return fieldErrors(
      Object.fromEntries(Object.entries(now).map(([name, value]) => [name, changedMeanwhile(value, i18n)])),
    )
  }

  /** Answers whether the change is stored, and nothing where there is none. */
  async function save(values: Values): Promise<boolean | undefined> {
    const typed = inputOf(values)
    // With only the licence edited, names is just "license", and pick takes that one field from
    // both typed and seen.
    const names = (Object.keys(typed) as (keyof Input)[]).filter((name) => typed[name] !== inputOf(shown)[name])
    // Answers undefined and not false, since false leads to vm.tellSaved at the end and undefined
    // tells nothing.
    if (official && !names.length) return
    const pick = (from: Partial<Input>) => Object.fromEntries(names.map((name) => [name, from[name]]))
    // An empty name says that the user has seen no chairman. Where nobody becomes chairman this is
    // false, and spreading false adds nothing.
    const leaving = becomesChairman(values) && { responsibleJudge: replaced?.displayName ?? '' }
    const person: OfficialInput = official
      ? { ...pick(typed), was: { ...pick(seen), ...leaving } }
      : { ...typed, licenseLocal: '', gender: values.gender, was: { ...leaving } }

    return vm.storedOrWaiting(dialog, async (options) => {
      const about = { ...options, label: storedName(typed.lastName, typed.firstName) }
      try {
        if (official) await saveService.save('tournament', 'updateJudge', [ToId, official.id, person], about)
        else await saveService.save('tournament', 'createJudge', [ToId, person], about)
      } catch (error) {
        if (!isCoded(error, 'CHANGED_MEANWHILE')) throw error
        // Comes before conflictsIn, which looks up the country's name in state.countries.
        await vm.refresh('countries')
        // What is stored now counts as seen, as it is about to be shown. If the user saw licence
        // A, somebody stored B and the user typed C, the first try sends A as the former value and
        // fails, and the next one sends B.
        Object.assign(seen, error.stored)
        throw conflictsIn(error.stored as Partial<Input>)
      }
      await vm.refresh('countries')
    })
  }

  async function remove() {
    await tournamentService.deleteJudge(ToId, official!.id)
    await vm.refresh('countries')
    toastService.success(t('tournaments.judges.deleted', 'Official removed'))
  }

  const isStored = await openFormDialog<Values, boolean | undefined>({
    i18n,
    lock: vm.lock,
    title: official
      ? t('tournaments.cockpit.officials.editOfficial', 'Edit official')
      : t('tournaments.cockpit.officials.addOfficial', 'Add official'),
    values: shown,
    fields: fieldsOf,
    listen(element) {
      dialog = element
    },
    sources: {
      person: search,
      country: optionsOf(
        state.countries.map(({ CoId, CoCode, CoName }) => ({ value: String(CoId), label: CoName, note: CoCode })),
      ),
    },
    // Emptying the search leaves the other fields as they are.
    change(name, values) {
      if (name !== 'person' || !values.person) return
      const { value } = values.person
      // The value "0" takes the first person found, while "new:abc" hands abc to readName. The
      // role is not among the values copied below, so it stays as chosen.
      const person = value.startsWith(NEW_PERSON)
        ? { ...NOBODY, ...readName(value.slice(NEW_PERSON.length)) }
        : found[Number(value)]!
      Object.assign(values, valuesOf(person))
    },
    // Either name is enough. With both empty, the message stands below the last name.
    check: ({ firstName, lastName }) =>
      firstName || lastName
        ? {}
        : { lastName: t('tournaments.cockpit.officials.nameMissing', 'Write a first name or a last name.') },
    saveLabel: official ? undefined : t('common.add', 'Add'),
    save,
    remove: official && {
      title: t('tournaments.cockpit.officials.remove', { name: officialPersonName(official, i18n) }, 'Remove {name}?'),
      message: t(
        'tournaments.cockpit.officials.removeMessage',
        'This person will no longer be among the officials of the competition.',
      ),
      run: remove,
    },
  })
  if (isStored) toastService.success(t('tournaments.judges.saved', 'Officials updated'))
  else if (isStored === false) vm.tellSaved(false)
}
