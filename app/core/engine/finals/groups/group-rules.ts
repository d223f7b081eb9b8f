/*
 * Reads a tournament's events and category links once, then answers from these lists which event a
 * code means, which events hang below it and which of them are its levels. below narrows the event
 * list, levelsOf narrows below, and describe builds on levelsOf, so none of them queries again.
 */
import type { Database } from '../../../db/database'
import type { EventClassRow, EventsRow } from '../../../db/schema'
import { notFound } from '../../../errors'
import { descendantsOf } from '../../rules/classification-events'
import { isSameCode } from '../../rules/codes'
import { isLevel } from '../bracket'
import { describeGroup, sourcesOf } from './finals-groups'

/** Which of two groups with one code is meant: 1 for the one of teams. */
export interface Kind {
  teamEvent?: number
}

export interface GroupRules {
  events: EventsRow[]
  links: EventClassRow[]
}

export const readRules = async (db: Database, tournamentId: number): Promise<GroupRules> => ({
  events: await db.query('SELECT * FROM Events WHERE EvTournament = ? ORDER BY EvTeamEvent, EvCode', [tournamentId]),
  links: await db.query('SELECT * FROM EventClass WHERE EcTournament = ? ORDER BY EcDivision, EcClass, EcSubClass', [
    tournamentId,
  ]),
})

export const isOfTeams = ({ EvTeamEvent }: Pick<EventsRow, 'EvTeamEvent'>) => EvTeamEvent > 0

export const isGroup = ({ EvCodeParent, EvFinalFirstPhase }: EventsRow) => !EvCodeParent && EvFinalFirstPhase > 0

/**
 * Without teamEvent the first match wins, and as readRules sorts by EvTeamEvent, an individual
 * group comes before a team group of the same code.
 */
export function findGroup({ events }: GroupRules, code: string, { teamEvent }: Kind): EventsRow {
  const found = events.find(
    (event) =>
      !event.EvCodeParent &&
      isSameCode(event.EvCode, code) &&
      (teamEvent === undefined || isOfTeams(event) === teamEvent > 0),
  )
  if (!found) throw notFound(`Finals group ${code} not found`)
  return found
}

/**
 * Only events of the group's own kind are searched, since a team event may bear the same code as
 * an individual one.
 */
export const below = (group: EventsRow, { events }: GroupRules) =>
  descendantsOf(
    group,
    events.filter((event) => isOfTeams(event) === isOfTeams(group)),
  ).toSorted((a, b) => a.EvFirstQualified - b.EvFirstQualified)

export const levelsOf = (group: EventsRow, rules: GroupRules) =>
  below(group, rules).filter((event) => isSameCode(event.EvCodeParent, group.EvCode) && isLevel(event, group))

export const describe = (group: EventsRow, rules: GroupRules) =>
  describeGroup(group, levelsOf(group, rules), sourcesOf(group, rules.events, rules.links))
