/*
 * Runs an HTTP server on this machine that keeps what it is sent in maps, which the caller gets
 * back to inspect. Each request but a preflight first meets the failure that `failBy` has set.
 * What passes is parsed and goes by the third part of its path: `live` to `onLivePage`, everything
 * else to `catalogued`. What these return becomes the JSON answer, and a `Refusal` that they throw
 * becomes its status.
 */
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { ResultsPayload } from '../../app/core/engine/publication/catalogue'
import type { LiveSnapshot } from '../../app/core/engine/publication/live-snapshot'

interface Catalogued {
  results?: ResultsPayload
  documents: { id: string; kind: string; title: string; url?: string; fileName?: string; sizeBytes?: number }[]
}

interface LivePage {
  secret: string
  visibility: string
  snapshots: LiveSnapshot[]
}

/**
 * How a request fails: before it gets there, after it was done, or at the sign-in page of a network, which answers in the
 * service's place.
 */
export type Failure = 'away' | 'lost' | 'sign-in'

class Refusal extends Error {
  constructor(
    readonly status: number,
    message: string,
  ) {
    super(message)
  }
}

// Pages of any origin may ask, as at the real services.
const HEADERS = {
  'Access-Control-Allow-Origin': '*',
  'Access-Control-Allow-Headers': '*',
  'Access-Control-Allow-Methods': '*',
  'Content-Type': 'application/json',
}

/**
 * Stands in for the catalogue of results, which opens to the token `the-token` and others that begin like it, and for the
 * service of live pages. To try them by hand: `npx tsx tests/support/online-services.ts`.
 */
export async function startOnlineServices(port = 0) {
  // By token. An entry appears with the first accepted request for its token, even one that only
  // asks.
  const catalogue = new Map<string, Catalogued>()
  const pages = new Map<string, LivePage>()
  /** What was sent of each document, by its id. */
  const files = new Map<string, Uint8Array>()
  // Empty until the server listens. The handlers read it at each request, so their links carry the
  // real port even when 0 was asked for.
  let address = ''
  /** Decides about each request by its method and path. */
  let failureOf: (request: string) => Failure | undefined = () => undefined

  function catalogued(method: string, token: string, rest: readonly string[], sent: never) {
    if (!token.startsWith('the-token')) throw new Refusal(401, `Nobody knows ${token}.`)
    const known = catalogue.get(token) ?? { documents: [] }
    catalogue.set(token, known)
    if (!rest.length) {
      known.results = sent
      return { ok: true }
    }
    // An unknown id changes nothing and is still answered with `ok`. The bytes of a removed
    // document stay in `files`.
    if (method === 'DELETE') known.documents = known.documents.filter(({ id }) => id !== rest[1])
    if (method === 'POST') {
      const { title, url, fileName, contentBase64 } = sent as Record<string, string | undefined>
      // Without `contentBase64` there are 0 bytes, so a link gets an empty entry in `files` too.
      const [id, bytes] = [randomUUID(), Buffer.from(contentBase64 ?? '', 'base64')]
      files.set(id, Uint8Array.from(bytes))
      const file = { kind: 'file', fileName, sizeBytes: bytes.length }
      known.documents.push({ id, title: title!, ...(url ? { kind: 'link', url } : file) })
    }
    return { ok: true, documents: known.documents }
  }

  const addressesOf = (id: string) => ({
    previewToken: randomUUID(),
    previewUrl: `${address}/preview/${id}/${randomUUID().slice(0, 8)}`,
  })

  function onLivePage(action: string, sent: Record<string, never>) {
    if (action === 'create') {
      const [liveInstanceId, publishSecret] = [randomUUID(), randomUUID()]
      pages.set(liveInstanceId, { secret: publishSecret, visibility: 'preview', snapshots: [] })
      const own = { liveInstanceId, publishSecret, publicEventCode: liveInstanceId.slice(0, 6), visibility: 'preview' }
      return { data: { ...own, ...addressesOf(liveInstanceId), publicUrl: `${address}/live/${liveInstanceId}` } }
    }
    // Creating comes before this check because a new page has no secret yet. An unknown page and a
    // wrong secret get the same refusal.
    const page = pages.get(sent.liveInstanceId!)
    if (!page || page.secret !== sent.publishSecret) throw new Refusal(403, 'This page is not yours.')
    if (action === 'publish') page.snapshots.push(sent.snapshot!)
    if (action === 'visibility') page.visibility = sent.visibility!
    if (action === 'regenerate-preview-token') return { data: addressesOf(sent.liveInstanceId!) }
    return { data: { visibility: page.visibility, message: 'The page is up to date.' } }
  }

  const server = createServer(async (request, response) => {
    const { method = '', url = '' } = request
    // Preflights are answered before `failureOf` is asked, so a failure strikes the request
    // itself.
    if (method === 'OPTIONS') return response.writeHead(204, HEADERS).end()
    const failure = failureOf(`${method} ${url}`)
    // The body is not read yet, so nothing of this request is stored.
    if (failure === 'away') return request.socket.destroy()
    if (failure === 'sign-in') return response.writeHead(200, HEADERS).end('<html>Welcome</html>')
    try {
      const body = Buffer.concat(await request.toArray()).toString()
      const sent = body ? JSON.parse(body) : {}
      // `/a/b/c/d/the-token/documents/7` gives the service `c`, the token `the-token` and the rest
      // `documents`, `7`. Decoding after the split keeps an encoded slash inside its part.
      const [, , , service, ...rest] = url.split('/').map(decodeURIComponent)
      const answer =
        service === 'live' ? onLivePage(rest[0]!, sent) : catalogued(method, rest[1]!, rest.slice(2), sent as never)
      // By now the work is done and its effects stay. A request that was refused never gets here
      // and receives its refusal.
      if (failure === 'lost') return request.socket.destroy()
      response.writeHead(200, HEADERS).end(JSON.stringify(answer))
    } catch (error) {
      // Errors without a status, such as a body that is not JSON, are answered with 500.
      const { status = 500, message } = error as Refusal
      response.writeHead(status, HEADERS).end(JSON.stringify({ ok: false, message }))
    }
  })
  await once(server.listen(port, '127.0.0.1'), 'listening')
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  return {
    address,
    catalogue,
    pages,
    files,
    failBy(decide: typeof failureOf) {
      failureOf = decide
    },
    stop() {
      // Open connections are cut first, since `close` alone would wait for those still in use.
      server.closeAllConnections()
      server.close()
    },
  }
}

// Holds only when this module is started as the script, so an import by a test opens no server.
if (process.argv[1] === import.meta.filename) {
  const { address } = await startOnlineServices(8090)
  console.log(`"page": { "resultsBaseUrl": "${address}", "liveBaseUrl": "${address}" }`)
}
