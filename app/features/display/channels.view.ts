/*
 * Draws the channels with their areas as forms, and reads the areas back from those forms.
 * Rendering goes from renderChannels through one form per channel to one list item per area, whose
 * content depends on the area's type. areasIn goes the other way and lays the field values over
 * the stored areas. The two directions are tied by the data-side attribute and the field names
 * type, screen, message, url and height, so a change to one of these has to be made on both sides.
 */
import splitIcon from 'lucide-static/icons/rows-2.svg?raw'
import removeIcon from 'lucide-static/icons/x.svg?raw'
import { type ChannelArea, type ChannelView, isForeign } from '../../core/engine/display/channels'
import { CHANNEL_TYPES, MOST_AREAS } from '../../core/engine/display/page-types'
import { emptyState } from '../../core/ui/empty-state'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { playerAddress } from '../../core/ui/player-address'
import type { DisplayViewModel } from './display.vm'

const { rule, text, url, off } = CHANNEL_TYPES

/** A screen by its competition, too: a channel may show that of another one. */
export const screenKey = ({ tourCode, ruleId }: Pick<ChannelArea, 'tourCode' | 'ruleId'>) => `${tourCode}|${ruleId}`

/**
 * Offers the competition's own screens, with screenKey as the option value: tourCode ABC and
 * ruleId 3 give "ABC|3", which areasIn splits again.
 */
function screenChoice(area: ChannelArea, { i18n: { t }, state: { tv } }: DisplayViewModel) {
  const own = tv.rules.map(({ id, name }) => ({ key: screenKey({ tourCode: tv.tourCode, ruleId: id }), name }))
  const shown = screenKey(area)
  // An area without a screen has ruleId 0 and is not taken for one of another competition, even
  // though its empty tourCode differs.
  const isElsewhere = area.tourCode !== tv.tourCode && area.ruleId > 0
  const other = isElsewhere
    ? t('tv.side.elsewhere', { code: area.tourCode }, 'A screen of {code}')
    : t('tv.unknownRule', 'This screen no longer exists.')
  // A stored screen that is not among the own ones gets an option in front. Without it the browser
  // would select the first own screen, and the next save would send that one instead.
  const choices = own.some(({ key }) => key === shown) ? own : [{ key: shown, name: other }, ...own]
  return html`
    <select class="mw-input" name="screen" aria-label="${t('tv.side.rule', 'A screen')}">
      ${choices.map(({ key, name }) => html`<option value="${key}" ${key === shown && html`selected`}>${name}</option>`)}
    </select>`
}

/**
 * Gives the one field that belongs to the type. A type without content gets an empty span, and
 * areasIn then finds no such field in the line.
 */
function areaContent(area: ChannelArea, vm: DisplayViewModel): Html {
  const { t } = vm.i18n
  if (area.type === text) {
    const label = t('tv.side.text', 'A message')
    return html`<textarea class="mw-input" name="message" rows="1" maxlength="2000" aria-label="${label}" placeholder="${t('tv.side.messageHint', 'e.g. Lunch break until 1:30 pm')}">${area.message}</textarea>`
  }
  if (area.type === url) {
    // A page that came over https may frame no other.
    const isBlocked = location.protocol === 'https:' && area.url.startsWith('http:')
    return html`
      <span class="display-area__url">
        <input class="mw-input" name="url" type="url" maxlength="255" aria-label="${t('tv.side.url', 'A web page')}" placeholder="https://" value="${area.url}">
        ${isBlocked && html`<span class="mw-field__error">${t('tv.side.insecure', 'Browsers show only pages with https here.')}</span>`}
      </span>`
  }
  return area.type === rule ? screenChoice(area, vm) : html`<span></span>`
}

/**
 * Sides count from 0 and labels from 1, so side 0 reads "Area 1". The number of areas is passed in
 * because the last remaining one gets no remove button.
 */
