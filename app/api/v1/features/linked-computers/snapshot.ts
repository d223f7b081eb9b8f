/*
 * Hands out a competition as JSON, whole or without its pictures, and single pictures with the
 * marks to compare them by. Every reading starts from the code in the path, which is resolved to
 * an id and checked against the caller's rights before anything is read. What a caller may not see
 * is taken out of the snapshot, and for tables and closed modules it is told, so that the computer
 * does not mistake a gap for a deletion.
 */
import { createHash } from 'node:crypto'
import { currentSqlDateTime, localSqlDateTime } from '../../../../core/db/date-time'
import { ACL_READ_ONLY } from '../../../../core/engine/access/access-rules'
import type { Area } from '../../../../core/engine/access/areas'
import { markPictures, type PictureKind, readPicture } from '../../../../core/engine/linked/pictures.store'
import { LIVE_MODULE } from '../../../../core/engine/publication/live-link'
import { isForeign } from '../../../../core/engine/settings/protected-parameters'
import {
  buildTournamentExport,
  type TournamentExport,
} from '../../../../core/engine/tournament-files/tournament-export'
import { PICTURES } from '../../../../core/engine/tournament-files/tournament-rows'
import { codeOf, holderOf } from '../../../../core/engine/tournaments/tournament-code'
import { codedError } from '../../../../core/errors'
import { withBytes } from '../../../../core/node/rows-in-json'
import { isAllowed } from '../../access/caller'
import { Answer } from '../../lib/answers'
import type { ApiRequest } from '../../lib/request'
import { isPublishSecret, preferenceAccess } from '../module-preferences/preference-access'

/** Who may do what is decided here, and nowhere else. */
export const RIGHTS = ['ACL', 'AclDetails', 'AclTemplates']

/** Modules with payments or codes, and whose business their parameters are. */
const CONFIDENTIAL: Readonly<Record<string, Area>> = {
  MarwenGreffe: 'marwen.registrations',
  'ISK-NG': 'marwen.devices',
  [LIVE_MODULE]: 'marwen.live',
}

/** The competition with that code. */
export async function requireCompetition({ db }: ApiRequest, code: string): Promise<number> {
  const tournamentId = await holderOf(db, codeOf(code))
  if (tournamentId !== undefined) return tournamentId
  throw codedError('TOURNAMENT_NOT_FOUND', 'Aucune compétition avec ce code sur ce Marwen.', { status: 404 })
}

/** The competition with that code, if whoever asks may read it. */
async function requireReadable(request: ApiRequest, code: string): Promise<number> {
  // An unknown code ends here with 404, before any right is asked; 403 thus means that the
  // competition exists.
  const tournamentId = await requireCompetition(request, code)
  if (await isAllowed(request, { module: 'marwen.tournaments', level: ACL_READ_ONLY, tournamentId }))
    return tournamentId
  throw codedError('FORBIDDEN', "Vous n'avez pas accès à cette compétition sur ce Marwen.", { status: 403 })
}

/**
 * Names the confidential modules that the caller may not even read in this competition. The
 * snapshot uses the list twice: to drop their rows, and to tell that they are missing.
 */
async function closedModules(request: ApiRequest, tournamentId: number): Promise<string[]> {
  const closed: string[] = []
  for (const [name, module] of Object.entries(CONFIDENTIAL)) {
    if (!(await isAllowed(request, { module, level: ACL_READ_ONLY, tournamentId }))) closed.push(name)
  }
  return closed
}

type Rows = TournamentExport[string]

/** Data that is JSON already. */
const answerWith = (data: string, headers: Record<string, string> = {}) =>
  new Answer(`{"ok":true,"data":${data},"meta":{}}`, 200, {
    'Content-Type': 'application/json; charset=utf-8',
    ...headers,
  })

/** A competition as a linked computer takes it along. */
export async function readSnapshot(request: ApiRequest, code: string, { complete = true }: { complete?: boolean }) {
  const tournamentId = await requireReadable(request, code)
  // Tables of rights are left out for everybody, the owner too; pictures only if the caller does
  // without them.
  const tables = [...RIGHTS, ...(complete ? [] : PICTURES)]
  const modules = await closedModules(request, tournamentId)
  const whole = await buildTournamentExport(request.db, tournamentId, { complete })
  const { isReadable } = preferenceAccess(request, LIVE_MODULE, tournamentId)
  const hasSecret = await isReadable('PublishSecret')
  // Three reasons to drop a row, of which only the second is told in the answer: it is foreign to
  // competitions, its module is closed, or it is a publish secret that the caller may not read
  // although the module is open.
  const isOpen = ({ MpModule, MpParameter }: Record<string, unknown>) =>
    !isForeign(String(MpModule), String(MpParameter)) &&
    !modules.includes(String(MpModule)) &&
    (hasSecret || !isPublishSecret(String(MpParameter)))
  const shown = Object.entries(whole).flatMap(([table, rows]): [string, Rows][] => {
    // An empty list makes flatMap drop the table altogether, so it does not appear as an empty
    // one.
    if (tables.includes(table)) return []
    return [[table, table === 'ModulesParameters' && Array.isArray(rows) ? rows.filter(isOpen) : rows]]
  })

  const tournament = { id: tournamentId, code: whole.Tournament.ToCode }
  // This text is both what the tag is made of and what is sent. As it holds only what the caller
  // may see, two callers with different rights can get different tags for one competition.
  const content = JSON.stringify(
    { tournament, data: Object.fromEntries(shown), without: { tables, modules } },
    withBytes,
  )
  // The clocks stay out of the tag, or nobody would ever know the answer already.
  const tag = createHash('sha1').update(content).digest('base64url')
  const [clock] = await request.db.query<{ now: string }>('SELECT CURRENT_TIMESTAMP AS now')
  const times = { serverTime: currentSqlDateTime(), clocks: { database: clock!.now, server: localSqlDateTime() } }
  // Joins two JSON objects without writing the large one again: {"a":1} loses its last brace,
  // {"b":2} its first, and the comma makes {"a":1,"b":2}. The tag is weak, since the clocks make
  // the bytes differ under the same tag.
  return answerWith(`${JSON.stringify(times).slice(0, -1)},${content.slice(1)}`, { ETag: `W/"${tag}"` })
}

/**
 * The kind is fixed when the route is declared, and also names the only key of the answer, photos
 * or flags.
 */
export const listPictures = (kind: PictureKind) => async (request: ApiRequest, code: string) => ({
  [kind]: await markPictures(request.db, kind, await requireReadable(request, code)),
})

export async function readArcherPhoto(request: ApiRequest, code: string, enId: number) {
  // The right is awaited as an argument, so readPicture does not start for a caller who is
  // refused. The id becomes text because flags, read by the same function, go by club codes.
  const photo = await readPicture(request.db, 'photos', await requireReadable(request, code), `${enId}`)
  return answerWith(JSON.stringify({ photo }, withBytes))
}

export async function readClubFlag(request: ApiRequest, code: string, clubCode: string) {
  const flag = await readPicture(request.db, 'flags', await requireReadable(request, code), clubCode)
  return answerWith(JSON.stringify({ flag }, withBytes))
}
