import { type Fields, isGroup } from '../records'

/** What the update server says of the newest release for one edition and channel. Other fields travel along. */
export interface UpdateManifest extends Fields {
  version?: string
  /** The version under its former name. */
  latest?: string
  /** The release; on the desktop, a file in the folder that tells of it. */
  packageUrl?: string
  feedUrl?: string
  sha256?: string
  updateUrl?: string
}

export type UpdateChannel = 'stable' | 'dev'
export type UpdateTarget = 'web' | 'desktop'

const textIn = (record: Fields, ...names: string[]) =>
  names.map((name) => record[name]).find((value): value is string => typeof value === 'string' && value.trim() !== '')

export const versionIn = (manifest: Fields) => textIn(manifest, 'version', 'latest')?.trim()
export const packageIn = (manifest: Fields) => textIn(manifest, 'packageUrl', 'url', 'feedUrl')?.trim()

const THIS_MACHINE = ['localhost', '127.0.0.1', '[::1]']

/**
 * Whether nobody on the way can change what an address answers: it decides which code runs here. `from` is the address
 * that led there.
 */
export function isTrusted(address: string, from = address): boolean {
  if (!URL.canParse(address) || !URL.canParse(from)) return false
  const isNear = [address, from].every((each) => THIS_MACHINE.includes(new URL(each).hostname))
  return new URL(address).protocol === 'https:' || (isNear && new URL(address).protocol === 'http:')
}

/** An address of a manifest, which may be relative to the update server. What cannot be resolved stays as it is. */
export const resolved = (address: string, base: string) =>
  URL.canParse(address, base) ? new URL(address, base).href : address

const PATIENCE_MILLISECONDS = 5_000

/** What the update server says; nothing where it says nothing, or not soon. */
export async function loadUpdateManifest(manifestUrl: string): Promise<UpdateManifest | null> {
  if (!isTrusted(manifestUrl)) return null
  try {
    const signal = AbortSignal.timeout(PATIENCE_MILLISECONDS)
    const answer = await fetch(manifestUrl, { cache: 'no-store', signal })
    // Whoever leads it elsewhere could answer in its place.
    const isItsOwn = !answer.url || new URL(answer.url).origin === new URL(manifestUrl).origin
    const manifest: unknown = answer.ok && isItsOwn ? await answer.json() : null
    return isGroup(manifest) ? manifest : null
  } catch {
    return null
  }
}
