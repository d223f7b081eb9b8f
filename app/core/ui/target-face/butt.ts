import { columnOf, letterOf } from '../../engine/field/places'
import { type Html, html } from '../html'
import { type DrawnFace, drawFace, faceContent, short } from './face'

/** A straw butt is a square of so many centimetres; all measures here are centimetres from its top left. */
const BUTT = 130

/** A place of a target, as it is drawn. */
export interface ButtPlace {
  letter: string
  face: DrawnFace | null
  /** Nobody stands there; the face is that of its column. */
  ghost?: boolean
  reserved?: boolean
}

interface Palette {
  butt: string
  edge: string
  line: string
  hatch: string
  letter: string
  letterBg: string
}

/** For documents, which have no style variables. */
export const LIGHT_BUTT: Palette = {
  butt: '#d8cfb8',
  edge: '#b9ad90',
  line: '#a99c7c',
  hatch: '#4b3ccb',
  letter: '#15171c',
  letterBg: '#ffffff',
}
const SCREEN_BUTT: Palette = {
  ...LIGHT_BUTT,
  butt: `var(--mw-butt, ${LIGHT_BUTT.butt})`,
  edge: `var(--mw-butt-edge, ${LIGHT_BUTT.edge})`,
  line: `var(--mw-butt-line, ${LIGHT_BUTT.line})`,
  hatch: `var(--mw-butt-hatch, ${LIGHT_BUTT.hatch})`,
}

interface Box {
  x: number
  y: number
  width: number
  height: number
  /** The half of the butt that cuts the face off. */
  clip?: number
}

const WHOLE: Box = { x: 4, y: 4, width: 122, height: 122 }

/** Where the face of a place hangs. */
function boxOf(layout: DrawnFace['layout'], letter: string, letters: readonly string[]): Box {
  if (layout === 'shared') return WHOLE
  const position = Math.max(0, letters.indexOf(letter))
  const column = Math.max(0, columnOf(letter))
  const row = Math.floor(position / 2) % 2
  const isThree = letters.length === 3
  if (layout === 'pair') return { x: column ? 65 : 4, y: 25, width: 61, height: 80, clip: column }
  if (layout === 'trispot') {
    if (isThree) return { x: 14 + 38 * position, y: 30, width: 26, height: 70 }
    return { x: 9 + 29 * (2 * column + row) + 6 * column, y: 30, width: 24, height: 70 }
  }
  if (isThree) return { x: 4 + 41 * position, y: 30, width: 40, height: 40 }
  return { x: 4 + 62 * column, y: 4 + 62 * row, width: 60, height: 60 }
}

/** Where the letter of a place stands. */
function badgeAt(letter: string, letters: readonly string[]) {
  const position = letters.indexOf(letter)
  if (letters.length === 3) return { x: 22 + 43 * position, y: 118 }
  return { x: columnOf(letter) === 1 ? 118 : 12, y: Math.floor(position / 2) % 2 ? 118 : 12 }
}

const STRAW = Array.from({ length: 12 }, (_, line) => `M5 ${10 * (line + 1)}H125`).join('')

interface ButtOptions {
  places: readonly ButtPlace[]
  letters: readonly string[]
  /** Draws the rings in place, for documents; the page holds a `faceSprite` instead. */
  inline?: boolean
  showLetters?: boolean
  /** Every butt of a page or document has its own. */
  idPrefix?: string
  palette?: Palette
  className?: string
  title?: string
}

