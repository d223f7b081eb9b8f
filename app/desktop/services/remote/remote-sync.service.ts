import { setTimeout as pause } from 'node:timers/promises'
import type { Database } from '../../../core/db/database'
import type { MwSyncTournamentRow, TournamentRow } from '../../../core/db/schema'
import { deleteRows, type RowValues, updateRows, upsertRow } from '../../../core/db/statements'
import { createLinksStore } from '../../../core/engine/linked/links.store'
import {
  consultWeb,
  mirrorTournament,
  pendingChanges,
  type Snapshot,
  tablesOf,
} from '../../../core/engine/linked/mirror.store'
import { pairPeople } from '../../../core/engine/linked/paired-people'
import {
  markPictures,
  type PictureKind,
  type PictureMarks,
  replacePicture,
} from '../../../core/engine/linked/pictures.store'
import type { Vault } from '../../../core/engine/settings/link-codes'
import { buildTournamentExport } from '../../../core/engine/tournament-files/tournament-export'
import { codeOf } from '../../../core/engine/tournaments/tournament-code'
import { readTournamentState } from '../../../core/engine/tournaments/tournament-state'
import { codedError, isCoded } from '../../../core/errors'
import { DATABASE_HEADER } from '../../../core/http/opened-database'
import { RELEASE_HEADER } from '../../../core/http/release'
import { withBytes } from '../../../core/node/rows-in-json'
import type {
  LinkDetails,
  PulledTournament,
  RemoteAnswer,
  RemoteLink,
  RemoteRequest,
  WebTournament,
} from '../../../core/platform/desktop-api'
import { normalizeBaseUrl } from './base-url'
import { createLinkTokens, notLinked } from './link-tokens'
import { createSignIn, type Issued, loginKey, proofOf } from './sign-in'
import { askWeb, dataIn, isRevoked, isUnanswered, offline, readDescription, type WebRequest } from './web-calls'

/** One screen's write or read; longer, and whoever types would wait for a network that is gone. */
const REQUEST_MILLISECONDS = 20_000

/** A screen waits for it. */
const STATUS_MILLISECONDS = 5_000

/** How often it is noted that the web has answered. */
const SEEN_MILLISECONDS = 60_000

/** A proxy may not let through what the web says of itself. Nothing waits for that. */
const SILENT_MILLISECONDS = 5 * 60_000

interface Options {
  db: Database
  vault: Vault
  deviceName: string
}

/** What each operation answers, before the bridge wraps it. */
type Answers = {
  [Name in keyof RemoteLink]: RemoteLink[Name] extends (...args: infer Args) => Promise<RemoteAnswer<infer Data>>
    ? (...args: Args) => Promise<Data>
    : never
}

