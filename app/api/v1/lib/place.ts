import { once } from 'node:events'
import { createServer } from 'node:net'
import { isCoded } from '../../../core/errors'
import type { ApiConfig } from '../config/config'

type Place = Pick<ApiConfig, 'host' | 'port'>

/** Where this machine reaches what listens. */
export const addressOf = ({ host, port }: Place) =>
  `http://${{ '0.0.0.0': '127.0.0.1', '::': '[::1]' }[host] ?? host}:${port}`

/** Why a port is not to be had, and what to do. */
const REASONS: Record<string, (address: string) => string> = {
  EADDRINUSE: (address) =>
    `is taken, perhaps by Marwen itself: open ${address} to see. A second server needs a \`port\` of its own in its configuration file.`,
  EACCES: () => 'is kept by the system for itself. Choose another `port` in the configuration file.',
}

/** Where the server is to listen, once nobody else does: another one may be replacing the database there. */
export async function findPlace({ host, port }: Place): Promise<Place> {
  // One address alone, so that another version can take it over.
  const place = { host: host === 'localhost' ? '127.0.0.1' : host, port: Number(process.env.PORT ?? port) }
  const probe = createServer().listen(place)
  try {
    await once(probe, 'listening')
  } catch (error) {
    const reason = isCoded(error) && REASONS[error.code]
    throw reason ? new Error(`Port ${place.port} ${reason(addressOf(place))}`) : error
  }
  probe.close()
  await once(probe, 'close')
  return place
}
