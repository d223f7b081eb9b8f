/*
 * Encrypts short texts for storage and decrypts them again, with one key file that both directions
 * share. Sealing makes the key where there is no usable one; opening never does, and answers an
 * empty text instead.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { Vault } from '../engine/settings/link-codes'
import { syncFolder } from './sync-folder'

const MARK = 'sealed:'
const CIPHER = 'aes-256-gcm'
const KEY_BYTES = 32
const NONCE_BYTES = 12
const TAG_BYTES = 16

/** Seals with a key in the folder, which is made when something is sealed first. */
export function createVault(folder: string): Vault {
  const keyFile = () => join(folder, 'marwen.key')

  function readKey() {
    const file = keyFile()
    const key = existsSync(file) ? readFileSync(file) : undefined
    // A file of another length counts as no key, so the next seal replaces it, and what was sealed
    // before can no longer be opened.
    return key?.length === KEY_BYTES ? key : undefined
  }

  function makeKey() {
    const file = keyFile()
    const key = randomBytes(KEY_BYTES)
    mkdirSync(folder, { recursive: true, mode: 0o700 })
    // Written beside and then renamed, so that a crash leaves no half-written key under the real
    // name.
    writeFileSync(`${file}.new`, key, { mode: 0o600, flush: true })
    renameSync(`${file}.new`, file)
    syncFolder(folder)
    return key
  }

  return {
    async seal(text) {
      const nonce = randomBytes(NONCE_BYTES)
      const cipher = createCipheriv(CIPHER, readKey() ?? makeKey(), nonce, { authTagLength: TAG_BYTES })
      const sealed = [cipher.update(text, 'utf8'), cipher.final()]
      // Nonce, tag and text in this order, as open cuts them: bytes 0 to 11, 12 to 27, and the
      // rest.
      return MARK + Buffer.concat([nonce, cipher.getAuthTag(), ...sealed]).toString('base64')
    },

    async open(stored) {
      if (!stored.startsWith(MARK)) return stored
      const key = readKey()
      const bytes = Buffer.from(stored.slice(MARK.length), 'base64')
      if (!key || bytes.length < NONCE_BYTES + TAG_BYTES) return ''
      const decipher = createDecipheriv(CIPHER, key, bytes.subarray(0, NONCE_BYTES), { authTagLength: TAG_BYTES })
      decipher.setAuthTag(bytes.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES))
      const text = decipher.update(bytes.subarray(NONCE_BYTES + TAG_BYTES))
      // It is final that compares the tag and throws, so the text from update must not be used
      // before.
      try {
        return Buffer.concat([text, decipher.final()]).toString('utf8')
      } catch {
        // The database comes from elsewhere.
        return ''
      }
    },
  }
}
