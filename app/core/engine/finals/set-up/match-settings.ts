import type { EventsRow, TournamentRow } from '../../../db/schema'
import { integer } from '../../../numbers'
import { RUN_ARCHERY_TYPE } from '../../run-archery/formats'
import { roundBit, STANDARD_PHASES, valueFirstPhase } from '../phases'

/** One match format of an event. */
export interface EndsFormat {
  ends: number
  /** Arrows an end. */
  arrows: number
  /** Arrows of a shoot-off. */
  so: number
}

/** How a round of an event is shot. */
export interface RoundSettings {
  phase: number
  /** Whether it takes the elimination format rather than the final one. */
  elim: boolean
  /** Whether both opponents shoot on one target. */
  twoPerTarget: boolean
  /** Whether two matches share a target, or a pair of targets. */
  twoMatches: boolean
}

/** How teams are made. */
export interface TeamBuild {
  creationMode: number
  partial: boolean
  multiTeam: boolean
  /** The most teams of a club; 0 for any number. */
  multiTeamNo: number
}

export interface MatchSettings {
  code: string
  name: string
  team: boolean
  firstPhase: number
  drawn: boolean
  /** 0 where the total counts, 1 for sets. */
  matchMode: number
  elim: EndsFormat
  fin: EndsFormat
  /** Of each round, the first one played in front. */
  phases: RoundSettings[]
  teamBuild: TeamBuild & { mixed: boolean; size: number }
}

/** What may be changed of it; what is left out stays as it is. */
export interface SettingsChange {
  matchMode?: number
  elim?: Partial<EndsFormat>
  fin?: Partial<EndsFormat>
  phases?: readonly Partial<RoundSettings>[]
  team?: Partial<TeamBuild>
}

/** The columns that have a bit for each round. */
const MASKS = {
  elim: 'EvMatchArrowsNo',
  twoPerTarget: 'EvFinalAthTarget',
  twoMatches: 'EvMatchMultipleMatches',
} as const
type Mask = keyof typeof MASKS
const MASK_NAMES = Object.keys(MASKS) as Mask[]

/** Changing one of these makes the teams anew. */
export const TEAM_BUILD_COLUMNS = ['EvTeamCreationMode', 'EvPartialTeam', 'EvMultiTeam', 'EvMultiTeamNo'] as const

/** The rounds of a bracket, first round first, bronze included. */
export const bracketPhases = (firstPhase: number) =>
  firstPhase ? STANDARD_PHASES.filter((phase) => phase <= valueFirstPhase(firstPhase)) : []

export function settingsOfRound(event: EventsRow, phase: number): RoundSettings {
  const isSet = (mask: Mask) => (event[MASKS[mask]] & roundBit(phase)) !== 0
  return { phase, elim: isSet('elim'), twoPerTarget: isSet('twoPerTarget'), twoMatches: isSet('twoMatches') }
}

/** The masks with the bits of the given rounds; all other rounds keep theirs, for a bracket of another size. */
function writePhaseSettings(event: EventsRow, rounds: readonly Partial<RoundSettings>[]) {
  const known = rounds.filter(({ phase }) => phase !== undefined && STANDARD_PHASES.includes(phase))
  return Object.fromEntries(
    MASK_NAMES.map((name) => [
      MASKS[name],
      known.reduce((mask, round) => {
        if (round[name] === undefined) return mask
        const bit = roundBit(round.phase!)
        return round[name] ? mask | bit : mask & ~bit
      }, event[MASKS[name]]),
    ]),
  )
}

const clamp = (value: unknown, least: number, most: number) => Math.min(most, Math.max(least, integer(value) ?? 0))

function formatColumns(prefix: 'EvElim' | 'EvFin', format?: Partial<EndsFormat>) {
  const columns = [
    ['Ends', format?.ends, 12],
    ['Arrows', format?.arrows, 9],
    ['SO', format?.so, 9],
  ] as const
  const given = columns.filter(([, value]) => value !== undefined)
  return Object.fromEntries(given.map(([column, value, most]) => [`${prefix}${column}`, clamp(value, 1, most)]))
}

function teamColumns({ creationMode, partial, multiTeam, multiTeamNo }: Partial<TeamBuild> = {}) {
  return {
    ...(creationMode !== undefined && { EvTeamCreationMode: clamp(creationMode, 0, 3) }),
    ...(partial !== undefined && { EvPartialTeam: Number(Boolean(partial)) }),
    ...(multiTeam !== undefined && { EvMultiTeam: Number(Boolean(multiTeam)) }),
    ...(multiTeamNo !== undefined && { EvMultiTeamNo: clamp(multiTeamNo, 0, 9) }),
  }
}

/** The columns of an event that a change sets. */
export const eventSettingsPatch = (event: EventsRow, change: SettingsChange): Partial<EventsRow> => ({
  ...(change.matchMode !== undefined && { EvMatchMode: change.matchMode === 1 ? 1 : 0 }),
  ...formatColumns('EvElim', change.elim),
  ...formatColumns('EvFin', change.fin),
  ...(change.phases && writePhaseSettings(event, change.phases)),
  ...teamColumns(change.team),
})

export const describeSettings = (event: EventsRow): MatchSettings => ({
  code: event.EvCode,
  name: event.EvEventName || event.EvCode,
  team: event.EvTeamEvent === 1,
  firstPhase: event.EvFinalFirstPhase,
  drawn: event.EvShootOff === 1,
  matchMode: event.EvMatchMode,
  elim: { ends: event.EvElimEnds, arrows: event.EvElimArrows, so: event.EvElimSO },
  fin: { ends: event.EvFinEnds, arrows: event.EvFinArrows, so: event.EvFinSO },
  phases: bracketPhases(event.EvFinalFirstPhase).map((phase) => settingsOfRound(event, phase)),
  teamBuild: {
    creationMode: event.EvTeamCreationMode,
    partial: event.EvPartialTeam === 1,
    multiTeam: event.EvMultiTeam === 1,
    multiTeamNo: event.EvMultiTeamNo,
    mixed: event.EvMixedTeam === 1,
    size: event.EvMaxTeamPerson,
  },
})

type EliminationStage = { kind: 'rounds'; rounds: number } | { kind: 'poolsWa' | 'poolsWg'; archers: number }

/** The stage between qualification and finals that only Ianseo runs, in some field and 3D events. */
export function ianseoEliminationStage({
  ToType,
  EvElimType,
  EvElim1,
  EvElim2,
}: Pick<TournamentRow, 'ToType'> & Pick<EventsRow, 'EvElimType' | 'EvElim1' | 'EvElim2'>):
  | EliminationStage
  | undefined {
  if (ToType === RUN_ARCHERY_TYPE) return undefined
  if (EvElimType === 3) return { kind: 'poolsWa', archers: EvElim2 }
  if (EvElimType === 4) return { kind: 'poolsWg', archers: EvElim2 }
  const rounds = [EvElim1, EvElim2].filter(Boolean).length
  return (EvElimType === 1 || EvElimType === 2) && rounds ? { kind: 'rounds', rounds } : undefined
}
