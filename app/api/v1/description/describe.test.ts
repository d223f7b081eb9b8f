/*
 * Fails when the stored `openapi.yaml` differs from what the routes yield.
 */
import { expect, test } from 'vitest'
import { routes } from '../features'
import { describeApi } from './describe'

test('the description tells of every route', async () => {
  await expect(describeApi(routes)).toMatchFileSnapshot('../openapi.yaml')
})
