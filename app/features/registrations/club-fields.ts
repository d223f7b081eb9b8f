import type { Translator } from '../../core/i18n/i18n'
import { type Option, type OptionSource, optionsOf } from '../../core/ui/form/combobox'
import { comboboxField, textField } from '../../core/ui/form/fields'
import type { Form } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'

/** An archer's club as a form holds it: one of the competition, or a new one with its code and name. */
export interface ClubValues {
  club: Option | null
  clubCode: string
  clubName: string
}

/** Stands before the name that was typed for a club that is in no list. */
const NEW_CLUB = 'new:'
const isNew = ({ club }: ClubValues) => club?.value.startsWith(NEW_CLUB) ?? false

/** The clubs in which the typed text occurs, and behind them that text as the name of a new one. */
export function clubSource(clubs: readonly Option[], { t }: Translator): OptionSource {
  const find = optionsOf(clubs)
  return async (typed) => {
    const name = typed.trim()
    const newClub = {
      value: NEW_CLUB + name,
      label: t('registrations.newClub.offer', { name }, 'New club: {name}'),
      note: t('registrations.newClub.note', 'Not in the list yet'),
    }
    return [...((await find(typed)) ?? []), ...(name ? [newClub] : [])]
  }
}

export function clubFields(form: Form<ClubValues>, { t }: Translator): Html {
  return html`
    ${comboboxField(form, 'club', t('registrations.club', 'Club'), { isWide: true })}
    ${
      isNew(form.values) &&
      html`
        ${textField(form, 'clubCode', t('archers.add.clubCode', 'Club code'), {
          required: true,
          attributes: html`maxlength="10" autocapitalize="characters" spellcheck="false"`,
        })}
        ${textField(form, 'clubName', t('archers.add.clubName', 'Club name'), {
          required: true,
          isWide: true,
          attributes: html`maxlength="80"`,
        })}`
    }`
}

/** A new club is called as it was looked for, until somebody says otherwise. */
export function nameClub(changed: string, values: ClubValues) {
  if (changed === 'club' && isNew(values)) values.clubName = values.club!.value.slice(NEW_CLUB.length)
}

/** The code of the club, and the name of a new one. */
export const clubIn = (values: ClubValues): { club: string; clubName?: string } =>
  isNew(values) ? { club: values.clubCode, clubName: values.clubName } : { club: values.club?.value ?? '' }
