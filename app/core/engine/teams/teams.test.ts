/*
 * Checks how archers are grouped into teams, how a proposed team is judged, and how a named team
 * is stored. The first tests need no database: small factories build rows for one event that takes
 * three archers of division R and class M, and a test overrides what matters to it. The last test
 * runs on each database dialect as one long scenario. Its steps build on the rows that earlier
 * steps left, so they cannot be reordered.
 */
import { describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { createBracketStore } from '../finals/bracket.store'
import { checkTeam } from './team-checks'
import { buildTeamsView, suggestTeamCode, type TeamArcher, type TeamRows } from './team-formation'
import { createTeamsStore } from './teams.store'

const event = (EvCode: string, EvTeamCreationMode = 0, values = {}) => ({
  EvCode,
  EvEventName: EvCode,
  EvMixedTeam: 0,
  EvTeamCreationMode,
  EvMultiTeam: 0,
  EvMultiTeamNo: 0,
  EvPartialTeam: 0,
  EvMaxTeamPerson: 3,
  EvProgr: 1,
  ...values,
})
const classes = (EcCode: string, EcTeamEvent: number, EcNumber: number, EcClass = 'M') => ({
  EcCode,
  EcTeamEvent,
  EcNumber,
  EcDivision: 'R',
  EcClass,
  EcSubClass: '',
})
/**
 * The score falls as the id rises, so a lower id is a better archer and totals can be worked out
 * from ids: archers 1, 2 and 3 bring 99 + 98 + 97 = 294.
 */
const archer = (EnId: number, values: Partial<TeamArcher> = {}): TeamArcher => ({
  EnId,
  EnCode: `L${EnId}`,
  EnName: `Archer ${EnId}`,
  EnFirstName: '',
  EnSex: 0,
  EnDivision: 'R',
  EnClass: 'M',
  EnSubClass: '',
  EnAthlete: 1,
  EnStatus: 0,
  EnCountry: 1,
  EnCountry2: 0,
  EnCountry3: 0,
  EnSubTeam: 0,
  EnTeamClEvent: 1,
  EnTeamFEvent: 1,
  EnTeamMixEvent: 1,
  QuScore: 100 - EnId,
  QuGold: 0,
  QuXnine: 0,
  QuIrmType: 0,
  ...values,
})
const club = (CoId: number, CoCode: string) => ({ CoId, CoCode, CoName: `Club ${CoCode}`, CoNameComplete: '' })

/**
 * Club 9 stands among the countries and in `namedTeams`, which makes it a joint team that archers
 * join through `EnCountry2`. Given `values` replace whole lists and are not merged into them.
 */
const competition = (entries: TeamArcher[], values: Partial<TeamRows> = {}): TeamRows => ({
  tournamentId: 1,
  events: [event('TEAM')],
  eventClasses: [classes('TEAM', 1, 3)],
  entries,
  countries: [club(1, 'A'), club(2, 'B'), club(9, 'MIX')],
  namedTeams: [9],
  ...values,
})
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index + 1)

