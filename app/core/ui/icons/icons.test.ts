/*
 * Checks how the icon functions choose a drawing and how they mark the result for screen readers.
 */
import { expect, test } from 'vitest'
import { getIconSvg, renderIcon } from './icons'

const drawing = (name?: string) => String(getIconSvg(name))

test('falls back to the dashboard, also for names that every object has', () => {
  // 'constructor' is inherited by plain objects, so a lookup that also followed the prototype
  // would find a function instead of the fallback.
  for (const name of [undefined, '', 'nothing', 'constructor']) expect(drawing(name)).toBe(drawing('dashboard'))
  expect(drawing('tournaments')).toBe(drawing('tournament'))
  expect(drawing('registrations')).not.toBe(drawing('dashboard'))
})

test('is decoration unless it has a name', () => {
  // Size 0 is falsy, so `renderIcon` puts 24 in its place.
  const [hidden, named] = [renderIcon('field', { size: 0 }), renderIcon('field', { label: 'The "field"' })].map(String)
  expect(hidden).toMatch(/^<span class="mw-icon" style="--icon-size: 24px" aria-hidden="true">/)
  expect(named).toMatch(
    /^<span class="mw-icon" style="--icon-size: 24px" role="img" aria-label="The &quot;field&quot;">/,
  )
})
