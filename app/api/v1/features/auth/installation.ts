import { messageOf } from '../../../../core/errors'
import { textOf } from '../../lib/body'
import type { ApiRequest } from '../../lib/request'
import { createAccountsStore } from './accounts.store'
import { alignIanseo, currentSettings, ianseoOf, orLog } from './ianseo-login'
import { refusal } from './refusals'
import { signInAs, signOut } from './session'
import { checkPassword } from './sign-in'
import { createSignInSettingsStore } from './sign-in-settings.store'
import { requireAdminIfAny, requireSettingsAdmin } from './user-administration'

async function answerOf(request: ApiRequest) {
  const { enabled, marwenLogin, alignedFromIanseo } = await currentSettings(request)
  const { accounts, enabledAdmins } = await createAccountsStore(request.tenantDb).count()
  return { enabled, marwenLogin, accounts, admins: enabledAdmins, alignedFromIanseo }
}

export async function readSignInSettings(request: ApiRequest) {
  await requireSettingsAdmin(request)
  return answerOf(request)
}

export async function saveSignInSettings(request: ApiRequest) {
  // Ianseo's login may have closed what stood open to everybody.
  await currentSettings(request)
  await requireSettingsAdmin(request)
  const { enabled, marwenLogin } = request.body
  const administrator = enabled ? await administratorIn(request) : undefined
  const settings = createSignInSettingsStore(request.tenantDb)
  if (marwenLogin !== undefined) {
    await settings.turn('marwenLogin', Boolean(marwenLogin))
    if (!marwenLogin) {
      await orLog(request, 'Marwen sign-in not removed from Ianseo', ianseoOf(request).clearOAuthConfig(request))
    }
  }
  if (enabled !== undefined) {
    if (!enabled) await releaseIanseo(request)
    await settings.turn('enabled', Boolean(enabled))
    if (!enabled) await signOut(request)
    if (administrator) await signInAs(request, administrator)
  }
  return answerOf(request)
}

/** The administrator whose login and password come along, so that whoever turns sign-in on is not locked out by it. */
async function administratorIn(request: ApiRequest) {
  const [user, password] = [textOf(request.body.user).trim(), textOf(request.body.password)]
  if (!user && !password) return
  const account = await checkPassword(request, user, password)
  if (!account?.AclUsAuthAdmin) throw refusal('Invalid login or password of an administrator.', 'NO_ADMINISTRATOR')
  return account
}

/** Ianseo's login would turn ours on again at the next request. */
async function releaseIanseo(request: ApiRequest) {
  if (!(await ianseoOf(request).ianseoUserAuth())) return
  try {
    await ianseoOf(request).alignWithMarwen(request, false)
  } catch (error) {
    throw refusal(
      `Ianseo demande une connexion et son fichier Common/config.inc.php ne peut pas être modifié : ${messageOf(error)}`,
    )
  }
}

/** Opens the installation to everybody: whoever starts it may do so, and an administrator later on. */
export async function disableAuthentication(request: ApiRequest) {
  await requireAdminIfAny(request)
  await createSignInSettingsStore(request.tenantDb).turn('enabled', false)
  await alignIanseo(request, false)
  await signOut(request)
}
