/*
 * Takes random steps on the race entry screen of the web edition and checks that nothing entered
 * is lost or lands on another runner. The test sets up four runners once and keeps a copy of their
 * tables; begin puts that copy back, opens the screen and returns take and end for walkAtRandom.
 * While steps run, a map notes which values each field of each runner may hold. At the end, the
 * stored race is compared with that map, and the ranks with the final times.
 */
import type { Page } from 'playwright-core'
import { expect, test } from 'vitest'
import { sum } from '../../app/core/collections'
import { insertRows } from '../../app/core/db/statements'
import type { RaceViewRow } from '../../app/core/engine/run-archery/race-view'
import { createRunArcheryStore } from '../../app/core/engine/run-archery/run-archery.store'
import { parseTime } from '../../app/core/engine/run-archery/times'
import { insertRaces } from '../support/races'
import { useEdition } from './support/edition'
import { openScreen, read } from './support/screens'
import { walkAtRandom } from './support/walk'

const BIBS = ['101', '102', '103', '104']
const METRES = 1200
const NOT_FINISHED = 7
const TABLES = ['RunArchery', 'RunArcheryRank']

/**
 * The first word of a step picks an action and the others are its arguments. A step without an
 * action goes to the keyboard: typed as text if it has a digit, such as "7:12", else pressed as a
 * key, such as "Tab". Entries that are repeated fill more places in the list.
 */
const STEPS = [
  ...[...BIBS, ...BIBS].map((bib) => `bib ${bib}`),
  ...['6:22.1', '7:12', '6:55.5', '7:12', '5', '1:00', 'Enter', 'Enter', 'Enter', 'Enter', 'Tab', 'Tab', 'Delete'],
  ...['time running', 'time plus', 'hits 0', 'hits 2', 'hits 4', 'loopsDone 1', 'loopsDone 2', 'arrows 3'],
  ...['irm 0', 'irm 0', `irm ${NOT_FINISHED}`, 'away', 'reload', 'wait'],
  ...['colleague 101 running 400', 'colleague 102 plus 30', `colleague 103 irm ${NOT_FINISHED}`],
]

/** Who is open, and what stands in the field where the keyboard is, if that takes a time. */
const look = (page: Page) =>
  page.evaluate(() => {
    const field = document.querySelector<HTMLInputElement>('.race-timing input:focus')
    const bib = document.querySelector('.race-athlete .race-bib')?.textContent
    return { bib, place: field && `${bib} ${field.name}`, text: field?.value ?? '' }
  })

/** What a time comes to; nothing where nobody can run like that. */
function secondsOf(place: string, text: string): number | undefined {
  const seconds = parseTime(text)
  // Only running times are held against the distance: 6:22.1 is 382.1 seconds, about 3.1 metres a
  // second, and counts; 1:00 would be 20 metres a second and does not. Any other field takes a
  // minute as it is.
  const isLikely = !place.endsWith('running') || (METRES / seconds > 0.5 && METRES / seconds < 8)
  // Zero and NaN fall out here too, so an emptied or unreadable field leaves the expected value as
  // it was.
  return seconds && isLikely ? seconds : undefined
}

/**
 * Names each value as look and choose do, for example "101 running", so that stored and expected
 * values meet under one key. Only the first lap is read, as only its buttons are pressed.
 */
const storedIn = ({ bib, running, plus, irm, laps: [first] }: RaceViewRow) => {
  const { arrows, hits, loopsDone } = first!
  return Object.entries({ running, plus, irm, arrows, hits, loopsDone }).map(
    ([name, value]) => [`${bib} ${name}`, value] as const,
  )
}

const { openPage, withDatabase } = useEdition('web')
const races = <Answer>(work: (store: ReturnType<typeof createRunArcheryStore>) => Promise<Answer>) =>
  withDatabase((db) => work(createRunArcheryStore(db)))
let event: string
/**
 * In the order of BIBS: the key at an index belongs to the runner who was given the bib at that
 * index.
 */
let keys: string[]
/** Before anybody has come in. */
let started: Record<string, object[]>

/**
 * Starts a walk from the same state as every other: both tables are emptied and refilled in one
 * transaction. The test must have filled "started" before.
 */
