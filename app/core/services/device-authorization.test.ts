import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createDeviceAuthService, type DeviceFlow, pollDeviceFlowAccessToken } from './device-authorization'

type ConfigService = Parameters<typeof createDeviceAuthService>[0]['configService']
const configService = { getEnvironmentConfig: () => ({ authBaseUrl: 'https://account.example/' }) } as ConfigService

const ask = vi.fn<typeof fetch>()
let askedAfter: number[]

beforeEach(() => {
  vi.useFakeTimers()
  askedAfter = []
  vi.stubGlobal('fetch', (...request: Parameters<typeof fetch>) => {
    askedAfter.push(performance.now() / 1000)
    return ask(...request)
  })
})
afterEach(() => {
  vi.useRealTimers()
  ask.mockReset()
})

const answer = (status: number, body: string) => ask.mockResolvedValueOnce(new Response(body, { status }))
const pending = () => answer(400, '{"error":"authorization_pending"}')
const slowDown = () => answer(400, '{"error":"slow_down"}')
const approved = () => answer(200, '{"access_token":"token"}')
const nobody = () => ask.mockRejectedValueOnce(new TypeError('Failed to fetch'))

async function run(flow: DeviceFlow = {}) {
  const deviceAuthService = createDeviceAuthService({ configService })
  const outcome = pollDeviceFlowAccessToken({ deviceAuthService, ...flow }).catch(
    (error) => error.code ?? error.message,
  )
  await vi.runAllTimersAsync()
  return outcome
}

test.each([
  [
    'keeps the pace that the server asks for',
    { interval: 2 },
    [pending, slowDown, pending, approved],
    [2, 4, 11, 18],
    'token',
  ],
  ['has a pace of its own', {}, [approved], [5], 'token'],
  ['never asks more often than once a second', { interval: 0.2 }, [approved], [1], 'token'],
  ['gives up when the code expires', { expires_in: 8 }, [pending, pending], [5, 10], 'expired_token'],
  ['gives up after ten minutes', { interval: 300 }, [pending, pending], [300, 600], 'expired_token'],
  ['ends when the person declines', {}, [() => answer(400, '{"error":"access_denied"}')], [5], 'access_denied'],
  ['ends with an answer that makes no sense', {}, [() => answer(502, '<h1>')], [5], 'unknown_error'],
  ['outlives a short loss of the network', {}, [nobody, nobody, nobody, approved], [5, 10, 15, 20], 'token'],
  ['ends when nobody answers', {}, [nobody, nobody, nobody, nobody], [5, 10, 15, 20], 'Failed to fetch'],
])('%s', async (_, authorization, polls, times, outcome) => {
  answer(200, JSON.stringify({ device_code: 'd', ...authorization }))
  for (const poll of polls) poll()
  expect(await run()).toBe(outcome)
  expect(askedAfter).toEqual([0, ...times].map((seconds) => seconds + askedAfter[0]!))
})

test('hands out the code, asks for its approval, and ends once it is cancelled', async () => {
  const onDeviceCode = vi.fn()
  answer(200, '{"device_code":"d","user_code":"WDJB-MJHT","verification_uri":"https://account.example/device"}')
  pending()
  expect(await run({ onDeviceCode, isCancelled: () => askedAfter.length > 1 })).toBe('cancelled')
  expect(onDeviceCode.mock.calls[0]![0]).toMatchObject({
    userCode: 'WDJB-MJHT',
    verificationUri: 'https://account.example/device',
  })
  expect(ask.mock.calls.map(([address, request]) => [address, JSON.parse(String(request!.body))])).toEqual([
    ['https://account.example/api/v1/auth/device/code', { client_id: 'marwen-web', scope: 'openid' }],
    [
      'https://account.example/api/v1/auth/token',
      { grant_type: 'urn:ietf:params:oauth:grant-type:device_code', device_code: 'd', client_id: 'marwen-web' },
    ],
  ])
})

test('a refused start tells why', async () => {
  answer(400, '{"error":"invalid_client","error_description":"Unknown client"}')
  expect(await run()).toBe('Unknown client')
})
