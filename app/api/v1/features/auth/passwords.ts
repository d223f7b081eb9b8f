import { createHash, randomBytes, timingSafeEqual } from 'node:crypto'
import { hash, verify } from '@node-rs/bcrypt'

/** The form that Ianseo's own pages read and write too. */
const CURRENT = /^\$2y\$10\$/
const LEGACY_DIGEST = /^[0-9a-f]{64}$/i

export const sha256 = (text: string) => createHash('sha256').update(text).digest('hex')

/** Whether two texts are equal, in a time that tells nothing of where they differ. */
export const safeEqual = (one: string, other: string) =>
  timingSafeEqual(Buffer.from(sha256(one)), Buffer.from(sha256(other)))

/** Ianseo knows this hash by another name of its version. */
export const hashPassword = async (password: string) => (await hash(password, 10)).replace(/^\$2b/, '$$2y')

/** For an account that signs in by other means until somebody gives it a password. */
export const unknownPassword = () => hashPassword(randomBytes(24).toString('hex'))

/** What a password is checked against where no account has one, so that the answer takes as long. */
const nobodysHash = unknownPassword()

export const isOutdated = (stored: string) => !CURRENT.test(stored)

export async function matchesPassword(password: string, stored = ''): Promise<boolean> {
  const isBcrypt = stored.startsWith('$')
  const verified = await verify(password, isBcrypt ? stored : await nobodysHash)
  if (isBcrypt) return verified
  return LEGACY_DIGEST.test(stored) && safeEqual(sha256(password), stored.toLowerCase())
}
