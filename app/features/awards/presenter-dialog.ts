/*
 * Opens one form for both adding and editing a presenter: with an index that exists in the list it
 * edits that entry and offers removal, otherwise it adds. Saving and removing both build a whole
 * new list in saveList and hand it to the view model with the list as it was on opening.
 */
import { textField } from '../../core/ui/form/fields'
import { html } from '../../core/ui/html'
import { openFormDialog } from '../../core/ui/modal/form-dialog'
import type { AwardsViewModel } from './awards.vm'

/** Names somebody who presents prizes, or changes one of the list. */
export function openPresenter(vm: AwardsViewModel, index?: number) {
  const { i18n, state } = vm
  const { t } = i18n
  const { awarders, options } = state.config
  const stored = index === undefined ? undefined : awarders[index]
  const title = stored ? t('awards.person', 'Presenter') : t('awards.addPerson', 'Add a presenter')

  /** Everybody keeps his number, and with it his ceremonies. */
  function saveList(change?: { 1: string; 2: string }) {
    const numbered = awarders.map((presenter, place) => ({ ...presenter, number: place + 1 }))
    const others = change && stored ? numbered.with(index!, { ...change, number: index! + 1 }) : numbered
    // Without a change the entry at index is dropped. Numbers were given before the filter, so
    // removing the second of three leaves 1 and 3; numbering afterwards would move the third
    // presenter to 2.
    const list = change ? (stored ? others : [...numbered, change]) : numbered.filter((_, place) => place !== index)
    return vm.savePresenters(list, awarders)
  }

  return openFormDialog({
    i18n,
    title,
    values: { first: stored?.[1] ?? '', second: stored?.[2] ?? '' },
    fields: (form) => html`
      ${textField(form, 'first', t('awards.personName', 'Name, title'), { required: true, hint: t('awards.personHint', 'As the announcer says it: “Mrs Martin, mayor of the town”') })}
      ${options.secondLanguage && textField(form, 'second', t('awards.personName2', 'In the second language'))}`,
    // The second language would go on naming who is replaced.
    change(name, values) {
      // An edited second name differs from the stored one and is therefore kept.
      if (name === 'first' && stored && values.second === stored[2]) values.second = ''
    },
    save: ({ first, second }) => saveList({ 1: first.trim(), 2: second.trim() }),
    ...(stored && {
      remove: {
        title: stored[1],
        message: t(
          'awards.removePerson',
          'Ceremonies where this presenter hands over a prize will name nobody for it.',
        ),
        run: () => saveList(),
      },
    }),
  })
}
