/*
 * Reads what teams come from and writes named teams, their deletion and the mode of an event. A
 * named team lives in three places: a row among the clubs, its id in the list of named teams, and
 * a club field on each of its archers' entries. Every write passes through `change`, which checks
 * the locks, reads the rows afresh, lets a callback refuse or build the statements, and runs these
 * in one transaction. The ranks are recomputed around that write, and the answer is the state read
 * afterwards.
 */
import type { Database, Statement } from '../../db/database'
import { folded } from '../../db/folded'
import { takeIds } from '../../db/ids'
import { deleteRows, insertRow, type RowValues, updateRows } from '../../db/statements'
import { badRequest, codedError, notFound } from '../../errors'
import { clubOnCards, withoutMarksOf } from '../badges/people.store'
import { LOCK_BITS } from '../locks/lock-bits'
import { assertUnlocked } from '../locks/locks.store'
import type { KnownBrackets } from '../operations/known-brackets'
import { type Change, requireSeen } from '../operations/seen'
import { recomputeAfter } from '../ranking/qualification-ranking.store'
import { readNamedTeams, setNamedTeams } from './named-teams.store'
import { isTeamCode, type TeamProposal } from './team-checks'
import { eventGroups, groupOf, isMixed, type TeamEvent, type TeamRows, teamField } from './team-formation'
import { TEAM_MODES } from './team-modes'

/**
 * Longer names are cut, not refused.
 */
const MOST_IN_NAME = 80
/** As wide as rankings show a club. */
const MOST_IN_SHORT_NAME = 30

/**
 * For proposals that go against a rule or the present state; things that don't exist are answered
 * with `notFound` instead.
 */
const refused = (code: string, message: string) => codedError(code, message, { status: 409 })

/**
 * The rows come from several queries, so they fit together only if nothing is written in between;
 * `load` holds the database exclusively for that. Archers without a qualification row are kept,
 * with zeros for their scores.
 */
export async function readTeams(db: Database, tournamentId: number): Promise<TeamRows> {
  // The type argument names the field of `TeamRows` to fill and so types the rows. The tournament
  // id is the only parameter, so each query has exactly one placeholder.
  const read = <Rows extends keyof TeamRows>(sql: string) =>
    db.query<TeamRows[Rows] extends (infer Row)[] ? Row : never>(sql, [tournamentId])
  return {
    tournamentId,
    events: await read<'events'>(
      `SELECT EvCode, EvEventName, EvMixedTeam, EvTeamCreationMode, EvMultiTeam, EvMultiTeamNo, EvPartialTeam,
         EvMaxTeamPerson, EvProgr
       FROM Events WHERE EvTournament = ? AND EvTeamEvent = 1 ORDER BY EvProgr, EvCode`,
    ),
    eventClasses: await read<'eventClasses'>(
      `SELECT EcCode, EcTeamEvent, EcDivision, EcClass, EcSubClass, EcNumber
       FROM EventClass WHERE EcTournament = ? AND EcTeamEvent > 0`,
    ),
    entries: await read<'entries'>(
      `SELECT EnId, EnCode, EnName, EnFirstName, EnSex, EnDivision, EnClass, EnSubClass, EnAthlete, EnStatus, EnCountry,
         EnCountry2, EnCountry3, EnSubTeam, EnTeamClEvent, EnTeamFEvent, EnTeamMixEvent,
         COALESCE(QuScore, 0) AS QuScore, COALESCE(QuGold, 0) AS QuGold, COALESCE(QuXnine, 0) AS QuXnine,
         COALESCE(QuIrmType, 0) AS QuIrmType
       FROM Entries LEFT JOIN Qualifications ON QuId = EnId WHERE EnTournament = ? ORDER BY EnFirstName, EnName, EnId`,
    ),
    countries: await read<'countries'>(
      'SELECT CoId, CoCode, CoName, CoNameComplete FROM Countries WHERE CoTournament = ? ORDER BY CoCode',
    ),
    namedTeams: await readNamedTeams(db, tournamentId),
  }
}

function requireEvent({ events }: TeamRows, code: string): TeamEvent {
  const event = events.find(({ EvCode }) => EvCode === code)
  if (!event) throw notFound('Team event not found')
  return event
}

/**
 * Both conditions count: an ordinary club has a row but is not in the list, and must not be
 * changed or deleted as if it had been composed here.
 */
function requireNamedTeam({ namedTeams, countries }: TeamRows, teamId: number) {
  const team = namedTeams.includes(teamId) && countries.find(({ CoId }) => CoId === teamId)
  if (!team) throw notFound('Team not found')
  return team
}

/**
 * Puts ids in one order, so that lists compare by content: [12, 7] and [7, 12] both become [7,
 * 12]. The argument stays as it was.
 */
const inOrder = (ids: readonly number[]) => ids.toSorted((one, other) => one - other)

