import type { Operation } from '../engine/operations/declare'
import type { Api } from '../engine/operations/domains'
import type { TournamentDetails } from '../engine/tournaments/tournament-details'
import { createListeners } from '../listeners'
import { sendPageEvent } from '../page-events'
import { recordOf } from '../records'
import type { Save } from '../services/save'
import { selectedTournamentOf } from '../services/session.service'
import { drawAfterPress, untilReleased } from './dom'
import { keepCurrent } from './keep-current'
import { loadLocks } from './lock/lock-state'
import type { ServiceLocator } from './services'

interface Read {
  /** Nothing once somebody has deleted the competition. */
  tournament: Pick<TournamentDetails, 'ToCode' | 'ToName'> | null | undefined
}

type Found<Stored extends Read> = Stored & { tournament: NonNullable<Stored['tournament']> }

/** What a save changes of what is shown; it gets what the save was called with. */
type Change<Data, Args extends readonly unknown[] = readonly unknown[]> = (shown: Data, ...args: Args) => Partial<Data>
type ChangeBy<Called, Data> = Called extends (...args: infer Args) => unknown ? Change<Data, Args> : never
type Unsaved<Data> = { [Domain in keyof Api]?: { [Name in keyof Api[Domain]]?: ChangeBy<Api[Domain][Name], Data> } }

interface Options<Stored extends Read> {
  /** What is read again while the screen is visible, where others can change less than all. */
  readAgain?: (tournamentId: number) => Promise<Partial<NoInfer<Stored>>>
  /** Saves that show before they are stored, such as `{ teams: { setMode: (shown, _id, change) => ({ … }) } }`. */
  unsaved?: Unsaved<Found<NoInfer<Stored>>>
  /** Another competition than the one that is selected here. */
  tournamentId?: number
  /** How long the screen stays as it is before all is read again. */
  pauseMilliseconds?: number
}

const isAbout = ({ args: [first] }: Save, tournamentId: number) =>
  (recordOf(first).tournamentId ?? first) === tournamentId

/**
 * What the view model of a screen about a competition begins with: all that `read` answers, in `state`, with what is not
 * stored yet laid over it, and kept current while the screen is visible. Answers nothing where there is no competition,
 * and the router says so.
 */
