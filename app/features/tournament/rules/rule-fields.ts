/*
 * Describes the form fields for each kind of rule and translates between stored columns and form
 * values. groupsOf picks the builder for a kind, valuesOf fills the form from a stored item or
 * from the presets, and changeOf turns the edited form back into the columns to write.
 * storedFields adds to an event the values that its own row lacks. Reading and writing have to
 * mirror each other: a conversion in valuesOf that changeOf does not undo would store the
 * displayed text instead of the column's format.
 */
import { codesOf, teamSizeOf } from '../../../core/engine/rules/event-links'
import type { RuleKind } from '../../../core/engine/rules/rule-kinds'
import { charsToValues, TIEBREAK_CHAR_FIELD, valuesToChars } from '../../../core/engine/scoring/tiebreak-chars'
import type { Fields } from '../../../core/records'
import type { TournamentViewModel } from '../tournament.vm'
import { eventGroups } from './event-fields'
import {
  codeField,
  faceChoices,
  type GroupsOf,
  numberOf,
  orderField,
  type RuleField,
  type RuleGroup,
  type RuleValues,
  selectOf,
  textOf,
  tieBreaks,
  yesOrNo,
} from './field-kit'
import { distancesOf, type RuleItem } from './sections'

/**
 * Takes no `isNew`, as its fields are the same either way. Field names are the column names under
 * which values are read and sent, so renaming one changes what is stored.
 */
function tournamentTypeGroups({ i18n }: TournamentViewModel): RuleGroup[] {
  const { t } = i18n
  return [
    {
      title: t('tournaments.cockpit.rules.group.scoring', 'Scoring'),
      fields: [
        numberOf('ToNumDist', {
          label: t('tournaments.cockpit.rules.field.distanceCount', 'Number of distances'),
          hint: t(
            'tournaments.cockpit.rules.help.distanceCount',
            'Example: 2 for a classic 2-distance qualification round.',
          ),
        }),
        numberOf('ToNumEnds', {
          label: t('tournaments.cockpit.rules.field.endsPerDistance', 'Ends per distance'),
          hint: t(
            'tournaments.cockpit.rules.help.endsPerDistance',
            'For new sessions. The others keep theirs, which stand in “Planning and sessions”.',
          ),
        }),
        numberOf('ToMaxDistScore', {
          label: t('tournaments.cockpit.rules.field.maxDistanceScore', 'Maximum score per distance'),
        }),
        selectOf('ToDouble', yesOrNo(i18n), {
          label: t('tournaments.cockpit.rules.field.doubleRound', 'Double round'),
        }),
      ],
    },
    tieBreaks('To', i18n),
    {
      title: t('tournaments.cockpit.rules.group.finals', 'Finals and rankings'),
      fields: [
        numberOf('ToMaxFinIndScore', {
          label: t('tournaments.cockpit.rules.field.individualFinalMaxScore', 'Individual final max score'),
        }),
        numberOf('ToMaxFinTeamScore', {
          label: t('tournaments.cockpit.rules.field.teamFinalMaxScore', 'Team final max score'),
        }),
        numberOf('ToElimination', {
          label: t('tournaments.cockpit.rules.field.eliminationRounds', 'Elimination rounds'),
        }),
        numberOf('ToElabTeam', {
          label: t('tournaments.cockpit.rules.field.teamRankingMethod', 'Team ranking method'),
        }),
        numberOf('ToCategory', {
          label: t('tournaments.cockpit.rules.field.tournamentCategory', 'Competition category'),
          hint: t('tournaments.cockpit.rules.help.tournamentCategory', 'Optional category used by some rule packs.'),
        }),
      ],
    },
  ]
}

/**
 * codeField gives a list, which is spread in, and is told whether the item is new. The `value` of
 * a field is its preset where nothing is stored: a new division starts as not para and as
 * available for registrations.
 */
