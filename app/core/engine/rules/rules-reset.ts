/*
 * Replaces the rules of a competition with those of a template, or only reports what that would
 * mean. Both ways go through the same report of scores, shot matches and categories that the
 * template lacks. A real reset refuses when anything has been scored; otherwise it deletes the
 * rows in the emptied tables, updates the format on the competition's own row, inserts the
 * template's rows and refreshes the options. That order matters, as deleting later would take the
 * new rows along.
 */
import type { Database } from '../../db/database'
import { deleteFound } from '../../db/deletion'
import { noneWhereMissing } from '../../db/missing'
import { deleteRows, insertRows, updateRows } from '../../db/statements'
import { fitRows } from '../../db/table-columns'
import { badRequest, codedError } from '../../errors'
import { isRecord } from '../../records'
import { recomputeAfter } from '../ranking/qualification-ranking.store'
import { addDistances } from '../sessions/session-rows'
import { replacePlaceholders, rowsOfTemplate, variablesOf } from '../tournaments/creation-rows'
import { requireTournament, type TournamentDetails } from '../tournaments/tournament-details'
import { refreshIanseoTournamentOptions } from '../tournaments/tournament-options'
import { tournamentColumns } from '../tournaments/tournament-references'
import { countShotMatches } from './event-rows'
import type { RuleTemplate } from './rule-template'

/** What a rule set makes, then what was built on its events. */
const EMPTIED = [
  ...['Divisions', 'Classes', 'SubClass', 'Events', 'EventClass', 'TournamentDistances', 'TargetFaces', 'Eliminations'],
  ...['RoundRobinLevel', 'RoundRobinGroup', 'RoundRobinGrids'],
  ...['Finals', 'TeamFinals', 'FinSchedule', 'FinWarmup', 'Individuals', 'Teams', 'TeamComponent', 'TeamFinComponent'],
]

/** These stay as the organiser has them. */
const KEPT = [
  'Session',
  'Sessions',
  'DistanceInformation',
  'ModulesParameters',
  'RoundRobinParticipants',
  'RoundRobinMatches',
]

/** What the set decides of the competition's own row. */
const FORMAT = [
  ...['ToCategory', 'ToNumDist', 'ToNumEnds', 'ToMaxDistScore', 'ToMaxFinIndScore', 'ToMaxFinTeamScore', 'ToElabTeam'],
  ...['ToElimination', 'ToGolds', 'ToGoldsChars', 'ToXNine', 'ToXNineChars', 'ToTieBreaker3', 'ToTieBreaker3Chars'],
  'ToDouble',
]

/** What of a qualification has been entered, by the tables that hold it. */
const SCORES = [
  'Entries JOIN Qualifications ON QuId = EnId WHERE EnTournament = ? AND (QuScore > 0 OR QuHits > 0)',
  'RunArcheryRank WHERE RarTournament = ? AND (RarDateTimeStart > 0 OR RarDateTimeFinish > 0 OR RarTimeTotal > 0)',
]

/**
 * Adds up the rows that hold a result over all the sources in SCORES. A source that yields no row
 * adds 0.
 */
async function countScores(db: Database, tournamentId: number) {
  let scores = 0
  for (const from of SCORES) {
    const sql = `SELECT COUNT(*) AS scores FROM ${from}`
    const [row] = await db.query<{ scores: number }>(sql, [tournamentId]).catch(noneWhereMissing)
    scores += row?.scores ?? 0
  }
  return scores
}

