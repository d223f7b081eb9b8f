/*
 * Checks that setFor finds a named set whatever its letter case or folder, but falls back to the
 * discipline's default if the name is empty or does not fit.
 */
import { expect, test } from 'vitest'
import { catalog } from '../../../rules/catalogue'
import { setFor } from './inscriptions'

test.each([
  ['indoor-25m', undefined, 'SetFrSelectif-Type7.json'],
  ['outdoor-70m', 'fr/setfrtae-para.JSON', 'SetFRTAE-Para.json'],
  ['outdoor-50m', 'FR/SetFrBeursault.json', 'SetFRTAE-Valides.json'],
  [undefined, '', 'SetFRTAE-Valides.json'],
])('a competition of %j with the set %j follows %s', (discipline, marwenSetFile, file) => {
  expect(setFor({ discipline, marwenSetFile }, catalog.sets).file).toBe(file)
})
