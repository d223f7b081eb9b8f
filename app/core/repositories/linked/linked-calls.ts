import type { Database } from '../../db/database'
import { lastProvisionalId, numberedProvisionally } from '../../db/ids'
import { isCallOf, operationOf } from '../../engine/linked/journal'
import { createLinksStore, type LinkedCompetition, type LinksStore } from '../../engine/linked/links.store'
import { isOpenEnded, settleAfter, settleBefore } from '../../engine/linked/outcomes'
import { idsByPlace, pairsIn, provisionalIn, renewProvisional } from '../../engine/linked/provisional-ids'
import type { RefusalsStore } from '../../engine/linked/refusals.store'
import { splitArguments } from '../../engine/operations/arguments'
import { isRepeatable, overStored } from '../../engine/operations/changes'
import type { Operation } from '../../engine/operations/declare'
import { competitionsIn, namesCompetitions } from '../../engine/operations/subjects'
import { codedError, isCoded } from '../../errors'
import { isFileContent } from '../../files'
import { answerLost, isLost, isPassing, storedInstead } from '../../http/save-failures'
import { sendPageEvent } from '../../page-events'
import { type Fields, isRecord, recordOf } from '../../records'
import { type Call, type Functions, isAway, isLacking, type WebLine } from './web-line'

/** Whoever types waits no longer for a network that may be gone: the change is kept here, and goes out later. */
const WRITE_MILLISECONDS = 6_000

/** A repository, and the same one over another database, such as that of a transaction. */
export interface Local {
  repository: object
  over(db: Database): object
}

interface Collaborators {
  db: Database
  links: LinksStore
  refusals: RefusalsStore
  line: WebLine
  /** Whether somebody has deleted a competition on the web: people go on with it here. */
  isGone(link: LinkedCompetition): boolean
  /** The login of who works here; empty where nobody has to sign in. */
  currentUser(): string
  /** Told once a change waits for the web, and whether it may go out with the next ones. */
  onKept(hasTime?: boolean): Promise<void>
  /** Told once a change has taken the place of refused ones. */
  onSettled(): Promise<void>
  /** Has the web's copy fetched, which knows more than this computer. */
  onNews(link: LinkedCompetition): Promise<void>
}

const needsWeb = () => codedError('NEEDS_WEB', 'errors.NEEDS_WEB')
const uploadRefused = () => codedError('UPLOAD_ON_WEB', 'errors.UPLOAD_ON_WEB')

const holdsFile = (value: unknown): boolean =>
  isFileContent(value) || (isRecord(value) && Object.values(value).some(isFileContent))

const run = (repository: object, { name, args }: Call) => (repository as Functions)[name]!(...args)

/**
 * Makes calls where they belong: reads here, and what changes a competition of the web there, too. While the web does not
 * answer, changes are kept for it.
 */
