import type { Database } from '../../db/database'
import { waitsForDecision } from '../../engine/linked/answers'
import { type JournalEntry, now, operationOf } from '../../engine/linked/journal'
import { createLinksStore, type LinkedCompetition } from '../../engine/linked/links.store'
import { isApart } from '../../engine/linked/outcomes'
import { pairsIn, renewProvisional } from '../../engine/linked/provisional-ids'
import { subjectOf } from '../../engine/linked/read-subject'
import { createRefusalsStore } from '../../engine/linked/refusals.store'
import { refusalOf } from '../../engine/linked/refused-changes'
import { isUnlicensed, partsOf } from '../../engine/linked/registration-parts'
import { isDeletion, isRepeatable } from '../../engine/operations/changes'
import { codedError, isCoded } from '../../errors'
import { isLost } from '../../http/save-failures'
import type { RemoteLink } from '../../platform/desktop-api'
import { recordOf } from '../../records'
import { dataOf } from './remote-answer'
import { type Call, isLacking, isRefused, type WebLine, webIsOlder } from './web-line'

/** What keeps all changes of a competition from going out. */
export interface Obstacle {
  code: string
  message: string
  lockBit?: number
}

/**
 * A refused change steps aside. What waits for a decision about it is passed over, as is a fact that an older web does not
 * know. Where the web is away, or lets nobody write, all others wait, too. So they do behind anything else that it does
 * not know: it may draw a bracket or take scores back, and later ones would meet what stood there before.
 */
type Outcome = 'sent' | 'refused' | 'passed' | 'heldUp'

/** Who was added on the web since is found by his name a little later. */
const NAMES_LAST_MILLISECONDS = 30_000

interface Collaborators {
  db: Database
  remote: RemoteLink
  line: WebLine
}

