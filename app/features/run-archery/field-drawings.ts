/*
 * Draws three labelled pictures as SVG: the site, the shooting range and the target face.
 * Coordinates are fixed numbers and the translator supplies the words, so a picture changes with
 * the language alone. Small helpers emit the boxes and texts, and one wrapper sets the canvas size
 * and the accessible name. Parts that belong together sit in a translated group and count from
 * that group's own corner. SVG paints in document order, so backgrounds have to come before what
 * lies on them.
 */
import type { Translate } from '../../core/i18n/i18n'
import { type Html, html } from '../../core/ui/html'

// Drawn to no scale, on a canvas that takes the width of its card. The colours are those of the race's steps.

const upTo = (count: number) => Array.from({ length: count }, (_, index) => index)

/**
 * Width and height go into the viewBox alone, which lets the picture scale with its container
 * while the coordinates stay the same. The img role with its label presents the drawing as one
 * named image.
 */
const drawing = (label: string, width: number, height: number, content: Html): Html => html`
  <svg class="race-drawing" viewBox="0 0 ${width} ${height}" role="img" aria-label="${label}">${content}</svg>`

/**
 * In SVG, y is the baseline of the text and not its top, hence the small negative y of captions
 * that stand above their box, such as -6 for the start.
 */
const write = (x: number, y: number, text: string, look = '') =>
  html`<text x="${x}" y="${y}" class="${look}">${text}</text>`

/**
 * Takes the top left corner. A radius of half the height gives fully round ends, which is how a
 * box 250 high with radius 125 becomes a running track.
 */
const box = (x: number, y: number, width: number, height: number, radius: number, look = '') =>
  html`<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${radius}" class="${look}" />`

/**
 * The inner ground lies 40 inside the running loop on every side. Ten targets at steps of 16.3
 * start at 12 and end at 169.7, just within the range's width of 180, so another number of targets
 * needs another step. The curved way leaves the range at its right edge, x 410, and ends at 452,
 * 170, the left tip of the penalty loop; moving either group means redrawing that path.
 */
export const sitePlan = (t: Translate): Html =>
  drawing(
    t('runArchery.site.title', 'Site layout'),
    640,
    340,
    html`
      ${box(20, 40, 600, 250, 125, 'is-run is-dashed')}
      ${write(320, 30, t('runArchery.site.runLoop', 'Running loop 400 m – 1000 m'), 'is-muted')}
      ${box(60, 80, 520, 170, 85, 'is-ground')}
      <g transform="translate(230 112)">
        ${box(0, 0, 180, 96, 8, 'is-range')}
        ${upTo(10).map((index) => box(12 + 16.3 * index, 10, 11, 14, 2, 'is-target'))}
        <path d="M10 70h160" class="is-line" />
        ${write(90, 52, t('runArchery.site.range', 'Shooting range'))}
        ${write(90, 88, '18 m', 'is-small')}
      </g>
      <g transform="translate(452 150)">
        <ellipse cx="34" cy="20" rx="34" ry="20" class="is-loop is-dashed" />
        ${write(34, 56, t('runArchery.site.penalty', 'Penalty loop'), 'is-small')}
        ${write(34, 70, '60 m – 150 m', 'is-small is-muted')}
      </g>
      <path d="M410 172q22 8 42-2" class="is-way" />
      <g transform="translate(100 260)">
        ${box(0, 0, 120, 14, 0, 'is-solid')}
        ${write(60, -6, t('runArchery.site.startFinish', 'Start / finish'))}
      </g>
      <g transform="translate(250 262)">
        ${box(0, 0, 80, 12, 3, 'is-relay')}
        ${write(40, -6, t('runArchery.site.relay', 'Relay zone'), 'is-small')}
      </g>
      <g transform="translate(82 120)">
        <path d="m0 40 30-34 30 34z" class="is-ground" />
        ${write(30, 58, t('runArchery.site.callRoom', 'Call room'), 'is-small')}
      </g>
      <g transform="translate(470 92)">
        ${box(0, 0, 96, 20, 4, 'is-ground')}
        ${write(48, 14, t('runArchery.site.public', 'Spectators'), 'is-small')}
      </g>`,
  )

