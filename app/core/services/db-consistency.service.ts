import { sum } from '../collections'
import type { Database } from '../db/database'
import { messageOf } from '../errors'
import { RELATION_CHECKS, type RelationCheck } from './relation-checks'

/** How many rows a report shows of each kind. */
const SAMPLE_LIMIT = 10

interface ForeignKeyRow {
  table: string
  rowid: number
  parent: string
  fkid: number
}

type Checked = Pick<RelationCheck, 'id' | 'type' | 'label'> & {
  status: 'ok' | 'skipped'
  count: number
  samples: object[]
  message?: string
}

const skipped = ({ id, type, label }: RelationCheck, message: string): Checked => ({
  id,
  type,
  label,
  status: 'skipped',
  count: 0,
  samples: [],
  message,
})

async function check(client: Pick<Database, 'query'>, relation: RelationCheck): Promise<Checked> {
  const { id, type, label, child, considered, parent, matches, parentKey, sample } = relation
  const broken = `FROM ${child} LEFT JOIN ${parent} ON ${matches} WHERE ${considered} AND ${parentKey} IS NULL`
  try {
    const [found] = await client.query<{ count: number }>(`SELECT COUNT(*) AS count ${broken}`)
    const count = found?.count ?? 0
    const samples = count ? await client.query<object>(`SELECT ${sample} ${broken} LIMIT ${SAMPLE_LIMIT}`) : []
    return { id, type, label, status: 'ok', count, samples }
  } catch (error) {
    return skipped(relation, messageOf(error))
  }
}

function reportOf(checks: Checked[], broken: readonly ForeignKeyRow[], start: number) {
  const countOf = (type: RelationCheck['type']) =>
    sum(checks.filter((checked) => checked.type === type).map(({ count }) => count))
  const [orphanCount, brokenRelationCount] = [countOf('orphan'), countOf('broken_relation') + broken.length]
  const issueCount = orphanCount + brokenRelationCount
  const skippedChecks = checks.filter(({ status }) => status === 'skipped').length
  return {
    ok: issueCount === 0,
    readOnly: true as const,
    generatedAt: new Date().toISOString(),
    durationMs: Math.round(performance.now() - start),
    summary: {
      status: issueCount ? 'issues' : 'clean',
      issueCount,
      orphanCount,
      brokenRelationCount,
      checkedRelations: checks.length - skippedChecks,
      skippedChecks,
    },
    foreignKeys: {
      count: broken.length,
      issues: broken
        .slice(0, SAMPLE_LIMIT)
        .map(({ table, rowid, parent, fkid }) => ({ table, rowid, parent, foreignKeyId: fkid })),
    },
    checks,
  }
}
export type ConsistencyReport = ReturnType<typeof reportOf>

/** Tells which rows of the desktop's database have lost whom they belong to or name. Nothing is changed. */
export const createDbConsistencyService = ({ sqliteClient }: { sqliteClient: Pick<Database, 'query'> | null }) => ({
  async runCheck(): Promise<ConsistencyReport> {
    const start = performance.now()
    if (!sqliteClient) {
      const message = 'SQLite client unavailable in this runtime.'
      const report = reportOf(
        RELATION_CHECKS.map((relation) => skipped(relation, message)),
        [],
        start,
      )
      return { ...report, ok: false, summary: { ...report.summary, status: 'unsupported' } }
    }
    const broken = await sqliteClient.query<ForeignKeyRow>('PRAGMA foreign_key_check').catch(() => [])
    const checks: Checked[] = []
    for (const relation of RELATION_CHECKS) checks.push(await check(sqliteClient, relation))
    return reportOf(checks, broken, start)
  },
})
export type DbConsistencyService = ReturnType<typeof createDbConsistencyService>
