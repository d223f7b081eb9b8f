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

/** Asks one of Marwen's services, whose address the installation sets. */
async function ask(addressVariable: string, path: string, accessToken: string) {
  const address = process.env[addressVariable]?.replace(/\/$/, '')
  if (!address) throw new Error(`${addressVariable} is not set`)
  const response = await fetch(address + path, {
    headers: { Accept: 'application/json', Authorization: `Bearer ${accessToken}` },
    signal: AbortSignal.timeout(ANSWER_MILLISECONDS),
  })
  const content: unknown = await response.json().catch(() => null)
  return { status: response.status, content: recordOf(content) }
}

/** The reason why no answer came, which `fetch` keeps behind a general message. */
const reasonOf = (error: unknown) => messageOf((error as Error).cause ?? error)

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
