/*
 * Reads qualification rows together with the rules that score them. One query brings each archer's
 * row with the letters and limits of the competition and event, a second the distance layouts of
 * the whole competition. Both are joined in memory into cards, whose layouts and limits are worked
 * out only when a caller asks for a distance.
 */
import type { Database } from '../../db/database'
import type { EventsRow, QualificationsRow, TournamentRow } from '../../db/schema'
import type { Distance } from '../ranking/distances'
import { cardLayout, type DistanceLayout, type LayoutRow, lettersOf, scoreLimits } from '../scoring/distance-rules'
import type { CardRules } from './score-card'

type Row = QualificationsRow &
  Pick<TournamentRow, 'ToMaxDistScore' | 'ToGoldsChars' | 'ToXNineChars'> &
  Partial<Pick<EventsRow, 'EvGoldsChars' | 'EvXNineChars'>> & { now: string }

/**
 * The left join keeps archers whose division and class form no individual event; their card then
 * has the competition's letters alone to go by.
 */
const CARDS = `
  SELECT Qualifications.*, ToMaxDistScore, ToGoldsChars, ToXNineChars, EvGoldsChars, EvXNineChars,
    CURRENT_TIMESTAMP AS now
  FROM Entries JOIN Qualifications ON QuId = EnId JOIN Tournament ON ToId = EnTournament
    LEFT JOIN Events ON EvTournament = EnTournament AND EvTeamEvent = 0 AND EvCode = CONCAT(EnDivision, EnClass)
  WHERE EnTournament = ?`

/** An archer's card as it is stored, with the rules by which it is scored. */
export interface Card extends CardRules {
  row: QualificationsRow
  layoutOf: (distance: Distance) => DistanceLayout
  /** The time by the database's clock. */
  now: string
}

/**
 * The condition is appended to a WHERE clause, so it must begin with AND, and its params follow
 * the tournament id in the order of their placeholders.
 */
async function readCardsWhere(
  db: Database,
  tournamentId: number,
  condition = '',
  params: number[] = [],
): Promise<Card[]> {
  const [rows, layouts] = await Promise.all([
    db.query<Row>(CARDS + condition, [tournamentId, ...params]),
    db.query<LayoutRow>(
      'SELECT DiSession, DiDistance, DiType, DiEnds, DiArrows FROM DistanceInformation WHERE DiTournament = ?',
      [tournamentId],
    ),
  ])
  // Taking the joined columns out leaves in row just what Qualifications stores.
  return rows.map(({ ToMaxDistScore, ToGoldsChars, ToXNineChars, EvGoldsChars, EvXNineChars, now, ...row }) => {
    const layoutOf = (distance: Distance) => cardLayout(layouts, row, distance)
    return {
      row,
      now,
      layoutOf,
      limitsOf: (distance) => scoreLimits({ ToMaxDistScore }, layoutOf(distance)),
      letters: lettersOf({ ToGoldsChars, ToXNineChars }, { EvGoldsChars, EvXNineChars }),
    }
  })
}

/** The cards of all archers of the competition. */
export const readCards = (db: Database, tournamentId: number) => readCardsWhere(db, tournamentId)

/** The card of an archer of the competition. */
export const readCard = async (db: Database, tournamentId: number, QuId: number): Promise<Card | undefined> =>
  (await readCardsWhere(db, tournamentId, ' AND EnId = ?', [QuId]))[0]
