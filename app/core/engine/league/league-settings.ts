/*
 * Brings loosely typed league settings into one fixed shape, names what is wrong with them, and
 * derives points, leg codes and standings from them. Normalising and validating are two separate
 * paths over the same input: the first quietly drops or repairs what does not fit, so mistakes can
 * only be reported by validating the raw input. Both paths read numbers, lists and switches with
 * the same small helpers, so a leg counts as enabled in one exactly when it does in the other. The
 * functions keep no state between calls.
 */
import { groupBy } from '../../collections'
import { folded } from '../../db/folded'
import { codedError } from '../../errors'
import { integer } from '../../numbers'
import { type Fields, isRecord, recordOf } from '../../records'

/** A leg takes two of the eight distances of a competition. */
export const LEAGUE_MAX_STAGES = 4
/**
 * The place in this list is the order of the leg less one: leg 1 carries A and leg 4 carries D. A
 * higher LEAGUE_MAX_STAGES needs further letters here.
 */
const SUFFIXES = ['A', 'B', 'C', 'D']

/** What may separate teams with equal points, added up over the legs. */
export const TIE_BREAK_CRITERIA = [
  'match_points_total',
  'match_points_diff',
  'qualification_score_total',
  'match_wins_total',
] as const
export type TieBreakCriterion = (typeof TIE_BREAK_CRITERIA)[number]
const MOST_CRITERIA = 3

const isCriterion = (value: unknown): value is TieBreakCriterion => TIE_BREAK_CRITERIA.some((known) => known === value)

export interface GridEntry {
  rank: number
  points: number
}

export interface CategoryGrids {
  qualificationPointsGrid: GridEntry[]
  /** By the place in the matches. */
  bracketPointsGrid: GridEntry[]
}

export interface LeagueStage {
  /** Leg N fills the distances 2N - 1 and 2N of the master's archers, each of whom stands for a team. */
  order: number
  /** Its competition, 0 while none is chosen. */
  tournamentId: number
  label: string
  enabled: boolean
  /**
   * Starts as 'linked', or as 'missing' where no competition carries the code of the leg; a sync
   * turns it into 'synced', or into 'warning' when teams were left unmatched.
   */
  status: string
  /**
   * Null until the first sync. While it is null for all legs, the league store takes any score in
   * the master for one that somebody shot.
   */
  lastSyncAt: string | null
  lastSyncMatched: number
  lastSyncUnmatched: number
  /** Not all matches were shot then, and the place in the qualification stands in for that of the matches. */
  isProvisional: boolean
}

export interface LeagueSettings {
  leagueName: string
  masterCode: string
  stages: LeagueStage[]
  /**
   * By category, trimmed and in upper case.
   */
  categoryPointSettings: Record<string, CategoryGrids>
  tieBreakCriteria: TieBreakCriterion[]
  /** The master's entry for teams of legs that were matched by hand. */
  manualMappings: Record<string, number>
}

const textIn = (value: unknown) => String(value ?? '').trim()
const listIn = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
/**
 * Negative and unreadable values become 0, which stands for "none chosen" wherever an id is read.
 */
const positiveIn = (value: unknown) => Math.max(0, integer(value) ?? 0)

/**
 * A leg that says nothing about it is enabled; only an explicit false, the text 'false' or a true
 * `disabled` turns it off.
 */
const isEnabled = ({ enabled, disabled }: Fields) => enabled !== false && enabled !== 'false' && disabled !== true

const isOrder = (order: number | undefined) => order !== undefined && order >= 1 && order <= LEAGUE_MAX_STAGES

function stageOf(given: unknown, index: number): LeagueStage {
  const stage = recordOf(given)
  // Without a readable order a leg takes its place in the list, so the third becomes leg 3. An
  // order out of range is kept here, for normalizeLeagueSettings to drop.
  const order = integer(stage.order) ?? index + 1
  return {
    order,
    tournamentId: positiveIn(stage.tournamentId),
    label: textIn(stage.label || stage.name) || `Manche ${order || index + 1}`,
    enabled: isEnabled(stage),
    status: textIn(stage.status) || 'linked',
    lastSyncAt: stage.lastSyncAt ? String(stage.lastSyncAt) : null,
    lastSyncMatched: Number(stage.lastSyncMatched) || 0,
    lastSyncUnmatched: Number(stage.lastSyncUnmatched) || 0,
    isProvisional: stage.isProvisional === true,
  }
}