/** The butt of one target as the archers find it: faces, reserved places and letters. */
export function buttSvg({
  places,
  letters,
  inline = false,
  showLetters = true,
  idPrefix = 'b',
  palette = SCREEN_BUTT,
  className = '',
  title = '',
}: ButtOptions): Html {
  const clipTo = (part: string | number) => html`clip-path="url(#${idPrefix}-${part})"`

  function renderFace({ letter, face, ghost }: ButtPlace) {
    if (!face) return
    const drawing = drawFace(face)
    const { x, y, width, height, clip } = boxOf(face.layout, letter, letters)
    const scale =
      clip === undefined ? Math.min(width / drawing.width, height / drawing.height) : height / drawing.height
    const left = short(x + (width - drawing.width * scale) / 2)
    const top = short(y + (height - drawing.height * scale) / 2)
    return html`<g ${clip !== undefined && clipTo(`c${clip}`)} ${ghost && html`opacity="0.28"`}><g transform="translate(${left} ${top}) scale(${Math.round(scale * 1e4) / 1e4})">${faceContent(face, drawing, inline)}</g></g>`
  }

  const shared = places.find(({ face, ghost }) => face?.layout === 'shared' && !ghost)

  function renderReserved({ letter, face }: ButtPlace) {
    const { x, y, width, height } = boxOf(shared || !face ? 'quad' : face.layout, letter, letters)
    const area = html`x="${x}" y="${y}" width="${width}" height="${height}" rx="3"`
    let hatch = ''
    for (let start = x - height; start < x + width; start += 6) hatch += `M${start} ${y + height}l${height} ${-height}`
    return html`<clipPath id="${idPrefix}-r${letter}"><rect ${area}/></clipPath><rect ${area} fill="${palette.hatch}" fill-opacity="0.12"/><path d="${hatch}" stroke="${palette.hatch}" stroke-opacity="0.35" stroke-width="1.6" ${clipTo(`r${letter}`)}/>`
  }

  function renderBadge(letter: string) {
    const { x, y } = badgeAt(letter, letters)
    return html`<circle cx="${x}" cy="${y}" r="6.5" fill="${palette.letterBg}" fill-opacity="0.92"/><text x="${x}" y="${y + 3.4}" text-anchor="middle" font-family="Inter, Helvetica, Arial, sans-serif" font-weight="700" font-size="9.5" fill="${palette.letter}">${letter}</text>`
  }

  return html`<svg xmlns="http://www.w3.org/2000/svg" class="${className}" viewBox="0 0 ${BUTT} ${BUTT}" role="img" ${title && html`aria-label="${title}"`}><defs><clipPath id="${idPrefix}-c0"><rect x="4" y="4" width="61" height="122"/></clipPath><clipPath id="${idPrefix}-c1"><rect x="65" y="4" width="61" height="122"/></clipPath></defs><rect x="1" y="1" width="128" height="128" rx="8" fill="${palette.butt}" stroke="${palette.edge}" stroke-width="1.5"/><path d="${STRAW}" stroke="${palette.line}" stroke-opacity="0.3" stroke-width="0.8"/>${shared ? renderFace(shared) : places.map(renderFace)}${places.filter(({ reserved }) => reserved).map(renderReserved)}${showLetters && letters.map(renderBadge)}</svg>`
}

interface PlacesOptions<Archer> {
  /** Those on the target. */
  archers: readonly Archer[]
  letters: readonly string[]
  reserved?: ReadonlyMap<string, unknown>
  faceOf: (archer: Archer) => DrawnFace | null
}

/** The places of a target with their faces. A free one shows faintly what hangs in its column. */
export function buttPlaces<Archer extends { QuLetter: string }>({
  archers,
  letters,
  reserved,
  faceOf,
}: PlacesOptions<Archer>): ButtPlace[] {
  const faceIn = (column: number) => {
    for (const archer of archers) {
      const face = columnOf(archer.QuLetter) === column && faceOf(archer)
      if (face) return face
    }
    return null
  }
  const columns = [faceIn(0), faceIn(1)]
  return letters.map((letter) => {
    const archer = archers.find((other) => letterOf(other) === letter)
    const face = archer ? faceOf(archer) : columns[columnOf(letter)]!
    return { letter, face, ghost: !archer && face !== null, reserved: reserved?.has(letter) }
  })
}
