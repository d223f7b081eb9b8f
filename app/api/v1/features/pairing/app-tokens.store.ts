import { randomBytes, randomInt } from 'node:crypto'
import type { Database } from '../../../../core/db/database'
import { CODE_SECONDS } from '../../../../core/engine/access/organiser-team.operations'
import { codedError } from '../../../../core/errors'
import { safeEqual, sha256 } from '../auth/passwords'
import type { InvitationRecord, TokenRecord } from './device-records'
import { createDeviceRecordsStore, isExpired, isIdle, type Stored, timeIn } from './device-records.store'

/** Without 0, O, 1 and I, so that a code can be read aloud. */
const ALPHABET = 'ABCDEFGHJKLMNPQRSTUVWXYZ23456789'
const CODE_LENGTH = 8
const KEY_LENGTH = 24
const LABEL_LENGTH = 100

const createCode = () => Array.from({ length: CODE_LENGTH }, () => ALPHABET[randomInt(ALPHABET.length)]).join('')
const normalizeCode = (typed: string) => typed.replace(/[^a-z\d]/gi, '').toUpperCase()

const hashOfPairing = (code: string) => sha256(code)
const hashOfInvitation = (code: string) => sha256(`inv:${code}`)

/** Logins are the same in any case, as on MariaDB. */
export const isSameLogin = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

export const deviceNotFound = () => codedError('DEVICE_NOT_FOUND', 'Appareil introuvable.', { status: 404 })

/** The stored record behind a code, for as long as it holds. */
const findValid = <Content extends { hash: string; expiresAt: string }>(stored: Stored<Content>[], hash: string) =>
  stored.find(
    ({ id, record }) => id === hash.slice(0, KEY_LENGTH) && safeEqual(record.hash, hash) && !isExpired(record),
  )

