import type { IncomingHttpHeaders } from 'node:http'

/** The device token that signs a request. Any other authorisation is none of ours. */
export const deviceTokenOf = ({ authorization = '' }: IncomingHttpHeaders): string | undefined =>
  /^Bearer\s+(mwapp_[a-z\d]+)$/i.exec(authorization.trim())?.[1]
