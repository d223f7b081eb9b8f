import type { Database } from '../../db/database'
import type { EventsRow, QualificationsRow, TournamentRow } from '../../db/schema'
import type { Distance } from '../ranking/ranking'
import { type DistanceLayout, distanceLayout, type LayoutRow, lettersOf, scoreLimits } from '../scoring/distance-rules'
import type { CardRules } from './score-card'

type Row = QualificationsRow &
  Pick<TournamentRow, 'ToMaxDistScore' | 'ToGoldsChars' | 'ToXNineChars'> &
  Partial<Pick<EventsRow, 'EvGoldsChars' | 'EvXNineChars'>> & { now: string }

const CARD = `
  SELECT Qualifications.*, ToMaxDistScore, ToGoldsChars, ToXNineChars, EvGoldsChars, EvXNineChars,
    CURRENT_TIMESTAMP AS now
  FROM Entries JOIN Qualifications ON QuId = EnId JOIN Tournament ON ToId = EnTournament
    LEFT JOIN Events ON EvTournament = EnTournament AND EvTeamEvent = 0 AND EvCode = CONCAT(EnDivision, EnClass)
  WHERE EnId = ? AND EnTournament = ?`

/** An archer's card as it is stored, with the rules by which it is scored. */
export interface Card extends CardRules {
  row: QualificationsRow
  layoutOf: (distance: Distance) => DistanceLayout
  /** The time by the database's clock. */
  now: string
}

/** The card of an archer of the competition. */
export async function readCard(db: Database, tournamentId: number, QuId: number): Promise<Card | undefined> {
  const [[found], layouts] = await Promise.all([
    db.query<Row>(CARD, [QuId, tournamentId]),
    db.query<LayoutRow>(
      'SELECT DiSession, DiDistance, DiType, DiEnds, DiArrows FROM DistanceInformation WHERE DiTournament = ?',
      [tournamentId],
    ),
  ])
  if (!found) return undefined
  const { ToMaxDistScore, ToGoldsChars, ToXNineChars, EvGoldsChars, EvXNineChars, now, ...row } = found
  const layoutOf = (distance: Distance) => distanceLayout(layouts, row.QuSession, distance)
  return {
    row,
    now,
    layoutOf,
    limitsOf: (distance) => scoreLimits({ ToMaxDistScore }, layoutOf(distance)),
    letters: lettersOf({ ToGoldsChars, ToXNineChars }, { EvGoldsChars, EvXNineChars }),
  }
}
