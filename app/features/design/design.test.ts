// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { locatorOf } from '../../../tests/support/locator'

// design.view registers CSS properties while it loads, so this stub has to stand before that
// module is imported.
vi.stubGlobal('CSS', { registerProperty: () => {} })
vi.stubGlobal(
  'ResizeObserver',
  class {
    observe() {}
  },
)
/**
 * A static import would be hoisted above the stubs, hence the awaited one.
 */
const screen = await import('./design.view')

test('shows the chosen settings, and hands a new choice to the settings service', () => {
  const settingsService = {
    getSettings: () => ({ theme: 'theme-auto', density: 'spacious', textSize: 'extraLarge' }),
    setTheme: vi.fn(),
    setDensity: vi.fn(),
    setTextSize: vi.fn(),
  }
  // Translation returns the key itself, so no message has to be loaded.
  const i18n = { t: (key: string) => key, getLocale: () => 'en' }
  const services = { i18n, settingsService, toastService: {} }

  const vm = screen.createViewModel(locatorOf(services))
  document.body.innerHTML = String(screen.render(vm))
  screen.bind(document.body, vm)

  // The toolbar's three selects come first in the document, in the order theme, density, text
  // size.
  expect([...document.querySelectorAll('select')].slice(0, 3).map(({ value }) => value)).toEqual([
    'theme-auto',
    'spacious',
    'extraLarge',
  ])
  expect(document.querySelector<HTMLInputElement>('[name=theme]:checked')!.value).toBe('theme-auto')

  const themes = document.querySelector<HTMLSelectElement>('[data-role=theme]')!
  themes.value = 'theme-paper'
  // The event has to bubble to reach document.body, the container that bind was given.
  themes.dispatchEvent(new Event('change', { bubbles: true }))
  expect(settingsService.setTheme).toHaveBeenCalledWith('theme-paper')
})
