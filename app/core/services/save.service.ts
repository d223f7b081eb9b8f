import {
  canJoin,
  canTouchSame,
  concernSame,
  isRepeatable,
  joinChanges,
  leaveStored,
  overStored,
  takeOver,
} from '../engine/operations/changes'
import type { Operation } from '../engine/operations/declare'
import { type Api, operations } from '../engine/operations/domains'
import { codedError, isCoded } from '../errors'
import { DATABASE_REPLACED, openedDatabase } from '../http/opened-database'
import { answerLost, isLost, isPassing, storedInstead } from '../http/save-failures'
import { createListeners } from '../listeners'
import { onPageEvent } from '../page-events'
import { type Fields, recordOf } from '../records'
import type { RepositoryFactory } from '../repositories/factory'
import type { AuthService } from './auth.service'
import type { Args, Save } from './save'
import type { SaveStorage } from './save-storage'

/** How long a save that met no network, no database or no session waits before it goes again. */
const PAUSE_MILLISECONDS = 5_000

/** A save that takes longer holds no screen up. */
const MOST_MILLISECONDS_BEFORE_READING = 1_000

type ArgsOf<Called> = Called extends (...args: infer Given) => unknown ? Given : never
type AnswerOf<Called> = Called extends (...args: never[]) => Promise<infer Answer> ? Answer : never

interface SaveOptions<Answer, Given extends Args> {
  /** What the change is about, in a few words and in the user's language: whose score, which setting. */
  label: string
  /** Told once it is stored, be it after a refusal and from the list, with what was sent in the end. */
  onStored?: (answer: Answer, ...sent: Given) => void
  /** While this stands on the page, it shows a refusal itself, and the list does without. */
  shownIn?: Element
}

/** Whoever waits for an answer. After a refusal, only `tell` has an effect. */
interface Outcome {
  resolve(answer: unknown): void
  reject(error: unknown): void
  tell(answer: unknown, args: Args): void
}

interface Pending extends Save {
  shownIn?: Element
  outcomes: Outcome[]
}

const operationOf = ({ domain, name }: Save) => (operations[domain] as Record<string, Operation>)[name]!
/** An older release may have had other operations. */
const isDeclared = ({ domain, name }: Save) => name in (operations[domain] ?? {})

/** The server could not read it; a newer one may. */
const isMisread = ({ state, error }: Save) => state === 'refused' && isCoded(error, 'BAD_REQUEST')

/** Typed for a database that is gone: nobody can send it, only read what it was. */
export const isOutdated = ({ error }: Pick<Save, 'error'>) => isCoded(error, DATABASE_REPLACED)

/** What is left of such a save. Its words say what it was; all else could mean something else by now. */
const outdated = (save: Pending): Pending => ({
  ...save,
  args: [],
  user: '',
  state: 'refused',
  error: codedError(DATABASE_REPLACED, `errors.${DATABASE_REPLACED}`),
})

const isBeside = (one: Save, other: Save) =>
  one !== other && !isOutdated(one) && !isOutdated(other) && one.user === other.user
const isAbout = (one: Save, other: Save) =>
  isBeside(one, other) &&
  one.domain === other.domain &&
  one.name === other.name &&
  concernSame(operationOf(one), one.args, other.args)
/** Whether a later save says all that an earlier one of the same thing says, so that it can take its place. */
const canReplace = (earlier: Save, later: Save) =>
  isAbout(earlier, later) && canJoin(operationOf(earlier), earlier.args, later.args)
const canTouch = (one: Save, other: Save) =>
  isBeside(one, other) && canTouchSame([operationOf(one), one.args], [operationOf(other), other.args])

interface Collaborators {
  /** Their requests give up early, since a save can go again. */
  repositories: Pick<RepositoryFactory, 'create'>
  authService: Pick<AuthService, 'getState'>
  /** Where marked saves wait when the page is closed. */
  storage?: SaveStorage
}

/**
 * Saves what people type, for the whole page: one call after the other, in their order, and again until each one is
 * answered. Screens go on at once. What its user waits for, such as a deletion, is called directly instead.
 */