const gridOf = (given: unknown): GridEntry[] =>
  listIn(given)
    .map(recordOf)
    .flatMap(({ rank, points }) => {
      // Missing points become -1 so that they can be told from a real 0: { rank: 4, points: 0 }
      // stays, while { rank: 4 } is left out.
      const entry = { rank: integer(rank) ?? 0, points: integer(points) ?? -1 }
      return entry.rank > 0 && entry.points >= 0 ? [entry] : []
    })
    .sort((a, b) => a.rank - b.rank)

/** The settings as they are stored, whatever is given. */
export function normalizeLeagueSettings(given: unknown): LeagueSettings {
  const { leagueName, masterCode, stages, categoryPointSettings, tieBreakCriteria, manualMappings } = recordOf(given)
  // Keys that differ only in case or outer spaces fall together, and the last one wins: of "s1cl"
  // and "S1CL " the grids of the second remain.
  const categories = Object.entries(recordOf(categoryPointSettings)).flatMap(([key, grids]) => {
    const { qualificationPointsGrid, bracketPointsGrid } = recordOf(grids)
    const category = {
      qualificationPointsGrid: gridOf(qualificationPointsGrid),
      bracketPointsGrid: gridOf(bracketPointsGrid),
    }
    return key.trim() ? [[key.trim().toUpperCase(), category] as const] : []
  })
  // Legs with an order outside 1 to 4 are dropped, but two legs of the same order both stay, as
  // only validation objects to them. Of the criteria the first three known ones are kept, without
  // repeats and in the given order, since that order is their priority.
  return {
    leagueName: textIn(leagueName),
    masterCode: textIn(masterCode),
    stages: listIn(stages)
      .map(stageOf)
      .filter(({ order }) => isOrder(order))
      .sort((a, b) => a.order - b.order || a.tournamentId - b.tournamentId),
    categoryPointSettings: Object.fromEntries(categories),
    tieBreakCriteria: [...new Set(listIn(tieBreakCriteria).map(textIn).filter(isCriterion))].slice(0, MOST_CRITERIA),
    manualMappings: (isRecord(manualMappings) && !Array.isArray(manualMappings) ? manualMappings : {}) as Record<
      string,
      number
    >,
  }
}

export interface LeagueIssue {
  code: string
  messageKey: string
  fallback: string
  vars: Fields
}

/**
 * Each key is the code of an issue and the end of its message key. The names in braces must be
 * among the vars that the issue is raised with. The 3 in the text on criteria is written out, so
 * it has to change along with MOST_CRITERIA.
 */
const TEXTS = {
  masterTournamentRequired: 'Select a master tournament first.',
  enabledStageRequired: 'Add at least one enabled manche tournament.',
  stageOrderInvalid: 'Manche order must be between 1 and {max}.',
  stageTournamentRequired: 'Every enabled manche needs a tournament.',
  duplicateStageOrder: 'Enabled manches cannot share the same order.',
  duplicateStageTournament: 'Enabled manches cannot use the same tournament twice.',
  categoryPointsRequired: 'Configure at least one category point grid.',
  tooManyTieBreakCriteria: 'A league can use up to 3 ordered tie-break criteria.',
  unknownTieBreakCriterion: 'Unknown tie-break criterion: {value}',
}

const issue = (code: keyof typeof TEXTS, vars: Fields = {}): LeagueIssue => ({
  code,
  messageKey: `league.validation.${code}`,
  fallback: TEXTS[code],
  vars,
})

/**
 * What is left undefined is demanded; only an explicit false waives it.
 */
interface Requirements {
  masterTournamentId?: number | null
  requireMasterTournament?: boolean
  requireEnabledStage?: boolean
}

function* stageIssues(stages: readonly Fields[]) {
  const orders = new Set<number>()
  const tournaments = new Set<number>()
  for (const [index, stage] of stages.entries()) {
    const order = integer(stage.order)
    // Checked before disabled legs are skipped, so a wrong order is reported for them too. The
    // index in the vars keeps two such legs apart when equal issues are merged.
    if (!isOrder(order)) yield issue('stageOrderInvalid', { index: index + 1, max: LEAGUE_MAX_STAGES })
    if (!isEnabled(stage)) continue
    const tournamentId = positiveIn(stage.tournamentId)
    if (!tournamentId) yield issue('stageTournamentRequired', { order: order ?? index + 1 })
    if (isOrder(order) && orders.has(order!)) yield issue('duplicateStageOrder', { order })
    if (tournamentId && tournaments.has(tournamentId)) yield issue('duplicateStageTournament', { tournamentId })
    // Remembered only after the checks, so the first leg with an order passes and the later ones
    // are reported. Wrong orders and missing competitions are not remembered, as they have their
    // own issues.
    if (isOrder(order)) orders.add(order!)
    if (tournamentId) tournaments.add(tournamentId)
  }
}

