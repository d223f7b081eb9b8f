import { messageOf } from '../../../../core/errors'
import { recordOf } from '../../../../core/records'
import type { Log } from '../../lib/log'
import { refusal } from './refusals'

const ANSWER_MILLISECONDS = 15_000
const UNREACHABLE = 'MARWEN_UNREACHABLE'

export interface Identity {
  /** Never changes, unlike the address. */
  sub: string
  email: string
  emailVerified: boolean
}

interface ArcherProfile {
  licence: string
  name: string
}

/** The address of one of Marwen's services, which the installation sets; empty where it does not. */
export const marwenAddress = (variable: 'MARWEN_AUTH_BASE_URL' | 'MARWEN_CLOUD_BASE_URL') =>
  process.env[variable]?.replace(/\/$/, '') ?? ''

interface Asked {
  method?: string
  accessToken?: string
  body?: object
}

/** Asks one of Marwen's services at its address. */
export async function askMarwenService(url: string, { method, accessToken, body }: Asked) {
  const response = await fetch(url, {
    method,
    headers: {
      Accept: 'application/json',
      ...(body && { 'Content-Type': 'application/json' }),
      ...(accessToken && { Authorization: `Bearer ${accessToken}` }),
    },
    body: body && JSON.stringify(body),
    signal: AbortSignal.timeout(ANSWER_MILLISECONDS),
  })
  const content: unknown = await response.json().catch(() => null)
  return { status: response.status, content: recordOf(content) }
}

async function ask(variable: Parameters<typeof marwenAddress>[0], path: string, accessToken: string) {
  const address = marwenAddress(variable)
  if (!address) throw new Error(`${variable} is not set`)
  return askMarwenService(address + path, { accessToken })
}

/** The reason why no answer came, which `fetch` keeps behind a general message. */
export const reasonOf = (error: unknown) => messageOf((error as Error).cause ?? error)

/** Whose access token it is. */
export async function fetchIdentity(accessToken: string): Promise<Identity> {
  const { status, content } = await ask('MARWEN_AUTH_BASE_URL', '/api/v1/auth/userinfo', accessToken).catch((error) => {
    throw refusal(`Network call to Marwen failed: ${reasonOf(error)}`, UNREACHABLE)
  })
  const { sub, email, email_verified: emailVerified } = content
  if (status !== 200 || !sub || !email) {
    throw refusal(`Invalid or unreachable Marwen profile (HTTP ${status}).`, UNREACHABLE)
  }
  return { sub: String(sub), email: String(email), emailVerified: emailVerified === true }
}

/** The archer behind the access token; nothing without a licence, or when the service does not answer. */
export async function fetchArcherProfile(accessToken: string, log: Log): Promise<ArcherProfile | undefined> {
  try {
    const { status, content } = await ask('MARWEN_CLOUD_BASE_URL', '/api/v1/cloud/profile', accessToken)
    const { fftaLicence, displayName } = recordOf(content.profile)
    const licence = String(fftaLicence ?? '')
      .trim()
      .toUpperCase()
    if (status === 200 && licence) return { licence, name: String(displayName ?? '').trim() }
  } catch (error) {
    log.error('AuthModel', `Marwen archer profile lookup failed: ${reasonOf(error)}`)
  }
}
