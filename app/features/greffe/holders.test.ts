/*
 * Runs one fixed list of five archers through both lookups: a whole typed text must give one
 * holder or nobody, and a scan at the end of a field must also give its length.
 */
import { expect, test } from 'vitest'
import type { DeskEntry } from '../../core/engine/greffe/bundle'
import type { LedgerPerson } from '../../core/engine/greffe/ledger'
import { createHolders } from './holders'

/**
 * Blanc and Brun share an empty licence and the category CL-S1H, so “-CL-S1H” must find nobody,
 * while “-BB-S1H” fits Noir alone.
 */
const starts = [
  ['1234567A', 'Petit', 'CL'],
  ['GBR-77', 'Hill', 'CO'],
  ['', 'Noir', 'BB'],
  ['', 'Blanc', 'CL'],
  ['', 'Brun', 'CL'],
].map(([code = '', lastName = '', division = ''], index) => ({
  ...({ id: index + 1, code, lastName, firstName: 'Jo', division, cls: 'S1H' } as DeskEntry),
}))
const people = starts.map(({ id, code, lastName }) => ({ code, lastName, entryIds: [id] }) as Partial<LedgerPerson>)
const holders = createHolders({ entries: starts }, { people: people as LedgerPerson[] })

test.each([
  [' 1234567a ', 'Petit'],
  ['1234567A-CL-S1H', 'Petit'],
  ['1234567A-CO-S2H', 'Petit'],
  ['GBR-77', 'Hill'],
  ['GBR-77-CO-S1H', 'Hill'],
  ['-BB-S1H', 'Noir'],
  ['-CL-S1H', undefined],
  ['9999999Z-CL-S1H', undefined],
  ['', undefined],
])('%j is the licence or the badge of %s', (typed, name) => {
  expect(holders.of(typed)?.lastName).toBe(name)
})

test.each([
  ['12,501234567A', 'Petit', '12,50'],
  ['Left bow 1234567a-CL-S1H', 'Petit', 'Left bow '],
  ['12,50GBR-77-CO-S1H', 'Hill', '12,50'],
  ['1234567A has a new bow', undefined, ''],
  ['9999999Z-CL-S1H', undefined, ''],
])('what was scanned into a field is found behind what stood there: %j', (text, name, before) => {
  const found = holders.behind(text)
  // The length counts from the end: 8 for “12,501234567A”, which leaves “12,50”. Where nobody is
  // found, both second values are undefined, whatever the row's last column holds.
  expect([found?.person.lastName, found && text.slice(0, -found.length)]).toEqual([name, name && before])
})