/** The computer's link to a web edition. Its tokens never leave the host. */
export function createRemoteSyncService({ db, vault, deviceName }: Options) {
  const tokens = createLinkTokens(db, vault)
  const signIn = createSignIn(db, tokens, deviceName)
  let seenAt = 0
  /** Those that are on their way. */
  let pictures: Promise<number> | undefined
  /** What the web says that it takes, until it has another release; nothing where it does not say. */
  let description: Promise<Awaited<ReturnType<typeof readDescription>> | undefined> | undefined
  let release: string | null
  /** Until then, a web that has not said what it takes is not asked again. */
  let silentUntil = 0

  function describe(baseUrl: string) {
    description = readDescription(baseUrl).catch(() => {
      description = undefined
      silentUntil = Date.now() + SILENT_MILLISECONDS
      return undefined
    })
    return description
  }

  /** Asks the linked web edition, as who works here unless somebody else is named. */
  async function ask<Data>(request: Omit<WebRequest, 'token'>, user?: string) {
    const link = await tokens.requireLink()
    const login = user ?? (await signIn.currentUser())
    const token = await tokens.tokenOf(login)
    const answer = await askWeb<Data>(link.BaseUrl, { ...request, token }).catch(async (error) => {
      // What has answered in its place may have done so before.
      if (isUnanswered(error)) silentUntil = 0
      // Whoever has signed in meanwhile has a new one, and nothing was done for the former.
      const next = isRevoked(error) ? await tokens.tokenOf(login) : token
      if (next === token) throw error
      return askWeb<Data>(link.BaseUrl, { ...request, token: next })
    })
    if (answer.headers.get(RELEASE_HEADER) !== release) {
      release = answer.headers.get(RELEASE_HEADER)
      // Whoever types soon does not wait for it then.
      describe(link.BaseUrl)
    }
    // The disk takes longer for it than the web for most answers.
    if (Date.now() - seenAt > SEEN_MILLISECONDS) {
      seenAt = Date.now()
      await db.transaction([updateRows('MwSyncRemote', { LastSeenAt: new Date(seenAt).toISOString() }, { Id: 1 })])
    }
    return { ...answer, baseUrl: link.BaseUrl }
  }

  async function status() {
    const link = await tokens.link()
    if (!link) return { linked: false as const }
    const online = await ask({ method: 'GET', path: '/app/me', patience: STATUS_MILLISECONDS }).then(
      () => true,
      (error) => isRevoked(error) && ('revoked' as const),
    )
    return {
      linked: true as const,
      online,
      baseUrl: link.BaseUrl,
      user: link.UserName,
      name: link.DisplayName,
      admin: Boolean(link.IsAdmin),
      canCreate: Boolean(link.CanCreate),
      deviceLabel: link.DeviceLabel,
      linkedAt: link.LinkedAt,
      lastSeenAt: link.LastSeenAt,
    }
  }

  /** The competition on the web as it is now; nothing where the computer has it already. */
  async function fetchSnapshot(code: string, { complete = false, tag = '', source = '' } = {}) {
    const path = `/app/sync/tournaments/${encodeURIComponent(code)}?complete=${Number(complete)}`
    const { envelope, headers, baseUrl } = await ask<Snapshot>({ method: 'GET', path, tag, source })
    if (!envelope) return
    const origin = { baseUrl, source: headers.get(DATABASE_HEADER) ?? '', tag: headers.get('ETag') ?? '' }
    return { snapshot: envelope.data, origin }
  }

  const linkOf = async (code: string): Promise<MwSyncTournamentRow | undefined> =>
    (
      await db.query<MwSyncTournamentRow>(
        `SELECT MwSyncTournament.* FROM MwSyncTournament LEFT JOIN Tournament ON ToId = RemoteToId
         WHERE UPPER(Tournament.ToCode) = ? OR MwSyncTournament.ToCode = ?`,
        [code, code],
      )
    )[0]

  async function webTournaments() {
    const answer = await ask<{ items: WebTournament[] }>({ method: 'GET', path: '/app/tournaments' })
    return dataIn(answer).items
  }

  /** The code under which the web has a competition now: somebody may have changed it on either side. */
  async function codeThere(code: string, { RemoteToId, ToCode }: MwSyncTournamentRow) {
    const found = (await webTournaments()).find(({ id }) => id === RemoteToId)
    return codeOf(found?.code ?? ToCode ?? code)
  }

  /** The web's copy of a competition that came from there. */
  async function fetchOwn(code: string, link: MwSyncTournamentRow, tag: string) {
    try {
      const fetched = await fetchSnapshot(await codeThere(code, link), { tag, source: link.Source })
      // Another one may have its code by now.
      if (!fetched || fetched.snapshot.tournament.id === link.RemoteToId) return fetched
    } catch (error) {
      if (!isCoded(error, 'TOURNAMENT_NOT_FOUND')) throw error
    }
    throw codedError('GONE_FROM_WEB', 'errors.GONE_FROM_WEB', { status: 404 })
  }

  const highestIn = async (tournamentId: number) => {
    const sql = 'SELECT COALESCE(MAX(Id), 0) AS id FROM MwSyncJournal WHERE RemoteToId = ?'
    return (await db.query<{ id: number }>(sql, [tournamentId]))[0]!.id
  }

  /**
   * Puts the web's competition in the place of the one here. What is typed while it is fetched wins: then all stays as it
   * is. So it does while people go on from what the web has refused, of which the web is only asked. `complete` takes
   * whatever has the code by now, with its pictures; `discard` gives up what waited for the web, once that has answered.
   */
  async function pull(given: string, { complete = false, discard = false } = {}): Promise<PulledTournament | null> {
    const code = codeOf(given)
    const link = await linkOf(code)
    const highest = link ? await highestIn(link.RemoteToId) : 0
    const isHere = !complete && link && (await tokens.requireLink()).BaseUrl === link.BaseUrl
    const [own] = isHere ? await createLinksStore(db).among([link.RemoteToId]) : []
    const isKept = highest > 0 && !discard && !own?.isRenewable
    if (isKept && !own?.refused) throw pendingChanges()
    // Whoever has written here since has another copy than the web.
    const tag = isHere && !link.Writes && !discard ? link.Tag : ''
    const fetched = isHere ? await fetchOwn(code, link, tag) : await fetchSnapshot(code, { complete: true })
    if (!fetched) return { code, toId: link!.RemoteToId, isMoved: false }
    return db.exclusive(async (db) => {
      if (isKept) {
        await consultWeb(db, fetched.snapshot, fetched.origin)
        const [left] = await createLinksStore(db).among([link!.RemoteToId])
        if (!left?.isRenewable) return { code, toId: link!.RemoteToId, isMoved: false, isKept }
      }
      const [standing] = link
        ? await db.query<MwSyncTournamentRow>('SELECT * FROM MwSyncTournament WHERE ToCode = ?', [link.ToCode])
        : []
      if (link && standing?.Writes !== link.Writes) return null
      if (discard && link) {
        const waiting = 'SELECT Id FROM MwSyncJournal WHERE RemoteToId = ? AND Id <= ?'
        const params = [link.RemoteToId, highest]
        await db.transaction([
          { sql: `DELETE FROM MwSyncConflict WHERE RowKey + 0 IN (${waiting})`, params },
          { sql: 'DELETE FROM MwSyncJournal WHERE RemoteToId = ? AND Id <= ?', params },
        ])
      }
      return mirrorTournament(db, fetched.snapshot, fetched.origin)
    })
  }

  /** One after the other, so that the scores of others pass on a thin line. Those that change here meanwhile stay. */
  async function fetchPictures(tournamentId: number, kind: PictureKind) {
    const [link] = await db.query<MwSyncTournamentRow>('SELECT * FROM MwSyncTournament WHERE RemoteToId = ?', [
      tournamentId,
    ])
    if (link?.BaseUrl !== (await tokens.requireLink()).BaseUrl) throw notLinked()
    if (await highestIn(tournamentId)) return 0
    const asked = { method: 'GET', path: `/app/sync/tournaments/${encodeURIComponent(link.ToCode)}/${kind}` }
    const here = await markPictures(db, kind, tournamentId)
    const { [kind]: there } = dataIn(await ask<Record<PictureKind, PictureMarks>>({ ...asked, source: link.Source }))
    const changed = Object.keys({ ...here, ...there }).filter((one) => here[one] !== there[one])
    let count = 0
    for (const one of changed) {
      if (await highestIn(tournamentId)) return count
      const path = `${asked.path}/${encodeURIComponent(one)}`
      const answer = there[one]
        ? dataIn(await ask<Record<string, RowValues>>({ ...asked, path, source: link.Source }))
        : {}
      const [picture] = Object.values(answer)
      await db.exclusive(async (db) => {
        const { [one]: standing } = await markPictures(db, kind, tournamentId, one)
        if (standing === here[one]) await replacePicture(db, kind, tournamentId, one, picture)
      })
      count++
    }
    return count
  }

  return {
    status,

    async link({ baseUrl: typed, ...credentials }: LinkDetails) {
      const baseUrl = normalizeBaseUrl(typed)
      const deviceLabel = `Marwen desktop · ${deviceName}`
      const body = { ...(await proofOf(credentials)), deviceLabel }
      const asked = askWeb<Issued>(baseUrl, { method: 'POST', path: '/app/desktop-link', body })
      const issued = dataIn(
        await asked.catch((error) => {
          // Whoever has mistyped the address sees it as it was tried.
          throw isUnanswered(error) ? codedError('NO_WEB_THERE', 'errors.OFFLINE', { address: baseUrl }) : error
        }),
      )
      await signIn.remember(baseUrl, loginKey(credentials.method, credentials.user), credentials.password, issued)
      const now = new Date().toISOString()
      const row = {
        Id: 1,
        BaseUrl: baseUrl,
        UserName: issued.user.user,
        DisplayName: issued.user.name ?? '',
        IsAdmin: Number(issued.user.authAdmin ?? false),
        CanCreate: Number(issued.canCreate ?? false),
        TokenId: issued.tokenId,
        Token: await tokens.seal(issued.token),
        TokenEncrypted: 1,
        DeviceLabel: deviceLabel,
        LinkedAt: now,
        LastSeenAt: now,
      }
      await db.transaction([upsertRow(db.dialect, 'MwSyncRemote', row, ['Id'])])
      return status()
    },

    /** What was typed for the web stays here, and goes out once the computer is linked again. */
    async unlink() {
      const link = await tokens.link()
      const people = await signIn.forgetAll()
      await db.transaction([deleteRows('MwSyncRemote', { Id: 1 })])
      if (link) {
        const sealed = [link, ...people.filter(({ TokenId }) => TokenId !== link.TokenId)]
        // Without a network this takes long, and nobody waits for it.
        Promise.all(sealed.map((one) => signIn.revoke(link.BaseUrl, one))).catch(() => {})
      }
      return { linked: false as const }
    },

    async tournaments() {
      const web = await webTournaments()
      const local = await db.query<TournamentRow>('SELECT * FROM Tournament ORDER BY ToWhenFrom DESC, ToId DESC')
      const links = await db.query<MwSyncTournamentRow>('SELECT * FROM MwSyncTournament')
      const { BaseUrl } = await tokens.requireLink()
      const pulled = links.filter((link) => link.BaseUrl === BaseUrl)
      const codes = web.map(({ code }) => codeOf(code))
      const isThere = ({ ToId, ToCode }: TournamentRow) =>
        codes.includes(codeOf(ToCode)) ||
        web.some(({ id }) => id === ToId && pulled.some((link) => link.RemoteToId === id))
      return {
        web: web.map(({ id, code, name, from, where, roles = [] }) => ({
          id,
          code: codeOf(code),
          name,
          from,
          where,
          roles,
          local: local.some((row) => codeOf(row.ToCode) === codeOf(code)),
          pulledAt: pulled.find((link) => link.RemoteToId === id)?.PulledAt ?? null,
        })),
        localOnly: local
          .filter((row) => !isThere(row))
          .map(({ ToId, ToCode, ToName, ToWhenFrom }) => ({
            code: codeOf(ToCode),
            name: ToName,
            from: ToWhenFrom.slice(0, 10),
            localId: ToId,
          })),
      }
    },

    pull,

    pullPictures(tournamentId: number) {
      const fetchAll = async () =>
        (await fetchPictures(tournamentId, 'photos')) + (await fetchPictures(tournamentId, 'flags'))
      pictures ??= fetchAll().finally(() => {
        pictures = undefined
      })
      return pictures
    },

    /** Sends a competition that was made here to the web, which is then the one to give ids. */
    async push(tournamentId: number) {
      const data = await buildTournamentExport(db, tournamentId, { complete: true })
      // As JSON, it could be longer than the web takes: photos make it so.
      const body = new FormData()
      body.set('data', new Blob([JSON.stringify(data, withBytes)], { type: 'application/json' }), 'competition.json')
      const { code } = dataIn(await ask<{ code: string }>({ method: 'POST', path: '/app/sync/tournaments', body }))
      // What waited for a copy that somebody has deleted there has come along.
      await createLinksStore(db).forget(tournamentId)
      return pull(code, { complete: true })
    },

    /** Finds out who of those that were added here has got which id on the web by now. */
    async resolveCreated(tournamentId: number) {
      const [link] = await db.query<MwSyncTournamentRow>('SELECT * FROM MwSyncTournament WHERE RemoteToId = ?', [
        tournamentId,
      ])
      if (!link) throw notLinked()
      const fetched = await fetchSnapshot(await codeThere(link.ToCode, link), { source: link.Source })
      if (!fetched) return false
      return db.exclusive(async (db) => {
        const links = createLinksStore(db)
        const here = await readTournamentState(db, tournamentId)
        const people = Object.values(here).flat()
        const { pairs: known } = await links.pairsFor(people.flatMap(({ EnId, CoId, TiId }) => [EnId, CoId, TiId]))
        const pairs = pairPeople(here, tablesOf(fetched.snapshot), known)
        await links.pair(pairs)
        return pairs.size > 0
      })
    },

    /** Passes on what the page's web repositories ask for, and answers the web's whole envelope. */
    async request({ method, path, body, user, competition, patience = REQUEST_MILLISECONDS }: RemoteRequest) {
      const [link] = competition
        ? await db.query<MwSyncTournamentRow>('SELECT * FROM MwSyncTournament WHERE RemoteToId = ?', [competition])
        : []
      const asked = { method, path, body, source: link?.Source, patience }
      return (await ask(asked, user)).envelope
    },

    async takenBy(method: string, path: string) {
      const { BaseUrl } = await tokens.requireLink()
      if (!description && Date.now() < silentUntil) return
      // On a thin line it comes later, and whoever types does not wait for it.
      const late = pause(STATUS_MILLISECONDS, undefined, { ref: false }).then(() => {
        throw offline()
      })
      return (await Promise.race([description ?? describe(BaseUrl), late]))?.(method, path)
    },

    authState: signIn.authState,
    authLogin: signIn.authLogin,
    authLogout: signIn.authLogout,
    authUsers: signIn.authUsers,
  } satisfies Answers
}
export type RemoteSyncService = ReturnType<typeof createRemoteSyncService>
