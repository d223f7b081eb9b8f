/*
 * Answers two read-only questions about a competition: who is registered in which session, and how
 * it is set up, with its distances, events and officials. Both first require the tournament, so an
 * unknown id ends in a 404 before anything else is read. Entries and officials come from left
 * joins, and the nulls of a missing partner row are turned into blanks, zeros or false before they
 * leave.
 */
import type { Database } from '../../../../core/db/database'
import { noneWhereMissing } from '../../../../core/db/missing'
import type {
  CountriesRow,
  EntriesRow,
  EventsRow,
  InvolvedTypeRow,
  QualificationsRow,
  SessionRow,
  TournamentDistancesRow,
  TournamentInvolvedRow,
} from '../../../../core/db/schema'
import { placeLabel } from '../../../../core/engine/names'
import { readTournament, type TournamentDetails } from '../../../../core/engine/tournaments/tournament-details'
import { codedError } from '../../../../core/errors'
import type { ApiRequest } from '../../lib/request'
import { competitionRow } from './competitions'
import { licenceOf } from './people'

/**
 * Any other value of EnSex is reported as 'H'.
 */
const WOMAN = 1
/** What Ianseo calls the head of the judges. */
const CHAIRMAN = 'ChairmanJudge'

export const competitionNotFound = () =>
  codedError('TOURNAMENT_NOT_FOUND', 'Tournoi introuvable sur ce Marwen.', { status: 404 })

async function requireCompetition(db: Database, tournamentId: number): Promise<TournamentDetails> {
  const tournament = await readTournament(db, tournamentId)
  if (!tournament) throw competitionNotFound()
  return tournament
}

/**
 * Columns from the joined tables can be null, as an entry may have no qualification row or no
 * club.
 */
type ListedEntry = Pick<EntriesRow, 'EnId' | 'EnCode' | 'EnFirstName' | 'EnName' | 'EnSex' | 'EnStatus'> &
  Pick<EntriesRow, 'EnDivision' | 'EnClass'> & {
    [Column in 'QuSession' | 'QuTarget' | 'QuLetter']: QualificationsRow[Column] | null
  } & { [Column in 'CoCode' | 'CoName']: CountriesRow[Column] | null }

/**
 * Left joins keep entries without a place or a club in the list. EnId comes last in the order so
 * that namesakes do not change places between calls.
 */
const ENTRIES = `
  SELECT EnId, EnCode, EnFirstName, EnName, EnSex, EnStatus, EnDivision, EnClass, QuSession, QuTarget, QuLetter,
    CoCode, CoName
  FROM Entries LEFT JOIN Qualifications ON QuId = EnId LEFT JOIN Countries ON CoId = EnCountry
  WHERE EnTournament = ? ORDER BY EnFirstName, EnName, EnId`

/**
 * EnFirstName holds the family name here and EnName the given name, so matching the fields by
 * their column names would swap them. Without a target and letter the seat label comes from 0 and
 * a blank, and an empty label becomes null.
 */
const entryOf = (row: ListedEntry) => ({
  id: row.EnId,
  licence: licenceOf(row),
  lastName: row.EnFirstName,
  firstName: row.EnName,
  gender: row.EnSex === WOMAN ? 'F' : 'H',
  division: row.EnDivision,
  class: row.EnClass,
  clubCode: row.CoCode ?? '',
  club: row.CoName ?? '',
  session: row.QuSession ?? 0,
  seat: placeLabel({ QuTarget: row.QuTarget ?? 0, QuLetter: row.QuLetter ?? '' }) || null,
  status: row.EnStatus,
})

