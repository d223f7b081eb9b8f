import { categoryCode } from '../../core/engine/names'
import {
  type ClassRule,
  type DivisionRule,
  type FaceRule,
  getAllowedClassesForAgeClass,
  getAllowedDivisionsForSelection,
  getAllowedTargetFaces,
} from '../../core/engine/registrations/eligibility'
import type { ArcherRegistrationCard } from '../../core/engine/registrations/registration'

/** What an archer shoots, chosen once for all sessions. */
export interface Category {
  divisionCode: string
  ageClassCode: string
  classCode: string
  subClassCode: string
  targetFaceId: number
}

interface Choices {
  ageClasses: readonly ClassRule[]
  classes: readonly ClassRule[]
  divisions: readonly DivisionRule[]
  targetFaces: readonly FaceRule[]
  subClasses: readonly { code: string; label: string }[]
}

/** The wanted value while it can be chosen, else the first one that can. */
const among = <Value>(wanted: Value, values: readonly Value[], none: Value) =>
  values.includes(wanted) ? wanted : (values[0] ?? none)

/** What of a category the rules may no longer have. */
const CODES = ['divisionCode', 'ageClassCode', 'classCode'] as const

/**
 * The choices that are left, each by those before it, and the category with all that no longer fits replaced. What the
 * archer is registered for stays, also where the rules have lost it since.
 */
export function settleCategory(
  { allowedOptions, entries }: Pick<ArcherRegistrationCard, 'allowedOptions' | 'entries'>,
  wanted: Category,
): { category: Category; choices: Choices } {
  const { allClasses, allDivisions, allTargetFaces, subClasses } = allowedOptions
  // Who is registered in another age class may stay there.
  const entered = allClasses.filter(({ ClId }) => entries.some(({ EnAgeClass }) => EnAgeClass === ClId))
  const isOffered = (rule: ClassRule) => allowedOptions.ageClasses.some(({ ClId }) => ClId === rule.ClId)
  const ageClasses = [...allowedOptions.ageClasses, ...entered.filter((rule) => !isOffered(rule))]
  const codes = (rules: readonly ClassRule[]) => rules.map(({ ClId }) => ClId)
  const registered = entries
    .map(categoryOf)
    .find((own) => CODES.every((name) => own[name] && own[name] === wanted[name]))
  const ageClassCode = registered?.ageClassCode ?? among(wanted.ageClassCode, codes(ageClasses), '')

  const ageClass = allClasses.find(({ ClId }) => ClId === ageClassCode)
  const classes = getAllowedClassesForAgeClass(allClasses, ageClass)
  const ownFirst = codes(classes).sort((one, other) => Number(other === ageClassCode) - Number(one === ageClassCode))
  const classCode = registered?.classCode ?? among(wanted.classCode, ownFirst, '')

  const divisions = getAllowedDivisionsForSelection(allDivisions, allClasses, ageClassCode, classCode)
  const divisionCodes = divisions.map(({ DivId }) => DivId)
  const divisionCode = registered?.divisionCode ?? among(wanted.divisionCode, divisionCodes, '')
  const targetFaces = getAllowedTargetFaces(allTargetFaces, divisionCode, classCode)
  const targetFaceId = among(
    wanted.targetFaceId,
    targetFaces.map(({ TfId }) => TfId),
    0,
  )
  return {
    category: { divisionCode, ageClassCode, classCode, subClassCode: wanted.subClassCode, targetFaceId },
    choices: { ageClasses, classes, divisions, targetFaces, subClasses },
  }
}

/** What the archer shoots already in this competition, else what the licence says. */
export function firstCategory({ entries: [entry], lookup }: ArcherRegistrationCard): Category {
  if (entry) return categoryOf(entry)
  return {
    divisionCode: lookup.LueDivision ?? '',
    ageClassCode: lookup.LueClass ?? '',
    // That of the archer's age: the licence may still name last season's.
    classCode: '',
    subClassCode: lookup.LueSubClass ?? '',
    targetFaceId: 0,
  }
}

type CategoryColumns = Pick<
  ArcherRegistrationCard['entries'][number],
  'EnDivision' | 'EnAgeClass' | 'EnClass' | 'EnSubClass' | 'EnTargetFace'
>

export const categoryOf = (entry: CategoryColumns): Category => ({
  divisionCode: entry.EnDivision,
  ageClassCode: entry.EnAgeClass,
  classCode: entry.EnClass,
  subClassCode: entry.EnSubClass,
  targetFaceId: entry.EnTargetFace,
})

/** A category in short: "CL S1H", and "CL S1H (U21H)" for who shoots above his age. */
export function formatCategory({
  ageClassCode,
  classCode,
  divisionCode,
}: Omit<Category, 'subClassCode' | 'targetFaceId'>) {
  const code = categoryCode({ EnDivision: divisionCode, EnClass: classCode || ageClassCode })
  return classCode && ageClassCode && classCode !== ageClassCode ? `${code} (${ageClassCode})` : code
}
