import type { IncomingHttpHeaders } from 'node:http'
import type { FastifyRequest } from 'fastify'
import { codedError } from '../../../core/errors'
import { deviceTokenOf } from './device-token'

const FOR_ALL = {
  Vary: 'Origin',
  'Access-Control-Allow-Headers': 'Content-Type, Authorization, X-Tenant-Id, X-Client-Version',
  'Access-Control-Allow-Methods': 'GET, POST, PUT, PATCH, DELETE, OPTIONS',
  'Access-Control-Max-Age': '86400',
}

export const crossOriginHeaders = (allowed: readonly string[], origin = ''): Record<string, string> =>
  allowed.includes(origin)
    ? { ...FOR_ALL, 'Access-Control-Allow-Origin': origin, 'Access-Control-Allow-Credentials': 'true' }
    : FOR_ALL

/** Where the page came from over plain http, a browser tells its origin alone. */
function isOwnPage({ 'sec-fetch-site': site, origin }: IncomingHttpHeaders, host: string) {
  if (site) return site === 'same-origin' || site === 'none'
  if (!origin) return true
  // Some proxies add the port to the host where browsers leave it out.
  const own = `${origin.split('//')[0]}//${host}`
  return URL.canParse(own) && new URL(own).origin === origin
}

/**
 * Browsers let any site send plain forms anywhere without asking first: only listed ones may write here. A device's
 * token cannot be sent that way.
 */
export const mayWrite = (allowed: readonly string[], { headers, host }: Pick<FastifyRequest, 'headers' | 'host'>) =>
  Boolean(deviceTokenOf(headers)) || isOwnPage(headers, host) || allowed.includes(headers.origin ?? '')

export function refuseForeignWrite(allowed: readonly string[], request: Pick<FastifyRequest, 'headers' | 'host'>) {
  if (!mayWrite(allowed, request)) throw codedError('FOREIGN_ORIGIN', 'This site may not write here', { status: 403 })
}