export async function followCompetition<Stored extends Read>(
  locator: ServiceLocator,
  read: (tournamentId: number) => Promise<Stored>,
  { readAgain = read, unsaved, pauseMilliseconds, ...options }: Options<Stored> = {},
) {
  const saveService = locator.get('saveService')
  const featureAccessService = locator.get('featureAccessService')
  const tournamentId = options.tournamentId ?? selectedTournamentOf(await locator.get('sessionService').load())

  /** With the locks and the rights: the first drawing already shows what cannot be changed. */
  const withLocks =
    <Data extends Partial<Read>>(read: (tournamentId: number) => Promise<Data>) =>
    async () => {
      const [data] = await Promise.all([read(tournamentId), loadLocks(tournamentId)])
      if (data.tournament) await featureAccessService.followCodes([data.tournament.ToCode])
      return data
    }
  const readAll = withLocks(read)
  const first = tournamentId ? await saveService.stored(readAll) : null
  if (!first?.tournament) return null
  const toastService = locator.get('toastService')
  if (!options.tournamentId) toastService.openCompetition(tournamentId)

  /** What was read, with what this page has stored since. */
  let stored = first as Found<Stored>
  /** The saves that show, of which this screen does not know yet that they are stored. */
  let waiting: readonly Save[] = []
  const listeners = createListeners()

  const changeOf = ({ domain, name }: Save) => unsaved?.[domain]?.[name as never] as Change<Found<Stored>> | undefined
  const withSave = (shown: Found<Stored>, save: Save) => ({ ...shown, ...changeOf(save)!(shown, ...save.args) })

  /** Keeps what has been stored until it is read again: else the value before it would return for a while. */
  function keepStored() {
    stored = waiting.filter(({ state }) => state === 'stored').reduce(withSave, stored)
    const isShown = (save: Save) => save.state !== 'refused' && changeOf(save) && isAbout(save, tournamentId)
    waiting = saveService.list().filter(isShown)
  }
  keepStored()
  /** One object for good, since view models hold on to it. */
  const state: Readonly<Found<Stored>> = { ...waiting.reduce(withSave, stored) }

  /** With what these were called as they were last drawn: a later change may join one that still waits. */
  let drawn: unknown[] = []

  function update() {
    const { ToName } = state.tournament
    keepStored()
    drawn = waiting.map(({ args }) => args)
    Object.assign(state, waiting.reduce(withSave, stored))
    // It stands in the header, too.
    if (state.tournament.ToName !== ToName) sendPageEvent('marwen:shell-meta-changed')
  }
  function draw() {
    update()
    listeners.tell()
  }
  /** The press that has taken the focus from a field meets its button, though what was typed there changes the screen. */
  function drawSaved() {
    update()
    drawAfterPress(document.body, listeners.tell)
  }

  /** Shows another list of saves, but not that one of them is being sent. */
  function drawSaves() {
    keepStored()
    if (waiting.length !== drawn.length || waiting.some(({ args }, index) => args !== drawn[index])) drawSaved()
  }

  function take(part: Partial<Stored>, drawTaken = draw) {
    if ('tournament' in part && !part.tournament) return sendPageEvent('marwen:route-retry')
    keepStored()
    stored = { ...stored, ...part }
    drawTaken()
  }

  let readings = 0
  /** The first reading that may replace each part of what is shown, since all before are older, and where that is from. */
  const newerFrom = new Map<string, { reading: number; isWritten: boolean }>()

  /** Takes over what a write has answered. A reading that is under way may lack it. */
  function show(part: Partial<Stored>) {
    for (const name of Object.keys(part)) newerFrom.set(name, { reading: readings + 1, isWritten: true })
    take(part, drawSaved)
  }

  const numbered = (readPart: (tournamentId: number) => Promise<Partial<Stored>>) => async () => {
    const number = ++readings
    return { number, part: await withLocks(readPart)() }
  }
  /** Takes over what is not older than what is shown, and answers whether some of it was written since, not read. */
  function showRead({ number, part }: { number: number; part: Partial<Stored> }): boolean {
    const isOld = (name: string) => number < (newerFrom.get(name)?.reading ?? 0)
    const isOvertaken = Object.keys(part).some((name) => isOld(name) && newerFrom.get(name)!.isWritten)
    const news = Object.entries(part).filter(([name]) => !isOld(name))
    for (const [name] of news) newerFrom.set(name, { reading: number, isWritten: false })
    take(Object.fromEntries(news) as Partial<Stored>)
    return isOvertaken
  }

  async function refreshPart(readPart: (tournamentId: number) => Promise<Partial<Stored>>) {
    const answer = await saveService.latest(untilReleased(numbered(readPart)))
    if (answer && showRead(answer)) await refreshPart(readPart)
  }

  return {
    i18n: locator.get('i18n'),
    toastService,
    saveService,
    tournamentId,
    /** The login of who works here; what others have typed and not saved waits for them. */
    user: locator.get('authService').getState().user?.user ?? '',
    state,

    /** Whether the user may do this with the competition; without it, its control is not drawn. */
    may: (operation: Operation) => featureAccessService.canAsk(operation, stored.tournament.ToCode),

    draw,
    show,

    /** Calls the listener after each change, until the element has left the page. */
    onChange(element: Element, listener: () => void) {
      listeners.add(element, listener)
    },

    /** Reads all again, after a change whose consequences only the store knows. */
    refresh: () => refreshPart(read),
    refreshPart,

    /** Shows what others change, until the screen has left the page. */
    follow(screen: Element) {
      if (unsaved) saveService.onChange(screen, drawSaves)
      keepCurrent(screen, { saveService, read: numbered(readAgain), show: showRead, pauseMilliseconds })
    },
  }
}
