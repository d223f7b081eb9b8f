/*
 * Reads a competition's rows as named lists. Two maps tie each name to its SQL and the type of its
 * rows, and readLists turns such a map into a function that runs the statements and answers under
 * the same names. The large map serves the whole bundle as well as single lists picked from it;
 * only the whole bundle joins the tie-breaks to the qualifications. Nothing here opens a
 * transaction or takes a lock, so the lists show one and the same moment only if the database
 * handed in sees to that.
 */
import { compareCodes } from '../../collections'
import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import type {
  AvailableTargetRow,
  ClassesRow,
  CountriesRow,
  DistanceInformationRow,
  DivisionsRow,
  EliminationsRow,
  EntriesRow,
  EventClassRow,
  EventsRow,
  FinalsRow,
  FinScheduleRow,
  FinWarmupRow,
  GridsRow,
  ModulesParametersRow,
  PhasesRow,
  QualificationsRow,
  QuTieBreakExtraRow,
  RoundRobinGridsRow,
  RoundRobinGroupRow,
  RoundRobinLevelRow,
  SchedulerRow,
  SessionRow,
  SubClassRow,
  TargetFacesRow,
  TargetsRow,
  TeamFinalsRow,
  TournamentDistancesRow,
} from '../../db/schema'
import { OCCUPIED_EVENTS, type OccupiedEvent } from '../ranking/occupied-events'
import { SETTLED_RANKS, type SettledRank } from '../ranking/settled-ranks'
import { PREFERENCES_MODULE } from './preferences'

/** The statements whose rows make up a list; each ? in them stands for the competition. */
interface List<Row> {
  /**
   * The rows of several statements are joined in the order of the statements, so an ORDER BY holds
   * only within its own.
   */
  statements: readonly string[]
  /** Tells the type of the rows; no list has it. */
  row?: Row
}
/**
 * Row cannot be inferred from the strings, so each use has to state it. The compiler does not
 * compare it with the SQL: a changed SELECT needs its type changed by hand.
 */
const list = <Row>(...statements: string[]): List<Row> => ({ statements })

/** The tables that a rule set fills, by name. */
const RULE_TABLES = {
  Divisions: list<DivisionsRow>('SELECT * FROM Divisions WHERE DivTournament = ? ORDER BY DivViewOrder, DivId'),
  Classes: list<ClassesRow>('SELECT * FROM Classes WHERE ClTournament = ? ORDER BY ClViewOrder, ClId'),
  SubClass: list<SubClassRow>('SELECT * FROM SubClass WHERE ScTournament = ? ORDER BY ScViewOrder, ScId'),
  Events: list<EventsRow>('SELECT * FROM Events WHERE EvTournament = ? ORDER BY EvTeamEvent, EvProgr, EvCode'),
  EventClass: list<EventClassRow>(`
    SELECT * FROM EventClass WHERE EcTournament = ?
    ORDER BY EcTeamEvent, EcCode, EcNumber, EcDivision, EcClass, EcSubClass`),
  TournamentDistances: list<TournamentDistancesRow>(
    'SELECT * FROM TournamentDistances WHERE TdTournament = ? ORDER BY TdClasses',
  ),
  DistanceInformation: list<DistanceInformationRow>(
    'SELECT * FROM DistanceInformation WHERE DiTournament = ? ORDER BY DiType, DiSession, DiDistance',
  ),
  TargetFaces: list<TargetFacesRow>('SELECT * FROM TargetFaces WHERE TfTournament = ? ORDER BY TfId'),
  Session: list<SessionRow>('SELECT * FROM Session WHERE SesTournament = ? ORDER BY SesType, SesOrder'),
  Eliminations: list<EliminationsRow>(
    'SELECT * FROM Eliminations WHERE ElTournament = ? ORDER BY ElElimPhase, ElEventCode, ElQualRank',
  ),
  RoundRobinLevel: list<RoundRobinLevelRow>(
    'SELECT * FROM RoundRobinLevel WHERE RrLevTournament = ? ORDER BY RrLevTeam, RrLevEvent, RrLevLevel',
  ),
  RoundRobinGroup: list<RoundRobinGroupRow>(
    'SELECT * FROM RoundRobinGroup WHERE RrGrTournament = ? ORDER BY RrGrTeam, RrGrEvent, RrGrLevel, RrGrGroup',
  ),
  RoundRobinGrids: list<RoundRobinGridsRow>(`
    SELECT * FROM RoundRobinGrids WHERE RrGridTournament = ?
    ORDER BY RrGridTeam, RrGridEvent, RrGridLevel, RrGridGroup, RrGridRound, RrGridItem`),
}