/** A named team with everybody who was put into it, for whichever event. */
export function composedTeam(rows: TeamRows, teamId: number) {
  const { CoNameComplete, CoCode } = requireNamedTeam(rows, teamId)
  // Both fields are searched, because events of different modes may have put archers into the same
  // team.
  const members = rows.entries.filter(({ EnCountry2, EnCountry3 }) => [EnCountry2, EnCountry3].includes(teamId))
  return { name: CoNameComplete.trim(), code: CoCode.trim(), members: inOrder(members.map(({ EnId }) => EnId)) }
}
export type ComposedTeam = ReturnType<typeof composedTeam>

/** The checks that no write may skip; the screen makes more of them while a team is composed. */
function checkProposal(rows: TeamRows, proposal: TeamProposal) {
  const event = requireEvent(rows, proposal.event)
  const field = teamField(event.EvTeamCreationMode)
  // Without a field there is nowhere on the entries to write the team.
  if (!field) throw refused('MODE_CLUB', 'This team event goes by club: choose named teams for it first')
  const name = proposal.name.trim().slice(0, MOST_IN_NAME)
  const code = proposal.code.trim().toUpperCase()
  if (!name) throw refused('NAME', 'Give the team a name')
  if (!isTeamCode(code)) throw refused('CODE_FORMAT', 'Team code: 1 to 10 letters, digits or dashes')
  const team = proposal.teamId ? requireNamedTeam(rows, proposal.teamId) : undefined
  // `team` was found in this same list, so comparing the objects is enough to leave out its own
  // row.
  if (rows.countries.some((club) => club !== team && folded(club.CoCode) === code)) {
    throw refused('CODE_TAKEN', `Code ${code} is already used in this competition`)
  }
  const entries = new Map(rows.entries.map((entry) => [entry.EnId, entry]))
  // Duplicates and zeros go first, so [5, 5, 0] is one archer and [0] is an empty team.
  const members = [...new Set(proposal.members.filter(Boolean))]
  if (!members.length) throw refused('EMPTY', 'Choose the archers of the team')
  if (members.some((id) => !entries.has(id))) throw notFound('Archer not found in this competition')
  const groups = eventGroups(event.EvCode, rows.eventClasses)
  // Relies on the check above that each id has an entry.
  const isAdmitted = (id: number) => groupOf(entries.get(id)!, groups) > 0
  if (!members.every(isAdmitted)) throw refused('CATEGORY', 'An archer is not admitted in this team event')
  const before = rows.entries.filter((entry) => team && entry[field] === team.CoId).map(({ EnId }) => EnId)
  return {
    event,
    field,
    team,
    members,
    /** Whom this event does not admit was put into the team for another one, and stays there. */
    current: before.filter(isAdmitted),
    names: { CoCode: code, CoName: name.slice(0, MOST_IN_SHORT_NAME), CoNameComplete: name },
  }
}

interface Deletion extends KnownBrackets {
  teamId: number
  was?: Partial<ComposedTeam>
}

type ModeChange = Change<{ event: string; mode: number }> & KnownBrackets