export function createLinkedCalls({ db, links, refusals, line, isGone, currentUser, ...told }: Collaborators) {
  const { onKept, onSettled, onNews } = told

  /** Makes a change that the web has already, over whatever stands here: the web has compared it. */
  async function follow({ over }: Local, db: Database, call: Call) {
    try {
      return await db.exclusive((db) => run(over(db), call))
    } catch (error) {
      const stored = storedInstead(error)
      if (!stored) throw error
      return db.exclusive((db) => run(over(db), { ...call, args: overStored(call.args, stored as Fields) }))
    }
  }

  /** Makes a change on the web and then here. */
  async function writeOnline(local: Local, link: LinkedCompetition, call: Call, sent: Call, canGoAgain: boolean) {
    const patience = canGoAgain ? WRITE_MILLISECONDS : undefined
    const answer = await line.call(sent, { competition: link.id, patience })
    // What was refused of the same is settled by that.
    if (link.refused) await refusals.supersede(link.id, call).then(onSettled)
    try {
      const { own, isNew } = await db.exclusive(async (inner) => {
        const marked = numberedProvisionally(inner)
        const before = await lastProvisionalId(marked)
        const own = await follow(local, marked, call)
        const store = createLinksStore(marked)
        await store.pair(pairsIn(answer, idsByPlace(own, before)))
        await store.noteWrite(link.id)
        return { own, isNew: (await lastProvisionalId(marked)) > before }
      })
      if (isNew || isOpenEnded(call) || !canGoAgain) onNews(link)
      return own
    } catch {
      // The web has it, and the next copy brings it here.
      onNews(link)
      return answer
    }
  }

  /** Makes a change here, and keeps it for the web: both or neither. */
  async function keep(local: Local, link: LinkedCompetition, call: Call, wasSent = false) {
    const answer = await db.exclusive(async (inner) => {
      const marked = numberedProvisionally(inner)
      const meant = await settleBefore(marked, call)
      const before = await lastProvisionalId(marked)
      const answer = await run(local.over(marked), meant)
      const kept = await settleAfter(marked, meant)
      await createLinksStore(marked).add(link, kept, idsByPlace(answer, before), currentUser(), { wasSent })
      return answer
    })
    await onKept(operationOf(call)!.linked === 'later')
    return answer
  }

  async function write(local: Local, link: LinkedCompetition, asked: Call, operation: Operation) {
    if (asked.args.some(holdsFile)) throw uploadRefused()
    // Behind what waits, so that the web gets everything in its order; and where this computer goes on from its own copy,
    // the web would compare with what nobody here can see.
    if (!link.isRenewable || line.online() !== true || isGone(link)) return keep(local, link, asked)
    // What is seen here may be as old as the last copy.
    const call = await settleBefore(db, asked)
    const { pairs, unknown } = await links.pairsFor(call.args)
    if (unknown.length) return keep(local, link, call)
    const canGoAgain = isRepeatable(operation)
    const sent = { ...call, args: renewProvisional(call.args, pairs) }
    try {
      return await writeOnline(local, link, call, sent, canGoAgain)
    } catch (error) {
      line.noteFailure(error)
      if (isAway(error) || isPassing(error) || isLacking(error)) return keep(local, link, call)
      if (isLost(error) && canGoAgain) return keep(local, link, call, true)
      // Somebody has changed it there, or taken it away.
      if ([404, 409].includes(Number(recordOf(error).status))) onNews(link)
      if (isCoded(error, 'LOCKED')) sendPageEvent('mw:lock-refused', { bit: error.lockBit })
      throw isLost(error) ? answerLost() : error
    }
  }

  /** Asks what only the web can do. */
  async function askWeb(link: LinkedCompetition, call: Call, isRead: boolean) {
    if (!link.isLinked) throw needsWeb()
    const { pairs } = await links.pairsFor(call.args)
    const sent = { ...call, args: renewProvisional(call.args, pairs) }
    const answer = await line.call(sent, { competition: link.id }).catch((error) => {
      line.noteFailure(error)
      throw isAway(error) || isLost(error) ? needsWeb() : error
    })
    if (!isRead) await onNews(link)
    return answer
  }

  return async (local: Local, call: Call): Promise<unknown> => {
    const operation = operationOf(call)!
    // Somebody whom a page knows by a provisional id may have got his own meanwhile.
    const args = provisionalIn(call.args).length ? await links.renewed(call.args) : call.args
    const own = { ...call, args }
    const { params, sent } = splitArguments(operation, args)
    const { linked } = operation
    const place = typeof linked === 'function' ? linked(recordOf(sent)) : linked
    const isRead = operation.method === 'GET'
    if ((isRead && place !== 'web') || !namesCompetitions(operation)) return run(local.repository, own)

    const [link] = await links.among(await competitionsIn(db, params, sent))
    if (!link) return run(local.repository, own)
    if (place === 'web') return askWeb(link, own, isRead)
    if (place === 'later') return keep(local, link, own)
    if (place !== 'here') return write(local, link, own, operation)
    const answer = await run(local.repository, own)
    if (isCallOf(call, 'tournament', 'deleteTournament')) {
      await links.forget(link.id)
      await onKept()
    }
    return answer
  }
}
