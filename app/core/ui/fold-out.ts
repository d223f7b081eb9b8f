import { type Html, html } from './html'

interface FoldOut {
  /** Tells it from others on the page. */
  id: string
  title: string
  /** What it holds now, for those who leave it folded: "Recurve, 70 m". */
  note?: string
  isOpen?: boolean
}

/** A section that its user unfolds. A redraw leaves it as it is, until `isOpen` says something else than before. */
export const foldOut = ({ id, title, note, isOpen }: FoldOut, content: Html): Html => html`
  <details class="mw-fold" id="${id}" ${isOpen && html`open data-open`}>
    <summary><span class="mw-fold__head"><span class="mw-fold__title">${title}</span>${note && html`<span class="mw-muted">${note}</span>`}</span></summary>
    <div class="mw-fold__content">${content}</div>
  </details>`
