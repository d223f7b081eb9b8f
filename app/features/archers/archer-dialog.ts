/*
 * Opens a form that creates or edits one archer and resolves to whether something was stored. The
 * given archer, or the blank `NOBODY`, supplies the starting values; `save` compares the submitted
 * values with them and sends either a new archer or just the differences to the save service. The
 * dialog element and the stored country live in variables of the call, because `save` and the
 * closing toast need them. The caller has to read its own list again afterwards.
 */
import { type ArcherInput, DEFAULT_COUNTRY } from '../../core/engine/archers/archer'
import { dayField, selectField, textField } from '../../core/ui/form/fields'
import type { Form } from '../../core/ui/form/form'
import { html } from '../../core/ui/html'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import { type ArchersViewModel, nameOf, type ShownArcher } from './archers.vm'

/**
 * Every field is present, so that two sets of values can be compared name by name. `gender` is
 * widened to a plain string, hence the cast to `ArcherInput` when an archer is created.
 */
type Values = Required<Omit<ArcherInput, 'gender'>> & { gender: string }

/**
 * Its keys are also the fields that `save` compares and sends, so a field left out here would not
 * be noticed as changed.
 */
const NOBODY: Values = {
  code: '',
  iocCode: DEFAULT_COUNTRY,
  familyName: '',
  name: '',
  gender: 'M',
  birthDate: '',
  clubCode: '',
  clubName: '',
  clubShortName: '',
}

/** Adds an archer to the licence base, or changes one. Answers whether that is stored. */
export async function openArcher(
  { i18n, saveService, toastService, state }: ArchersViewModel,
  archer?: ShownArcher,
): Promise<boolean> {
  const { t } = i18n
  // `status` is taken off because the table shows it but the form has no field for it. The 0 only
  // gives both cases the same shape.
  const { status: _status, ...before } = archer ?? { ...NOBODY, status: 0 }
  let dialog: HTMLElement
  let country = before.iocCode

  const atMost = (length: number, more = html``) => html`maxlength="${length}" ${more}`
  const code = html`autocapitalize="characters" spellcheck="false"`

  const fields = (form: Form<Values>) => html`
    <div class="mw-fields">
      ${textField(form, 'familyName', t('archers.add.lastName', 'Last name'), { required: true, attributes: atMost(60) })}
      ${textField(form, 'name', t('archers.add.firstName', 'First name'), { required: true, attributes: atMost(30) })}
      ${selectField(form, 'gender', t('archers.add.gender', 'Gender'), {
        choices: [
          { value: 'M', label: t('archers.gender.M', 'Man') },
          { value: 'F', label: t('archers.gender.F', 'Woman') },
        ],
      })}
      ${dayField(form, 'birthDate', t('archers.add.birthDate', 'Birth date'))}
      ${textField(form, 'code', t('archers.add.code', 'Code'), {
        attributes: atMost(25, html`${code} placeholder="${t('archers.add.codePlaceholder', 'Auto generated')}"`),
      })}
      ${textField(form, 'iocCode', t('archers.labels.iocCode', 'IOC'), { attributes: atMost(5, code) })}
      ${textField(form, 'clubCode', t('archers.add.clubCode', 'Club code'), { attributes: atMost(10, code) })}
      ${textField(form, 'clubShortName', t('archers.add.clubShortName', 'Club short name'), { attributes: atMost(30) })}
      ${textField(form, 'clubName', t('archers.add.clubName', 'Club name'), { isWide: true, attributes: atMost(80) })}
    </div>`

  /** Sends what was changed, with what stood there before. */
  async function save(values: Values) {
    // If only the club code goes from '12' to '13', this gives ['clubCode'], and `pick` sends '13'
    // as the new value and '12' as `was`.
    const names = (Object.keys(NOBODY) as (keyof Values)[]).filter((name) => values[name] !== before[name])
    if (archer && !names.length) return false
    const pick = (from: Values): ArcherInput => Object.fromEntries(names.map((name) => [name, from[name]]))
    const options = { label: nameOf(values), shownIn: dialog }
    if (archer) {
      // Code and country can be edited themselves, so the archer is identified by those it was
      // opened with.
      const original = { originalCode: archer.code, originalIocCode: archer.iocCode }
      await saveService.save('archers', 'updateArcher', [{ ...pick(values), ...original, was: pick(before) }], options)
    } else await saveService.save('archers', 'createArcher', [values as ArcherInput], options)
    // Set only once the save has resolved. If it is not the country that the list is filtered by,
    // the toast adds that the archer is not shown there.
    country = values.iocCode
    return true
  }

  const isStored = await openFormDialog<Values, boolean>({
    i18n,
    title: archer ? t('archers.edit.title', 'Edit archer') : t('archers.add.title', 'Add archer'),
    values: before,
    fields,
    listen(element) {
      dialog = element
    },
    saveLabel: archer ? t('archers.actions.saveChanges', 'Save changes') : t('archers.actions.save', 'Save'),
    save,
  })
  if (!isStored) return false
  toastService.success(
    archer
      ? t('archers.feedback.updateSuccess', 'Archer updated successfully.')
      : t('archers.feedback.createSuccess', 'Archer added successfully.'),
    country !== state.filters.iocCode
      ? t('archers.feedback.elsewhere', { country }, 'This screen does not show the archers of {country}.')
      : undefined,
  )
  return true
}
