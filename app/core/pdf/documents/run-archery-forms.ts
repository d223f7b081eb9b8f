/*
 * Draws the paper forms that race officials fill in by hand: spotter reports, penalty loop counts
 * and delays. Each build function turns its input into bibs and a number of lines, then hands
 * drawnDocument a list of functions that draw one page each. A form first draws logos and sponsors
 * through drawFormHeader, which answers how far down it may go, and shares the height left evenly
 * among its lines. Column positions are absolute and stand both in the head and in the rows, so a
 * width changed in one must change in the other.
 */
import { compareCodes, groupBy } from '../../collections'
import type { Translate } from '../../i18n/i18n'
import { type Branding, sizeWithin, widthAt } from '../pictures'
import type { Kit } from './drawing-kit'
import { type DrawnPage, drawnDocument } from './drawn-pages'
import { formatDates, joined } from './score-cards/card'

// What officials of a race fill in on the course, with the geometry of Ianseo's own forms. All measures are millimetres.

const [LEFT, RIGHT] = [10, 200]
const WIDTH = RIGHT - LEFT
/**
 * Half the height of an A4 page of 297 mm, where the sheet is cut.
 */
const HALF_PAGE = 148.5
/** Where the two forms of a page begin, and how high each is. */
const TOPS = [10, 158.5] as const
/**
 * Leaves 10 mm above and below each form: the upper one runs from 10 to 138.5, the lower one from
 * 158.5 to 287.
 */
const HALF = 128.5
/**
 * The height of a form that has the page to itself, from 10 to 287.
 */
const WHOLE = 277
const LOGO = 15
const SPONSORS = 7.5
const LINE = 3.5278
const TITLE = 6.1736
/**
 * Fixed for each page of the loop report; buildLoopReportDocument cuts the bibs into pieces of
 * this size, and drawLoopForm draws as many lines even when fewer bibs are left.
 */
const LOOP_LINES = 25
/** Fewer lines are so high that their answers do not fit beside each other. */
const FEWEST_LINES = 4

/**
 * All the forms share this one set. The last two texts are printed by no form itself; they are
 * there because formatDates is handed the whole set.
 */
const formLabels = (t: Translate) => ({
  titleSpotter: t('runArchery.form.titleSpotter', 'Shooting Report'),
  titleLoops: t('runArchery.form.titleLoops', 'Penalty Loops Report'),
  titleDelays: t('runArchery.form.titleDelays', 'Shooting Range - Delays Report'),
  raceNo: t('runArchery.form.raceNo', 'Race N°'),
  race: t('runArchery.form.race', 'Race Name'),
  spotter: t('runArchery.form.spotter', 'Spotter Name'),
  official: t('runArchery.form.official', 'Official Name'),
  target: t('runArchery.form.target', 'Target'),
  bib: t('runArchery.form.bib', 'Bib'),
  shooting: t('runArchery.form.shooting', 'Shooting'),
  hits: t('runArchery.form.hits', 'Target Hits'),
  arrows: t('runArchery.form.arrows', 'Arrows Shot'),
  loops: t('runArchery.form.loops', 'Penalty Loops'),
  notes: t('runArchery.form.notes', 'Notes'),
  accepted: t('runArchery.form.accepted', 'Accepted'),
  rejected: t('runArchery.form.rejected', 'Rejected (spotting confirmed)'),
  withdrawn: t('runArchery.form.withdrawn', 'Withdrawn (needs athlete signature)'),
  stopwatch: t('runArchery.form.stopwatch', 'Stopwatch Time'),
  startClock: t('runArchery.form.start', 'Start'),
  endClock: t('runArchery.form.end', 'End'),
  deduct: t('runArchery.form.deduct', 'Time to be deducted (s)'),
  tally: t('runArchery.form.tally', 'Counting Loops'),
  checks: t('runArchery.form.checks', 'Post competition Checking by the judges'),
  due: t('runArchery.form.due', 'Due'),
  dueLoops: t('runArchery.form.dueLoops', 'Loops'),
  scDates: t('pdf.scorecards.dates', 'From {from} to {to}'),
  scOneDay: t('pdf.scorecards.oneDay', 'On {date}'),
})
type Labels = ReturnType<typeof formLabels>

interface FormRace {
  /** Its days begin as in "2026-05-16". */
  tournament: { name: string; where: string; date: string; dateTo: string }
  /** The event and the phase. */
  raceTitle: string
  /**
   * Without it a form has no pictures, and its heading takes the full width.
   */
  branding?: Branding
}

