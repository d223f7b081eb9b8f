/*
 * Drives the store behind the phones against a real database, once for each dialect, and checks
 * both its answers and the rows it leaves behind. The qualification half starts from empty cards
 * and follows them through writing, confirming, counting and searching. The finals half starts
 * from brackets of individuals and teams, and follows winners from match to match. Tests change
 * rows directly, or through the stores of the brackets, where they need a state that came about
 * elsewhere. Within a test the steps build on each other, so their order matters.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { deleteRows, insertRows, updateRows } from '../../db/statements'
import { createBracketStore } from '../finals/bracket.store'
import { createFinalsSetupStore } from '../finals/set-up/finals-setup.store'
import { loadCompetition } from '../ranking/qualification-ranking.store'
import { rerank } from '../ranking/reranking'
import { placeArrows } from '../scoring/placed-arrows'
import { ZEDAZIRE_ACCESS_MODULE, ZEDAZIRE_ACCESS_PARAMETER } from './access'
import type { MatchDuel } from './match-duels'
import type { QualificationContext } from './qualification-cards'
import { createZedazireStore } from './zedazire.store'

/**
 * A distance of 36 arrows at ten points each, hence the 360 that goes with it below.
 */
const FULL = 'K'.repeat(36)
const WOMEN = 'CLS1F'
const TEAMS = 'CLS1T'

