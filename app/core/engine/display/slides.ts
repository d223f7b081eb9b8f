/*
 * Turns a page of a competition into slides, tables that a screen can show one after the other.
 * `pageSlides` picks the builder for the type of the page in `GROUPS`. The builder makes groups,
 * each a titled table with all of its rows, from the day that it is handed, and `pageSlides` then
 * cuts them into slides. Nothing here reads the database or keeps state, so the same page, day and
 * language give the same slides.
 */
import { inSlices } from '../../collections'
import type { Translate } from '../../i18n/i18n'
import { type BoardRow, finalsBoard, qualificationBoards } from '../day/announcer'
import type { MatchSide } from '../day/bracket-matches'
import type { CompetitionDay } from '../day/day'
import { medalTable } from '../day/medals'
import { eventRanking, finalStandings, openTies } from '../day/standings'
import { startListBySession } from '../day/start-list'
import { phaseName } from '../finals/round-names'
import { irmMark } from '../ranking/irm'
import { isPageType, type PageType } from './page-types'
import { type CompetitionPage, isOfTeams } from './screens'

type Medal = 'gold' | 'silver' | 'bronze'

/** A text, the score of a match, or the name of who won it. */
export type Cell = string | number | { score: string } | { winner: string }

/**
 * Cells belong to columns by position alone, so a builder that leaves out a column has to leave
 * out its cell in every row.
 */
export interface Slide {
  title: string
  subtitle: string
  /** Their headers: texts and drawn medals. */
  columns: (string | { medal: Medal })[]
  rows: Cell[][]
}

/**
 * A table before it is cut, with as many rows as there are.
 */
interface Group extends Omit<Slide, 'subtitle'> {
  subtitle?: string
}

type Day = Pick<CompetitionDay, 'participants' | 'sessions' | 'events' | 'schedule'>
type Page = Pick<CompetitionPage, 'events' | 'session'>

/** How many matches a screen has of those that come next, and of those that are over. */
const MATCHES = { next: 12, done: 6 }

/**
 * A mark such as `DSQ` takes the place of the number; without one the number stands, even a 0.
 */
const orMark = (value: number | string, irm: number) => irmMark(irm) || value

const labelsOf = (t: Translate) => ({
  rank: t('tv.col.rank', 'Rank'),
  name: t('tv.col.name', 'Archer'),
  club: t('tv.col.club', 'Club'),
  honours: t('beursault.honours', 'Honours'),
  score: t('tv.col.score', 'Score'),
  match: t('tv.col.match', 'Match'),
  target: t('tv.col.target', 'Target'),
  category: t('tv.col.category', 'Category'),
  total: t('tv.col.total', 'Total'),
  team: t('tv.col.team', 'Team'),
  archers: t('tv.col.archers', 'Archers'),
})

/**
 * An empty list of events asks for all of them.
 */
const isWanted = ({ events }: Page, code: string) => !events.length || events.includes(code)

/** Without classification events, whose archers stand in the main ones. */
const mainEvents = ({ events }: Day, page: Page, isTeam: boolean) =>
  events.filter(({ code, team, parent }) => !parent && team === isTeam && isWanted(page, code))

/**
 * Rows of categories and of events both fit this; `honours` may be missing.
 */
type Ranked = Pick<BoardRow, 'rank' | 'name' | 'club' | 'score' | 'irm'> & { honours?: number }

/** A ranking with what decides it: where there are honours, they come before the points. */
function rankingTable(archers: readonly Ranked[], t: Translate): Pick<Group, 'columns' | 'rows'> {
  const { rank, name, club, honours, score } = labelsOf(t)
  // One archer with honours is enough for the column. Headers and cells both follow this flag, so
  // they stay in line; an archer without a value gets an empty cell, and a rank of 0 is left blank
  // too.
  const hasHonours = archers.some((archer) => archer.honours)
  return {
    columns: [rank, name, club, ...(hasHonours ? [honours] : []), score],
    rows: archers.map((archer) => [
      ...[archer.rank || '', archer.name, archer.club],
      ...(hasHonours ? [archer.honours ?? ''] : []),
      orMark(archer.score, archer.irm),
    ]),
  }
}

/**
 * The page's events are compared with the codes of categories here, not with those of events.
 */
function categoryRankings(page: Page, { participants }: Day, t: Translate): Group[] {
  return qualificationBoards(participants, { top: 0, session: page.session })
    .filter(({ category }) => isWanted(page, category))
    .map(({ label, rows }) => ({
      title: label,
      subtitle: t('tv.qualification', 'Qualification ranking'),
      ...rankingTable(rows, t),
    }))
}

/**
 * Takes individual events only. The session of the page has no effect, unlike in the ranking by
 * category.
 */
function eventRankings(page: Page, day: Day, t: Translate): Group[] {
  return mainEvents(day, page, false).map((event) => ({
    title: event.name,
    subtitle: t('tv.page.ABS', 'Event ranking'),
    ...rankingTable(eventRanking(event.detail), t),
  }))
}

/**
 * A side without a name is a dash even if it has won, so a `winner` cell always has a name to
 * show.
 */
const sideCell = ({ name, win }: MatchSide): Cell => (win && name ? { winner: name } : name || '—')

