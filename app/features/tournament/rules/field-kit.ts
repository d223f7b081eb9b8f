/*
 * Provides the vocabulary in which the forms for tournament rules are described: the types of a
 * field and a group, and small builders that fill them in. The builders return plain objects and
 * draw nothing, so a form is put together by nesting their results in groups. Names double as
 * keys, since the values of a form are recorded under the name of the field. Ready-made pieces for
 * codes, display order, tie-breaks and target faces keep their wording the same wherever they are
 * used.
 */
import type { Translator } from '../../../core/i18n/i18n'
import type { Option } from '../../../core/ui/form/combobox'
import type { TournamentViewModel } from '../tournament.vm'

/** A column of an item, or one of the fields that the store turns into rows, and how the dialog asks for it. */
export interface RuleField {
  /**
   * Also the key in RuleValues, so it must be unique within a form.
   */
  name: string
  label: string
  hint?: string
  control: 'text' | 'number' | 'select' | 'codes'
  /** What a new item begins with. */
  value?: string
  /**
   * Needed by the select and codes controls; text and number fields leave it out.
   */
  choices?: readonly Option[]
  /**
   * The longest text accepted; left out, the description sets no limit.
   */
  length?: number
  isWide?: boolean
  /** Tells the item from others of its kind, and stays once it is stored. */
  isCode?: true
}

export interface RuleGroup {
  title?: string
  fields: RuleField[]
}

/** What the fields say, each by the name of its column. */
export type RuleValues = Record<string, string | number | null | string[]>

/**
 * A function and not a fixed list, because the groups depend on the language, the tournament's
 * state and whether the item is new.
 */
export type GroupsOf = (vm: TournamentViewModel, isNew: boolean) => RuleGroup[]

/**
 * What a caller may add to a builder. The builders spread it last, and as it has neither name nor
 * control, it cannot replace those.
 */
export type Texts = Pick<RuleField, 'label' | 'hint' | 'isWide' | 'value'>
export const textOf = (name: string, texts: Texts, length?: number): RuleField => ({
  name,
  control: 'text',
  length,
  ...texts,
})
export const numberOf = (name: string, texts: Texts): RuleField => ({ name, control: 'number', ...texts })
export const selectOf = (name: string, choices: readonly Option[], texts: Texts): RuleField => ({
  name,
  control: 'select',
  choices,
  ...texts,
})

/**
 * A default has to be given as the string 0 or 1 to match one of these.
 */
export const yesOrNo = ({ t }: Translator) => [
  { value: '1', label: t('common.yes', 'Yes') },
  { value: '0', label: t('common.no', 'No') },
]

/** What decides between equal scores: what documents call it, and the values of the arrows that count. */
export function tieBreaks(prefix: 'To' | 'Tf' | 'Ev', { t }: Translator): RuleGroup {
  // The leading space lets the sentence follow the one about arrow values; where it stands alone,
  // it is trimmed. The tournament itself has nothing further to inherit from, so its prefix yields
  // an empty text.
  const inherited =
    prefix === 'To'
      ? ''
      : ` ${t('tournaments.cockpit.rules.help.tieInherit', 'Leave empty to use the target face, then the tournament.')}`
  const values = t('tournaments.cockpit.rules.help.tieValues', 'Arrow values separated by commas, e.g. X, 10.')
  // The prefix selects the columns: Ev gives EvGolds, EvGoldsChars, EvXNine and EvXNineChars.
  // Labels are limited to 16 characters, the arrow values are not limited here.
  return {
    title: t('tournaments.cockpit.rules.group.tieBreaks', 'Tie-breaks'),
    fields: [
      textOf(
        `${prefix}Golds`,
        {
          label: t('tournaments.cockpit.rules.field.tie1Label', '1st tie-break: label'),
          hint: t('tournaments.cockpit.rules.help.tie1Label', 'As printed on the results, e.g. 10+X or 10.'),
        },
        16,
      ),
      textOf(`${prefix}GoldsChars`, {
        label: t('tournaments.cockpit.rules.field.tie1Values', '1st tie-break: arrows counted'),
        hint: values + inherited,
      }),
      textOf(
        `${prefix}XNine`,
        {
          label: t('tournaments.cockpit.rules.field.tie2Label', '2nd tie-break: label'),
          hint: t('tournaments.cockpit.rules.help.tie2Label', 'E.g. X or 9.'),
        },
        16,
      ),
      textOf(`${prefix}XNineChars`, {
        label: t('tournaments.cockpit.rules.field.tie2Values', '2nd tie-break: arrows counted'),
        hint: inherited.trim(),
      }),
    ],
  }
}

/** The code of a new item; a stored one keeps its own. */
export const codeField = (
  isNew: boolean,
  name: string,
  length: number,
  texts: Texts,
  { t }: Translator,
): RuleField[] =>
  isNew
    ? [
        {
          ...textOf(name, texts, length),
          isCode: true,
          hint:
            texts.hint ??
            t(
              'tournaments.cockpit.rules.help.code',
              'Short technical code used by Ianseo. It cannot be changed afterwards.',
            ),
        },
      ]
    : []

/**
 * Sets no default, so a new item starts without a position.
 */
export const orderField = (name: string, { t }: Translator) =>
  numberOf(name, {
    label: t('tournaments.cockpit.rules.field.displayOrder', 'Display order'),
    hint: t('tournaments.cockpit.rules.help.displayOrder', 'Lower values appear first.'),
  })

/**
 * The position in this list is only the order in the menu, so entries may be moved, but the value
 * identifies the face and must stay with its label. The dash with value 0 stands for no face
 * chosen.
 */
export const faceChoices = ({ t }: Translator): Option[] => [
  { value: '0', label: '–' },
  { value: '5', label: t('tournaments.face.outdoor', 'Outdoor, 1 to 10') },
  { value: '9', label: t('tournaments.face.outdoorReduced', 'Outdoor, 5 to 10') },
  { value: '1', label: t('tournaments.face.indoor', 'Indoor, 1 to 10') },
  { value: '2', label: t('tournaments.face.indoorTriple', 'Indoor triple, 6 to 10') },
  { value: '3', label: t('tournaments.face.compound', 'Indoor, small 10') },
  { value: '4', label: t('tournaments.face.compoundTriple', 'Indoor triple, small 10') },
  { value: '10', label: t('tournaments.face.indoorReduced', 'Indoor, 6 to 10') },
  { value: '6', label: t('tournaments.face.field', 'Field, 1 to 6') },
  { value: '8', label: t('tournaments.face.3d', '3D animal') },
  { value: '7', label: t('tournaments.face.hitOrMiss', 'Hit or miss') },
  { value: '50', label: t('tournaments.face.beursault', 'Beursault card') },
  { value: '51', label: t('tournaments.face.bouquet', 'Bouquet card') },
]
