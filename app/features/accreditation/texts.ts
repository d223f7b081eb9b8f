/*
 * Holds the words of the accreditation views for layouts, kinds of card, sizes and camera states,
 * and the way a person is named or shortened to initials. The tables are functions of t, so they
 * are made anew with each call, in the language that t gives. Their Record types make TypeScript
 * refuse a table that lacks an entry for one of its keys.
 */
import type { CardType, TextSize } from '../../core/engine/badges/card-options'
import type { Person } from '../../core/engine/badges/people'
import type { TemplateId } from '../../core/engine/badges/templates'
import { listedName } from '../../core/engine/names'
import type { Translate } from '../../core/i18n/i18n'
import type { ScannerState } from '../../core/ui/scanner/camera-scanner'

/**
 * layoutName compares the template of a model with these keys, so a key that changes leaves such
 * models with an empty layout name.
 */
export const templateTexts = (t: Translate): Record<TemplateId, { name: string; hint: string }> => ({
  'badge-portrait': {
    name: t('badges.tpl.portrait', 'Modern portrait'),
    hint: t('badges.tpl.portraitHint', 'Lanyard badge: coloured band, large photo, name, category and access zones.'),
  },
  'badge-card': {
    name: t('badges.tpl.card', 'Landscape card'),
    hint: t('badges.tpl.cardHint', 'Credit-card size (CR80) for card printers and plastic sleeves.'),
  },
  'badge-clean': {
    name: t('badges.tpl.clean', 'Minimal'),
    hint: t('badges.tpl.cleanHint', 'White, large name, category colour at the bottom: easy to read from afar.'),
  },
  'bib-a5': {
    name: t('badges.tpl.bibA5', 'A5 bib'),
    hint: t('badges.tpl.bibA5Hint', 'Classic bib: very large target number, name and club, competition band.'),
  },
  'bib-a6': {
    name: t('badges.tpl.bibA6', 'Compact bib'),
    hint: t('badges.tpl.bibA6Hint', 'A6, four per A4 sheet: target number, name, category stripe.'),
  },
})

/** The name of a layout; nothing for one of Ianseo. */
export const layoutName = (template: string, t: Translate) =>
  Object.entries(templateTexts(t)).find(([id]) => id === template)?.[1].name ?? ''

/**
 * The same letters decide in withMarks which mark is set: Q sets bibPrinted, anything else
 * printed.
 */
export const kindTexts = (t: Translate): Record<CardType, string> => ({
  A: t('acc.kind.A', 'Accreditation badge'),
  Q: t('acc.kind.Q', 'Bib'),
})

export const sizeTexts = (t: Translate): Record<TextSize, string> => ({
  S: t('acc.size.S', 'Small'),
  M: t('acc.size.M', 'Medium'),
  L: t('acc.size.L', 'Large'),
})

/** What a camera does, or why it does not. */
export function cameraText(state: ScannerState, t: Translate): string {
  // Idle and ready have empty texts, which leave the status line of the photo panel blank.
  const texts: Record<ScannerState, string> = {
    idle: '',
    ready: '',
    opening: t('acc.camera.opening', 'Opening the camera…'),
    insecure: t('acc.camera.insecure', 'Browsers open the camera only on pages with https.'),
    unavailable: t('acc.camera.unavailable', 'This device has no camera for the browser.'),
    blocked: t('acc.camera.blocked', 'The camera is blocked. Allow it for this page in your browser, then try again.'),
    noReader: t('acc.camera.noReader', 'The reader of codes did not load. Try again once the network is back.'),
  }
  return texts[state]
}

/**
 * Tile and panel of the photo tab both take the name from here, so a person reads the same in
 * each.
 */
export const nameOf = ({ familyName, givenName }: Pick<Person, 'familyName' | 'givenName'>) =>
  listedName(familyName, givenName)

/** In place of a photo. */
export const initialsOf = ({ familyName, givenName }: Pick<Person, 'familyName' | 'givenName'>) =>
  [[...givenName.trim()][0] ?? '?', [...familyName.trim()][0] ?? ''].join('').toUpperCase()
