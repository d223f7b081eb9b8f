/*
 * Types paper cards into five entry screens and compares the database with the papers. Each entry
 * of `ways` knows how to open its screen, how to type all cards, and what must then be stored; one
 * also corrects a card. A seeded hand draws the papers as well as the habits of the typist, such
 * as clicking elsewhere between cards, so adding or moving a draw changes what a seed leads to.
 * Two neighbouring archers are absent each time, because a skipped card must not shift the scores
 * of those after it.
 */
import type { Page } from 'playwright-core'
import { describe, expect, test } from 'vitest'
import { localDay } from '../../app/core/days'
import { computeScore } from '../../app/core/engine/beursault/beursault'
import { scoreArrowString } from '../../app/core/engine/scoring/arrows'
import { printOf } from '../../app/core/ui/scores/face-keys'
import { createCompetition, insertCompetition } from '../support/competition'
import { shoot } from '../support/shooting'
import { useEdition } from './support/edition'
import { lendHand, type PaperHand } from './support/hand'
import { openScreen } from './support/screens'
import { WALK_SEED } from './support/walk'

const PLACES = ['1A', '1B', '1C', '1D', '2A', '2B']
const [ENDS, ARROWS] = [2, 3]
const SEEDS = [0, 1, 2].map((further) => Number(WALK_SEED) + further)

/** A paper card; nothing on it of somebody who is not there. */
interface Paper {
  place: string
  /** As stored. */
  arrows: string
  /** How many arrows are in each zone of a Beursault, from the centre outwards. */
  zones: number[]
}

interface Way {
  open: (page: Page) => Promise<unknown>
  /** Types all cards, in the order of their places. */
  type: (hand: PaperHand, papers: readonly Paper[], page: Page) => Promise<unknown>
  /** Types one card anew, whose score alone is another one. */
  correct?: (hand: PaperHand, paper: Paper, page: Page) => Promise<unknown>
  /**
   * One value for each column that the test selects, in the same order.
   */
  stored: (paper: Paper) => (string | number)[]
}

const keysOf = (arrows: string) => [...arrows].map(printOf)
/**
 * Cuts by three, which has to agree with `ARROWS`: 'LKJIHG' gives 'LKJ' and 'IHG', and an absent
 * archer's empty string gives no end.
 */
const endsOf = (arrows: string) => arrows.match(/.{3}/g) ?? []

function sumsOf({ arrows }: Paper) {
  const { score, gold, xnine } = scoreArrowString(arrows)
  return [score, gold, xnine]
}
/**
 * An absent archer gets a single empty text, not one for each of the three sums.
 */
const sumTexts = (paper: Paper) => (paper.arrows ? sumsOf(paper).map(String) : [''])

/**
 * Clicks the heading, away from the entry; the typing that follows must still reach the right
 * card.
 */
const beside = (page: Page) => page.getByRole('heading', { level: 1 }).click()

const results = (mode: string) => async (page: Page) => {
  await openScreen(page, '/results', 'Results')
  await page.getByRole('button', { name: mode }).click()
}
const onPhone = (view: string) => async (page: Page) => {
  await openScreen(page, '/zedazire?tournamentId=1', 'ZedazIre')
  await page.getByRole('navigation', { name: 'ZedazIre' }).getByRole('button', { name: 'Scan' }).click()
  await page.getByLabel('Enter code manually').fill('@1001')
  await page.getByRole('button', { name: 'Open', exact: true }).click()
  await page.getByRole('button', { name: view, exact: true }).click()
}

const ways: Record<string, Way> = {
  'Results by distance': {
    open: results('By distance'),
    async type(hand, papers, page) {
      for (const paper of papers) {
        await hand.type(...sumTexts(paper))
        if (hand.random() < 0.3) await beside(page)
      }
    },
    async correct(hand, { place, arrows }, page) {
      await page.locator('[data-distance="1"]').first().click()
      const archers = page.getByLabel('Change the current target')
      // The option's text holds more than the place, so its value is read first and then selected.
      await archers.selectOption(await archers.locator('option', { hasText: place }).getAttribute('value'))
      const { score, xnine } = scoreArrowString(arrows)
      // The golds stay.
      await hand.type(String(score), '', String(xnine))
    },
    stored: sumsOf,
  },
  'Results by arrow': {
    open: results('By arrow'),
    async type(hand, papers, page) {
      for (const { arrows } of papers) {
        // Some end each end by Enter, and some only the card.
        const isByEnd = hand.random() < 0.5
        const ends = endsOf(arrows).map((end) => keysOf(end).join(''))
        // An absent archer has no ends, and spreading that empty list would type nothing at all.
        // The joined form still gives one empty text, which passes over the card.
        await hand.type(...(isByEnd && arrows ? ends : [ends.join('')]))
        if (hand.random() < 0.3) await beside(page)
        // A badge read between two cards must leave no trace in the scores, as `stored` expects
        // the arrows alone.
        if (hand.random() < 0.3) await hand.scan('0123456A-CL-S1F-1')
      }
    },
    stored: ({ arrows }) => [arrows],
  },
  'ZedazIre by end': {
    open: onPhone('End'),
    async type(hand, papers, page) {
      // Goes round the archers once for each end, where the results screens take a whole card at a
      // time.
      for (let end = 0; end < ENDS; end++) {
        // The phone is given the four places of target 1; cards on target 2 are not typed.
        for (const { arrows } of papers.slice(0, 4)) {
          await hand.type(keysOf(endsOf(arrows)[end] ?? '').join(''))
          if (hand.random() < 0.3) await page.locator('.zedazire-card__who').click()
        }
      }
    },
    // Compares as text: '1D' comes before '2' and '2A' after it, so target 2 must still be blank.
    stored: ({ arrows, place }) => [place < '2' ? arrows : ''],
  },
  'ZedazIre by total': {
    open: onPhone('Total'),
    async type(hand, papers) {
      for (const paper of papers.slice(0, 4)) await hand.type(...sumTexts(paper))
    },
    stored: (paper) => (paper.place < '2' ? sumsOf(paper) : [0, 0, 0]),
  },
  Beursault: {
    async open(page) {
      await openScreen(page, '/beursault', 'Beursault entry')
      await page.locator('[data-scores]:focus').waitFor()
    },
    async type(hand, papers, page) {
      for (const { zones } of papers) {
        // An empty zone is left out.
        await hand.type(...zones.map((count) => (count ? String(count) : '')))
        if (hand.random() < 0.3) await beside(page)
      }
    },
    stored({ zones }) {
      // Turns positions into zone values, the centre being 4: [2, 1, 0, 3] becomes two in zone 4,
      // one in 3, none in 2 and three in 1.
      const { points, gold, xnine } = computeScore(Object.fromEntries(zones.map((count, at) => [4 - at, count])))
      return [points, gold, xnine]
    },
  },
}

