import { initialOf } from '../names'
import { hex, isDark } from './colors'
import { type Person, qrText, zonesOf } from './people'
import type { CardElement } from './templates'

/** Millimetres from the card's top left corner. */
export interface Box {
  x: number
  y: number
  w: number
  h: number
}

/** A piece of a drawn card. Colours are six digits; `align` is 0 on the left, 1 in the middle and 2 on the right. */
export type BadgeItem = Box &
  (
    | { kind: 'rect'; fill: string }
    | { kind: 'text'; text: string; size?: number; bold?: boolean; align?: number; color: string }
    /** `placeholder` marks a person's photo, whose box shows even without one. */
    | { kind: 'image'; src: string; placeholder?: boolean; cover?: boolean; contain?: boolean }
    | { kind: 'qr'; text: string }
    /** "*" alone stands for all of them. */
    | { kind: 'zones'; zones: string[]; size?: number; align?: number; fill: string }
  )

/** What all cards of a competition have in common. */
export interface DrawingContext {
  compName: string
  /** A data URI; empty without one. */
  logo: string
  tourCode: string
  /** Words before the numbers. */
  sessionLabel?: string
  targetLabel?: string
}

type Drawn = Partial<Person>

const textIn = (text: string | undefined) => (text ?? '').trim()
const upper = (text: string | undefined) => textIn(text).toUpperCase()
const capitalized = (text: string | undefined) =>
  textIn(text)
    .toLowerCase()
    .replace(/(^|[\s'’-])(\p{L})/gu, (_, before: string, letter: string) => before + letter.toUpperCase())

const NAME_PARTS: Record<string, (person: Drawn) => string> = {
  FamCaps: ({ familyName }) => upper(familyName),
  FamCamel: ({ familyName }) => capitalized(familyName),
  GivCaps: ({ givenName }) => upper(givenName),
  GivCamel: ({ givenName }) => capitalized(givenName),
  GAlone: ({ givenName }) => initialOf(givenName) ?? '',
  ClubCaps: ({ club }) => upper(club),
  ClubCamel: ({ club }) => textIn(club),
}

/** A name in one of Ianseo's formats, such as "FamCaps-GivCamel". */
export const formatName = (person: Drawn, format = 'FamCaps-GivCamel') =>
  format
    .split('-')
    .map((part) => NAME_PARTS[part]?.(person))
    .filter(Boolean)
    .join(' ')

/** A category in one of Ianseo's formats. */
export function formatCategory({ category, categoryLabel }: Drawn, format = ''): string {
  const [code, label] = [textIn(category), textIn(categoryLabel)]
  if (format === 'CatCode') return code
  if (format === 'CatCode-EvDescr') return [code, label].filter(Boolean).join(' - ')
  return format === 'CatDescrUpper' ? (label || code).toUpperCase() : label || code
}

const targetOf = ({ target }: Drawn) => textIn(target).replace(/^0+/, '')

const sessionOf = ({ session }: Drawn, { sessionLabel = 'Départ' }: DrawingContext) =>
  session ? `${sessionLabel} ${session}` : ''

function placeOf(person: Drawn, context: DrawingContext) {
  const target = targetOf(person)
  return [sessionOf(person, context), target && `${context.targetLabel ?? 'Cible'} ${target}`]
    .filter(Boolean)
    .join(' · ')
}

/** The elements that come to a line of text. */
const TEXTS: Partial<Record<CardElement['type'], (person: Drawn, content: string, context: DrawingContext) => string>> =
  {
    Text: (_, content) => content,
    CompName: (_, __, { compName }) => compName,
    Athlete: (person, content) => formatName(person, content || undefined),
    Club: (person, content) => formatName(person, content || 'ClubCamel'),
    Category: formatCategory,
    AthCode: ({ code }) => textIn(code),
    Target: targetOf,
    Session: (person, _, context) => sessionOf(person, context),
    SessionTarget: (person, _, context) => placeOf(person, context),
  }

function itemsOf(element: CardElement, person: Drawn, context: DrawingContext): BadgeItem[] {
  const { type, x, y, w, h, size, bold, align, content } = element
  const box = { x, y, w, h }
  const categoryColor = hex(person.color)
  const fill = element.bgCategory ? categoryColor : element.bg && hex(element.bg)

  function textItem(text: string): BadgeItem {
    const color = hex(element.color, '000000')
    const isHidden = color === '111111' && fill && isDark(fill)
    return { ...box, kind: 'text', text, size, bold, align, color: isHidden ? 'FFFFFF' : color }
  }

  if (type === 'ColoredArea') {
    return [{ ...box, kind: 'rect', fill: fill || 'EEEEEE' }, ...(content ? [textItem(content)] : [])]
  }
  if (type === 'Picture') return [{ ...box, kind: 'image', src: person.photo ?? '', placeholder: true, cover: true }]
  if (type === 'ToLeft') return context.logo ? [{ ...box, kind: 'image', src: context.logo, contain: true }] : []
  if (type === 'AthQrCode') return [{ ...box, kind: 'qr', text: qrText(person, content, context.tourCode) }]
  if (type === 'AccessGraphics') {
    return [{ ...box, kind: 'zones', zones: zonesOf(person), size, align, fill: categoryColor }]
  }
  const textOf = TEXTS[type]
  if (!textOf) return []
  return [...(fill ? [{ ...box, kind: 'rect', fill } as const] : []), textItem(textOf(person, content, context))]
}

/** Between the squares of two zones. */
const ZONE_GAP = 1.5

/** A square for each zone, as high as their box unless that is too narrow: what stands beside them is scanned. */
export function zoneSquares({ x, y, w, h, zones, align }: Extract<BadgeItem, { kind: 'zones' }>) {
  const gaps = (zones.length - 1) * ZONE_GAP
  const side = Math.min(h, (w - gaps) / zones.length)
  const start = x + (align === 1 ? (w - zones.length * side - gaps) / 2 : 0)
  return zones.map((zone, index) => ({
    zone,
    x: start + index * (side + ZONE_GAP),
    y: y + (h - side) / 2,
    w: side,
    h: side,
  }))
}

/** Somebody's card, from back to front. */
export const drawCard = (elements: readonly CardElement[], person: Drawn, context: DrawingContext): BadgeItem[] =>
  elements.flatMap((element) => itemsOf(element, person, context))
