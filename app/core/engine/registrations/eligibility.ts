import { dayOf, localDay } from '../../days'
import { likePattern } from '../../db/like'
import type { ClassesRow, DivisionsRow, TargetFacesRow } from '../../db/schema'
import { codesIn } from '../rules/codes'

export type ClassRule = Pick<
  ClassesRow,
  'ClId' | 'ClDescription' | 'ClSex' | 'ClAgeFrom' | 'ClAgeTo' | 'ClValidClass' | 'ClDivisionsAllowed'
>
export type DivisionRule = Pick<DivisionsRow, 'DivId' | 'DivDescription'>
export type FaceRule = Pick<TargetFacesRow, 'TfId' | 'TfName' | 'TfClasses' | 'TfRegExp' | 'TfDefault'>

/** Among what archers may choose, in the order in which it is offered: default faces come first. */
export interface CategoryRules {
  classes: readonly ClassRule[]
  divisions: readonly DivisionRule[]
  targetFaces: readonly FaceRule[]
}

/** Somebody to whom the rules leave no choice may choose among all. */
const orAll = <Item>(allowed: readonly Item[], all: readonly Item[]) => (allowed.length ? allowed : all)

const yearOf = (day: string) => Number(day.slice(0, 4))

/**
 * The classes open to somebody of this sex who turns so old in the year of the competition. Without a highest age, a
 * class has no limit.
 */
export function getAllowedAgeClasses<Rule extends ClassRule>(
  classes: readonly Rule[],
  sex: number | null | undefined,
  birthDate: string,
  tournamentDate: string,
): readonly Rule[] {
  const born = dayOf(birthDate)
  const age = born ? yearOf(dayOf(tournamentDate) ?? localDay()) - yearOf(born) : undefined
  const allowed = classes.filter(
    ({ ClSex, ClAgeFrom, ClAgeTo }) =>
      (sex == null || ClSex === -1 || ClSex === sex) &&
      (age === undefined || (ClAgeFrom <= age && (!ClAgeTo || age <= ClAgeTo))),
  )
  return orAll(allowed, classes)
}

/** The classes in which somebody of an age class may shoot. */
export function getAllowedClassesForAgeClass<Rule extends ClassRule>(
  classes: readonly Rule[],
  ageClass: Pick<ClassRule, 'ClId' | 'ClValidClass'> | undefined,
): readonly Rule[] {
  if (!ageClass) return classes
  const codes = codesIn(ageClass.ClValidClass)
  const allowed = codes.length ? codes : [ageClass.ClId]
  return orAll(
    classes.filter(({ ClId }) => allowed.includes(ClId)),
    classes,
  )
}

/** The classes that somebody may shoot in, each with the age class that opens it. */
export function getOpenClasses<Rule extends ClassRule>(
  classes: readonly Rule[],
  sex: number | null | undefined,
  birthDate: string,
  tournamentDate: string,
): Map<Rule, Rule> {
  const ageClasses = getAllowedAgeClasses(classes, sex, birthDate, tournamentDate)
  const own = ageClasses.map((ageClass) => [ageClass, ageClass] as const)
  const others = ageClasses.flatMap((ageClass) =>
    getAllowedClassesForAgeClass(classes, ageClass).map((open) => [open, ageClass] as const),
  )
  return new Map([...others.reverse(), ...own])
}

/** The divisions open to a class; before one is chosen, those open to the age class. */
export function getAllowedDivisionsForSelection<Rule extends DivisionRule>(
  divisions: readonly Rule[],
  classes: readonly ClassRule[],
  ageClassCode: string,
  classCode: string,
): readonly Rule[] {
  const ruleOf = (code: string) => classes.find(({ ClId }) => ClId === code)
  const codes = codesIn((ruleOf(classCode) ?? ruleOf(ageClassCode))?.ClDivisionsAllowed)
  return orAll(
    divisions.filter(({ DivId }) => codes.includes(DivId)),
    divisions,
  )
}

function isMatch(expression: string, text: string) {
  try {
    return new RegExp(expression).test(text)
  } catch {
    return false
  }
}

/** Whether a face is for a category: the code of its division with that of its class behind it. */
export function targetFaceMatchesCategory({ TfClasses, TfRegExp }: FaceRule, category: string): boolean {
  if (TfRegExp.trim()) return isMatch(TfRegExp.trim(), category)
  return !TfClasses.trim() || likePattern(TfClasses.trim()).test(category)
}

const facesOf = <Rule extends FaceRule>(faces: readonly Rule[], divisionCode: string, classCode: string) =>
  faces.filter((face) => targetFaceMatchesCategory(face, divisionCode.trim() + classCode.trim()))

const isDefault = ({ TfDefault }: FaceRule) => Number(TfDefault) === 1

/** The faces on which a category may shoot: the preferred one first, then the default ones. */
export function getAllowedTargetFaces<Rule extends FaceRule>(
  faces: readonly Rule[],
  divisionCode: string,
  classCode: string,
  preferredFaceId?: number,
): readonly Rule[] {
  if (!divisionCode || !classCode) return faces
  const order = (face: Rule) => (face.TfId === preferredFaceId ? 0 : isDefault(face) ? 1 : 2)
  return orAll(facesOf(faces, divisionCode, classCode), faces).toSorted((a, b) => order(a) - order(b))
}

/** The wanted face where the category may shoot on it, else the category's default one; 0 without any faces. */
export function resolveTargetFaceId(
  faces: readonly FaceRule[],
  divisionCode: string,
  classCode: string,
  wantedFaceId = 0,
): number {
  return getAllowedTargetFaces(faces, divisionCode, classCode, wantedFaceId)[0]?.TfId ?? 0
}

/** The faces of a category as import files number them, from 0 on: by their ids. */
export const numberedTargetFaces = <Rule extends FaceRule>(
  faces: readonly Rule[],
  divisionCode: string,
  classCode: string,
): Rule[] => facesOf(faces, divisionCode, classCode).sort((a, b) => a.TfId - b.TfId)