describe('the teams of an event', () => {
  // A row holds a title, the entries, the teams as "code status total: ids", and the archers left
  // over with the reason. A total counts three archers at most: with a fourth in reserve it stays
  // 294. Status 15 removes archer 1, while status 5 keeps the 98 of archer 2, hence 98 + 97 + 96 =
  // 291. An archer whose flag is off still shows as a member of the joint team but adds nothing to
  // its 197.
  test.each<[string, TeamArcher[], string[], string[]]>([
    ['three of a club', upTo(3).map((id) => archer(id)), ['A complete 294: 1 2 3'], []],
    ['a fourth stands by', upTo(4).map((id) => archer(id)), ['A reserve 294: 1 2 3 4'], []],
    ['one alone is no team', [archer(1)], [], ['1 alone']],
    ['not entered', [archer(1), archer(2), archer(3, { EnTeamFEvent: 0 })], ['A incomplete 197: 1 2'], ['3 flag']],
    [
      'a joint team of two clubs',
      [
        archer(1, { EnCountry2: 9 }),
        archer(2, { EnCountry: 2, EnCountry2: 9 }),
        archer(3, { EnCountry2: 9, EnTeamFEvent: 0 }),
      ],
      ['MIX flag 197: 1 2 3'],
      [],
    ],
    [
      'who was disqualified brings nothing, and who gave up what he has shot',
      [archer(1, { QuIrmType: 15 }), archer(2, { QuIrmType: 5 }), archer(3), archer(4)],
      ['A complete 291: 2 3 4'],
      [],
    ],
    [
      'a joint team stays to be changed where nobody of it has started',
      upTo(3).map((id) => archer(id, { EnCountry2: 9, QuIrmType: 10 })),
      ['MIX incomplete 0: '],
      [],
    ],
    ['who does not shoot, or nothing of this', [archer(1, { EnStatus: 5 }), archer(2, { EnClass: 'W' })], [], []],
  ])('%s', (_, entries, teams, loose) => {
    const [view] = buildTeamsView(competition(entries))
    expect(
      view!.teams.map(
        (team) => `${team.code} ${team.status} ${team.total}: ${team.members.map(({ id }) => id).join(' ')}`,
      ),
    ).toEqual(teams)
    expect(view!.loose.map(({ id, reason }) => `${id} ${reason}`)).toEqual(loose)
  })

  test('a pair has the scores of one of each group, however good the second of one is', () => {
    // Two groups of one archer each: a man in group 1, a woman in group 2.
    const eventClasses = [classes('TEAM', 1, 1), classes('TEAM', 2, 1, 'W')]
    const entries = [archer(1), archer(2), archer(30, { EnClass: 'W' })]
    const [view] = buildTeamsView(competition(entries, { eventClasses }))
    // The two best scores are 99 and 98, but both are men's. The pair therefore counts 99 + 70,
    // and archer 2 is left as the reserve.
    expect(view!.teams).toMatchObject([{ status: 'reserve', total: 99 + 70 }])
  })

  test('a club that may field several is split as it will be ranked, the best archers first', () => {
    const events = [event('TEAM', 1, { EvMultiTeam: 1 })]
    const [view] = buildTeamsView(
      competition(
        upTo(7).map((id) => archer(id)),
        { events },
      ),
    )
    // The first number of a list is the team's own, the others are its members. Seven archers fill
    // two teams of three; the seventh cannot fill a third team and joins the second as its
    // reserve.
    expect(view!.teams.map(({ subTeam, members }) => [subTeam, ...members.map(({ id }) => id)])).toEqual([
      [1, 1, 2, 3],
      [2, 4, 5, 6, 7],
    ])
  })
})

// The code takes three letters of the first word, the initials of further words and the closing
// number; the apostrophe parts words and accents are dropped, so "Archers d’Été 12" gives ARC, D,
// E and 12. MIX already belongs to club 9, so a new team gets MIX2, while team 9 itself may keep
// its code.
test.each([
  ['Valcroix Mixte 2', 0, 'VALM2'],
  ['Archers d’Été 12', 0, 'ARCDE12'],
  ['Mix', 0, 'MIX2'],
  ['Mix', 9, 'MIX'],
  ['!', 0, ''],
])('%s with id %i gets the code %j', (name, teamId, code) => {
  expect(suggestTeamCode(name, competition([]).countries, teamId)).toBe(code)
})

