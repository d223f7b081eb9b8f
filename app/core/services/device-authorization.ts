import { codedError } from '../errors'
import { isUnanswered } from '../http/http-client'
import type { ConfigService } from './config.service'

export const DEVICE_CLIENT_ID = 'marwen-web'
export const DEVICE_GRANT_TYPE = 'urn:ietf:params:oauth:grant-type:device_code'

const ANSWER_MILLISECONDS = 15_000
/** Polls in a row that may stay without an answer: phones change networks, and laptops fall asleep. */
const UNANSWERED_POLLS = 3

/** What somebody needs to approve the request on another device. Times are in seconds. */
export interface DeviceAuthorization {
  deviceCode: string
  userCode: string
  verificationUri: string
  /** The address with the code in it. */
  verificationUriComplete?: string
  expiresIn?: number
  interval: number
}

export interface DeviceFlow {
  onDeviceCode?: (authorization: DeviceAuthorization) => void
  isCancelled?: () => boolean
}

/** Marwen's account server, asked for access on behalf of somebody who signs in there on another device (RFC 8628). */
export function createDeviceAuthService({
  configService,
}: {
  configService: Pick<ConfigService, 'getEnvironmentConfig'>
}) {
  async function post(path: string, fields: Record<string, string>) {
    const server = configService.getEnvironmentConfig().authBaseUrl.replace(/\/$/, '')
    const response = await fetch(server + path, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(fields),
      signal: AbortSignal.timeout(ANSWER_MILLISECONDS),
    })
    const answer = (await response.json().catch(() => null)) ?? {}
    return { isSuccess: response.ok, answer }
  }

  return {
    async startDeviceAuthorization(): Promise<DeviceAuthorization> {
      const { isSuccess, answer } = await post('/api/v1/auth/device/code', {
        client_id: DEVICE_CLIENT_ID,
        scope: 'openid',
      })
      if (!isSuccess) throw new Error(answer.error_description || answer.error || 'device-authorization-failed')
      return {
        deviceCode: answer.device_code,
        userCode: answer.user_code,
        verificationUri: answer.verification_uri,
        verificationUriComplete: answer.verification_uri_complete,
        expiresIn: answer.expires_in,
        interval: answer.interval ?? 5,
      }
    },

    /** Asks once whether the request is approved. */
    async pollDeviceToken(
      deviceCode: string,
    ): Promise<{ settled: true; accessToken: string } | { settled: false; slowDown: boolean }> {
      const { isSuccess, answer } = await post('/api/v1/auth/token', {
        grant_type: DEVICE_GRANT_TYPE,
        device_code: deviceCode,
        client_id: DEVICE_CLIENT_ID,
      })
      if (isSuccess) return { settled: true, accessToken: answer.access_token }
      const { error, error_description: description } = answer
      if (error === 'authorization_pending' || error === 'slow_down') {
        return { settled: false, slowDown: error === 'slow_down' }
      }
      throw codedError(error || 'unknown_error', description || error || 'device-token-failed')
    },
  }
}
export type DeviceAuthService = ReturnType<typeof createDeviceAuthService>

const failure = (code: string) => codedError(code, code)

/** Asks for a code, hands it out, and waits for the access token that an approval brings. */
export async function pollDeviceFlowAccessToken({
  deviceAuthService,
  onDeviceCode,
  isCancelled,
}: DeviceFlow & { deviceAuthService: DeviceAuthService | null }): Promise<string> {
  if (!deviceAuthService) throw failure('device-flow-unavailable')
  const authorization = await deviceAuthService.startDeviceAuthorization()
  onDeviceCode?.(authorization)

  // Not by the clock, which phones set right when they find a network.
  const deadline = performance.now() + 1000 * Math.max(1, authorization.expiresIn || 600)
  let interval = Math.max(1, authorization.interval || 5)
  let unanswered = 0
  for (;;) {
    if (isCancelled?.()) throw failure('cancelled')
    if (performance.now() >= deadline) throw failure('expired_token')
    await new Promise((resolve) => setTimeout(resolve, 1000 * interval))
    try {
      const poll = await deviceAuthService.pollDeviceToken(authorization.deviceCode)
      if (poll.settled) return poll.accessToken
      unanswered = 0
      if (poll.slowDown) interval += 5
    } catch (error) {
      if (!isUnanswered(error) || ++unanswered > UNANSWERED_POLLS) throw error
    }
  }
}