describe.each(DIALECTS)('the phones of judges and scorers on %s', (dialect) => {
  const db = useDatabase(dialect)
  const store = createZedazireStore(db)
  const competition = { tournamentId: 1 }

  const cardOf = async (QuId: number) => {
    const [row] = await db.query<Record<string, number | string>>('SELECT * FROM Qualifications WHERE QuId = ?', [QuId])
    return row!
  }
  // rerank lists what would have to change in the stored ranks, so an empty list means that the
  // store has kept them up to date while writing scores.
  const ranksAreRight = async () => expect(rerank((await loadCompetition(db, 1))!)).toEqual([])

  describe('in the qualification', () => {
    // Without arrows every card starts as pending, which the counts of 24 below rely on.
    beforeEach(() => insertCompetition(db, createCompetition({ arrows: 0 })))

    const first = { ...competition, qualificationId: 10_001, distance: 1 }

    test('a distance is written, corrected and confirmed, and nothing else of the card changes', async () => {
      // The first four become K, L, J and A, worth 10 + 10 + 9 + 0 = 29. The question mark leaves
      // no letter, and the string is filled with blanks up to 36.
      await store.writeQualificationScore({ ...first, arrows: ['X', '10', '9*', 'M', '?'] })
      expect(await cardOf(10_001)).toMatchObject({
        QuD1Arrowstring: 'KLJA'.padEnd(36),
        QuD1Score: 29,
        QuD1Hits: 4,
        QuD1Gold: 2,
        QuD1Xnine: 1,
        QuScore: 29,
        QuArrow: 3,
        QuConfirm: 0,
      })
      // Distance 1 has the bit of value 2 and distance 2 that of 4, so 6 marks both as confirmed
      // and signed.
      await db.transaction([updateRows('Qualifications', { QuConfirm: 6, QuSigned: 6 }, { QuId: 10_001 })])
      // The card as the phone last saw it. It fits the first confirmation, but no longer the late
      // one after the fourth arrow has changed.
      const was = { arrows: placeArrows('KLJA', 36) }

      // Whoever confirms a card leaves the archer's signature on it.
      await store.writeQualificationScore({ ...first, confirm: true, was })
      expect(await cardOf(10_001)).toMatchObject({ QuD1Score: 29, QuConfirm: 6, QuSigned: 6 })

      await store.writeQualificationScore({ ...first, arrows: { 4: 'J' }, was: { arrows: { 4: 'A' } } })
      // The miss became a nine, so 29 + 9 = 38. Correcting distance 1 takes away its own bit from
      // both fields, 6 - 2 = 4, and leaves distance 2 confirmed and signed.
      expect(await cardOf(10_001)).toMatchObject({ QuD1Score: 38, QuConfirm: 4, QuSigned: 4 })
      // That is not the card that was confirmed here.
      const late = store.writeQualificationScore({ ...first, confirm: true, was })
      await expect(late).rejects.toMatchObject({ code: 'SCORE_CHANGED', stored: { arrows: { 4: 'J' } } })

      // 400 is more than 36 arrows can bring, so 360 is stored and the card's total becomes 38 +
      // 360 = 398. An empty gold counts as not given, not as an error.
      await store.writeQualificationScore({ ...first, distance: 2, score: 400, gold: '', confirm: true })
      expect(await cardOf(10_001)).toMatchObject({ QuD2Score: 360, QuScore: 398, QuConfirm: 4 })
      await ranksAreRight()
    })

    // Each row is laid over a valid request and spoils one thing. The empty one leaves a request
    // with no arrows, score or confirmation, which is refused as well.
    test.each([
      [{ distance: 9, score: 1 }, 'Invalid qualification score payload.'],
      [{ score: 'ten' }, 'Invalid numeric value.'],
      [{}, 'Invalid numeric value.'],
      [{ qualificationId: 999, score: 1 }, 'Qualification not found for this tournament.'],
    ])('%j is refused', async (given, refusal) => {
      await expect(store.writeQualificationScore({ ...first, ...given })).rejects.toThrow(refusal)
    })

    test('what is still to be scored is counted whole, target by target', async () => {
      expect((await store.live(competition)).summary).toEqual({
        pending: 24,
        qualificationPending: 24,
        matchPending: 0,
      })
      const done = [1, 2].flatMap((distance) => [
        [`QuD${distance}Arrowstring`, FULL],
        [`QuD${distance}Score`, 360],
      ])
      const half = { QuD1Arrowstring: 'KKK', QuD1Score: 30, QuD2Arrowstring: 'KKK', QuD2Score: 30 }
      // Of the first target's four archers one is now finished, one is halfway and two have not
      // begun. The other twenty get an QuIrmType of 10 and are no longer waited for, so 3 cards
      // remain.
      await db.transaction([
        { sql: 'UPDATE Qualifications SET QuIrmType = 10 WHERE QuId > 10004', params: [] },
        updateRows('Qualifications', Object.fromEntries(done), { QuId: 10_001 }),
        updateRows('Qualifications', half, { QuId: 10_002 }),
        deleteRows('DistanceInformation', { DiTournament: 1, DiDistance: 3 }),
      ])
      const { needsScoring, summary } = await store.live(competition)
      expect([needsScoring.map(({ id }) => id), summary.pending]).toEqual([
        [10_002, 10_003, 10_004].map((id) => `qualification:${id}`),
        3,
      ])
      // An unknown type is answered as if targets were asked for. All six are listed, also those
      // whose archers are no longer waited for.
      const targets = await store.scoringContext({ ...competition, type: 'foo', session: 1 })
      expect(targets.contexts).toHaveLength(6)
      expect(targets.contexts[0]).toMatchObject({ target: '1', detail: 'Session 1 - 3 pending / 4 entries' })
    })

    test('cards are found by target, place, code and name, with what they are shot at', async () => {
      // Takes 10,000 off the ids, so that the lists below read as archers 1 to 24, four to a
      // target.
      const find = async (filters: object) => {
        const { contexts } = await store.scoringContext({ ...competition, type: 'qualification', ...filters })
        return (contexts as QualificationContext[]).map(({ entryId }) => entryId - 10_000)
      }
      const [{ EnCode, EnFirstName } = { EnCode: '', EnFirstName: '' }] = await db.query<Record<string, string>>(
        'SELECT EnCode, EnFirstName FROM Entries WHERE EnId = 10007',
      )
      expect(await find({ session: 1, targetNo: '2' })).toEqual([5, 6, 7, 8])
      // A place is read as session 1 and target 2. Its letter does not narrow the search: the
      // whole target is found.
      expect(await find({ targetNo: '10002C' })).toEqual([5, 6, 7, 8])
      expect(await find({ entryCode: EnCode, division: 'CL' })).toEqual([7])
      // Others may bear the same name, so the list only has to contain archer 7. The lower case
      // shows that capitals don't matter, whatever the dialect.
      expect(await find({ search: EnFirstName!.toLowerCase() })).toContain(7)

      const answer = await store.scoringContext({ ...competition, type: 'qualification', targetNo: '1' })
      expect(answer).toMatchObject({ faces: [{ TarId: 5 }] })
      expect(answer.contexts[0]).toMatchObject({
        place: '1A',
        expectedDistances: 2,
        status: 'pending',
        distances: [{ ends: 6, arrowsPerEnd: 6, face: 5, status: 'empty' }, { distance: 2 }],
      })
    })

    test('a card shows all that was shot before there were fewer distances and ends, and nobody else waits for them', async () => {
      const shot = { QuD1Arrowstring: FULL, QuD1Score: 360, QuD2Arrowstring: 'KKK', QuD2Score: 30, QuScore: 390 }
      // Three cards to compare: the first has arrows at both distances, the second only at
      // distance 1, the third none. The competition then shrinks to one distance of 5 ends with 3
      // arrows.
      await db.transaction([
        updateRows('Qualifications', shot, { QuId: 10_001 }),
        updateRows('Qualifications', { ...shot, QuD2Arrowstring: '', QuD2Score: 0, QuScore: 360 }, { QuId: 10_002 }),
        updateRows('Tournament', { ToNumDist: 1 }, { ToId: 1 }),
        updateRows('DistanceInformation', { DiEnds: 5, DiArrows: 3 }, { DiTournament: 1 }),
      ])
      const { contexts } = await store.scoringContext({ ...competition, type: 'qualification', targetNo: '1' })
      // 36 stored arrows at 3 an end still need 12 ends, though only 5 are set. The lengths of the
      // lists are compared too, so the second card must not show a second distance.
      expect(contexts.slice(0, 3)).toMatchObject([
        { score: 390, distances: [{ ends: 12, score: 360 }, { score: 30 }], status: 'completed' },
        { score: 360, distances: [{ ends: 12 }], status: 'completed' },
        { distances: [{ ends: 5 }], status: 'pending' },
      ])
    })

    test('the organiser’s message is shown, whatever stands beside it', async () => {
      // Deletes before it inserts, so that it can be called again within a test and leaves one
      // row.
      const setTo = (MpValue: string) =>
        db.transaction([
          deleteRows('ModulesParameters', { MpTournament: 1 }),
          ...insertRows('ModulesParameters', [
            { MpModule: ZEDAZIRE_ACCESS_MODULE, MpParameter: ZEDAZIRE_ACCESS_PARAMETER, MpTournament: 1, MpValue },
          ]),
        ])
      await setTo('{"enabled":1,"roles":["judge",2],"message":" Café at ten "}')
      // Loosely typed settings are put in order: 1 becomes true, the role 2 becomes text, and the
      // blanks around the message go.
      expect(await store.info(competition)).toMatchObject({
        message: 'Café at ten',
        access: { enabled: true, roles: ['judge', '2'] },
        scoringTables: { qualifications: 24, individualMatches: 0 },
      })
      // A value that can't be parsed must not make the answer fail. Access counts as switched off,
      // and the text is handed back as it stands.
      await setTo('not JSON')
      expect((await store.info(competition)).access).toMatchObject({
        enabled: false,
        message: '',
        rawValue: 'not JSON',
      })
    })
  })

  describe('in the finals', () => {
    beforeEach(async () => {
      await insertCompetition(db, createCompetition({ archers: 40 }))
      await createBracketStore(db).shootOff(1, WOMEN)
      await createBracketStore(db, { team: true }).shootOff(1, TEAMS)
    })

    // Finds nothing where the match is not listed, in spite of the exclamation mark. Callers that
    // expect a match to have emptied must therefore use optional chaining.
    const duelOf = async (teamEvent: number, eventCode: string, matchNo: number) => {
      const answer = await store.scoringContext({ ...competition, type: 'match', teamEvent, eventCode })
      return (answer.contexts as MatchDuel[]).find(({ pairBase }) => pairBase === matchNo)!
    }
    const typed = (pairBase: number, ...scores: number[]) => ({
      pairBase,
      sides: scores.map((setScore, side) => ({ matchNo: pairBase + side, setScore })),
    })

    test('an archer goes on at once, a shoot-off stays, and a match that is not decided is not confirmed', async () => {
      const event = { ...competition, teamEvent: 0, eventCode: WOMEN }
      // At 2-0 nobody has won, so the score is kept but the wish to confirm it has no effect.
      await store.writeMatchScore({ ...event, ...typed(16, 2, 0), confirm: true })
      expect(await duelOf(0, WOMEN, 16)).toMatchObject({ status: 'in_progress', sides: [{ confirmed: 0 }, {}] })

      const left = async () => (await store.live(competition)).summary.matchPending
      const before = await left()
      const winner = (await duelOf(0, WOMEN, 16)).sides[1]!.participantId
      // 5-5 is decided by naming side 17, the second of the pair. Its archer moves on to match 8
      // without a call of advancePhase, unlike a team.
      await store.writeMatchScore({ ...event, ...typed(16, 5, 5), shootoffWinnerMatchNo: 17, confirm: true })
      expect(await duelOf(0, WOMEN, 16)).toMatchObject({ status: 'confirmed' })
      expect((await duelOf(0, WOMEN, 8)).sides.map(({ participantId }) => participantId)).toContain(winner)
      // Where the opponent is not known yet, there is nothing to score.
      expect(await left()).toBe(before - 1)
      // Saved again without a change, as from a phone that got no answer.
      await store.writeMatchScore({ ...event, ...typed(16, 5, 5) })
      // No shoot-off winner is named this time. Both sides still have at least as many points as
      // there are ends, 5, so the stored decision holds.
      expect((await duelOf(0, WOMEN, 8)).sides.map(({ participantId }) => participantId)).toContain(winner)
      // A correction takes back who no longer wins.
      await store.writeMatchScore({ ...event, ...typed(16, 4, 4) })
      // With 4-4 after a possible five ends there can't have been a shoot-off, so the stored one
      // is dropped and nobody has won. Match 8 may then no longer be listed at all.
      expect((await duelOf(0, WOMEN, 8))?.sides.map(({ participantId }) => participantId) ?? []).not.toContain(winner)
    })

    test('a match is found by its target, which is called as it stands on the field', async () => {
      const rows = ['A', 'B'].map((letter, side) => ({ matchNo: 16 + side, target: '12', letter }))
      await createFinalsSetupStore(db).saveSchedule(1, WOMEN, { rows })
      for (const targetNo of ['12', '12B']) {
        const found = await store.scoringContext({ ...competition, type: 'match', targetNo })
        expect(found.contexts).toMatchObject([{ pairBase: 16, target: '12A / 12B' }])
      }
    })

    test('a score is not written over one that its scorer has not seen, however that was entered', async () => {
      const event = { ...competition, teamEvent: 0, eventCode: WOMEN }
      // Puts a match as the phone sees it into the form that was expects: a plain result, even
      // where arrows are stored.
      const seen = async (matchNo: number) => {
        const { sides } = await duelOf(0, WOMEN, matchNo)
        return {
          mode: 'result' as const,
          sides: sides.map(({ matchNo, setScore, tie }) => ({ matchNo, score: setScore, tie })),
        }
      }
      const before = await seen(18)
      // Level after five ends, and decided by the second of two arrows.
      const shot = ['LLLJJJLLLJJJKKK', 'JJJLLLJJJLLLKKK'].map((arrows, side) => ({
        matchNo: 18 + side,
        arrows,
        tiebreak: ['LL', 'LJ'][side],
      }))
      // The ends go 30-27, 27-30, 30-27, 27-30 and 30-30, which makes 5-5. In the shoot-off the
      // first arrows are level and the second are 10 against 9, so side 18 gets its sixth point.
      await createBracketStore(db).enterMatch(1, WOMEN, 18, { sides: shot })
      expect((await duelOf(0, WOMEN, 18)).sides).toMatchObject([{ setScore: 6, winLose: 1 }, { setScore: 5 }])

      const late = store.writeMatchScore({ ...event, ...typed(18, 2, 6), was: before })
      await expect(late).rejects.toMatchObject({ code: 'SCORE_CHANGED' })
      // The same score passes once was tells what stands there now.
      await store.writeMatchScore({ ...event, ...typed(18, 2, 6), was: await seen(18) })
      expect((await duelOf(0, WOMEN, 18)).sides).toMatchObject([{ winLose: 0 }, { setScore: 6, winLose: 1 }])
    })

    test('a bracket that saves such a result as it stands sends the team on, and leaves it confirmed', async () => {
      const event = { ...competition, teamEvent: 1, eventCode: TEAMS }
      await store.writeMatchScore({ ...event, ...typed(4, 6, 2), confirm: true })
      const [winner] = (await duelOf(1, TEAMS, 4)).sides
      const sides = [6, 2].map((score, side) => ({ matchNo: 4 + side, score }))
      // The result is the one already stored, yet saving it in the bracket moves the team on. The
      // phone's confirmation alone had not been followed by advancePhase.
      await createBracketStore(db, { team: true }).enterMatch(1, TEAMS, 4, { mode: 'result', sides })
      expect(await duelOf(1, TEAMS, 4)).toMatchObject({ status: 'confirmed' })
      expect((await duelOf(1, TEAMS, 0)).sides).toMatchObject([{ athlete: winner!.athlete }])
    })

    test('a team goes on once its match is confirmed, up to the podium', async () => {
      const event = { ...competition, teamEvent: 1, eventCode: TEAMS }
      const opponents = async (matchNo: number) =>
        ((await duelOf(1, TEAMS, matchNo))?.sides ?? []).map(({ participantId }) => participantId)
      const [a, b] = await opponents(4)
      // Without a confirmation the score is stored and the team stays where it is. Moving on takes
      // two more steps in this order: confirmMatch, then advancePhase, which refuses an
      // unconfirmed match.
      expect(await store.writeMatchScore({ ...event, ...typed(4, 6, 2) })).toMatchObject({
        propagation: { reason: 'requires-explicit-advance' },
      })
      expect(await opponents(0)).not.toContain(a)
      await expect(store.advancePhase({ ...event, pairBase: 4 })).rejects.toThrow('finals.errors.matchNotConfirmed')
      const { sides } = (await duelOf(1, TEAMS, 4))!
      // The bracket was drawn anew since.
      const others = store.confirmMatch({
        ...event,
        pairBase: 4,
        sides: sides.map((side) => ({ ...side, athlete: a! })),
      })
      // Both sides were sent with the first team's number, so the second doesn't fit who is stored
      // there.
      await expect(others).rejects.toMatchObject({ code: 'MATCHES_REDRAWN' })
      await store.confirmMatch({
        ...event,
        pairBase: 4,
        sides: sides.map(({ matchNo, athlete }) => ({ matchNo, athlete })),
      })
      expect(await store.advancePhase({ ...event, pairBase: 4 })).toMatchObject({
        propagation: {
          updates: [
            { role: 'winner', toMatchNo: 0, updated: true },
            { role: 'loser', toMatchNo: 2 },
          ],
        },
      })
      // The winner of match 4 stands in the final, match 0, and the loser in match 2. Each has no
      // opponent until match 6 is sent on.
      expect([await opponents(0), await opponents(2)]).toEqual([[a], [b]])

      // The judges had misread a card: nobody stays in the final who has lost, and the winner waits.
      await store.writeMatchScore({ ...event, ...typed(4, 2, 6), confirm: true })
      // The correction empties both matches, even though it was confirmed at once: the new winner
      // gets there only through the next advancePhase.
      expect([await opponents(0), await opponents(2)]).toEqual([[], []])
      await store.advancePhase({ ...event, pairBase: 4 })
      await store.writeMatchScore({ ...event, ...typed(6, 6, 0), confirm: true })
      await store.advancePhase({ ...event, pairBase: 6 })
      // Match 4 feeds the first side of the final, also when match 6 is sent on after it.
      expect((await opponents(0))[0]).toBe(b)
      await store.writeMatchScore({ ...event, ...typed(0, 4, 4), shootoffWinnerMatchNo: 0, confirm: true })
      const { entrants } = await store.match(event)
      expect(entrants.find(({ finalRank }) => finalRank === 1)?.subTeam).toBeDefined()
      // An entrant's id has three more digits behind the team's number, so it is cut down before
      // it is compared with a participantId.
      expect(Math.floor(entrants.find(({ finalRank }) => finalRank === 1)!.id / 1000)).toBe(b)
    })
  })
})
