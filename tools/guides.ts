// Checks the guides of all languages against the interface that they describe.
import { readdirSync, readFileSync } from 'node:fs'
import { basename } from 'node:path'
import { pathToFileURL } from 'node:url'
import { runnerImport } from 'vite'
import type * as registry from '../app/app/bootstrap/feature-registry'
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
}
interface Interface {
  /** What it says in the language of the guides. */
  texts: readonly string[]
  /** The addresses of its screens. */
  screens: readonly string[]
  /** The pictures that there are of it, with addresses as pages name them. */
  pictures: readonly string[]
}

/** In any language: German closes with the sign that opens an English one. */
const QUOTATION = /[“„«"]([^“”„«»"]*)[“”»"]/g
const PLACEHOLDER = /\{\w+\}/

/** Without what cannot be told apart when it is read: French binds its signs by spaces of another kind. */
const plain = (text: string) => text.replaceAll(/\s+/g, ' ').replaceAll("'", '’').trim()

const escaped = (text: string) => text.replaceAll(/[\\^$.*+?()[\]{}|]/g, '\\$&')

/** Tells whether the interface shows a text, in which anything may stand for a placeholder. */
function createFinder(texts: readonly string[]) {
  const whole = new Set(texts.map(plain))
  const open = texts
    .filter((text) => PLACEHOLDER.test(text) && /\p{L}/u.test(text.replaceAll(/\{\w+\}/g, '')))
    .map((text) => new RegExp(`^${plain(text).split(PLACEHOLDER).map(escaped).join('.+')}$`, 'u'))
  return (text: string) => whole.has(plain(text)) || open.some((pattern) => pattern.test(plain(text)))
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

function* faultsInPage(page: GuidePage, { texts, screens, pictures }: Interface) {
  const isShown = createFinder(texts)
  const { title, summary, sections, checklist = [], relatedRoutes = [] } = page
  const written = [title, summary, ...sections.flatMap(textsOf), ...checklist.map(({ label }) => label)]
  for (const text of written) {
    for (const [quotation, quoted] of text.matchAll(QUOTATION)) {
      if (!isShown(quoted!)) yield `the interface does not say ${quotation}`
    }
    if (/[“”„«»"]/.test(text.replaceAll(QUOTATION, ''))) yield `a quotation does not end in: ${text}`
  }
  for (const { image } of sections) {
    if (image?.src && !pictures.includes(image.src)) yield `there is no picture ${image.src}`
  }
  for (const { label, route } of relatedRoutes) {
    if (!isShown(label)) yield `the interface does not say ${label}`
    if (!screens.includes(route.split('?')[0]!)) yield `no screen has the address ${route}`
  }
}

/** What is wrong with the guides of a language, one line each. */
export function* findFaults({ pages, list }: Guides, model: Guides, shown: Interface): Generator<string> {
  const ids = (guides: Guides) => guides.list.map(({ id, complexity }) => `${id} (${complexity})`).join(', ')
  if (ids({ pages, list }) !== ids(model)) yield `index: lists ${ids({ pages, list })}, not ${ids(model)}`
  for (const id of new Set([...Object.keys(pages), ...Object.keys(model.pages)])) {
    const [page, other] = [pages[id], model.pages[id]]
    if (!page || !other) {
      yield `${id}: ${page ? 'the other languages lack it' : 'is missing'}`
      continue
    }
    for (const fault of faultsInPage(page, shown)) yield `${id}: ${fault}`
    if (shapeOf(page) !== shapeOf(other)) yield `${id}: is ${shapeOf(page)}, not ${shapeOf(other)}`
    const entry = list.find((entry) => entry.id === id)
    const minutes = readingTimeOf(page)
    if (entry?.readingTime !== minutes) yield `${id}: takes ${minutes} min, not ${entry?.readingTime}`
  }
}

const readJson = (file: string) => JSON.parse(readFileSync(file, 'utf8'))

function readGuides(language: string): Guides {
  const folder = `${GUIDES}/${language}`
  const ids = readdirSync(folder).map((file) => basename(file, '.json'))
  const pages = ids.filter((id) => id !== 'index').map((id) => [id, readJson(`${folder}/${id}.json`)])
  return { pages: Object.fromEntries(pages), list: readJson(`${folder}/index.json`).pages }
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
  const model = readGuides(MODEL)
  const linked = Object.values(model.pages).flatMap(({ relatedRoutes = [] }) => relatedRoutes)
  const unexplained = features.filter(
    ({ path, visibleInNav }) =>
      visibleInNav !== false && path !== HOME && !linked.some(({ route }) => route.split('?')[0] === path),
  )
  const pictures = readdirSync(IMAGES, { recursive: true, encoding: 'utf8' }).map(
    (file) => `.${IMAGES.slice(PUBLIC.length)}/${file}`,
  )
  const languages = readdirSync(GUIDES).filter((name) => name !== 'images')
  const locales = readLocales()
  return [
    ...unexplained.map(({ path }) => `${MODEL}: no guide leads to ${path}`),
    ...languages.flatMap((language) => {
      const texts = Object.values(locales[language] ?? {})
      return [...findFaults(readGuides(language), model, { texts, screens, pictures })].map(
        (fault) => `${language}/${fault}`,
      )
    }),
  ]
}

if (import.meta.url === pathToFileURL(process.argv[1]!).href) {
  const faults = await checkGuides()
  for (const fault of faults) console.error(fault)
  if (faults.length) process.exitCode = 1
}
