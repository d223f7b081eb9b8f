/*
 * Compares the rule files on disk with the texts computed from their definitions, without writing
 * any.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { gunzipSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { PUBLIC_FOLDER, RULE_FOLDERS, ruleFiles } from './rules'

test('the files are those that the definitions give; `npm run rules` writes them anew', () => {
  const standing = RULE_FOLDERS.flatMap((folder) =>
    readdirSync(join(PUBLIC_FOLDER, folder)).map((name) => `${folder}/${name}`),
  ).filter((path) => /\.(json|gz)$/.test(path))
  // Paths of both sides are read: a leftover file shows up as an extra key, and a missing one
  // makes the read throw.
  const texts = [...new Set([...standing, ...Object.keys(ruleFiles)])].map((path) => {
    const bytes = readFileSync(join(PUBLIC_FOLDER, path))
    return [path, (path.endsWith('.gz') ? gunzipSync(bytes) : bytes).toString()]
  })
  expect(Object.fromEntries(texts)).toEqual(ruleFiles)
})
