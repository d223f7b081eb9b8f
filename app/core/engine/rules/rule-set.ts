import type {
  ClassesRow,
  DistanceInformationRow,
  DivisionsRow,
  EliminationsRow,
  EventClassRow,
  EventsRow,
  ModulesParametersRow,
  RoundRobinGridsRow,
  RoundRobinGroupRow,
  RoundRobinLevelRow,
  RoundRobinMatchesRow,
  RoundRobinParticipantsRow,
  SessionRow,
  SubClassRow,
  TargetFacesRow,
  TournamentDistancesRow,
  TournamentRow,
} from '../../db/schema'

/**
 * The columns of a row that a rule set decides. A text may hold placeholders such as {ToId}, also in a column of
 * numbers: the competition's creation fills them.
 */
export type RuleRow<Row> = { [Column in keyof Row]?: Row[Column] | string }

export type RuleClass = RuleRow<ClassesRow> & {
  /** The ages once the new season has started, in place of `ClAgeFrom` and `ClAgeTo`; no columns. */
  ClAgeFromSeason?: number
  ClAgeToSeason?: number
}

/** Tables that only some federations' sets fill. */
export interface ExtraTables {
  Eliminations: RuleRow<EliminationsRow>[]
  RoundRobinLevel: RuleRow<RoundRobinLevelRow>[]
  RoundRobinGroup: RuleRow<RoundRobinGroupRow>[]
  RoundRobinGrids: RuleRow<RoundRobinGridsRow>[]
  RoundRobinParticipants: RuleRow<RoundRobinParticipantsRow>[]
  RoundRobinMatches: RuleRow<RoundRobinMatchesRow>[]
  ModulesParameters: RuleRow<ModulesParametersRow>[]
}

/** A list of rows, bare or under `items`. */
type Items<Row> = Row[] | { items?: Row[] }

/** A rule set as its file holds it: the rows of a new competition, by what they are about. */
export interface RawSet {
  Tournament?: RuleRow<TournamentRow> & { ToSubRule?: number }
  Divisions?: Items<RuleRow<DivisionsRow>>
  Classes?: Items<RuleClass> & {
    /** The day, as MM-DD, from which a competition belongs to the next season. */
    seasonStartDate?: string
    /** Added from that day on to the ages of classes that name none for the season. */
    ageShiftWhenSeasonStarted?: number
  }
  SubClass?: RuleRow<SubClassRow>[]
  Events?: Items<RuleRow<EventsRow>> & { classes?: RuleRow<EventClassRow>[] }
  Distances?: { rounds?: RuleRow<TournamentDistancesRow>[]; information?: RuleRow<DistanceInformationRow>[] }
  Blasons?: RuleRow<TargetFacesRow>[]
  Sessions?: RuleRow<SessionRow>[]
  Extras?: Partial<ExtraTables>
}

/** The rows; none where a set lacks them or holds something else. */
export function rowsOf<Row>(part: Items<Row> | undefined): Row[] {
  const rows = Array.isArray(part) ? part : part?.items
  return Array.isArray(rows) ? rows : []
}

export interface SetSummary {
  /** The names of the divisions for archers. */
  divisions: string[]
  classes: number
  distances: number
  individualEvents: number
  teamEvents: number
  /** Events of both kinds that end in a bracket. */
  finalsEvents: number
}

/** Whether a division or class is for archers; others are for staff. */
export const isForAthletes = (flag: string | undefined) => String(flag ?? '1') !== '0'

/** What the choice of a rule set shows of it. */
export function summarizeRawSet(set: RawSet): SetSummary {
  const events = rowsOf(set.Events)
  const teamEvents = events.filter((event) => Number(event.EvTeamEvent)).length
  return {
    divisions: rowsOf(set.Divisions)
      .filter((division) => isForAthletes(division.DivAthlete))
      .map((division) => (division.DivDescription || division.DivId || '').trim())
      .filter(Boolean),
    classes: rowsOf(set.Classes).filter((row) => isForAthletes(row.ClAthlete)).length,
    distances: Number(set.Tournament?.ToNumDist) || 0,
    individualEvents: events.length - teamEvents,
    teamEvents,
    finalsEvents: events.filter((event) => Number(event.EvFinalFirstPhase) > 0).length,
  }
}

/** The size of the first qualification session. */
export function getSetSessionDefaults({ Sessions }: RawSet): { targets: number; athletes: number } {
  const sessions = rowsOf(Sessions)
  const session = sessions.find((row) => (row.SesType || 'Q') === 'Q') ?? sessions[0]
  const size = (value: unknown, fallback: number) => (Number(value) > 0 ? Number(value) : fallback)
  return { targets: size(session?.SesTar4Session, 20), athletes: size(session?.SesAth4Target, 4) }
}
