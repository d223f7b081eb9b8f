/*
 * Checks how the kit's cell splits, shrinks and cuts bold text of 13 points, read back from the
 * blocks it pushes.
 */
import { expect, test } from 'vitest'
import type { Block } from '../description'
import { kit } from './drawing-kit'

// Two lines in 7 mm get at most 7 mm / (2 × 1.17), about 8.5 points, as the second case expects.
test.each([
  ['BERTRAND Anaïs', 50, 7, ['BERTRAND Anaïs 13']],
  ['DE LA ROCHEFOUCAULD-MONTMORENCY Marie', 50, 7, ['DE LA ROCHEFOUCAULD- 8.5', 'MONTMORENCY Marie 8.5']],
  ['DE LA ROCHEFOUCAULD-MONTMORENCY Marie', 50, 3, ['DE LA ROCHEFOUCAULD-MONTMORENCY Marie 7.7']],
  ['Archers de Saint-Germain-en-Laye', 12, 5, ['Archers de 6', 'Saint-Germa… 6']],
  ['70m-1', 5, 5, ['70m-1 5.1']],
  ['a'.repeat(40), 20, 9, [`${'a'.repeat(40)} 4`]],
])('writes %j into a box of %i by %i mm', (text, width, height, lines) => {
  const nodes: Block[] = []
  kit(nodes, { showTemplate: true, showData: true }).cell(0, 0, width, height, text, { size: 13, bold: true })
  const written = nodes.map((node) => 'text' in node && `${node.text} ${Math.round(10 * node.fontSize!) / 10}`)
  expect(written).toEqual(lines)
})
