/*
 * Plays team events through their pools in a database and checks who gets the medals. Pools are
 * generated and scored with the round-robin store, then the events are read back for the podium,
 * the medal table and the open ties. Because the steps write to the database, event and places are
 * functions that read anew at each call. The first test starts from a qualification and goes on to
 * what takes the places away again; the second has no arrows shot before the pool.
 */
import { expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { useDatabase } from '../../../../tests/support/databases'
import { rowOf } from '../../db/rows'
import { RoundRobinLevel } from '../../db/schema/round-robin'
import { insertRow, updateRows } from '../../db/statements'
import { recomputeQualificationRanking } from '../ranking/qualification-ranking.store'
import { createRoundRobinStore } from '../round-robin/round-robin.store'
import { readBracketEvents } from './day'
import { medalTable } from './medals'
import { awaitsFinals, finalStandings, openTies, podium } from './standings'

const db = useDatabase('sqlite')
const pools = createRoundRobinStore(db)

/**
 * Saves one end for each side of the matches without a bye, worth what scoreOf returns. The higher
 * number wins the match, and equal numbers leave it level.
 */
async function shoot(code: string, scoreOf: (side: { teamId: number; teamCode: string }) => number) {
  const { matches } = await pools.listMatches(1, code)
  for (const { group, round, sides } of matches.filter(({ sides }) => sides.every(({ isBye }) => !isBye))) {
    const entries = sides.map((side) => ({ matchNo: side.matchNo, irm: 0, ends: [scoreOf(side)] }))
    await pools.saveMatchScore(1, code, { group, round, sides: entries })
  }
}

test('who has won a pool has won the event, as long as no bracket is drawn and no further pools follow', async () => {
  await insertCompetition(db, createCompetition({ archers: 56, individualEvents: 4, teamEvents: 1 }))
  // A bracket is planned for four teams but not drawn, so the event first waits for finals and
  // later takes its places from the pool.
  await db.transaction([updateRows('Events', { EvFinalFirstPhase: 2, EvNumQualified: 4 }, { EvTeamEvent: 1 })])
  await recomputeQualificationRanking(db, 1)
  const { code } = (await pools.context(1)).events[0]!
  const event = async () => (await readBracketEvents(db, { ToId: 1, ToType: 3 })).find(({ team }) => team)!
  // The clubs on the podium in order, or undefined while the event has no medallists. On the way
  // it checks that ranks run 1, 2, 3 without gaps or shared places, even while a tie is open.
  const places = async () => {
    const [first] = medalTable([await event()]).medallists
    expect(podium(await event()).map(({ rank }) => rank)).toEqual(
      finalStandings((await event()).detail).map((_, i) => i + 1),
    )
    return first?.podium.map(({ clubCode }) => clubCode)
  }

  const qualified = podium(await event())
  expect([qualified.length, awaitsFinals(await event())]).toEqual([7, true])

  await pools.generate(1, code, { settings: { groups: 1, scoreMode: 0 } })
  // Once pools exist the event no longer waits for a bracket, but without a finished match there
  // are no medals either.
  expect([await places(), awaitsFinals(await event())]).toEqual([undefined, false])

  // The last of the qualification wins everything, and the two before it are level.
  const strength = new Map(qualified.map(({ clubCode }, seed) => [clubCode, seed === 6 ? 3 : seed > 3 ? 2 : 1]))
  // Seeds 0 to 3 score 21, seeds 4 and 5 score 22 and seed 6 scores 23. That is the reverse of the
  // qualification, so places taken from there by mistake would show.
  await shoot(code, ({ teamCode }) => 20 + strength.get(teamCode)!)
  const [second, third, winner] = qualified.slice(4)
  expect(await places()).toEqual([winner!.clubCode, second!.clubCode, third!.clubCode])
  const ties = async () => openTies(finalStandings((await event()).detail).slice(0, 3))
  expect(await ties()).toEqual([`${second!.name}, ${third!.name}`])

  const { groups } = await pools.getStandings(1, code)
  const { teamId } = groups[0]!.standings.find(({ teamCode }) => teamCode === third!.clubCode)!
  // A decision by hand for one of the two level clubs is enough: it moves ahead, and the tie is no
  // longer open.
  await pools.setTieOrder(1, code, { decisions: [{ teamId, order: 1 }] })
  expect(await places()).toEqual([winner!.clubCode, third!.clubCode, second!.clubCode])
  expect(await ties()).toEqual([])

  // A second level means that further pools follow, so the first one no longer decides the event.
  const next = { RrLevTournament: 1, RrLevTeam: 1, RrLevEvent: code, RrLevLevel: 2 }
  await db.transaction([insertRow('RoundRobinLevel', rowOf(RoundRobinLevel, next))])
  expect(await places()).toBeUndefined()
  // The level has to go first, or the next check would find no places because of it and not
  // because of EvShootOff, which makes the bracket count as drawn.
  await db.execute('DELETE FROM RoundRobinLevel WHERE RrLevLevel = 2')
  await db.transaction([updateRows('Events', { EvShootOff: 1 }, { EvTeamEvent: 1 })])
  expect(await places()).toBeUndefined()
})

test('clubs that begin with the pool have their medals, too', async () => {
  // With no arrows there are no qualification scores, so the medals can rest on nothing but the
  // pool.
  await insertCompetition(db, createCompetition({ archers: 56, individualEvents: 4, teamEvents: 1, arrows: 0 }))
  const { code } = (await pools.context(1)).events[0]!
  await pools.generate(1, code, { settings: { groups: 1, scoreMode: 0 } })
  await shoot(code, ({ teamId }) => teamId % 100)
  const { groups } = await pools.getStandings(1, code)
  const [first] = medalTable(await readBracketEvents(db, { ToId: 1, ToType: 3 })).medallists
  expect(first?.podium.map(({ name }) => name)).toEqual(
    groups[0]!.standings.slice(0, 3).map(({ teamName }) => teamName),
  )
})
