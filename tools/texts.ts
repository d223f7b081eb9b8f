// Checks the texts of all languages against the code that shows them; `--write` brings English and French up to date.
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { type ESTree, parseSync, Visitor } from 'vite'
import rights from '../app/core/engine/access/roles.matrix.json'
import { filesBehind } from './imports'

/** A translation key in the code. It may end in a dot or within a word where the code adds the rest. */
interface Use {
  key: string
  open?: boolean
  /** The English text that stands beside it. */
  text?: string
  place: string
}
type Texts = Record<string, string>

const LOCALES = 'app/core/i18n/locales'
/** Holds, in each language, the texts of the code that runs before the first screen shows. */
const FIRST = 'first.json'
/** Where that code begins. */
const FIRST_CODE = ['app/main.ts', 'app/features/dashboard/dashboard.view.ts', 'app/features/login/login.view.ts']
/** A module keeps the texts of its area itself, one file a language. */
const MODULES: Record<string, string> = {
  achievements: 'app/modules/achievements/i18n',
  assistant: 'app/modules/assistant/i18n',
  'developer-wiki': 'app/modules/developer-wiki/i18n',
  earchery: 'app/modules/earchery/i18n',
  ianseoSets: 'app/modules/ianseo-sets/i18n',
  printsAdapter: 'app/modules/prints-adapter/i18n',
  rulebook: 'app/modules/rulebook/i18n',
  toss: 'app/modules/toss/i18n',
}
const KEY = /^[a-z][A-Za-z0-9-]*(\.[\w-]+)+$/
const KEY_START = /^[a-z][A-Za-z0-9-]*\.[\w.-]*$/
const MARKUP_KEY = /data-i18n[\w-]*="([\w.-]+)"/g

const isText = (node?: ESTree.Node): node is ESTree.StringLiteral =>
  node?.type === 'Literal' && typeof node.value === 'string'

const nameOf = (node: ESTree.Node): string | undefined => {
  if (node.type === 'Identifier') return node.name
  if (node.type === 'MemberExpression') return nameOf(node.property)
}

const isTranslated = (node: ESTree.Node) => node.type === 'CallExpression' && nameOf(node.callee) === 't'

/** Every key that a source file names: in calls of `t`, in data tables and in markup. */
export function findUses(path: string, source: string): Use[] {
  const uses: Use[] = []
  /** Names of other things, which may look like those of texts. */
  const ids = new Set<ESTree.Node | undefined>()
  const add = (node: ESTree.Node, use: Omit<Use, 'place'>) =>
    uses.push({ ...use, place: `${path}:${source.slice(0, node.start).split('\n').length}` })

  new Visitor({
    CallExpression({ callee, arguments: given }) {
      const [key, ...rest] = given
      if (nameOf(callee) === 't' && isText(key)) add(key, { key: key.value, text: rest.find(isText)?.value })
      // A field stands before its label.
      for (const [place, next] of rest.entries()) if (isTranslated(next)) ids.add(given[place])
    },
    MemberExpression({ property }) {
      ids.add(property)
    },
    ObjectExpression({ properties }) {
      const fields = new Map<string | undefined, ESTree.Node>()
      for (const field of properties) if (field.type === 'Property') fields.set(nameOf(field.key), field.value)
      for (const name of ['id', 'eventType']) ids.add(fields.get(name))
      for (const [name, key] of fields) {
        const text = fields.get(`${name}Fallback`)
        if (isText(key) && isText(text)) add(key, { key: key.value, text: text.value })
      }
    },
    Literal(node) {
      if (!isText(node) || ids.has(node) || rights.actions.includes(node.value)) return
      if (KEY.test(node.value)) add(node, { key: node.value })
      else if (KEY_START.test(node.value)) add(node, { key: node.value, open: true })
    },
    TemplateLiteral(node) {
      const start = node.quasis[0]?.value.raw ?? ''
      if (KEY_START.test(start)) add(node, { key: start, open: true })
      for (const { value } of node.quasis) {
        for (const [, key] of value.raw.matchAll(MARKUP_KEY)) add(node, { key: key! })
      }
    },
  }).visit(parseSync(path, source).program)
  return uses
}

