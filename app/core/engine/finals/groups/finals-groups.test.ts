/*
 * Checks how levels move when the cut of their group changes, with places written as ranges such
 * as "17-32" going in and coming out.
 */
import { expect, test } from 'vitest'
import { followCut } from './finals-groups'

/** "17-32" as an event for these places of a group. */
function eventOf(places: string) {
  const [first = 0, last = 0] = places.split('-').map(Number)
  const names = { EvCode: places, EvCodeParent: 'G', EvEventName: 'Consolation' }
  // Both ends count: "17-32" gives 16 places, and "1-0" gives none, which stands for a group
  // without finals.
  return { ...names, EvFirstQualified: first, EvNumQualified: last - first + 1 }
}

test.each([
  ['1-16', '1-8', ['17-32', '33-48'], ['9-24', '25-40']],
  ['1-16', '1-8', ['5-8', '9-16', '17-32'], ['5-8', '9-16', '17-32']],
  ['1-8', '1-16', ['9-16', '17-28'], ['9-16', '17-28']],
  ['1-8', '1-16', ['9-12', '13-24'], ['17-20', '21-32']],
  ['1-8', '1-0', ['9-12'], ['9-12']],
])('from %s to %s, a group leaves the places %j as %j', (before, after, events, expected) => {
  const moved = followCut(eventOf(after), eventOf(before), events.map(eventOf))
  const places = events.map((places) => {
    // Places from followCut override the old ones; an event missing from the map keeps its own.
    const { EvFirstQualified: first, EvNumQualified } = { ...eventOf(places), ...moved.get(places) }
    return `${first}-${first + EvNumQualified - 1}`
  })
  expect(places).toEqual(expected)
})
