/*
 * Checks which classes, divisions and target faces the rules leave to an archer. The tables run
 * from sex and birth date to age classes, from an age class to the classes it opens, and from
 * there to divisions and faces. Several cases show the common fallback: where the rules would
 * leave nothing, everything is offered.
 */
import { expect, test } from 'vitest'
import {
  type ClassRule,
  getAllowedAgeClasses,
  getAllowedClassesForAgeClass,
  getAllowedDivisionsForSelection,
  getAllowedTargetFaces,
  numberedTargetFaces,
  resolveTargetFaceId,
  targetFaceMatchesCategory,
} from './eligibility'

/**
 * Open to both sexes and to ages 1 to 99 unless a case says otherwise. ClId must stay the first
 * key, because codes reads the first value of each object.
 */
const classOf = (ClId: string, values: Partial<ClassRule> = {}): ClassRule => ({
  ClId,
  ClDescription: '',
  ClSex: -1,
  ClAgeFrom: 1,
  ClAgeTo: 99,
  ClValidClass: '',
  ClDivisionsAllowed: '',
  ...values,
})
/**
 * The lists use different separators on purpose, "GONE" names a class that does not exist, and the
 * highest age 0 of S1F means no limit.
 */
const CLASSES = [
  classOf('U18F', { ClSex: 1, ClAgeTo: 17, ClValidClass: 'U18F|U21F;S1F' }),
  classOf('U21F', { ClSex: 1, ClAgeFrom: 18, ClAgeTo: 20, ClDivisionsAllowed: 'CL,CO' }),
  classOf('S1F', { ClSex: 1, ClAgeFrom: 21, ClAgeTo: 0 }),
  classOf('U18H', { ClSex: 0, ClAgeTo: 17, ClValidClass: 'GONE' }),
  classOf('OPEN', { ClAgeFrom: 18, ClAgeTo: 20 }),
]
const DIVISIONS = ['CL', 'CO', 'BB'].map((DivId) => ({ DivId, DivDescription: DivId }))
const codes = (rules: readonly object[]) => rules.map((rule) => Object.values(rule)[0]).join()

// Only the years count: born on 2008-12-31, somebody is 17 in 2025 although his birthday is still
// to come. Without a birth date only the sex decides. No class fits a man of 75, so he is offered
// all of them.
test.each([
  [1, '2008-12-31', 'U18F'],
  [1, '2007-01-01', 'U21F,OPEN'],
  [1, '2005-06-01', 'U21F,OPEN'],
  [1, '1950-06-01', 'S1F'],
  [1, '', 'U18F,U21F,S1F,OPEN'],
  [null, '2008-12-31', 'U18F,U18H'],
  [0, '1950-06-01', 'U18F,U21F,S1F,U18H,OPEN'],
])('sex %j, born on %j, may enter %s', (sex, birthDate, allowed) => {
  expect(codes(getAllowedAgeClasses(CLASSES, sex, birthDate, '2025-01-02'))).toBe(allowed)
})

// U21F lists no classes and opens just itself. U18H lists only the missing one, which leaves
// nothing and so opens all.
test.each([
  ['U18F', 'U18F,U21F,S1F'],
  ['U21F', 'U21F'],
  ['U18H', 'U18F,U21F,S1F,U18H,OPEN'],
  ['', 'U18F,U21F,S1F,U18H,OPEN'],
])('the age class %j may shoot in %s', (ageClass, allowed) => {
  const rule = CLASSES.find(({ ClId }) => ClId === ageClass)
  expect(codes(getAllowedClassesForAgeClass(CLASSES, rule))).toBe(allowed)
})

// The chosen class decides even if it names no divisions: U18F gives all three, not the two of the
// age class U21F.
test.each([
  ['U18F', 'U21F', 'CL,CO'],
  ['U21F', 'U18F', 'CL,CO,BB'],
  ['U21F', '', 'CL,CO'],
  ['', '', 'CL,CO,BB'],
])('of the age class %j, the class %j may choose %s', (ageClass, archerClass, allowed) => {
  expect(codes(getAllowedDivisionsForSelection(DIVISIONS, CLASSES, ageClass, archerClass))).toBe(allowed)
})

const face = (TfId: number, TfClasses: string, TfDefault = '', TfRegExp = '') => ({
  TfId,
  TfClasses,
  TfRegExp,
  TfDefault,
  TfName: '',
})

// "%" stands for any run of characters, even none, and "_" for exactly one. An expression takes
// precedence over the classes, and one that cannot be read matches nothing, even beside "%".
test.each([
  ['CL%', '', 'CLS1F', true],
  ['CL%', '', 'CL', true],
  ['CL%', '', 'XCL', false],
  ['cl_', '', 'CLS', true],
  ['CL_', '', 'CLS1', false],
  ['', '', 'CLS1F', true],
  ['*', '', 'CLS1F', false],
  ['CL%', '^CO', 'COS1F', true],
  ['%', '^C[', 'CLS1F', false],
])('the face for %j, or %j, is %s’s: %j', (classes, expression, category, isMatch) => {
  expect(targetFaceMatchesCategory(face(1, classes, '', expression), category)).toBe(isMatch)
})

test('the wanted face of a category comes first, then its default one', () => {
  const faces = [face(9, 'CL%', '1'), face(1, 'CO%'), face(2, 'CL%'), face(4, 'CL%')]
  expect(codes(getAllowedTargetFaces(faces, 'CL', 'S1F', 4))).toBe('4,9,2')
  // No face is for BB, so all are offered, the default one first and the others in their given
  // order.
  expect(codes(getAllowedTargetFaces(faces, 'BB', 'S1F'))).toBe('9,1,2,4')
  expect(codes(numberedTargetFaces(faces, 'CL', 'S1F'))).toBe('2,4,9')
  // Face 1 is for CO and cannot be had by CL, so wanting it gives the default 9, just as wanting
  // none does.
  expect([0, 1, 2].map((wanted) => resolveTargetFaceId(faces, 'CL', 'S1F', wanted))).toEqual([9, 9, 2])
})
