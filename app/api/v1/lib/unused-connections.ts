import type { Server } from 'node:http'
import type { Socket } from 'node:net'

/**
 * Browsers open connections that they may use later, and a server that is to end would wait for their first request.
 * What this answers ends them.
 */
export function unusedConnections(server: Server) {
  const unused = new Set<Socket>()
  server.on('connection', (socket: Socket) => {
    unused.add(socket)
    socket.once('close', () => unused.delete(socket))
  })
  server.on('request', ({ socket }) => unused.delete(socket))
  return async () => {
    for (const socket of unused) socket.destroy()
  }
}
