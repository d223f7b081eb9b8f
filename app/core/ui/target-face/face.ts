import type { Face } from '../../engine/field/faces'
import { type Html, html } from '../html'

/** What a drawing shows of a face. All measures are centimetres. */
export type DrawnFace = Pick<Face, 'key' | 'tarId' | 'diameter' | 'layout' | 'zones'>

/** A face in a box of its own. */
interface Drawing {
  width: number
  height: number
  content: Html
}

const DARK = ['000000', '000080']
const BLANK = [{ ratio: 1, color: 'FFFFFF' }]
/** A face that nobody gave a size still shows its rings. */
const USUAL_DIAMETER = 40

/** Two decimals are more than an eye tells apart. */
export const short = (centimetres: number) => Math.round(centimetres * 100) / 100

function drawRings(diameter: number, zones: Face['zones'], x: number, y: number): Html {
  const edge = short(Math.max(0.15, diameter / 300))
  const [left, top] = [short(x), short(y)]
  return html`${zones.map(({ ratio, color }) => {
    const outline = DARK.includes(color)
      ? html`stroke="#fff" stroke-opacity="0.55"`
      : html`stroke="#000" stroke-opacity="0.3"`
    return html`<circle cx="${left}" cy="${top}" r="${short((diameter * ratio) / 2)}" fill="#${color}" ${outline} stroke-width="${edge}"/>`
  })}<circle cx="${left}" cy="${top}" r="${short(Math.max(0.2, diameter / 250))}" fill="#000" fill-opacity="0.5"/>`
}

export function drawFace({ layout, zones: known, diameter: given }: DrawnFace): Drawing {
  const diameter = given || USUAL_DIAMETER
  const zones = known.length ? known : BLANK
  const outer = diameter * zones[0]!.ratio
  if (layout !== 'trispot') {
    return { width: outer, height: outer, content: drawRings(diameter, zones, outer / 2, outer / 2) }
  }
  const gap = Math.max(1, outer * 0.1)
  const [width, height] = [outer + 2, 3 * outer + 2 * gap + 2]
  const card = html`<rect x="0.3" y="0.3" width="${short(width - 0.6)}" height="${short(height - 0.6)}" rx="1" fill="#fff" stroke="#000" stroke-opacity="0.15" stroke-width="0.3"/>`
  const spots = [0, 1, 2].map((spot) => drawRings(diameter, zones, width / 2, 1 + outer / 2 + spot * (outer + gap)))
  return { width, height, content: html`${card}${spots}` }
}

export const faceSymbolId = ({ tarId, diameter }: DrawnFace) => `mwf-${tarId}-${diameter}`

const viewBox = ({ width, height }: Drawing) => `0 0 ${short(width)} ${short(height)}`

/** A face as the page's sprite holds it, for drawings that refer to it. */
export function faceSymbol(face: DrawnFace): Html {
  const drawing = drawFace(face)
  return html`<symbol id="${faceSymbolId(face)}" viewBox="${viewBox(drawing)}">${drawing.content}</symbol>`
}

/** The rings themselves, or a reference to those in the page's sprite. */
export const faceContent = (face: DrawnFace, { width, height, content }: Drawing, inline: boolean): Html =>
  inline ? content : html`<use href="#${faceSymbolId(face)}" width="${short(width)}" height="${short(height)}"/>`

/** Each face once, for all drawings of the page. */
export function faceSprite(faces: Iterable<DrawnFace | null | undefined>, { id = 'mw-face-sprite' } = {}): Html {
  const distinct = new Map<string, DrawnFace>()
  for (const face of faces) if (face && !distinct.has(face.key)) distinct.set(face.key, face)
  return html`<svg xmlns="http://www.w3.org/2000/svg" id="${id}" width="0" height="0" style="position:absolute;width:0;height:0;overflow:hidden" aria-hidden="true" focusable="false"><defs>${[...distinct.values()].map(faceSymbol)}</defs></svg>`
}

interface IconOptions {
  inline?: boolean
  /** In pixels, both ways. */
  size?: number
  className?: string
}

/** One face beside its name; nothing without a face. */
export function faceIcon(
  face: DrawnFace | null | undefined,
  { inline = false, size = 20, className = '' }: IconOptions = {},
): Html {
  if (!face) return html``
  const drawing = drawFace(face)
  return html`<svg xmlns="http://www.w3.org/2000/svg" class="${className}" viewBox="${viewBox(drawing)}" width="${size}" height="${size}" aria-hidden="true" focusable="false">${faceContent(face, drawing, inline)}</svg>`
}