interface Runner {
  bib: string
  /** 0 where there is none. */
  target: number
  /**
   * Used only to order the loop report.
   */
  startAt: string
}

/** The sheet of one form. */
interface Sheet {
  form: Kit
  /**
   * Everything on a form is placed from here, so the same function draws the upper and the lower
   * half of a page.
   */
  top: number
  height: number
}

/**
 * The numbers from 0 to count - 1, so upTo(3) gives 0, 1, 2 and upTo(0) gives nothing to loop
 * over.
 */
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index)

/** The competition above a form, and its sponsors below it. Answers down to where the form itself may reach. */
function drawFormHeader({ form, top, height }: Sheet, { tournament, branding = {} }: FormRace, labels: Labels): number {
  const { logoLeft, logoRight, logoBottom } = branding
  // The space for the name, the place and the dates. Each logo moves its own edge inwards by its
  // width and 1 mm, so a logo 20 mm wide on the left lets the text begin at 31.
  let [left, right] = [LEFT, RIGHT]
  if (logoLeft) {
    const width = widthAt(LOGO, logoLeft)
    form.image('logoLeft', left, top, width, LOGO)
    left += width + 1
  }
  if (logoRight) {
    const width = widthAt(LOGO, logoRight)
    form.image('logoRight', right - width, top, width, LOGO)
    right -= width + 1
  }
  if (logoBottom) {
    const { w, h } = sizeWithin(WIDTH, SPONSORS, logoBottom)
    // Centred between the margins and set on the lower edge of the form, whatever height the
    // picture gets.
    form.image('logoBottom', LEFT + (WIDTH - w) / 2, top + height - h, w, h)
  }
  const dates = formatDates({ ToWhenFrom: tournament.date, ToWhenTo: tournament.dateTo }, labels)
  form.cell(left, top, right - left, 4, tournament.name, { size: 9, bold: true, valign: 'T' })
  form.cell(left, top + 4, right - left, 4, joined(', ', tournament.where, dates), { size: 7, valign: 'T' })
  // For a half page at 10 this is 137.5, or 130 with sponsors. The full 7.5 mm is kept free even
  // where the picture turns out lower.
  return top + height - 1 - (logoBottom ? SPONSORS : 0)
}

/** A line of labels, each with its value or a blank to write on. The last value has the rest of the width. */
function drawFormLine(
  form: Kit,
  y: number,
  fields: readonly (readonly [label: string, width: number, value: string, valueWidth?: number])[],
) {
  let x = LEFT
  // The default is worked out anew for each field from the current x, so a field without a width
  // reaches the right margin. Only the last one may leave it out, as a field after it would begin
  // at the margin.
  for (const [label, width, value, valueWidth = RIGHT - x - width] of fields) {
    form.cell(x, y, width, LINE, label, { align: 'R' })
    form.cell(x + width, y, valueWidth, LINE, value, { bold: true, border: 'B' })
    x += width + valueWidth
  }
}

const drawTitle = (form: Kit, y: number, title: string) =>
  form.cell(LEFT, y, WIDTH, TITLE, title, { size: 14, bold: true, align: 'C' })

/** Boxes side by side from the left edge on. */
function drawBoxes(form: Kit, y: number, height: number, widths: readonly number[]) {
  let x = LEFT
  for (const width of widths) {
    form.box(x, y, width, height)
    x += width
  }
}

/**
 * The look is spread last, so a caller can replace the size, the alignment or the border. Heads
 * that belong together leave out the border between them.
 */
const head = (
  form: Kit,
  x: number,
  y: number,
  w: number,
  h: number,
  text: string,
  look: Parameters<Kit['cell']>[5] = {},
) => form.cell(x, y, w, h, text, { size: 9, align: 'C', border: '1', ...look })

/**
 * For narrow columns whose label may need more than one line, which a single cell does not give.
 */
const wrappedHead = (form: Kit, x: number, y: number, w: number, h: number, text: string) =>
  form.lines(x, y, w, h, [{ text }], { size: 9, border: '1' })

/**
 * The default matters: lines beyond the last bib pass undefined and stay blank for writing.
 */
const drawBib = (form: Kit, y: number, width: number, height: number, bib = '') =>
  form.cell(LEFT, y, width, height, bib, { size: 9, bold: true, align: 'C' })

