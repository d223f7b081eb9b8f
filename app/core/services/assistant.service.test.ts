/*
 * Runs the assistant service against a stubbed global fetch, to fix what it sends and that
 * failures come back as null instead of a rejection.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { createAssistantService } from './assistant.service'

afterEach(() => vi.unstubAllGlobals())
/**
 * An undefined address takes the default, while '' stays empty and keeps the service from calling
 * fetch at all.
 */
const assistant = (assistantBaseUrl = 'https://help.example/') =>
  createAssistantService({ appConfig: { assistantBaseUrl } })

test('asks with the language, the screen and whether the question may be kept', async () => {
  const send = vi.fn(async (_address: string, _request: RequestInit) => Response.json({ ok: true, answer: 'Yes.' }))
  vi.stubGlobal('fetch', send)
  const asked = { locale: 'fr', route: '#/field' }
  expect(await assistant().ask(' Why? ', asked)).toMatchObject({ answer: 'Yes.' })
  const [address, { body }] = send.mock.calls[0]!
  expect(address).toBe('https://help.example/api/v1/assistant/ask')
  // The question arrives trimmed, and logConsent is false because the caller left it out.
  expect(JSON.parse(String(body))).toEqual({ question: 'Why?', ...asked, logConsent: false })
})

test.each([
  ['no address', '', async () => Response.json({ ok: true })],
  ['a refusal', undefined, async () => Response.json({ ok: true }, { status: 500 })],
  ['an answer that is none', undefined, async () => Response.json({ ok: false, answer: 'No.' })],
  ['a page of the hall’s network', undefined, async () => new Response('<html>')],
  ['no network', undefined, async () => Promise.reject(new TypeError('Failed to fetch'))],
])('takes %s for no answer', async (_case, address, answer) => {
  vi.stubGlobal('fetch', answer)
  expect(await assistant(address).ask('Why?')).toBeNull()
  // Id and vote are valid here, so that only the address or the answer can cause the null.
  expect(await assistant(address).sendFeedback('1', 'up')).toBeNull()
})
