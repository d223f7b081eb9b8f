import { expect, test } from 'vitest'
import { themeSheet } from './palette'

test('the style sheet of the themes is current', async () => {
  await expect(themeSheet()).toMatchFileSnapshot('../../../styles/themes.css')
})