const figure = (height: number, body: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 ${height}"><circle cx="10" cy="4" r="3.5" fill="#000"/><path d="${body}" fill="none" stroke="#000" stroke-width="3" stroke-linecap="round" stroke-linejoin="round"/></svg>`
const STANDING = figure(40, 'M10 9V24M10 12L3 20M10 12L17 20M10 24L5 38M10 24L15 38')
const KNEELING = figure(32, 'M10 9V20M10 12L17 15M10 20L17 20V30M10 20L8 30H2')

interface SpotterForm {
  target: string
  bibs: readonly string[]
  lines: number
  spots: number
}

/**
 * The head is 13 mm high, and drawSpotterForm begins its rows that far below y. Its columns must
 * add up as the rows do: 20 + 8 + 8 + spotsWidth + 8 + 15 + 15 + (116 - spotsWidth) = 190.
 */
function drawSpotterHead(form: Kit, y: number, spotsWidth: number, spots: number, labels: Labels) {
  const right = 46 + spotsWidth
  head(form, LEFT, y, 20, 13, labels.bib)
  head(form, 30, y, 16, 5, labels.shooting, { border: 'LTR' })
  // The figures stand over the two 8 mm columns that the rows draw from 30 to 38 and from 38 to
  // 46, standing first, then kneeling.
  form.svg(STANDING, 31.5, y + 4, 3.4)
  form.svg(KNEELING, 39.5, y + 5.5, 3.6)
  head(form, 46, y, spotsWidth + 8, 8, labels.hits, { border: 'LTR' })
  for (const spot of upTo(spots)) {
    const width = spotsWidth / spots
    // Letters count from A, so four spots are A to D. Only the first has a border, on its left,
    // which leaves the letters in one open field under the heading.
    head(form, 46 + spot * width, y + 5, width, 8, String.fromCharCode(65 + spot), { border: spot ? '' : 'L' })
  }
  head(form, right, y + 5, 8, 8, '#', { border: 'BR' })
  wrappedHead(form, right + 8, y, 15, 13, labels.arrows)
  wrappedHead(form, right + 23, y, 15, 13, labels.loops)
  // Explains the letters that drawAnswers prints beside its boxes; both places must use the same
  // ones.
  const meaning = (letter: string, text: string) => [{ text: letter, bold: true }, { text: `: ${text}` }]
  const notes = [
    { text: labels.notes },
    { text: [...meaning('A', `${labels.accepted}   `), ...meaning('R', labels.rejected)], align: 'L' as const },
    { text: meaning('W', labels.withdrawn), align: 'L' as const },
  ]
  form.lines(right + 38, y, 116 - spotsWidth, 13, notes, { size: 9, border: '1' })
}

/** Whether a shoot was accepted, rejected or withdrawn. */
function drawAnswers(form: Kit, x: number, y: number, height: number) {
  const side = (height - 3) / 2
  const below = y + 2 + side
  // The second column begins two box widths and 2 mm after the first, which leaves room for the
  // letter R beside its own box. The place above W stays empty.
  const [first, second] = [x + 1, x + 3 + 2 * side]
  const answers = [
    { letter: 'A', at: first, box: y + 1, text: y + 0.35 },
    { letter: 'R', at: first, box: below, text: y + height / 2 - 0.2 },
    { letter: 'W', at: second, box: below, text: y + height / 2 - 0.2 },
  ]
  for (const { letter, at, box, text } of answers) {
    form.box(at, box, side, side)
    form.cell(at + side + 0.2, text, 5, height / 2, letter, { size: 7 })
  }
}

function drawSpotterForm(sheet: Sheet, { target, bibs, lines, spots }: SpotterForm, race: FormRace, labels: Labels) {
  const { form, top } = sheet
  const bottom = drawFormHeader(sheet, race, labels)
  drawTitle(form, top + 10, labels.titleSpotter)
  // The title begins at 10 and is 6.1736 high, and 2 mm more make 18.1736. The line itself adds
  // 3.5278 and another 2 mm, which is where the 23.7014 of the head comes from. The last field has
  // 14 mm left for the target.
  drawFormLine(form, top + 18.1736, [
    [labels.raceNo, 12, '', 10],
    [labels.spotter, 22, '', 60],
    [labels.race, 20, race.raceTitle, 40],
    [labels.target, 12, target],
  ])
  const y = top + 23.7014
  // What is left under the 13 mm head, shared by all lines. On an upper half without sponsors that
  // is 137.5 - 33.7014 - 13 = 90.7986, so four lines are about 22.7 high.
  const height = (bottom - y - 13) / lines
  // Circles are at most 7 mm wide and shrink with lower lines, so that they do not run into the
  // next row. Fifteen lines of about 6.05 mm give a radius of about 3.03.
  const radius = Math.min(7, height) / 2
  // The circles and 1 mm on either side: four of 7 mm need 30. The notes column gives up or gains
  // the difference, which keeps the total width at 190.
  const spotsWidth = 2 * radius * spots + 2
  drawSpotterHead(form, y, spotsWidth, spots, labels)
  for (const line of upTo(lines)) {
    const row = y + 13 + line * height
    drawBoxes(form, row, height, [20, 8, 8, spotsWidth, 8, 15, 15, 116 - spotsWidth])
    for (const spot of upTo(spots)) form.circle(47 + radius + 2 * radius * spot, row + height / 2, radius)
    // The notes column begins here: the left edge at 10, the fixed columns of 74 and the spots.
    drawAnswers(form, 84 + spotsWidth, row, height)
    drawBib(form, row, 20, height, bibs[line])
  }
}

/** Two forms a page, with a line between them to cut along. */
function halfPages(forms: readonly ((sheet: Sheet) => void)[]): DrawnPage[] {
  // Seven forms make four pages, and the last has only its upper half.
  return upTo(Math.ceil(forms.length / 2)).map((page) => (form) => {
    for (const [place, draw] of forms.slice(2 * page, 2 * page + 2).entries()) {
      // Drawn only ahead of the second form, and over the full 210 mm of the paper, past the
      // margins. A page with one form has no line.
      if (place) form.line(0, HALF_PAGE, 210, HALF_PAGE)
      draw({ form, top: TOPS[place]!, height: HALF })
    }
  })
}

interface SpotterReports extends FormRace {
  rows: readonly Runner[]
  /** `spots` are those of the face. */
  format: { spots: number }
  /** How many run to one target; 0 where nobody has said. */
  perTarget: number
}

/** A form for the spotters of each target, with the bibs of those who shoot there. */
export function buildSpotterReportsDocument({ rows, format, perTarget, ...race }: SpotterReports, t: Translate) {
  const labels = formLabels(t)
  // A face without a number of spots, or with 0, is drawn with four.
  const spots = format.spots || 4
  // Runners without a target are left out here, so once some have one, the others appear on no
  // form. The targets are sorted as numbers, which puts 2 before 10.
  const targets = [
    ...groupBy(
      rows.filter(({ target }) => target),
      ({ target }) => target,
    ),
  ].sort(([one], [other]) => one - other)
  // Where perTarget is 0, the fullest target decides, and all forms get the same number of lines.
  // Below, a target with more runners than that still gets a line for each: with perTarget 3, five
  // runners on one target make five lines there and three elsewhere. With no targets at all, two
  // blank forms fill one page.
  const lines = perTarget || Math.max(FEWEST_LINES, ...targets.map(([, runners]) => runners.length))
  // Without a draw, runners get their targets as they come to the range.
  const forms = targets.length
    ? targets.map(([target, runners]) => ({
        target: String(target),
        bibs: runners.map(({ bib }) => bib),
        lines: Math.max(lines, runners.length),
        spots,
      }))
    : upTo(2).map(() => ({ target: '', bibs: [], lines, spots }))
  const pages = halfPages(forms.map((spotterForm) => (sheet) => drawSpotterForm(sheet, spotterForm, race, labels)))
  return drawnDocument(labels.titleSpotter, pages, race)
}

function drawLoopHead(form: Kit, y: number, tallyWidth: number, labels: Labels) {
  // The left edge of the judges' part: 10 + 25 for the bib, then the tally, 10 and 25. The 130 -
  // tallyWidth that remain reach the right margin.
  const judges = 70 + tallyWidth
  head(form, LEFT, y, 25, 12, labels.bib)
  // The heading also covers the 10 mm column that the rows draw to the right of the tally.
  head(form, 35, y, tallyWidth + 10, 12, labels.tally, { border: 'LTR' })
  head(form, 45 + tallyWidth, y, 25, 12, labels.notes)
  head(form, judges, y, 130 - tallyWidth, 4, labels.checks, { bold: true })
  head(form, judges, y + 4, 10, 4, labels.due, { border: 'LTR', valign: 'B' })
  head(form, judges + 10, y + 4, 120 - tallyWidth, 8, labels.notes)
  head(form, judges, y + 8, 10, 4, labels.dueLoops, { border: 'LBR', valign: 'T' })
}

function drawLoopForm(sheet: Sheet, bibs: readonly string[], race: FormRace, labels: Labels) {
  const { form, top } = sheet
  const bottom = drawFormHeader(sheet, race, labels)
  drawTitle(form, top + 11, labels.titleLoops)
  drawOfficialLine(form, top + 19.1736, race, labels)
  const y = top + 24.7014
  const height = (bottom - y - 12) / LOOP_LINES
  // Tally boxes are half as wide as a line is high. Four of them, three gaps and two edges of 1 mm
  // make tallyWidth: lines of about 9.57 mm give boxes of 4.79 and a column of 24.14.
  const tally = height / 2
  const tallyWidth = 4 * tally + 5
  drawLoopHead(form, y, tallyWidth, labels)
  for (const line of upTo(LOOP_LINES)) {
    const row = y + 12 + line * height
    for (const mark of upTo(4)) form.roundRect(36 + mark * (tally + 1), row + 1, tally, height - 2, 2)
    drawBoxes(form, row, height, [25, tallyWidth, 10, 25, 10, 120 - tallyWidth])
    drawBib(form, row, 25, height, bibs[line])
  }
}

/**
 * Shared by the loop and the delays report. The race title has what the fixed fields leave, 56 mm.
 */
const drawOfficialLine = (form: Kit, y: number, { raceTitle }: FormRace, labels: Labels) =>
  drawFormLine(form, y, [
    [labels.raceNo, 12, '', 10],
    [labels.official, 22, '', 70],
    [labels.race, 20, raceTitle],
  ])

/** Where the laps of the penalty loop are counted. */
export function buildLoopReportDocument({ rows, ...race }: FormRace & { rows: readonly Runner[] }, t: Translate) {
  const labels = formLabels(t)
  // In the order of the start, so that officials find runners about as they come by; equal starts
  // go by bib. The caller's rows keep their order.
  const bibs = rows
    .toSorted((one, other) => compareCodes(one.startAt, other.startAt) || compareCodes(one.bib, other.bib))
    .map(({ bib }) => bib)
  // Sixty runners make three pages, the last with ten bibs and fifteen blank lines. Without
  // runners there is still one page, to be filled in by hand.
  const pages = upTo(Math.max(1, Math.ceil(bibs.length / LOOP_LINES))).map((page): DrawnPage => {
    const onPage = bibs.slice(page * LOOP_LINES, (page + 1) * LOOP_LINES)
    return (form) => drawLoopForm({ form, top: TOPS[0], height: WHOLE }, onPage, race, labels)
  })
  return drawnDocument(labels.titleLoops, pages, race)
}

function drawDelaysForm(sheet: Sheet, lines: number, race: FormRace, labels: Labels) {
  const { form, top } = sheet
  const bottom = drawFormHeader(sheet, race, labels)
  drawTitle(form, top + 10, labels.titleDelays)
  drawOfficialLine(form, top + 18.1736, race, labels)
  const y = top + 23.7014
  head(form, LEFT, y, 20, 13, labels.bib)
  head(form, 30, y, 50, 7, labels.stopwatch, { border: 'LTR', valign: 'B' })
  head(form, 30, y + 7, 25, 6, labels.startClock, { border: 'BR' })
  head(form, 55, y + 7, 25, 6, labels.endClock, { border: 'LBR' })
  wrappedHead(form, 80, y, 25, 13, labels.deduct)
  head(form, 105, y, 95, 13, labels.notes)
  // With the usual ten lines on an upper half without sponsors, about 9.08 mm each.
  const height = (bottom - y - 13) / lines
  for (const line of upTo(lines)) drawBoxes(form, y + 13 + line * height, height, [20, 25, 25, 25, 95])
}

/** For times that runners lost on the range through no fault of theirs; two blank forms. */
export function buildDelaysReportDocument({ perTarget, ...race }: FormRace & { perTarget: number }, t: Translate) {
  const labels = formLabels(t)
  // The same function serves both halves, as halfPages gives each call its own top. Ten lines are
  // drawn where perTarget is 0.
  const form = (sheet: Sheet) => drawDelaysForm(sheet, perTarget || 10, race, labels)
  return drawnDocument(labels.titleDelays, halfPages([form, form]), race)
}
