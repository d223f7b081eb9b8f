/*
 * Answers signed-in callers with the modules that `moduleFolders` lists, asking it again at each
 * request.
 */
import { get } from '../../../../core/engine/operations/declare'
import { moduleFolders } from '../../config/folders'
import { route } from '../../lib/routes'

export const installedModules = [
  route(
    get('/installed-modules', {
      summary: 'List the modules of this installation',
      description: 'Each with the address of the file that describes it.',
      right: 'signedIn',
    }),
    () => moduleFolders.list(),
  ),
]
