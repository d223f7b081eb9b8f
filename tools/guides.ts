// Checks the guides of all languages against the interface that they describe.
import { readdirSync, readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { pathToFileURL } from 'node:url'
import { runnerImport } from 'vite'
import type * as registry from '../app/app/bootstrap/feature-registry'
import { groupBy } from '../app/core/collections'
import type { GuideEntry, GuidePage, GuideSection } from '../app/core/services/doc.service'
import { readingTimeOf } from '../app/features/documentation/guides'
import { readLocales } from './texts'

const PUBLIC = 'app/public'
const GUIDES = `${PUBLIC}/docs/v0.1`
const IMAGES = `${GUIDES}/images`
const MODEL = 'en'

/** The guides of a language, by their names, and the list of them. */
export interface Guides {
  pages: Record<string, GuidePage>
  list: GuideEntry[]
  /** What the interface says in that language. */
  texts: Record<string, string>
}
interface Interface {
  /** The addresses of its screens. */
  screens: readonly string[]
  /** The pictures that there are of it, with addresses as pages name them. */
  pictures: readonly string[]
}

/** In any language: German closes with the sign that opens an English one. */
const QUOTATION = /[“„«"]([^“”„«»"]*)[“”»"]/g
const PLACEHOLDER = /\{\w+(?:\|[^{}]*)?\}/

/** Without what cannot be told apart when it is read: French binds its signs by spaces of another kind. */
const plain = (text: string) => text.replaceAll(/\s+/g, ' ').replaceAll("'", '’').trim()

const escaped = (text: string) => text.replaceAll(/[\\^$.*+?()[\]{}|]/g, '\\$&')

/** Finds the keys of a text that the interface shows, in which anything may stand for a placeholder. */
function createFinder(texts: Record<string, string>) {
  const entries = Object.entries(texts).map(([key, text]) => ({ key, parts: plain(text).split(PLACEHOLDER) }))
  const whole = groupBy(entries, ({ parts }) => (parts.length > 1 ? undefined : parts[0]))
  const open = entries
    .filter(({ parts }) => parts.length > 1 && /\p{L}/u.test(parts.join('')))
    .map(({ key, parts }) => ({ key, pattern: new RegExp(`^${parts.map(escaped).join('.+')}$`) }))
  return (quoted: string) => {
    const shown = plain(quoted)
    return (whole.get(shown) ?? open.filter(({ pattern }) => pattern.test(shown))).map(({ key }) => key)
  }
}

/** All that is read of a section. */
const textsOf = ({ title, content, tips = [], blocks = [] }: GuideSection) => [
  title,
  content,
  ...tips,
  ...blocks.map((block) => block.content),
]

/** What is the same in all languages. */
const shapeOf = ({ sections, checklist = [], relatedRoutes = [] }: GuidePage) =>
  JSON.stringify({
    sections: sections.map(({ image, blocks = [], tips = [] }) => [
      image?.src && basename(image.src),
      blocks.map(({ type }) => type),
      tips.length,
    ]),
    checklist: checklist.length,
    routes: relatedRoutes.map(({ route }) => route),
  })

/** All that is read of a page, in the same order in all languages. */
const writtenOn = ({ title, summary, sections, checklist = [] }: GuidePage) => [
  ...[title, summary],
  ...sections.flatMap(textsOf),
  ...checklist.map(({ label }) => label),
]

type Finder = ReturnType<typeof createFinder>

/** What a text quotes of the interface. */
const quotedIn = (text: string, find: Finder) =>
  [...text.matchAll(QUOTATION)].map(([quotation, quoted]) => ({ quotation, keys: find(quoted!) }))
type Quoted = ReturnType<typeof quotedIn>

const isAmong = (quoted: Quoted, { keys }: Quoted[number]) =>
  quoted.some((other) => other.keys.some((key) => keys.includes(key)))

function* faultsInText(text: string, find: Finder, model: Quoted) {
  const quoted = quotedIn(text, find)
  for (const one of quoted) {
    if (!one.keys.length) yield `the interface does not say ${one.quotation}`
    else if (!isAmong(model, one)) yield `${one.quotation} is another text than those of the other languages`
  }
  for (const one of model) if (!isAmong(quoted, one)) yield `nothing stands for ${one.quotation} in: ${text}`
  if (/[“”„«»"]/.test(text.replaceAll(QUOTATION, ''))) yield `a quotation does not end in: ${text}`
}

function* faultsInLinks({ sections, relatedRoutes = [] }: GuidePage, find: Finder, { screens, pictures }: Interface) {
  for (const { image } of sections) {
    if (image?.src && !pictures.includes(image.src)) yield `there is no picture ${image.src}`
  }
  for (const { label, route } of relatedRoutes) {
    if (!find(label).length) yield `the interface does not say ${label}`
    if (!screens.includes(route.split('?')[0]!)) yield `no screen has the address ${route}`
  }
}

/** What is wrong with the guides of a language, one line each. */
export function* findFaults(guides: Guides, model: Guides, shown: Interface): Generator<string> {
  const { pages, list, texts } = guides
  const [find, findInModel] = [createFinder(texts), createFinder(model.texts)]
  const ids = (guides: Guides) => guides.list.map(({ id, complexity }) => `${id} (${complexity})`).join(', ')
  if (ids(guides) !== ids(model)) yield `index: lists ${ids(guides)}, not ${ids(model)}`
  for (const id of new Set([...Object.keys(pages), ...Object.keys(model.pages)])) {
    const [page, other] = [pages[id], model.pages[id]]
    if (!page || !other) {
      yield `${id}: ${page ? 'the other languages lack it' : 'is missing'}`
      continue
    }
    for (const fault of faultsInLinks(page, find, shown)) yield `${id}: ${fault}`
    if (shapeOf(page) !== shapeOf(other)) {
      yield `${id}: is ${shapeOf(page)}, not ${shapeOf(other)}`
      continue
    }
    const written = writtenOn(other)
    for (const [index, text] of writtenOn(page).entries()) {
      const quoted = quotedIn(written[index]!, findInModel)
      for (const fault of faultsInText(text, find, quoted)) yield `${id}: ${fault}`
    }
    const entry = list.find((entry) => entry.id === id)
    const minutes = readingTimeOf(page)
    if (entry?.readingTime !== minutes) yield `${id}: takes ${minutes} min, not ${entry?.readingTime}`
  }
}

const readJson = (file: string) => JSON.parse(readFileSync(file, 'utf8'))

function readGuides(language: string, texts: Guides['texts'] = {}): Guides {
  const folder = `${GUIDES}/${language}`
  const ids = readdirSync(folder).map((file) => basename(file, '.json'))
  const pages = ids.filter((id) => id !== 'index').map((id) => [id, readJson(`${folder}/${id}.json`)])
  return { pages: Object.fromEntries(pages), list: readJson(`${folder}/index.json`).pages, texts }
}

async function readScreens() {
  const { module } = await runnerImport<typeof registry>('./app/app/bootstrap/feature-registry.ts', {
    configFile: false,
    mode: 'production',
  })
  return module.createFeatureRegistry()
}

/** The menu leads to the guides themselves, too. */
const HOME = '/documentation'

async function checkGuides(): Promise<string[]> {
  const features = await readScreens()
  const screens = features.map(({ path }) => path)
  const locales = readLocales()
  const model = readGuides(MODEL, locales[MODEL])
  const linked = Object.values(model.pages).flatMap(({ relatedRoutes = [] }) => relatedRoutes)
  const unexplained = features.filter(
    ({ path, visibleInNav }) =>
      visibleInNav !== false && path !== HOME && !linked.some(({ route }) => route.split('?')[0] === path),
  )
  const pictures = readdirSync(IMAGES, { recursive: true, encoding: 'utf8' }).map(
    (file) => `.${IMAGES.slice(PUBLIC.length)}/${file}`,
  )
  const languages = readdirSync(GUIDES).filter((name) => name !== 'images')
  return [
    ...unexplained.map(
      ({ path }) => `no guide leads to ${path}: name it under "relatedRoutes" of one, in each language of ${GUIDES}`,
    ),
    ...languages.flatMap((language) =>
      [...findFaults(readGuides(language, locales[language]), model, { screens, pictures })].map(
        (fault) => `${language}/${fault}`,
      ),
    ),
  ]
}

if (import.meta.url === pathToFileURL(process.argv[1]!).href) {
  const faults = await checkGuides()
  for (const fault of faults) console.error(fault)
  if (faults.length) process.exitCode = 1
}
