import type { Database } from '../../db/database'
import type { EventsRow, TournamentRow } from '../../db/schema'
import { updateRows } from '../../db/statements'
import { notFound } from '../../errors'
import { type ParamMap, type ParamValue, serializeIanseoValue, unserializeIanseoMap } from '../settings/module-params'

/** The last two columns belong to some versions of Ianseo only. */
type Event = Partial<EventsRow & { EvElimPool: number; EvRobin: number }>

const ROUND_ROBIN = 5

const anyOf = (...values: (number | undefined)[]) => values.some((value = 0) => value > 0)

const hasFinals = (event: Event) => anyOf(event.EvFinalFirstPhase, event.EvNumQualified)
const hasElimination = ({ EvElimType, EvE1Ends, EvE1Arrows, EvE2Ends, EvE2Arrows }: Event) =>
  anyOf(EvElimType, EvE1Ends, EvE1Arrows, EvE2Ends, EvE2Arrows)

/** Ianseo's menus that depend on the events: the flags that show each, and the lists of the events in it. */
const MENUS: readonly { flags: string[]; lists: string[]; includes(event: Event): boolean }[] = [
  {
    flags: ['MenuElimDo', 'MenuElimOn'],
    lists: ['MenuElim1', 'MenuElim2'],
    includes: (event) => !event.EvTeamEvent && hasElimination(event),
  },
  { flags: ['MenuElimPoolDo'], lists: ['MenuElimPool'], includes: (event) => anyOf(event.EvElimPool) },
  {
    flags: ['MenuFinIDo', 'MenuFinIOn'],
    lists: ['MenuFinI'],
    includes: (event) => !event.EvTeamEvent && hasFinals(event),
  },
  {
    flags: ['MenuFinTDo', 'MenuFinTOn'],
    lists: ['MenuFinT'],
    includes: (event) => Boolean(event.EvTeamEvent) && hasFinals(event),
  },
  {
    flags: ['MenuRobinDo', 'MenuRobinOn'],
    lists: ['MenuRobin'],
    includes: (event) => event.EvElimType === ROUND_ROBIN || anyOf(event.EvRobin),
  },
]

const mapOf = (value?: ParamValue): ParamMap =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? value : {}

/** The options of a competition with the menus that its events need; all other options stay. */
export function computeIanseoTournamentOptions(
  options: ParamMap,
  tournament: Pick<TournamentRow, 'ToUseHHT'>,
  events: readonly Event[],
): ParamMap {
  const codeOf = ({ EvCode = '' }: Event) => EvCode.trim()
  const known = new Set(events.map(codeOf).filter(Boolean))
  const computed: ParamMap = { ...options, MenuHHT: tournament.ToUseHHT > 0 }
  for (const { flags, lists, includes } of MENUS) {
    const codes = events.filter(includes).map(codeOf).filter(Boolean)
    for (const flag of flags) computed[flag] = codes.length > 0
    for (const list of lists) {
      // Ianseo may have switched an event on by itself; it stays so as long as the event stands.
      const kept = Object.entries(mapOf(options[list])).filter(([code, isOn]) => isOn && known.has(code))
      computed[list] = Object.fromEntries([...kept, ...codes.map((code) => [code, true])])
    }
  }
  return computed
}

/** Brings Ianseo's menus in line with the events, after a write that may have changed either. */
export async function refreshIanseoTournamentOptions(db: Database, tournamentId: number): Promise<ParamMap> {
  const [tournament] = await db.query<Pick<TournamentRow, 'ToOptions' | 'ToUseHHT'>>(
    'SELECT ToOptions, ToUseHHT FROM Tournament WHERE ToId = ?',
    [tournamentId],
  )
  if (!tournament) throw notFound('Tournament not found')
  const events = await db.query<EventsRow>('SELECT * FROM Events WHERE EvTournament = ? ORDER BY EvTeamEvent, EvCode', [
    tournamentId,
  ])
  const options = computeIanseoTournamentOptions(unserializeIanseoMap(tournament.ToOptions), tournament, events)
  await db.transaction([updateRows('Tournament', { ToOptions: serializeIanseoValue(options) }, { ToId: tournamentId })])
  return options
}
