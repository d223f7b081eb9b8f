// @vitest-environment jsdom
import { expect, test } from 'vitest'
import type { ListedModule } from '../../core/modules/bridge/discovery'
import type { ServiceLocator } from '../../core/ui/services'
import { bind, createViewModel, render } from './modules.view'

test('a slow module joins the list later, and stays turned on while another one is turned off', async () => {
  const moduleOf = (id: string) => ({ id, manifest: { name: id, description: '', version: '1' } })
  // A placeholder until the promise below is made. Its executor runs at once, so by the time the
  // test calls `answer` it is the resolver of the slow module.
  let answer = (_module: object) => {}
  const slow = new Promise<object>((resolve) => {
    answer = resolve
  })
  // The slow one stands in the middle, so the last check also proves that it joins at its own
  // place and not at the end.
  const modules = [
    { id: 'quiz', found: Promise.resolve(moduleOf('quiz')) },
    { id: 'slow', found: slow },
    { id: 'toss', found: Promise.resolve(moduleOf('toss')) },
  ] as ListedModule[]
  const services: Record<string, unknown> = {
    i18n: { t: (_key: string, text: string) => text },
    installedModules: {
      discover: async () => modules,
      // Null means that nobody has chosen yet, so every module starts turned on.
      getEnabledIds: async () => null,
      setEnabledIds: async (ids: string[]) => ids,
    },
  }
  const vm = await createViewModel({ get: (name: string) => services[name] } as unknown as ServiceLocator)
  const pane = document.body.appendChild(document.createElement('div'))
  pane.innerHTML = String(render(vm))
  bind(pane, vm)
  const shown = () =>
    Array.from(pane.querySelectorAll('input'), ({ dataset, checked }) => `${dataset.id} ${checked ? 'on' : 'off'}`)
  expect(shown()).toEqual(['quiz on', 'toss on'])

  // The slow module is not drawn yet, but must be among the ids stored here, which are `slow` and
  // `toss`. Otherwise it would turn up switched off.
  await vm.turn('quiz', false)
  answer(moduleOf('slow'))
  // Joining goes on in later microtasks after `answer` returns, so the list has to be polled.
  await expect.poll(shown).toEqual(['quiz off', 'slow on', 'toss on'])
})