function* findIssues(
  given: Fields,
  { masterTournamentId, requireMasterTournament, requireEnabledStage }: Requirements,
) {
  const stages = listIn(given.stages).map(recordOf)
  if (requireMasterTournament !== false && !positiveIn(masterTournamentId)) yield issue('masterTournamentRequired')
  // One leg that is both enabled and linked is enough; stageIssues then reports the enabled ones
  // without a competition one by one.
  const isReady = stages.some((stage) => isEnabled(stage) && positiveIn(stage.tournamentId))
  if (requireEnabledStage !== false && !isReady) yield issue('enabledStageRequired')
  yield* stageIssues(stages)
  if (!Object.keys(recordOf(given.categoryPointSettings)).length) yield issue('categoryPointsRequired')
  const criteria = listIn(given.tieBreakCriteria)
  if (criteria.length > MOST_CRITERIA) yield issue('tooManyTieBreakCriteria')
  for (const value of criteria) if (!isCriterion(value)) yield issue('unknownTieBreakCriterion', { value })
}

/** What is wrong with settings as they are given. */
export function validateLeagueSettings(given: unknown, requirements: Requirements = {}): LeagueIssue[] {
  const found = [...findIssues(recordOf(given), requirements)]
  // Issues with the same code and vars become one: three enabled legs of order 2 raise
  // duplicateStageOrder twice, and the caller sees it once.
  return [...new Map(found.map((one) => [`${one.code} ${JSON.stringify(one.vars)}`, one])).values()]
}

/**
 * Puts the vars into the text, so { max: 4 } gives "between 1 and 4". A name without a value
 * leaves nothing behind.
 */
const filled = ({ fallback, vars }: LeagueIssue) =>
  fallback.replace(/\{(\w+)\}/g, (_, name: string) => String(vars[name] ?? ''))

export const leagueValidationError = (issues: readonly LeagueIssue[]) =>
  Object.assign(codedError('LEAGUE_INVALID', issues.map(filled).join(' '), { status: 400, leagueIssues: issues }), {
    name: 'LeagueValidationError',
  })

/**
 * Normalises first, so raw settings may be passed as well as stored ones. Enabled legs without a
 * competition are left out.
 */
export const getEnabledLeagueStages = (settings: unknown) =>
  normalizeLeagueSettings(settings).stages.filter(({ enabled, tournamentId }) => enabled && tournamentId > 0)

/**
 * Ranks beyond the grid earn 0. If a rank stands in the grid twice, the first entry counts.
 */
export const resolvePointsForRank = (grid: readonly GridEntry[], rank: number) =>
  grid.find((entry) => entry.rank === Math.trunc(rank))?.points ?? 0

/**
 * Missing, zero or unreadable numbers mean three legs; others are held between 1 and 4, so 9 gives
 * A to D and -2 gives A alone.
 */
export const generateLeagueSuffixes = (legs: unknown) =>
  SUFFIXES.slice(0, Math.min(LEAGUE_MAX_STAGES, Math.max(1, Math.trunc(Number(legs) || 3))))

export const generateLegCode = (masterCode: string, suffix: string) => masterCode.trim() + suffix

export const normalizeTeamName = (name: unknown) => folded(String(name ?? '')).replace(/\s+/g, ' ')

interface RankedTeam {
  categoryKey: string
  teamName: string
  rank: number
}

const { compare } = new Intl.Collator('fr', { numeric: true })

/** The standings by category; whoever has no rank yet stands last. */
export function buildLeagueStandingsGroups<Team extends RankedTeam>(teams: readonly Team[]) {
  // A rank of 0 means unranked, and would come first if it were sorted as it is.
  const ranked = ({ rank }: Team) => (rank > 0 ? rank : Number.MAX_SAFE_INTEGER)
  // Teams level in rank follow by name, with numbers compared as numbers: "Lyon 2" stands before
  // "Lyon 10". The rows are sorted as copies, so the given list keeps its order.
  return [...groupBy(teams, ({ categoryKey }) => categoryKey.trim().toUpperCase() || 'UNKNOWN')]
    .map(([categoryKey, rows]) => ({
      categoryKey,
      label: categoryKey,
      rows: rows.toSorted(
        (a, b) => ranked(a) - ranked(b) || compare(normalizeTeamName(a.teamName), normalizeTeamName(b.teamName)),
      ),
    }))
    .sort((a, b) => compare(a.categoryKey, b.categoryKey))
}
