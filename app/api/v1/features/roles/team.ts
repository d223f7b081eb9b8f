/*
 * Checks and answers what is asked about a competition's team. answerTeam wraps each operation so
 * that requireTeamManager runs before it; the routes for roles use the same check. Inviting is
 * worked out here and ends as an invitation in the app tokens store, while the other operations
 * are handed on to the modules for members and assigning.
 */
import type { Database } from '../../../../core/db/database'
import type { Held, TeamApi } from '../../../../core/engine/access/organiser-team.operations'
import { assignableRoles, shippedMatrix } from '../../../../core/engine/access/roles'
import { codedError } from '../../../../core/errors'
import { requireCaller } from '../../access/caller'
import { textsOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { createAccountsStore } from '../auth/accounts.store'
import { requireAdminWhileOpen } from '../auth/user-administration'
import { createAppTokensStore } from '../pairing/app-tokens.store'
import { timeIn } from '../pairing/device-records.store'
import { assignRoles, removeRoles } from './assigning'
import { listTeam, unpair } from './members'
import { invalidLicence, loginOf, unknownRole } from './people'
import { mayDo } from './permissions'
import { tournamentNotFound } from './roles.store'

/** How long a personal invitation outlasts the start of the competition's last day. */
const INVITATION_SECONDS = 48 * 3600

/** Lets those pass who manage the competition's team. */
export async function requireTeamManager(request: ApiRequest, tournamentId: number) {
  await requireCaller(request)
  // While sign-in is off, this stops people who are not administrators, as long as there is an
  // administrator, before the team right is looked at.
  await requireAdminWhileOpen(request)
  if (await mayDo(request, 'team.manage', tournamentId)) return
  throw codedError('TEAM_MANAGE_FORBIDDEN', 'Seul un organisateur de cette compétition peut gérer son équipe.', {
    status: 403,
  })
}

async function inviteeOf(db: Database, typed: string): Promise<string> {
  // The login of an existing account wins over what was typed; only without one is a login made
  // from the text.
  const login = (await createAccountsStore(db).findTyped(typed))?.AclUsUser ?? loginOf(typed)
  if (!login) throw invalidLicence()
  return login
}

/** A code that gives roles to all who scan it within minutes, or to one person until the competition is over. */
async function invite(
  request: ApiRequest,
  tournamentId: number,
  { roles: sent, chief, licence: typed }: Partial<Held> & { licence?: string },
) {
  const { user: by } = await requireCaller(request)
  const [tournament] = await request.tenantDb.query<{ ToWhenTo: string }>(
    "SELECT ToWhenTo FROM Tournament WHERE ToId = ? AND ToCode <> ''",
    [tournamentId],
  )
  if (!tournament) throw tournamentNotFound()
  const roles = assignableRoles(shippedMatrix, textsOf(sent))
  if (!roles.length) throw unknownRole('Choisissez au moins un rôle.')

  // Without a licence this stays empty, and the invitation gets neither a licence nor an expiry
  // from here.
  const licence = typed && (await inviteeOf(request.tenantDb, typed))
  // Counted from midnight in the server's time zone. If the last day starts in 24 hours, 86400 +
  // 172800 gives 259200 seconds, or three days. A past date counts as 0 and so does an unreadable
  // one, whose NaN falls to 0, which leaves 48 hours from now.
  const untilLastDay = (Date.parse(`${tournament.ToWhenTo}T00:00:00`) - Date.now()) / 1000
  return createAppTokensStore(request.tenantDb).createInvitation({
    tournamentId,
    roles,
    chief: chief === true && roles.includes('referee'),
    by,
    ...(licence && { licence, expiresAt: timeIn(Math.max(untilLastDay || 0, 0) + INVITATION_SECONDS) }),
  })
}

/** What the people who manage a competition's team may ask. */
export function answerTeam(request: ApiRequest): TeamApi {
  // A new operation belongs inside this wrapper, or it would run without the check.
  const managing =
    <Args extends unknown[], Answer>(answer: (request: ApiRequest, id: number, ...args: Args) => Promise<Answer>) =>
    async (tournamentId: number, ...args: Args) => {
      await requireTeamManager(request, tournamentId)
      return answer(request, tournamentId, ...args)
    }
  return {
    listTeam: managing(listTeam),
    giveRoles: managing(assignRoles),
    removeRoles: managing(removeRoles),
    invite: managing(invite),
    unpair: managing(unpair),
  }
}
