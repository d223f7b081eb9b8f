/*
 * Declares the administration endpoints for the installations' databases and ties each to its
 * handler, wrapped in `byAdministrator`. Reading the config is a GET, so its key comes from the
 * query; the others are POSTs with their fields in the body. The requests that try, describe,
 * download or restore share `TENANT`, so a connection can be tried with the same fields that later
 * use it.
 */
import { get, post } from '../../../../core/engine/operations/declare'
import { flag, needed, secret, text } from '../../../../core/engine/operations/fields'
import { route } from '../../lib/routes'
import { byAdministrator } from '../auth/user-administration'
import {
  backUpRemote,
  describeRemote,
  readRemoteConfig,
  restoreRemote,
  saveRemoteConfig,
  testRemote,
} from './remote-database'

/**
 * The handlers trim the key, and one made of blanks means `default` too.
 */
const tenantKey = text({ default: 'default', description: 'The installation among those that the server keeps' })
/**
 * `dsn` and `user` fall back to the stored values one by one when they are empty. A request
 * without `password` keeps the stored one even without `hasPassword`; an empty one needs the flag.
 * None of the requests that take these fields stores them.
 */
const TENANT = {
  tenantKey,
  dsn: text({ description: 'In place of the stored connection, for this request' }),
  user: text(),
  password: secret(),
  hasPassword: flag({ description: 'With an empty password, keeps the stored one' }),
}

/** The databases of all installations on the server, for administration tools. */
export const remoteDatabase = [
  route(
    get('/admin/remote-db-config.get', {
      summary: "Read an installation's connection, without its password",
      right: 'server',
      takes: { tenantKey, tenant: text() },
    }),
    byAdministrator(readRemoteConfig),
  ),
  route(
    post('/admin/remote-db-config.save', {
      summary: "Change an installation's connection",
      description: 'The server itself moves only where the account of who asks stays an administrator.',
      right: 'server',
      takes: {
        tenantKey,
        host: needed(text()),
        port: text({ default: '3306' }),
        database: needed(text()),
        user: needed(text()),
        password: secret(),
      },
    }),
    byAdministrator(saveRemoteConfig),
  ),
  route(
    post('/admin/remote-db-test', { summary: 'Try the connection', right: 'server', takes: TENANT }),
    byAdministrator(testRemote),
  ),
  route(
    post('/admin/remote-db-info', { summary: 'Tell how large the database is', right: 'server', takes: TENANT }),
    byAdministrator(describeRemote),
  ),
  route(
    post('/admin/remote-db-backup', { summary: 'Download the database as SQL', right: 'server', takes: TENANT }),
    byAdministrator(backUpRemote),
  ),
  route(
    post('/admin/remote-db-restore', {
      summary: 'Replace the database by a dump',
      description: 'A form with the dump as `file`.',
      right: 'server',
      megabytes: 1024,
      takes: TENANT,
    }),
    byAdministrator(restoreRemote),
  ),
]