/**
 * Runs from the net at the top to the public at the bottom. Targets and lanes share the step of 70
 * and the centre 118 + 70 × index, so each lane faces its target; changing one offset alone would
 * skew them. The dashed 18 m line spans y 74, the lower edge of the targets, to y 236, where the
 * lanes and the shooting line begin. Both arrows run at y 316, the middle of the corridor from 296
 * to 336.
 */
export const rangePlan = (t: Translate): Html =>
  drawing(
    t('runArchery.range.title', 'Shooting range'),
    640,
    430,
    html`
      ${box(70, 20, 440, 370, 6, 'is-ground')}
      ${box(70, 20, 440, 22, 0, 'is-solid is-soft')}
      ${write(290, 35, t('runArchery.range.net', 'Safety net behind the targets'), 'is-small')}
      ${upTo(6).map(
        (index) => html`
          <g transform="translate(${96 + 70 * index} 52)">
            ${box(0, 0, 44, 22, 3, 'is-target')}
            ${upTo(4).map((spot) => html`<circle cx="${7 + 10 * spot}" cy="11" r="4" class="is-spot" />`)}
          </g>
          <g transform="translate(${92 + 70 * index} 236)">
            ${box(0, 0, 52, 34, 0, 'is-range is-dashed')}
            ${write(26, 22, String(index + 1))}
          </g>`,
      )}
      <path d="M560 74v162" class="is-way is-dashed" />
      ${write(568, 160, '18 m', 'is-start')}
      ${write(568, 176, '± 10 cm', 'is-start is-small is-muted')}
      <path d="M80 236h420" class="is-line" />
      ${write(80, 230, t('runArchery.range.line', 'Shooting line'), 'is-start is-small')}
      ${write(92, 286, t('runArchery.range.lane', 'Lane 1.75 m × 1.5 m'), 'is-start is-small is-muted')}
      ${box(70, 296, 440, 40, 0, 'is-run')}
      ${write(290, 320, t('runArchery.range.corridor', 'Running corridor 4 m'))}
      ${box(70, 336, 440, 26, 0, 'is-relay')}
      ${write(290, 353, t('runArchery.range.spotters', 'Spotters and spare equipment 2–3 m'), 'is-small')}
      ${box(70, 372, 440, 18, 0, 'is-solid is-soft')}
      ${write(290, 385, t('runArchery.range.public', 'Coaches and public, about 10 m behind'), 'is-small')}
      <path d="M20 316h44m-6-5 6 5-6 5" class="is-way" />
      ${write(22, 306, t('runArchery.range.in', 'In'), 'is-start is-small')}
      <path d="M514 316h84m-6-5 6 5-6 5" class="is-way" />
      ${write(560, 306, t('runArchery.range.out', 'Out'), 'is-start is-small')}
      ${write(634, 336, t('runArchery.range.toLoop', '≤ 20 m to the penalty loop'), 'is-end is-small is-muted')}
      ${write(290, 414, t('runArchery.range.size', 'At least 27 m × 21 m for 10 targets · target numbers 1–2 m in front of the line'), 'is-muted is-small')}`,
  )

/**
 * The spots are centred at 75, 165, 255 and 345, which leaves the same margin of 19 at both ends
 * of the board. The dashed line below goes from 75 to 165, so it measures from centre to centre of
 * the first two spots. The index also picks the letter, A to D from left to right.
 */
export const targetFace = (t: Translate): Html =>
  drawing(
    t('runArchery.face.title', 'Target face'),
    420,
    200,
    html`
      ${box(20, 20, 380, 110, 6, 'is-board')}
      ${upTo(4).map(
        (index) => html`
          <g transform="translate(${75 + 90 * index} 75)">
            <circle r="36" class="is-black" /><circle r="7" class="is-white" />
            ${write(0, 50, 'ABCD'[index]!, 'is-small is-letter')}
          </g>`,
      )}
      <path d="M75 150h90" class="is-way is-dashed" />
      ${write(120, 168, '20–25 cm', 'is-small')}
      ${write(280, 158, `⌀ 16 cm · ${t('runArchery.face.centre', 'centre ⌀ 3 cm')}`, 'is-small')}
      ${write(210, 190, t('runArchery.face.height', 'Spot centres 105 cm (± 2 cm) above the ground'), 'is-small is-muted')}`,
  )