const divisionGroups: GroupsOf = ({ i18n }, isNew) => {
  const { t } = i18n
  return [
    {
      fields: [
        ...codeField(
          isNew,
          'DivId',
          4,
          { label: t('tournaments.cockpit.rules.field.divisionCode', 'Division code') },
          i18n,
        ),
        textOf(
          'DivDescription',
          {
            label: t('tournaments.cockpit.rules.field.divisionName', 'Division name'),
            hint: t(
              'tournaments.cockpit.rules.help.divisionName',
              'Visible name, for example Recurve, Compound or Barebow.',
            ),
          },
          50,
        ),
        selectOf('DivIsPara', yesOrNo(i18n), {
          label: t('tournaments.cockpit.rules.field.paraDivision', 'Para division'),
          value: '0',
        }),
        selectOf('DivAthlete', yesOrNo(i18n), {
          label: t('tournaments.cockpit.rules.field.availableForEntries', 'Available for registrations'),
          value: '1',
        }),
        orderField('DivViewOrder', i18n),
      ],
    },
  ]
}

const classGroups: GroupsOf = ({ i18n, state }, isNew) => {
  const { t } = i18n
  // The choices come from the rules loaded when the dialog opens. A class may name a division or
  // class that has since gone; the dialog adds such codes to the choices itself.
  const divisions = state.divisions.map(({ DivId, DivDescription }) => ({ value: DivId, label: DivDescription }))
  const classes = state.classes.map(({ ClId, ClDescription }) => ({ value: ClId, label: ClDescription }))
  // The values are text although they look like numbers, because valuesOf turns what is stored
  // into text before it is matched with a choice: a stored 1 becomes '1' and selects Women. A new
  // class starts with '-1', all genders.
  const sexes = [
    { value: '-1', label: t('tournaments.cockpit.rules.sex.all', 'All genders') },
    { value: '1', label: t('tournaments.cockpit.rules.sex.women', 'Women') },
    { value: '0', label: t('tournaments.cockpit.rules.sex.men', 'Men') },
  ]
  return [
    {
      fields: [
        ...codeField(isNew, 'ClId', 6, { label: t('tournaments.cockpit.rules.field.classCode', 'Class code') }, i18n),
        textOf(
          'ClDescription',
          {
            label: t('tournaments.cockpit.rules.field.className', 'Class name'),
            hint: t('tournaments.cockpit.rules.help.className', 'Visible age/gender category name.'),
          },
          50,
        ),
        selectOf('ClSex', sexes, { label: t('tournaments.cockpit.rules.field.gender', 'Gender'), value: '-1' }),
        numberOf('ClAgeFrom', { label: t('tournaments.cockpit.rules.field.ageFrom', 'Minimum age') }),
        numberOf('ClAgeTo', {
          label: t('tournaments.cockpit.rules.field.ageTo', 'Maximum age'),
          hint: t('tournaments.cockpit.rules.help.ageTo', 'None means no limit.'),
        }),
        selectOf('ClIsPara', yesOrNo(i18n), {
          label: t('tournaments.cockpit.rules.field.paraClass', 'Para class'),
          value: '0',
        }),
        selectOf('ClAthlete', yesOrNo(i18n), {
          label: t('tournaments.cockpit.rules.field.availableForEntries', 'Available for registrations'),
          value: '1',
        }),
        orderField('ClViewOrder', i18n),
        {
          name: 'ClDivisionsAllowed',
          control: 'codes',
          choices: divisions,
          label: t('tournaments.cockpit.rules.field.allowedDivisions', 'Allowed divisions'),
          hint: t('tournaments.cockpit.rules.help.allowedDivisions', 'None chosen means that all are allowed.'),
        },
        {
          name: 'ClValidClass',
          control: 'codes',
          choices: classes,
          label: t('tournaments.cockpit.rules.field.upclassTarget', 'Classes in which its archers may shoot'),
        },
      ],
    },
  ]
}

/**
 * The code is limited to 2 characters and the name to 50. There is no preset beyond what the
 * shared field helpers bring.
 */
