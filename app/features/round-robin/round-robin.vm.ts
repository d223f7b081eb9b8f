import { isD1 } from '../../core/engine/division-1/division-1'
import type { PoolMatch } from '../../core/engine/round-robin/round-robin.reads'
import { areAlike } from '../../core/records'
import { keptDrafts } from '../../core/storage/kept-drafts'
import { placeInTab } from '../../core/storage/place-in-tab'
import { followCompetition } from '../../core/ui/competition-screen'
import type { ServiceLocator } from '../../core/ui/services'
import { newSetUp, previewGroups, type SetUp, settingsOf, withDrawn } from './set-up'
import { isAbout, isStored, pairKey, scoreOf, type TypedMatch, withScore } from './typed-match'

/** A set-up that is not stored yet outlives the screen: whoever comes back finds it as it was. */
const setUps = new Map<string, SetUp>()

window.addEventListener('beforeunload', (event) => {
  if ([...setUps.values()].some(({ isChanged }) => isChanged)) event.preventDefault()
})

/** The place of a match on the screen. */
export const matchKey = ({ group, round, sides }: PoolMatch) => `${group}-${round}-${sides[0].matchNo}`

export async function createRoundRobinViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const service = locator.get('repositoryFactory').create('roundRobin')
  /** The event that somebody works on. */
  const placeOf = (tournamentId: number) => placeInTab<string>('pools', tournamentId)
  let selected = ''

  /** The matches and tables of the shown event, which several people change at once. */
  async function readPlay(tournamentId: number, code: string) {
    if (!code) return { matches: undefined, standings: undefined }
    const [matches, standings] = await Promise.all([
      service.listMatches(tournamentId, code),
      service.getStandings(tournamentId, code),
    ])
    return { matches, standings }
  }

  async function read(tournamentId: number) {
    selected ||= placeOf(tournamentId).read() ?? ''
    const [tournament, { events }] = await Promise.all([
      tournamentService.getTournamentById(tournamentId),
      service.context(tournamentId),
    ])
    const event =
      events.find(({ code }) => code === selected) ?? events.find(({ isRoundRobin }) => isRoundRobin) ?? events[0]
    selected = event?.code ?? ''
    if (!event)
      return { tournament, events, event, config: undefined, teams: undefined, ...(await readPlay(tournamentId, '')) }
    const [config, teams, play] = await Promise.all([
      service.getConfig(tournamentId, event.code),
      service.listTeams(tournamentId, event.code),
      readPlay(tournamentId, event.code),
    ])
    return { tournament, events, event, config, teams: withDrawn(teams, play.standings!), ...play }
  }

  const competition = await followCompetition(locator, read, {
    async readAgain(tournamentId) {
      const tournament = await tournamentService.getTournamentById(tournamentId)
      return { tournament, ...(tournament && (await readPlay(tournamentId, selected))) }
    },
    unsaved: {
      roundRobin: {
        saveMatchScore({ matches }, _tournamentId, code, score) {
          if (matches?.eventCode !== code) return {}
          const shown = matches.matches.map((match) => (isAbout(score, match) ? withScore(match, score) : match))
          return { matches: { ...matches, matches: shown } }
        },
      },
    },
  })
  if (!competition) return null
  const { tournamentId, user, state, saveService, show, refresh, refreshPart } = competition
  const drafts = keptDrafts<TypedMatch>('typed-pools', tournamentId, user)
  const setUpKey = () => `${tournamentId}/${selected}`
  const draftKey = (pair: string) => `${selected}/${pair}`

  /** The set-up of the shown event, as the organiser has changed it. */
  function setUp(): SetUp | undefined {
    const { config, teams, matches } = state
    if (!config || !teams) return
    const known = setUps.get(setUpKey())
    if (known?.isChanged) return known
    const stored = newSetUp(config, teams, matches)
    setUps.set(setUpKey(), stored)
    return stored
  }

  /** Keeps what is typed for who meets whom; nothing in its place drops it. */
  const type = (pair: string, typed: TypedMatch | undefined) => drafts.set(draftKey(pair), typed)

  /** What is typed for a match, until just that is stored. */
  function typedOf(match: PoolMatch): TypedMatch | undefined {
    const pair = pairKey(match)
    const typed = drafts.get(draftKey(pair))
    if (!typed || !isStored(typed, match)) return typed
    type(pair, undefined)
  }

  /** All that is typed in the shown event, with its match as long as the two meet. */
  function allTyped() {
    const prefix = draftKey('')
    return drafts.keys().flatMap((key) => {
      if (!key.startsWith(prefix)) return []
      const pair = key.slice(prefix.length)
      const match = state.matches?.matches.find((match) => pairKey(match) === pair)
      const typed = match ? typedOf(match) : drafts.get(key)
      return typed ? { pair, match, typed } : []
    })
  }

  /** The groups are others now, or gone. */
  function forgetAll() {
    for (const { pair } of allTyped()) type(pair, undefined)
    setUps.delete(setUpKey())
  }

  /** Whether a score of the match is on its way to the store. */
  const isSaving = (match: PoolMatch) =>
    saveService
      .of('roundRobin', 'saveMatchScore')
      .some(
        ({ state, args: [id, code, score] }) =>
          state !== 'refused' && id === tournamentId && code === selected && isAbout(score, match),
      )

  return {
    ...competition,
    isD1: isD1(state.tournament),
    setUp,
    type,
    typedOf,
    allTyped,
    isSaving,

    change(change: Partial<SetUp>) {
      Object.assign(setUp()!, change, { isChanged: true })
      competition.draw()
    },
    /** Takes over what is typed without drawing it again. */
    note(change: Partial<SetUp>) {
      Object.assign(setUp()!, change, { isChanged: true })
    },
    forget() {
      setUps.delete(setUpKey())
      competition.draw()
    },

    async select(code: string) {
      selected = code
      placeOf(tournamentId).keep(code)
      await refresh()
    },

    /** Stores the set-up and draws the groups with all their matches. */
    async generate(shotMatches: number) {
      const own = setUp()!
      const { teams } = state.teams!
      const groups = previewGroups(teams, own).filter((keys) => keys.length)
      const answer = await service.generate(tournamentId, selected, {
        groups,
        settings: settingsOf(teams, own),
        shotMatches,
      })
      forgetAll()
      await refresh()
      return answer
    },

    async remove() {
      await service.deleteConfig(tournamentId, selected)
      forgetAll()
      await refresh()
    },

    async saveDays() {
      const { schedule } = setUp()!
      const days = schedule.days.filter(({ rounds }) => rounds.length)
      const matches = await service.saveSchedule(tournamentId, selected, { ...schedule, days })
      const drawn = settingsOf(state.teams!.teams, setUp()!)
      show({ matches })
      // Whatever else has changed in the set-up stays to be stored with a draw.
      const stored = newSetUp(state.config!, state.teams!, matches)
      if (areAlike(settingsOf(state.teams!.teams, stored), drawn)) setUps.delete(setUpKey())
      competition.draw()
    },

    /** Stores what is typed for one match; the others keep theirs. Where it is refused, it waits in its fields again. */
    async saveMatch(match: PoolMatch, typed: TypedMatch, shownIn: Element) {
      const key = draftKey(pairKey(match))
      const change = { ...scoreOf(match, typed), was: { sides: typed.was } }
      const options = { label: typed.teams, shownIn }
      const saving = saveService.save('roundRobin', 'saveMatchScore', [tournamentId, selected, change], options)
      drafts.set(key, undefined)
      competition.draw()
      try {
        await saving
      } catch (error) {
        // Away from here, the list of what is not saved has it. What has been typed there since is the newer.
        if (shownIn.isConnected && !drafts.get(key) && !isSaving(match)) drafts.set(key, typed)
        throw error
      } finally {
        // Without an answer, the screen reads it at its next turn.
        await refreshPart((tournamentId) => readPlay(tournamentId, selected)).catch(() => {})
      }
    },

    async saveTieOrder(decisions: { teamId: number; order: number }[], label: string, shownIn: Element) {
      const saving = saveService.save('roundRobin', 'setTieOrder', [tournamentId, selected, { decisions }], {
        label,
        shownIn,
      })
      show({ standings: await saving })
    },
  }
}
export type RoundRobinViewModel = NonNullable<Awaited<ReturnType<typeof createRoundRobinViewModel>>>
