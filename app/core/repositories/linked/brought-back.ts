import type { Database } from '../../db/database'
import type { EntriesRow, QualificationsRow } from '../../db/schema'
import { tableColumns } from '../../db/table-columns'
import { callOf } from '../../engine/linked/journal'
import type { LinkedCompetition } from '../../engine/linked/links.store'
import { pairsFor } from '../../engine/linked/pairs.store'
import { renewProvisional } from '../../engine/linked/provisional-ids'
import type { Subject } from '../../engine/linked/subject'
import type { Api } from '../../engine/operations/domains'
import { NO_PLACE } from '../../engine/registrations/placing'
import { isCoded } from '../../errors'
import type { RemoteLink } from '../../platform/desktop-api'
import { dataOf } from './remote-answer'
import { type Call, isRefused, type WebLine } from './web-line'

interface Collaborators {
  db: Database
  remote: RemoteLink
  line: WebLine
}

/** All that changes of these domains say of an archer stands in his own rows. */
export const IN_ROWS: readonly string[] = [
  'results',
  'beursault',
  'zedazire',
  'registration',
  'participants',
  'runArchery',
] satisfies (keyof Api)[]

/**
 * Has the web register an archer again whom it has deleted, under his id and with all that he had shot here. He gets his
 * place if nobody else has got it meanwhile, and the registrations are open.
 */
export async function bringBack(
  { db, remote, line }: Collaborators,
  { id: competition, code }: LinkedCompetition,
  archer: NonNullable<Subject['archer']>,
) {
  const { pairs } = await pairsFor(db, archer)
  const { ModulesParameters: opposed, ...tables } = renewProvisional(archer, pairs)
  const rows = []
  for (const [table, own] of Object.entries(tables)) {
    const keys = (await tableColumns(db, table)).filter(({ key }) => key).map(({ name }) => name)
    for (const row of own) {
      const isKey = ([name]: [string, unknown]) => keys.includes(name)
      const columns = Object.entries({ ...row, ...('QuTarget' in row && NO_PLACE) })
      const [pk, set] = [columns.filter(isKey), columns.filter((column) => !isKey(column))].map(Object.fromEntries)
      rows.push({ table, pk, set })
    }
  }
  const path = `/app/sync/tournaments/${encodeURIComponent(code)}/rows`
  await dataOf(remote.request({ method: 'POST', path, body: { rows }, competition }))
  const ask = (call: Call) => line.call(call, { competition })
  if (opposed) {
    const [{ EnCode }] = tables.Entries as [EntriesRow]
    await ask(callOf('registration', 'setPublicationOptOut', competition, EnCode, { publicationOptOut: true }))
  }
  const [start] = (tables.Qualifications ?? []) as QualificationsRow[]
  if (!start?.QuTarget) return
  const { QuId, QuSession, QuTarget, QuLetter } = start
  await ask(
    callOf('registration', 'updateTargetAssignment', competition, QuId, { QuSession, QuTarget, QuLetter }),
  ).catch((error) => {
    if (!isRefused(error) && !isCoded(error, 'LOCKED')) throw error
  })
}
