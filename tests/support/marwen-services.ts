/*
 * Plays both services with one HTTP server on a free local port, and points two environment
 * variables at it while the tests run. A request names its person by the bearer token, and its
 * path picks the answer.
 */
import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, vi } from 'vitest'

interface Person {
  sub: string
  email: string
  emailVerified?: boolean
  licence?: string
  name?: string
}

/** Marwen's account server and profile service, which know the given people by their access tokens. */
export function useMarwenServices(people: Record<string, Person>) {
  const server = createServer(({ url, headers }, response) => {
    const person = people[headers.authorization?.replace('Bearer ', '') ?? '']
    const answers: Record<string, object> | undefined = person && {
      '/api/v1/auth/userinfo': { sub: person.sub, email: person.email, email_verified: person.emailVerified },
      '/api/v1/cloud/profile': { profile: { fftaLicence: person.licence, displayName: person.name } },
    }
    // An unknown token and an unknown path both end here without an answer, and get status 401
    // with an empty object.
    const answer = answers?.[url ?? '']
    response.writeHead(answer ? 200 : 401, { 'Content-Type': 'application/json' }).end(JSON.stringify(answer ?? {}))
  })
  beforeAll(async () => {
    await once(server.listen(0, '127.0.0.1'), 'listening')
    const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
    // Set only now because the port is not known earlier, so code under test must read these
    // variables after this hook.
    vi.stubEnv('MARWEN_AUTH_BASE_URL', address)
    vi.stubEnv('MARWEN_CLOUD_BASE_URL', address)
  })
  afterAll(() => {
    vi.unstubAllEnvs()
    server.close()
  })
}
