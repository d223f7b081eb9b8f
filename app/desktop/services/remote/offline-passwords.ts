/*
 * Turns a password into `scrypt$salt$key` and later checks a typed one by deriving the key again
 * with the stored salt.
 */
import { randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { promisify } from 'node:util'

const KEY_BYTES = 32
const derive = promisify<string, string, number, { N: number; r: number; p: number }, Buffer>(scrypt)
/**
 * These costs are not kept in the stored text: with other values, passwords hashed earlier would
 * no longer match.
 */
const keyOf = (password: string, salt: string) => derive(password, salt, KEY_BYTES, { N: 16_384, r: 8, p: 1 })

/** What is kept of a password, so that its owner can sign in without the web. */
export async function hashOffline(password: string): Promise<string> {
  const salt = randomBytes(16).toString('hex')
  return ['scrypt', salt, (await keyOf(password, salt)).toString('hex')].join('$')
}

export async function matchesOffline(password: string, stored: string): Promise<boolean> {
  const [kind, salt = '', key = ''] = stored.split('$')
  if (kind !== 'scrypt' || !salt || !key) return false
  const [expected, given] = [Buffer.from(key, 'hex'), await keyOf(password, salt)]
  // `timingSafeEqual` throws on buffers of different length, so the lengths are compared first.
  return expected.length === given.length && timingSafeEqual(expected, given)
}
