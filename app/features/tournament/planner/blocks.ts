import { type Day, dayOf } from '../../../core/days'
import {
  type FinalsScheduleGroup,
  resolveFinalsPhaseTitle,
  writeTargets,
} from '../../../core/engine/finals/finals-schedule'
import type { SessionDraft } from '../../../core/engine/sessions/session-drafts'
import { endOfLine, isInfoLine, type ProgramLine } from '../../../core/engine/tournaments/programme-lines'
import type { Translate } from '../../../core/i18n/i18n'

type BlockType = 'admin' | 'info' | 'qualification' | 'elimination' | 'final_individual' | 'final_team'

/** Something that takes place during the competition, as the planner shows it. */
export interface PlannerBlock {
  id: string
  type: BlockType
  title: string
  /** What there is to know besides, in the order of its weight. */
  details: string[]
  /** Empty while it has no day; then it has no times either. */
  day: Day
  startTime: string
  endTime: string
  /** What it stands for; a block of the finals' schedule has neither, and is not changed here. */
  session?: SessionDraft
  line?: ProgramLine
}

const TYPES: Record<string, BlockType> = {
  Q: 'qualification',
  E: 'elimination',
  F: 'final_individual',
  T: 'final_team',
}

export const typeLabels = (t: Translate): Record<BlockType, string> => ({
  admin: t('planner.type.admin', 'Admin'),
  info: t('planner.type.info', 'Information'),
  qualification: t('planner.type.qualification', 'Qualification'),
  elimination: t('planner.type.elimination', 'Elimination'),
  final_individual: t('planner.type.final_individual', 'Individual finals'),
  final_team: t('planner.type.final_team', 'Team finals'),
})

const filled = (...texts: (string | false)[]) => texts.filter((text) => text !== false && text !== '') as string[]

function lineBlock(line: ProgramLine, t: Translate): PlannerBlock {
  const { uid, day, startTime, sesType, title, subtitle, text, location, targets } = line
  const type = TYPES[sesType] ?? (isInfoLine(line) ? 'info' : 'admin')
  const [first = typeLabels(t)[type], ...others] = filled(title, subtitle, text)
  return {
    id: `line-${uid}`,
    type,
    title: first,
    details: filled(
      ...others,
      location,
      targets && t('tournaments.plannerFinalsTargets', { targets }, 'Targets {targets}'),
    ),
    day,
    startTime,
    endTime: endOfLine(line),
    line,
  }
}

function sessionBlock(session: SessionDraft, index: number, t: Translate): PlannerBlock {
  const { name, date, location, targetsCount, archersPerTarget, isDifferentiatedDistances, distanceDetails } = session
  const [{ startTime, endTime, comments }, ...others] = distanceDetails
  return {
    id: `session-${session.originalOrder ?? `new-${index}`}`,
    type: 'qualification',
    title: name,
    details: filled(
      t(
        'tournaments.plannerCapacity',
        { targets: targetsCount, archers: archersPerTarget },
        '{targets} {targets|target|targets} of {archers}',
      ),
      location,
      comments,
      // The block stands where the first one does.
      ...(isDifferentiatedDistances && date ? others : []).flatMap((distance) => [
        `${t('tournaments.form.distanceN', { n: distance.distanceNo }, 'Distance {n}')} ${distance.startTime} – ${distance.endTime}`,
        distance.comments,
      ]),
    ),
    day: date,
    startTime: date && startTime,
    endTime: date && endTime,
    session,
  }
}

function finalsBlock(group: FinalsScheduleGroup, t: Translate): PlannerBlock {
  const { teamEvent, phase, matchCount, scheduledCount, startTime, targets } = group
  const day = dayOf(group.day) ?? ''
  return {
    id: `finals-${teamEvent}-${phase}-${group.day}`,
    type: teamEvent ? 'final_team' : phase > 1 ? 'elimination' : 'final_individual',
    title: resolveFinalsPhaseTitle(phase, t),
    details: filled(
      // Each match stands there twice, once for each side.
      t('tournaments.plannerFinalsMatchCount', { count: Math.ceil(matchCount / 2) }, '{count} {count|match|matches}'),
      targets.length > 0 &&
        t('tournaments.plannerFinalsTargets', { targets: writeTargets(targets) }, 'Targets {targets}'),
      scheduledCount < matchCount && t('tournaments.plannerFinalsPartial', 'Some matches not yet scheduled'),
    ),
    day,
    startTime: day && startTime,
    endTime: '',
  }
}

interface Plan {
  sessions: readonly SessionDraft[]
  lines: readonly ProgramLine[]
  finals: readonly FinalsScheduleGroup[]
}

/** All that takes place, in the order in which it does; what has no day stands behind. */
export function buildBlocks({ sessions, lines, finals }: Plan, t: Translate): PlannerBlock[] {
  const numbers = sessions.map(({ originalOrder }) => originalOrder)
  const keyOf = ({ day, startTime }: PlannerBlock) => `${day || 'undated'} ${startTime}`
  return [
    // A session's own block stands for the programme's line of it.
    ...lines
      .filter(({ sesType, sesOrder }) => sesType !== 'Q' || !numbers.includes(sesOrder))
      .map((line) => lineBlock(line, t)),
    ...sessions.map((session, index) => sessionBlock(session, index, t)),
    // Of the others, nothing is planned yet.
    ...finals.filter(({ day, targets }) => dayOf(day) || targets.length).map((group) => finalsBlock(group, t)),
  ].sort((one, other) => keyOf(one).localeCompare(keyOf(other)) || one.title.localeCompare(other.title))
}