const subClassGroups: GroupsOf = ({ i18n }, isNew) => {
  const { t } = i18n
  return [
    {
      fields: [
        ...codeField(
          isNew,
          'ScId',
          2,
          { label: t('tournaments.cockpit.rules.field.subClassCode', 'Sub-class code') },
          i18n,
        ),
        textOf(
          'ScDescription',
          {
            label: t('tournaments.cockpit.rules.field.subClassName', 'Sub-class name'),
            hint: t('tournaments.cockpit.rules.help.subClassName', 'Visible name for this regional sub-division.'),
          },
          50,
        ),
        orderField('ScViewOrder', i18n),
      ],
    },
  ]
}

/**
 * The pattern of categories takes the place of a code here, so codeField handles it like the code
 * of a division. After it comes one text field for each number from distancesOf, with the column
 * named after it: 2 gives Td2.
 */
const distanceGroups: GroupsOf = ({ i18n, state }, isNew) => {
  const { t } = i18n
  return [
    {
      fields: [
        ...codeField(
          isNew,
          'TdClasses',
          20,
          {
            label: t('tournaments.cockpit.rules.field.appliesTo', 'Applies to'),
            hint: t(
              'tournaments.cockpit.rules.help.appliesTo',
              'Division and class together, such as CLU18F. % stands for any text: CL% is all of the division CL.',
            ),
            isWide: true,
          },
          i18n,
        ),
        ...distancesOf(state.tournament).map((number) =>
          textOf(
            `Td${number}`,
            {
              label: t('tournaments.cockpit.rules.field.distanceNumber', { number }, 'Distance {number}'),
              hint: t('tournaments.cockpit.rules.help.distanceValue', 'Such as 70m-1.'),
            },
            10,
          ),
        ),
      ],
    },
  ]
}

/**
 * Unlike for distances, the pattern is a plain text field, and new and existing faces get the same
 * form. Each distance adds two neighbouring fields, so number 2 gives TfT2 for the type and TfW2
 * for the diameter; flatMap keeps them in one flat list.
 */
const targetFaceGroups: GroupsOf = ({ i18n, state }) => {
  const { t } = i18n
  return [
    {
      fields: [
        textOf(
          'TfName',
          { label: t('tournaments.cockpit.rules.field.targetFaceName', 'Target face name'), isWide: true },
          50,
        ),
        textOf(
          'TfClasses',
          {
            label: t('tournaments.cockpit.rules.field.appliesTo', 'Applies to'),
            hint: t(
              'tournaments.cockpit.rules.help.appliesTo',
              'Division and class together, such as CLU18F. % stands for any text: CL% is all of the division CL.',
            ),
          },
          20,
        ),
        textOf(
          'TfRegExp',
          {
            label: t('tournaments.cockpit.rules.field.advancedMatchRule', 'Advanced matching rule'),
            hint: t(
              'tournaments.cockpit.rules.help.advancedMatchRule',
              'Only change this when you know the Ianseo rule expression.',
            ),
          },
          255,
        ),
        selectOf('TfDefault', yesOrNo(i18n), {
          label: t('tournaments.cockpit.rules.field.defaultTargetFace', 'Default target face'),
          value: '0',
        }),
      ],
    },
    {
      title: t('tournaments.cockpit.rules.group.targetFacesByDistance', 'Target faces by distance'),
      fields: distancesOf(state.tournament).flatMap((number) => [
        selectOf(`TfT${number}`, faceChoices(i18n), {
          label: t('tournaments.cockpit.rules.field.targetTypeNumber', { number }, 'Target type {number}'),
          value: '0',
        }),
        numberOf(`TfW${number}`, {
          label: t('tournaments.cockpit.rules.field.targetSizeNumber', { number }, 'Diameter {number} in cm'),
        }),
      ]),
    },
    tieBreaks('Tf', i18n),
  ]
}

/**
 * Record makes the type checker ask for an entry for each RuleKind, so a new kind cannot be
 * forgotten here. Both kinds of event share one builder, whose flag is true for teams.
 */
export const groupsOf: Record<RuleKind, GroupsOf> = {
  'tournament-type': tournamentTypeGroups,
  division: divisionGroups,
  class: classGroups,
  'sub-class': subClassGroups,
  distance: distanceGroups,
  'target-face': targetFaceGroups,
  'individual-event': eventGroups(false),
  'team-event': eventGroups(true),
}