function renderArea(area: ChannelArea, count: number, vm: DisplayViewModel): Html {
  const { t } = vm.i18n
  const label = t('tv.area', { n: area.side + 1 }, 'Area {n}')
  const kinds = [
    [rule, t('tv.side.rule', 'A screen')],
    [text, t('tv.side.text', 'A message')],
    [url, t('tv.side.url', 'A web page')],
    [off, t('tv.side.off', 'Nothing')],
  ] as const
  const height = t('tv.side.height', 'Height')
  const remove = t('tv.side.remove', 'Remove this area')
  // A foreign type has no entry in kinds, so it gets an option with its own number. The select
  // then holds that number, and areasIn reads it back unchanged.
  return html`
    <li class="display-area" data-side="${area.side}">
      <span class="display-area__label">${label}</span>
      <select class="mw-input" name="type" aria-label="${label}">
        ${isForeign(area) && html`<option value="${area.type}" selected>${t('tv.unsupported', 'shown by Ianseo only')}</option>`}
        ${kinds.map(([kind, name]) => html`<option value="${kind}" ${kind === area.type && html`selected`}>${name}</option>`)}
      </select>
      ${areaContent(area, vm)}
      <input class="mw-input" name="height" aria-label="${height}" title="${t('tv.side.heightHint', 'Height of the area: 50%, 300px…')}" value="${area.height}">
      ${count > 1 && html`<button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" data-remove-area="${area.side}" aria-label="${remove}" title="${remove}">${icon(removeIcon)}</button>`}
    </li>`
}

/**
 * Without the right to write, the disabled fieldset locks all area fields at once, while the name
 * has its own attribute as it stands outside. The save button has no type and therefore submits
 * the form; the other buttons are of type button so that they do not. The sleep hint appears
 * outside a secure context, where browsers offer no wake lock.
 */
function renderChannel({ id, name, sides }: ChannelView, vm: DisplayViewModel): Html {
  const { t } = vm.i18n
  const label = t('tv.channelName', 'Channel name')
  return html`
    <form class="mw-card" data-channel="${id}" data-key="channel-${id}" autocomplete="off">
      <header class="display-head">
        <input class="mw-input display-name" name="name" maxlength="50" aria-label="${label}" value="${name}" ${!vm.mayWrite && html`disabled`}>
        <a class="mw-btn mw-btn--primary" target="_blank" rel="noopener" data-play href="${playerAddress({ channel: id, competition: vm.tournamentId })}">${t('tv.playChannel', 'Show this channel')}</a>
        ${vm.mayWrite && html`<button class="mw-btn mw-btn--ghost" type="button" data-delete-channel="${id}">${t('common.delete', 'Delete')}</button>`}
      </header>
      <p class="mw-muted">${t('tv.channelHint', 'Open this channel on the TV once: changes made here reach it within 15 seconds.')} ${!isSecureContext && t('tv.sleepHint', 'Turn off the sleep mode of the computer behind the TV.')}</p>
      <fieldset class="display-areas" ${!vm.mayWrite && html`disabled`}><ul>${sides.map((area) => renderArea(area, sides.length, vm))}</ul></fieldset>
      ${
        vm.mayWrite &&
        html`
          <div class="mw-row">
            <button class="mw-btn mw-btn--secondary">${t('tv.saveChannel', 'Save the channel')}</button>
            ${sides.length < MOST_AREAS && html`<button class="mw-btn mw-btn--ghost" type="button" data-split="${id}" data-once>${icon(splitIcon)}${t('tv.addArea', 'Split: add an area')}</button>`}
          </div>`
      }
    </form>`
}

/**
 * A new channel starts with the first screen of the competition, so the button stays disabled
 * until there is one. The click handler in the editor relies on this.
 */
export function renderChannels(vm: DisplayViewModel): Html {
  const { t } = vm.i18n
  const { channels, rules } = vm.state.tv
  return html`
    ${channels.map((channel) => renderChannel(channel, vm))}
    ${channels.length === 0 && emptyState({ icon: renderIcon('live'), title: t('tv.noChannel', 'No channel yet. A channel lets you change what a TV shows without touching it.') })}
    ${
      vm.mayWrite &&
      html`
        <div class="mw-row">
          <button class="mw-btn mw-btn--secondary" type="button" data-role="add-channel" data-once ${!rules.length && html`disabled`}>${t('tv.newChannel', 'New channel')}</button>
          ${!rules.length && html`<span class="mw-muted">${t('tv.needRule', 'Create a screen first.')}</span>`}
        </div>`
    }`
}

/** The areas as their fields stand. */
export const areasIn = (card: HTMLElement, { sides }: ChannelView): ChannelArea[] =>
  [...card.querySelectorAll<HTMLElement>('[data-side]')].map((line) => {
    // The card must have been drawn from the same channel: each line's side is expected among the
    // stored sides.
    const stored = sides.find((area) => area.side === Number(line.dataset.side))!
    // Undefined means that the field was not drawn, an empty string that it was left empty.
    const textIn = (name: string) => line.querySelector<HTMLInputElement>(`[name=${name}]`)?.value.trim()
    // "ABC|3" gives tourCode ABC and ruleId "3". Without a screen field the code is empty and the
    // id undefined, which becomes 0 below.
    const [tourCode = '', ruleId] = textIn('screen')?.split('|') ?? []
    const area = { ...stored, height: textIn('height') ?? stored.height, type: Number(textIn('type')) }
    // A foreign area keeps its stored screen, address and message, since no fields were drawn for
    // them. Its height may still change.
    if (isForeign(area)) return area
    // Fields that are not drawn read as empty. Just after a change of type the old field still
    // stands in the line, so its value is read along until the next redraw.
    return {
      ...area,
      ruleId: Number(ruleId) || 0,
      tourCode,
      url: textIn('url') ?? '',
      message: textIn('message') ?? '',
    }
  })