/**
 * Puts the matches of all wanted events into one table, so each row names its event and round.
 */
function matches(page: Page, day: Day, t: Translate, isTeam: boolean): Group[] {
  const { match, target } = labelsOf(t)
  const { live, upcoming, finished } = finalsBoard(mainEvents(day, page, isTeam), day.schedule, MATCHES)
  // Each side is marked by itself: if only the first is disqualified, the text is `DSQ – ` and the
  // other's score.
  const scoreOf = ({ a, b }: { a: MatchSide; b: MatchSide }) =>
    [a, b].map(({ score, irm }) => orMark(score, irm)).join(' – ')
  return [
    {
      title: isTeam ? t('tv.page.FINT', 'Team matches') : t('tv.page.FIN', 'Individual matches'),
      columns: [match, target, '', '', ''],
      rows: [...live, ...upcoming, ...finished].map((each) => [
        `${each.event} · ${phaseName(each, t)}`,
        each.target,
        sideCell(each.a),
        { score: each.status === 'ready' ? '–' : scoreOf(each) },
        sideCell(each.b),
      ]),
    },
  ]
}

/**
 * Makes one table for each session. The events of the page are not looked at, so a list can't be
 * narrowed to some of them.
 */
function startLists({ session }: Page, { participants, sessions }: Day, t: Translate): Group[] {
  const { target, name, club, category } = labelsOf(t)
  return startListBySession(participants, { session, sessions }).map((list) => ({
    title: list.name || t('tv.session', { n: list.session }, 'Session {n}'),
    subtitle: t('tv.page.LIST', 'Start list'),
    columns: [target, name, club, category],
    rows: list.targets.flatMap(({ archers }) =>
      archers.map((archer) => [archer.target, archer.name, archer.club, archer.category]),
    ),
  }))
}

/** Who is level stands on paper: beside a title there is no room for names. */
const tieNote = (ties: readonly string[], t: Translate) => (ties.length ? t('tv.openTie', 'tie not settled yet') : '')

/**
 * Counts over all events of the day, individual and team alike, whatever the page asks for. The
 * page is a parameter only because `GROUPS` calls every builder in the same way.
 */
function medals(_page: Page, { events }: Day, t: Translate): Group[] {
  const { rank, club, total } = labelsOf(t)
  const { table, ties } = medalTable(events)
  return [
    {
      title: t('tv.page.MEDL', 'Medal table'),
      subtitle: tieNote(ties, t),
      columns: [rank, club, { medal: 'gold' }, { medal: 'silver' }, { medal: 'bronze' }, total],
      rows: table.map((row) => [row.rank, row.name, row.gold, row.silver, row.bronze, row.total]),
    },
  ]
}

function finalRankings(page: Page, day: Day, t: Translate, isTeam: boolean): Group[] {
  const { rank, name, club, team, archers } = labelsOf(t)
  return mainEvents(day, page, isTeam).map((event) => {
    // One club in the standings is enough for the third column. Headers and rows are cut to the
    // same length, so they stay in line.
    const standings = finalStandings(event.detail)
    // Of clubs that meet in a pool, nobody says who has shot.
    const shown = standings.some(({ club }) => club) ? 3 : 2
    return {
      title: event.name,
      subtitle: [t('tv.page.RANK', 'Final ranking'), tieNote(openTies(standings), t)].filter(Boolean).join(' · '),
      columns: (isTeam ? [rank, team, archers] : [rank, name, club]).slice(0, shown),
      rows: standings.map(({ rank, name, club }) => [rank, name, club].slice(0, shown)),
    }
  })
}

/**
 * The record needs an entry for each `PageType`, so a new type doesn't compile until it has a
 * builder. Builders that leave out `isTeam` serve one kind of page only.
 */
const GROUPS: Record<PageType, (page: Page, day: Day, t: Translate, isTeam: boolean) => Group[]> = {
  QUAL: categoryRankings,
  ABS: eventRankings,
  FIN: matches,
  FINT: matches,
  LIST: startLists,
  MEDL: medals,
  RANK: finalRankings,
  RANKT: finalRankings,
}

/** The slides of a competition page: as many rows at a time as the page says, else as `perSlide` does. */
export function pageSlides(
  page: Pick<CompetitionPage, 'type' | 'rows' | 'events' | 'session'>,
  day: Day,
  t: Translate,
  { perSlide = 12 } = {},
): Slide[] {
  // Kinds that Ianseo alone shows give no slides instead of an error. The check also narrows the
  // type, which the lookup in `GROUPS` needs.
  if (!isPageType(page.type)) return []
  return GROUPS[page.type](page, day, t, isOfTeams(page.type)).flatMap(({ subtitle = '', ...group }) => {
    // 0 rows means that the page sets no number, so `perSlide` counts. With 25 a slide, 30 rows
    // give two parts, marked `1/2` and `2/2`. The count starts anew for each group and is left out
    // where there is one part.
    const parts = inSlices(group.rows, page.rows || perSlide)
    return parts.map((rows, index) => ({
      ...group,
      subtitle: [subtitle, parts.length > 1 && `${index + 1}/${parts.length}`].filter(Boolean).join(' · '),
      rows,
    }))
  })
}
