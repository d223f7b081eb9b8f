/*
 * Checks `locateRawSet` and `readSetName` against the real set files of the app, read from disk by
 * a replaced `fetch`. Hiding a folder makes its requests answer 404, which forces the way through
 * the built-in sets.
 */
import { readFile } from 'node:fs/promises'
import { expect, test, vi } from 'vitest'
import { locateRawSet, readSetName } from './set-locator'

/** The files that come with the page; without the module's, only the built-in sets are left. */
const filesOf = (hidden?: string) =>
  vi.fn(async (address: string) => {
    if (hidden && address.includes(hidden)) return new Response('', { status: 404 })
    // "./modules/x" becomes "app/public/modules/x", relative to the working directory, so the
    // tests have to run from the root of the project.
    return new Response(await readFile(address.replace('./', 'app/public/')))
  }) as unknown as typeof fetch

// An unknown name finds nothing where a type has several sets. A French set is not found under IT
// either, since the built-in sets are searched for FR or an empty code alone.
test.each([
  ['FR', 3, 'SetFRTAE', 'TAE distances nationales'],
  // The only one of its type.
  ['FR', 48, 'Renamed', 'Run-archery'],
  ['FR', 3, 'Unknown', undefined],
  ['IT', 3, 'SetFRTAE', undefined],
  ['FR', 0, '', undefined],
])(
  'a competition of %s with the type %i and the set %j came from %j',
  async (ToLocRule, ToType, ToTypeSubRule, label) => {
    const found = await locateRawSet({ ToLocRule, ToType, ToTypeSubRule }, { fetcher: filesOf() })
    expect(found?.label).toBe(label)
    // Where the set is undefined, the name is an empty text.
    expect(await readSetName({ ToLocRule, ToType, ToTypeSubRule }, 'fr', { fetcher: filesOf() })).toBe(label ?? '')
  },
)

test('without the federations’ sets, the built-in ones are looked through', async () => {
  const tournament = { ToLocRule: '', ToType: 6, ToTypeSubRule: 'SetFrSelectif' }
  const found = await locateRawSet(tournament, { fetcher: filesOf('modules/') })
  expect(found?.raw.Tournament).toMatchObject({ ToType: 6, ToTypeSubRule: 'SetFrSelectif' })
})
