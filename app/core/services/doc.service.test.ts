import { afterEach, expect, test, vi } from 'vitest'
import { createDocService } from './doc.service'

const files: Record<string, string> = {
  './docs/v0.1/fr/index.json': '{"pages":[]}',
  './docs/v0.1/fr/field.json': '{"title":"Terrain"}',
  './docs/v0.1/en/field.json': '{"title":"Field"}',
  './docs/v0.1/fr/results.json': 'cut off {',
  './docs/v0.1/en/results.json': '{"title":"Results"}',
}
const read = vi.fn(async (address: string) => new Response(files[address], { status: files[address] ? 200 : 404 }))
vi.stubGlobal('fetch', read)
afterEach(() => read.mockClear())

test.each([
  ['field', ' FR ', 'Terrain'],
  ['field', 'de', 'Field'],
  ['results', 'fr', 'Results'],
])('reads the guide %j in the language %j, or else in English', async (id, locale, title) => {
  expect(await createDocService().loadPage(id, { locale })).toMatchObject({ title })
})

test.each([
  ['missing', 2],
  ['../../page-config', 0],
  ['fr\\field', 0],
])('names the English file where %j is nowhere', async (id, requests) => {
  const loading = createDocService().loadPage(id, { locale: 'fr' })
  await expect(loading).rejects.toThrow(`Document not found: ./docs/v0.1/en/${id}.json`)
  expect(read).toHaveBeenCalledTimes(requests)
})
