/*
 * Turns a card's template and options, with a person and a drawing context, into SVG markup.
 * cardPicture looks the template up, lets cardElements and drawCard work out a list of placed
 * items, and hands each item to draw, which picks the markup by kind and passes writing on to line
 * and access zones to zones. The viewBox has the template's own width and height, so coordinates
 * go into the markup unchanged and the browser does the scaling. An item with nothing to show
 * becomes false instead of markup.
 */
import type { CardOptions } from '../../core/engine/badges/card-options'
import { type BadgeItem, type DrawingContext, drawCard, zoneSquares } from '../../core/engine/badges/drawing'
import type { Person } from '../../core/engine/badges/people'
import { cardElements, findTemplate } from '../../core/engine/badges/templates'
import type { Translate } from '../../core/i18n/i18n'
import { fitSize } from '../../core/pdf/documents/badges'
import { MM } from '../../core/pdf/documents/text-width'
import { type Html, html } from '../../core/ui/html'
import { createQrSvg } from '../../core/ui/qr'

// A card as it is printed, drawn in millimetres so that it fits wherever it stands.

const ANCHORS = ['start', 'middle', 'end']

interface Line {
  x: number
  y: number
  w: number
  h: number
  text: string
  /** In millimetres. */
  size: number
  /**
   * Hex digits without the leading #, which the markup adds itself.
   */
  color: string
  bold?: boolean
  /**
   * Index into ANCHORS, 0 when left out. It also places the text in steps of half the width: in a
   * box 40 wide, 2 gives x = 40 * 2 / 2 = 40 with anchor end, so the text ends at the right edge.
   */
  align?: number
}

/** One line in the middle of its box's height, cut where it leaves the box. */
const line = ({ x, y, w, h, text, size, color, bold, align = 0 }: Line): Html => html`
  <svg x="${x}" y="${y}" width="${w}" height="${h}">
    <text x="${(w * align) / 2}" y="${h / 2}" font-size="${size}" font-weight="${bold ? 700 : 400}" fill="#${color}" text-anchor="${ANCHORS[align]}" dominant-baseline="central">${text}</text>
  </svg>`

function zones(item: BadgeItem & { kind: 'zones' }, allZones: string): Html {
  const { x, y, w, h, zones, fill } = item
  const look = { color: 'FFFFFF', bold: true, align: 1 }
  // A '*' in first place stands for every zone: the whole box becomes one pill with the allZones
  // text, and any later entries are ignored.
  if (zones[0] === '*') {
    return html`
      <rect x="${x}" y="${y}" width="${w}" height="${h}" rx="${h / 2}" fill="#${fill}" />
      ${line({ ...look, x, y, w, h, text: allZones, size: 0.45 * h })}`
  }
  return html`${zoneSquares(item).map(
    ({ zone, ...square }) => html`
      <rect x="${square.x}" y="${square.y}" width="${square.w}" height="${square.h}" rx="1" fill="#${fill}" />
      ${line({ ...look, ...square, text: zone, size: 0.6 * square.h })}`,
  )}`
}

function draw(item: BadgeItem, t: Translate): Html | false {
  const { x, y, w, h } = item
  const place = html`x="${x}" y="${y}" width="${w}" height="${h}"`
  switch (item.kind) {
    case 'rect':
      return html`<rect ${place} fill="#${item.fill}" />`
    case 'text': {
      const { text, size = 10, bold } = item
      // The division by MM brings the result of fitSize to the millimetres that line expects.
      return text !== '' && line({ ...item, size: fitSize(text, size, w, h, bold) / MM })
    }
    case 'image':
      // Without a picture, the grey box appears only if the item asks for a placeholder; otherwise
      // the place stays blank.
      if (item.src)
        return html`<image ${place} href="${item.src}" preserveAspectRatio="xMidYMid ${item.cover ? 'slice' : 'meet'}" />`
      return (
        item.placeholder === true &&
        html`<rect ${place} fill="#EEEEEE" />${line({ x, y, w, h, text: t('acc.photo', 'Photo'), size: 3, color: '777777', align: 1 })}`
      )
    case 'qr':
      return item.text !== '' && html`<svg ${place}>${createQrSvg(item.text, { cellSize: 3, margin: 0 })}</svg>`
    case 'zones':
      // The length check comes first because zones reads the first entry to choose between pill
      // and squares.
      return item.zones.length > 0 && zones(item, t('acc.allZones', 'All areas'))
  }
}

interface Pictured {
  template: string
  options: CardOptions
}

/** Somebody's card, as wide as its surroundings let it be; nothing for a layout that Ianseo alone knows. */
export function cardPicture(
  { template, options }: Pictured,
  person: Partial<Person>,
  context: DrawingContext,
  t: Translate,
): Html | false {
  const known = findTemplate(template)
  if (!known) return false
  const { width, height } = known
  return html`
    <svg class="acc-card ${width > height && 'is-landscape'}" viewBox="0 0 ${width} ${height}" aria-hidden="true">
      <rect width="${width}" height="${height}" fill="#FFFFFF" />
      ${drawCard(cardElements(template, options), person, context).map((item) => draw(item, t))}
    </svg>`
}
