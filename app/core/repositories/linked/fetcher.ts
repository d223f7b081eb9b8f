import type { LinkedCompetition } from '../../engine/linked/links.store'
import type { RemoteLink } from '../../platform/desktop-api'
import { startAnew } from '../../start-anew'
import { dataOf } from './remote-answer'

/** What others do on the web shows here after so long. */
const REFRESH_MILLISECONDS = 5 * 60_000
/** What only the web knows after a change, such as new ids, is fetched once its user pauses. */
const SOON_MILLISECONDS = 3_000

/** Whether the web has news of a competition: its copy, or what it says by now to what it has refused. */
export const isReadable = ({ isRenewable, isLinked, refused }: LinkedCompetition) =>
  isRenewable || (isLinked && refused > 0)

interface Collaborators {
  remote: RemoteLink
  /** Called once it is time to fetch what is due. */
  onDue(): void
}

/** Brings the web's copies of competitions here, and knows which ones are due. */
export function createFetcher({ remote, onDue }: Collaborators) {
  const refreshedAt = new Map<number, number>()
  /** When the web was asked last, whether or not its copy has taken the place of the one here. */
  const readAt = new Map<number, number>()
  /** Competitions of which the web knows more than this computer. */
  const due = new Set<number>()
  let soon: ReturnType<typeof setTimeout> | undefined
  let soonAt = 0
  /** Doubles each time that somebody has typed while the copy was on its way: on a thin line, that would go on for ever. */
  let delay = SOON_MILLISECONDS

  function fetchSoon(id: number, after = SOON_MILLISECONDS) {
    due.add(id)
    clearTimeout(soon)
    soonAt = Date.now() + after
    soon = setTimeout(onDue, after)
  }

  return {
    fetchSoon,
    isDue: (link: LinkedCompetition) => due.has(link.id) && isReadable(link),
    /** Whether its user has not paused yet. */
    isWaiting: () => Date.now() < soonAt,
    /** When the copy here was fetched last. */
    refreshedAt: (id: number) => refreshedAt.get(id),

    /** Has a competition fetched with the next ones. */
    setDue: (id: number) => void due.add(id),
    /** Whether others may have done much on the web since it was asked. */
    isOld: (id: number) => Date.now() - (readAt.get(id) ?? 0) > REFRESH_MILLISECONDS,

    /** Fetches the web's copy. Pages that know a competition by a former id start anew. */
    async fetch({ id, code }: LinkedCompetition, options: { discard?: boolean } = {}) {
      const pulled = await dataOf(remote.pull(code, options))
      // Somebody has typed meanwhile.
      if (!pulled) {
        delay = Math.min(2 * delay, REFRESH_MILLISECONDS)
        return fetchSoon(id, delay)
      }
      delay = SOON_MILLISECONDS
      due.delete(id)
      readAt.set(id, Date.now())
      if (pulled.isKept) return
      refreshedAt.set(id, Date.now())
      // Nobody waits for them: on a thin line, a photo takes as long as hundreds of scores.
      remote.pullPictures(pulled.toId)
      if (pulled.isMoved) startAnew()
    },

    stop: () => clearTimeout(soon),
  }
}
