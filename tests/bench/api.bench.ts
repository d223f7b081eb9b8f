import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import { Agent, get } from 'node:http'
import { connect } from 'node:net'
import { afterAll, beforeAll, describe, inject } from 'vitest'
import { build } from '../journeys/support/build'
import { benchRatio } from './support/ratio'

const REQUESTS = 5000
const CONNECTIONS = 32
const END = '"meta":{}}'

/** The web edition's server with a large competition, and bare routes beside it, for the measurements around the call. */
function useApiServers(database: 'SQLite' | 'MariaDB') {
  const ports = { api: 0, bare: 0 }
  let servers: ChildProcess

  beforeAll(async () => {
    const socket = database === 'MariaDB' ? [await (await fetch(inject('mariadb'))).text()] : []
    build('bench')
    servers = fork('dist/bench/api-servers.js', socket)
    const [[api, bare]] = await once(servers, 'message')
    Object.assign(ports, { api, bare })
  })
  afterAll(() => {
    servers.kill()
  })
  return ports
}

/** Looks at no more than the end of each answer, so that the server is what is measured. */
async function load(port: number, path: string) {
  const request = `GET ${path} HTTP/1.1\r\nHost: localhost\r\n\r\n`
  let left = REQUESTS
  await Promise.all(
    Array.from({ length: CONNECTIONS }, async () => {
      const socket = connect(port, '127.0.0.1')
      socket.write(request)
      let end = ''
      for await (const part of socket) {
        end = (end + part.toString('latin1')).slice(-END.length)
        if (end !== END) continue
        if (--left <= 0) break
        end = ''
        socket.write(request)
      }
    }),
  )
}

describe('a short answer', () => {
  const ports = useApiServers('SQLite')
  benchRatio('An API read, against a bare route with the same query', {
    // That is 0.7 times as many requests a second.
    atMost: 1.43,
    work: () => load(ports.api, '/api/v1/module-preferences'),
    baseline: () => load(ports.bare, '/module-preferences'),
  })
})

/** Fifty phones that ask for the competition again and again, as browsers do. */
async function follow(port: number, path: string) {
  const agent = new Agent({ keepAlive: true })
  const follower = async () => {
    for (let time = 0; time < 10; time++) {
      const [answer] = await once(get({ port, path, agent, headers: { 'Accept-Encoding': 'gzip' } }), 'response')
      await once(answer.resume(), 'end')
    }
  }
  await Promise.all(Array.from({ length: 50 }, follower))
  agent.destroy()
}

describe.each(['SQLite', 'MariaDB'] as const)('a competition on %s', (database) => {
  const ports = useApiServers(database)
  benchRatio(`1,000 archers read by 50 clients on ${database}, against a bare route that sends the same bytes`, {
    // Were the competition read for each of them, it would be some hundred times.
    atMost: 15,
    work: () => follow(ports.api, '/api/v1/tournaments/1/bundle'),
    baseline: () => follow(ports.bare, '/bundle'),
  })
})
