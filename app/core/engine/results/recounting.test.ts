/*
 * Follows three archers through two changes of the counting letters, using a real store on SQLite.
 * One has only arrows, one has arrows but typed totals, and one has typed numbers without arrows.
 * Counts must follow the letters just where the arrows explain them.
 */
import { expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { useDatabase } from '../../../../tests/support/databases'
import { loadCompetition } from '../ranking/qualification-ranking.store'
import { rerank } from '../ranking/reranking'
import { createRulesStore } from '../rules/rules.store'
import { createResultsStore } from './results.store'

const db = useDatabase('sqlite')

test('arrows that were shot before count by the letters of today, but what was typed stands', async () => {
  const competition = createCompetition({ archers: 4, individualEvents: 1, teamEvents: 0, arrows: 3 })
  await insertCompetition(db, competition)
  const results = createResultsStore(db)
  const [shot, settled, typed] = competition.Entries.map(({ EnId }) => EnId) as [number, number, number]
  for (const QuId of [shot, settled]) {
    // By the first letters, K and both L are golds and K is the X/9, so each distance has 3 and 1.
    for (const serie of [1, 2]) await results.setArrowString(1, { QuId, serie, arrowString: 'KLLJJJ' })
  }
  // These overwrite the totals of 6 and 2, which from then on differ from the sums of the
  // distances.
  await results.saveTieBreaks(1, { items: [{ QuId: settled, tieBreak1: 11, tieBreak2: 7 }] })
  await results.set(1, { QuId: typed, QuD1Score: 57, QuD1Gold: 3, QuD1Xnine: 1, QuD1Arrowstring: '', QuD2Score: null })

  const set = (kind: string, fields: Record<string, string>) => createRulesStore(db).setRules(1, { kind, fields })
  const countsOf = async (id: number) => {
    const { QuD1Gold, QuD1Xnine, QuGold, QuXnine } = (await results.list(1)).find(({ QuId }) => QuId === id)!
    return [QuD1Gold, QuD1Xnine, QuGold, QuXnine]
  }
  expect(await countsOf(shot)).toEqual([3, 1, 6, 2])
  await set('tournament-type', { ToGoldsChars: 'K', ToXNineChars: 'J' })
  // Now K is the one gold and the three J are X/9, doubled in the totals over two distances.
  expect(await countsOf(shot)).toEqual([1, 3, 2, 6])
  expect(await countsOf(settled)).toEqual([1, 3, 11, 7])
  expect(await countsOf(typed)).toEqual([3, 1, 3, 1])
  // The event's golds go before the competition's, so all six arrows count. It names no X/9 here,
  // and those remain the three J.
  await set('individual-event', { EvCode: 'CLS1F', EvGoldsChars: 'KLJ' })
  expect(await countsOf(shot)).toEqual([6, 3, 12, 6])
  expect(rerank((await loadCompetition(db, 1))!)).toEqual([])
})
