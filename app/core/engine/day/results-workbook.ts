/*
 * Turns the participants, qualification scores and brackets of a competition into the sheets of a
 * workbook, without reading or writing anything itself. One table of translated headers serves all
 * sheets: a sheet names its columns by key, and its rows are objects with properties of those same
 * names. The participants and qualification sheets share one sorted list of archers. The others
 * run over the events and put the name of the event in front of what each ranking or bracket
 * yields.
 */
import type { QualificationsRow } from '../../db/schema'
import type { Translate } from '../../i18n/i18n'
import type { Sheet } from '../../workbook'
import { phaseName } from '../finals/round-names'
import { DISTANCES, type Distance } from '../ranking/distances'
import { type BracketEvent, bracketMatches, type MatchSide } from './bracket-matches'
import type { ScheduleRow } from './match-times'
import type { ParticipantRow } from './participants'
import { eventRanking, finalStandings } from './standings'

interface Results {
  participants: readonly ParticipantRow[]
  /** By `QuId`. */
  quals: ReadonlyMap<number, Pick<QualificationsRow, `QuD${Distance}Score`>>
  /**
   * Takes that many distances from the front of `DISTANCES` as columns; 2 if left out.
   */
  distances?: number
  events: readonly Pick<BracketEvent, 'name' | 'detail'>[]
  schedule: readonly ScheduleRow[]
  t: Translate
}

/**
 * A side without an id has nobody on it, so its cell stays empty instead of showing a score.
 */
const scoreOf = ({ id, score }: MatchSide) => (id ? score : undefined)

/** The results of a competition as the sheets of a workbook. */
export function resultsWorkbook({ participants, quals, distances = 2, events, schedule, t }: Results): Sheet[] {
  // The keys of this table are the column keys of the sheets. It has an entry for each known
  // distance, even if fewer are shot.
  const heads = {
    licence: t('prints.xl.licence', 'Licence'),
    name: t('prints.xl.name', 'Archer'),
    club: t('prints.xl.club', 'Club'),
    category: t('prints.xl.category', 'Category'),
    session: t('prints.xl.session', 'Session'),
    target: t('prints.xl.target', 'Target'),
    status: t('prints.xl.status', 'Status'),
    rank: t('prints.xl.rank', 'Rank'),
    honours: t('beursault.honours', 'Honours'),
    score: t('prints.xl.score', 'Score'),
    gold: t('prints.xl.gold', 'Tie-break 1'),
    xnine: t('prints.xl.xnine', 'Tie-break 2'),
    event: t('prints.xl.event', 'Event'),
    phase: t('prints.xl.phase', 'Round'),
    time: t('prints.xl.time', 'Time'),
    a: t('prints.xl.sideA', 'Archer A'),
    scoreA: t('prints.xl.scoreA', 'Score A'),
    b: t('prints.xl.sideB', 'Archer B'),
    scoreB: t('prints.xl.scoreB', 'Score B'),
    winner: t('prints.xl.winner', 'Winner'),
    ...Object.fromEntries(DISTANCES.map((distance) => [`d${distance}`, `D${distance}`])),
  }
  // The cast hides a key that `heads` lacks from the compiler; its header would be undefined. A
  // new column therefore needs an entry there first.
  const sheet = (name: string, keys: readonly string[], rows: Sheet['rows']): Sheet => ({
    name,
    columns: keys.map((key) => ({ key, header: heads[key as keyof typeof heads] })),
    rows,
  })

  // A class rank of 0 means none and counts as infinity, which puts those archers last in their
  // category. Two of them give Infinity - Infinity, which is NaN and falsy, so the name decides.
  const archers = participants.toSorted(
    (a, b) =>
      a.category.localeCompare(b.category) ||
      (a.classRank || Number.POSITIVE_INFINITY) - (b.classRank || Number.POSITIVE_INFINITY) ||
      a.name.localeCompare(b.name),
  )
  const who = ({ code, name, club, category }: ParticipantRow) => ({ licence: code, name, club, category })
  const shot = DISTANCES.slice(0, distances)
  // They rank before the points.
  const honours = participants.some((archer) => archer.honours) ? ['honours'] : []
  // An event without rows leaves no trace in the sheet.
  const inEvents = (rowsOf: (event: (typeof events)[number]) => Sheet['rows']) =>
    events.flatMap((event) => rowsOf(event).map((row) => ({ event: event.name, ...row })))

  // The order here is the order of the sheets. Zero sessions and ranks become undefined, so they
  // don't look like real numbers. The qualification sheet leaves out archers without a session and
  // writes 0 for a distance whose score is not found. Rows carry `honours` regardless, but the
  // column exists only if some participant has any. A match is listed as soon as one of its sides
  // has an id.
  return [
    sheet(
      t('prints.xl.participants', 'Participants'),
      ['licence', 'name', 'club', 'category', 'session', 'target', 'status'],
      archers.map((archer) => ({
        ...who(archer),
        session: archer.session || undefined,
        target: archer.target,
        status: archer.status,
      })),
    ),
    sheet(
      t('prints.xl.qualification', 'Qualification'),
      [
        ...['licence', 'name', 'club', 'category', 'rank'],
        ...shot.map((distance) => `d${distance}`),
        ...[...honours, 'score', 'gold', 'xnine'],
      ],
      archers
        .filter(({ session }) => session)
        .map((archer) => ({
          ...who(archer),
          rank: archer.classRank || undefined,
          ...Object.fromEntries(shot.map((each) => [`d${each}`, quals.get(archer.id)?.[`QuD${each}Score`] ?? 0])),
          honours: archer.honours,
          score: archer.score,
          gold: archer.gold,
          xnine: archer.xnine,
        })),
    ),
    sheet(
      t('prints.xl.eventRankings', 'Event rankings'),
      ['event', 'rank', 'name', 'club', ...honours, 'score'],
      inEvents(({ detail }) =>
        eventRanking(detail).map(({ rank, name, club, honours, score }) => ({
          rank: rank || undefined,
          name,
          club,
          honours,
          score,
        })),
      ),
    ),
    sheet(
      t('prints.xl.finalStandings', 'Final standings'),
      ['event', 'rank', 'name', 'club'],
      inEvents(({ detail }) => finalStandings(detail).map(({ rank, name, club }) => ({ rank, name, club }))),
    ),
    sheet(
      t('prints.xl.matches', 'Matches'),
      ['event', 'phase', 'target', 'time', 'a', 'scoreA', 'b', 'scoreB', 'winner'],
      inEvents(({ detail }) =>
        bracketMatches(detail, schedule)
          .filter(({ a, b }) => a.id || b.id)
          .map((match) => ({
            phase: phaseName(match, t),
            target: match.target,
            time: [match.date, match.time].filter(Boolean).join(' '),
            a: match.a.name,
            scoreA: scoreOf(match.a),
            b: match.b.name,
            scoreB: scoreOf(match.b),
            winner: [match.a, match.b].find(({ win }) => win)?.name,
          })),
      ),
    ),
  ]
}
