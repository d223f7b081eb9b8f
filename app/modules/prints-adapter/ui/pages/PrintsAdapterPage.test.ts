// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ModuleBridgeContext } from '../../../../core/modules/bridge/module-bridge'
import { openPrintout, type PrintoutCatalog } from '../../../../core/modules/bridge/printouts'
import { createPrintsAdapterStore } from '../../application/prints-adapter.store'
import { createPrintsAdapterViewModel } from '../../application/prints-adapter.vm'
import { mountPrintsAdapterPage } from './PrintsAdapterPage'

/**
 * Covers what the page has to tell apart: an item with params, one without, and a score card
 * section that has no items but a path with a query of its own.
 */
const catalog: PrintoutCatalog = {
  context: { numDistances: 2 },
  sections: [
    {
      id: 'lists',
      label: 'Lists',
      items: [{ id: 'start', label: 'Start list', path: 'Start.php', params: { by: 'club' } }],
    },
    { id: 'payments', label: 'Payments', items: [{ id: 'bills', label: 'Bills', path: 'Bills.php' }] },
    {
      id: 'scorecards',
      label: 'Score cards',
      type: 'scorecards',
      path: 'Cards.php?noEmpty=0',
      numDistances: 2,
      sessions: [{ order: 2, label: 'Afternoon' }],
    },
  ],
}

const root = document.body

/**
 * openPrintout is the real function, so the tests see the address that reaches window.open.
 * Mounting starts the load, hence the wait before anything is pressed.
 */
async function open(listPrintouts: () => Promise<PrintoutCatalog>) {
  const app = {
    t: (_key: string, text: string) => text,
    ianseo: { prints: { listPrintouts, resolveUrl: (path: string) => path, open: openPrintout } },
  } as unknown as ModuleBridgeContext
  const vm = createPrintsAdapterViewModel({ app, store: createPrintsAdapterStore() })
  mountPrintsAdapterPage({ root, vm, app })
  await vi.waitFor(() => expect(vm.state.isLoading).toBe(false))
}
const press = (selector: string) => root.querySelector<HTMLElement>(selector)!.click()
/**
 * Setting a value from a script fires no event, so one is sent by hand. It has to bubble to reach
 * the listener on the root.
 */
function type(name: string, value: string) {
  const field = root.querySelector<HTMLInputElement>(`[name=${name}]`)!
  field.value = value
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

// A new mock for each test keeps lastCall from telling of the test before.
beforeEach(() => vi.stubGlobal('open', vi.fn()))
afterEach(() => vi.unstubAllGlobals())
/**
 * Joins the pairs in their order, so the order and repeated names such as ScoreDist[] are compared
 * too.
 */
const opened = () => {
  const [address, target] = vi.mocked(window.open).mock.lastCall!
  return { query: [...(address as URL).searchParams].map((pair) => pair.join('=')).join(' '), target }
}

test('opens printouts, and score cards as they were asked for', async () => {
  await open(async () => catalog)
  press('[data-printout=start]')
  expect(opened()).toEqual({ query: 'by=club', target: 'PrintOut' })
  // Payments starts collapsed, and the items of a collapsed section are left out of the page, not
  // just hidden.
  expect(root.querySelector('[data-printout=bills]')).toBeNull()
  press('[data-section=payments]')
  expect(root.querySelector('[data-printout=bills]')).not.toBeNull()

  type('session', '2')
  type('from', '1')
  type('to', '10')
  press('[data-mode=standard]')
  const always = 'chk_BlockAutoSave=1 ScorePageHeaderFooter=1 ScoreFlags=1'
  // noEmpty stands first, where the section's path has it with 0; the form's 1 takes its place.
  const asked = `noEmpty=1 ${always} x_Session=2 x_From=1 x_To=10`
  expect(opened().query).toBe(`${asked} ScoreDraw=Complete ScoreBarcode=1 ScoreDist[]=1 ScoreDist[]=2`)
  // Distance 1 starts ticked, so this click unticks it and leaves ScoreDist[]=2 alone.
  press('[value="1"][name=distances]')
  press('[data-mode=filled]')
  expect(opened().query).toBe(`${asked} ScoreDraw=CompleteTotals PersonalScore=1 ScoreFilled=1 ScoreDist[]=2`)
})

test('says why there are no printouts', async () => {
  // The error's own text has to reach the alert, and without data no section is drawn.
  await open(() => Promise.reject(new Error('No marwen implementation for action: ianseo.prints.list')))
  expect(root.querySelector('[role=alert]')!.textContent).toContain('ianseo.prints.list')
  expect(root.querySelector('section')).toBeNull()
})
