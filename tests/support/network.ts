import { once } from 'node:events'
import { createServer, request, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll } from 'vitest'

/**
 * What befalls requests on their way: all goes well, nobody is there, a hall's network asks for its own sign-in, or the
 * answer is lost although the request arrived, as a whole or from its middle on.
 */
export type Weather = 'fine' | 'gone' | 'portal' | 'lost' | 'cut'

/** A network between a computer and a server, in which things go wrong. */
export async function createNetwork(target: () => string, port = 0) {
  let weather: Weather = 'fine'
  let server: Server
  /** How many answers still pass before the others are held back. */
  let passing = Number.POSITIVE_INFINITY
  let onHeld = () => {}
  let release = () => {}
  let released = Promise.resolve()
  const open = async (wanted: number) => {
    server = createServer((incoming, outgoing) => {
      const fate = weather
      if (fate === 'portal') {
        outgoing.writeHead(200, { 'Content-Type': 'text/html' }).end('<h1>Welcome! Please sign in.</h1>')
        return
      }
      const passed = request(
        new URL(incoming.url!, target()),
        { method: incoming.method, headers: incoming.headers },
        async (answer) => {
          if (passing-- <= 0) {
            onHeld()
            await released
          }
          if (fate === 'lost') {
            answer.resume()
            answer.on('end', () => outgoing.destroy())
            return
          }
          outgoing.writeHead(answer.statusCode!, answer.headers)
          if (fate === 'cut') {
            answer.once('data', (part: Buffer) => {
              outgoing.write(part.subarray(0, part.length / 2), () => outgoing.destroy())
            })
            return
          }
          answer.pipe(outgoing)
        },
      )
      passed.on('error', () => outgoing.destroy())
      incoming.pipe(passed)
    })
    await once(server.listen(wanted, '127.0.0.1'), 'listening')
    return (server.address() as AddressInfo).port
  }
  const close = async () => {
    server.closeAllConnections()
    await new Promise((done) => server.close(done))
  }
  const own = await open(port)
  return {
    address: `http://127.0.0.1:${own}`,
    async turn(next: Weather) {
      if (weather === 'gone' && next !== 'gone') await open(own)
      if (weather !== 'gone' && next === 'gone') await close()
      weather = next
    },
    /** Does something while whoever asks has got some answers and waits for the next one. */
    async during(answers: number, work: () => Promise<void>) {
      const isHeld = new Promise<void>((resolve) => {
        onHeld = resolve
      })
      released = new Promise((resolve) => {
        release = resolve
      })
      passing = answers
      await isHeld
      await work()
      passing = Number.POSITIVE_INFINITY
      release()
    },
    close: async () => weather === 'gone' || close(),
  }
}
export type Network = Awaited<ReturnType<typeof createNetwork>>

/** A network for the tests of a file or of the `describe` around the call. */
export function useNetwork(target: () => string) {
  let network: Network
  beforeAll(async () => {
    network = await createNetwork(target)
  })
  afterAll(() => network.close())
  return {
    get address() {
      return network.address
    },
    turn: (weather: Weather) => network.turn(weather),
  }
}
