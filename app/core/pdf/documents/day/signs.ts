/*
 * Builds two free-form documents, a landscape sign with a large text or arrow, and a portrait text
 * with QR codes in it. Both collect their blocks in a list, leave out blank inputs, put a hint in
 * when nothing remains, and hand the list to the same page helper. The first line or the title
 * also names the document, with the standard print title as fallback.
 */
import type { Translate } from '../../../i18n/i18n'
import { printTitles } from '../../../prints/print-titles'
import type { PrintedData } from '../../../prints/printed-data'
import { type Block, type DocumentDescription, documentInfo, type Orientation } from '../../description'
import { qrLine } from '../qr-code'

/** Both documents have the competition's name at their foot. */
const page = (
  title: string,
  tournament: { ToName: string },
  { pageOrientation, side, content }: { pageOrientation: Orientation; side: number; content: Block[] },
): DocumentDescription => ({
  info: documentInfo(title),
  pageSize: 'A4',
  pageOrientation,
  pageMargins: [side, side, side, 40],
  defaultStyle: { fontSize: 12 },
  footer: { text: tournament.ToName, fontSize: 8, alignment: 'center', margin: [side, 10, side, 0] },
  content,
})

/**
 * What can be typed as second line to get an arrow; other texts are printed as they are.
 */
const ARROWS: Readonly<Record<string, 'left' | 'right' | 'up' | 'down'>> = {
  '<': 'left',
  '<<': 'left',
  '>': 'right',
  '>>': 'right',
  '^': 'up',
  '^^': 'up',
  v: 'down',
  vv: 'down',
}

/**
 * Width of a landscape A4 page in points, less the margin of 40 on both sides. It has to follow
 * the `side` given to the page helper.
 */
const SIGN_WIDTH = 841.89 - 80
const HEIGHT = 190

/** An arrow that points to the right, around its middle. */
const ARROW: [x: number, y: number][] = [
  [-1, -0.16],
  [0.45, -0.16],
  [0.45, -0.5],
  [1, 0],
  [0.45, 0.5],
  [0.45, 0.16],
  [-1, 0.16],
]

/**
 * Scales the unit arrow to the sign. Left and right give one long arrow in the middle; up and down
 * give two short ones, at a third and two thirds of the width.
 */
function arrowCanvas(direction: 'left' | 'right' | 'up' | 'down'): Block {
  const isUpright = direction === 'up' || direction === 'down'
  // Canvas coordinates grow to the right and downwards, so left and up are the negative
  // directions.
  const sign = direction === 'left' || direction === 'up' ? -1 : 1
  const middles = isUpright ? [SIGN_WIDTH / 3, (2 * SIGN_WIDTH) / 3] : [SIGN_WIDTH / 2]
  const length = isUpright ? HEIGHT / 2 : SIGN_WIDTH / 2 - 40
  const canvas = middles.map((middle) => ({
    type: 'polyline' as const,
    closePath: true,
    lineWidth: 0,
    color: '#000000',
    points: ARROW.map(([along, across]) => {
      // Takes the tip, (1, 0), as example: for left, x is -340.9, which from the middle at 380.9
      // ends at 40. For up, the length is 95, so the tip lands at height 95 - 95 = 0, the top
      // edge. Upright arrows swap the two axes in the return below.
      const [x, y] = [sign * along * length, across * HEIGHT]
      return isUpright ? { x: middle + y, y: HEIGHT / 2 + x } : { x: middle + x, y: HEIGHT / 2 + y }
    }),
  }))
  return { canvas, margin: [0, 10, 0, 10] }
}

/** A large text or an arrow that shows the way. */
export function buildSignDocument({ tournament, ...sign }: PrintedData['sign'], t: Translate): DocumentDescription {
  const [first, second, qr] = [sign.first.trim(), sign.second.trim(), sign.qr.trim()]
  // Lower case lets a typed "V" or "VV" match as well. A match replaces the text, so the second
  // line is never printed beside its arrow.
  const arrow = ARROWS[second.toLowerCase()]
  const content: Block[] = [
    ...(first ? [{ text: first, fontSize: 72, bold: true, alignment: 'center', margin: [0, 10, 0, 16] } as Block] : []),
    ...(arrow ? [arrowCanvas(arrow)] : []),
    ...(second && !arrow
      ? [{ text: second, fontSize: 54, bold: true, alignment: 'center', margin: [0, 0, 0, 16] } as Block]
      : []),
    ...(qr ? [qrLine(qr, 160, SIGN_WIDTH, t), { text: qr, fontSize: 10, alignment: 'center' } as Block] : []),
  ]
  if (!content.length) content.push({ text: t('prints.sign.empty', 'Write the text of the sign first.') })
  return page(first || printTitles(t).sign, tournament, { pageOrientation: 'landscape', side: 40, content })
}

/**
 * The group in the pattern makes split keep the code texts: "a<qrcode>b</qrcode>c" becomes ["a",
 * "b", "c"]. The lazy match ends at the nearest closing tag, and the s flag lets a code run over
 * several lines.
 */
const CODES = /<qrcode>(.*?)<\/qrcode>/gis
const TEXT_WIDTH = 595.28 - 100

const plainText = (text: string) =>
  text
    .replace(/<br\s*\/?>/gi, '\n')
    .replace(/<\/?[a-z][^>]*>/gi, '')
    .trim()

/** A text in which marked passages become QR codes. */
export function buildQrDocument(
  { tournament, title, subject, body }: PrintedData['qr-document'],
  t: Translate,
): DocumentDescription {
  // Odd positions are therefore codes and even ones plain text, even when the body starts with a
  // code, since split then puts an empty string first.
  const passages = body.split(CODES).flatMap((passage, index): Block[] => {
    if (index % 2) return passage.trim() ? [qrLine(passage.trim(), 170, TEXT_WIDTH, t)] : []
    // Line breaks are turned into newlines before other tags are removed; the other way round they
    // would be lost. A passage of nothing but tags ends up empty and is dropped.
    const text = plainText(passage)
    return text ? [{ text, margin: [0, 0, 0, 8], lineHeight: 1.3 }] : []
  })
  const content: Block[] = [
    ...(title.trim()
      ? [{ text: title.trim(), fontSize: 22, bold: true, alignment: 'center', margin: [0, 0, 0, 14] } as Block]
      : []),
    ...(subject.trim() ? [{ text: subject.trim(), fontSize: 15, bold: true, margin: [0, 0, 0, 10] } as Block] : []),
    ...passages,
  ]
  if (!content.length) content.push({ text: t('prints.qrDoc.empty', 'Write the document first.') })
  return page(title.trim() || printTitles(t)['qr-document'], tournament, {
    pageOrientation: 'portrait',
    side: 50,
    content,
  })
}
