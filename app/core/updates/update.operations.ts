import { get, post } from '../engine/operations/declare'
import { text } from '../engine/operations/fields'

/** How the web's server brings itself up to date. */
export const updateOperations = {
  manifest: get('/update/manifest', {
    summary: 'Read what the update server offers',
    right: 'server',
    takes: { updateUrl: text({ description: 'Counts if it leads to the update server that this one knows' }) },
  }),
  progress: get('/update/progress', { summary: 'Tell how far an update has come', right: 'server' }),
  stage: post('/update/stage', {
    summary: 'Hand over the package of a new version',
    description: 'A form with the package as `file`, for a server that does not reach the update server.',
    right: 'server',
    megabytes: 1024,
    takes: { version: text({ default: '' }), packageUrl: text({ default: '' }) },
  }),
  apply: post('/update/apply', {
    summary: 'Replace the running version by another',
    description:
      'Nobody is answered while the new version starts. Should it not, the former one goes on. Only for a signed-in administrator does the checksum that is sent along count, and only he installs what is no newer.',
    right: 'server',
    takes: {
      updateUrl: text(),
      manifestUrl: text(),
      packageUrl: text(),
      sha256: text(),
      version: text(),
      target: text({ default: 'marwen' }),
    },
  }),
}
