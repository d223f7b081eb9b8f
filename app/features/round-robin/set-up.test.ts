/*
 * Checks that a drawn event whose groups hold clubs without archers comes back as the same groups,
 * the same stored settings and the same match days.
 */
import { expect, test } from 'vitest'
import { newSetUp, type PoolConfig, type PoolTeams, previewGroups, settingsOf, withDrawn } from './set-up'

const config = { configured: true, generated: true, groups: 1, legs: 1, scoreMode: 1, seeding: 'qualification' }
const team = (teamId: number) => ({ key: `${teamId}-0`, teamId, name: `Club ${teamId}`, archers: 3, qualRank: teamId })
const standing = (teamId: number) => ({ teamId, teamName: `Club ${teamId}`, teamCode: `${teamId}` })

test('clubs of the first division stay in their group before they have archers, and keep their times', () => {
  const found = { teams: [team(1)], currentGroups: [['1-0', '2-0', '3-0', '4-0']], order: [], promoted: [] }
  const drawn = { groups: [{ standings: [1, 2, 3, 4].map(standing) }] }
  // Only team 1 is registered; withDrawn adds 2, 3 and 4 from the standings, with rank 0, so they
  // sort after it by name.
  const { teams, ...others } = withDrawn(found as unknown as PoolTeams, drawn as never)
  const match = (round: number, date: string, time: string) => ({ round, date, time, length: 35 })
  // Round 2 starts 35 minutes after round 1, 09:30 to 10:05, so both share a day; round 3 has
  // another date and opens a second one.
  const matches = [match(1, '2027-03-13', '09:30'), match(2, '2027-03-13', '10:05'), match(3, '2027-04-10', '09:00')]
  const setUp = newSetUp(config as PoolConfig, { teams, ...others }, {
    matches,
    legs: 1,
    roundsPerLeg: 3,
    schedule: null,
  } as never)
  expect(previewGroups(teams, setUp)).toEqual(found.currentGroups)
  expect(settingsOf(teams, setUp)).toMatchObject({ groups: 1, order: [] })
  expect(setUp.schedule).toMatchObject({
    length: 35,
    days: [
      { date: '2027-03-13', time: '09:30', rounds: [1, 2] },
      { date: '2027-04-10', time: '09:00', rounds: [3] },
    ],
  })
})
