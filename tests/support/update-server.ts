import { createHash } from 'node:crypto'
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { strToU8, zipSync } from 'fflate'
import { afterAll, beforeAll, beforeEach } from 'vitest'

/** The least that makes a whole Marwen. */
const PARTS = ['page/index.html', 'web/server.js', 'desktop/main.js', 'page/page-config.js']

export const sha256 = (bytes: Uint8Array) => createHash('sha256').update(bytes).digest('hex')

/** A package whose files all hold the name of its version, but for those that it lacks. It has the same bytes whenever it is made. */
export const packageOf = (version: string, lacks = '') =>
  zipSync(
    Object.fromEntries(
      PARTS.filter((file) => file !== lacks).map((file) => [`release/marwen/${file}`, strToU8(version)]),
    ),
    { mtime: '2027-01-01' },
  )

/** An update server on this machine. Tests change what it offers, and read what it was asked for. */
export function useUpdateServer() {
  const state = { manifest: {} as object, files: {} as Record<string, Uint8Array | { redirect: string }> }
  const asked: string[] = []
  const server = createServer(({ url = '' }, response) => {
    asked.push(url)
    const file = state.files[url]
    response.setHeader('Access-Control-Allow-Origin', '*')
    if (url.startsWith('/api/manifest')) response.end(JSON.stringify(state.manifest))
    else if (!file) response.writeHead(404).end()
    else if ('redirect' in file) response.writeHead(302, { Location: file.redirect }).end()
    else response.end(file)
  })
  beforeAll(() => once(server.listen(0, '127.0.0.1'), 'listening'))
  beforeEach(() => {
    asked.length = 0
  })
  afterAll(() => server.close())

  return {
    state,
    asked,
    get address() {
      return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
    },
    /** Has a version offered as the newest one. */
    offer(version: string, bytes = packageOf(version), changes: object = {}) {
      state.files = { '/new.zip': bytes }
      state.manifest = { version, packageUrl: '/new.zip', sha256: sha256(bytes), ...changes }
    },
  }
}
