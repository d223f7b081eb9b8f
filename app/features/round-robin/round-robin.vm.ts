import { isD1 } from '../../core/engine/division-1/division-1'
import type { PoolMatch } from '../../core/engine/round-robin/round-robin.reads'
import type { MatchScore } from '../../core/engine/round-robin/round-robin.store'
import { followCompetition } from '../../core/ui/competition-screen'
import type { ServiceLocator } from '../../core/ui/services'
import { newSetUp, previewGroups, type SetUp, settingsOf, withDrawn } from './set-up'

/** What is typed for one match and not stored yet, as texts. */
export interface TypedMatch {
  /** Who meets, for when they no longer do. */
  teams: string
  ends: [string[], string[]]
  irm: [number, number]
  notes: string
  /** What stood there when it was typed, or what has been sent since. */
  was: MatchScore['sides']
  /** It is on its way to the store. */
  isSent?: true
  /** Why it could not be stored. */
  problem?: string
}

/** What is not stored yet outlives the screen: whoever comes back finds it as it was. */
const drafts = new Map<string, { setUp?: SetUp; typed: Map<string, TypedMatch> }>()

window.addEventListener('beforeunload', (event) => {
  const isUnsaved = [...drafts.values()].some(({ setUp, typed }) => setUp?.isChanged || typed.size)
  if (isUnsaved) event.preventDefault()
})

/** The place of a match on the screen. */
export const matchKey = ({ group, round, sides }: PoolMatch) => `${group}-${round}-${sides[0].matchNo}`

/** Who meets whom: what is typed for a match stays with it when the groups are drawn anew. */
export const pairKey = ({ sides }: PoolMatch) => sides.map(({ teamId }) => teamId).join('-')

export async function createRoundRobinViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const service = locator.get('repositoryFactory').create('roundRobin')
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
    readAgain: (tournamentId) => readPlay(tournamentId, selected),
  })
  if (!competition) return null
  const { tournamentId, state, saveService, show, refresh } = competition

  function draft() {
    const key = `${tournamentId}/${selected}`
    const known = drafts.get(key) ?? { typed: new Map<string, TypedMatch>() }
    drafts.set(key, known)
    return known
  }

  /** The set-up of the shown event, as the organiser has changed it. */
  function setUp(): SetUp | undefined {
    const { config, teams, matches } = state
    if (!config || !teams) return
    const known = draft()
    if (!known.setUp?.isChanged) known.setUp = newSetUp(config, teams, matches)
    return known.setUp
  }

  /** Takes over what is stored before it is read again, so that a quick correction goes by it. */
  function showStored(code: string, key: string, { sides }: MatchScore) {
    const { matches } = state
    const match = matches?.eventCode === code && matches.matches.find((one) => pairKey(one) === key)
    if (!match) return
    for (const [index, { ends, irm, notes = '' }] of sides.entries()) {
      Object.assign(match.sides[index]!, { ends, irm, notes })
    }
  }

  return {
    ...competition,
    isD1: isD1(state.tournament),
    setUp,
    typed: () => draft().typed,

    change(change: Partial<SetUp>) {
      Object.assign(setUp()!, change, { isChanged: true })
      competition.draw()
    },
    /** Takes over what is typed without drawing it again. */
    note(change: Partial<SetUp>) {
      Object.assign(setUp()!, change, { isChanged: true })
    },
    forget() {
      draft().setUp = undefined
      competition.draw()
    },

    async select(code: string) {
      selected = code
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
      draft().typed.clear()
      draft().setUp = undefined
      await refresh()
      return answer
    },

    async remove() {
      await service.deleteConfig(tournamentId, selected)
      drafts.delete(`${tournamentId}/${selected}`)
      await refresh()
    },

    async saveDays() {
      const { schedule } = setUp()!
      const days = schedule.days.filter(({ rounds }) => rounds.length)
      const matches = await service.saveSchedule(tournamentId, selected, { ...schedule, days })
      const isDrawn = JSON.stringify(settingsOf(state.teams!.teams, setUp()!))
      show({ matches })
      // Whatever else has changed in the set-up stays to be stored with a draw.
      const stored = newSetUp(state.config!, state.teams!, matches)
      if (JSON.stringify(settingsOf(state.teams!.teams, stored)) === isDrawn) draft().setUp = undefined
      competition.draw()
    },

    /** Stores one match; the others keep what is typed. It stands there until it is stored, however long that takes. */
    async saveMatch(match: PoolMatch, score: MatchScore, label: string, shownIn: Element) {
      const { typed } = draft()
      const code = selected
      const key = pairKey(match)
      const given = typed.get(key)!
      const change = { ...score, was: { sides: given.was } }
      const saving = saveService.save('roundRobin', 'saveMatchScore', [tournamentId, selected, change], {
        label,
        shownIn,
      })
      const sent: TypedMatch = { ...given, was: score.sides, problem: undefined, isSent: true }
      typed.set(key, sent)
      competition.draw()
      try {
        await saving
        showStored(code, key, score)
        if (typed.get(key) === sent) typed.delete(key)
      } catch (error) {
        if (typed.get(key) === sent) typed.set(key, given)
        throw error
      } finally {
        // Without an answer, the screen reads it at its next turn.
        const play = await saveService.latest(() => readPlay(tournamentId, selected)).catch(() => undefined)
        if (play) show(play)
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
