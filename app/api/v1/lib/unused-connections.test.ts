/*
 * Keeps one raw connection silent beside a fetch that is answered, and checks that the server
 * closes all the same.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import { type AddressInfo, connect } from 'node:net'
import { expect, test } from 'vitest'
import { unusedConnections } from './unused-connections'

test('a server ends though a browser holds a connection that it has never used', async () => {
  const server = createServer((_request, response) => response.end('answer')).listen(0, '127.0.0.1')
  const end = unusedConnections(server)
  await once(server, 'listening')
  const { port } = server.address() as AddressInfo
  const unused = connect(port, '127.0.0.1')
  await once(server, 'connection')

  const answer = await fetch(`http://127.0.0.1:${port}`)
  // Listening begins before `close`, so that the event cannot be missed.
  const ended = once(server, 'close')
  server.close()
  await end()
  await ended
  expect(await answer.text()).toBe('answer')
  // The client may learn of the end before or after this line.
  expect(unused.destroyed || (await once(unused, 'close'))).toBeTruthy()
})
