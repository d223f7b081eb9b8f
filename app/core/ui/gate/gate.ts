import type { I18n } from '../../i18n/i18n'
import { type Html, html } from '../html'
import { icon } from '../icons/icons'
import { renderBrandMark } from '../layout/brand-mark'
import styles from './gate.css?inline'

/**
 * Puts a screen of its own in the page's place and answers its element. It brings its styles along, under the given id.
 */
export function mountGate(mountElementId: string, stylesId: string, i18n: I18n): HTMLElement | undefined {
  const mountElement = document.getElementById(mountElementId)
  if (!mountElement) return
  if (!document.getElementById(stylesId)) {
    const element = document.createElement('style')
    element.id = stylesId
    element.textContent = styles
    document.head.append(element)
  }
  const gate = document.createElement('main')
  gate.className = 'gate'
  gate.lang = i18n.getLocale()
  mountElement.replaceChildren(gate)
  return gate
}

export const gateCard = (content: Html, badge = '') => html`
  <p class="gate__brand">${renderBrandMark()}Marwen${badge && html`<span class="gate__badge">${badge}</span>`}</p>
  <section class="gate__card">${content}</section>`

export const symbol = (svg: string) => icon(svg, { className: 'gate__symbol' })

export function mountWaitingScreen({ mountElementId, i18n }: { mountElementId: string; i18n: I18n }) {
  const text = html`<p role="status">${i18n.t('prereq.waiting', 'Marwen is starting…')}</p>`
  mountGate(mountElementId, 'waiting-screen-styles', i18n)?.insertAdjacentHTML('beforeend', gateCard(text).toString())
}

type Tone = 'success' | 'warning' | 'danger'

/** Something to know, next to what it is about; screen readers say it when it appears. */
export const notice = (tone: Tone, content: unknown) => html`
  <p class="gate__notice gate__notice--${tone}" role="${tone === 'danger' ? 'alert' : 'status'}">${content}</p>`
