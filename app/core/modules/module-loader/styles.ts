import type { ModuleManifest } from './manifest'

const MARK = 'data-installed-module-style'

/** Where a module has a file, which its manifest may name without the ending. */
export const addressOf = (path: string, folder: URL, ending: '.js' | '.css') =>
  new URL(/\.(?:m?js|css)$/.test(path) ? path : path + ending, folder)

const linkedStyles = () => [...document.head.querySelectorAll<HTMLLinkElement>(`link[${MARK}]`)]

/** Links a module's style sheets into the page, each once. They stay. */
export function linkStyles({ id, styles }: Pick<ModuleManifest, 'id' | 'styles'>, folder: URL) {
  for (const path of Array.isArray(styles) ? styles : []) {
    const { href } = addressOf(path, folder, '.css')
    if (linkedStyles().some((link) => link.href === href && link.getAttribute(MARK) === id)) continue
    const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href })
    link.setAttribute(MARK, id)
    document.head.append(link)
  }
}

/** Lets each linked sheet count while the screen of its module is shown: a careless rule would change all others, too. */
export function limitStyles() {
  for (const link of linkedStyles()) {
    const isShown = document.querySelector(`[data-module="${link.getAttribute(MARK)}"]`)
    link.media = isShown ? 'all' : 'not all'
  }
}

/** Does so now, and when the screen gives way to the next one. */
export function limitStylesTo(screen: Element) {
  limitStyles()
  if (!screen.parentElement) return
  const observer = new MutationObserver(() => {
    if (screen.isConnected) return
    observer.disconnect()
    limitStyles()
  })
  observer.observe(screen.parentElement, { childList: true })
}
