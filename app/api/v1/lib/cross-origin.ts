import type { IncomingHttpHeaders } from 'node:http'
import { codedError } from '../../../core/errors'

export const crossOriginHeaders = (allowed: readonly string[], origin = ''): Record<string, string> => ({
  Vary: 'Origin',
  'Access-Control-Allow-Headers': 'Content-Type, Authorization, X-Tenant-Id, X-Client-Version',
  'Access-Control-Allow-Methods': 'GET, POST, PUT, PATCH, DELETE, OPTIONS',
  'Access-Control-Max-Age': '86400',
  ...(allowed.includes(origin) && {
    'Access-Control-Allow-Origin': origin,
    'Access-Control-Allow-Credentials': 'true',
  }),
})

/** Browsers let any site send plain forms anywhere without asking first: only listed ones may write here. */
export function refuseForeignWrite(allowed: readonly string[], method: string, headers: IncomingHttpHeaders) {
  if (method === 'GET' || method === 'HEAD' || headers['sec-fetch-site'] !== 'cross-site') return
  if (allowed.includes(headers.origin ?? '')) return
  throw codedError('FOREIGN_ORIGIN', 'This site may not write here', { status: 403 })
}