export function createSaveService({ repositories, authService, storage }: Collaborators) {
  let saves: Pending[] = []
  let isGivenUp = false
  let isSending = false
  let round = Promise.resolve()
  let pause: ReturnType<typeof setTimeout> | undefined
  /** Counts when a save leaves and when it comes back. */
  let trips = 0
  const listeners = createListeners()
  const leaving = createListeners()
  /** Told when those under way have met an obstacle. */
  const impatient: (() => void)[] = []

  /** Nobody while sign-in is off. */
  function currentUser() {
    const { user } = authService.getState()
    return user && !user.virtual ? user.user : ''
  }
  /** While sign-in is off, whoever works here does so for all. */
  const isOwn = ({ user }: Save) => user === currentUser() || authService.getState().user?.virtual === true
  const own = () => saves.filter(isOwn)

  /** What was typed while nobody had to sign in belongs to who signs in next. */
  function claim() {
    const user = currentUser()
    if (user) for (const save of saves) save.user ||= user
  }

  const isKept = (save: Save) => operationOf(save).kept === true || isOutdated(save)

  function changed() {
    storage?.keep(saves.filter(isKept))
    // A screen that fails to draw must not keep the next save from going out.
    listeners.tell(queueMicrotask)
  }

  function remove(gone: Pending) {
    saves = saves.filter((save) => save !== gone)
  }

  /** Lets a later change take over from a refused one; answers whether nothing is left of that one. */
  function replace(refused: Pending, later: Pending): boolean {
    const rest = takeOver(operationOf(refused), refused.args, later.args)
    later.args = rest.later
    if (rest.refused) {
      refused.args = rest.refused
      return false
    }
    remove(refused)
    later.outcomes.unshift(...refused.outcomes)
    return true
  }

  function refuse(save: Pending, error: unknown) {
    Object.assign(save, { state: 'refused', error })
    const later = saves.filter((other) => other.state === 'waiting' && canReplace(save, other))
    if (later.some((other) => replace(save, other))) return
    if (save.shownIn?.isConnected) remove(save)
    for (const { reject } of save.outcomes) reject(error)
  }

  function confirm(save: Pending, answer: unknown) {
    save.state = 'stored'
    remove(save)
    for (const { resolve, tell } of save.outcomes) {
      resolve(answer)
      tell(answer, save.args)
    }
  }

  /** Sends a save, and answers whether the next one can go. */
  async function send(save: Pending): Promise<boolean> {
    const { domain, name, args, wasSent = false } = save
    const operation = operationOf(save)
    const isOnline = navigator.onLine
    Object.assign(save, { state: 'sending', wasSent: true })
    trips++
    changed()
    try {
      const repository = repositories.create(domain) as object as Record<string, (...args: Args) => unknown>
      confirm(save, await repository[name]!(...args))
    } catch (error) {
      const isGone = wasSent && operation.method === 'DELETE' && recordOf(error).status === 404
      if (isGone) confirm(save, undefined)
      else if (isPassing(error) || (isLost(error) && !isOnline))
        Object.assign(save, { state: 'waiting', error, wasSent })
      else if (!isLost(error)) refuse(save, error)
      else if (isRepeatable(operation)) Object.assign(save, { state: 'waiting', error })
      else refuse(save, answerLost())
    }
    trips++
    changed()
    return save.state !== 'waiting'
  }

  async function sendAll() {
    clearTimeout(pause)
    const next = () => own().find(({ state }) => state === 'waiting')
    let save = next()
    while (save && (await send(save))) save = next()
    isSending = false
    const told = impatient.splice(0)
    if (!save) return
    for (const tell of told) tell()
    pause = setTimeout(resume, PAUSE_MILLISECONDS)
  }

  /** Sends what waits. */
  function resume() {
    if (isSending) return
    isSending = true
    round = sendAll()
  }

  async function whenIdle() {
    while (isSending) await round
  }

  function add(save: Pending) {
    if (isGivenUp) {
      saves.push(outdated(save))
      return changed()
    }
    for (const other of saves) if (other.state === 'refused' && canReplace(other, save)) replace(other, save)
    const earlier = saves.findLast((other) => other.state !== 'refused' && canTouch(save, other))
    if (earlier?.state === 'waiting' && !earlier.wasSent && canReplace(earlier, save)) {
      const { label, shownIn, args, outcomes } = save
      Object.assign(earlier, { label, shownIn, args: joinChanges(earlier.args, args) })
      earlier.outcomes.push(...outcomes)
    } else saves.push(save)
    changed()
    resume()
  }

  /** Some fields save what was typed in them once they are left, and a window is closed from within one. */
  function leaveField() {
    const field = document.activeElement
    if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return
    field.blur()
    field.focus({ preventScroll: true })
  }

  window.addEventListener('online', resume)
  window.addEventListener('visibilitychange', resume)
  window.addEventListener('beforeunload', (event) => {
    leaveField()
    leaving.tell()
    // What somebody else has left in the storage waits for that person alone.
    const isLost = (save: Save) => !isOutdated(save) && (isOwn(save) || !isKept(save))
    if (saves.some(isLost)) event.preventDefault()
  })
  let lastUser: string | undefined
  onPageEvent('marwen:auth-changed', () => {
    // An ended session says so again after each attempt.
    if (currentUser() === lastUser) return
    lastUser = currentUser()
    claim()
    changed()
    resume()
  })

  /** What `read` answers, unless saves overtake it: it could lack what this page has just stored. */
  async function latest<Data>(read: () => Promise<Data>): Promise<Data | undefined> {
    for (let attempt = 0; attempt < 3; attempt++) {
      await Promise.race([whenIdle(), new Promise((go) => setTimeout(go, MOST_MILLISECONDS_BEFORE_READING))])
      const before = trips
      const data = await read()
      if (trips === before) return data
    }
  }

  return {
    /**
     * Takes up what pages before this one have left. Call it once it is known who is signed in, and show nothing that
     * these saves may change before it completes.
     */
    async start() {
      lastUser = currentUser()
      await storage?.inherit((left) => {
        const inherited = left.filter(isDeclared).map((save): Pending => {
          const again = isMisread(save) && ({ state: 'waiting', error: undefined } as const)
          return { ...save, ...again, outcomes: [] }
        })
        const isElsewhere = ({ database = openedDatabase() }: Save) => database !== openedDatabase()
        saves.unshift(...inherited.map((save) => (isElsewhere(save) ? outdated(save) : save)))
        claim()
        changed()
        resume()
      })
    },

    /**
     * Hands over a change, as a call of an operation's function. Nobody needs to wait for its answer: a refusal stands
     * in the list, too.
     */
    save<Domain extends keyof Api, Name extends keyof Api[Domain] & string>(
      domain: Domain,
      name: Name,
      args: ArgsOf<Api[Domain][Name]>,
      { label, shownIn, onStored }: SaveOptions<AnswerOf<Api[Domain][Name]>, ArgsOf<Api[Domain][Name]>>,
    ): Promise<AnswerOf<Api[Domain][Name]>> {
      const tell = (answer: unknown, sent: Args) =>
        queueMicrotask(() => onStored?.(answer as never, ...(sent as ArgsOf<Api[Domain][Name]>)))
      const outcome = { tell } as Outcome
      const answer = new Promise<unknown>((resolve, reject) => Object.assign(outcome, { resolve, reject }))
      // Whoever does not wait finds a refusal in the list.
      answer.catch(() => {})
      add({
        domain,
        name,
        label,
        shownIn,
        id: `${Date.now()}-${Math.random()}`,
        args: structuredClone(args as Args),
        user: currentUser(),
        database: openedDatabase(),
        state: 'waiting',
        outcomes: [outcome],
      })
      return answer as Promise<AnswerOf<Api[Domain][Name]>>
    },

    /** Whether a save is stored: for dialogs, which hold nobody up with one that has to wait for the network. */
    isStored: (saving: Promise<unknown>): Promise<boolean> =>
      Promise.race([
        saving.then(() => true),
        new Promise<false>((answer) => {
          impatient.push(() => answer(false))
        }),
      ]),

    /** All that its user has not saved yet, the oldest first. */
    list: (): readonly Save[] => own(),

    /** What waits of some operations of a domain: a screen shows these values in place of those that it has read. */
    of<Domain extends keyof Api, Name extends keyof Api[Domain] & string>(domain: Domain, ...names: Name[]) {
      const isOf = (save: Save): save is Save<ArgsOf<Api[Domain][Name]>> =>
        save.domain === domain && names.includes(save.name as Name) && !isOutdated(save)
      return (own() as Save[]).filter(isOf)
    },

    /** Sends a refused save again, over what its user has seen to stand there; without an id, all others. */
    retry(id?: string) {
      for (const save of own().filter((save) => save.state === 'refused' && !isOutdated(save))) {
        const stored = storedInstead(save.error)
        if (id === undefined ? stored : save.id !== id) continue
        if (stored) save.args = overStored(save.args, stored as Fields)
        Object.assign(save, { state: 'waiting', error: undefined })
      }
      changed()
      resume()
    },

    /**
     * Gives a change up, or only what others have decided otherwise: all else that it says is sent. Without an id, gives
     * up all that are not under way and could still be sent.
     */
    drop(id?: string) {
      for (const save of own().filter(({ state }) => state !== 'sending')) {
        // Of what cannot be sent any more, only its user knows when it has been typed again.
        if (id === undefined ? isOutdated(save) : save.id !== id) continue
        const stored = id !== undefined && storedInstead(save.error)
        const args = stored && leaveStored(operationOf(save), save.args, stored as Fields)
        if (args) {
          Object.assign(save, { state: 'waiting', error: undefined, args })
          resume()
          continue
        }
        remove(save)
        for (const { reject } of save.outcomes) reject(codedError('DROPPED', 'errors.DROPPED'))
      }
      changed()
    },

    /** Keeps of all that is not stored only what it was, once it must not be sent any more, nor what is typed by then. */
    giveUp() {
      isGivenUp = true
      clearTimeout(pause)
      saves = saves.map(outdated)
      changed()
    },

    /** Completes once no save is under way. One that nobody answered may wait still. */
    whenIdle,

    latest,

    /** Reads until nothing was saved meanwhile, but at last answers whatever is stored by then. */
    stored: async <Data>(read: () => Promise<Data>): Promise<Data> => (await latest(read)) ?? read(),

    /** Calls the listener after each change of the list, until the element has left the page. */
    onChange(element: Element, listener: () => void) {
      listeners.add(element, listener)
    },

    /** Lets a screen save what its user has just typed, before the window asks whether it may close. */
    onLeaving(element: Element, save: () => void) {
      leaving.add(element, save)
    },
  }
}
export type SaveService = ReturnType<typeof createSaveService>
