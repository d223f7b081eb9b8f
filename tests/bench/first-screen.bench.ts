import { once } from 'node:events'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll } from 'vitest'
import { createSettingsStore } from '../../app/core/engine/settings/settings.store'
import { useEdition } from '../journeys/support/edition'
import { benchRatio } from './support/ratio'

const { openPage, withDatabase } = useEdition('desktop')
const emptySite = createServer((_request, response) =>
  response.setHeader('Content-Type', 'text/html').end('<h1>Empty</h1>'),
)
let page: Page
let address: string
let emptyAddress: string

beforeAll(async () => {
  await once(emptySite.listen(0, '127.0.0.1'), 'listening')
  emptyAddress = `http://127.0.0.1:${(emptySite.address() as AddressInfo).port}/`
  page = await openPage()
  // Whoever has answered the first questions is not asked again.
  await withDatabase((db) => createSettingsStore(db).setSetting('onboardingState', '{"completed":true}'))
  address = new URL('/', page.url()).href
})
afterAll(() => {
  emptySite.close()
})

async function open(url: string) {
  await page.goto(url, { waitUntil: 'commit' })
  await page.getByRole('heading', { level: 1 }).waitFor()
  // The second frame begins once the first is painted.
  await page.evaluate(() => new Promise((done) => requestAnimationFrame(() => requestAnimationFrame(done))))
}

benchRatio('Opening the page until its first screen is painted, against an empty page', {
  atMost: 2,
  work: () => open(address),
  baseline: () => open(emptyAddress),
})