/** Everything that screens show of a competition, by the name under which they ask for it. */
const BUNDLE = {
  sessions: list<SessionRow>('SELECT * FROM Session WHERE SesTournament = ? ORDER BY SesOrder'),
  countries: list<CountriesRow>('SELECT * FROM Countries WHERE CoTournament = ? ORDER BY CoName'),
  entries: list<EntriesRow>('SELECT * FROM Entries WHERE EnTournament = ? ORDER BY EnId'),
  qualifications: list<QualificationsRow>(`
    SELECT Qualifications.* FROM Entries JOIN Qualifications ON QuId = EnId WHERE EnTournament = ?`),
  tie_breaks: list<QuTieBreakExtraRow>(`
    SELECT QuTieBreakExtra.* FROM Entries JOIN QuTieBreakExtra ON QuId = EnId WHERE EnTournament = ?`),
  settled_ranks: list<SettledRank>(SETTLED_RANKS),
  occupied_events: list<OccupiedEvent>(...OCCUPIED_EVENTS),
  distance_info: list<DistanceInformationRow>(
    'SELECT * FROM DistanceInformation WHERE DiTournament = ? ORDER BY DiSession, DiDistance',
  ),
  scheduler: list<SchedulerRow>(
    'SELECT * FROM Scheduler WHERE SchTournament = ? ORDER BY SchDay, SchStart, SchOrder, SchUID',
  ),
  targets: list<TargetsRow>('SELECT * FROM Targets ORDER BY TarOrder, TarId'),
  finals: list<FinalsRow>('SELECT * FROM Finals WHERE FinTournament = ? ORDER BY FinEvent, FinMatchNo'),
  grids: list<GridsRow>('SELECT * FROM Grids ORDER BY GrMatchNo'),
  phases: list<PhasesRow>('SELECT * FROM Phases'),
  team_finals: list<TeamFinalsRow>('SELECT * FROM TeamFinals WHERE TfTournament = ? ORDER BY TfEvent, TfMatchNo'),
  fin_schedule: list<FinScheduleRow>(
    'SELECT * FROM FinSchedule WHERE FSTournament = ? ORDER BY FSScheduledDate, FSScheduledTime',
  ),
  fin_warmup: list<FinWarmupRow>('SELECT * FROM FinWarmup WHERE FwTournament = ? ORDER BY FwDay, FwTime'),
  event_class: list<EventClassRow>(
    'SELECT * FROM EventClass WHERE EcTournament = ? ORDER BY EcTeamEvent, EcCode, EcDivision, EcClass',
  ),
  events: list<EventsRow>('SELECT * FROM Events WHERE EvTournament = ? ORDER BY EvTeamEvent, EvCode'),
  /** With the faces that all competitions share, save those that this one has its own version of. */
  target_faces: list<TargetFacesRow>(`
    SELECT * FROM TargetFaces WHERE TfTournament = ?
      OR TfTournament = 0 AND TfId NOT IN (SELECT TfId FROM TargetFaces WHERE TfTournament = ?)
    ORDER BY TfTournament, TfId`),
  tournament_distances: list<TournamentDistancesRow>(
    'SELECT * FROM TournamentDistances WHERE TdTournament = ? ORDER BY TdType, TdClasses',
  ),
  sub_class: RULE_TABLES.SubClass,
  divisions: RULE_TABLES.Divisions,
  classes: RULE_TABLES.Classes,
  available_targets: list<AvailableTargetRow>(
    'SELECT * FROM AvailableTarget WHERE AtTournament = ? ORDER BY AtSession, AtTargetNo, AtLetter',
  ),
  /** Only the organiser's preferences, and what screens show of the scoring devices' settings; others are secrets. */
  modules_parameters: list<ModulesParametersRow>(`
    SELECT * FROM ModulesParameters WHERE MpTournament = ? AND (MpModule = '${PREFERENCES_MODULE}' OR
      MpModule = 'ISK-NG' AND MpParameter IN ('ServerUrl', 'ServerUrlPin', 'ForceQRCodeScanning', 'Mode'))`),
}

