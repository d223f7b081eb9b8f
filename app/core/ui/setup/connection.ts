/*
 * Turns what the server reports about a database connection into translated text: a driver's code
 * becomes a reason, a database's state becomes a finding with a tone, and the connection's fields
 * get their labels. Nothing is kept between calls and nothing is asked of the server here; each
 * caller hands in the answer it has, along with its translator.
 */
import type { Translator } from '../../i18n/i18n'
import type { DatabaseState } from '../../server-setup'

// What the first start and the settings both say of a connection to a database.

/** Why the database's driver could not connect, by its code. */
export function explainConnection(code: string | undefined, { t }: Translator): string {
  switch (code) {
    case 'ER_ACCESS_DENIED_ERROR':
      return t('setup.error.denied', 'The database server does not accept this user with this password.')
    case 'ER_BAD_DB_ERROR':
      return t('setup.error.missing', 'The server has no database of this name. Create an empty one first.')
    case 'ER_DBACCESS_DENIED_ERROR':
      return t('setup.error.forbidden', 'This user has no rights on a database of this name.')
    case 'ER_TABLEACCESS_DENIED_ERROR':
      return t('setup.error.tables', 'This user may not make tables in this database. Give it all rights there.')
    // A refused connection, an unknown name, a timeout and a missing route share one text, because
    // host and port are what to check for each.
    case 'ECONNREFUSED':
    case 'ENOTFOUND':
    case 'ETIMEDOUT':
    case 'EHOSTUNREACH':
      return t('setup.error.unreachable', 'No database server answers at this host and port.')
    // An answer without a code ends up here too.
    default:
      return t('setup.error.generic', 'Could not connect to the database.')
  }
}

interface Finding {
  tone: 'success' | 'warning' | 'danger'
  text: string
}

/** What a database holds, and what that means for Marwen. */
export function describeDatabase({ seeded, empty, tableCount }: DatabaseState, { t }: Translator): Finding {
  // Asked before `empty`, so a known schema wins if both are set.
  if (seeded) {
    const text = t(
      'setup.confirm.seeded',
      'This database already has an Ianseo/Marwen schema. Marwen will use it as-is - nothing will be modified.',
    )
    return { tone: 'success', text }
  }
  if (empty) {
    const text = t(
      'setup.confirm.empty',
      'This database is empty. Marwen will initialize it with the standard Ianseo schema.',
    )
    return { tone: 'warning', text }
  }
  // Neither seeded nor empty: the setup wizard does not go on from such a state, and submitting
  // again only repeats the test.
  const text = t(
    'setup.confirm.notEmpty',
    { count: tableCount },
    'This database already has {count} table(s), none of which is a recognizable Ianseo/Marwen schema. Point to an empty database, or to an existing Ianseo installation database.',
  )
  return { tone: 'danger', text }
}

/** The names of the fields that describe a connection. */
export const connectionLabels = ({ t }: Translator) => ({
  host: t('setup.field.host', 'Host'),
  port: t('setup.field.port', 'Port'),
  dbName: t('setup.field.dbName', 'Database name'),
  user: t('setup.field.user', 'Database user'),
  pass: t('setup.field.pass', 'Database password'),
})
