import type { Database } from '../../db/database'
import { currentSqlDateTime } from '../../db/date-time'
import { takeIds } from '../../db/ids'
import { noneWhereMissing } from '../../db/missing'
import { rowOf } from '../../db/rows'
import { type SessionRow, type TournamentRow, ZERO_DATE } from '../../db/schema'
import { Tournament } from '../../db/schema/competition'
import { insertRows } from '../../db/statements'
import { fitRows } from '../../db/table-columns'
import { positive } from '../../numbers'
import type { RuleTemplate } from '../rules/rule-template'
import { placeStatements } from '../sessions/session-layout'
import { serializeIanseoValue } from '../settings/module-params'
import { replacePlaceholders, rowsOfTemplate, variablesOf } from './creation-rows'
import { CODES_LOCK, requireFreeCode } from './tournament-code'
import { clearTournament } from './tournament-deletion'
import { normalizePayload, type TournamentFields } from './tournament-fields'
import { refreshIanseoTournamentOptions } from './tournament-options'

/** What a competition is created from. */
export type CreationFields = TournamentFields & {
  /** The rows of its rule set; without a template it starts without rules. */
  ruleTemplate?: RuleTemplate
  /** The name and the size of its first session. */
  session_name?: string
  Session1Name?: string
  targets_per_session?: number
  archers_per_target?: number
}

/** What neither the organiser nor the rule set says: two distances of 36 arrows, by French rules. */
const DEFAULTS: Partial<TournamentRow> = {
  ToType: 3,
  ToIocCode: 'FRA',
  ToTimeZone: '+01:00',
  ToCountry: 'FRA',
  ToPrintLang: 'fr',
  ToNumSession: 1,
  ToLocRule: 'FRA',
  ToTypeName: 'Qualification',
  ToTypeSubRule: 'SetFRTAE-Valides',
  ToNumDist: 2,
  ToNumEnds: 12,
  ToMaxDistScore: 360,
  ToMaxFinIndScore: 150,
  ToMaxFinTeamScore: 240,
  ToCategory: 1,
  ToGolds: '10+X',
  ToGoldsChars: 'KL',
  ToXNine: 'X',
  ToXNineChars: 'K',
}

const REQUIRED = [
  'ToCode',
  'ToName',
  'ToWhenFrom',
  'ToWhenTo',
  'ToTimeZone',
  'ToCommitee',
  'ToComDescr',
  'ToLocRule',
  'ToTypeName',
] as const

/** The competition's own row. What its rule set says wins over what the organiser says. */
export function tournamentRow(fields: CreationFields, tournamentId: number): TournamentRow {
  const { meta, tournamentPatch = {} } = fields.ruleTemplate ?? {}
  const given = rowOf(Tournament, { ...DEFAULTS, ...normalizePayload(fields), ToId: tournamentId })
  const tournament: TournamentRow = {
    ...given,
    ...replacePlaceholders(tournamentPatch, variablesOf(given)),
    ToId: tournamentId,
  }
  return {
    ...tournament,
    ToNameShort: (tournament.ToNameShort || tournament.ToName).slice(0, 60),
    ToTypeSubRule: tournament.ToTypeSubRule || (meta?.tourRules ?? ''),
  }
}

/** By how many rows of each kind the rule set made, Ianseo tells what was added by hand. */
const COUNTED = [
  'Divisions',
  'Classes',
  'TournamentDistances',
  'DistanceInformation',
  'Events',
  'EventClass',
  'TargetFaces',
]

/** The rows of a new competition: its own, and by table those that its rule set makes. */
function rowsOfCompetition(fields: CreationFields, tournamentId: number) {
  const tournament = tournamentRow(fields, tournamentId)
  if (!fields.ruleTemplate) return { tournament, rules: {} }

  const rules = rowsOfTemplate(fields.ruleTemplate, tournament, {
    ...variablesOf(tournament),
    Session1Name: fields.Session1Name || fields.session_name || 'Qualification 1',
    SessionTargets: positive(fields.targets_per_session) ?? 20,
    SessionAthletes: positive(fields.archers_per_target) ?? 4,
  })
  const TourRulesCount = Object.fromEntries(COUNTED.map((table) => [table, rules[table]?.length ?? 0]))
  const ToOptions = serializeIanseoValue({ TourRulesCount, TargetsToHHt: false, UseApi: 0 })
  const ToNumSession = rules.Session?.length || tournament.ToNumSession
  return { tournament: { ...tournament, ToOptions, ToNumSession }, rules }
}

/** The id of a new competition. Nothing stays of what other programs may have left under it. */
export async function nextTournamentId(db: Database): Promise<number> {
  const tournamentId = await takeIds(db, 'Tournament')
  await clearTournament(db, tournamentId)
  return tournamentId
}

/** Creates a competition and answers its id. */
export const createTournament = (db: Database, fields: CreationFields): Promise<number> =>
  db.exclusive(async (db) => {
    const tournamentId = await nextTournamentId(db)
    const { tournament, rules } = rowsOfCompetition(fields, tournamentId)
    const missing = REQUIRED.find((column) => !tournament[column] || tournament[column] === ZERO_DATE)
    if (missing) throw new Error(`Missing required field: ${missing}`)
    await requireFreeCode(db, tournament.ToCode)

    const Tournament = [{ ...tournament, ToDbVersion: currentSqlDateTime() }]
    for (const [table, rows] of Object.entries({ Tournament, ...rules })) {
      await db.transaction(insertRows(table, await fitRows(db, table, rows)))
    }
    const sessions = ((rules.Session ?? []) as SessionRow[]).filter(({ SesType }) => SesType === 'Q')
    await db.transaction(sessions.flatMap(placeStatements))
    await refreshIanseoTournamentOptions(db, tournamentId)
    await db.execute('UPDATE Tournament SET ToCurrent = (ToId = ?)', [tournamentId]).catch(noneWhereMissing)
    return tournamentId
  }, CODES_LOCK)
