import { sha256 } from './sha256'

// A toss that anybody can check afterwards: what decides it is fixed and sealed first, and told with its result.

export type TossMode = 'coin' | 'draw'

export interface Toss {
  version: number
  id: string
  mode: TossMode
  label: string
  options: string[]
  seed: string
  nonce: string
  createdAt: string
  /** Seals all of the above: who has seen it knows that nothing was changed later. */
  commitment: string
  status: 'prepared' | 'revealed'
}

export interface RevealedToss extends Toss {
  revealedAt: string
  drawHash: string
  resultIndex: number
  result: string
  verification: { algorithm: string; canonicalPayload: string; commitment: string; drawHash: string }
}

/** A toss as it is handed on. */
export type TossProof = Toss & { [Name in Exclude<keyof RevealedToss, keyof Toss>]: RevealedToss[Name] | null }

/** A proof that somebody else has sent, or a part of one. */
export type GivenProof = Partial<TossProof>

export interface CryptoProvider {
  randomHex(byteLength: number): string
  sha256Hex(text: string): Promise<string>
}

export const COIN = ['HEADS', 'TAILS']
const MOST_OPTIONS = 256
export const MAX_HISTORY_ITEMS = 50
const PURPOSE = 'quorvel-modules:toss:draw:v1'
const ALGORITHM = 'SHA-256 commit-reveal with rejection sampling'

const hexOf = (bytes: Uint8Array) => Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('')

export function getDefaultCryptoProvider(): CryptoProvider {
  const { crypto } = globalThis
  if (!crypto?.getRandomValues) throw new Error('Secure random generator is not available in this browser.')
  return {
    randomHex: (byteLength) => hexOf(crypto.getRandomValues(new Uint8Array(byteLength))),
    async sha256Hex(text) {
      const bytes = new TextEncoder().encode(text)
      return crypto.subtle ? hexOf(new Uint8Array(await crypto.subtle.digest('SHA-256', bytes))) : sha256(bytes)
    },
  }
}

