import type { Database } from '../../db/database'
import type { EntriesRow, EventsRow, QualificationsRow, TournamentRow } from '../../db/schema'
import type { Distance } from '../ranking/ranking'
import {
  countingLetters,
  type DistanceLayout,
  distanceLayout,
  type LayoutRow,
  scoreLimits,
} from '../scoring/distance-rules'
import type { CardRules } from './score-card'

type Row = QualificationsRow &
  Pick<EntriesRow, 'EnDivision' | 'EnClass'> &
  Pick<TournamentRow, 'ToMaxDistScore' | 'ToGoldsChars' | 'ToXNineChars'>

/** An archer's card as it is stored, with the rules by which it is scored. */
export interface Card extends CardRules {
  row: QualificationsRow
  layoutOf: (distance: Distance) => DistanceLayout
  /** The time by the database's clock. */
  now: string
}

/** The card of an archer of the competition. */
export async function readCard(db: Database, tournamentId: number, QuId: number): Promise<Card | undefined> {
  const [found] = await db.query<Row & { now: string }>(
    `SELECT Qualifications.*, EnDivision, EnClass, ToMaxDistScore, ToGoldsChars, ToXNineChars, CURRENT_TIMESTAMP AS now
     FROM Entries JOIN Qualifications ON QuId = EnId JOIN Tournament ON ToId = EnTournament
     WHERE EnId = ? AND EnTournament = ?`,
    [QuId, tournamentId],
  )
  if (!found) return undefined
  const { EnDivision, EnClass, ToMaxDistScore, ToGoldsChars, ToXNineChars, now, ...row } = found
  const layouts = await db.query<LayoutRow>(
    'SELECT DiSession, DiDistance, DiType, DiEnds, DiArrows FROM DistanceInformation WHERE DiTournament = ?',
    [tournamentId],
  )
  const events = await db.query<Pick<EventsRow, 'EvCode' | 'EvTeamEvent' | 'EvGoldsChars' | 'EvXNineChars'>>(
    `SELECT EvCode, EvTeamEvent, EvGoldsChars, EvXNineChars FROM Events
     WHERE EvTournament = ? AND EvTeamEvent = 0 AND EvCode = ?`,
    [tournamentId, EnDivision + EnClass],
  )
  const layoutOf = (distance: Distance) => distanceLayout(layouts, row.QuSession, distance)
  return {
    row,
    now,
    layoutOf,
    limitsOf: (distance) => scoreLimits({ ToMaxDistScore }, layoutOf(distance)),
    letters: countingLetters({ ToGoldsChars, ToXNineChars }, events, { EnDivision, EnClass }),
  }
}
