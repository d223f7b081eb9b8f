import type { ModuleManifest } from './manifest'

const MARK = 'data-installed-module-style'

/** Where a module has a file, which its manifest may name without the ending. */
export const addressOf = (path: string, folder: URL, ending: '.js' | '.css') =>
  new URL(/\.(?:m?js|css)$/.test(path) ? path : path + ending, folder)

/** Links a module's style sheets into the page, each once. They stay: what they say counts in the module's screen alone. */
export function linkStyles({ id, styles }: Pick<ModuleManifest, 'id' | 'styles'>, folder: URL) {
  for (const path of Array.isArray(styles) ? styles : []) {
    const { href } = addressOf(path, folder, '.css')
    const linked = [...document.head.querySelectorAll<HTMLLinkElement>(`link[${MARK}]`)]
    if (linked.some((link) => link.href === href && link.getAttribute(MARK) === id)) continue
    const link = Object.assign(document.createElement('link'), { rel: 'stylesheet', href })
    link.setAttribute(MARK, id)
    document.head.append(link)
  }
}
