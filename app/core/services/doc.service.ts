import type { Locale } from '../i18n/locales'
import { isRecord } from '../records'

const GUIDE_VERSION = 'v0.1'
const FALLBACK: Locale = 'en'

export const COMPLEXITIES = ['beginner', 'standard', 'advanced'] as const

export interface GuideEntry {
  id: string
  title: string
  summary: string
  complexity?: string
  /** In minutes. */
  readingTime?: number
}

export interface GuideBlock {
  type?: string
  content: string
}

export interface GuideSection {
  title: string
  content: string
  image?: { src?: string; alt: string; caption?: string }
  blocks?: GuideBlock[]
  tips?: string[]
}

export interface GuidePage {
  title: string
  summary: string
  eyebrow?: string
  sections: GuideSection[]
  /** What to have done before one goes on. */
  checklist?: { label: string }[]
  /** Screens to open, by their addresses in this application. */
  relatedRoutes?: { label: string; route: string }[]
}

export interface GuideManifest {
  /** In the order in which they are read. */
  pages: GuideEntry[]
}

interface Edition {
  locale?: string
  version?: string
}

const notFound = (address: string) => new Error(`Document not found: ${address}`)

async function readJson<Content>(address: string): Promise<Content> {
  const answer = await fetch(address, { cache: 'no-store' })
  const content = answer.ok && (await answer.json().catch(() => null))
  if (!isRecord(content)) throw notFound(address)
  return content as Content
}

/** Where a guide lies, beside the page. */
function addressOf(file: string, { locale = '', version = '' }: Edition = {}) {
  return `./docs/${version.trim() || GUIDE_VERSION}/${locale.trim().toLowerCase() || FALLBACK}/${file}.json`
}

/** Reads the guides. One that a language lacks is read in English. */
export function createDocService() {
  async function read<Content>(file: string, edition: Edition): Promise<Content> {
    const [address, fallback] = [edition, { ...edition, locale: FALLBACK }].map((edition) => addressOf(file, edition))
    // The name is one file's, and leads nowhere else.
    if (/[/\\]|\.\./.test(file)) throw notFound(fallback!)
    if (address === fallback) return readJson(address!)
    return readJson<Content>(address!).catch(() => readJson(fallback!))
  }
  return {
    loadManifest: (edition: Edition = {}) => read<GuideManifest>('index', edition),
    loadPage: (pageId = '', edition: Edition = {}) => read<GuidePage>(pageId.trim() || 'getting-started', edition),
  }
}
export type DocService = ReturnType<typeof createDocService>
