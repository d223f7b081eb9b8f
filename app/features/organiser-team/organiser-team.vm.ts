import {
  type Held,
  pairingOperations,
  type TeamMember,
  teamOperations,
} from '../../core/engine/access/organiser-team.operations'
import { ASSIGNABLE_ROLES } from '../../core/engine/access/roles'
import { failureText } from '../../core/i18n/failures'
import { askingFor } from '../../core/repositories/api/operations'
import { selectedTournamentOf } from '../../core/services/session.service'
import { followCompetition } from '../../core/ui/competition-screen'
import { endOfCode, invitationQrValue, marwenBaseUrl, pairingQrValue } from '../../core/ui/people/phone-codes'
import type { ServiceLocator } from '../../core/ui/services'

export const TEAM_ROLES = ASSIGNABLE_ROLES

/** Who joins while a code is shown appears about as soon as his phone says that he is in. */
const PAUSE_MILLISECONDS = 4000
const LEAST_SEARCHED = 2

const LICENCE = /^\d{6,7}[A-Z]$/

/** A code on show. */
interface Shown extends Held {
  code: string
  qr: string
  /** Whom it was made for. */
  name?: string
  /** Pairs a phone with that person's account, rather than inviting him. */
  isPairing?: boolean
  /** By this computer's clock, which may be wrong. */
  endsAt?: number
  /** By the server's, for what holds until the competition is over. */
  lastDay?: string
  /** The phones that were there before it. */
  known: ReadonlySet<string>
}

/** The roles that were given for this competition, rather than for all. */
export const ownRoles = ({ assignments }: TeamMember) => assignments.find(({ tournamentId }) => tournamentId)

const holds = (member: TeamMember, role: string) => Boolean(ownRoles(member)?.roles.includes(role))

/** A role that comes from elsewhere: for every competition, or with the list of judges. */
export const isFixed = (member: TeamMember, role: string) =>
  !ownRoles(member) || (member.isJudge && role === 'referee') || (member.roles.includes(role) && !holds(member, role))

