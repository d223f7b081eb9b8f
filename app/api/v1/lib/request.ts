import { readFile } from 'node:fs/promises'
import type { IncomingHttpHeaders } from 'node:http'
import type { MultipartFields } from '@fastify/multipart'
import type { FastifyRequest } from 'fastify'
import type { Database } from '../../../core/db/database'
import type { Operation } from '../../../core/engine/operations/declare'
import { badRequest, isCoded, messageOf } from '../../../core/errors'
import type { FileContent } from '../../../core/files'
import { orDiskFull } from '../../../core/node/disk-full'
import { type Fields, isRecord, parseRecord, recordOf } from '../../../core/records'
import type { ApiConfig } from '../config/config'
import { type Databases, tenantNamed } from '../config/databases'
import { withAccountTables } from './account-tables'
import { mostInFile } from './body-length'
import type { BrowserSession } from './browser-sessions'
import { createLog, type Log } from './log'

interface UploadedFile {
  /** The form's field that carried it. */
  field: string
  name: string
  type: string
  /** Where it lies until the request is answered. */
  path: string
}

/** All that belongs to one request; guards and handlers keep nothing of it elsewhere. */
export interface ApiRequest {
  readonly method: string
  /** Below the API's folder and without its query. */
  readonly path: string
  /** What is asked for, and the numbers and names in its path. */
  readonly operation: Operation
  readonly params: Fields
  readonly query: Readonly<Record<string, string>>
  readonly headers: IncomingHttpHeaders
  /** The JSON object or list that was sent, or a form's fields; empty where there is neither. */
  readonly body: Fields
  readonly files: readonly UploadedFile[]
  readonly config: ApiConfig
  /** The installation among those that the server keeps; `default` is the server's own. */
  readonly tenant: string
  /** Whether it asks for the server's offline store. */
  readonly isOffline: boolean
  /** The database that the request names, opened when it is first asked for. */
  readonly db: Database
  /** The installation's database, never its offline store: it keeps the accounts, their rights and how they sign in. */
  readonly tenantDb: Database
  /** For what works on whole databases. */
  readonly databases: Databases
  readonly session: BrowserSession
  /** What the browser calls this server, as far as proxies pass it on. */
  readonly host: string
  /** `https`, or `http` without encryption. */
  readonly protocol: string
  /** Where the request came from. */
  readonly address: string
  /** What `oncePerRequest` keeps, by what computes it. */
  readonly kept: Map<unknown, unknown>
  readonly log: Log
}

/** A class, since getters that each request made anew would take longer than all else here. */
class OpenedRequest implements ApiRequest {
  readonly method: string
  readonly operation: Operation
  readonly params: Fields
  readonly query: Readonly<Record<string, string>>
  readonly headers: IncomingHttpHeaders
  readonly body: Fields = {}
  readonly files: readonly UploadedFile[] = []
  readonly tenant: string
  readonly isOffline: boolean
  readonly host: string
  readonly protocol: string
  readonly address: string
  readonly kept = new Map<unknown, unknown>()

  constructor(
    { method, headers, url, host, protocol, ip }: FastifyRequest,
    readonly path: string,
    { operation, params }: Pick<ApiRequest, 'operation' | 'params'>,
    readonly config: ApiConfig,
    readonly session: BrowserSession,
    readonly databases: Databases,
    private readonly logFile: string,
  ) {
    const start = url.indexOf('?')
    this.method = method
    this.operation = operation
    this.params = params
    this.query = start < 0 ? {} : Object.fromEntries(new URLSearchParams(url.slice(start)))
    this.headers = headers
    this.tenant = tenantNamed(config, this.header('x-tenant-id').trim())
    this.isOffline = this.header('x-offline-mode') === '1'
    this.host = host
    this.protocol = protocol
    this.address = ip
  }

  private header(name: string) {
    return String(this.headers[name] ?? '')
  }

  get db() {
    return this.isOffline ? this.databases.offline() : this.databases.tenant(this.config, this.tenant)
  }

  get tenantDb() {
    return withAccountTables(this.databases.tenant(this.config, this.tenant))
  }

  get log() {
    return createLog(this.logFile, this.header('x-marwen-log-level'))
  }
}

/** Takes up a request before anything of its body is read. */
export const openRequest = (...given: ConstructorParameters<typeof OpenedRequest>): ApiRequest =>
  new OpenedRequest(...given)

/** A value that each request computes when it first needs it, and keeps to its end. */
export function oncePerRequest<T>(compute: (request: ApiRequest) => T) {
  return (request: ApiRequest): T => {
    const { kept } = request
    if (!kept.has(compute)) kept.set(compute, compute(request))
    return kept.get(compute) as T
  }
}

/** Those of a form's files that the operation takes whole. */
async function readFiles({ takes }: Operation, files: readonly UploadedFile[]): Promise<Fields> {
  const taken = files.filter(({ field }) => field in recordOf(takes))
  const contents = taken.map(async ({ field, name, type, path }) => {
    const content: FileContent = { name, type, bytes: await readFile(path) }
    return [field, content]
  })
  return Object.fromEntries(await Promise.all(contents))
}

/** Adds to a request what was sent: JSON, or the fields and files of a form. */
export async function receiveBody(request: ApiRequest, raw: FastifyRequest) {
  if (raw.isMultipart()) {
    const { body, files } = await readForm(raw, request.operation)
    Object.assign(request, { files, body: { ...body, ...(await readFiles(request.operation, files)) } })
  } else if (raw.body) Object.assign(request, { body: parseRecord(String(raw.body)) })
}

async function readForm(raw: FastifyRequest, operation: Operation): Promise<Pick<ApiRequest, 'body' | 'files'>> {
  const saving = raw.saveRequestFiles({ limits: { fileSize: mostInFile(operation) } })
  const { files, values } = await orDiskFull(saving).catch((error) => {
    // The parser's own errors alone have no code: the form is broken.
    throw isCoded(error) ? error : badRequest(messageOf(error))
  })
  const fields = Object.values(values as MultipartFields).flatMap((part) => part ?? [])
  return {
    body: Object.fromEntries(fields.flatMap((part) => (part.type === 'field' ? [[part.fieldname, part.value]] : []))),
    files: files.map((file) => ({
      field: file.fieldname,
      name: file.filename,
      type: file.mimetype,
      path: file.filepath,
    })),
  }
}

/** What an operation takes of a request: from the address or from the body, which some programs wrap as `json`. */
export function sentWith({ method, operation, query, body }: ApiRequest): Fields {
  if (method === 'GET' || operation.from === 'query') return query
  const sent = isRecord(body.json) ? body.json : body
  const named = operation.namedInAddress && !('tournamentId' in sent)
  return named ? { ...sent, tournamentId: query.tournamentId } : sent
}
