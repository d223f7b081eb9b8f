/*
 * Checks how settleCategory turns a wanted category into one the rules allow. A fixed card
 * supplies classes, divisions and faces for the table of wishes, and the last two tests vary its
 * entries or lists. They work on copies, so the tests can run in any order.
 */
import { expect, test } from 'vitest'
import type { ArcherRegistrationCard } from '../../core/engine/registrations/registration'
import { type Category, settleCategory } from './categories'

const classes = [
  { ClId: 'U18F', ClValidClass: 'U18F,S1F', ClDivisionsAllowed: '' },
  { ClId: 'S1F', ClValidClass: '', ClDivisionsAllowed: 'CL,CO' },
  { ClId: 'S2F', ClValidClass: 'S1F,S2F', ClDivisionsAllowed: '' },
].map((rule) => ({ ...rule, ClDescription: '', ClSex: 1, ClAgeFrom: 1, ClAgeTo: 99 }))
const face = { TfName: '', TfRegExp: '', TfDefault: '1' }

/**
 * The entry carries an age class alone, so it cannot match a wish on all three codes and the lists
 * decide. It still adds S2F to the age classes offered, of which the list itself holds just U18F.
 */
const card = {
  entries: [{ EnAgeClass: 'S2F' }],
  allowedOptions: {
    allClasses: classes,
    allDivisions: ['BB', 'CL', 'CO'].map((DivId) => ({ DivId, DivDescription: '' })),
    allTargetFaces: [
      { ...face, TfId: 1, TfClasses: 'CL%' },
      { ...face, TfId: 2, TfClasses: 'CO%' },
    ],
    ageClasses: classes.slice(0, 1),
    subClasses: [],
  },
} as unknown as ArcherRegistrationCard

/**
 * Face 0 is in no list here, so a wish without a face ends with the first one allowed.
 */
const wish = (ageClassCode: string, classCode: string, divisionCode: string, targetFaceId = 0): Category => ({
  ageClassCode,
  classCode,
  divisionCode,
  targetFaceId,
  subClassCode: '',
})

test.each([
  ['an older class stays where the age allows it', wish('U18F', 'S1F', 'CO', 2), wish('U18F', 'S1F', 'CO', 2)],
  [
    'a division that the class does not shoot gives way, and its face',
    wish('U18F', 'S1F', 'BB', 2),
    wish('U18F', 'S1F', 'CL', 1),
  ],
  ['the own class comes before the others', wish('S2F', '', 'CL'), wish('S2F', 'S2F', 'CL', 1)],
  ['a licence opens no class to which the archer is too young', wish('S1F', '', 'CL'), wish('U18F', 'U18F', 'CL', 1)],
  ['codes of another season give way to what is open', wish('W', 'W', 'X'), wish('U18F', 'U18F', 'BB', 1)],
])('%s', (_, wanted, category) => {
  expect(settleCategory(card, wanted).category).toEqual(category)
})

test('who is registered in a class that was deleted since stays there until he is given another', () => {
  // All three codes are filled here, because an entry is kept only when division, age class and
  // class all equal the wish.
  const entry = { EnDivision: 'CL', EnAgeClass: 'S3F', EnClass: 'S3F', EnSubClass: '', EnTargetFace: 1 }
  const registered = { ...card, entries: [entry] } as unknown as ArcherRegistrationCard
  expect(settleCategory(registered, wish('S3F', 'S3F', 'CL', 1)).category).toEqual(wish('S3F', 'S3F', 'CL', 1))
  expect(settleCategory(registered, wish('U18F', 'U18F', 'CL', 1)).category).toEqual(wish('U18F', 'U18F', 'CL', 1))
})

test('who is registered in the class of his age is offered it once', () => {
  // As the server answers it, where no two lists share their rows.
  const { entries, allowedOptions } = structuredClone(card)
  // Cloned by a second call, since a single structuredClone keeps rows shared between lists, and a
  // comparison by object instead of ClId would go unnoticed.
  const answer = { entries, allowedOptions: { ...allowedOptions, ageClasses: structuredClone(classes) } }
  const { choices } = settleCategory(answer, wish('S2F', 'S2F', 'CL'))
  expect(choices.ageClasses.map(({ ClId }) => ClId)).toEqual(['U18F', 'S1F', 'S2F'])
})
