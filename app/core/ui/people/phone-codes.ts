import { CODE_SECONDS } from '../../engine/access/organiser-team.operations'
import type { Translate } from '../../i18n/i18n'
import { type Html, html } from '../html'
import { createQrSvg } from '../qr'
import './phone-codes.css'

/** The address of this web installation as the browser reached it. */
export const marwenBaseUrl = () => new URL('.', location.href.split('#')[0]).href.replace(/\/$/, '')

/** Other machines cannot open an address that means this one. */
export const isReachable = (address = location.origin) => !/^https?:\/\/(localhost|127\.|\[::1\])/i.test(address)

// What the companion app reads.
export const installQrValue = (baseUrl: string) => `marwen-install:${baseUrl}`
export const invitationQrValue = (baseUrl: string, code: string) => `marwen-join:${code}@${baseUrl}`
export const pairingQrValue = (baseUrl: string, code: string) => `marwen-pair:${code}@${baseUrl}`

/** When a code ends that was made just now, by the clock of this computer. */
export const endOfCode = () => Date.now() + CODE_SECONDS * 1000

/** A picture for phones, as large as its surroundings let it be. */
export const phoneQr = (text: string): Html =>
  html`<div class="mw-phone-code">${createQrSvg(text, { cellSize: 4, margin: 2 })}</div>`

/** A picture for phones, with the code below it as it is read aloud. */
export const phoneCode = (text: string, code: string): Html => html`
  ${phoneQr(text)}
  <p class="mw-phone-code__text" data-role="spoken">${code.slice(0, 4)} ${code.slice(4)}</p>`

export const localWarning = (t: Translate): Html | false =>
  !isReachable() &&
  html`<p class="mw-alert mw-alert--warning">${t('team.invite.localhost', 'This page is open on "localhost": phones cannot reach it. Open Marwen with this computer\'s network address to invite.')}</p>`
