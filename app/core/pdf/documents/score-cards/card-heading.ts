import { categoryCode, writePlace } from '../../../engine/names'
import { sizeWithin, widthAt } from '../../pictures'
import { condense, type Kit, LEGIBLE } from '../drawing-kit'
import { textWidth } from '../text-width'
import { type CardSet, GREY, nameOnCard, oneLine, placeAndDates, type Slot } from './card'
import type { Lane } from './lanes'

const LOGO_HEIGHT = 15
/** The strip of sponsors at the bottom of a card. */
const STRIP = 7.5
const LABEL_SIZE = 8
/** The badge of a club, and the room that it takes beside the names even where the club has none. */
const BADGE = { w: 16.875, h: 11.25, room: 17.875 }

/** The height that the sponsors take at the bottom of each card; a scorekeeper code leaves no room for them. */
export const stripHeight = ({ options, branding }: CardSet) =>
  options.logos && branding?.logoBottom && !options.qrCode ? STRIP : 0

/** Draws the logos of the competition, and tells how much of the heading they take at its sides. */
export function drawLogos(kit: Kit, { x, y, w, h }: Slot, set: CardSet) {
  const { options, branding } = set
  const room = { left: 0, right: 0 }
  if (!options.logos || !branding) return room
  const { logoLeft, logoRight, logoBottom } = branding
  if (logoLeft) {
    const width = widthAt(LOGO_HEIGHT, logoLeft)
    kit.image('logoLeft', x, y, width, LOGO_HEIGHT)
    room.left = width + 1
  }
  if (logoRight) {
    const width = widthAt(LOGO_HEIGHT, logoRight)
    kit.image('logoRight', x + w - width, y, width, LOGO_HEIGHT)
    room.right = width + 1
  }
  if (logoBottom && stripHeight(set)) {
    const strip = sizeWithin(w, STRIP, logoBottom)
    kit.image('logoBottom', x + (w - strip.w) / 2, y + h - strip.h, strip.w, strip.h)
  }
  return room
}

/** The competition's name, place and dates, where the pages have no heading. */
export function drawTournament(kit: Kit, x: number, y: number, w: number, { options, tournament, labels }: CardSet) {
  if (!options.cardHeader || !tournament) return
  const name = oneLine(tournament.ToName)
  const height = condense(name, 9, true, w).fontSize < LEGIBLE ? 7 : 4
  kit.cell(x, y, w, height, name, { size: 9, bold: true })
  kit.cell(x, y + height, w, 4, placeAndDates(tournament, labels), { size: 7 })
}

interface NameLook {
  /** Where the lines of the names begin on a card without badges, and where they end. */
  from: number
  to: number
  name: { top: number; height: number; size: number }
  clubSize: number
}

/** The archer and the club, each on a line of its own, beside the club's badge. */
export function drawArcher(kit: Kit, { x, y }: Slot, { archer }: Lane, set: CardSet, look: NameLook) {
  const { labels, options, clubBadges } = set
  const start = options.flags ? BADGE.room : look.from
  const badge = archer && options.flags && clubBadges[archer.CoCode]
  if (badge) {
    const { w, h } = sizeWithin(BADGE.w, BADGE.h, badge)
    const [left, top] = [x + (BADGE.w - w) / 2, y + 17.5 + (BADGE.h - h) / 2]
    kit.image(badgeName(archer.CoCode), left, top, w, h, { layer: 'data' })
  }

  const label = (word: string, top: number) => {
    const text = labels.scLabel.replace('{label}', word)
    const width = textWidth(`${text} `, LABEL_SIZE)
    kit.cell(x + start, top, width, 5, text, { size: LABEL_SIZE, border: 'B' })
    return { left: x + start + width, room: look.to - start - width }
  }
  const bold = { layer: 'data', bold: true } as const
  const { top, height, size } = look.name
  const name = label(labels.scArcher, y + 17.5)
  kit.cell(name.left, y + top, name.room, height, archer ? nameOnCard(archer) : '', { ...bold, size, border: 'B' })

  const club = label(labels.scCountry, y + 23.75)
  kit.cell(club.left, y + 23.75, club.room, 5, '', { border: 'B' })
  if (!archer) return
  const code = archer.CoCode && `${archer.CoCode} -`
  const codeWidth = textWidth(`${code} `, look.clubSize, true)
  const clubLook = { ...bold, size: look.clubSize }
  kit.cell(club.left, y + 23.75, codeWidth, 5, code, clubLook)
  kit.cell(club.left + codeWidth, y + 23.75, club.room - codeWidth, 5, archer.CoShortName, clubLook)
}

export const badgeName = (clubCode: string) => `badge-${clubCode}`

/** The archer's place and category at the card's top right. */
export function drawPlace(kit: Kit, x: number, y: number, w: number, lane: Lane, size: number) {
  const look = { layer: 'data', fill: GREY, fillLayer: 'tpl', bold: true } as const
  kit.cell(x, y + 16.25, w, 8.75, writePlace(lane.target, lane.letter), { ...look, size: 20, align: 'R' })
  kit.cell(x, y + 25, w, 5, lane.archer ? categoryCode(lane.archer) : '', { ...look, size, align: 'C', border: 'T' })
}

/** The lines on which archer and scorer sign. */
export function drawSignatures(
  kit: Kit,
  x: number,
  y: number,
  w: number,
  { labels }: CardSet,
  look: { align: 'L' | 'C'; border: string },
) {
  const sign = { size: 6, bold: true, italic: true, ...look }
  kit.cell(x + 4, y, w / 2 - 7, 3, labels.scArcher, sign)
  kit.cell(x + w / 2 + 3, y, w / 2 - 7, 3, labels.scScorer, sign)
}
