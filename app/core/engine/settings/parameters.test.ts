/*
 * Checks storing and reading a module's parameters on every listed dialect. Statements from set
 * are run in transactions, then one read is looked at through each of its accessors.
 */
import { describe, expect, test } from 'vitest'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { parametersOf } from './parameters'

describe.each(DIALECTS)('the parameters of a module on %s', (dialect) => {
  const db = useDatabase(dialect)

  test.each([
    ["Ianseo's form", undefined, 'a:1:{i:0;s:1:"A";}'],
    ['JSON', JSON.stringify, '{"0":"A"}'],
  ])('are kept as %s', async (_, encode, text) => {
    const { read, set } = parametersOf(db, 'FFTA', 7, encode)
    // set only builds statements; nothing is stored until the transaction runs them.
    await db.transaction([set('Winners', { 0: 'A' }), set('Days', ['B', 'C']), set('Length', 20), set('Gone', 'x')])
    // Without a value, set gives a statement that deletes the row.
    await db.transaction([set('Length', 25), set('Gone')])
    // The same name for competition 8 has a row of its own and must not show up in 7.
    await db.transaction([parametersOf(db, 'FFTA', 8, encode).set('Winners', 'others')])
    const { texts, map, list, value, isOn } = await read()
    expect(texts.Winners).toBe(text)
    // The serialized text of { 0: 'A' } equals that of ['A'], so map and list must both work on
    // either. A number holds no items and gives an empty map.
    expect([map('Winners'), list('Winners'), list('Days'), map('Length')]).toEqual([{ 0: 'A' }, ['A'], ['B', 'C'], {}])
    expect([value('Length'), value('Gone'), isOn('Length'), isOn('Gone')]).toEqual([25, undefined, true, false])
  })

  test('with a name that MariaDB would cut are refused there', () => {
    const { set } = parametersOf(db, 'FFTA', 7)
    // The length check throws while the statement is built, before any query, so the call is
    // wrapped for expect. This name has 34 characters; the limit is 30.
    const store = () => set('a name of more than thirty letters', 1)
    if (dialect === 'mysql') expect(store).toThrow('no room for a name this long')
    else expect(store).not.toThrow()
  })
})
