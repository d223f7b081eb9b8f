import searchIcon from 'lucide-static/icons/search.svg?raw'
import { type Html, html } from './html'
import { icon } from './icons/icons'

/** Narrows what stands below it while the user types; the screen listens to its role `search`. */
export const searchField = (label: string, value: string, placeholder = label): Html => html`
  <label class="mw-search">
    ${icon(searchIcon)}
    <input class="mw-input" type="search" data-role="search" value="${value}" placeholder="${placeholder}" aria-label="${label}">
  </label>`
