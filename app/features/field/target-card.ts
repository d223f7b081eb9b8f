/*
 * Draws one target of the field plan as a card: a gap before it, a head with distance and faces,
 * the butt if wanted, and a slot for each letter of the session. renderTarget leads, and hands the
 * same target and card down to the slots, which become an archer, a reservation or a free place.
 * Nothing is stored or listened to here. What a click or a drop means is carried by data
 * attributes, so their form has to stay in step with the code that reads them.
 */
import wheelchairIcon from 'lucide-static/icons/accessibility.svg?raw'
import moreIcon from 'lucide-static/icons/ellipsis.svg?raw'
import lockIcon from 'lucide-static/icons/lock.svg?raw'
import plusIcon from 'lucide-static/icons/plus.svg?raw'
import type { BoardArcher } from '../../core/engine/field/board'
import type { Reservation } from '../../core/engine/field/places'
import { categoryCode, listedName, shortName } from '../../core/engine/names'
import type { Translator } from '../../core/i18n/i18n'
import { renderClubBadgeAvatar } from '../../core/ui/club-badge/club-badge'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { buttPlaces, buttSvg } from '../../core/ui/target-face/butt'
import { faceIcon } from '../../core/ui/target-face/face'
import type { FieldView } from './field.vm'
import { issueTexts, nameOf, STATE_TONES, stateLabel } from './field-texts'
import type { ShownField, ShownTarget } from './shown'

interface Card {
  i18n: Translator
  view: FieldView
  /**
   * Not the last word: on a course no butt is drawn even when this is true.
   */
  showButts: boolean
  field: ShownField
  badgeOf: (clubCode: string) => string | undefined
}

/** By this angle, neighbours on a circle of colours lie apart. */
const GOLDEN_ANGLE = 137.5

/** The same club always gets the same colour. Codes of one region differ in a digit alone. */
function clubColor(code: string): string {
  let hue = 0
  for (const character of code) hue = (31 * hue + character.charCodeAt(0)) % 360
  // Neighbouring hashes are spread over the circle here. "A1" hashes to 264 and "A2" to 265, which
  // would look the same; multiplied, they become 300 and 77.5 degrees. An empty code stays at 0.
  return `hsl(${(hue * GOLDEN_ANGLE) % 360} 55% 42%)`
}

/**
 * Yields false rather than an empty fragment for other archers, like the optional parts in the
 * templates below.
 */
export const wheelchairMark = ({ EnWChair }: BoardArcher, { t }: Translator) =>
  EnWChair === 1 && icon(wheelchairIcon, { label: t('field.plan.wheelchair', 'Wheelchair'), size: 16 })

/** The gap before a target, where others go, and where a new one begins. By keyboard, the menus of targets do both. */
export const renderGap = (gap: number, { t }: Translator): Html => {
  const label = t('field.addTargetHere', 'Add target here')
  // A gap bears the number of the target behind it: the one before target 5 is "gap:5". The prefix
  // keeps it apart from places such as "5A".
  return html`
    <div class="field-gap" data-place="gap:${gap}">
      <button class="field-gap__add" type="button" tabindex="-1" data-insert="${gap}" data-once title="${label}" aria-hidden="true">${icon(plusIcon)}</button>
    </div>`
}

function renderArcher(
  archer: BoardArcher,
  letter: Html,
  isDoubled: boolean,
  { number }: ShownTarget,
  card: Card,
): Html {
  const { i18n, view, badgeOf } = card
  const { t } = i18n
  const name = nameOf(archer, i18n)
  const category = categoryCode(archer)
  const { clubCode, clubName } = archer
  const isList = view === 'list'
  const { EnFirstName, EnName } = archer
  // The list has room for the full name. The grid takes the short form, the shooting line the
  // family name alone, and both fall back to the full name where that comes out empty.
  const short = view === 'grid' ? shortName(EnFirstName, EnName) : listedName(EnFirstName, '')
  const shown = (!isList && short) || name
  // Two archers on one letter share data-place, so only the QuId in data-key and data-thing tells
  // them apart. Empty parts are dropped from the title, which leaves no stray dots.
  return html`
    <button class="field-slot ${isDoubled && 'is-doubled'}" type="button" tabindex="-1" data-key="${archer.QuId}" data-place="${number}${archer.QuLetter}" data-thing="${archer.QuId}" title="${[name, clubName, category].filter(Boolean).join(' · ')}">
      ${letter}
      ${isList && renderClubBadgeAvatar({ clubCode, clubName, imageUrl: badgeOf(clubCode) }, i18n)}
      ${view === 'grid' && html`<i class="field-slot__club" style="background: ${clubColor(clubCode || clubName)}"></i>`}
      <span class="field-slot__name">
        <span>${shown}</span>
        ${isList && html`<small>${[clubCode, clubName].filter(Boolean).join(' · ')}</small>`}
      </span>
      ${wheelchairMark(archer, i18n)}
      ${isList && archer.EnDoubleSpace === 1 && html`<span class="field-mark" title="${t('field.plan.doubleSpace', 'Double place')}">×2</span>`}
      ${view !== 'shooting-line' && html`<span class="field-slot__category">${category}</span>`}
    </button>`
}

