import { fillText } from './fill-text'
import { fallbackChain, isLocale, LOCALES, type Locale } from './locales'

type TextVariables = Record<string, unknown>
/** A module's own texts: nested records whose leaves are texts. */
type NestedTexts = { [key: string]: unknown }
/** A module's own texts in files, one a language: `./i18n/de.json`. */
type TextFiles = Record<string, () => Promise<NestedTexts>>
type Listener = (locale: Locale) => void

/** Of each language, what home, the sign-in and the frame around all screens show, and all other texts. */
const files = import.meta.glob<Record<string, string>>(['./locales/*/first.json', './locales/*/index.ts'], {
  import: 'default',
})

/** Attributes that hold a key, and what its text is written into. */
const MARKED: Record<string, (element: Element, text: string) => void> = {
  'data-i18n': (element, text) => {
    element.textContent = text
  },
  'data-i18n-placeholder': (element, text) => element.setAttribute('placeholder', text),
  'data-i18n-title': (element, text) => element.setAttribute('title', text),
  'data-i18n-aria-label': (element, text) => element.setAttribute('aria-label', text),
  'data-i18n-help-title': (element, text) => element.setAttribute('data-help-title', text),
  'data-i18n-help-text': (element, text) => element.setAttribute('data-help-text', text),
}

const isNested = (value: unknown): value is NestedTexts =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

function flatten(value: unknown, path: string): [key: string, text: string][] {
  if (isNested(value)) {
    return Object.entries(value).flatMap(([key, item]) => flatten(item, path ? `${path}.${key}` : key))
  }
  return path ? [[path, String(value)]] : []
}

/** The one translator of the page. It has texts once a language is chosen. */
export function createI18n() {
  const dictionaries = new Map<string, Map<string, string>>()
  const loaded = new Set<string>()
  const namespaces = new Map<string, TextFiles>()
  const listeners = new Set<Listener>()
  let current: Locale = 'fr'
  let chosen: Locale = current
  let isWhole = false

  async function loadFile(locale: Locale, name: 'first.json' | 'index.ts') {
    const path = `./locales/${locale}/${name}`
    if (loaded.has(path)) return
    const texts = Object.entries(await files[path]!())
    // What a module has registered meanwhile stays on top.
    dictionaries.set(locale, new Map([...texts, ...(dictionaries.get(locale) ?? [])]))
    loaded.add(path)
  }

  async function loadNamespace(locale: Locale, namespace: string, read?: () => Promise<NestedTexts>) {
    const path = `${namespace}/${locale}`
    if (loaded.has(path) || !read) return
    registerNamespace(namespace, { [locale]: await read() })
    loaded.add(path)
  }

  const load = (locale: Locale) =>
    Promise.all([
      loadFile(locale, 'first.json'),
      isWhole && loadFile(locale, 'index.ts'),
      ...[...namespaces].map(([namespace, files]) => loadNamespace(locale, namespace, files[`./i18n/${locale}.json`])),
    ])

  async function loadAll() {
    isWhole = true
    await load(current)
  }

  /** Adds a module's texts, by language, under its namespace. */
  function registerNamespace(namespace: string, texts: Record<string, unknown>) {
    for (const [locale, nested] of Object.entries(texts)) {
      if (!isNested(nested)) continue
      dictionaries.set(locale, new Map([...(dictionaries.get(locale) ?? []), ...flatten(nested, namespace)]))
    }
  }

  function find(key: string): string | undefined {
    for (const locale of fallbackChain(current)) {
      const text = dictionaries.get(locale)?.get(key)
      if (text !== undefined) return text
    }
  }

  /** The text of a key: `t(key, fallback)` or `t(key, variables, fallback)`. */
  function t(key: string, variables?: TextVariables | string, fallback?: string): string {
    const text = [variables, fallback].find((argument) => typeof argument === 'string')
    return fillText(find(key) ?? (text || key), isNested(variables) ? variables : {}, current)
  }

  return {
    t,
    getLocale: () => current,

    /** Answers the language that shows then: another one may have been chosen before the texts of this one came. */
    async setLocale(code: string): Promise<Locale> {
      const locale = isLocale(code) ? code : 'en'
      chosen = locale
      await load(locale)
      if (locale !== chosen) return current
      current = locale
      for (const listener of listeners) {
        try {
          listener(current)
        } catch (error) {
          console.error('[i18n] listener error', error)
        }
      }
      return current
    },

    /** Loads the texts that home does without, too, now and whenever another language is chosen. */
    loadAll,

    /** Waits for code that home does without, and for the texts that it shows: `await i18n.withTexts(import('…'))`. */
    async withTexts<Code>(code: Promise<Code>): Promise<Code> {
      const [loaded] = await Promise.all([code, loadAll()])
      return loaded
    },

    /** Calls the listener after every choice of a language; answers a function that ends this. */
    onChange(listener: Listener): () => void {
      if (typeof listener !== 'function') return () => {}
      listeners.add(listener)
      return () => {
        listeners.delete(listener)
      }
    },

    /** Translates the elements that name a key in a `data-i18n` attribute. */
    applyToDocument(root?: ParentNode | null) {
      if (!root?.querySelectorAll) return
      for (const [attribute, write] of Object.entries(MARKED)) {
        for (const element of root.querySelectorAll(`[${attribute}]`)) {
          const key = element.getAttribute(attribute)
          if (key) write(element, t(key))
        }
      }
    },

    registerNamespace,

    /** Adds a module's files of texts under its namespace: one loads now, and another with each choice of a language. */
    async addNamespace(namespace: string, files: TextFiles) {
      namespaces.set(namespace, files)
      await load(current)
    },

    getAvailableLocales: () =>
      LOCALES.map(({ code, ...names }) => {
        const own = (name: keyof typeof names) => dictionaries.get(code)?.get(`meta.${name}`) ?? names[name]
        return {
          value: code,
          code,
          nativeName: own('nativeName'),
          englishName: own('englishName'),
          completeness: own('completeness'),
        }
      }),

    /** The first of the browser's preferred languages that the system speaks. */
    detectBrowserLocale(fallback: Locale = 'fr'): Locale {
      const preferred = navigator.languages?.length ? navigator.languages : [navigator.language ?? '']
      return preferred.map((language) => language.slice(0, 2).toLowerCase()).find(isLocale) ?? fallback
    },
  }
}

export type I18n = ReturnType<typeof createI18n>
/** Gives texts, which is all that most code needs of it. */
export type Translator = Pick<I18n, 't'>
export type Translate = I18n['t']
