import { expect, test } from 'vitest'
import { splitStatements } from './statements'

test.each([
  ['SELECT 1; SELECT 2', ['SELECT 1', 'SELECT 2']],
  [
    "-- a; comment\nSET a=1;# another;\n/* a ; third */ INSERT 'x'",
    ['-- a; comment\nSET a=1', "# another;\n/* a ; third */ INSERT 'x'"],
  ],
  ['-- nothing\n;;  /* but ; comments */;', []],
  ["INSERT ('a;''b', \"c;\\\"d\", `e;f`);", ["INSERT ('a;''b', \"c;\\\"d\", `e;f`)"]],
  ["INSERT ('ends with a backslash\\\\'); INSERT (1)", ["INSERT ('ends with a backslash\\\\')", 'INSERT (1)']],
  ["INSERT ('-- # /* no comment');SELECT 4/2-1", ["INSERT ('-- # /* no comment')", 'SELECT 4/2-1']],
])('splits %j, wherever the file is cut', async (sql, statements) => {
  for (const size of [1, 2, 7, 1000]) {
    const parts = async function* () {
      for (let at = 0; at < sql.length; at += size) yield sql.slice(at, at + size)
    }
    const found: string[] = []
    for await (const { sql } of splitStatements(parts())) found.push(sql)
    expect(found).toEqual(statements)
  }
})

test('of a statement, the code is what stands in no text and no comment, wherever it is cut', async () => {
  // The escaped quote keeps `y` inside the text, and the version comment counts as code down to
  // its own quoted `'c'`.
  const sql = "-- a\nSELECT 'x\\' y', `n` /* b */ /*!50100 INTO 'c' */ # d\n, \"e\"; SELECT 1"
  for (const size of [1, 3, 1000]) {
    const parts = async function* () {
      for (let at = 0; at < sql.length; at += size) yield sql.slice(at, at + size)
    }
    const codes: string[] = []
    for await (const { code } of splitStatements(parts())) codes.push(code.replace(/\s+/g, ' '))
    expect(codes).toEqual(["SELECT , `n` /*!50100 INTO 'c' */ ,", 'SELECT 1'])
  }
})