function renderReserved(
  place: Reservation<BoardArcher>,
  letter: string,
  badge: Html,
  { number }: ShownTarget,
  { i18n, view }: Card,
) {
  const { t } = i18n
  const reserved = t('field.plan.reserved', 'Reserved')
  // A place taken by a neighbour's double place names that neighbour. Others show their own label,
  // or the plain word where the label is empty. Outside the list this text is left to the tooltip.
  const text =
    place.reason === 'double'
      ? t('field.plan.reservedDouble', { name: place.by.EnFirstName }, 'Double place · {name}')
      : place.label || reserved
  return html`
    <button class="field-slot field-slot--reserved" type="button" tabindex="-1" data-place="${number}${letter}" data-reserved="${place.reason}" title="${text}">
      ${badge}${icon(lockIcon)}<span class="field-slot__name">${view === 'list' ? text : reserved}</span>
    </button>`
}

function renderSlots(target: ShownTarget, card: Card) {
  const { field, i18n, view } = card
  const { t } = i18n
  const { archers, plan, number } = target
  // The order of the checks matters: archers come before a reservation, so whoever stands on a
  // reserved place is still seen and can be picked up. A letter held by several archers gives one
  // slot for each, all marked as doubled.
  return field.letters.map((letter) => {
    // Nobody hears a place as a letter alone.
    const badge = html`<span class="field-slot__letter" aria-hidden="true">${letter}</span><span class="mw-visually-hidden">${number}${letter}</span>`
    const there = archers.filter(({ QuLetter }) => QuLetter === letter)
    if (there.length) return there.map((archer) => renderArcher(archer, badge, there.length > 1, target, card))
    const reserved = plan.reserved.get(letter)
    if (reserved) return renderReserved(reserved, letter, badge, target, card)
    return html`
      <button class="field-slot field-slot--free" type="button" tabindex="-1" data-place="${number}${letter}">
        ${badge}
        ${view === 'list' && html`<span class="field-slot__name field-slot__idle">${t('field.tapToAssign', 'Tap to assign')}</span>`}
        <span class="field-slot__name field-slot__free">${t('field.plan.free', 'Free')}</span>
        <span class="field-slot__name field-slot__here">${t('field.assignHere', 'Assign here')}</span>
      </button>`
  })
}

/** How many of a target's places are taken. The narrowest card has room for the figures alone. */
function renderGauge(count: number, places: number, { i18n, view }: Card) {
  // At least one cell is drawn, even without places. Five archers on four places fill all four
  // cells, and only the figures 5/4 tell of the fifth.
  const cells = Array.from(
    { length: Math.max(1, places) },
    (_, cell) => html`<i class="${cell < count && 'is-taken'}"></i>`,
  )
  return html`<span class="field-gauge" title="${i18n.t('field.occupancy', 'Occupancy')}">${view !== 'shooting-line' && html`<span aria-hidden="true">${cells}</span>`}${count}/${places}</span>`
}

export function renderTarget(target: ShownTarget, card: Card): Html {
  const { i18n, field, view, showButts } = card
  const { t } = i18n
  const { number, archers, plan } = target
  const { letters, faceOf } = field
  const state = stateLabel(plan.state, i18n)
  const issues = issueTexts(plan, i18n)
  const distance = plan.distances.length > 0 && `${plan.distances.join(' / ')} m`
  // Keyed by face, so archers who shoot at the same one show it once, in the order of their first
  // appearance. Archers without a face add nothing, and an empty map leads to "No face" below.
  const faces = new Map(
    archers.flatMap((archer) => {
      const face = faceOf(archer)
      return face ? [[face.key, face]] : []
    }),
  )
  const menuLabel = t('field.targetActions.label', 'Target actions')
  // The grid puts the first issue in place of the state, while the tooltip lists the state and all
  // issues in each view.
  const status = html`<span class="field-target__state" title="${[state, ...issues].join(' · ')}">${view === 'grid' ? (issues[0] ?? state) : state}</span>`
  // Counts against the letters of the session, not the capacity of the plan, so reserved places
  // still count as places here.
  const gauge = renderGauge(archers.length, letters.length, card)
  // Each card brings the gap before it, so the one behind the last target is not drawn here. The
  // target number in idPrefix keeps the ids of several butts on one page apart.
  return html`
    ${renderGap(number, i18n)}
    <article class="field-target is-${STATE_TONES[plan.state]} is-${plan.severity}" aria-label="${t('field.plan.target', 'Target')} ${number}, ${state}">
      <header class="field-target__head" data-thing="target:${number}">
        <strong class="field-target__number">${number}</strong>
        <span class="field-target__about">
          ${distance && html`<span>${distance}</span>`}
          ${view !== 'shooting-line' && (faces.size ? [...faces.values()].map((face) => html`<span class="field-target__face">${!field.board.isOnCourse && faceIcon(face, { size: 14 })}${face.label}</span>`) : !field.board.isOnCourse && html`<span>${t('field.plan.noFace', 'No face')}</span>`)}
        </span>
        ${view === 'list' && html`${status}${gauge}`}
        <button class="mw-btn mw-btn--ghost mw-btn--icon mw-btn--small field-target__menu" type="button" tabindex="-1" data-menu="${number}" aria-haspopup="menu" aria-label="${menuLabel} ${number}" title="${menuLabel}">${icon(moreIcon)}</button>
      </header>
      ${
        showButts &&
        !field.board.isOnCourse &&
        buttSvg({
          places: buttPlaces({ archers, letters, reserved: plan.reserved, faceOf }),
          letters,
          idPrefix: `tc${number}`,
          className: 'field-target__butt',
          title: t('field.plan.buttAria', { target: number }, 'Butt of target {target}'),
        })
      }
      <div class="field-target__slots">${renderSlots(target, card)}</div>
      ${view === 'list' ? issues.length > 0 && html`<p class="field-target__issues">${issues.join(' · ')}</p>` : html`<footer class="field-target__foot">${status}${gauge}</footer>`}
    </article>`
}
