/*
 * Checks that the desktop's table of locked writes agrees with the lock rules for the requests
 * that the web repositories send. A recording client takes the place of HTTP and notes the lock
 * bits of each request. Each repository method runs once with dummy arguments, and its first
 * request with bits gives its entry in the table to compare.
 */
import { expect, test } from 'vitest'
import { lockForRequest } from '../../api/v1/access/locks'
import type { ApiClient } from '../http/api-client'
import { makeWebBuilders } from './api'
import { LOCKED_METHODS } from './lock-guard'

/** Stands for any argument: an id, and a record about competition 7. */
const anything = Object.assign(Object(7), { tournamentId: 7, sessionOrder: 1, slot: 'L' })

test('locks refuse the same writes in both editions', async () => {
  let sent: number[] = []
  const recorded = (method: string) => async (path: string, body?: Record<string, unknown>) => {
    sent.push(lockForRequest(method, path, body))
    return { data: {} }
  }
  const apiClient = {
    buildUrl: String,
    get: recorded('GET'),
    post: recorded('POST'),
    put: recorded('PUT'),
    patch: recorded('PATCH'),
    delete: recorded('DELETE'),
  } as unknown as ApiClient

  const onWeb: Record<string, Record<string, number>> = {}
  for (const [name, build] of Object.entries(makeWebBuilders(apiClient))) {
    for (const [method, run] of Object.entries(build())) {
      sent = []
      // Calling inside `then` turns even an immediate throw into a rejection, so a method that
      // chokes on the dummies still counts with what it had sent.
      await Promise.resolve([anything, anything, anything])
        .then((subject) => run(...subject))
        .catch(() => {})
      const bits = sent.find(Boolean)
      if (bits) onWeb[name] = { ...onWeb[name], [method]: bits }
    }
  }
  expect(LOCKED_METHODS).toEqual(onWeb)
})
