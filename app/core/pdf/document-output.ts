import type { Translator } from '../i18n/i18n'
import { html } from '../ui/html'
import { saveFile } from '../ui/save-file'
import { hearOnce } from '../ui/second-press'

/** Where a document goes: into a window of its own, or to the browser's downloads. */
export interface DocumentOutput {
  mode: 'open' | 'download'
  /** Tells how far the document is, from 0 to 1. */
  progress(done: number): void
  show(file: { name: string; bytes: Uint8Array<ArrayBuffer> }): void
  /** Takes away what tells of it, when there is no document after all. */
  close(): void
}

const PDF = 'application/pdf'

/** Before the first page is drawn, nobody knows how long it takes. */
const making = (title: string, done: number, { t }: Translator) => html`
  <div class="mw-card mw-making">
    <div class="mw-work">
      <span role="status">${t('pdf.making', { title }, '{title}: being prepared')}</span>
      <span class="mw-num mw-muted">${done > 0 && html`${Math.round(100 * done)}&nbsp;%`}</span>
      <progress class="mw-progress" aria-label="${title}" ${done > 0 && html`value="${done}"`}></progress>
    </div>
  </div>`

/** Draws into the place at once: a page behind another window gets no animation frames. */
const tellIn = (place: HTMLElement, title: string, i18n: Translator) => (done: number) => {
  place.innerHTML = making(title, done, i18n).toString()
}

/** iPadOS calls itself a Mac, but no Mac has several points of touch. These devices show a document without a way back. */
function isAppleTablet({ userAgent, platform, maxTouchPoints }: Navigator) {
  return /iPad|iPhone|iPod/i.test(userAgent) || (platform === 'MacIntel' && maxTouchPoints > 1)
}

function windowOutput(shown: Window, title: string, i18n: Translator): DocumentOutput {
  const { documentElement: root, head, body } = shown.document
  // It looks like the page that it belongs to, at once: it loads nothing.
  const rules = [...document.styleSheets]
    .flatMap((sheet) => [...sheet.cssRules])
    .filter((rule) => !(rule instanceof CSSFontFaceRule))
  const style = shown.document.createElement('style')
  style.textContent = rules.map(({ cssText }) => cssText).join('\n')
  head.append(style)
  for (const [own, other] of [
    [root, document.documentElement],
    [body, document.body],
  ] as const) {
    Object.assign(own.dataset, other.dataset)
    own.lang = other.lang
  }
  shown.document.title = title
  const progress = tellIn(body, title, i18n)
  progress(0)
  return {
    mode: 'open',
    progress,
    // The address stays good for as long as the page, so that the document can be saved or read again from its window.
    show({ bytes }) {
      if (!shown.closed) shown.location.replace(URL.createObjectURL(new Blob([bytes], { type: PDF })))
    },
    close: () => shown.close(),
  }
}

function downloadOutput(title: string, i18n: Translator): DocumentOutput {
  const place = document.createElement('aside')
  document.body.append(place)
  const progress = tellIn(place, title, i18n)
  progress(0)
  return {
    mode: 'download',
    progress,
    show({ name, bytes }) {
      place.remove()
      saveFile({ name, type: PDF, bytes })
    },
    close: () => place.remove(),
  }
}

/** Called while a click is still handled, since browsers refuse windows that open later. */
export function openOutput(title: string, i18n: Translator): DocumentOutput {
  hearOnce()
  const canShow = navigator.pdfViewerEnabled !== false && !isAppleTablet(navigator)
  // The desktop's window has no tabs, and another with them would look like a program of its own.
  const shown = canShow ? window.open('', '_blank', window.desktopAPI && 'popup') : null
  return shown ? windowOutput(shown, title, i18n) : downloadOutput(title, i18n)
}
