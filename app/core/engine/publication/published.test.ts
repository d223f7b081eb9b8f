/*
 * Checks what the publication store hands to the catalogue and to the live page, on each database
 * dialect. A test alters the competition in memory, has store() insert and rank it, and reads it
 * back through readPublished or readSnapshot. The tests change these rows in place, so each gets a
 * new competition.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { type Competition, createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { createBracketStore } from '../finals/bracket.store'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { publicationChoice } from '../registrations/entry-privacy.store'
import { classificationEvents } from '../rules/classification-events'
import { createPublicationStore } from './publication.store'

const WOMEN = 'CLS1F'

describe.each(DIALECTS)('what goes online from %s', (dialect) => {
  const db = useDatabase(dialect)
  const { readPublished, readSnapshot } = createPublicationStore(db)
  const brackets = createBracketStore(db)
  let competition: Competition
  beforeEach(() => {
    competition = createCompetition({ archers: 32, teamEvents: 0 })
    // Falls by ten from one archer to the next: 600 at index 0, 540 at 6, 290 at 31. Nobody is
    // level unless a test makes him so.
    for (const [index, row] of competition.Qualifications.entries()) row.QuScore = 600 - 10 * index
  })

  // The change has to be made before the insertion, as the rows in memory are not looked at
  // afterwards. The ranking comes last because it reads what was inserted.
  async function store(change: (competition: Competition) => void = () => {}) {
    change(competition)
    await insertCompetition(db, competition)
    await recomputeQualificationRanking(db, 1)
  }
  const participantsIn = async () => (await readPublished(1)).events.flatMap(({ participants }) => participants)
  const participant = async (index: number) =>
    (await participantsIn()).find((one) => one.sourceParticipantId === String(competition.Entries[index]!.EnId))!

  test('has no name and no licence of who opposes it, and all else', async () => {
    const person = { EnFirstName: 'Unmistakable', EnName: 'Nobody', EnCode: 'SECRET' }
    await store(({ Entries }) => Object.assign(Entries[0]!, person))
    const { EnId } = competition.Entries[0]!
    // Shows first that name and licence do appear without an objection. Otherwise the checks below
    // would pass for somebody who was never named.
    expect(await participant(0)).toMatchObject({ archerName: 'Unmistakable Nobody', fftaLicence: 'SECRET', rank: 1 })
    await db.transaction([publicationChoice(db, 1, EnId, true)])
    expect(await participant(0)).toMatchObject({
      archerName: `Archer #${EnId}`,
      fftaLicence: null,
      rank: 1,
      score: 600,
    })
    const snapshot = await readSnapshot(1)
    expect(snapshot.entries[0]).toMatchObject({
      fullName: `Archer #${EnId}`,
      code: '',
      targetLabel: '1A',
      sessionNo: 1,
    })
    // Searches both payloads as text, so that a name counts wherever it turns up, in fields that
    // no other check looks at too.
    const sent = JSON.stringify([snapshot, await readPublished(1)])
    expect(Object.values(person).filter((secret) => sent.includes(secret))).toEqual([])
  })

  test('an event of several classes has one winner, and second starts take no place', async () => {
    await store(({ Entries, Events, EventClass }) => {
      // One event for all, as in barebow.
      Events.splice(1)
      // Links the classes of the events just removed to the one that is left.
      for (const link of EventClass) link.EcCode = WOMEN
      Entries[1]!.EnIndFEvent = 0
      // A coach.
      Entries[31]!.EnAthlete = 0
    })
    // Of 32 archers the coach is missing, and the second start is still listed.
    const { events } = await readPublished(1)
    expect(events.map(({ label, participants }) => [label, participants.length])).toEqual([
      ['Arc classique Senior 1 Femme', 31],
    ])
    // The second archer has the second-best score, 590, but takes no place, so the third moves up
    // to 2.
    expect(events[0]!.participants.slice(0, 4).map(({ rank, isFinal }) => [rank, isFinal])).toEqual([
      [1, true],
      [null, false],
      [2, true],
      [3, true],
    ])
    // The live page does not count by the shared event here: the fourth archer is third there, but
    // first in this list.
    const { qualifications } = await readSnapshot(1)
    expect(qualifications.slice(0, 4).map(({ rank }) => rank)).toEqual([1, null, 2, 1])
  })

  test('archers of a competition for teams alone have their places by category', async () => {
    await store(({ Events, EventClass }) => {
      Events.length = 0
      EventClass.length = 0
    })
    const { events } = await readPublished(1)
    for (const { participants } of events) expect(participants.map(({ rank }) => rank).slice(0, 2)).toEqual([1, 2])
  })

  test('golds part who would shoot off for a bracket that nobody draws', async () => {
    await store(({ Events, Qualifications }) => {
      // The archers at even positions shoot this event. Behind 600, 580 and 560, two with 530 are
      // level on the fourth place, the last that qualifies. Eight golds go before six, which gives
      // 4 and 5.
      Object.assign(Events[0]!, { EvFinalFirstPhase: 2, EvNumQualified: 4 })
      for (const index of [6, 8]) Object.assign(Qualifications[index]!, { QuScore: 530, QuGold: index })
    })
    expect([(await participant(6)).rank, (await participant(8)).rank]).toEqual([5, 4])
  })

  test('a match is lost once it is decided, and only the own final is one', async () => {
    await store(({ Events }) => Events.push(...classificationEvents(Events[0]!, 8, [])))
    await brackets.shootOff(1, WOMEN)
    // A match takes two consecutive numbers, one for each side: 8 stands for sides 8 and 9.
    const enter = (code: string, matchNo: number, scores: readonly number[]) =>
      brackets.enterMatch(1, code, matchNo, {
        sides: scores.map((score, side) => ({ matchNo: matchNo + side, score })),
        mode: 'result',
      })
    // Sixteen archers make eight matches, at 16, 18 and so on up to 30.
    for (let matchNo = 16; matchNo < 32; matchNo += 2) await enter(WOMEN, matchNo, [6, 0])
    await enter(WOMEN, 8, [4, 2])
    const results = async (index: number) => (await participant(index)).brackets
    // The latest round comes first. At 4/2 the match is still open, so isWin is null and not false
    // for whoever is behind.
    expect(await results(0)).toEqual([
      { round: '1/4', score: '4/2', isWin: null },
      { round: '1/8', score: '6/0', isWin: true },
    ])

    // Enters match 8 again, now decided, and the other three quarter-finals with it.
    for (let matchNo = 8; matchNo < 16; matchNo += 2) await enter(WOMEN, matchNo, [6, 2])
    const below = 'CLS1FR05'
    // The four who lost a quarter-final play on for places 5 to 8: two semi-finals at 4 and 6,
    // then the final at 0.
    for (const matchNo of [4, 6]) await enter(below, matchNo, [6, 0])
    await enter(below, 0, [6, 4])
    const rounds = (await participantsIn()).flatMap(({ brackets = [] }) => brackets.map(({ round }) => round))
    // The main bracket has got as far as its semi-finals. The final that was shot belongs to the
    // lower bracket and bears that event's name, so that nobody takes it for the main one.
    expect([...new Set(rounds)]).toEqual([
      ...['1/2', '1/4', '1/8'],
      ...['Finale', '1/2', 'Petite finale'].map((round) => `Arc classique Senior 1 Femme - 5-8 · ${round}`),
    ])
  })

  test('ends go as they were shot, up to the next one; those of a corrected score stay out', async () => {
    await store(({ Qualifications }) => {
      const [first, second] = Qualifications
      // The letters add up to the stored scores: 10 and 9 make 19, and 10, 0, 1, 2 and 3 make 16.
      // A blank becomes null and adds nothing.
      Object.assign(first!, { QuD1Arrowstring: 'LJ    ', QuD1Score: 19, QuD2Arrowstring: ' KAbcd', QuD2Score: 16 })
      Object.assign(second!, { QuD1Arrowstring: 'LJ', QuD1Score: 20, QuD2Arrowstring: 'LL', QuD2Score: 20 })
    })
    const { ends, distanceScores } = await participant(0)
    expect(distanceScores).toHaveLength(2)
    // His first distance says 20 while its arrows make 19, so its end is left out. At the second,
    // 10 and 10 agree with 20.
    expect((await participant(1)).ends).toMatchObject([{ distance: 2, sum: 20 }])
    expect(ends).toEqual([
      { distance: 1, index: 1, arrows: [10, 9, null, null, null, null], sum: 19 },
      { distance: 2, index: 1, arrows: [null, 10, 0, 1, 2, 3], sum: 16 },
    ])
  })
})
