/*
 * Checks a named team while it is composed, writing nothing. `checkTeam` works on rows that were
 * already read and gathers its findings instead of stopping at the first, so a screen can show
 * them together. It looks at the event, name and code first, then at how the chosen archers fill
 * the event's groups, and last at what the shared club field would change elsewhere. That last
 * part needs a field to write, so it is left out for events that go by club.
 */
import { sum } from '../../collections'
import { folded } from '../../db/folded'
import { archerName } from '../names'
import {
  type CompositionStatus,
  clubName,
  compositionStatus,
  eventGroups,
  groupOf,
  isMixed,
  mayCount,
  type TeamArcher,
  type TeamGroup,
  type TeamRows,
  takesPart,
  teamField,
} from './team-formation'

/** A named team as it is being composed. */
export interface TeamProposal {
  /** The code of the team event. */
  event: string
  /** Nothing for a new team. */
  teamId?: number
  name: string
  code: string
  /** The ids of its archers' entries. */
  members: number[]
}

/** What speaks against a proposal, with the values that its text names. */
export interface TeamCheck {
  /**
   * Up to `FIELD_SHARED` the codes come as errors, from `INCOMPLETE` on as warnings.
   */
  code:
    | 'EVENT'
    | 'MODE_CLUB'
    | 'NOT_OURS'
    | 'NAME'
    | 'CODE_FORMAT'
    | 'CODE_TAKEN'
    | 'EMPTY'
    | 'CATEGORY'
    | 'MIX'
    | 'FIELD_SHARED'
    | 'INCOMPLETE'
    | 'RESERVE'
    | 'INACTIVE'
    | 'FLAG_TEAM'
    | 'FLAG_MIXED'
    | 'MOVED'
  params?: Record<string, string | number>
  /** The code of the other event whose teams would change too. */
  other?: string
}

interface CheckedTeam {
  /** Any of them keeps the team from being saved. */
  errors: TeamCheck[]
  warnings: TeamCheck[]
  /**
   * Status and rule are missing only where the event was not found.
   */
  status?: CompositionStatus
  rule?: { need: number; have: number; label: string }[]
}

/**
 * Lower case does not pass, so callers trim and upper-case first: " val-2 " is tested as "VAL-2".
 */
const TEAM_CODE = /^[A-Z0-9-]{1,10}$/
export const isTeamCode = (code: string) => TEAM_CODE.test(code)

const namesOf = (members: readonly TeamArcher[]) => members.map(archerName).join(', ')

/**
 * `groupOf` gives an archer the first group that admits him, so he counts once even if several
 * groups list his category.
 */
const ruleOf = (members: readonly TeamArcher[], groups: readonly TeamGroup[]) =>
  groups.map(({ group, number, classes }) => ({
    need: number,
    have: members.filter((member) => groupOf(member, groups) === group).length,
    label: classes.map(({ division, cls }) => division + cls).join(', '),
  }))