/** Brings to the web what was changed here, one change after the other. */
export function createSender({ db, remote, line }: Collaborators) {
  const links = createLinksStore(db)
  const refusals = createRefusalsStore(db)
  let obstacle: Obstacle | null = null
  let startedAt = now()
  /** Whether it has sent some of what waited, and could not go on. */
  let isInterrupted = false
  /** Changes that have opened a phase ahead of their turn. */
  const opened = new Set<number>()

  /** A call with the web's ids, where everybody whom it names has one. */
  async function forWeb(call: Call, { id }: LinkedCompetition): Promise<Call> {
    let found = await links.pairsFor(call.args)
    if (found.unknown.length) {
      await dataOf(remote.resolveCreated(id))
      found = await links.pairsFor(call.args)
    }
    if (found.unknown.length) throw codedError('NOT_ON_WEB', 'errors.NOT_ON_WEB')
    return { ...call, args: renewProvisional(call.args, found.pairs) }
  }

  /** When the web was asked last whom it has. */
  let namedAt = 0

  /** The registration of somebody whom the web knows by his name alone changes the one that he has there. */
  async function asKnown(call: Call, { created }: JournalEntry, { id }: LinkedCompetition): Promise<Call> {
    if (!isUnlicensed(call)) return call
    if (Date.now() - namedAt > NAMES_LAST_MILLISECONDS) {
      await dataOf(remote.resolveCreated(id))
      namedAt = Date.now()
    }
    const { pairs } = await links.pairsFor(Object.values(created))
    const [qualificationId] = pairs.values()
    return qualificationId ? { ...call, args: [{ ...recordOf(call.args[0]), qualificationId }] } : call
  }

  async function send(entry: JournalEntry, link: LinkedCompetition) {
    const operation = operationOf(entry)
    if (!operation) throw codedError('NOT_FOUND', 'Route not found')
    if (entry.wasSent && !isRepeatable(operation)) throw codedError('MAYBE_STORED', 'errors.answerLost')
    const context = { user: entry.user, competition: link.id }
    const { known, overlooked } = await line.dividedFor(entry as Call & JournalEntry)
    if (!known) throw webIsOlder()
    const [first, ...others] = partsOf(known) as Call[]
    const answer = await line.call(await forWeb(await asKnown(first!, entry, link), link), context).catch((error) => {
      // Whatever was to be deleted may be gone already, and an older web does without what nobody waits for.
      const isNeedless = isLacking(error)
        ? operation.linked === 'later'
        : isDeletion(entry.name) && recordOf(error).status === 404
      if (!isNeedless) throw error
    })
    const pairs = pairsIn(answer, entry.created)
    await links.pair(pairs)
    const left: [Call, unknown][] = []
    for (const part of others) {
      await line.call(await forWeb(part, link), context).catch((error) => {
        if (!isRefused(error)) throw error
        left.push([part, error])
      })
    }
    await db.exclusive(async (db) => {
      const journal = createLinksStore(db)
      await journal.confirm(entry, pairs)
      if (overlooked) await journal.add(link, overlooked, {}, entry.user, { of: entry })
      for (const [part, error] of left) {
        const own = await journal.add(link, part, {}, entry.user, { of: entry })
        await createRefusalsStore(db).refuse(link, own, refusalOf(error), () => subjectOf(db, part), startedAt)
      }
    })
  }

  /**
   * Opens a phase on the web that somebody has opened here since, so that a change from before can pass. It stays in its
   * turn, too: whoever has locked the phase in between has done so first.
   */
  async function openPhase({ id }: LinkedCompetition): Promise<boolean> {
    const unlock = (await links.unlocks(id)).find((entry) => !opened.has(entry.id))
    if (!unlock) return false
    opened.add(unlock.id)
    return line.call(unlock as Call & JournalEntry, { user: unlock.user, competition: id }).then(
      () => true,
      () => false,
    )
  }

  async function sendOne(entry: JournalEntry, link: LinkedCompetition): Promise<Outcome> {
    try {
      await send(entry, link)
      return 'sent'
    } catch (error) {
      // Who made the change no longer gets in; others may.
      const isShutOut = isCoded(error, 'APP_TOKEN_INVALID') && entry.user !== ''
      if (!isShutOut) line.noteFailure(error)
      if (isShutOut || isRefused(error)) {
        await refusals.refuse(link, entry, refusalOf(error), () => subjectOf(db, entry), startedAt)
        return 'refused'
      }
      if (isLost(error)) return 'heldUp'
      const isLocked = isCoded(error, 'LOCKED')
      if (isLocked && (await openPhase(link))) return sendOne(entry, link)
      if (isLocked) obstacle = { code: 'LOCKED', message: error.message, lockBit: error.lockBit }
      if (isLacking(error)) obstacle = webIsOlder()
      const isPassed = isLacking(error) && isApart(entry)
      await (isPassed ? links.setApart(entry) : links.putBack(entry))
      return isPassed ? 'passed' : 'heldUp'
    }
  }

  /** Sends a change, unless somebody has to decide first about what it was entered in. */
  async function sendInTurn(entry: JournalEntry, link: LinkedCompetition): Promise<Outcome> {
    const earlier = (await refusals.list(link.id)).filter(({ key }) => Number(key) < entry.id)
    if (!waitsForDecision(entry, earlier)) return sendOne(entry, link)
    await links.putBack(entry)
    return 'passed'
  }

  return {
    /** Sends what waits of a competition, and answers how many changes the web has taken, and how many it has not. */
    async sendAll(link: LinkedCompetition, onProgress: () => Promise<void>) {
      const count = { sent: 0, refused: 0, passed: 0, heldUp: 0 }
      let passed = 0
      obstacle = null
      if (!isInterrupted) startedAt = now()
      while (!count.heldUp) {
        const entry = await links.takeNext(link.id, passed)
        if (!entry) break
        // What was refused of the same is settled by what was typed later.
        const args = await refusals.supersede(link.id, entry)
        const outcome = await sendInTurn({ ...entry, args }, link)
        count[outcome]++
        if (outcome === 'passed') passed = entry.id
        if ((count.sent + count.refused) % 10 === 0) await onProgress()
      }
      isInterrupted = count.heldUp > 0 && (isInterrupted || count.sent > 0)
      return { ...count, heldUp: count.heldUp + count.passed, obstacle }
    },
  }
}
