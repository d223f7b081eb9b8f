import { groupBy } from '../../collections'
import { type EventFormat, lapRunner } from './event-format'

export interface Runner {
  id: number
  name: string
  sex: number
  /** Of the relay's two or more kinds of runners, the one for which an archer counts. */
  group: number
  clubId: number
}

export interface Relay {
  clubId: number
  /** 0 for the club's first team. */
  subTeam: number
  /** All of the club who may run. */
  members: Runner[]
}

type Format = Pick<EventFormat, 'laps' | 'members' | 'mixed'>

const half = ({ members }: Format) => Math.max(1, Math.round(members / 2))
const inGroup = (runners: readonly Runner[], group: number) => runners.filter((runner) => runner.group === group)

/** How many teams the runners of a club can fill. */
function teamCount(runners: readonly Runner[], format: Format) {
  if (!format.mixed) return Math.floor(runners.length / format.members)
  return Math.min(...[1, 2].map((group) => Math.floor(inGroup(runners, group).length / half(format))))
}

/** The relays that clubs can field, one a club unless the event takes several. */
export const possibleRelays = (runners: readonly Runner[], format: Format, isMultiTeam: boolean): Relay[] =>
  [...groupBy(runners, ({ clubId }) => clubId)].flatMap(([clubId, members]) => {
    const count = teamCount(members, format)
    return Array.from({ length: isMultiTeam ? count : Math.min(1, count) }, (_, subTeam) => ({
      clubId,
      subTeam,
      members,
    }))
  })

/** Who runs each lap of a team that nobody has composed yet; 0 where its club lacks somebody. */
export function defaultRunners({ members, subTeam }: Pick<Relay, 'members' | 'subTeam'>, format: Format): number[] {
  const each = half(format)
  const team = format.mixed
    ? Array.from({ length: each }, (_, index) =>
        [1, 2].map((group) => inGroup(members, group)[subTeam * each + index]),
      ).flat()
    : members.slice(subTeam * format.members)
  return Array.from({ length: format.laps }, (_, index) => team[lapRunner(index + 1, format) - 1]?.id ?? 0)
}
