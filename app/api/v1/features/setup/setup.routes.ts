import { get, post } from '../../../../core/engine/operations/declare'
import { flag, needed, positive, secret, text } from '../../../../core/engine/operations/fields'
import { route } from '../../lib/routes'
import { chooseDatabase, startTrial, testConnection } from './database-choice'
import { checkEnvironment } from './environment'
import { readStatus } from './status'

/** Without a password, the one that the server knows for the connection is taken. */
const CONNECTION = {
  host: needed(text()),
  port: positive({ default: 3306 }),
  dbName: needed(text()),
  user: needed(text()),
  pass: secret({ description: 'Without one, the server takes the one that it knows for the connection' }),
}

export const setup = [
  route(get('/setup/status', { summary: 'Tell whether the server has a database', right: 'anybody' }), readStatus),
  route(
    get('/setup/environment', {
      summary: 'Check what the server needs from its machine and network',
      right: 'anybody',
    }),
    checkEnvironment,
  ),
  route(
    post('/setup/test-connection', { summary: 'Try a connection to a database', right: 'setUp', takes: CONNECTION }),
    testConnection,
  ),
  route(
    post('/setup/complete', {
      summary: 'Take a database into use',
      right: 'setUp',
      takes: { ...CONNECTION, confirmSeed: flag({ description: 'Puts the tables into an empty database' }) },
    }),
    chooseDatabase,
  ),
  route(post('/setup/trial', { summary: 'Take a file on the server into use', right: 'setUp' }), startTrial),
]
