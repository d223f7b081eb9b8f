/*
 * Tests the archers view model against a service held in memory: paging after a deletion, answers
 * that arrive out of order, and a read that fails. `open` builds the model over a list of codes
 * which the fake service searches, pages and deletes from; each test then drives the model and
 * looks at its state.
 */
import { expect, test, vi } from 'vitest'
import { locatorOf } from '../../../tests/support/locator'
import { rowOf } from '../../core/db/rows'
import { LookUpEntries } from '../../core/db/schema/participants'
import type { ArcherQuery } from '../../core/engine/archers/archer-search'
import { createArchersViewModel } from './archers.vm'

/** A base of so many archers, whose licences count from 1. */
async function open(archers: number) {
  const codes = Array.from({ length: archers }, (_, index) => String(index + 1))
  const listArchers = vi.fn(async ({ q = '', page = 1, limit = 25 }: ArcherQuery) => {
    const found = codes.filter((code) => code.includes(q))
    const items = found.slice((page - 1) * limit, page * limit).map((LueCode) => rowOf(LookUpEntries, { LueCode }))
    return { items, total: found.length, page, limit }
  })
  const deleteArcher = async ({ code }: { code: string }) => codes.splice(codes.indexOf(code), 1)
  const vm = await createArchersViewModel(locatorOf({ archersService: { listArchers, deleteArcher } }))
  return { vm, listArchers }
}

test('whoever deletes the last archer of a page sees the one before it', async () => {
  const { vm } = await open(51)
  // With 25 to a page, page 3 holds just the 51st archer. Once that one is gone, 50 / 25 leaves
  // two full pages.
  await vm.setPage(3)
  expect(vm.state).toMatchObject({ archers: [{ code: '51' }], total: 51 })
  await vm.deleteArcher(vm.state.archers[0]!)
  expect(vm.state).toMatchObject({ filters: { page: 2 }, total: 50 })
  expect(vm.state.archers).toHaveLength(25)
})

test('the answer to what was typed last counts, whichever comes first', async () => {
  const { vm, listArchers } = await open(3)
  // Only the next call is slowed down, which is why this comes after `open`, whose model has
  // already read once. The search for '9' thus answers last, 20 ms later.
  listArchers.mockImplementationOnce(
    () => new Promise((answer) => setTimeout(answer, 20, { items: [], total: 0, page: 1, limit: 25 })),
  )
  await Promise.all([vm.setSearch('9'), vm.setSearch(' 3 ')])
  expect(vm.state).toMatchObject({ archers: [{ code: '3' }], total: 1, failure: undefined })
})

test('a list that cannot be read leaves what was shown, and says why', async () => {
  const { vm, listArchers } = await open(3)
  listArchers.mockRejectedValueOnce(new Error('No network'))
  await vm.setSearch('1')
  expect(vm.state).toMatchObject({ total: 3, failure: new Error('No network') })
  // The failed search stays in the filters, so this read looks for '1' and finds one of the three.
  await vm.list()
  expect(vm.state).toMatchObject({ total: 1, failure: undefined })
})