/**
 * Finds the row type through the optional `row` field. Without that field all lists would have the
 * same shape and there would be nothing to infer from.
 */
type RowsOf<Lists> = { [Key in keyof Lists]: Lists[Key] extends List<infer Row> ? Row[] : never }

/**
 * Takes the map first and gives back the reader, so the types of the result are settled once for
 * each map.
 */
const readLists =
  <Lists extends Record<string, List<unknown>>>(lists: Lists) =>
  async (db: Database, tournamentId: number): Promise<RowsOf<Lists>> => {
    // Passes the competition's id once for each question mark: target_faces has two and gets [7,
    // 7] for competition 7, while phases has none and gets an empty list. A statement must
    // therefore not contain a question mark for anything else, not even in a quoted text.
    const rowsOf = (sql: string) =>
      db
        .query(
          sql,
          [...sql.matchAll(/\?/g)].map(() => tournamentId),
        )
        .catch(noneWhereMissing)
    // All lists are started at once instead of one after the other. Each promise carries its key,
    // so it does not matter which finishes first, and one error that is not caught above fails the
    // whole read.
    const reads = Object.entries(lists).map(async ([key, { statements }]) => {
      // The default covers a list without statements, which would otherwise leave `rows`
      // undefined.
      const [rows = [], ...more] = await Promise.all(statements.map(rowsOf))
      return [key, rows.concat(...more)]
    })
    return Object.fromEntries(await Promise.all(reads))
  }

/**
 * The keys are the table names themselves. SubClass, Divisions and Classes also serve the bundle,
 * so a change to their statements shows in both.
 */
export const readRuleTables = readLists(RULE_TABLES)

/** The lists that are read on their own as they stand in the bundle. */
type SingleLists = Omit<RowsOf<typeof BUNDLE>, 'qualifications' | 'tie_breaks'>
/**
 * Leaves out the two lists that readBundleLists has to merge before anybody can use them.
 */
export type ListName = keyof SingleLists

/** Some of the bundle's lists; what it has no list for is left out. */
export const readSomeLists = (db: Database, tournamentId: number, names: readonly string[]) => {
  // Taking these two out means that asking for 'qualifications' by name gives nothing, just like a
  // name that does not exist.
  const { tie_breaks, qualifications, ...lists } = BUNDLE
  // Goes through the map and not through the names asked for: a name given twice is read once, and
  // the names never become part of the SQL.
  const wanted = Object.entries(lists).filter(([name]) => names.includes(name))
  // Object.fromEntries forgets which keys it was given, so the type has to be asserted. It is
  // partial because lists that were not asked for are absent from the result.
  return readLists(Object.fromEntries(wanted))(db, tournamentId) as Promise<Partial<SingleLists>>
}

/** Lists of the bundle for code, which knows the names of those that it needs. */
export const readNamedLists = <Name extends ListName>(db: Database, tournamentId: number, ...names: Name[]) =>
  readSomeLists(db, tournamentId, names) as Promise<Pick<SingleLists, Name>>

/** MariaDB would take as long to sort so wide a table as to read it. */
const byPlace = (one: QualificationsRow, other: QualificationsRow) =>
  one.QuSession - other.QuSession || compareCodes(one.QuTargetNo, other.QuTargetNo) || one.QuId - other.QuId

/**
 * Reads every list of the map, then finishes the qualifications in code: they are ordered by
 * session, then target, then id, so that archers with the same session and target still come in a
 * fixed order.
 */
export async function readBundleLists(db: Database, tournamentId: number) {
  // `tie_breaks` is taken out here and not returned; its one value that is needed travels with the
  // qualifications.
  const { tie_breaks, qualifications, ...lists } = await readLists(BUNDLE)(db, tournamentId)
  // Looking up by QuId spares a search through all tie-breaks for each archer. An archer without a
  // row there gets 0 below.
  const closest = new Map(tie_breaks.map(({ QuId, QuTbClosest }) => [QuId, QuTbClosest]))
  // The sort and Object.assign work on the rows just read and do not copy them, so the array is
  // reordered and each row object gains the extra field.
  return {
    ...lists,
    /** With whether the arrow closest to the centre decided a tie. */
    qualifications: qualifications
      .sort(byPlace)
      .map((row) => Object.assign(row, { QuTbClosest: closest.get(row.QuId) ?? 0 })),
  }
}
