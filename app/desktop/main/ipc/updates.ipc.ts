/*
 * Offers pages the update service as it is, under the name updates.
 */
import type { DesktopUpdateService } from '../../services/desktop-update.service'
import type { BridgeHost } from '../bridge-host'

export const registerUpdatesIpc = (host: BridgeHost, service: DesktopUpdateService) =>
  host.register('updates', () => service)
