import { type Html, html } from './html'

interface Tab {
  id: string
  label: string
  /** How many things it holds. */
  count?: number
}

interface Tabs {
  /** Tells these tabs from others on the page. */
  id: string
  label: string
  tabs: readonly Tab[]
  selected: string
}

/**
 * Views of one thing, of which one is shown. The arrow keys walk them; the screen hears of each choice as a click:
 *
 *     ${tabs({ id: 'archer', label: t('…'), tabs: TABS, selected: state.tab })}
 *     ${tabPanel('archer', state.tab, content)}
 *     on(container, 'click', '[data-tab]', ({ dataset }) => { state.tab = dataset.tab; draw() })
 */
export const tabs = ({ id, label, tabs, selected }: Tabs): Html => html`
  <div class="mw-tabs" role="tablist" aria-label="${label}">
    ${tabs.map((tab) => {
      const isSelected = tab.id === selected
      return html`
        <button class="mw-tabs__tab" type="button" role="tab" id="${id}-tab-${tab.id}" data-tab="${tab.id}" aria-selected="${String(isSelected)}"
          ${isSelected ? html`aria-controls="${id}-panel"` : html`tabindex="-1"`}>${tab.label}${tab.count !== undefined && html`<span class="mw-pill">${tab.count}</span>`}</button>`
    })}
  </div>`

export const tabPanel = (id: string, selected: string, content: Html): Html => html`
  <div class="mw-stack" role="tabpanel" id="${id}-panel" aria-labelledby="${id}-tab-${selected}">${content}</div>`
