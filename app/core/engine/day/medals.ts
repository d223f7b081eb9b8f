/*
 * Adds up medals by club from the podiums of main events, then orders and ranks the clubs. Ties
 * still open are returned as text beside the table, each with its event's name.
 */
import { compareText } from '../names'
import { competitionRanks } from '../ranking/ranking'
import type { BracketEvent } from './bracket-matches'
import { finalStandings, medallistsOf, openTies, type Standing } from './standings'

/**
 * The order matters: a standing's rank less one is the index, so rank 3 gives 'bronze'.
 */
const MEDALS = ['gold', 'silver', 'bronze'] as const

interface ClubMedals extends Record<(typeof MEDALS)[number], number> {
  code: string
  name: string
  total: number
}

/** More gold counts before any silver. */
const byMedals = (a: ClubMedals, b: ClubMedals) => b.gold - a.gold || b.silver - a.silver || b.bronze - a.bronze

/**
 * The code comes first, so standings with one club code share a row even if the names differ.
 */
const clubOf = ({ clubCode, clubName, club }: Standing) => clubCode || clubName || club || '—'

/** The medals of each club, and who won them. Places behind a main event's bracket bring none. */
export function medalTable(events: readonly Pick<BracketEvent, 'code' | 'name' | 'team' | 'parent' | 'detail'>[]) {
  const main = events.filter(({ parent }) => !parent)
  const medallists = main
    .map(({ code, name, team, detail }) => ({ code, name, team, podium: medallistsOf(detail) }))
    .filter(({ podium }) => podium.length)
  const ties = main.flatMap(({ name, detail }) =>
    openTies(finalStandings(detail), medallistsOf(detail)).map((names) => `${names} (${name})`),
  )

  const clubs = new Map<string, ClubMedals>()
  for (const standing of medallists.flatMap(({ podium }) => podium)) {
    const { clubCode: code, clubName } = standing
    const key = clubOf(standing)
    // The first medallist found for a club sets the name shown for it.
    const club = clubs.get(key) ?? { code, name: clubName || code || '—', gold: 0, silver: 0, bronze: 0, total: 0 }
    club[MEDALS[standing.rank - 1]!]++
    club.total++
    clubs.set(key, club)
  }
  const ordered = [...clubs.values()].sort((a, b) => byMedals(a, b) || compareText(a.name, b.name))
  // Names only order the lines: clubs equal in gold, silver and bronze count as equal for the
  // rank.
  const ranks = competitionRanks(ordered, (a, b) => byMedals(a, b) === 0)
  return { table: ordered.map((club, index) => ({ rank: ranks[index]!, ...club })), medallists, ties }
}
