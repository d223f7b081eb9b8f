/*
 * Supplies the texts of two checklists, for the site and for the equipment, and remembers the
 * ticks in localStorage. Both lists are built from the translate function and keyed by translation
 * key. tick adds one item to what readTicks finds and writes the whole record back, and neither
 * lets a storage failure reach its caller.
 */
import type { Translate } from '../../core/i18n/i18n'
import { parseRecord } from '../../core/records'

// What is checked on the spot. The ticks stay in this browser, by competition.

export const siteChecks = (t: Translate) => ({
  'runArchery.check.public': t(
    'runArchery.check.public',
    'Spectator area with a clear view of start, finish, range, penalty loop and relay zone',
  ),
  'runArchery.check.loops': t(
    'runArchery.check.loops',
    'Running and penalty loops measured (inner edge) and safe: holes, branches, passers-by, vehicles',
  ),
  'runArchery.check.range': t(
    'runArchery.check.range',
    'Range measured and secured: 18 m, lanes, net behind the targets, fences at entry and exit',
  ),
  'runArchery.check.cones': t('runArchery.check.cones', 'Arrow cones counted and placed out of the runners’ way'),
  'runArchery.check.targets': t(
    'runArchery.check.targets',
    'Knock-down targets working, firmly fixed, reset ropes checked',
  ),
  'runArchery.check.callRoom': t(
    'runArchery.check.callRoom',
    'Call room with controlled access to the start; board with map, timetable, results',
  ),
  'runArchery.check.signs': t(
    'runArchery.check.signs',
    'Signs at range, penalty loop and relay zone entries and exits, start and finish lines',
  ),
  'runArchery.check.zones': t(
    'runArchery.check.zones',
    'Start zone 8–10 m × 4 m, relay zone 20 × 8 m, last 40 m straight, 4 m wide',
  ),
})

/**
 * A function rather than a constant, so the texts are looked up with the t of each call. Each
 * property name repeats the key inside its t call; the two have to be changed together.
 */
export const gearChecks = (t: Translate) => ({
  'runArchery.check.bow': t(
    'runArchery.check.bow',
    'Bow undamaged, string in good state, and carried safely while running (by hand, in a holder or a harness)',
  ),
  'runArchery.check.harness': t(
    'runArchery.check.harness',
    'Harness on both shoulders, upper limb not wider than the shoulders',
  ),
  'runArchery.check.arrows': t(
    'runArchery.check.arrows',
    'Arrows compliant, marked, points secured; enough of them for the race',
  ),
  'runArchery.check.accessories': t(
    'runArchery.check.accessories',
    'Accessories no more than 10 cm in front of the bow; no compound bow, no release aid',
  ),
  'runArchery.check.clothes': t(
    'runArchery.check.clothes',
    'Running clothes, no bare chest, advertising within limits (400 cm² per item)',
  ),
  'runArchery.check.report': t('runArchery.check.report', 'Equipment control report kept, with what was found'),
})

/**
 * One entry per code, so the ticks of two competitions do not mix. Another prefix would leave the
 * ticks already kept unread.
 */
const storageKey = (code: string) => `ra-checks-${code}`

export function readTicks(code: string) {
  try {
    // A key that was never written gives null, which is read as an empty record.
    return parseRecord(localStorage.getItem(storageKey(code)) ?? '{}')
  } catch {
    // A browser that keeps nothing.
    return {}
  }
}

export function tick(code: string, item: string, isDone: boolean) {
  try {
    // The earlier ticks are spread first, so the new value wins for its item and the others stay.
    // Taking a tick back stores false and does not remove the item.
    localStorage.setItem(storageKey(code), JSON.stringify({ ...readTicks(code), [item]: isDone }))
  } catch {
    // The tick lasts as long as the page.
  }
}
