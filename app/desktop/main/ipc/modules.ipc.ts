/*
 * Offers pages the list of modules, asked of folders anew at each call.
 */
import type { ModuleFolders } from '../../../core/node/module-folders'
import type { BridgeHost } from '../bridge-host'

export const registerModulesIpc = (host: BridgeHost, folders: Pick<ModuleFolders, 'list'>) =>
  host.register('modules', () => ({ list: async () => folders.list() }))
