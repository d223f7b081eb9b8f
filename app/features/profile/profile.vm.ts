/*
 * Holds the state of one's own profile and the actions that change it. Without a signed-in user,
 * or with a virtual one, it yields only i18n, and the page shows a note instead. Actions go to the
 * server first and then read the profile again, so that what is shown comes from the server and
 * not from a guess. The state object stays the same throughout, while its contents are replaced,
 * so views must read through it.
 */
import { type Profile, profileOperations } from '../../core/engine/access/profile.operations'
import { failureText } from '../../core/i18n/failures'
import { sendPageEvent } from '../../core/page-events'
import { askingFor } from '../../core/repositories/api/operations'
import { createForm } from '../../core/ui/form/form'
import { endOfCode, marwenBaseUrl, pairingQrValue } from '../../core/ui/people/phone-codes'
import type { ServiceLocator } from '../../core/ui/services'

export async function createProfileViewModel(locator: ServiceLocator) {
  const [i18n, authService, toastService] = [
    locator.get('i18n'),
    locator.get('authService'),
    locator.get('toastService'),
  ]
  const { user } = authService.getState()
  // Where nobody needs to sign in, nobody has a profile.
  if (!user || user.virtual) return { i18n }
  const service = askingFor(locator.get('apiClient'), profileOperations)
  const profile = await service.getProfile()

  // Both password fields start empty, and the same function empties them again after saving.
  const identityOf = ({ user }: Profile) => ({ name: user.name, password: '', confirmation: '' })
  const form = createForm({ id: 'identity', i18n, values: identityOf(profile), lengths: { name: 100 } })
  const state = {
    profile,
    /** A code on show, by which one phone is paired. */
    pairing: undefined as { code: string; qr: string; endsAt: number } | undefined,
    hasEnded: false,
  }

  const read = async () => {
    state.profile = await service.getProfile()
  }
  /** Answers whether it was done; what went wrong is told. */
  async function run(work: () => Promise<unknown>): Promise<boolean> {
    // Ends a failure here as a toast and turns it into false. Callers that need to know, such as
    // the one that tells of success, have to look at the answer, since nothing is thrown.
    try {
      await work()
      return true
    } catch (error) {
      toastService.error(failureText(error, i18n))
      return false
    }
  }

  return {
    i18n,
    authService,
    toastService,
    form,
    state,
    run,
    read,
    /** Whether the installation knows an account server. */
    hasMarwenAccounts: Boolean(locator.get('configService').getEnvironmentConfig().authBaseUrl),

    // Does not go through run: a failure rejects, and so reaches the form that is saving.
    async saveIdentity({ name, password }: typeof form.values) {
      const { user } = state.profile.user
      // Spreading an empty string adds nothing, so an empty field sends no password at all instead
      // of an empty one.
      await authService.updateAccount({ user, name, ...(password && { password }) })
      await read()
      form.values = identityOf(state.profile)
      // The name stands at the foot of the menu, too.
      sendPageEvent('marwen:shell-meta-changed')
    },

    showCode: () =>
      run(async () => {
        const { code } = await service.pairOwnPhone()
        // Set only after the server has given a code, so a failed request leaves the state as it
        // was. A new code also clears the notice about the previous one.
        Object.assign(state, {
          pairing: { code, qr: pairingQrValue(marwenBaseUrl(), code), endsAt: endOfCode() },
          hasEnded: false,
        })
      }),
    // Called without an argument when the holder closes the code, and with true when its time has
    // run out. Only the latter leads to the notice of expiry.
    hideCode: (hasEnded = false) => Object.assign(state, { pairing: undefined, hasEnded }),
    unpair: (device: string) =>
      run(async () => {
        await service.unpairOwnDevice(device)
        await read()
      }),

    /** Answers where whoever has no account any more goes on. */
    async deleteAccount() {
      // Sends lastAdmin as the consent to turn authentication off, so the caller must have asked
      // the holder before calling this. The auth state is refreshed before the answer, ahead of
      // the page that the caller opens next.
      const { authDisabled } = await service.deleteOwnAccount({ confirmDisableAuth: state.profile.lastAdmin })
      await authService.refresh()
      return authDisabled
    },
  }
}
/**
 * The two types are told apart by the state key, so a new kind of answer from the function above
 * falls under one or the other by that key alone.
 */
export type ProfileViewModel = Extract<Awaited<ReturnType<typeof createProfileViewModel>>, { state: unknown }>
export type SignedOut = Exclude<Awaited<ReturnType<typeof createProfileViewModel>>, ProfileViewModel>