/** The item as it is stored, with what the dialog asks of an event besides its own columns. */
export const storedFields = ({ row, event }: RuleItem): Fields => ({
  ...row,
  ...(event && {
    MarwenDivisions: codesOf(event.links, 'EcDivision').join(),
    MarwenClasses: codesOf(event.links, 'EcClass').join(),
    MarwenSubClasses: codesOf(event.links, 'EcSubClass').join(),
    MarwenTeamSize: teamSizeOf(event.links),
    MarwenRankingMode: event.mode,
  }),
})

/** What stands in the dialog before anybody types. */
export function valuesOf(groups: readonly RuleGroup[], stored: Fields = {}): RuleValues {
  const read = ({ name, control, value = '' }: RuleField) => {
    // Only null and undefined fall back to the preset, so a stored 0 or empty text is kept. This
    // applies to an existing item with an empty column as well, not just to a new one.
    const text = String(stored[name] ?? value)
    // Splitting an empty text gives one empty code, which the filter takes out: '' becomes an
    // empty list, and 'CO,CL' becomes CO and CL.
    if (control === 'codes') return text.split(',').filter(Boolean)
    // An empty text has to become null, since Number('') would be 0 and an empty field would then
    // show a real value.
    if (control === 'number') return text === '' ? null : Number(text)
    // Scoring columns hold letters, while the form shows the arrow values they stand for: YG reads
    // "X, 6".
    return TIEBREAK_CHAR_FIELD.test(name) ? charsToValues(text) : text
  }
  return Object.fromEntries(groups.flatMap(({ fields }) => fields).map((field) => [field.name, read(field)]))
}

/**
 * Gives two values one comparable text. Lists are sorted, so the order in which codes were ticked
 * is no change, and they are copied first because sort would reorder the form's own list.
 * Undefined, null and an empty list all become '', while 0 becomes '0' and stays different from an
 * empty field.
 */
const textIn = (value: RuleValues[string] = '') => (Array.isArray(value) ? [...value].sort().join() : `${value ?? ''}`)

/** The letters of what was typed, be it values or letters. Several letters print "X": one that counts already stays. */
function lettersIn(typed: string, counted: string) {
  // The lower-case reading comes first so that a typed X is taken as the value X and not as the
  // letter. If that gives no letters, the text is read as typed, which lets capital letters such
  // as GF be entered directly.
  const letters = valuesToChars(typed.toLowerCase()) || valuesToChars(typed)
  // Two letters are alike if they print the same value, whatever face they belong to.
  const isSamePrint = (letter: string) => (other: string) => charsToValues(other) === charsToValues(letter)
  // With YG stored, a typed X first gives K; Y prints X as well and is already stored, so Y is
  // kept. With nothing stored, K remains. Without this step, retyping a value could switch the
  // rule to the letter of another face.
  return [...letters].map((letter) => [...counted].find(isSamePrint(letter)) ?? letter).join('')
}

/** What somebody has changed, as the store takes it, and what stood there before. */
export function changeOf(values: RuleValues, shown: RuleValues, stored: Fields) {
  // The comparison uses the form's shape on both sides, before any translation to letters. A field
  // missing from `shown` compares as empty, so for a new item each filled field counts as changed
  // and the empty ones are left out.
  const names = Object.keys(values).filter((name) => textIn(values[name]) !== textIn(shown[name]))
  // Only scoring fields are translated. The others go out as text: a cleared number as '', a 3 as
  // '3', and the codes CO and CL as 'CL,CO', sorted.
  const written = (name: string) => {
    const text = textIn(values[name])
    return TIEBREAK_CHAR_FIELD.test(name) ? lettersIn(text, String(stored[name] ?? '')) : text
  }
  // `was` takes the raw stored value and not the one on screen, for the same names as `fields`, so
  // that it can be compared with the column. With nothing stored its entries are undefined, and
  // the dialog leaves `was` out for a new item.
  return {
    fields: Object.fromEntries(names.map((name) => [name, written(name)])),
    was: Object.fromEntries(names.map((name) => [name, stored[name]])),
  }
}