const areaOf = (key: string) => key.split('.')[0]!
const groupOf = (key: string) => key.slice(0, key.lastIndexOf('.'))
const placeholdersOf = (text: string) => text.match(/\{\w+\}/g) ?? []
/** Each language has forms of its own for one and for many, by the same numbers. */
const countedIn = (text: string) => [...text.matchAll(/\{(\w+)\|/g)].map(([, name]) => `{${name}}`)
const valuesOf = (text: string) => [...placeholdersOf(text), ...countedIn(text)]

/** French sets its signs apart, but never on a line of their own. */
const withBoundSigns = (text: string) => text.replaceAll(/ (?=[?!:;»])|(?<=«) /g, '\u00a0')

function* faultsInCode(uses: readonly Use[], locales: Record<string, Texts>) {
  const english = locales.en ?? {}
  const groups = new Set(Object.keys(english).map(groupOf))
  for (const { key, open, text, place } of uses) {
    // Without English beside it, a text of another group merely looks like a key.
    if (open || (text === undefined && !groups.has(groupOf(key)))) continue
    for (const [code, texts] of Object.entries(locales)) {
      if (texts[key] === undefined) yield `${place}: ${code} lacks ${key}`
    }
    if (text !== undefined && key in english && english[key] !== text) {
      yield `${place}: ${key} is "${english[key]}" in English, but "${text}" here`
    }
  }
}

function* faultsInTexts(uses: readonly Use[], code: string, texts: Texts, english: Texts) {
  const named = new Set(uses.map(({ key }) => key))
  const starts = uses.filter(({ open }) => open).map(({ key }) => key)
  // The code puts these keys together.
  const further = Object.keys(english).filter((key) => !named.has(key) && texts[key] === undefined)
  if (further.length) yield `${code} lacks ${further.join(', ')}`
  for (const [key, text] of Object.entries(texts)) {
    if (!named.has(key) && areaOf(key) !== 'meta' && !starts.some((start) => key.startsWith(start))) {
      yield `${code}: nothing uses ${key}`
    }
    const lost = placeholdersOf(english[key] ?? '').filter((name) => !text.includes(name))
    if (lost.length) yield `${code}: ${key} lacks ${lost.join(', ')}`
    const known = valuesOf(english[key] ?? '')
    const unknown = valuesOf(text).filter((name) => !known.includes(name))
    if (unknown.length) yield `${code}: ${key} has ${unknown.join(', ')}, which the English text lacks`
    if (code === 'fr' && withBoundSigns(text) !== text) yield `fr: a line of ${key} may begin with a sign`
  }
}

/** Tells whether the first screen needs a text. */
function needsOf(uses: readonly Use[]) {
  const files = filesBehind(FIRST_CODE)
  const first = uses.filter(({ place }) => files.has(place.split(':')[0]!))
  const keys = new Set(first.filter(({ open }) => !open).map(({ key }) => key))
  const starts = first.filter(({ open }) => open).map(({ key }) => key)
  return (key: string) => keys.has(key) || starts.some((start) => key.startsWith(start))
}

/** What is wrong between the code and the texts, one line each. */
export const findFaults = (uses: readonly Use[], locales: Record<string, Texts>): string[] => [
  ...new Set(faultsInCode(uses, locales)),
  ...Object.entries(locales).flatMap(([code, texts]) => [...faultsInTexts(uses, code, texts, locales.en ?? {})]),
]

const filesIn = (folder: string) =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' }).map((path) => join(folder, path))

/** The first file comes first: after a merge, a text may also stand where it was before, and is newer there. */
const textFilesIn = (folder: string) =>
  filesIn(folder)
    .filter((file) => file.endsWith('.json'))
    .sort((one, other) => Number(basename(other) === FIRST) - Number(basename(one) === FIRST))

const readTexts = (file: string): Texts => JSON.parse(readFileSync(file, 'utf8'))

export function readLocales(): Record<string, Texts> {
  const locales: Record<string, Texts> = {}
  for (const file of textFilesIn(LOCALES)) {
    const code = basename(dirname(file))
    locales[code] = { ...locales[code], ...readTexts(file) }
  }
  for (const [area, folder] of Object.entries(MODULES)) {
    for (const file of filesIn(folder)) {
      const texts = Object.entries(readTexts(file))
      Object.assign(
        locales[basename(file, '.json')]!,
        Object.fromEntries(texts.map(([key, text]) => [`${area}.${key}`, text])),
      )
    }
  }
  return locales
}

/** The files of a language with their texts, sorted by key: one for the first screen, and one for each further area. */
function filesOf(code: string, texts: Texts, isFirst: (key: string) => boolean): Record<string, Texts> {
  const files: Record<string, Texts> = {}
  for (const key of Object.keys(texts).sort()) {
    const area = areaOf(key)
    const [file, start] = MODULES[area]
      ? [`${MODULES[area]}/${code}.json`, area.length + 1]
      : [`${LOCALES}/${code}/${isFirst(key) ? FIRST : `${area}.json`}`, 0]
    files[file] = { ...files[file], [key.slice(start)]: texts[key]! }
  }
  return files
}

function writeLocale(code: string, files: Record<string, Texts>) {
  for (const [file, texts] of Object.entries(files)) writeFileSync(file, `${JSON.stringify(texts, null, 2)}\n`)
  const old = textFilesIn(`${LOCALES}/${code}`).filter((file) => !files[file])
  for (const file of old) rmSync(file)
}

/** The English texts are those in the code. */
function writeLocales(uses: readonly Use[], locales: Record<string, Texts>) {
  const { en = {}, fr = {} } = locales
  for (const { key, text } of uses) if (text !== undefined) en[key] = text
  for (const [key, text] of Object.entries(fr)) fr[key] = withBoundSigns(text)
  const isFirst = needsOf(uses)
  for (const [code, texts] of Object.entries(locales)) writeLocale(code, filesOf(code, texts, isFirst))
}

function* misplacedTexts(uses: readonly Use[], locales: Record<string, Texts>) {
  const isFirst = needsOf(uses)
  for (const [code, texts] of Object.entries(locales)) {
    const files = filesOf(code, texts, isFirst)
    for (const file of textFilesIn(`${LOCALES}/${code}`)) {
      const strangers = Object.keys(readTexts(file)).filter((key) => files[file]?.[key] === undefined)
      if (strangers.length) yield `${file}: npm run fix moves ${strangers.join(', ')} into another file`
    }
  }
}

function usesInCode(): Use[] {
  const sources = filesIn('app').filter((path) => path.endsWith('.ts') && !path.endsWith('.test.ts'))
  return sources.flatMap((path) => findUses(path, readFileSync(path, 'utf8')))
}

export function checkTexts(): string[] {
  const uses = usesInCode()
  const locales = readLocales()
  return [...findFaults(uses, locales), ...misplacedTexts(uses, locales)]
}

if (import.meta.url === pathToFileURL(process.argv[1]!).href) {
  if (process.argv.includes('--write')) writeLocales(usesInCode(), readLocales())
  const faults = checkTexts()
  for (const fault of faults) console.error(fault)
  if (faults.length) process.exitCode = 1
}
