import type { Database } from '../../db/database'
import { type AskedChange, isUncompared, questionsOf } from '../../engine/linked/answers'
import { createLinksStore, type LinkedCompetition } from '../../engine/linked/links.store'
import { createRefusalsStore } from '../../engine/linked/refusals.store'
import { type Choice, type RefusedChange, refusalOf } from '../../engine/linked/refused-changes'
import { resultsFor } from '../../engine/linked/registered-anew'
import { operations } from '../../engine/operations/domains'
import { isCoded } from '../../errors'
import { onPageEvent } from '../../page-events'
import type { RemoteLink } from '../../platform/desktop-api'
import { bringBack, IN_ROWS } from './brought-back'
import { createFetcher, isReadable } from './fetcher'
import { createLinkedCalls } from './linked-calls'
import { createSender, type Obstacle } from './sender'
import { type Call, createWebLine, isRefused, type Online } from './web-line'

/** How often it is tried whether the web answers. */
const PING_MILLISECONDS = 30_000

/** Held by the window that sends or fetches: the others go on without it. */
const LOCK = 'marwen-sync'

/** Nothing that is changed here in such a competition gets to the web. */
const GONE: Obstacle = { code: 'GONE_FROM_WEB', message: 'errors.GONE_FROM_WEB' }

export interface SyncStatus {
  /** Whether the selected competition came from the web to which this computer is linked. */
  linked: boolean
  code: string
  online: Online
  busy: '' | 'sending' | 'refreshing'
  /** Changes that wait to be sent, of all competitions. */
  pending: number
  /** Changes that the web has refused and somebody has to decide about, of all competitions. */
  refused: number
  /** What keeps the others from going out. */
  lastError: Obstacle | null
  /** When the selected competition was last fetched. */
  refreshedAt: number | null
  /** Whether the program behind this page has ended. */
  isStopped: boolean
}

interface Options {
  remote: RemoteLink
  db: Database
  locks?: Pick<LockManager, 'request'>
}

/**
 * Sees that what is changed here in a competition of the web gets there: at once while the web answers, else later and
 * in order. Reads stay here.
 */