export async function createTeamViewModel(locator: ServiceLocator) {
  const authService = locator.get('authService')
  const authState = await authService.refresh()
  const selected = selectedTournamentOf(await locator.get('sessionService').load())
  const closed = { i18n: locator.get('i18n'), router: locator.get('router'), isSignInOff: !authState.authRequired }
  if (closed.isSignInOff || (selected && !authService.canPerformActionOn('team.manage', selected))) return closed

  const service = askingFor(locator.get('apiClient'), { ...teamOperations, ...pairingOperations })
  const tournamentService = locator.get('tournamentService')
  const competition = await followCompetition(
    locator,
    async (tournamentId) => {
      const [tournament, { items, others }] = await Promise.all([
        tournamentService.getTournamentById(tournamentId),
        service.listTeam(tournamentId),
      ])
      return { tournament, items, others }
    },
    { pauseMilliseconds: PAUSE_MILLISECONDS },
  )
  if (!competition) return null
  const { i18n, tournamentId, state, toastService, draw, refresh } = competition

  const view = {
    filter: 'all',
    inviteRoles: [] as string[],
    inviteChief: false,
    shown: undefined as Shown | undefined,
    /** A code has ended while it was shown. */
    hasEnded: false,
    query: '',
    /** Whom the search has found; nothing where too little is typed to look for anybody. */
    found: undefined as Awaited<ReturnType<typeof tournamentService.searchJudges>> | undefined,
    addRole: 'scoring',
  }
  /** The ticks of roles that are not stored yet, by person. */
  const wanted = new Map<string, Record<string, boolean>>()

  const memberNamed = (login: string) => state.items.find(({ user }) => user.toUpperCase() === login.toUpperCase())

  /** Does what somebody asked for; what went wrong is told, and the screen shows what is stored. */
  async function run(work: () => Promise<unknown>): Promise<boolean> {
    try {
      await work()
      return true
    } catch (error) {
      toastService.error(failureText(error, i18n))
      return false
    } finally {
      await refresh().catch(() => {})
    }
  }

  const give = (user: string, { roles, chief }: Held, name: string) => {
    const own = memberNamed(user) && ownRoles(memberNamed(user)!)
    const was = { roles: own?.roles ?? [], chief: own?.chief ?? false }
    return service.giveRoles(tournamentId, user, { roles, chief, name, was })
  }

  /** Stores the ticks of a person one after the other: each builds on what the one before has stored. */
  async function storeWanted(user: string) {
    for (;;) {
      const member = memberNamed(user)
      const ticks = wanted.get(user)
      if (!member || !ticks || !Object.keys(ticks).length) break
      const roles = TEAM_ROLES.filter((role) => ticks[role] ?? holds(member, role))
      const chief = ownRoles(member)?.chief ?? false
      if (!(await run(() => give(user, { roles, chief }, member.name)))) break
      const later = Object.entries(wanted.get(user) ?? {}).filter(([role, isOn]) => ticks[role] !== isOn)
      wanted.set(user, Object.fromEntries(later))
    }
    wanted.delete(user)
    draw()
  }

  function show(code: Pick<Shown, 'code' | 'qr' | 'roles' | 'chief'> & Partial<Shown>) {
    const known = new Set(state.items.flatMap(({ devices }) => devices.map(({ id }) => id)))
    view.shown = { known, ...code }
    view.hasEnded = false
  }

  async function invite(asked: Held & { licence?: string }, name?: string) {
    const { code, roles, chief, expiresAt } = await service.invite(tournamentId, asked)
    const end = asked.licence ? { lastDay: expiresAt.slice(0, 10) } : { endsAt: endOfCode() }
    show({ code, qr: invitationQrValue(marwenBaseUrl(), code), roles, chief, name, ...end })
  }

  return {
    ...competition,
    view,
    isOwner: authState.user?.authAdmin === true,
    /** Whoever joins proves by a Marwen account who he is. */
    canInvite: Boolean(locator.get('configService').getEnvironmentConfig().authBaseUrl),

    visibleItems: () =>
      state.items
        .filter(({ roles }) => view.filter === 'all' || roles.includes(view.filter))
        .sort((one, other) => one.name.localeCompare(other.name, i18n.getLocale())),
    isTicked: (member: TeamMember, role: string) => wanted.get(member.user)?.[role] ?? member.roles.includes(role),
    /** Whether taking that role away leaves the person without any. */
    isLastRole(member: TeamMember, role: string) {
      const ticks = wanted.get(member.user)
      return !TEAM_ROLES.some((other) => other !== role && (ticks?.[other] ?? holds(member, other)))
    },
    /** Whose phones have been paired since the code is shown. */
    joined: () =>
      state.items.filter(({ devices }) => view.shown && devices.some(({ id }) => !view.shown!.known.has(id))),

    async tick(user: string, role: string, isOn: boolean) {
      const isRunning = wanted.has(user)
      wanted.set(user, { ...wanted.get(user), [role]: isOn })
      draw()
      if (!isRunning) await storeWanted(user)
    },
    remove: (user: string) => run(() => service.removeRoles(tournamentId, user)),
    revokeDevice: (device: string) => run(() => service.unpair(tournamentId, device)),

    createInvitation: () => run(() => invite({ roles: view.inviteRoles, chief: view.inviteChief })),
    personalInvitation: (member: TeamMember) => {
      const { roles, chief } = ownRoles(member)!
      return run(() => invite({ roles, chief, licence: member.user }, member.name))
    },
    pairingCode: ({ user, name, roles, chief }: TeamMember) =>
      run(async () => {
        const { code } = await service.createPairingCode({ user })
        show({
          code,
          qr: pairingQrValue(marwenBaseUrl(), code),
          roles,
          chief,
          name,
          isPairing: true,
          endsAt: endOfCode(),
        })
      }),
    hideCode(hasEnded = false) {
      view.shown = undefined
      view.hasEnded = hasEnded
      draw()
    },

    async search(typed: string) {
      view.query = typed
      const text = typed.trim()
      const found =
        text.length < LEAST_SEARCHED ? undefined : await tournamentService.searchJudges(tournamentId, { q: text })
      // Somebody typed on meanwhile.
      if (view.query !== typed) return
      view.found = found?.filter(({ license }) => license)
      draw()
    },
    /** The licence number that was typed, where the search finds nobody. */
    typedLicence() {
      const licence = view.query.trim().toUpperCase()
      return !view.found?.length && LICENCE.test(licence) ? licence : undefined
    },
    /** Adds a role to those that the person may have already. */
    async add(licence: string, name = '') {
      const user = licence.toUpperCase()
      const own = memberNamed(user) && ownRoles(memberNamed(user)!)
      const roles = [...(own?.roles ?? []), view.addRole]
      const isAdded = await run(() =>
        give(user, { roles, chief: own?.chief ?? false }, name || memberNamed(user)?.name || ''),
      )
      if (!isAdded) return false
      Object.assign(view, { query: '', found: undefined })
      draw()
      return true
    },
  }
}
export type TeamViewModel = Extract<Awaited<ReturnType<typeof createTeamViewModel>>, { view: unknown }>
export type ClosedTeam = Exclude<Awaited<ReturnType<typeof createTeamViewModel>>, TeamViewModel | null>
