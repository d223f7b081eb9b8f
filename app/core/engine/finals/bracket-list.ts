/*
 * Lists the individual or team events of a competition with how far each has come, from having no
 * bracket to having a winner. The rows of all events are read up front by a few queries and then
 * matched to each event in memory. For each event the entrants yield the ties and the number
 * ranked, these yield the status, and only a finished event is asked for its open places.
 */
import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import type { EventClassRow, EventsRow, IndividualsRow } from '../../db/schema'
import { descendantsOf } from '../rules/classification-events'
import { isSameCode } from '../rules/codes'
import { RUN_ARCHERY_TYPE } from '../run-archery/formats'
import { isLevel } from './bracket'
import { openPlaces } from './bracket-rounds'
import { withPlaces } from './places'
import { countRegistered } from './registered'
import { pendingTies } from './seeding'

/** Where an event stands on its way to the podium. */
export type BracketStatus = 'off' | 'waiting' | 'shootoff' | 'ready' | 'running' | 'done'

/** An event in the list of all. */
export interface BracketSummary {
  code: string
  team: boolean
  name: string
  /** The event above a classification event, else empty. */
  parent: string
  firstPhase: number
  numQualified: number
  /**
   * An event that stores 0 here counts as starting from place 1.
   */
  firstQualified: number
  matchMode: number
  /** For how many archers it is there; a team begins with their scores. */
  registered: number
  entrants: number
  /**
   * Entrants with a rank other than 0; without any, an event with a bracket is still waiting.
   */
  ranked: number
  /**
   * Counted only between setting up a bracket and drawing it, else 0.
   */
  pendingTies: number
  status: BracketStatus
  /** Of an event that has a winner, the places still to be shot for: "13–16". */
  openPlaces: string
}

/**
 * Indexed by Number(team), so individuals must come first. Both queries return the same column
 * names, which lets one row type and one path serve both kinds. A team's id joins club and
 * sub-team: club 12 with sub-team 2 becomes 12002. Lower slot numbers belong to later rounds, so a
 * win in slot 0 or 1 ends the bracket.
 */
const KINDS = [
  {
    ranked: `SELECT IndEvent AS event, IndId AS id, IndRank, IndSO, IndRankFinal, IndIrmType, IndIrmTypeFinal
      FROM Individuals WHERE IndTournament = ?`,
    won: 'SELECT DISTINCT FinEvent AS event FROM Finals WHERE FinTournament = ? AND FinMatchNo < 2 AND FinWinLose = 1',
  },
  {
    ranked: `SELECT TeEvent AS event, TeCoId * 1000 + TeSubTeam AS id, TeRank AS IndRank, TeSO AS IndSO,
        TeRankFinal AS IndRankFinal, TeIrmType AS IndIrmType, TeIrmTypeFinal AS IndIrmTypeFinal
      FROM Teams WHERE TeTournament = ? AND TeFinEvent = 1`,
    won: 'SELECT DISTINCT TfEvent AS event FROM TeamFinals WHERE TfTournament = ? AND TfMatchNo < 2 AND TfWinLose = 1',
  },
]

type EntrantRow = Pick<IndividualsRow, 'IndRank' | 'IndSO' | 'IndRankFinal' | 'IndIrmType' | 'IndIrmTypeFinal'> & {
  event: string
  id: number
}

/**
 * The order of the checks matters: without a first phase an event is off even when archers are
 * ranked, and a win counts only once the event is drawn. Three ranked archers and one tie before
 * the draw give "shootoff"; the same after it give "running" until somebody has won.
 */
export function statusOf(
  event: Pick<EventsRow, 'EvFinalFirstPhase' | 'EvShootOff'>,
  ranked: number,
  ties: number,
  isWon: boolean,
): BracketStatus {
  if (!event.EvFinalFirstPhase) return 'off'
  if (!ranked) return 'waiting'
  if (event.EvShootOff !== 1) return ties ? 'shootoff' : 'ready'
  return isWon ? 'done' : 'running'
}

/** The events of one kind in their order; races have phases of their own in place of brackets. */
export async function listBrackets(db: Database, tournamentId: number, team: boolean): Promise<BracketSummary[]> {
  const events = await db.query<EventsRow>(
    `SELECT Events.* FROM Events JOIN Tournament ON ToId = EvTournament
     WHERE EvTournament = ? AND EvTeamEvent = ? AND ToType <> ? ORDER BY EvProgr, EvCode`,
    [tournamentId, Number(team), RUN_ARCHERY_TYPE],
  )
  const kind = KINDS[Number(team)]!
  const rows = await db.query<EntrantRow>(kind.ranked, [tournamentId])
  const links = await db.query<EventClassRow>('SELECT * FROM EventClass WHERE EcTournament = ?', [tournamentId])
  const registeredIn = await countRegistered(db, tournamentId, links)
  const won = await db.query<{ event: string }>(kind.won, [tournamentId])
  const entrants = groupBy(rows, ({ event }) => event)

  return events.map((event): BracketSummary => {
    const members = entrants.get(event.EvCode) ?? []
    // Only levels directly below this event are drawn together with it, so deeper descendants and
    // brackets for losers must not add ties here.
    const levels = descendantsOf(event, events).filter(
      (each) => isSameCode(each.EvCodeParent, event.EvCode) && isLevel(each, event),
    )
    const isPending = event.EvFinalFirstPhase > 0 && event.EvShootOff !== 1
    const ties = isPending ? pendingTies(event, new Map(members.map((row) => [row.id, row])), levels).length : 0
    const ranked = members.filter(({ IndRank }) => IndRank).length
    const isWon = won.some((row) => row.event === event.EvCode)
    const status = statusOf(event, ranked, ties, isWon)
    const places = members.map(({ IndRank, IndRankFinal, IndIrmType, IndIrmTypeFinal }) => ({
      rank: IndRank,
      finalRank: IndRankFinal,
      irm: IndIrmType,
      irmFinal: IndIrmTypeFinal,
    }))
    return {
      code: event.EvCode,
      team,
      name: event.EvEventName || event.EvCode,
      parent: event.EvCodeParent,
      firstPhase: event.EvFinalFirstPhase,
      numQualified: event.EvNumQualified,
      firstQualified: event.EvFirstQualified || 1,
      matchMode: event.EvMatchMode,
      registered: registeredIn(event),
      entrants: members.length,
      ranked,
      pendingTies: ties,
      status,
      openPlaces: status === 'done' ? openPlaces(withPlaces(places, true)) : '',
    }
  })
}