/** Who is registered, for comparison with an online service. */
export async function competitionSummary({ db }: ApiRequest, tournamentId: number) {
  const tournament = await requireCompetition(db, tournamentId)
  const sessions = await db.query<SessionRow>(
    "SELECT * FROM Session WHERE SesTournament = ? AND SesType = 'Q' ORDER BY SesOrder",
    [tournamentId],
  )
  // A first target of 0 is reported as 1.
  return {
    tournament: competitionRow(tournament),
    sessions: sessions.map((session) => ({
      order: session.SesOrder,
      name: session.SesName,
      targets: session.SesTar4Session,
      archersPerTarget: session.SesAth4Target,
      firstTarget: session.SesFirstTarget || 1,
      startsAt: session.SesDtStart,
    })),
    entries: (await db.query<ListedEntry>(ENTRIES, [tournamentId])).map(entryOf),
  }
}

type Official = Pick<TournamentInvolvedRow, 'TiCode' | 'TiName' | 'TiGivenName'> & {
  [Column in 'ItDescription' | 'ItJudge']: InvolvedTypeRow[Column] | null
}

/**
 * The highest ItJudge values come first, and TiId settles the order of equal names.
 */
const OFFICIALS = `
  SELECT TiCode, TiName, TiGivenName, ItDescription, ItJudge
  FROM TournamentInvolved LEFT JOIN InvolvedType ON ItId = TiType
  WHERE TiTournament = ? ORDER BY ItJudge DESC, TiName, TiId`

/**
 * Unused distances are dropped and the rest close up, so 70, 0, 50 gives [70, 50] and an index no
 * longer tells which column a value came from.
 */
const metresOf = (row: TournamentDistancesRow) =>
  [row.TdDist1, row.TdDist2, row.TdDist3, row.TdDist4, row.TdDist5, row.TdDist6, row.TdDist7, row.TdDist8].filter(
    (metres) => metres > 0,
  )

/** What a referee's report and other apps start from. */
export async function competitionSheet({ db }: ApiRequest, tournamentId: number) {
  const tournament = await requireCompetition(db, tournamentId)
  // Binds the tournament id as the sole parameter, so each statement passed in needs exactly one
  // placeholder.
  const read = <Row>(sql: string) => db.query<Row>(sql, [tournamentId])
  const distances = await read<TournamentDistancesRow>('SELECT * FROM TournamentDistances WHERE TdTournament = ?')
  const events = await read<Pick<EventsRow, 'EvCode' | 'EvEventName' | 'EvTeamEvent'>>(
    `SELECT EvCode, EvEventName, EvTeamEvent FROM Events WHERE EvTournament = ? ORDER BY EvTeamEvent, EvProgr, EvCode`,
  )
  // This is the one read here with its own error handler; a failure of the others rejects the
  // whole sheet.
  const officials = await read<Official>(OFFICIALS).catch(noneWhereMissing)
  const [{ entries } = { entries: 0 }] = await read<{ entries: number }>(
    'SELECT COUNT(*) AS entries FROM Entries WHERE EnTournament = ?',
  )
  // Distances are keyed by TdClasses: a later row with the same key replaces an earlier one, and
  // rows without any metres are left out. The type loses its leading "Type_", so "Type_X" would
  // become "X".
  return {
    tournament: competitionRow(tournament),
    organizerClub: { code: tournament.ToCommitee, name: tournament.ToComDescr },
    type: tournament.ToTypeName.replace(/^Type_/, ''),
    rule: tournament.ToTypeSubRule,
    localRule: tournament.ToLocRule,
    distances: Object.fromEntries(
      distances.map((row) => [row.TdClasses, metresOf(row)] as const).filter(([, metres]) => metres.length),
    ),
    events: events.map((event) => ({
      code: event.EvCode,
      name: event.EvEventName,
      team: event.EvTeamEvent === 1,
    })),
    officials: officials.map(({ TiCode, TiName, TiGivenName, ItDescription, ItJudge }) => ({
      licence: TiCode.trim().toUpperCase(),
      lastName: TiName,
      firstName: TiGivenName,
      function: ItDescription ?? '',
      judge: (ItJudge ?? 0) > 0,
      chairman: ItDescription === CHAIRMAN,
    })),
    entries,
  }
}