const { openPage, withDatabase } = useEdition('web')

describe.each(Object.entries(ways))('%s', (name, { open, type, correct, stored }) => {
  test.each(SEEDS)('whoever looks at his paper alone fills each card with its own scores: hand %i', async (seed) => {
    const competition = createCompetition({ archers: PLACES.length, arrows: 0 })
    // False for the other ways, and spreading false adds nothing to the tournament.
    const rules = name === 'Beursault' && { ToType: 50, ToGolds: '4', ToXNine: '3', ToNumDist: 1 }
    Object.assign(competition.Tournament[0]!, { ToWhenFrom: localDay(), ToWhenTo: localDay(), ...rules })
    for (const distance of rules ? [] : competition.DistanceInformation) {
      Object.assign(distance, { DiEnds: ENDS, DiArrows: ARROWS })
    }
    await withDatabase(async (db) => {
      // The seeds share one database, so the cards of the previous run have to go first.
      for (const table of Object.keys(competition)) await db.execute(`DELETE FROM ${table}`)
      await insertCompetition(db, competition)
    })
    const page = await openPage()
    await page.getByRole('heading', { level: 1, name: 'Grand Prix' }).waitFor()
    await open(page)
    const hand = await lendHand(page, { seed })

    // Gives 1 or 2, so the absent pair is 1B and 1C or 1C and 1D. The first card is always filled,
    // and so is target 2.
    const first = 1 + Math.floor(hand.random() * 2)
    const absent = new Set([first, first + 1])
    const papers = PLACES.map((place, index): Paper => {
      // Draws 0 to 8. The second zone gets one more, so the card of somebody present is never
      // empty.
      const count = () => Math.floor(hand.random() * 9)
      return absent.has(index)
        ? { place, arrows: '', zones: [0, 0, 0, 0] }
        : { place, arrows: shoot(hand.random, 2, ENDS * ARROWS), zones: [count(), 1 + count(), count(), count()] }
    })
    const inDatabase = async () => {
      // The ways whose names end in "arrow" or "end" are checked by arrow string, the others by
      // their sums.
      const columns =
        name.endsWith('arrow') || name.endsWith('end') ? 'QuD1Arrowstring' : 'QuD1Score, QuD1Gold, QuD1Xnine'
      // The order by target matches `PLACES`, so rows and papers can be compared by position.
      const rows = await withDatabase((db) =>
        db.query<object>(`SELECT ${columns} FROM Qualifications ORDER BY QuTargetNo`),
      )
      return rows.map((row) => Object.values(row).map((value) => (typeof value === 'string' ? value.trimEnd() : value)))
    }
    await type(hand, papers, page)
    // Saving may still be under way after the last key, so the database is asked until it agrees.
    await expect.poll(inDatabase, { timeout: 20_000 }).toEqual(papers.map(stored))
    if (correct) {
      // The correction should change the score and leave the golds, so a card without K is
      // preferred. The first card is the fallback, as its archer is never absent.
      const wrong = papers.find(({ arrows }) => /^[LJIHG]+$/.test(arrows)) ?? papers[0]!
      // Just the first letter from B to J changes: 'LJIHGL' becomes 'LAIHGL'. The paper itself is
      // altered, so the comparison below expects the corrected card and the others as before.
      wrong.arrows = wrong.arrows.replace(/[JIHGFEDCB]/, 'A')
      await correct(hand, wrong, page)
      await expect.poll(inDatabase, { timeout: 20_000 }).toEqual(papers.map(stored))
    }
    await page.context().close()
  })
})
