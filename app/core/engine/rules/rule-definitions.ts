import { localDay } from '../../days'

type RuleModule = 'para-categories' | 'individual-finals' | 'team-finals' | 'mixed-team-finals' | 'round-robin'
type RoleState = 'required' | 'optional' | 'disabled'

/** One discipline of archery, as a country's rules have it. */
interface RuleDefinition {
  id: string
  countryProfile: string
  labelKey: string
  descriptionKey: string
  defaultTournamentNameKey: string
  defaultTournamentName: string
  /** Ianseo's number for the discipline's usual competition, where it has one. */
  ianseoTournamentType: number | null
  defaultSubrule: string
  dateStrategy: { type: string; startDay: string; endDay: string }
  ruleModules: { available: RuleModule[]; enabledByDefault: RuleModule[] }
  /** By the names of Ianseo's involved types; the announcer has none there. */
  officialRoles: Record<string, RoleState>
  defaultSettings?: { targetsPerSession: number; archersPerTarget: number }
}

interface Discipline {
  id: string
  /** Its part of the translation keys, where that is not the id. */
  text?: string
  name: string
  type: number | null
  modules: RuleModule[]
  roles: Record<string, RoleState>
  settings?: RuleDefinition['defaultSettings']
}

const PROFILE = 'FR'

const FINALS: RuleModule[] = ['individual-finals', 'team-finals']

const disciplines: Discipline[] = [
  {
    id: 'tae',
    name: 'Outdoor Target Archery',
    type: 3,
    modules: ['para-categories', ...FINALS, 'mixed-team-finals', 'round-robin'],
    roles: { ChairmanJudge: 'required', Jury: 'required', Announcer: 'optional' },
    settings: { targetsPerSession: 20, archersPerTarget: 4 },
  },
  {
    id: 'indoor',
    name: 'Indoor Archery',
    type: 6,
    modules: ['para-categories', ...FINALS],
    roles: { ChairmanJudge: 'required', Jury: 'optional', Announcer: 'optional' },
  },
  {
    id: 'field',
    name: 'Field Archery',
    type: 9,
    modules: FINALS,
    roles: { ChairmanJudge: 'required', Jury: 'optional' },
  },
  {
    id: 'nature',
    name: 'Nature Archery',
    type: null,
    modules: ['team-finals'],
    roles: { ChairmanJudge: 'required', Jury: 'optional' },
  },
  {
    id: '3d',
    name: '3D Archery',
    type: 11,
    modules: FINALS,
    roles: { ChairmanJudge: 'required', Jury: 'optional' },
  },
  { id: 'beursault', name: 'Beursault', type: 50, modules: [], roles: { ChairmanJudge: 'required' } },
  {
    id: 'run-archery',
    text: 'runArchery',
    name: 'Run Archery',
    type: 48,
    modules: FINALS,
    roles: { ChairmanJudge: 'required', Announcer: 'optional' },
  },
  {
    id: 'leisure',
    name: 'Leisure Archery',
    type: 0,
    modules: FINALS,
    roles: { ChairmanJudge: 'optional', Announcer: 'optional' },
  },
]

const definitions: RuleDefinition[] = disciplines.map(({ id, text = id, name, type, modules, roles, settings }) => ({
  id,
  countryProfile: PROFILE,
  labelKey: `competition.discipline.${text}`,
  descriptionKey: `competition.discipline.${text}.description`,
  defaultTournamentNameKey: `competition.defaults.${text}.name`,
  defaultTournamentName: name,
  ianseoTournamentType: type,
  defaultSubrule: 'standard',
  dateStrategy: { type: 'next-weekend', startDay: 'saturday', endDay: 'sunday' },
  ruleModules: { available: modules, enabledByDefault: [] },
  officialRoles: roles,
  ...(settings && { defaultSettings: settings }),
}))

/** There are definitions for one profile only: a competition of any other is run by these. */
export const createTournamentRulesService = () => ({
  getAvailableRulesProfiles: () => [PROFILE],
  getRuleDefinition: async (_profile: string, discipline: string): Promise<RuleDefinition | null> =>
    definitions.find(({ id }) => id === discipline.trim()) ?? null,
  getOfficialRoleDefinitions: ({ officialRoles }: RuleDefinition) =>
    Object.entries(officialRoles).map(([id, state]) => ({ id, state })),
})

const IANSEO_TOUR_TYPE_DISCIPLINES = {
  tae: [1, 2, 3, 4, 5, 18, 37, 39],
  indoor: [6, 7, 8, 14, 22],
  field: [9, 10, 12, 17],
  '3d': [11, 13],
  'run-archery': [48],
  beursault: [50],
}

/** The discipline of a competition's `ToType`, empty where Ianseo has none for it. */
export const disciplineForIanseoType = (type: number | string | null | undefined): string =>
  Object.entries(IANSEO_TOUR_TYPE_DISCIPLINES).find(([, types]) => types.includes(Number(type)))?.[0] ?? ''

const SATURDAY = 6

/** Saturday and Sunday after the given day; on a Saturday those of the next week. */
export function getNextWeekendDates(today = new Date()) {
  const dayAfter = (days: number) => localDay(new Date(today.getFullYear(), today.getMonth(), today.getDate() + days))
  const saturday = SATURDAY - today.getDay() || 7
  return { startDate: dayAfter(saturday), endDate: dayAfter(saturday + 1) }
}
