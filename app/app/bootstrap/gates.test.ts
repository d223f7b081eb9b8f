// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ApiClient } from '../../core/http/api-client'
import type { I18n } from '../../core/i18n/i18n'
import { approachGates } from './gates'

/**
 * Texts come back as the default wording passed in the code, which is what the cases below look
 * for.
 */
const i18n = {
  t: (_key: string, text: string) => text,
  getLocale: () => 'en',
  withTexts: (code) => code,
} as I18n
const place = { mountElementId: 'app', i18n }
const page = () => document.getElementById('app')!

beforeEach(() => {
  document.body.innerHTML = '<div id="app"></div>'
})
afterEach(() => vi.unstubAllGlobals())

/**
 * With these answers each gate opens. A case replaces the whole answer of a path, not single
 * fields of it.
 */
const WORKING = {
  '/health': { online: true },
  '/setup/environment': { ok: true, failed: [] },
  '/setup/status': { needsSetup: false },
}
/**
 * Without a label the screen has only the id to show, so the case expects disk_space.
 */
const unlabelled = { ok: false, failed: [{ id: 'disk_space', label: '', ok: false }] }

/** Starts against a server with these answers; one that is an error fails. */
function start(answers: Record<string, unknown>) {
  // A path whose answer is undefined still resolves, with no data; an Error becomes a rejected
  // promise, as a failed request would.
  const get = vi.fn(async (path: string) => {
    const data = answers[path]
    if (data instanceof Error) throw data
    return { ok: true, data }
  })
  return approachGates({ runtime: 'web', apiClient: { get } as unknown as ApiClient })(place)
}

// The server's gates come before that of the database. In the last case the failed setup status
// counts as no setup needed, so the start goes on and stops at the offline database.
test.each([
  ['nobody answers', { '/health': new TypeError('Failed to fetch') }, 'Marwen does not answer'],
  ['something else answers', { '/health': undefined }, 'Marwen does not answer'],
  ['something is missing', { '/setup/environment': unlabelled }, 'disk_space'],
  ['no database is chosen', { '/setup/status': { needsSetup: true, detected: null } }, 'Database setup'],
  ['the database is lost', { '/health': { online: false } }, 'MariaDB connection reported as offline.'],
  [
    'its state is unknown, too',
    { '/health': { online: false }, '/setup/status': new Error('HTTP 500') },
    'Database unavailable',
  ],
])('where %s, a screen says so', async (_, answers, text) => {
  expect(await start({ ...WORKING, ...answers })).toBe(false)
  expect(page().textContent).toContain(text)
})

test('the recovery screen takes the place of one start where that was asked for', async () => {
  // The wish is used up by the first start: the second, with the same answers, passes.
  sessionStorage.setItem('mw.recovery', '1')
  expect(await start(WORKING)).toBe(false)
  expect(page().textContent).toContain('Go back to a copy')
  expect(await start(WORKING)).toBe(true)
})

// Only a need that is named stops the start; a failed question or an empty list does not.
test.each([
  ['all is well', {}],
  ['the server cannot tell what it needs', { '/setup/environment': new Error('Route not found') }],
  ['it names nothing that is missing', { '/setup/environment': { ok: false, failed: [] } }],
])('where %s, the application starts', async (_, answers) => {
  expect(await start({ ...WORKING, ...answers })).toBe(true)
  expect(page().textContent).toBe('')
})

// Functions, so that the rejection arises when health is asked for and not while this table is
// built. The last text keeps its tags because the message must be shown as text: read as markup,
// it would leave only "no disk".
test.each([
  [async () => ({ initialized: true }), true, ''],
  [async () => ({ initialized: false }), false, 'SQLite database did not initialize correctly.'],
  [() => Promise.reject(new Error('no <b>disk</b>')), false, 'SQLite health check failed: no <b>disk</b>'],
])('the desktop asks its host alone', async (health, passes, text) => {
  vi.stubGlobal('desktopAPI', { db: { health }, app: { getDataPath: async () => '/home/anna/Marwen' } })
  // It has no get, so a question to the web's server would throw here.
  const unasked = {} as ApiClient
  expect(await approachGates({ runtime: 'desktop', apiClient: unasked })(place)).toBe(passes)
  expect(page().textContent).toContain(text)
})