export function createSyncCoordinator({ remote, db, locks = navigator.locks }: Options) {
  const links = createLinksStore(db)
  const refusals = createRefusalsStore(db)
  const subscribers = new Set<(status: SyncStatus) => void>()
  const windows = new BroadcastChannel(LOCK)
  let selectedId = () => 0
  let currentUser = () => ''
  let competitions: readonly LinkedCompetition[] = []
  let busy: SyncStatus['busy'] = ''
  let lastError: SyncStatus['lastError'] = null
  /** Competitions that somebody has deleted on the web. */
  const gone = new Set<number>()
  let ping: ReturnType<typeof setInterval> | undefined
  /** Whether sending waits for its turn. */
  let isWanted = false
  let isStopped = false

  const line = createWebLine(remote, (online) => {
    notify()
    if (online === true) sendSoon()
  })
  const sender = createSender({ db, remote, line })
  const fetcher = createFetcher({ remote, onDue: refreshDue })
  const call = createLinkedCalls({
    db,
    links,
    refusals,
    line,
    isGone: ({ id }) => gone.has(id),
    currentUser: () => currentUser(),
    async onKept(hasTime = false) {
      await changed()
      if (line.online() === true && !hasTime) sendSoon()
    },
    onSettled: () => changed(),
    onNews: async ({ id }) => fetcher.fetchSoon(id),
  })

  const sum = (count: (competition: LinkedCompetition) => number) =>
    competitions.reduce((total, competition) => total + count(competition), 0)

  function status(): SyncStatus {
    const selected = competitions.find(({ id, isLinked }) => isLinked && id === selectedId())
    return {
      linked: selected !== undefined,
      code: selected?.code ?? '',
      online: line.online(),
      busy,
      lastError: lastError ?? (competitions.some(({ id }) => gone.has(id)) ? GONE : null),
      isStopped,
      pending: sum(({ waiting }) => waiting),
      refused: sum(({ questions }) => questions),
      refreshedAt: (selected && fetcher.refreshedAt(selected.id)) ?? null,
    }
  }

  function notify() {
    for (const tell of subscribers) tell(status())
  }

  /** Reads what waits, which another window may have changed, and tells those who show it. */
  async function readAgain() {
    try {
      competitions = await links.all()
      isStopped = false
    } catch (error) {
      isStopped = isCoded(error, 'HOST_GONE')
      throw error
    } finally {
      notify()
    }
  }

  async function changed() {
    windows.postMessage('changed')
    await readAgain()
  }

  /** Does something with the web that no two windows do at once. Who does not insist leaves it to the other one. */
  const alone = <Result>(kind: SyncStatus['busy'], work: () => Promise<Result>, insists = true) =>
    locks.request(LOCK, { ifAvailable: !insists }, async (lock) => {
      if (!lock) return
      busy = kind
      notify()
      try {
        return await work()
      } finally {
        busy = ''
        await changed()
      }
    })

  /** Fetches the web's copy of a competition, or notes that there is none any more. */
  async function fetchCopy(link: LinkedCompetition) {
    try {
      await fetcher.fetch(link)
      gone.delete(link.id)
    } catch (error) {
      if (!isCoded(error, GONE.code)) throw error
      gone.add(link.id)
    }
  }

  /** Fetches what the web knows better. */
  async function refreshDue() {
    const ready = (await links.all()).filter(fetcher.isDue)
    if (!ready.length || line.online() !== true) return
    const fetchAll = async () => {
      for (const link of ready) await fetchCopy(link)
      sendSoon()
    }
    await alone('refreshing', fetchAll, false).catch(line.noteFailure)
  }

  /** Sends what waits of a competition. Then, and after each decision, the web's copy takes the place of the one here. */
  async function sendCompetition(link: LinkedCompetition, decided = 0): Promise<number> {
    const { sent, refused, heldUp, obstacle } = await sender.sendAll(link, changed)
    lastError ??= obstacle
    const [left] = sent + refused + decided ? await links.among([link.id]) : []
    // While this computer goes on from its own copy, the web is not read whole after each score.
    const isNews = left?.isRenewable || refused + decided > 0
    if (!left || !isNews || !isReadable(left)) return sent
    fetcher.setDue(left.id)
    busy = 'refreshing'
    notify()
    await fetchCopy(left).catch(line.noteFailure)
    busy = 'sending'
    // By now, the web may take what it has refused before.
    const [next] = heldUp ? [] : await links.among([link.id])
    return next?.waiting ? sent + (await sendCompetition(next)) : sent
  }

  /** Carries out what was decided about refused changes, and answers how many. */
  async function settle(link: LinkedCompetition): Promise<number> {
    // Somebody else may have brought an archer back since, or given the place away.
    if ((await refusals.list(link.id)).some(isUncompared)) await fetcher.fetch(link)
    const changes = await refusals.list(link.id)
    for (const { keys, gone, anew, choice, here } of questionsOf(changes)) {
      if (!gone || choice !== 'local' || !here.archer) continue
      try {
        await bringBack({ db, remote, line }, link, anew ? resultsFor(here.archer, anew) : here.archer)
        const own = changes.filter(({ key }) => keys.includes(key))
        // What he has shot has come along; all else of whoever was registered anew was decided there.
        const isDone = ({ domain }: RefusedChange) => anew !== undefined || IN_ROWS.includes(domain)
        await refusals.choose(new Map(own.map((change) => [change.key, isDone(change) ? 'web' : 'local'])))
      } catch (error) {
        if (!isRefused(error)) throw error
        // It waits for somebody who may do that.
        await refusals.refuseAgain(keys, refusalOf(error))
      }
    }
    return refusals.settle(link.id, currentUser())
  }

  /**
   * Sends what waits, of all competitions, and answers how many changes went out. With `choices`, what was decided about
   * refused changes is carried out first.
   */
  async function sendPending({ choices = false, insists = true } = {}): Promise<number> {
    const isReady = ({ isLinked, waiting, refused }: LinkedCompetition) =>
      isLinked && (waiting > 0 || (choices && refused > 0))
    if (!(await links.all()).some(isReady)) {
      isWanted = false
      return 0
    }
    const sendAll = async () => {
      // What is added from now on is found by the loop below, or wants a turn of its own.
      isWanted = false
      lastError = null
      let sent = 0
      for (const link of (await links.all()).filter(isReady)) {
        sent += await sendCompetition(link, choices ? await settle(link) : 0)
      }
      return sent
    }
    return (await alone('sending', sendAll, insists)) ?? 0
  }

  /** Sends what waits, behind what is under way already. */
  function sendSoon() {
    if (isWanted) return
    isWanted = true
    sendPending().catch(line.noteFailure)
  }

  async function tick() {
    await readAgain()
    const own = competitions.filter(({ isLinked }) => isLinked)
    if (!own.length || (await line.check()) !== true) return
    await sendPending({ insists: false })
    const selected = own.find(({ id }) => id === selectedId())
    if (selected && fetcher.isOld(selected.id)) fetcher.setDue(selected.id)
    if (!fetcher.isWaiting()) await refreshDue()
  }

  async function conflicts() {
    const refused = (await links.all()).filter((competition) => competition.refused)
    const lists = refused.map(async ({ id, code }) =>
      questionsOf(await refusals.list(id)).map((item) => ({ ...item, competition: code })),
    )
    const items = (await Promise.all(lists)).flat()
    return { items, unsettled: items.filter(({ choice }) => !choice).length }
  }

  return {
    /** Tells which competition the page works on, and who does. */
    setSources(sources: { selectedTournament(): number; user(): string }) {
      selectedId = sources.selectedTournament
      currentUser = sources.user
    },

    /** The repository with its writes made where they belong; `over` gives the same one over another database. */
    wrap<Repository extends object>(
      domain: string,
      repository: Repository,
      over: (db: Database) => object,
    ): Repository {
      const declared = Object.keys(operations[domain as keyof typeof operations] ?? {})
      const routed = declared
        .filter((name) => name in repository)
        .map((name) => [
          name,
          (...args: readonly unknown[]) => call({ repository, over }, { domain: domain as Call['domain'], name, args }),
        ])
      return { ...repository, ...Object.fromEntries(routed) }
    },

    status,
    subscribe(listener: (status: SyncStatus) => void) {
      subscribers.add(listener)
      return () => void subscribers.delete(listener)
    },
    checkOnline: line.check,
    sendPending,

    /** The changes that the web has refused. */
    conflicts,

    /** Keeps what is to become of a refused change, or of all, as far as that can work. */
    async chooseConflict({ choice, key }: { choice: Choice; key?: string }) {
      const { items } = await conflicts()
      const meant = items.filter((item) => (key === undefined || item.key === key) && item.answers.includes(choice))
      await refusals.choose(new Map(meant.flatMap(({ keys }) => keys.map((key) => [key, choice]))))
      return conflicts()
    },

    /** Carries out what was decided about refused changes as it was shown, what was chosen beforehand included. */
    async decide(shown: readonly AskedChange[]) {
      await refusals.choose(new Map(shown.flatMap(({ keys, choice }) => keys.map((key) => [key, choice]))))
      return sendPending({ choices: true })
    },

    /** Gives up whatever waits, once the web has answered with its own copy. */
    discardPending: () =>
      alone('refreshing', async () => {
        lastError = null
        for (const link of await links.all()) {
          if (!link.isLinked || !(link.waiting + link.refused)) continue
          await fetcher.fetch(link, { discard: true }).catch((error) => {
            if (!isCoded(error, GONE.code)) throw error
            // It goes on as one of this computer.
            return links.forget(link.id)
          })
        }
      }),

    /** Fetches the news of the web for the selected competition. */
    refresh: () =>
      alone('refreshing', async () => {
        const link = competitions.find(({ id, isLinked }) => isLinked && id === selectedId())
        if (link) await fetchCopy(link)
      }),

    /** How many changes the web does not have yet. */
    countWaiting: async () => (await links.all()).reduce((total, { waiting, refused }) => total + waiting + refused, 0),

    /** How many changes of one competition the web lacks; nothing where it did not come from there. */
    async countWaitingOf(tournamentId: number): Promise<number | undefined> {
      const [link] = await links.among([tournamentId])
      return link && link.waiting + link.refused
    },

    async start() {
      if (ping) return
      const again = () => tick().catch(line.noteFailure)
      windows.onmessage = () => readAgain()
      onPageEvent('marwen:remote-sync-changed', again)
      window.addEventListener('online', again)
      ping = setInterval(again, PING_MILLISECONDS)
      await again()
    },

    /** Lets go of everything, as a page does that is closed. */
    stop() {
      clearInterval(ping)
      fetcher.stop()
      windows.close()
    },
  }
}
export type SyncCoordinator = ReturnType<typeof createSyncCoordinator>
