import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { RULES_FOLDER, ruleFiles } from './rules'

test('the files are those that the definitions give; `npm run rules` writes them anew', () => {
  const files = readdirSync(RULES_FOLDER).map((file) => [file, readFileSync(join(RULES_FOLDER, file), 'utf8')])
  expect(Object.fromEntries(files)).toEqual(ruleFiles)
})