/** What pairs phones and desktops with accounts, and what invites people to a competition. */
export function createAppTokensStore(db: Database) {
  const records = createDeviceRecordsStore(db)

  const isLive = (token: TokenRecord) => !token.revokedAt && !isIdle(token)

  const isOf =
    (user: string) =>
    ({ record }: Stored<{ user: string }>) =>
      isSameLogin(record.user, user)

  const findInvitation = async (typed: string) =>
    findValid(await records.list('inv'), hashOfInvitation(normalizeCode(typed)))

  const endPairingCodes = async (user: string) => records.remove((await records.list('pair')).filter(isOf(user)))

  async function revokeWhere(isMeant: (token: Stored<TokenRecord>) => boolean) {
    const meant = (await records.list('tok')).filter((token) => !token.record.revokedAt && isMeant(token))
    for (const { id, record } of meant) await records.write('tok', id, { ...record, revokedAt: timeIn(0) })
  }

  async function revokeUser(user: string) {
    await endPairingCodes(user)
    await revokeWhere(isOf(user))
  }

  /** Forgets that somebody was shut out; answers whether that was so. */
  async function readmit(user: string): Promise<boolean> {
    const found = (await records.list('out')).filter(isOf(user))
    await records.remove(found)
    return found.length > 0
  }

  /** Ends the invitations that were made for one person, as far as they are meant. */
  async function endInvitationsFor(user: string, isMeant: (invitation: InvitationRecord) => boolean = () => true) {
    const made = (await records.list('inv')).filter(({ record }) => isSameLogin(record.licence, user))
    await records.remove(made.filter(({ record }) => isMeant(record)))
  }

  /** Lets nobody take back by an older invitation what was withdrawn: those that are meant give him nothing more. */
  async function barFrom(user: string, isMeant: (invitation: InvitationRecord) => boolean) {
    await endInvitationsFor(user, isMeant)
    const open = (await records.list('inv')).filter(({ record }) => !record.licence && isMeant(record))
    for (const { id, record } of open) {
      await records.write('inv', id, { ...record, barred: [...(record.barred ?? []), user] })
    }
  }

  return {
    async issue(user: string, label: string) {
      await records.prune()
      const token = `mwapp_${randomBytes(24).toString('hex')}`
      const id = randomBytes(8).toString('hex')
      const now = timeIn(0)
      await records.write('tok', id, {
        hash: sha256(token),
        user,
        label: label.trim().slice(0, LABEL_LENGTH),
        createdAt: now,
        lastUsedAt: now,
        revokedAt: null,
      })
      return { id, token }
    },

    /** The login that a token stands for. */
    async resolve(token: string): Promise<string | undefined> {
      const hash = sha256(token)
      const found = (await records.list('tok')).find(({ record }) => safeEqual(record.hash, hash))
      if (!found || !isLive(found.record)) return
      // A busy phone costs one write a minute at most, and a token that is revoked meanwhile stays revoked.
      // Reading goes on without it where the disk is full.
      if (found.record.lastUsedAt < timeIn(-60)) await records.change(found, { lastUsedAt: timeIn(0) }).catch(() => {})
      return found.record.user
    },

    /** The live tokens of an account, or of all, the one used last first. */
    async listTokens(user?: string) {
      const live = (await records.list('tok')).filter(({ record }) => isLive(record))
      return (user === undefined ? live : live.filter(isOf(user)))
        .sort((a, b) => b.record.lastUsedAt.localeCompare(a.record.lastUsedAt))
        .map(({ id, record: { label, createdAt, lastUsedAt, ...record } }) => ({
          id,
          user: record.user,
          label,
          createdAt: `${createdAt}Z`,
          lastUsedAt: `${lastUsedAt}Z`,
        }))
    },

    /**
     * Shuts a device out. It may be lost, and still hold its owner's Marwen account and the codes that he has scanned:
     * whoever has it comes back by a new code alone.
     */
    async unpair(id: string) {
      const user = (await records.list('tok')).find((token) => token.id === id)?.record.user
      await revokeWhere((token) => token.id === id)
      if (user === undefined) return
      await barFrom(user, () => true)
      await records.write('lost', id, { user })
    },
    unpaired: () => records.list('lost'),
    /** Lets those that were unpaired elsewhere stay so: an older copy of the installation still trusts them. */
    async keepUnpaired(devices: readonly Stored<{ user: string }>[]) {
      await revokeWhere((token) => devices.some(({ id }) => id === token.id))
      for (const { id, record } of devices) await records.write('lost', id, record)
    },
    /** Whether a device of the account was unpaired, so that a Marwen account alone pairs none. */
    needsCode: async (user: string) => (await records.list('lost')).some(isOf(user)),
    revokeToken: (token: string) => revokeWhere(({ record }) => safeEqual(record.hash, sha256(token))),

    revokeUser,

    /** Lets the devices of an account sign as its new login. */
    async rename(user: string, login: string) {
      await endPairingCodes(user)
      for (const { id } of (await records.list('lost')).filter(isOf(user))) {
        await records.write('lost', id, { user: login })
      }
      for (const { id, record } of (await records.list('tok')).filter(isOf(user))) {
        await records.write('tok', id, { ...record, user: login })
      }
      for (const { id, record } of (await records.list('inv')).filter(({ record }) =>
        isSameLogin(record.licence, user),
      )) {
        await records.write('inv', id, { ...record, licence: login })
      }
    },

    /** Remembers that the organiser's list disabled an account: an invitation may enable that one again. */
    markShutOut: (user: string) => records.write('out', user, { user }),
    readmit,

    async createPairingCode(user: string, by: string) {
      await records.prune()
      const code = createCode()
      const hash = hashOfPairing(code)
      const expiresAt = timeIn(CODE_SECONDS)
      await records.write('pair', hash.slice(0, KEY_LENGTH), { hash, user, by, expiresAt, usedAt: null })
      return { code, user, expiresAt: `${expiresAt}Z` }
    },

    /** The login that a pairing code stands for. Of two phones that use one code at once, one wins. */
    async consumePairingCode(typed: string): Promise<string | undefined> {
      const found = findValid(await records.list('pair'), hashOfPairing(normalizeCode(typed)))
      if (!found || found.record.usedAt || !(await records.change(found, { usedAt: timeIn(0) }))) return
      return found.record.user
    },

    async createInvitation({
      licence = '',
      expiresAt = timeIn(CODE_SECONDS),
      ...invitation
    }: Pick<InvitationRecord, 'tournamentId' | 'roles' | 'chief' | 'by'> &
      Partial<Pick<InvitationRecord, 'licence' | 'expiresAt'>>) {
      await records.prune()
      const code = createCode()
      const hash = hashOfInvitation(code)
      await records.write('inv', hash.slice(0, KEY_LENGTH), { hash, ...invitation, expiresAt, uses: 0, licence })
      const { tournamentId, roles, chief } = invitation
      return { code, tournamentId, roles, chief, licence, expiresAt: `${expiresAt}Z` }
    },

    endInvitationsFor,
    barFrom,

    /** Ends the invitations to a competition. */
    async endInvitations(tournamentId: number) {
      await records.remove((await records.list('inv')).filter(({ record }) => record.tournamentId === tournamentId))
    },

    /** Whether an invitation still gives somebody what it says. */
    async holds(invitation: string, user: string) {
      const found = await findInvitation(invitation)
      return found !== undefined && !found.record.barred?.some((login) => isSameLogin(login, user))
    },

    async useInvitation(typed: string): Promise<InvitationRecord | undefined> {
      const found = await findInvitation(typed)
      if (found) await records.change(found, { uses: found.record.uses + 1 })
      return found?.record
    },
  }
}
