import { type ChildProcess, fork } from 'node:child_process'
import { once } from 'node:events'
import { connect } from 'node:net'
import { afterAll, beforeAll } from 'vitest'
import { benchRatio } from './support/ratio'

const REQUESTS = 5000
const CONNECTIONS = 32
const END = '"meta":{}}'

let servers: ChildProcess
let apiPort: number
let barePort: number

beforeAll(async () => {
  servers = fork('tests/bench/support/api-servers.ts', { execArgv: ['--import', 'tsx'] })
  const [ports] = await once(servers, 'message')
  ;[apiPort, barePort] = ports
})
afterAll(() => {
  servers.kill()
})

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

benchRatio('An API read, against a bare route with the same query', {
  // That is 0.7 times as many requests a second.
  atMost: 1.43,
  work: () => load(apiPort, '/api/v1/module-preferences'),
  baseline: () => load(barePort, '/module-preferences'),
})
