import { sum } from '../../collections'
import type { Database } from '../../db/database'
import type { QualificationsRow } from '../../db/schema'
import { type RowValues, updateRows } from '../../db/statements'
import { DISTANCES } from '../ranking/distances'
import { scoreArrowString } from '../scoring/arrows'
import type { CountingLetters } from '../scoring/distance-rules'
import { readCards } from './card.store'

const KINDS = [
  ['Gold', 'gold'],
  ['Xnine', 'xnine'],
] as const

/** What other letters change of a card's golds and X/9. Those that were typed, and no arrows explain, stand. */
function recounted(row: QualificationsRow, before: CountingLetters, after: CountingLetters): RowValues {
  const changes: RowValues = {}
  for (const [column, kind] of KINDS) {
    const columns = DISTANCES.map((distance) => `QuD${distance}${column}` as const)
    const counts = columns.map((name, index) => {
      const arrows = row[`QuD${DISTANCES[index]!}Arrowstring`]
      const [old, now] = [before, after].map(({ gold, xnine }) => scoreArrowString(arrows, gold, xnine)[kind])
      return row[name] === old ? now! : row[name]
    })
    const stored = columns.map((name) => row[name])
    for (const [index, name] of columns.entries()) if (counts[index] !== stored[index]) changes[name] = counts[index]!
    if (row[`Qu${column}`] === sum(stored) && sum(counts) !== sum(stored)) changes[`Qu${column}`] = sum(counts)
  }
  return changes
}

/** Changes a competition's rules. Where other arrows count as golds or X/9 from then on, so do those shot before. */
export async function recountAfter(db: Database, tournamentId: number, change: () => Promise<void>) {
  const cards = await readCards(db, tournamentId)
  await change()
  const letters = new Map((await readCards(db, tournamentId)).map((card) => [card.row.QuId, card.letters]))
  const updates = cards.flatMap(({ row, letters: before }) => {
    const changes = recounted(row, before, letters.get(row.QuId) ?? before)
    return Object.keys(changes).length ? [updateRows('Qualifications', changes, { QuId: row.QuId })] : []
  })
  if (updates.length) await db.transaction(updates)
}