async function begin(page: Page) {
  await withDatabase((db) =>
    db.transaction(
      TABLES.flatMap((table) => [{ sql: `DELETE FROM ${table}` }, ...insertRows(table, started[table]! as never)]),
    ),
  )
  await page.getByRole('heading', { level: 1 }).waitFor()
  async function open() {
    await openScreen(page, '/run-archery?tournamentId=1', 'Run Archery')
    await page.getByRole('tab', { name: 'Race entry' }).click()
  }
  await open()

  /** What may stand in a place: what was entered there last, then what colleagues have stored. */
  const meant = new Map<string, number[]>()
  // A place that nobody has touched may hold only 0.
  const mayBe = (place: string) => meant.get(place) ?? [0]
  // Replaces the first value and keeps the colleagues' behind it. If a colleague stored 400 for
  // "101 running", the list is [0, 400]; typing 6:22.1 makes it [382.1, 400], and either may be
  // found in the end.
  const enter = (place: string, value: number) => meant.set(place, [value, ...mayBe(place).slice(1)])

  /** The time that is being typed: it counts once its field is left. */
  let typed: { place: string; text: string } | undefined

  /** One stray key takes no time away: the screen asks once the press is over, and is told to keep it. */
  async function keepTime() {
    // Only a field that was emptied brings up the question. This also returns when nothing is
    // being typed.
    if (typed?.text !== '') return false
    await page.waitForTimeout(100)
    if (!(await page.getByRole('dialog').count())) return false
    await read(page)
    await page.keyboard.press('Escape')
    // Tells the caller that the dialog took the click, which then has to be made again.
    return true
  }
  const choose = async (name: string, value: string) => {
    // The runner is read before the click, since the value has to be noted for whoever was open
    // when the button was pressed.
    const { bib } = await look(page)
    if (!bib) return
    await page
      .locator(name === 'irm' ? `[data-irm="${value}"]` : `[data-shoot=${name}][data-lap="1"][value="${value}"]`)
      .click()
    enter(`${bib} ${name}`, Number(value))
  }
  const actions: Record<string, (...words: string[]) => Promise<unknown>> = {
    async bib(bib) {
      const search = page.getByRole('searchbox', { name: 'Bib or name' })
      await search.click()
      // The click into the search leaves the time field and may bring up the question about an
      // emptied time; the keyboard is then not in the search, and the bib would be typed
      // elsewhere.
      if (await keepTime()) await search.click()
      await page.keyboard.type(`${bib}\n`)
      // After Enter, the keyboard has to stand in a time field of the runner who was called.
      expect((await look(page)).place).toMatch(`${bib} `)
    },
    async time(name) {
      if ((await look(page)).bib) await page.locator(`.race-timing [name=${name}]`).click()
    },
    hits: (value) => choose('hits', value!),
    loopsDone: (value) => choose('loopsDone', value!),
    arrows: (value) => choose('arrows', value!),
    irm: (value) => choose('irm', value!),
    wait: () => page.waitForTimeout(300),
    async away() {
      await page.getByRole('tab', { name: 'Results' }).click()
      await page.getByRole('tab', { name: 'Race entry' }).click()
    },
    async reload() {
      await page.reload()
      await page.getByRole('heading', { level: 1 }).waitFor()
      await open()
    },
    async colleague(bib, name, value) {
      // Added behind the others, not put in the place of the first: the colleague's value and the
      // one entered here are both allowed from now on.
      meant.set(`${bib} ${name}`, [...mayBe(`${bib} ${name}`), Number(value)])
      const key = keys[BIBS.indexOf(bib!)]!
      await races((store) => store.saveAthlete(1, 0, event, 0, key, { [name!]: Number(value) }))
    },
  }

  return {
    async take(step: string) {
      const [name = '', ...words] = step.split(' ')
      // Looked at before and after the step: the difference shows whether a key changed the text
      // and whether the field was left.
      const before = await look(page)
      if (name in actions) await actions[name]!(...words)
      // Elsewhere, keys do something else.
      else if (!before.place) return
      else if (/\d/.test(step)) await page.keyboard.type(step)
      else await page.keyboard.press(step)

      const { place, text } = await look(page)
      // Noted again at each key that changes the text, so it holds the last state before the field
      // is left.
      if (place && !(name in actions) && text !== before.text) typed = { place, text }
      // Whoever calls the same runner again has left the field, too.
      if (!typed || (place === typed.place && !['Enter', 'bib'].includes(name))) return
      const seconds = secondsOf(typed.place, typed.text)
      if (seconds) enter(typed.place, seconds)
      // Has to come before typed is cleared, because keepTime decides by its text.
      await keepTime()
      typed = undefined
    },
    async end() {
      await page.getByRole('tab', { name: 'Results' }).click()
      // Collects the stored values that nobody entered. Places missing from the map are passed
      // over.
      const wrong = async () => {
        const { rows } = await races((store) => store.race(1, 0, event, 0))
        return rows.flatMap(storedIn).filter(([place, value]) => meant.has(place) && !mayBe(place).includes(value))
      }
      // Asked repeatedly, as the last saves may still be on their way when the walk ends.
      await expect.poll(wrong, { timeout: 15_000 }).toEqual([])

      const { rows } = await races((store) => store.race(1, 0, event, 0))
      // Running time plus additions, less deductions, plus the arrow and loop penalties of all
      // laps.
      const finalOf = ({ running, plus, minus, laps }: RaceViewRow) =>
        running + plus - minus + sum(laps.map(({ arrowPenalty, loopPenalty }) => arrowPenalty + loopPenalty))
      // Who has no time, has a status, or comes to nothing or less is neither checked nor counted
      // as faster.
      const ranked = rows.filter((row) => row.running && !row.irm && finalOf(row) > 0)
      for (const row of ranked) {
        // Equal times share a rank and the next one is skipped: 380, 390, 390 and 400 seconds give
        // 1, 2, 2 and 4.
        expect(row.rank).toBe(1 + ranked.filter((other) => finalOf(other) < finalOf(row)).length)
      }
    },
  }
}

test('whatever a hand does, each runner has the time and the penalties that were entered for him', async () => {
  await withDatabase((db) => insertRaces(db, { archers: BIBS.length, individualEvents: 1, teamEvents: 0 }))
  event = (await races((store) => store.overview(1))).events[0]!.code
  keys = (await races((store) => store.participants(1, 0, event, 0))).rows.map(({ key }) => key)
  await races((store) => store.setParticipants(1, 0, event, { keys, isIn: true }))
  for (const [index, bib] of BIBS.entries()) {
    await races((store) => store.updateEntry(1, 0, event, 0, keys[index]!, { bib }))
  }
  // Copied only now, when the runners take part and have their bibs, so that each walk begins with
  // both.
  const rows = await withDatabase((db) =>
    Promise.all(TABLES.map((table) => db.query<object>(`SELECT * FROM ${table}`))),
  )
  started = Object.fromEntries(TABLES.map((table, index) => [table, rows[index]!]))
  // All stands in sight: whoever scrolls presses later.
  await walkAtRandom({ steps: STEPS, openPage: () => openPage({ viewport: { width: 1366, height: 1600 } }), begin })
})
