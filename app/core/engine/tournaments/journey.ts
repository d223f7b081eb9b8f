import { groupBy, sum } from '../../collections'
import type { EventsRow, FinalsRow, QualificationsRow, SessionRow, TeamFinalsRow } from '../../db/schema'
import type { Official } from './officials.store'
import type { Timing } from './tournament-timing'

export type StepKey =
  'configuration' | 'registrations' | 'planning' | 'officials' | 'field' | 'scores' | 'finals' | 'results'

export type StepState = 'done' | 'current' | 'alert' | 'future'

/** A step of the way from a competition's configuration to its results. */
export interface JourneyStep {
  key: StepKey
  state: StepState
  /** From 0 to 100. */
  pct: number
  /** How many archers have a score, or how many brackets a winner, once there is something to count. */
  count?: { done: number; total: number }
}

/** What the steps read of a competition. */
export interface JourneyRows {
  sessions: readonly Pick<SessionRow, 'SesType'>[]
  entries: readonly unknown[]
  qualifications: readonly Pick<QualificationsRow, 'QuScore' | 'QuHits' | 'QuIrmType' | 'QuTargetNo'>[]
  events: readonly Pick<EventsRow, 'EvFinalFirstPhase'>[]
  finals: readonly Pick<FinalsRow, 'FinEvent' | 'FinAthlete' | 'FinMatchNo' | 'FinWinLose'>[]
  team_finals: readonly Pick<TeamFinalsRow, 'TfEvent' | 'TfTeam' | 'TfMatchNo' | 'TfWinLose'>[]
}

const percentage = (done: number, total: number) => (total ? Math.round((done * 100) / total) : 0)

const simpleStep = (key: StepKey, isDone: boolean, otherwise: StepState, pct = 0): JourneyStep => ({
  key,
  state: isDone ? 'done' : otherwise,
  pct: isDone ? 100 : pct,
})

/** An archer who retired or did not start is as good as scored. */
function getScoresStep({ qualifications }: JourneyRows, timing: Timing): JourneyStep {
  const total = qualifications.length
  const done = qualifications.filter((row) => row.QuScore > 0 || row.QuHits > 0 || row.QuIrmType > 0).length
  const isUnderWay = done > 0 || (total > 0 && timing !== 'future')
  const state = total > 0 && done === total ? 'done' : isUnderWay ? 'current' : 'future'
  return { key: 'scores', state, pct: percentage(done, total), count: done > 0 ? { done, total } : undefined }
}

/** The brackets that have archers or teams in them; none when the competition ends with its qualification. */
function getFinalsStep({ events, finals, team_finals }: JourneyRows, areScoresDone: boolean): JourneyStep | undefined {
  if (!events.some(({ EvFinalFirstPhase }) => EvFinalFirstPhase > 0)) return undefined
  // The gold match is played on the places 0 and 1.
  const places = [
    ...finals.map((row) => ({
      bracket: `individual ${row.FinEvent}`,
      isTaken: row.FinAthlete > 0,
      isWinner: row.FinMatchNo <= 1 && row.FinWinLose === 1,
    })),
    ...team_finals.map((row) => ({
      bracket: `team ${row.TfEvent}`,
      isTaken: row.TfTeam > 0,
      isWinner: row.TfMatchNo <= 1 && row.TfWinLose === 1,
    })),
  ]
  const drawn = [...groupBy(places, ({ bracket }) => bracket).values()].filter((bracket) =>
    bracket.some(({ isTaken }) => isTaken),
  )
  const total = drawn.length
  const done = drawn.filter((bracket) => bracket.some(({ isWinner }) => isWinner)).length
  const state = total > 0 && done === total ? 'done' : total > 0 || areScoresDone ? 'current' : 'future'
  return { key: 'finals', state, pct: percentage(done, total), count: total > 0 ? { done, total } : undefined }
}

/** The steps in their order, each as far as the competition's rows show it. */
export function getSimpleSteps(rows: JourneyRows, responsibleJudge: Official | null, timing: Timing): JourneyStep[] {
  const { sessions, entries, qualifications } = rows
  const scores = getScoresStep(rows, timing)
  const finals = getFinalsStep(rows, scores.state === 'done')
  const isShot = scores.state === 'done' && (!finals || finals.state === 'done')
  return [
    simpleStep('configuration', true, 'current'),
    simpleStep('registrations', qualifications.length + entries.length > 0, 'current', 25),
    simpleStep(
      'planning',
      sessions.some(({ SesType }) => SesType === 'Q'),
      'future',
    ),
    simpleStep('officials', responsibleJudge !== null, 'alert'),
    simpleStep(
      'field',
      qualifications.some(({ QuTargetNo }) => QuTargetNo.trim()),
      'future',
    ),
    scores,
    ...(finals ? [finals] : []),
    simpleStep('results', false, isShot ? 'current' : 'future'),
  ]
}

/** How far the whole way is gone, from 0 to 100. */
export const getProgress = (steps: readonly JourneyStep[]) =>
  Math.round(sum(steps.map(({ pct }) => pct)) / steps.length)
