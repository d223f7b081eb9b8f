/*
 * Renders the ends that could not be imported without a decision, each with its reason, what was
 * sent and what stands on the cards it may belong to. It only builds markup: the buttons carry ids
 * in data-drop and data-take, and the import panel listens for them and calls the service.
 * reasonText also serves that panel for the distances refused from a scanned card.
 */
import type { DevicesStore } from '../../core/engine/devices/devices.store'
import { arrowValue } from '../../core/engine/scoring/arrows'
import type { Translator } from '../../core/i18n/i18n'
import { type Html, html } from '../../core/ui/html'
import { arrowsText } from './device-texts'

export type ImportStatus = Awaited<ReturnType<DevicesStore['importStatus']>>
type Refused = ImportStatus['refused'][number]

/**
 * Each reason needs an entry here, since the lookup has no fallback text.
 */
export const reasonText = (reason: Refused['reason'], { t }: Translator) =>
  ({
    validated: t('devices.offline.validated', 'score card already validated'),
    typed: t('devices.offline.typed', 'a score was typed here; clear it to take in the arrows'),
    corrected: t('devices.offline.corrected', 'somebody has typed other arrows here'),
    moved: t('devices.offline.moved', 'another archer stood here before: whose arrows are these?'),
    nextDistance: t('devices.offline.nextDistance', 'the next distance is being shot already'),
    locked: t('devices.offline.locked', 'session locked'),
    unknownTarget: t('devices.offline.unknownTarget', 'nobody on this target'),
    severalArchers: t('devices.offline.severalArchers', 'sent without a letter, and several archers stand there'),
    noDistance: t('devices.offline.noDistance', 'the competition has no such distance'),
  })[reason]

/** An end that waits: what was sent, and what stands on the cards of those whose it may be. */
function renderOne({ id, session, place, distance, ends, arrows, device, reason, archers }: Refused, i18n: Translator) {
  const { t } = i18n
  // stands is a number where a card holds a score in place of arrows. Then the value of the sent
  // arrows is shown too, so that there are two numbers to compare.
  const isAgainstScore = archers.some(({ stands }) => typeof stands === 'number')
  // Width of the longest end, sent or on a card, with numbers measured as text. If one end has 6
  // characters and another 3, the shorter is padded with 3 spaces, which gives both the same
  // length for comparison.
  const longest = Math.max(...[...arrows, ...archers.map(({ stands }) => `${stands}`)].map(({ length }) => length))
  const take = t('devices.import.take', 'Write here')
  const asEnd = (arrows: string) => arrowsText(arrows.padEnd(longest))
  // Two different ids are in play: data-drop carries the id of the waiting end, while data-take
  // carries that of the archer entry, where the inner id hides the outer one.
  return html`
    <li class="devices-waiting" data-key="${id}">
      <p class="mw-row">
        <strong class="mw-list__text">${place}: ${reasonText(reason, i18n)}</strong>
        <span class="mw-key">${device}</span>
      </p>
      <p class="mw-list__note">${t('devices.import.endsOf', { session, distance, ends: ends.join(', ') }, 'Session {session}, distance {distance}, end {ends}')}</p>
      <dl>
        <dt>${t('devices.import.sent', 'Sent')}</dt>
        <dd>
          <span class="mw-num">${arrows.map((end) => html`<span>${asEnd(end)}</span>`)}${isAgainstScore && html`<span>${arrowValue(arrows.join(''))}</span>`}</span>
          <button class="mw-btn mw-btn--ghost mw-btn--small" type="button" data-drop="${id}">${t('devices.import.drop', 'Drop')}</button>
        </dd>
        ${archers.map(
          ({ id, place, name, stands }) => html`
            <dt>${place} ${name}</dt>
            <dd>
              <span class="mw-num">${typeof stands === 'number' ? stands : asEnd(stands)}</span>
              <button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-take="${id}" aria-label="${take}: ${place} ${name}" data-lock-write>${take}</button>
            </dd>`,
        )}
      </dl>
    </li>`
}

/** The ends about which somebody has to decide, each with all that this takes. */
export function renderWaiting(refused: readonly Refused[], i18n: Translator): Html | false {
  // An end counts as fresh when its reason is moved, its first archer stands at the same place and
  // nothing is on that card. A stored 0 becomes the text "0" and is not blank, so such a card is
  // left out.
  const { t } = i18n
  // Where a whole field has changed places, whoever stands there now has nothing to lose yet.
  const fresh = refused.flatMap(({ reason, place, archers: [archer] }) =>
    reason === 'moved' && archer?.place === place && !String(archer.stands).trim() ? archer.id : [],
  )
  // With nothing refused the result is false and no heading appears. The button for all fresh ends
  // needs at least two of them, as a single one has its own button in the list.
  return (
    refused.length > 0 &&
    html`
      <h3>${t('devices.import.refused', 'Ends that wait for a decision')}</h3>
      <p class="mw-muted">${t('devices.import.decide', 'Compare with the paper card: drop what was sent, or write it on a card, in place of what stands there.')}</p>
      ${
        fresh.length > 1 &&
        html`<button class="mw-btn mw-btn--secondary" type="button" data-take="${fresh.join('\n')}" data-lock-write>${t('devices.import.takeFresh', { n: fresh.length }, 'Write {n} {n|end|ends} on the cards of who stands there now')}</button>`
      }
      <ul class="mw-list devices-refused">${refused.map((one) => renderOne(one, i18n))}</ul>`
  )
}
