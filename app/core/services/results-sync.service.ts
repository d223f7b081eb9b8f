import type { AppConfig } from '../config'
import { type Published, versionOf } from '../engine/publication/online-places'
import { namedAmong } from '../engine/registrations/entry-privacy'
import { codedError } from '../errors'
import { askOutside } from '../http/outside-service'
import { sharedWork } from '../once'
import { recordOf } from '../records'
import type { Repositories, SettingsRepository } from '../repositories/contracts'
import { keepPublished, publishTo } from './published-places'
import type { SaveService } from './save.service'

/** Something that the catalogue shows beside the results. */
export interface OnlineDocument {
  id: string | number
  /** `link`, or anything else for a file. */
  kind: string
  title: string
  url?: string
  fileName?: string
  sizeBytes?: number
}

export interface DocumentFile {
  title: string
  fileName: string
  mimeType: string
  bytes: Uint8Array
}

/** Made with the names of these. */
interface Book extends DocumentFile {
  entries: readonly number[]
}

const NO_BOOK = { place: 'book', entries: [], version: 0 } as const

/** The results book, whatever the competition was called when it was made. */
const isBook = ({ kind, fileName = '' }: OnlineDocument) => kind !== 'link' && /\bresults-book\.pdf$/.test(fileName)

/** The catalogue takes no larger files. */
export const RESULTS_DOCUMENT_MAX_BYTES = 5 * 1024 * 1024

/** Whoever publishes from the edge of a hall sends a lot over a weak network. */
const PATIENCE_MILLISECONDS = 60_000

const SLICE = 0x8000

/** In slices: a call takes only so many arguments. */
export function bytesToBase64(bytes: Uint8Array): string {
  let text = ''
  for (let start = 0; start < bytes.length; start += SLICE) {
    text += String.fromCharCode(...bytes.subarray(start, start + SLICE))
  }
  return btoa(text)
}

interface Collaborators {
  appConfig: Pick<AppConfig, 'resultsBaseUrl'>
  publication: Pick<Repositories['publication'], 'readPublished' | 'notePublished'>
  settings: Pick<SettingsRepository, 'getAllSettings' | 'setSetting'>
  saveService: Pick<SaveService, 'stored'>
}

