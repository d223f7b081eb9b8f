import { groupBy } from '../core/collections'
import type { EventClassRow, EventsRow } from '../core/db/schema'
import { numQualifiedByPhase } from '../core/engine/finals/phases'
import type { RuleRow } from '../core/engine/rules/rule-set'
import type { Category } from './categories'
import type { SetDefinition } from './definition'
import { BOWS } from './french'

interface Contest {
  code: string
  name: string
  isTeam: boolean
  /** A side of a match has `perGroup` archers of every group. */
  groups: Category[][]
  perGroup: number
}

const TEAMS = [
  { code: 'F', name: 'équipe femmes', sexes: ['F'], perGroup: 3 },
  { code: 'H', name: 'équipe hommes', sexes: ['H'], perGroup: 3 },
  { code: 'X', name: 'double mixte', sexes: ['F', 'H'], perGroup: 1 },
]

/** By the number of archers on one side. */
const MATCHES: Record<number, { ends: number; arrows: number; shootOff: number }> = {
  1: { ends: 5, arrows: 3, shootOff: 1 },
  2: { ends: 4, arrows: 4, shootOff: 2 },
  3: { ends: 4, arrows: 6, shootOff: 3 },
}

export const matchArrows = (archers: number) => MATCHES[archers]!.ends * MATCHES[archers]!.arrows

/** The first rounds: a club's competition rarely fills larger brackets. */
const QUARTER_FINALS = 4
const SEMI_FINALS = 2

const individualContests = (categories: readonly Category[]): Contest[] =>
  [...groupBy(categories, ({ bow, age, sex, round }) => bow.code + (round.together ?? age).code + sex.code)].map(
    ([code, members]) => {
      const { bow, age, sex, round } = members[0]!
      const name = `${bow.name} ${(round.together ?? age).name} ${sex.name}`
      return { code, name, isTeam: false, groups: [members], perGroup: 1 }
    },
  )

const teamContests = (categories: readonly Category[]): Contest[] =>
  BOWS.flatMap((bow) => {
    const members = categories.filter((category) => category.bow === bow && category.round.teams)
    if (!members.length) return []
    return TEAMS.map(({ code, name, sexes, perGroup }) => ({
      code: bow.code + code,
      name: `${bow.name} ${name}`,
      isTeam: true,
      groups: sexes.map((sex) => members.filter((member) => member.sex.code === sex)),
      perGroup,
    }))
  })

function eventRow(set: SetDefinition, { code, name, isTeam, groups, perGroup }: Contest, index: number) {
  const { bow, age, round } = groups[0]![0]!
  const { metres, faces } = round.stages[0]!
  const bracket = isTeam ? SEMI_FINALS : QUARTER_FINALS
  const firstPhase = age.from >= (set.matchesFromAge ?? Infinity) ? bracket : 0
  const match = MATCHES[perGroup * groups.length]!
  return {
    EvCode: code,
    EvTeamEvent: Number(isTeam),
    EvTournament: '{ToId}',
    EvEventName: name,
    EvProgr: index + 1,
    EvFinalFirstPhase: firstPhase,
    EvNumQualified: numQualifiedByPhase(firstPhase),
    EvFinalTargetType: faces[0]!.target,
    EvTargetSize: faces[0]!.diameter,
    EvDistance: String(metres),
    EvGolds: set.golds[0],
    EvGoldsChars: set.golds[1],
    EvXNine: set.xNines[0],
    EvXNineChars: set.xNines[1],
    EvMixedTeam: Number(groups.length > 1),
    EvMaxTeamPerson: perGroup * groups.length,
    // Compound archers add up their points, the others win sets.
    EvMatchMode: Number(bow.code !== 'CO'),
    EvElimEnds: match.ends,
    EvElimArrows: match.arrows,
    EvElimSO: match.shootOff,
    EvFinEnds: match.ends,
    EvFinArrows: match.arrows,
    EvFinSO: match.shootOff,
  } satisfies RuleRow<EventsRow>
}

const eventClassRows = ({ code, isTeam, groups, perGroup }: Contest): RuleRow<EventClassRow>[] =>
  groups.flatMap((members, index) =>
    members.map(({ bow, age, sex }) => ({
      EcCode: code,
      EcTeamEvent: isTeam ? index + 1 : 0,
      EcTournament: '{ToId}',
      EcClass: age.code + sex.code,
      EcDivision: bow.code,
      EcSubClass: '',
      EcNumber: perGroup,
    })),
  )

/** An event for each category or group of them, then the team events of each bow. */
export function eventsOf(set: SetDefinition, categories: readonly Category[]) {
  const individual = individualContests(categories)
  const team = teamContests(categories)
  return {
    items: [individual, team].flatMap((contests) => contests.map((contest, index) => eventRow(set, contest, index))),
    classes: [...individual, ...team].flatMap(eventClassRows),
  }
}
