/*
 * Follows the catalogue of rule sets from reading to display: loading and unpacking files,
 * choosing a language, cleaning labels, listing and grouping sets, and summing one up. The loader
 * gets a fake fetch that answers from a table of paths, so no server is needed and the number of
 * requests can be counted.
 */
import { gzipSync } from 'node:zlib'
import { expect, test, vi } from 'vitest'
import { rawSetOf } from '../../../rules/raw-set'
import { firstDivision2023 } from '../../../rules/sets/divisions'
import { describeRawSet, rawSetToTables } from './rule-tables'
import {
  cleanIanseoLabel,
  createSetCatalogLoader,
  groupCatalogByType,
  listCatalogSets,
  localized,
  type SetCatalog,
} from './set-catalog'

test('reads each file once, inflated or not, and again after a failure', async () => {
  // The keys are the exact paths that the loader must ask for: the slash in "A/B" is encoded, and
  // the one that ends the base path is not doubled.
  const bodies: Record<string, Uint8Array<ArrayBuffer> | string> = {
    'data/index.json': '{"federations":[]}',
    'data/A%2FB/3-1.json.gz': new Uint8Array(gzipSync('{"SubClass":[1]}')),
    'data/A%2FB/3-2.json.gz': '{"SubClass":[2]}',
  }
  // Looks the body up at each call, so a file that is added later in the test is found from then
  // on.
  const fetcher = vi.fn(async (path: string) => new Response(bodies[path], { status: bodies[path] ? 200 : 404 }))
  const loader = createSetCatalogLoader({ basePath: 'data/', fetcher: fetcher as typeof fetch })

  // Both reads start before either has ended and must still share a single request.
  expect(await Promise.all([loader.loadIndex(), loader.loadIndex()])).toEqual([
    { federations: [] },
    { federations: [] },
  ])
  expect(fetcher).toHaveBeenCalledTimes(1)
  expect(await loader.loadSet('A/B', '3-1.json.gz')).toEqual({ SubClass: [1] })
  // This body is plain JSON despite its name, as when the server has already inflated it, so the
  // loader cannot go by the ending.
  expect(await loader.loadSet('A/B', '3-2.json.gz')).toEqual({ SubClass: [2] })

  // A failure must not be remembered: the same call succeeds once the file is there.
  await expect(loader.loadCatalog('FR')).rejects.toThrow('not-found:FR/catalog.json')
  bodies['data/FR/catalog.json'] = '{"code":"FR"}'
  expect(await loader.loadCatalog('FR')).toEqual({ code: 'FR' })
})

// The region of a locale is ignored, an unknown language falls back to English, and a label
// without English gives the language that it has. A plain text stays as it is.
test.each([
  [{ en: 'Indoor', fr: 'Salle' }, 'fr-FR', 'Salle'],
  [{ en: 'Indoor', fr: 'Salle' }, 'de', 'Indoor'],
  [{ it: 'Sala' }, '', 'Sala'],
  ['Indoor', 'fr', 'Indoor'],
  [undefined, 'fr', ''],
])('%j reads in %j as %j', (label, locale, text) => {
  expect(localized(label, locale)).toBe(text)
})

// A label that was never translated gives way to the name, or without one to the key inside its
// brackets. Tags and outer spaces go, and a label of tags alone counts as empty.
test.each([
  ['<b>[[SetB]@[en]@[Install]]</b>', 'Name', 'Name'],
  ['<b>[[SetB]@[en]@[Install]]</b>', '', 'SetB'],
  [' <i>Indoor</i> 18 ', 'Name', 'Indoor 18'],
  ['<br>', 'Name', 'Name'],
])('of the label %j with the name %j remains %j', (label, name, clean) => {
  expect(cleanIanseoLabel(label, name)).toBe(clean)
})

test('lists the sets of a federation under the names that a viewer reads', () => {
  // Builds rules of type 6. The type 3 entry below borrows it too, so its file name is of no
  // interest there.
  const rule = (subRule: number, name: string, label: string) => ({
    subRule,
    name,
    label: { en: label, fr: label },
    file: `6-${subRule}.json.gz`,
  })
  const untranslated = '<b>[[X]@[en]@[Install]]</b>'
  const catalog: SetCatalog = {
    code: 'FR',
    folder: 'FR',
    noc: 'FRA',
    label: { en: 'France', fr: 'France' },
    ianseoBuild: '',
    types: [
      {
        toType: 6,
        label: { en: 'Indoor', fr: 'Salle' },
        rules: [rule(1, '', untranslated), { ...rule(2, 'SetB', untranslated), error: 'Broken' }],
      },
      { toType: 3, label: { en: untranslated, fr: untranslated }, rules: [rule(1, 'SetC', 'Outdoor')] },
    ],
  }
  // The first rule has neither a usable label nor a name and takes the label of its type. The
  // second falls back to its name, and a type without a translation is called by its number.
  expect(listCatalogSets(catalog, 'fr')).toMatchObject([
    { id: 'FR/6-1.json.gz', typeLabel: 'Salle', label: 'Salle', error: '' },
    { id: 'FR/6-2.json.gz', typeLabel: 'Salle', label: 'SetB', error: 'Broken' },
    { typeLabel: 'Type 3', label: 'Outdoor' },
  ])
  // Without a locale the labels are English. The broken set is still counted, and the groups keep
  // the order of the catalogue, with type 6 before type 3.
  expect(groupCatalogByType(catalog).map(({ label, sets }) => [label, sets.length])).toEqual([
    ['Indoor', 2],
    ['Type 3', 1],
  ])
})

test('tells what a set holds', () => {
  const set = rawSetOf(firstDivision2023)
  // Fields that are not listed, such as the second face's `isDefault`, are not compared, but the
  // lists must have exactly these lengths.
  expect(describeRawSet(set)).toMatchObject({
    distances: 2,
    ends: 6,
    divisions: ['Arc classique', 'Arc à poulies'],
    individualEvents: [],
    teamEvents: ['Femmes arc classique', 'Hommes arc classique', 'Hommes arc à poulies', 'Femmes arc à poulies'],
    targetFaces: [{ name: 'Blason 122 cm', isDefault: true }, { name: 'Blason 80 cm réduit' }],
    extras: ['RoundRobinLevel', 'RoundRobinGroup', 'RoundRobinGrids', 'RoundRobinParticipants', 'RoundRobinMatches'],
  })
  expect(rawSetToTables(set).Classes[0]).not.toHaveProperty('ClAgeFromSeason')
  // A set may consist of classes alone. "0" as a text also marks a class that is not for athletes,
  // so none remains, and the missing tournament row gives 0 distances.
  expect(describeRawSet({ Classes: [{ ClId: 'X', ClAthlete: '0' }] })).toMatchObject({ classes: [], distances: 0 })
})