/** The catalogue in which results stand online, with the documents beside them. Both editions ask it from the page. */
export function createResultsSyncService({ appConfig, publication, settings, saveService }: Collaborators) {
  const baseUrl = appConfig.resultsBaseUrl.replace(/\/$/, '')
  const settingOf = (tournamentId: number) => `resultsSync.token.${tournamentId}`

  /** The token alone opens a competition there. It is part of the address, and must reach no message. */
  async function ask(token: string, path = '', asked: { method?: string; sent?: object } = {}) {
    const own = token.trim()
    if (!own) throw new Error('tournaments.results.missingToken')
    const address = `${baseUrl}/api/v1/results/publish/${encodeURIComponent(own)}${path}`
    const { ok, status, body } = await askOutside(address, {
      ...asked,
      milliseconds: PATIENCE_MILLISECONDS,
      unreachable: 'tournaments.results.unreachable',
    })
    const { message, error } = recordOf(body)
    if (ok) return recordOf(body)
    const reason = String(message || error || `HTTP ${status}`).replaceAll(own, '…')
    throw codedError(String(error || `http_${status}`), reason, { status })
  }

  const askForDocuments = async (...asked: Parameters<typeof ask>) => {
    const { documents } = await ask(...asked)
    return (Array.isArray(documents) ? documents : []) as OnlineDocument[]
  }

  // Sent side by side, older results could arrive last.
  const publish = sharedWork(async (tournamentId: number, token: string) => {
    if (!token.trim()) throw new Error('tournaments.results.missingToken')
    // With what this page has just saved.
    const payload = await saveService.stored(() => publication.readPublished(tournamentId))
    const { events } = payload
    const participants = events.flatMap(({ participants }) => participants)
    const entries = namedAmong(
      participants.map(({ sourceParticipantId, archerName }) => ({
        id: Number(sourceParticipantId),
        name: archerName,
      })),
    )
    if (events.length) {
      const sent = { place: 'results', entries, version: versionOf(payload) } as const
      await publishTo(publication, tournamentId, sent, () => ask(token, '', { sent: payload }))
    }
    return {
      ok: true,
      eventsCount: events.length,
      participantsCount: participants.length,
    }
  })

  const listDocuments = (token: string) => askForDocuments(token, '/documents')

  const addFile = (token: string, { title, fileName, mimeType, bytes }: DocumentFile) =>
    askForDocuments(token, '/documents', {
      sent: { title: title.trim(), fileName, mimeType, contentBase64: bytesToBase64(bytes) },
    })

  const remove = (token: string, id: OnlineDocument['id']) =>
    askForDocuments(token, `/documents/${encodeURIComponent(id)}`, { method: 'DELETE' })

  /** By competition, the books that have stayed beside the one that was sent last. */
  const unremoved = new Map<number, { former: readonly string[]; sent: Omit<Published, 'isSure'> }>()

  /** Fails where something else has answered, such as the sign-in of a network: no list is not an empty one. */
  async function requireDocuments(token: string) {
    const { documents } = await ask(token, '/documents')
    if (!Array.isArray(documents)) throw codedError('unreachable', 'tournaments.results.unreachable')
    return documents as OnlineDocument[]
  }

  /** Puts a new book online, and takes the former ones away. */
  async function replaceBook(token: string, book: DocumentFile) {
    // Under another title and name, it is the book of another competition, which somebody has added himself.
    const isFormer = (one: OnlineDocument) =>
      isBook(one) && (one.fileName === book.fileName || one.title === book.title)
    const former = (await requireDocuments(token)).filter(isFormer).map(({ id }) => String(id))
    let documents = await addFile(token, book)
    let problem: unknown
    for (const id of former) {
      try {
        documents = await remove(token, id)
      } catch (error) {
        problem = error
      }
    }
    // Somebody else may have been quicker.
    if (problem) documents = await requireDocuments(token).catch(() => documents)
    return { documents, former: documents.map(({ id }) => String(id)).filter((id) => former.includes(id)), problem }
  }

  return {
    getBaseUrl: () => baseUrl,
    /** Whether this installation names such a catalogue. */
    isConfigured: () => baseUrl !== '',

    /** Puts the results online as they are now. Another press meanwhile waits for the same answer. */
    syncTournament: ({ tournamentId, token }: { tournamentId: number; token: string }) => publish(tournamentId, token),

    listDocuments,

    addLink: (token: string, { title, url }: { title: string; url: string }) =>
      askForDocuments(token, '/documents', { sent: { title: title.trim(), url: url.trim() } }),

    addFile,

    /**
     * Puts the results book online in place of the former ones, which name those who have opposed it since. Answers which
     * of these are still there, and why.
     */
    async publishBook(tournamentId: number, token: string, makeBook: () => Promise<Book>) {
      // Read before the book is made: what changes meanwhile counts as changed since.
      const version = await publication.readPublished(tournamentId).then(versionOf, () => 0)
      const { entries, ...book } = await makeBook()
      const sent = { place: 'book', entries, version } as const
      const send = () => replaceBook(token, book)
      const answer = await publishTo(publication, tournamentId, sent, send, ({ former }) => !former.length)
      unremoved.set(tournamentId, { former: answer.former, sent })
      return answer
    },

    async deleteDocument(tournamentId: number, token: string, id: OnlineDocument['id']) {
      const documents = await remove(token, id)
      const books = documents.filter(isBook).map((book) => String(book.id))
      const { former = [], sent = NO_BOOK } = unremoved.get(tournamentId) ?? {}
      const isNewest = former.includes(String(id)) && !books.some((book) => former.includes(book))
      if (!books.length || isNewest) await keepPublished(publication, tournamentId, books.length ? sent : NO_BOOK)
      return documents
    },

    /** Empty where the competition is not linked, and for whoever may not publish it. */
    async getStoredToken(tournamentId: number) {
      if (!baseUrl) return ''
      try {
        return (await settings.getAllSettings())[settingOf(tournamentId)] ?? ''
      } catch (error) {
        console.warn('[results-sync] failed to read stored token', error)
        return ''
      }
    },

    storeToken: (tournamentId: number, token: string) => settings.setSetting(settingOf(tournamentId), token.trim()),
  }
}
export type ResultsSyncService = ReturnType<typeof createResultsSyncService>