/** What a reset would do, and what stands in its way. */
async function report(db: Database, tournamentId: number, { tables }: RuleTemplate) {
  // Each pair of division and class is read once, however many entries share it.
  const categories = await db.query<{ EnDivision: string; EnClass: string }>(
    'SELECT DISTINCT EnDivision, EnClass FROM Entries WHERE EnTournament = ?',
    [tournamentId],
  )
  // A table that the template leaves out counts as empty, so without Divisions every category is
  // unknown.
  const { Divisions = [], Classes = [], Events = [] } = tables
  // Division and class are looked up separately; whether the template lets them go together in an
  // event is not checked.
  const isKnown = ({ EnDivision, EnClass }: (typeof categories)[number]) =>
    Divisions.some(({ DivId }) => DivId === EnDivision) && Classes.some(({ ClId }) => ClId === EnClass)
  // Unknown categories are only reported, as joined codes such as "AB" for division A and class B.
  // They do not stop a reset, while scores and matches do.
  return {
    scores: await countScores(db, tournamentId),
    matches: await countShotMatches(db, tournamentId),
    unknownCategories: categories
      .filter((category) => !isKnown(category))
      .map(({ EnDivision, EnClass }) => (EnDivision + EnClass).trim()),
    events: Events.length,
    divisions: Divisions.length,
    classes: Classes.length,
  }
}

async function replaceRules(
  db: Database,
  stored: TournamentDetails,
  { tables, tournamentPatch = {}, meta }: RuleTemplate,
) {
  // Placeholders are filled from the competition as it stood before the reset.
  const decided = Object.entries(replacePlaceholders(tournamentPatch, variablesOf(stored)))
  // Only columns in FORMAT get through, so a template cannot change other columns of the
  // competition through its patch.
  const [patch = {}] = await fitRows(db, 'Tournament', [
    Object.fromEntries(decided.filter(([column]) => FORMAT.includes(column))),
  ])
  // Every name in EMPTIED needs an entry in tournamentColumns, which tells the column that limits
  // the deletion to this competition.
  for (const table of EMPTIED) {
    await deleteFound(db, deleteRows(table, { [tournamentColumns.get(table)!]: stored.ToId }))
  }
  // Tables in KEPT are skipped even if the template brings rows for them, since their present rows
  // were not deleted.
  const created = Object.fromEntries(Object.entries(tables).filter(([table]) => !KEPT.includes(table)))
  // The patch is laid over the stored row, so that the new rows are made from the new format, such
  // as a changed ToNumDist.
  const rows = rowsOfTemplate({ tables: created as typeof tables, tournamentPatch, meta }, { ...stored, ...patch })
  // An empty patch would leave the update without columns, so it is left out. Without a ToNumDist
  // in the patch, addDistances gets 0.
  await db.transaction([
    ...(Object.keys(patch).length ? [updateRows('Tournament', patch, { ToId: stored.ToId })] : []),
    ...(await addDistances(db, stored.ToId, Number(patch.ToNumDist ?? 0))),
  ])
  for (const [table, list] of Object.entries(rows)) {
    await db.transaction(insertRows(table, await fitRows(db, table, list)))
  }
  await refreshIanseoTournamentOptions(db, stored.ToId)
}

export interface ResetRequest {
  ruleTemplate?: RuleTemplate
  /** Tells what a reset would do, and writes nothing. */
  preview?: boolean
}

/** Makes a competition's rules those of a set again, as long as nobody has shot. */
export function resetToTemplate(db: Database, tournamentId: number, { ruleTemplate, preview }: ResetRequest) {
  if (!isRecord(ruleTemplate?.tables)) throw badRequest('A rule template is required')
  // A preview needs no recomputation because it changes nothing, and it answers even when scores
  // exist.
  if (preview) {
    return db.exclusive(async (db) => {
      await requireTournament(db, tournamentId)
      return report(db, tournamentId, ruleTemplate)
    })
  }
  return recomputeAfter(db, tournamentId, async (db) => {
    const tournament = await requireTournament(db, tournamentId)
    // Counted anew inside the same callback that writes, because scores may have come in since a
    // preview.
    const found = await report(db, tournamentId, ruleTemplate)
    if (found.scores || found.matches) {
      throw codedError('RULES_IN_USE', 'Scores have been entered: the rules can no longer be reset.', { status: 409 })
    }
    await replaceRules(db, tournament, ruleTemplate)
    return { ...found, ok: true }
  })
}
