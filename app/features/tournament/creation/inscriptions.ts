import type { SessionRow } from '../../../core/db/schema'
import type { SessionScheduleItem } from '../../../core/engine/sessions/session-schedule'
import type { NewCompetition } from '../../../core/services/creation.service'
import type { CompetitionExport } from '../../../core/services/inscriptions-sync.service'
import type { SetEntry } from '../../../core/services/rule-sets'

type Competition = NonNullable<CompetitionExport['competition']>

/** Ianseo's types by the disciplines of the online registration service; any other is shot outdoors. */
const INSCRIPTIONS_DISCIPLINE_TO_TYPE: Record<string, number> = {
  'indoor-18m': 6,
  'indoor-25m': 7,
  'outdoor-70m': 3,
  'outdoor-50m': 3,
}
const OUTDOORS = 3

const DEFAULT_SET_FILE_BY_TYPE: Record<number, string> = {
  3: 'SetFRTAE-Valides.json',
  6: 'SetFrSelectif.json',
  7: 'SetFrSelectif-Type7.json',
  8: 'SetFrSelectif-Type8.json',
  50: 'SetFrBeursault.json',
}

/** The rule set of a competition: the one that was chosen there, else the usual one of its discipline. */
export function setFor({ discipline = '', marwenSetFile = '' }: Competition, sets: readonly SetEntry[]): SetEntry {
  const type = INSCRIPTIONS_DISCIPLINE_TO_TYPE[discipline.trim()] ?? OUTDOORS
  const ofType = sets.filter(({ toType }) => toType === type)
  const named = (file = '') => ofType.find((set) => set.file.toLowerCase() === file.toLowerCase())
  const set = named(marwenSetFile.trim().split('/').at(-1)) ?? named(DEFAULT_SET_FILE_BY_TYPE[type]) ?? ofType[0]
  if (!set) throw new Error('tournaments.errors.missingRuleSet')
  return set
}

const dayIn = (moment = '') => moment.slice(0, 10)

/** The sessions that archers could choose from, each with as many targets as the first one has here. */
export const sessionsFrom = (
  { sessions = [], eventDate }: Competition,
  { SesTar4Session, SesAth4Target }: Pick<SessionRow, 'SesTar4Session' | 'SesAth4Target'>,
): SessionScheduleItem[] =>
  sessions.map(({ name, sessionDate, startsAt }, index) => ({
    originalOrder: index ? null : 1,
    name,
    date: dayIn(sessionDate || eventDate),
    startTime: startsAt,
    targetsCount: SesTar4Session,
    archersPerTarget: SesAth4Target,
  }))

/** What the service says of the competition itself. */
export const competitionFrom = (competition: Competition): NewCompetition => ({
  name: competition.name,
  startDate: dayIn(competition.eventDate),
  endDate: dayIn(competition.eventEndDate),
  location: competition.locationCity?.trim() || competition.locationName?.trim(),
  organizerCode: competition.organizerCode?.trim(),
  organizerName: competition.organizerName?.trim(),
})