/** JSON that comes out the same everywhere: without blanks, and with the names in their order. */
export function canonicalJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map((item) => canonicalJson(item) ?? 'null').join(',')}]`
  if (typeof value !== 'object' || value === null) return JSON.stringify(value)
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([one], [other]) => (one < other ? -1 : 1))
    .map(([name, member]) => `${JSON.stringify(name)}:${canonicalJson(member)}`)
  return `{${members.join(',')}}`
}

/** What is drawn among: typed one a line or between commas, each once. */
export function normalizeOptions(input: unknown, mode: string = 'coin'): string[] {
  if (mode === 'coin') return [...COIN]
  const given: unknown[] = Array.isArray(input) ? input : String(input ?? '').split(/\r?\n|,/)
  const options = new Map<string, string>()
  for (const item of given) {
    const option = String(item ?? '').trim()
    const key = option.toLowerCase()
    if (option && !options.has(key)) options.set(key, option)
  }
  return [...options.values()]
}

export function assertOptions(options: unknown) {
  if (!Array.isArray(options) || options.length < 2) throw new Error('At least two options are required.')
  if (options.length > MOST_OPTIONS) throw new Error('A draw cannot contain more than 256 options.')
}

type Sealed = Pick<Toss, 'version' | 'mode' | 'label' | 'options' | 'seed' | 'nonce' | 'createdAt'>

const commitmentPayload = ({ version, mode, label, options, seed, nonce, createdAt }: Sealed) =>
  canonicalJson({ version, mode, label, options, seed, nonce, createdAt })

/** Fixes what a toss will show, without telling. */
export async function createTossCommitment({
  mode,
  options,
  label = '',
  cryptoProvider = getDefaultCryptoProvider(),
}: {
  mode: TossMode
  options?: unknown
  label?: string
  cryptoProvider?: CryptoProvider
}): Promise<Toss> {
  const normalized = normalizeOptions(options, mode)
  assertOptions(normalized)
  const seed = cryptoProvider.randomHex(32)
  const nonce = cryptoProvider.randomHex(16)
  const createdAt = new Date().toISOString()
  const sealed = { version: 1, mode, label, options: normalized, seed, nonce, createdAt }
  return {
    ...sealed,
    id: `toss-${createdAt.replace(/\D/g, '')}-${nonce.slice(0, 8)}`,
    commitment: await cryptoProvider.sha256Hex(commitmentPayload(sealed)),
    status: 'prepared',
  }
}

/** Which option a digest points to. Bytes at which some options would be likelier than others are passed over. */
export function selectUnbiasedIndex(hexHash: string, optionCount: number): number {
  const bytes = (hexHash.match(/../g) ?? []).map((digits) => Number.parseInt(digits, 16))
  const limit = 256 - (256 % optionCount)
  return (bytes.find((byte) => byte < limit) ?? bytes[0]!) % optionCount
}

/** Draws the result, which follows from what was sealed. */
export async function revealToss({
  commitment: toss,
  cryptoProvider = getDefaultCryptoProvider(),
}: {
  commitment: GivenProof
  cryptoProvider?: CryptoProvider
}): Promise<RevealedToss> {
  const { seed, nonce, commitment } = toss
  if (!seed || !nonce) throw new Error('Missing commitment seed.')
  const options = normalizeOptions(toss.options, toss.mode)
  assertOptions(options)
  const sealed = { ...(toss as Toss), version: toss.version ?? 1, label: toss.label ?? '', options }
  const canonicalPayload = commitmentPayload(sealed)
  const recomputed = await cryptoProvider.sha256Hex(canonicalPayload)
  if (recomputed !== commitment) throw new Error('Commitment verification failed.')

  const drawHash = await cryptoProvider.sha256Hex(canonicalJson({ commitment, nonce, options, purpose: PURPOSE, seed }))
  const resultIndex = selectUnbiasedIndex(drawHash, options.length)
  return {
    ...(toss as Toss),
    options,
    status: 'revealed',
    revealedAt: new Date().toISOString(),
    drawHash,
    resultIndex,
    result: options[resultIndex]!,
    verification: { algorithm: ALGORITHM, canonicalPayload, commitment: recomputed, drawHash },
  }
}

export interface Verdict {
  ok: boolean
  reason: string
  revealed?: RevealedToss
}

/** Draws again what a proof tells, and compares. */
export async function verifyTossProof(
  proof: GivenProof | null | undefined,
  cryptoProvider = getDefaultCryptoProvider(),
): Promise<Verdict> {
  if (!proof) return { ok: false, reason: 'Missing proof.' }
  try {
    const revealed = await revealToss({ commitment: proof, cryptoProvider })
    const isSame =
      revealed.result === proof.result &&
      revealed.drawHash === proof.drawHash &&
      revealed.resultIndex === Number(proof.resultIndex ?? Number.NaN)
    return { ok: isSame, reason: isSame ? '' : 'Result mismatch.', revealed }
  } catch (error) {
    return { ok: false, reason: (error as Error).message }
  }
}

/** All that is needed to check a toss; of one that is only prepared, it gives the result away. */
export function exportProof(toss: (Toss & Partial<RevealedToss>) | null | undefined): TossProof | null {
  if (!toss) return null
  const { version = 1, id, mode, label = '', options = [], seed, nonce, createdAt, commitment, status } = toss
  const { revealedAt = null, drawHash = null, resultIndex, result = null, verification = null } = toss
  return {
    version,
    id,
    mode,
    label,
    options,
    seed,
    nonce,
    createdAt,
    commitment,
    status,
    revealedAt,
    drawHash,
    resultIndex: Number.isInteger(resultIndex) ? resultIndex! : null,
    result,
    verification,
  }
}

export const addHistoryItem = (history: unknown, item: TossProof): TossProof[] =>
  [item, ...(Array.isArray(history) ? history : [])].slice(0, MAX_HISTORY_ITEMS)