/** Checks a team while it is composed. */
export function checkTeam(rows: TeamRows, proposal: TeamProposal): CheckedTeam {
  const event = rows.events.find(({ EvCode }) => EvCode === proposal.event)
  if (!event) return { errors: [{ code: 'EVENT' }], warnings: [] }

  const errors: TeamCheck[] = []
  const warnings: TeamCheck[] = []
  const refuse = (code: TeamCheck['code'], params?: TeamCheck['params']) => errors.push({ code, params })
  const warn = (code: TeamCheck['code'], params?: TeamCheck['params']) => warnings.push({ code, params })

  const field = teamField(event.EvTeamCreationMode)
  // 0 stands for a new team. It can't be mistaken for a stored one, because `readNamedTeams` drops
  // zeros.
  const teamId = proposal.teamId ?? 0
  const code = proposal.code.trim().toUpperCase()
  if (!field) refuse('MODE_CLUB', { event: event.EvEventName.trim() || event.EvCode })
  if (teamId && !rows.namedTeams.includes(teamId)) refuse('NOT_OURS')
  if (!proposal.name.trim()) refuse('NAME')
  // A code is looked up among the others only once its form is right. The team's own row is left
  // out, or keeping the code unchanged would be refused.
  if (!isTeamCode(code)) refuse('CODE_FORMAT')
  else if (rows.countries.some(({ CoId, CoCode }) => CoId !== teamId && folded(CoCode) === code)) {
    refuse('CODE_TAKEN', { code })
  }

  // Ids given twice count once, and ids without an entry drop out silently here, whereas
  // `checkProposal` in the store refuses them.
  const chosen = new Set(proposal.members)
  const members = rows.entries.filter(({ EnId }) => chosen.has(EnId))
  const groups = eventGroups(event.EvCode, rows.eventClasses)
  const grouped = members.map((member) => ({ member, group: groupOf(member, groups) }))
  // Nobody chosen is set apart, because for an event without groups `compositionStatus` would call
  // an empty team complete.
  const status = members.length ? compositionStatus(grouped, groups) : 'incomplete'
  const rule = ruleOf(members, groups)
  const ruleText = rule.map(({ have, need, label }) => `${have}/${need} ${label}`).join(' · ')
  if (!members.length) refuse('EMPTY')
  for (const { member, group } of grouped) if (!group) refuse('CATEGORY', { name: archerName(member) })
  // Too many in one group and too few in another: with two groups of one place each, two archers
  // in the first give +1 and -1. More archers could not cure that without a reserve, so it is an
  // error, while a mere shortage only warns.
  if (status === 'mix') refuse('MIX', { rule: ruleText })
  if (status === 'incomplete' && members.length) warn('INCOMPLETE', { rule: ruleText })
  if (status === 'reserve') warn('RESERVE', { size: sum(groups.map(({ number }) => number)) })

  const inactive = members.filter((member) => !mayCount(member))
  if (inactive.length) warn('INACTIVE', { names: namesOf(inactive) })
  // Only a warning, since saving enters the members for the event.
  const unticked = members.filter((member) => !takesPart(member, event))
  if (unticked.length) warn(isMixed(event) ? 'FLAG_MIXED' : 'FLAG_TEAM', { names: namesOf(unticked) })
  if (!field) return { errors, warnings, status, rule }

  const clubs = new Map(rows.countries.map((club) => [club.CoId, club]))
  const nameOf = (id: number) => {
    const club = clubs.get(id)
    return club ? clubName(club) : ''
  }
  for (const member of members) {
    // The field holds one club or team per archer, so writing it takes him out of the one he had.
    // 0 means that he has none and counts for his own club.
    const before = member[field]
    if (before && before !== teamId && before !== member.EnCountry) {
      warn('MOVED', { name: archerName(member), from: nameOf(before) })
    } else if (member.EnSubTeam) {
      // A club's second team is told apart by a number that a named team takes away, in all events.
      warn('MOVED', {
        name: archerName(member),
        from: `${nameOf(before || member.EnCountry)} ${member.EnSubTeam}`,
      })
    }
  }

  // Who is in this team already changes nothing for other events by staying, so only newcomers are
  // looked at; for a new team that is everybody.
  const moved = members.filter((member) => !teamId || member[field] !== teamId)
  for (const other of rows.events) {
    // Events whose mode writes the same field read the same value, so a newcomer would change
    // teams there too, if that event admits him and he is entered for it.
    if (other === event || teamField(other.EvTeamCreationMode) !== field) continue
    const otherGroups = eventGroups(other.EvCode, rows.eventClasses)
    const touched = moved.filter((member) => groupOf(member, otherGroups) && takesPart(member, other))
    if (touched.length) {
      const event = other.EvEventName.trim() || other.EvCode
      const params = { event, names: namesOf(touched), field: field === 'EnCountry3' ? 3 : 2 }
      errors.push({ code: 'FIELD_SHARED', params, other: other.EvCode })
    }
  }
  return { errors, warnings, status, rule }
}
