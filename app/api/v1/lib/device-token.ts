import type { IncomingHttpHeaders } from 'node:http'

/** The device token that signs a request. Any other authorisation is none of ours. */
export const deviceTokenOf = ({ authorization = '' }: IncomingHttpHeaders): string | undefined =>
  /^Bearer\s+(mwapp_[a-z\d]+)$/i.exec(authorization.trim())?.[1]

/** What a phone asks to be paired, even after its pairing has ended: neither token nor origin matters there. */
export const isAskedUnpaired = (path: string) => /^\/(?:app\/(?:pair|join|token|desktop-link)|health)$/.test(path)
