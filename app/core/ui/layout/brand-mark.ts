import { html } from '../html'

/** An M whose notch points at the gold. */
export const renderBrandMark = () => html`
  <svg class="brand-mark" viewBox="0 0 200 200" fill="currentColor" aria-hidden="true">
    <path d="M20 178V22h28l52 56 52-56h28v156h-28V62l-52 56-52-56v116z" stroke="currentColor" stroke-width="6" stroke-linejoin="round" />
    <circle cx="100" cy="159" r="22" />
  </svg>`
