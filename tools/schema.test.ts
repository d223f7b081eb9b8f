/*
 * Compares each generated SQL file on disk with the text computed from the schema.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { SQL_FOLDER, schemaFiles } from './schema'

test.each(Object.entries(schemaFiles))('%s says what the schema says; `npm run schema` writes it anew', (file, sql) => {
  expect(readFileSync(join(SQL_FOLDER, file), 'utf8')).toBe(sql)
})
