/*
 * Checks the sign-in of both editions without a server. The desktop repository gets a made-up link
 * that gives a fixed answer, and the web repository runs over the real API client with a replaced
 * fetch.
 */
import { expect, test, vi } from 'vitest'
import { createApiClient } from '../http/api-client'
import type { RemoteAnswer, RemoteLink, RemoteSignIn } from '../platform/desktop-api'
import { createAuthApiRepository } from './api/auth'
import { createAuthSqliteRepository } from './sqlite/auth'

/**
 * All three functions give the same answer, whichever the repository asks. The cast is needed
 * because the rest of the link is left out.
 */
const linkedTo = (answer: RemoteAnswer<RemoteSignIn>) => {
  const ask = async () => answer
  return { authState: ask, authLogin: ask, authLogout: ask } as unknown as RemoteLink
}
const state = { user: { user: 'anna', name: 'Anna', enabled: true, authAdmin: false } }
/**
 * `as const` keeps `ok` as the literal false, which tells a refusal from a success in the type.
 */
const refusal = {
  ok: false,
  code: 'NEVER_SIGNED_IN',
  message: 'Connectez-vous une première fois avec internet.',
} as const

// Only the fields named in the last column are compared. A link that is refused an answer still
// counts as authenticated, whereas a linked computer where nobody signed in does not.
test.each([
  ['a computer of its own', undefined, { authenticated: true, desktopLinked: false, access: { all: true } }],
  ['one that was unlinked', { ok: true, data: { linked: false } }, { authenticated: true, desktopLinked: false }],
  [
    'a linked one',
    { ok: true, data: { linked: true, signedIn: false } },
    { authenticated: false, authRequired: true, desktopLinked: true, user: null },
  ],
  [
    'somebody at a linked one',
    { ok: true, data: { linked: true, signedIn: true, state } },
    { ...state, desktopLinked: true },
  ],
  ['a host that cannot tell', refusal, { authenticated: true }],
] as const)('the desktop knows who works at %s', async (_, answer, expected) => {
  // The first case has no answer and thus no link at all.
  const repository = createAuthSqliteRepository({ remote: answer && linkedTo(answer) })
  expect(await repository.getCurrentUser()).toMatchObject(expected)
})

test('a sign-in that the desktop refuses keeps its code', async () => {
  const { login } = createAuthSqliteRepository({ remote: linkedTo(refusal) })
  await expect(login({ user: 'anna', password: 'gold' })).rejects.toMatchObject({ code: 'NEVER_SIGNED_IN' })
})

// isNew outweighs a login that is already there, a missing login also means POST, and the slash
// must arrive escaped.
test.each([
  [{ isNew: true, user: 'léa k', name: 'Léa' }, 'POST', '/auth/users'],
  [{ name: 'Léa' }, 'POST', '/auth/users'],
  [{ user: 'l/k', name: 'Léa' }, 'PUT', '/auth/users/l%2Fk'],
])('the web saves %j by %s %s', async (user, method, path) => {
  const send = vi.fn(async () => new Response('{"ok":true,"data":{}}'))
  vi.stubGlobal('fetch', send)
  // With an empty base address, fetch is called with the bare path, so it can be compared
  // directly.
  await createAuthApiRepository({ apiClient: createApiClient({ apiBaseUrl: '' }) }).saveUser(user)
  expect(send).toHaveBeenCalledWith(path, expect.objectContaining({ method }))
})
