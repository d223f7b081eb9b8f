import { get, post } from '../../lib/routes'
import { chooseDatabase, startTrial, testConnection } from './database-choice'
import { checkEnvironment } from './environment'
import { readStatus } from './status'

export const setup = [
  get('/setup/status', readStatus),
  get('/setup/environment', checkEnvironment),
  post('/setup/test-connection', testConnection),
  post('/setup/complete', chooseDatabase),
  post('/setup/trial', startTrial),
]
