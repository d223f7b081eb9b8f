// @vitest-environment jsdom
import { beforeEach, expect, test, vi } from 'vitest'
import type { ScreenContext } from '../../ui/feature'
import type { ServiceLocator } from '../../ui/services'
import { linkStyles } from '../module-loader/styles'
import type { DiscoveredModule } from './discovery'
import type { ModuleServices } from './module-bridge'
import { withModuleName } from './module-failures'
import { buildModuleFeature } from './module-feature'

/**
 * Puts each value in place of its name in braces, so { name: 'Quiz' } turns “{name}” into “Quiz”.
 * Only the first place of each name is filled, which is enough for these texts.
 */
const fill = (text: string, values: object) =>
  Object.entries(values).reduce((filled, [name, value]) => filled.replace(`{${name}}`, value), text)
const services = {
  i18n: {
    getLocale: () => 'en',
    // The second argument is either the fallback text itself or the values for it, with the text
    // third. Keys are ignored, so the tests compare with the English fallbacks in the code.
    t: (_key: string, given: string | object, text = '') => (typeof given === 'string' ? given : fill(text, given)),
  },
  featureAccessService: { canAsk: () => false },
  repositoryFactory: { settingsOf: () => ({}) },
} as unknown as ModuleServices

const page = {
  buildHtml: (vm: string) => `<h1>${vm}</h1>`,
  mountQuizPage: ({ root, vm }: { root: HTMLElement; vm: string }) => root.append(` of ${vm}`),
}
/**
 * The keys are the paths that are asked for when a manifest names neither entry nor routes. The
 * first route has no component, so the search has to go on to the second.
 */
const files: Record<string, Record<string, unknown>> = {
  './module.mount': { mountModule: async () => ({ vm: 'Anna' }) },
  './module.routes': { default: [{ path: '/other' }, { component: 'QuizPage' }] },
  './ui/pages/QuizPage': page,
}

/**
 * Takes a module through load, createViewModel, render and bind, in that order. A path in
 * `changed` replaces that whole file. Being async, it also turns what render and bind throw into a
 * rejection.
 */
async function visit(changed: typeof files = {}, content = document.createElement('main')) {
  const load = async (path: string) => ({ ...files, ...changed })[path]!
  const manifest = { name: 'Quiz' }
  const feature = buildModuleFeature(
    { id: 'quiz', manifest, load, loadStyles() {} } as unknown as DiscoveredModule,
    services,
  )
  const screen = await feature.load()
  const vm = await screen.createViewModel({} as ServiceLocator)
  content.innerHTML = String(screen.render(vm, {} as ScreenContext))
  // The markup must stand in content by now, since bind looks for the shell there.
  screen.bind!(content, vm)
  return content.innerHTML
}

beforeEach(() => void vi.useFakeTimers())

test('shows a module within a shell of its own', async () => {
  expect(await visit()).toBe('<div class="im-shell" data-module="quiz"><h1>Anna</h1> of Anna</div>')
  // The least that a module can bring: a page that is only a default function, without buildHtml,
  // and a mount that answers at once with the view model itself.
  const bare = {
    './ui/pages/QuizPage': { default: page.mountQuizPage },
    './module.mount': { mountModule: () => 'Ben' },
  }
  expect(await visit(bare)).toBe('<div class="im-shell" data-module="quiz"> of Ben</div>')
})

const fails = () => {
  throw new Error('no luck')
}

// The first three fail while loading, the others in createViewModel, render and bind, in that
// order. Routes that are no list count as none.
test.each([
  [{ './module.routes': { default: 'none' } }, 'Module quiz declares no page component in module.routes.'],
  [{ './ui/pages/QuizPage': {} }, "Module quiz's QuizPage does not export mountQuizPage()."],
  [{ './module.mount': { default: fails } }, 'Module quiz does not export mountModule().'],
  [{ './module.mount': { mountModule: fails } }, 'no luck'],
  [{ './ui/pages/QuizPage': { ...page, buildHtml: fails } }, 'no luck'],
  [{ './ui/pages/QuizPage': { ...page, mountQuizPage: fails } }, 'no luck'],
])('says which module has failed, and why', async (changed, reason) => {
  await expect(visit(changed)).rejects.toThrow(`The module “Quiz” has failed: ${reason}`)
})

test('gives up a module that never answers', async () => {
  const visited = visit({ './module.mount': { mountModule: () => new Promise(() => {}) } })
  // The expectation is attached before the clock moves, or else the rejection would find nobody
  // listening.
  const told = expect(visited).rejects.toThrow('The module “Quiz” does not answer.')
  // The asynchronous variant lets loading finish first, since the wait for the view model starts
  // only after that.
  await vi.advanceTimersByTimeAsync(10_000)
  await told
})

test('style sheets of a module change no other screen', async () => {
  linkStyles({ id: 'quiz', styles: ['./quiz.css'] }, new URL('http://localhost/modules/quiz/'))
  const link = document.querySelector('link')!
  const content = document.createElement('main')
  // The screen must be in the document: the shell is searched for there, and its parent is watched
  // for the change.
  document.body.replaceChildren(content)
  await visit({}, content)
  expect(link.media).toBe('all')
  content.replaceWith(document.createElement('main'))
  // A MutationObserver reports in a microtask, so the sheet is switched off only after this pause.
  await Promise.resolve()
  expect(link.media).toBe('not all')
})

// The first line with an address decides about the reason: within the module the message stays as
// it is, elsewhere it is translated. Without any module in the stack, the failure itself comes
// back.
test.each([
  ['at http://localhost/modules/quiz/module.mount.js:3:1', 'The module “quiz” has failed: Failed to fetch'],
  [
    'at http://localhost/assets/index.js:1:1\n at http://localhost/modules/quiz/module.mount.js:3:1',
    'The module “quiz” has failed: Marwen does not answer. Check the network, then try again.',
  ],
  ['at http://localhost/assets/index.js:1:1', expect.any(TypeError)],
])('names the module that has left a failure to nobody: %j', (stack, told) => {
  const failure = Object.assign(new TypeError('Failed to fetch'), { stack: `TypeError: Failed to fetch\n ${stack}` })
  expect(withModuleName(failure, services.i18n)).toEqual(told)
})
