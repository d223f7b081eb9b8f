/*
 * Keeps a league in a master competition, where each entry stands for a team and each leg fills
 * two of the eight distances. A sync reads the teams of the legs, matches them with the master's
 * entries, writes their points and sums, and then stores the settings with the outcome of each
 * leg. Settings and hand-made matches lie under separate keys of the master. Writing methods check
 * the request first and then read the stored state again under the ranking lock, because legs that
 * have gone are found by comparing the new settings with it. Points are not overwritten once
 * somebody has shot in the master itself.
 */
import { groupBy, sum } from '../../collections'
import { dayOf } from '../../days'
import type { Database, Statement } from '../../db/database'
import type { TournamentRow } from '../../db/schema'
import { type RowValues, updateRows } from '../../db/statements'
import { badRequest, codedError, notFound } from '../../errors'
import { integer } from '../../numbers'
import type { Fields } from '../../records'
import { storedName } from '../names'
import { rankingLock, recomputeAfter, recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { parametersOf } from '../settings/parameters'
import {
  buildLeagueStandingsGroups,
  generateLeagueSuffixes,
  generateLegCode,
  getEnabledLeagueStages,
  LEAGUE_MAX_STAGES,
  type LeagueSettings,
  type LeagueStage,
  leagueValidationError,
  normalizeLeagueSettings,
  validateLeagueSettings,
} from './league-settings'
import { followLegs } from './leg-history'
import { type MatchedTeam, matchLegTeams, readLegTeams } from './leg-teams'

const SETTINGS = 'league.settings'
/**
 * Kept apart from the settings, so that saving or replacing those leaves the matches made by hand
 * alone.
 */
const MAPPINGS = 'league.mappings'

type Competition = Pick<TournamentRow, 'ToId' | 'ToCode'>

/** What the caller may do with competitions; on the desktop that is everything. */
interface LeagueAccess {
  /**
   * The competitions that may serve as legs; requireOpen refuses all others.
   */
  listOpen: () => Promise<Competition[]>
  mayChange: (tournamentId: number) => Promise<boolean>
}

const everything = (db: Database): LeagueAccess => ({
  listOpen: () => db.query<Competition>('SELECT ToId, ToCode FROM Tournament'),
  mayChange: async () => true,
})

const parameters = (db: Database, masterId: number) => parametersOf(db, 'marwen', masterId, JSON.stringify)

async function readParameters(db: Database, masterId: number) {
  const { map } = await parameters(db, masterId).read()
  const mappings = map<Record<string, number>>(MAPPINGS)
  // Normalised on reading too, so callers can rely on the shape. The matches come from their own
  // key and replace whatever the settings hold under that name.
  return { settings: { ...normalizeLeagueSettings(map(SETTINGS)), manualMappings: mappings }, mappings }
}

/** The settings as stored: teams that were matched by hand stand beside them. */
const settingsRow = (db: Database, masterId: number, settings: LeagueSettings) =>
  parameters(db, masterId).set(SETTINGS, { ...settings, manualMappings: {} })

/** Stores settings. Points of a competition that is no leg any more go, unless somebody has shot in the master. */
const storeSettings = (db: Database, masterId: number, given: LeagueSettings) =>
  db.exclusive(async (db) => {
    // Read inside the exclusive section: what was stored a moment earlier could already miss a leg
    // that another save has added.
    const { settings: stored } = await readParameters(db, masterId)
    const { settings, left } = followLegs(given, stored)
    // The check for scores that were shot is made against the stored legs, since their lastSyncAt
    // tells whether the league itself has written points.
    const isCleared = left.length > 0 && !(await hasOwnScores(db, masterId, stored))
    // Points and settings go together in one transaction. Otherwise a failure in between could
    // leave points of a leg that the settings no longer know, and the next save would not find it
    // among those that left.
    await db.transaction([
      ...(isCleared ? pointStatements(masterId, left.map(withoutTeams), getEnabledLeagueStages(settings)) : []),
      settingsRow(db, masterId, settings),
    ])
    // Clearing a leg changes the sums, so the ranks that rest on them have to follow.
    if (isCleared) await recomputeQualificationRanking(db, masterId)
    return settings
  }, rankingLock(masterId))

async function requireCompetition(db: Database, masterId: number) {
  const [tournament] = await db.query('SELECT ToId FROM Tournament WHERE ToId = ?', [masterId])
  if (!tournament) throw notFound('Tournament not found')
}

/**
 * The numbers of the distances, 1 to 8: two for each of the four legs.
 */
const SERIES = Array.from({ length: 2 * LEAGUE_MAX_STAGES }, (_, index) => index + 1)

/**
 * Lets a column be picked by a computed number without losing its type.
 */
type SeriesColumn = `QuD${number}Score`
interface StoredTeam extends Record<SeriesColumn, number> {
  QuId: number
  EnId: number
  EnCtrlCode: string
  EnFirstName: string
  EnName: string
  EnDivision: string
  EnClass: string
  CoCode: string | null
  CoName: string | null
  CoNameComplete: string | null
  QuScore: number
  QuGold: number
  QuXnine: number
  QuTieBreaker3: number
  /**
   * 0 while the entry has no rank.
   */
  QuClRank: number
}

/** The registration desk keeps an archer's birthday where a league may have the category of a team. */
const categoryOf = ({ EnCtrlCode, EnClass, EnDivision }: StoredTeam) => {
  const code = EnCtrlCode.trim()
  // The team's own code comes first. Where it is empty or a date, class and division stand in, in
  // that order: class "S1" and division "CL" give "S1CL".
  return (code && !dayOf(code) ? code : EnClass.trim() + EnDivision.trim()).toUpperCase()
}

async function readMasterTeams(db: Database, masterId: number) {
  // The left join keeps entries without a club, whose club columns are then null.
  const rows = await db.query<StoredTeam>(
    `SELECT QuId, EnId, EnCtrlCode, EnFirstName, EnName, EnDivision, EnClass, CoCode, CoName, CoNameComplete, QuScore,
       QuGold, QuXnine, QuTieBreaker3, QuClRank, ${SERIES.map((series) => `QuD${series}Score`).join(', ')}
     FROM Entries JOIN Qualifications ON QuId = EnId
       LEFT JOIN Countries ON CoId = EnCountry AND CoTournament = EnTournament
     WHERE EnTournament = ? ORDER BY EnId`,
    [masterId],
  )
  // The general ranking does not know the third criterion: it tells apart whom that leaves level.
  const level = groupBy(rows, ({ EnDivision, EnClass, QuClRank }) => `${EnDivision}|${EnClass}|${QuClRank}`)
  // Moves a team down by the number of level teams with a better third criterion. Three teams at
  // rank 2 with 9, 5 and 5 come out as 2, 3 and 3, so those still level share a rank.
  const rankOf = (row: StoredTeam) => {
    const others = level.get(`${row.EnDivision}|${row.EnClass}|${row.QuClRank}`)!
    const better = others.filter(({ QuTieBreaker3 }) => QuTieBreaker3 > row.QuTieBreaker3)
    // A rank of 0 is returned as it is, so that unranked teams are not given one by this count.
    return row.QuClRank && row.QuClRank + better.length
  }
  // The sort looks at the category alone and is stable, so within one the teams keep the order of
  // their entry ids.
  return rows
    .map((row) => ({
      qualificationId: row.QuId,
      entryId: row.EnId,
      categoryKey: categoryOf(row),
      teamName: storedName(row.EnFirstName, row.EnName) || row.CoNameComplete?.trim() || row.CoName?.trim() || '',
      coCode: row.CoCode?.trim().toUpperCase() ?? '',
      total: row.QuScore,
      tieBreak: { level1: row.QuGold, level2: row.QuXnine, level3: row.QuTieBreaker3 },
      rank: rankOf(row),
      stages: Object.fromEntries(
        Array.from({ length: LEAGUE_MAX_STAGES }, (_, index) => {
          // Leg 2 has index 1, and so reads distance 3 for the qualification and distance 4 for
          // the matches. This must agree with `both`, by which the points are written.
          const qualificationPoints = row[`QuD${2 * index + 1}Score`]!
          const bracketPoints = row[`QuD${2 * index + 2}Score`]!
          return [index + 1, { qualificationPoints, bracketPoints, total: qualificationPoints + bracketPoints }]
        }),
      ) as Record<number, { qualificationPoints: number; bracketPoints: number; total: number }>,
    }))
    .sort((a, b) => (a.categoryKey < b.categoryKey ? -1 : Number(a.categoryKey > b.categoryKey)))
}
export type MasterTeam = Awaited<ReturnType<typeof readMasterTeams>>[number]

/** Whether somebody has shot there: what a league writes comes without arrows, hits and status. */
async function hasOwnScores(db: Database, masterId: number, { stages }: LeagueSettings) {
  const arrows = SERIES.flatMap((series) => [
    `QuD${series}Hits <> 0`,
    `QuD${series}Status <> 0`,
    `TRIM(QuD${series}Arrowstring) <> ''`,
  ])
  // Before the first sync no score can come from the league, so any QuScore counts as shot.
  // Afterwards the league's own sums fill that column, and only arrows, hits and statuses tell.
  const isNew = stages.every(({ lastSyncAt }) => !lastSyncAt)
  const [shot] = await db.query(
    `SELECT QuId FROM Qualifications JOIN Entries ON EnId = QuId
     WHERE EnTournament = ? AND (QuHits <> 0 OR QuIrmType <> 0 OR ${arrows.join(' OR ')}${isNew ? ' OR QuScore <> 0' : ''})
     LIMIT 1`,
    [masterId],
  )
  return shot !== undefined
}

/**
 * The qualification of a leg goes to the odd distance and its matches to the even one: leg 3 has 5
 * and 6.
 */
const both = (order: number) => [2 * order - 1, 2 * order]
/**
 * Status has to stay last: all six are cleared for a leg, but only the first five are summed up
 * for the whole competition.
 */
const COLUMNS = ['Score', 'Hits', 'Gold', 'Xnine', 'TieBreaker3', 'Status']

const withoutTeams = ({ order }: { order: number }) => ({ order, matched: [] })

/** The points of the legs that were read, and the sums over all that count. */
function pointStatements(
  masterId: number,
  legs: readonly { order: number; matched: readonly MatchedTeam[] }[],
  enabled: readonly LeagueStage[],
): Statement[] {
  const ofMaster = 'WHERE QuId IN (SELECT EnId FROM Entries WHERE EnTournament = ?)'
  // Clears both distances for all entries of the master, so a team that is no longer matched does
  // not keep points from an earlier sync.
  const cleared = legs.flatMap(({ order }) =>
    both(order).flatMap((series) => COLUMNS.map((column) => `QuD${series}${column} = 0`)),
  )
  // Only enabled legs count. The points of a disabled one may stay in its distances, but they drop
  // out of the sums.
  const series = enabled.flatMap(({ order }) => both(order))
  // With legs 1 and 2 enabled this gives "QuScore = QuD1Score + QuD2Score + QuD3Score +
  // QuD4Score"; with none enabled it gives 0.
  const total = (column: string) => `Qu${column} = ${series.map((one) => `QuD${one}${column}`).join(' + ') || '0'}`
  // The order matters: first the clearing, then the points of each team, and the sums last, as
  // they read the columns that the others have just written.
  return [
    ...(cleared.length
      ? [{ sql: `UPDATE Qualifications SET ${cleared.join(', ')} ${ofMaster}`, params: [masterId] }]
      : []),
    ...legs.flatMap(({ order, matched }) =>
      matched.map((team) => {
        const [qualification, bracket] = both(order)
        // The tie-break values go to the distance of the matches alone. The sums add up both
        // distances, so writing them to each would count them twice.
        const points: RowValues = {
          [`QuD${qualification}Score`]: team.qualPoints,
          [`QuD${bracket}Score`]: team.bracketPoints,
          [`QuD${bracket}Gold`]: team.goldValue,
          [`QuD${bracket}Xnine`]: team.xnineValue,
          [`QuD${bracket}TieBreaker3`]: team.tieBreaker3Value,
        }
        return updateRows('Qualifications', points, { QuId: team.qualificationId })
      }),
    ),
    {
      sql: `UPDATE Qualifications SET ${COLUMNS.slice(0, 5).map(total).join(', ')}, QuTimestamp = CURRENT_TIMESTAMP ${ofMaster}`,
      params: [masterId],
    },
  ]
}

/** Competitions have no hyphens in their codes, but people write them. */
const codeOf = (typed: string) => typed.toUpperCase().replace(/[^A-Z0-9]/g, '')

interface SyncRequest {
  /** A preview. */
  dryRun?: boolean
  /** In place of the stored ones; stored together with the points. */
  settings?: Fields
}

interface LeagueRequest {
  leagueName?: string
  masterCode?: string
  numLegs?: number
  legNames?: string[]
  masterTournamentId?: number
}

/** Leagues: the points of club teams over several competitions, kept in one of their own. */
export function createLeagueStore(db: Database, access: LeagueAccess = everything(db)) {
  const read = async (masterId: number) => {
    await requireCompetition(db, masterId)
    // Settings and teams are read in one exclusive section, so that the standings belong to the
    // settings returned beside them.
    return db.exclusive(async (db) => {
      const { settings } = await readParameters(db, masterId)
      const teams = await readMasterTeams(db, masterId)
      return { masterTournamentId: masterId, settings, teams, standingsGroups: buildLeagueStandingsGroups(teams) }
    })
  }

  /** What the legs come to, without writing anything. */
  async function readLegs(db: Database, masterId: number, settings: LeagueSettings, stages: readonly LeagueStage[]) {
    // The matches are read from the store even when the request brings settings of its own, so
    // matches sent within those are not used.
    const { mappings } = await readParameters(db, masterId)
    const masterTeams = await readMasterTeams(db, masterId)
    const legs = []
    for (const { order, tournamentId, label } of stages) {
      const teams = await readLegTeams(db, tournamentId)
      const { matched, unmatched } = matchLegTeams(teams, masterTeams, { mappings, settings })
      // hasTeams tells a leg without any results from one whose teams merely found no match: only
      // the first keeps its old points.
      legs.push({ order, tournamentId, label, hasTeams: teams.length > 0, matched, unmatched })
    }
    return legs
  }

  async function requireOpen(stages: readonly LeagueStage[]) {
    const open = new Set((await access.listOpen()).map(({ ToId }) => ToId))
    // The first leg that the caller may not open refuses the whole request, and its label tells
    // which one it is.
    const closed = stages.find(({ tournamentId }) => !open.has(tournamentId))
    if (closed) throw codedError('LEG_CLOSED', 'errors.LEG_CLOSED', { status: 403, label: closed.label })
  }

  // The common path of both syncs. `choose` validates the settings and picks the legs; it gets
  // them raw as well, because normalising has already dropped what validation should report.
  async function synchronise(
    masterId: number,
    { dryRun = false, settings: given }: SyncRequest,
    choose: (settings: LeagueSettings, given: unknown) => LeagueStage[],
  ) {
    await requireCompetition(db, masterId)
    const { settings: stored } = await readParameters(db, masterId)
    const settings = given ? normalizeLeagueSettings(given) : stored
    const stages = choose(settings, given ?? stored)
    await requireOpen(stages)
    // Looks at all enabled legs, not just the chosen ones: a master that is its own leg would have
    // its results overwritten by the points made from them.
    if (settings.stages.some(({ enabled, tournamentId }) => enabled && tournamentId === masterId)) {
      throw codedError('LEAGUE_MASTER_IS_LEG', 'errors.LEAGUE_MASTER_IS_LEG', { status: 409 })
    }

    async function run(db: Database) {
      const legs = await readLegs(db, masterId, settings, stages)
      // A preview ends before the check for shot scores, so it also works on a master that may no
      // longer be written to.
      if (dryRun) return { legs, isWritten: false }
      // Read again, as the settings loaded before the lock may have changed by now.
      const { settings: before } = await readParameters(db, masterId)
      if (await hasOwnScores(db, masterId, before)) {
        throw codedError('LEAGUE_MASTER_SHOT', 'errors.LEAGUE_MASTER_SHOT', { status: 409 })
      }
      const followed = followLegs(settings, before)
      // A leg that has no results yet keeps the points that it had.
      const processed = legs.filter(({ hasTeams }) => hasTeams)
      // A leg that left its order to another one needs no clearing of its own when that order is
      // written in this run, which clears it anyway.
      const left = followed.left.filter(({ order }) => !processed.some((leg) => leg.order === order))
      const written = [...processed, ...left.map(withoutTeams)]
      if (written.length) {
        await db.transaction(pointStatements(masterId, written, getEnabledLeagueStages(settings)))
      }
      const lastSyncAt = new Date().toISOString()
      const synced = followed.settings.stages.map((stage) => {
        // Both order and competition have to agree. Legs that were not part of this run, as with a
        // sync of a single leg, keep their earlier outcome.
        const leg = legs.find(({ order, tournamentId }) => order === stage.order && tournamentId === stage.tournamentId)
        if (!leg) return stage
        const { matched, unmatched } = leg
        return {
          ...stage,
          lastSyncAt,
          lastSyncMatched: matched.length,
          lastSyncUnmatched: unmatched.length,
          status: unmatched.length ? 'warning' : 'synced',
          isProvisional: matched.some(({ isProvisional }) => isProvisional),
        }
      })
      // Stored after the points, so that a failure while writing those does not leave legs marked
      // as synced.
      await db.transaction([settingsRow(db, masterId, { ...settings, stages: synced })])
      // Clearing legs that have gone does not count as written; at least one leg must have had
      // teams.
      return { legs, isWritten: processed.length > 0 }
    }
    // A preview changes no ranks, so it only needs a steady view of the data; a real run goes
    // through recomputeAfter.
    const { legs, isWritten } = dryRun ? await db.exclusive(run) : await recomputeAfter(db, masterId, run)
    const matchedTeams = sum(legs.map(({ matched }) => matched.length))
    // Prepared rows are the matched teams in any case, while written ones are 0 for a preview.
    // With legs of 8 and 6 matched teams, a preview reports 14 prepared and 0 written.
    return {
      masterTournamentId: masterId,
      dryRun,
      stages: legs.map(({ hasTeams, ...leg }) => ({ ...leg, written: isWritten && hasTeams ? leg.matched.length : 0 })),
      summary: {
        stagesProcessed: legs.length,
        rowsPrepared: matchedTeams,
        rowsWritten: isWritten ? matchedTeams : 0,
        matchedTeams,
        unmatchedTeams: sum(legs.map(({ unmatched }) => unmatched.length)),
      },
    }
  }

  const requireValid = (masterId: number, given: unknown) => {
    // Takes the settings as given: once normalised, a leg of order 7 would be gone instead of
    // reported.
    const issues = validateLeagueSettings(given, { masterTournamentId: masterId })
    if (issues.length) throw leagueValidationError(issues)
  }

  return {
    getSettings: read,

    async saveSettings(masterId: number, given: Fields) {
      await requireCompetition(db, masterId)
      requireValid(masterId, given)
      await requireOpen(getEnabledLeagueStages(given))
      const settings = await storeSettings(db, masterId, normalizeLeagueSettings(given))
      // The settings row is stored without matches, so the answer takes them from their own key,
      // whatever the request held.
      const { mappings } = await readParameters(db, masterId)
      return { masterTournamentId: masterId, settings: { ...settings, manualMappings: mappings }, saved: true }
    },

    /** Turns the results of all legs into points. */
    syncQualification: (masterId: number, request: SyncRequest) =>
      synchronise(masterId, request, (settings, given) => {
        // All legs together need complete settings: any issue at all refuses the sync.
        requireValid(masterId, given)
        return getEnabledLeagueStages(settings)
      }),

    async syncLeg(masterId: number, order: number, request: SyncRequest) {
      if (order < 1 || order > LEAGUE_MAX_STAGES) throw badRequest('Invalid stage order')
      const report = await synchronise(masterId, request, (settings, given) => {
        // Only issues with the order matter for a single leg. It can thus be synced while another
        // leg still lacks its competition or no points are configured yet.
        const orders = validateLeagueSettings(given, { masterTournamentId: masterId }).filter(({ code }) =>
          ['stageOrderInvalid', 'duplicateStageOrder'].includes(code),
        )
        if (orders.length) throw leagueValidationError(orders)
        // An enabled leg without a competition is not among these either, and is refused like one
        // that does not exist.
        const stage = getEnabledLeagueStages(settings).find((stage) => stage.order === order)
        if (!stage) throw badRequest(`Manche order ${order} not found among enabled manches.`)
        return [stage]
      })
      return { ...report, stageOrder: order }
    },

    async getMappings(masterId: number) {
      await requireCompetition(db, masterId)
      return { masterTournamentId: masterId, mappings: (await readParameters(db, masterId)).mappings }
    },

    /** Matches teams of legs with entries of the master; an empty one takes the match back. */
    async saveMappings(masterId: number, { mappings: given }: { mappings: Fields }) {
      await requireCompetition(db, masterId)
      return db.exclusive(async (db) => {
        // Given matches are laid over the stored ones, and those not mentioned stay. Stored { a:
        // 12, b: 7 } with given { b: 0, c: 9 } becomes { a: 12, c: 9 }. Reading and storing share
        // one lock, so that two people matching at once do not undo each other's work.
        const merged = { ...(await readParameters(db, masterId)).mappings, ...given }
        const mappings = Object.fromEntries(
          Object.entries(merged).flatMap(([key, id]) => {
            const entry = integer(id)
            return entry && entry > 0 ? [[key, entry]] : []
          }),
        )
        // Only the matches are stored here; points and sums stay as they are until a sync is run.
        await db.transaction([parameters(db, masterId).set(MAPPINGS, mappings)])
        return { masterTournamentId: masterId, mappings, saved: true }
      }, rankingLock(masterId))
    },

    // Every format but "json" is answered as "csv". It is passed along as a label, and the data
    // are the same for both.
    exportStandings: async (masterId: number, { format }: { format?: string }) => ({
      ...(await read(masterId)),
      format: format?.toLowerCase() === 'json' ? 'json' : 'csv',
    }),

    /** Links competitions that carry the codes of a league; it makes none. */
    async createLeague({
      leagueName = '',
      masterCode = '',
      numLegs,
      legNames = [],
      masterTournamentId,
    }: LeagueRequest) {
      if (!masterCode.trim()) throw badRequest('masterCode is required')
      // Codes are compared by letters and digits alone. If two open competitions come down to the
      // same code, the later in the list is taken.
      const byCode = new Map((await access.listOpen()).map((competition) => [codeOf(competition.ToCode), competition]))
      const stages = generateLeagueSuffixes(numLegs).map((suffix, index) => {
        // A master code "ABC-24" gives "ABC-24B" for the second leg, which finds a competition
        // with the code "ABC24B".
        const code = generateLegCode(masterCode, suffix)
        const leg = byCode.get(codeOf(code))
        // A leg whose competition is not found is kept, with competition 0 and status 'missing',
        // so that it can be linked later.
        return {
          code: leg?.ToCode,
          stage: {
            order: index + 1,
            tournamentId: leg?.ToId ?? 0,
            label: legNames[index]?.trim() || `Manche ${suffix}`,
            enabled: true,
            status: leg ? 'linked' : 'missing',
          },
        }
      })
      // The id that was asked for goes before the competition found by the master code. With
      // neither it is 0: nothing is stored, and the answer merely shows what was found.
      const masterId = masterTournamentId || byCode.get(codeOf(masterCode))?.ToId || 0
      const league = { leagueName: leagueName.trim(), masterCode: masterCode.trim() }
      if (masterId) {
        await requireCompetition(db, masterId)
        // Needed because the settings of this competition are about to be replaced, and its id may
        // come straight from the request.
        if (!(await access.mayChange(masterId))) throw codedError('FORBIDDEN', 'errors.FORBIDDEN', { status: 403 })
        // Holds only the names and the legs, so point grids and criteria stored earlier are
        // emptied. Matches made by hand survive under their own key.
        const settings = normalizeLeagueSettings({ ...league, stages: stages.map(({ stage }) => stage) })
        await storeSettings(db, masterId, settings)
      }
      const existingCodes = stages.flatMap(({ code }) => code ?? [])
      return {
        ...league,
        masterTournamentId: masterId,
        stages: normalizeLeagueSettings({ stages: stages.map(({ stage }) => stage) }).stages,
        existingCodes,
        warningExistingCodes: existingCodes.length > 0,
        refreshTournaments: false,
      }
    },
  }
}
export type LeagueStore = ReturnType<typeof createLeagueStore>
export type SyncReport = Awaited<ReturnType<LeagueStore['syncQualification']>>