test('a proposal is refused where it would change another event, and warns of whom it takes away', () => {
  // Archer 1 shoots for the second team of club A and archer 2 for club B through `EnCountry2`, so
  // the proposal takes both away from somewhere. PAIR reads the same field as TEAM would write,
  // which is what makes the two events collide.
  const rows = competition([archer(1, { EnSubTeam: 2 }), archer(2, { EnCountry2: 2 }), archer(3, { EnClass: 'W' })], {
    events: [event('TEAM'), event('PAIR', 2)],
    eventClasses: [classes('TEAM', 1, 3), classes('PAIR', 1, 1), classes('PAIR', 2, 1, 'W')],
  })
  const proposal = { event: 'TEAM', name: 'Two', code: 'two', members: [1, 2] }
  // The rule "2/3 RM" means that two of the three archers needed from division R and class M are
  // there. That is a warning, so an unfinished team does not count as an error.
  expect(checkTeam(rows, proposal)).toMatchObject({
    errors: [{ code: 'FIELD_SHARED', other: 'PAIR', params: { event: 'PAIR', names: 'Archer 1, Archer 2', field: 2 } }],
    warnings: [
      { code: 'INCOMPLETE', params: { rule: '2/3 RM' } },
      { code: 'MOVED', params: { name: 'Archer 1', from: 'Club A 2' } },
      { code: 'MOVED', params: { name: 'Archer 2', from: 'Club B' } },
    ],
  })
  const codes = (given: Partial<typeof proposal>) =>
    checkTeam(rows, { ...proposal, ...given }).errors.map(({ code }) => code)
  // All errors are gathered instead of stopping at the first, and their order is part of the
  // expectation. The code is compared without regard to case, so "mix" meets MIX. Archer 3 is in
  // class W, which TEAM does not admit.
  expect(codes({ name: ' ', code: 'mix', members: [3] })).toEqual(['NAME', 'CODE_TAKEN', 'CATEGORY', 'FIELD_SHARED'])
  // PAIR wants one archer of each group, and both of these belong to the first.
  expect(codes({ event: 'PAIR', members: [1, 2] })).toEqual(['MIX', 'FIELD_SHARED'])
})

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)

  test('a named team is ranked at once, edited without losing what others did, and deleted', async () => {
    await insertCompetition(db, createCompetition({ archers: 48, individualEvents: 4, teamEvents: 2 }))
    const store = createTeamsStore(db)
    const rows = await store.load(1)
    const [team, pair] = buildTeamsView(rows)
    // The best archer of each of three teams, so that the joint team draws on three clubs.
    const members = team!.teams.slice(0, 3).map(({ members }) => members[0]!.id)
    const change = { event: team!.code, name: 'Joint team of three clubs that share one hall', code: 'jnt', members }

    const composed = await store.saveTeam(1, change)
    // No named team existed before, so the first one listed is the one just saved.
    const [teamId] = composed.namedTeams
    const ranked = () => db.query('SELECT TeEvent FROM Teams WHERE TeCoId = ?', [teamId!])
    expect(await ranked()).toEqual([{ TeEvent: team!.code }])
    expect(composed.countries.find(({ CoId }) => CoId === teamId)).toMatchObject({
      CoCode: 'JNT',
      CoNameComplete: change.name,
    })

    // `was` holds the members that the editor saw before changing them. The first save fits and
    // leaves two members; repeating it with the same `was` is out of date and must not overwrite
    // that change.
    const two = { ...change, teamId, members: members.slice(1), was: { members } }
    await store.saveTeam(1, two)
    await expect(store.saveTeam(1, { ...two, members: [members[0]!] })).rejects.toMatchObject({
      code: 'CHANGED_MEANWHILE',
    })
    // Without a `teamId` this asks for a new team, and its code is already used by the first one,
    // even though the event differs.
    await expect(store.saveTeam(1, { ...change, event: pair!.code })).rejects.toMatchObject({ code: 'CODE_TAKEN' })

    // Saved at the same time, the three teams must still get ids of their own. X2 and X3 name the
    // two archers left in the first team, which nevertheless stays listed: 1 + 3 = 4.
    await Promise.all(
      ['X1', 'X2', 'X3'].map((code, index) => store.saveTeam(1, { ...change, code, members: [members[index]!] })),
    )
    expect((await store.load(1)).namedTeams).toHaveLength(4)

    const { namedTeams, countries } = await store.deleteTeam(1, { teamId: teamId! })
    expect(namedTeams).toHaveLength(3)
    expect(countries.some(({ CoId }) => CoId === teamId)).toBe(false)
    expect(await ranked()).toEqual([])
    // Changing the mode discards brackets, so some must exist first. An empty `takenBack` says
    // that the caller knows of none to lose, and the change is refused; the same call without the
    // list goes through.
    await createBracketStore(db, { team: true }).shootOff(1, team!.code)
    await expect(store.setMode(1, { event: team!.code, mode: 1, takenBack: [] })).rejects.toMatchObject({
      code: 'BRACKETS_TAKEN_BACK',
    })
    await store.setMode(1, { event: team!.code, mode: 1 })
    // In mode 1 teams follow from the clubs, so a named team can no longer be saved for this
    // event.
    await expect(store.saveTeam(1, change)).rejects.toMatchObject({ code: 'MODE_CLUB' })
  })
})
