import { randomInt } from 'node:crypto'
import type { useWebServer } from './web-server'

/** A browser at an address of its own, which keeps the cookies that the server gives it. */
export function createBrowser({ fetch }: Pick<ReturnType<typeof useWebServer>, 'fetch'>) {
  const cookies = new Map<string, string>()
  const address = [10, randomInt(256), randomInt(256), randomInt(256)].join('.')
  return {
    cookies,
    async send(method: string, path: string, body?: unknown, headers: Record<string, string> = {}) {
      const Cookie = [...cookies].map((cookie) => cookie.join('=')).join('; ')
      const response = await fetch(`/api/v1${path}`, {
        method,
        headers: { 'X-Forwarded-For': address, ...headers, Cookie },
        body: JSON.stringify(body),
      })
      for (const line of response.headers.getSetCookie()) {
        const [, name = '', value = ''] = /^([^=]+)=([^;]*)/.exec(line) ?? []
        if (value) cookies.set(name, value)
        else cookies.delete(name)
      }
      return { status: response.status, ...(await response.json()) }
    },
  }
}
export type Browser = ReturnType<typeof createBrowser>
