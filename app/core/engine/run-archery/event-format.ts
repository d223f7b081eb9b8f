import type { EventsRow } from '../../db/schema'
import { integer } from '../../numbers'
import { FORMATS, type Position, type RaceFormat } from './formats'

/** An event's race, as Ianseo's columns of matches describe it. */
export interface EventFormat extends Required<RaceFormat> {
  id: keyof typeof FORMATS
  /** Seconds for each loop not run. */
  loopPenalty: number
  totalDistance: number
  /** The first phase behind the qualification, and the places in the semi-finals and the finals. */
  phases: number
  semi: number
  final: number
}

const RELAY_FINISH = 40
const POSITIONS: Position[] = ['standing', 'kneeling']

function formatId(team: 0 | 1, mixed: 0 | 1, lap: number): EventFormat['id'] {
  if (team) return mixed ? 'mixedSprint' : 'teamSprint'
  return ({ 1000: '4k', 250: 'kids', 400: 'sprint' } as const)[lap] ?? 'custom'
}

export function eventFormat(event: Partial<EventsRow> = {}): EventFormat {
  const numberOr = (value: unknown, fallback: number) => integer(value ?? null) ?? fallback
  const team = event.EvTeamEvent ? 1 : 0
  const mixed = event.EvMixedTeam ? 1 : 0
  const laps = Math.max(1, numberOr(event.EvFinEnds, 3))
  const lap = numberOr(event.EvTargetSize, 400)
  const id = formatId(team, mixed, lap)
  const { members = 1, distance } = FORMATS[id]
  const penalty = numberOr(event.EvArrowPenalty, 45)
  const finish = team ? RELAY_FINISH : 0
  return {
    id,
    team,
    mixed,
    laps,
    lap,
    penalty,
    finish,
    distance,
    members: team ? event.EvMaxTeamPerson || members : 1,
    loop: numberOr(Number.parseInt(event.EvDistance ?? '', 10), 60),
    arrows: Math.max(1, numberOr(event.EvFinArrows, 6)),
    spots: Math.max(1, numberOr(event.EvE1Arrows, 4)),
    loopPenalty: numberOr(event.EvLoopPenalty, penalty),
    start: event.EvElimType === 1 ? 'interval' : 'mass',
    shoots: Array.from({ length: team ? laps : laps - 1 }, (_, index) =>
      id === 'kids' ? 'standing' : POSITIONS[index % 2]!,
    ),
    totalDistance: laps * lap + finish,
    phases: event.EvFinalFirstPhase ?? 0,
    semi: event.EvElim1 ?? 0,
    final: event.EvElim2 ?? 0,
  }
}

/** The laps that a shoot follows. */
export const shootingLaps = ({ shoots }: Pick<EventFormat, 'shoots'>) => shoots.map((_, index) => index + 1)

/** Which member of a relay runs a lap, from 1: mixed pairs take turns, others run theirs one after the other. */
export function lapRunner(lap: number, { laps, members, mixed }: Pick<EventFormat, 'laps' | 'members' | 'mixed'>) {
  const runners = Math.max(1, members)
  if (mixed) return ((lap - 1) % runners) + 1
  return laps > runners ? Math.ceil((lap * runners) / laps) : Math.min(lap, runners)
}
