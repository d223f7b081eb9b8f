import { folded } from '../../../../core/db/folded'
import { ACL_READ_ONLY, ACL_READ_WRITE } from '../../../../core/engine/access/access-rules'
import { shippedMatrix } from '../../../../core/engine/access/roles'
import { LINK_CODES } from '../../../../core/engine/settings/link-codes'
import { isSettingKey } from '../../../../core/engine/settings/settings'
import { SETTINGS_MODULE_NAME } from '../../../../core/engine/settings/settings-place'
import { isAllowed, type Need, requireModule } from '../../access/caller'
import type { ApiRequest } from '../../lib/request'
import { createAccountsStore } from '../auth/accounts.store'
import { mayDo } from '../roles/permissions'

/** What start-up and the sign-in screen read before anybody has signed in. */
const PUBLIC = new Map<string, (parameter: string) => boolean>([
  [SETTINGS_MODULE_NAME, isSettingKey],
  ['installed-modules', (parameter) => parameter === 'enabledIds'],
])

/** What the first launch writes before there is anybody who could sign in. */
const FIRST_SETTINGS = ['locale', 'onboardingState', 'organizerCode', 'organizerName', 'theme']

const isFirstLaunch = async ({ tenantDb }: ApiRequest, parameters: readonly string[]) =>
  parameters.length > 0 &&
  parameters.every((parameter) => FIRST_SETTINGS.includes(parameter)) &&
  !(await createAccountsStore(tenantDb).count()).admins

/** Whoever has it can change the competition's live page. */
export const isPublishSecret = (parameter: string) => folded(parameter) === folded('PublishSecret')

function areaOf(module: string, isRead: boolean): string {
  const isNamed = (name: string) => folded(module) === folded(name)
  if (isNamed('MarwenPrivacy')) return isRead ? 'marwen.tournaments' : 'marwen.registrations'
  if (isNamed('MarwenLive')) return 'marwen.live'
  if (isNamed('Marwen.TournamentCockpit')) return 'marwen.tournaments'
  return /^modules:/i.test(module) ? shippedMatrix.features.modules! : 'marwen.settings'
}

/**
 * The rights that the parameters of one module take, at one competition or for the whole installation (0). What is open
 * to all is so under its own name alone; what is not stays closed however its name is written.
 */
export function preferenceAccess(request: ApiRequest, module: string, tournamentId: number) {
  const isPublic = tournamentId === 0 ? PUBLIC.get(module) : undefined
  const hasLinkCodes = tournamentId === 0 && folded(module) === folded(SETTINGS_MODULE_NAME)

  function needOf(parameter: string, isRead: boolean): Need {
    // They stand among the settings, but are the business of the competition's own team.
    for (const { pattern, area } of hasLinkCodes ? LINK_CODES : []) {
      const linked = pattern.exec(parameter.trim())?.[1]
      if (linked) return { module: area, level: ACL_READ_WRITE, tournamentId: Number(linked) }
    }
    if (!isRead) return { module: areaOf(module, false), level: ACL_READ_WRITE, tournamentId }
    const level = isPublishSecret(parameter) ? ACL_READ_WRITE : ACL_READ_ONLY
    return { module: areaOf(module, true), level, tournamentId: tournamentId || undefined }
  }

  /** Whoever is permitted to publish needs no right to write there. */
  async function easedNeed(parameter: string, isRead: boolean): Promise<Need> {
    const need = needOf(parameter, isRead)
    const isPermitted =
      need.module === 'marwen.live' && need.tournamentId && (await mayDo(request, 'results.publish', need.tournamentId))
    return isPermitted ? { ...need, level: ACL_READ_ONLY } : need
  }

  const isReadable = async (parameter: string) =>
    Boolean(isPublic?.(parameter)) || isAllowed(request, await easedNeed(parameter, true))

  return {
    isReadable,

    /** The rows that who asks may read; without a right to the module, none can be asked for. */
    async readable<Row extends { parameter: string }>(rows: readonly Row[]): Promise<Row[]> {
      if (!isPublic) await requireModule(request, needOf('', true))
      const readable: Row[] = []
      for (const row of rows) {
        if (await isReadable(row.parameter)) readable.push(row)
      }
      return readable
    },

    /** Refuses to write the parameters, or the whole module where none is named. */
    async requireWrite(parameters: readonly string[]) {
      if (isPublic === isSettingKey && (await isFirstLaunch(request, parameters))) return
      for (const parameter of parameters.length ? parameters : ['']) {
        await requireModule(request, await easedNeed(parameter, false))
      }
    },
  }
}
