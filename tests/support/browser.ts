import { randomInt } from 'node:crypto'
import type { useWebServer } from './web-server'

/** A browser at an address of its own, which keeps the cookies that the server gives it. */
export function createBrowser({ fetch }: Pick<ReturnType<typeof useWebServer>, 'fetch'>) {
  const cookies = new Map<string, string>()
  const address = [10, randomInt(256), randomInt(256), randomInt(256)].join('.')

  /** For what is no JSON, such as files. */
  async function ask(path: string, { headers, ...init }: { headers?: Record<string, string> } & RequestInit = {}) {
    const Cookie = [...cookies].map((cookie) => cookie.join('=')).join('; ')
    const response = await fetch(`/api/v1${path}`, {
      ...init,
      headers: { 'X-Forwarded-For': address, ...headers, Cookie },
    })
    for (const line of response.headers.getSetCookie()) {
      const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? []
      if (value) cookies.set(name, value)
      else cookies.delete(name)
    }
    return response
  }

  return {
    cookies,
    fetch: ask,
    async send(method: string, path: string, body?: unknown, headers?: Record<string, string>) {
      const response = await ask(path, { method, headers, body: JSON.stringify(body) })
      return { status: response.status, ...(await response.json()) }
    },
  }
}
export type Browser = ReturnType<typeof createBrowser>