/** The teams of a competition's team events, as archers, clubs and their fields make them up. */
export function createTeamsStore(db: Database) {
  const load = (tournamentId: number) => db.exclusive((db) => readTeams(db, tournamentId))

  /** Changes what teams come from. The ranks follow, and nobody else changes them meanwhile. */
  async function change(
    tournamentId: number,
    locks: number,
    { takenBack }: KnownBrackets,
    statementsFor: (rows: TeamRows, db: Database) => Promise<Statement[]>,
  ) {
    // The locks are checked and the rows read inside the write, so the statements rest on what is
    // stored now, not on what the sender last saw. If the callback throws, no transaction is
    // started.
    const write = async (db: Database) => {
      await assertUnlocked(db, tournamentId, locks)
      await db.transaction(await statementsFor(await readTeams(db, tournamentId), db))
    }
    await recomputeAfter(db, tournamentId, write, takenBack)
    return load(tournamentId)
  }

  return {
    load,

    /** Composes a named team, or changes one that was composed here. Answers its id, too. */
    async saveTeam(tournamentId: number, proposal: Change<TeamProposal> & KnownBrackets) {
      // Set from within the callback, because a new team gets its id only there.
      let teamId = 0
      const rows = await change(tournamentId, LOCK_BITS.participant, proposal, async (rows, db) => {
        const { event, field, team, members, current, names } = checkProposal(rows, proposal)
        if (team) {
          // Compared are only the archers whom this event admits. Others in the team are unknown
          // to a proposal for this event and would look like a change made by somebody else.
          const stored = { name: team.CoNameComplete.trim(), code: team.CoCode.trim(), members: inOrder(current) }
          const given = { name: names.CoNameComplete, code: names.CoCode, members: inOrder(members) }
          requireSeen<Partial<TeamProposal>>(stored, { ...given, was: proposal.was })
        }
        // A new id is taken before the statements are built, since the club row, the list and the
        // entries all refer to it.
        const id = team?.CoId ?? (await takeIds(db, 'Countries'))
        teamId = id
        // With 4, 7 and 9 in the team and 7, 9 and 12 proposed, 4 leaves and gets 0 in the field,
        // while 7, 9 and 12 are written with the team's id.
        const left = current.filter((entry) => !members.includes(entry))
        // Matches what `takesPart` asks for: one flag for a mixed event, both for any other. Who
        // leaves the team keeps his flags.
        const ticks: RowValues = isMixed(event) ? { EnTeamMixEvent: 1 } : { EnTeamClEvent: 1, EnTeamFEvent: 1 }
        const row = {
          ...names,
          CoId: id,
          CoTournament: tournamentId,
          CoIocCode: '',
          CoSubCountry: '',
          CoMaCode: '',
          CoCaCode: '',
          CoParent1: 0,
          CoParent2: 0,
          CoOnlineId: 0,
          CoLevelBitmap: 4,
        }
        // The club row comes before the entries that point to it. All members are written, also
        // those who were in already, which clears their sub-team number and sets missing flags.
        // The nested lists are flattened into the single list that `change` runs.
        return [
          team
            ? [
                updateRows('Countries', names, { CoId: id }),
                // Its archers may have no other club.
                clubOnCards(team) === clubOnCards(names) ? [] : withoutMarksOf(tournamentId, id),
              ]
            : [insertRow('Countries', row), setNamedTeams(db, tournamentId, [...rows.namedTeams, id])],
          left.map((EnId) => updateRows('Entries', { [field]: 0 }, { EnId })),
          members.map((EnId) => updateRows('Entries', { [field]: id, EnSubTeam: 0, ...ticks }, { EnId })),
        ].flat(3)
      })
      return { ...rows, teamId }
    },

    /** Sends the archers of a team that was composed here back to their clubs. */
    deleteTeam: (tournamentId: number, { teamId, was, ...known }: Deletion) =>
      change(tournamentId, LOCK_BITS.participant, known, async (rows, db) => {
        const { members, ...stored } = composedTeam(rows, teamId)
        // If the sender knew all present members, his own list is compared, so departures don't
        // count: with 4, 7 and 9 known and 4 and 9 left, the deletion goes on. Had 12 joined, the
        // stored list would be compared and the difference show.
        const isKnown = members.every((id) => was?.members?.includes(id))
        // Who has left the team meanwhile is no reason to keep it.
        requireSeen<Partial<ComposedTeam>>({ ...stored, members: isKnown ? was?.members : members }, { was })
        // Matches refer to the team by its id. In the round robin table the same column serves for
        // archers too, hence the condition on `RrMatchTeam`.
        const [played] = await db.query<{ found: number }>(
          `SELECT EXISTS (SELECT * FROM TeamFinals WHERE TfTournament = ? AND TfTeam = ?)
             OR EXISTS (SELECT * FROM RoundRobinMatches WHERE RrMatchTournament = ? AND RrMatchTeam = 1 AND RrMatchAthlete = ?)
             AS found`,
          [tournamentId, teamId, tournamentId, teamId],
        )
        if (played?.found) throw refused('TEAM_PLAYS', 'This team has matches: it can no longer be deleted')
        // Goes by the value in the field, not by a list of members, so it reaches archers of
        // whichever event.
        const free = (field: 'EnCountry2' | 'EnCountry3') =>
          updateRows('Entries', { [field]: 0 }, { EnTournament: tournamentId, [field]: teamId })
        // Where entries have this id as their own club, the row has to stay or they would point to
        // nothing. The team then only leaves the list and the two fields.
        const isClub = rows.entries.some(({ EnCountry }) => EnCountry === teamId)
        return [
          setNamedTeams(
            db,
            tournamentId,
            rows.namedTeams.filter((id) => id !== teamId),
          ),
          free('EnCountry2'),
          free('EnCountry3'),
          ...(isClub ? [] : [deleteRows('Countries', { CoId: teamId })]),
        ]
      }),

    /** Chooses how the teams of an event come about. */
    setMode: (tournamentId: number, { event, mode, was, ...known }: ModeChange) =>
      change(tournamentId, LOCK_BITS.tournamentData, known, async (rows) => {
        const { EvCode, EvTeamCreationMode } = requireEvent(rows, event)
        if (!TEAM_MODES.some((known) => known === mode)) throw badRequest('Unknown team mode')
        // Compares the mode as stored, not as `teamMode` reads it, which takes unknown numbers for
        // 0.
        requireSeen<{ mode: number }>({ mode: EvTeamCreationMode }, { mode, was })
        // `EvTeamEvent` keeps an individual event with the same code untouched. Only the event's
        // row changes: the club fields of the entries stay, so a team composed earlier is still
        // there when the mode is switched back.
        const key = { EvCode, EvTeamEvent: 1, EvTournament: tournamentId }
        return [updateRows('Events', { EvTeamCreationMode: mode }, key)]
      }),
  }
}
export type TeamsStore = ReturnType<typeof createTeamsStore>
