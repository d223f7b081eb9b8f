import type { IanseoLoginStatus, OAuthClient } from '../engine/access/ianseo-login.operations'
import type { Repositories } from '../repositories/contracts'
import { type DeviceAuthService, type DeviceFlow, pollDeviceFlowAccessToken } from './device-authorization'

type State = { loaded: false } | ({ loaded: true } & IanseoLoginStatus)

/** How Ianseo's pages sign people in, as the settings show and change it. */
export function createIanseoAuthService({
  ianseoAuthRepository: repository,
  deviceAuthService,
}: {
  ianseoAuthRepository: Repositories['ianseoAuth']
  deviceAuthService: DeviceAuthService | null
}) {
  let state: State = { loaded: false }
  async function keep(answer: Promise<IanseoLoginStatus>) {
    const known = { loaded: true as const, ...(await answer) }
    state = known
    return known
  }
  const deploy = () => keep(repository.deploy())
  const setEnabled = (enabled: boolean) => keep(repository.setEnabled({ enabled }))

  return {
    /** As last read, without asking again. */
    getState: () => state,
    initialize: () => keep(repository.getStatus()),
    deploy,
    setEnabled,

    /** One switch for both steps: Ianseo asks for no login before the module that takes it is there. */
    async requireLogin(enabled: boolean) {
      if (enabled && !(state.loaded && state.deployed)) await deploy()
      return setEnabled(enabled)
    },

    saveOAuthConfig: (client: Partial<OAuthClient>) => keep(repository.saveOAuthConfig(client)),
    clearOAuthConfig: () => keep(repository.clearOAuthConfig()),

    /** Lets people sign in at Ianseo with their Marwen accounts, once somebody has approved it on another device. */
    async registerViaMarwenAccountDeviceFlow(flow: DeviceFlow) {
      const accessToken = await pollDeviceFlowAccessToken({ deviceAuthService, ...flow })
      return keep(repository.registerOAuth({ accessToken }))
    },
  }
}
export type IanseoAuthService = ReturnType<typeof createIanseoAuthService>
