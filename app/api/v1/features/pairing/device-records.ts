import type { RoleId } from '../../../../core/engine/access/roles'

/** A phone or a desktop that signs its requests as an account. The token itself is never stored. */
export interface TokenRecord {
  hash: string
  user: string
  label: string
  createdAt: string
  lastUsedAt: string
  revokedAt: string | null
}

/** A code that pairs one phone with an account. */
export interface PairingRecord {
  hash: string
  user: string
  by: string
  expiresAt: string
  usedAt: string | null
}

/** A code that gives roles on a competition to all who use it, or to the holder of one licence. */
export interface InvitationRecord {
  hash: string
  tournamentId: number
  roles: RoleId[]
  chief: boolean
  by: string
  expiresAt: string
  uses: number
  licence: string
  /** Who has lost since then what it gives: a new one can give it back. */
  barred?: string[]
}

/** An account that the organiser's list shut out, or one whose device was unpaired. */
interface AccountRecord {
  user: string
}

/** By the word that their names begin with. */
export interface Records {
  tok: TokenRecord
  pair: PairingRecord
  inv: InvitationRecord
  out: AccountRecord
  lost: AccountRecord
}
