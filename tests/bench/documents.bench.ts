/*
 * Compares drawing two kinds of cards through the app's PDF library with drawing the same content
 * in bare PDFKit. A description is a list of blocks, and those with fixed positions can be drawn
 * without any layout. The timed side builds its description anew, while the baseline gets a
 * finished one from the setup, so the building counts towards the limit of 4 as well.
 */
import { once } from 'node:events'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import PDFDocument from 'pdfkit'
import { beforeEach, describe } from 'vitest'
import { type PrintedDay, readPrinted } from '../../app/core/engine/day/day'
import { matchCards } from '../../app/core/engine/day/match-cards'
import { createBracketStore } from '../../app/core/engine/finals/bracket.store'
import type { Block, DocumentDescription, PlainShape } from '../../app/core/pdf/description'
import { buildMatchScorecardsDocument } from '../../app/core/pdf/documents/day/match-cards'
import { buildScoreCardsDocument } from '../../app/core/pdf/documents/score-cards/score-cards'
import { drawDocument } from '../../app/core/pdf/library/draw-document'
import { plainShapes } from '../../app/core/pdf/library/plain-shapes'
import type { TournamentBundle } from '../../app/core/pdf/pdf-context'
import { createCompetition, insertCompetition } from '../support/competition'
import { useDatabase } from '../support/databases'
import { createBundle, documentContext, english } from '../support/document-context'
import { benchRatio } from './support/ratio'

/**
 * The package file is looked up just to find its folder: `..` drops the file name from the path.
 */
const fonts = join(createRequire(import.meta.url).resolve('pdfmake/package.json'), '../fonts/Roboto')

function drawShape(pdf: PDFKit.PDFDocument, shape: PlainShape) {
  if (shape.type === 'rect') pdf.rect(shape.x, shape.y, shape.w, shape.h)
  if (shape.type === 'line') pdf.moveTo(shape.x1, shape.y1).lineTo(shape.x2, shape.y2)
  // A shape with a colour is filled, any other is outlined, black and 1 thick unless it says
  // otherwise. Either call also ends the path, so the next shape starts a new one.
  if (shape.color) pdf.fill(shape.color)
  else pdf.lineWidth(shape.lineWidth ?? 1).stroke(shape.lineColor ?? '#000000')
}

function drawBlock(pdf: PDFKit.PDFDocument, block: Block) {
  if ('canvas' in block) for (const shape of block.canvas.flatMap(plainShapes)) drawShape(pdf, shape)
  // A block can carry shapes and text. Text without a fixed place would need a layout, so it is
  // left out here.
  if (!('text' in block) || !block.absolutePosition) return
  const { text, bold, italics, fontSize = 8, absolutePosition, alignment, width } = block
  pdf.font(bold && italics ? 'bolditalics' : bold ? 'bold' : italics ? 'italics' : 'normal').fontSize(fontSize)
  // Black is set again for each text, since a filled shape before it may have changed the colour.
  pdf.fillColor('#000000').text(String(text), absolutePosition.x, absolutePosition.y, {
    align: alignment,
    width: Number(width),
    height: 2 * fontSize,
  })
}

/** Draws the lines and texts one after the other, without an engine that lays them out. */
async function drawBare({ content, pageOrientation }: DocumentDescription) {
  const pdf = new PDFDocument({ size: 'A4', layout: pageOrientation, margin: 0 })
  pdf.registerFont('normal', join(fonts, 'Roboto-Regular.ttf'))
  pdf.registerFont('bold', join(fonts, 'Roboto-Medium.ttf'))
  pdf.registerFont('italics', join(fonts, 'Roboto-Italic.ttf'))
  pdf.registerFont('bolditalics', join(fonts, 'Roboto-MediumItalic.ttf'))
  // Nobody reads the bytes, and a stream that does not flow never comes to its end. This lets them
  // run off, so that the wait for `end` below is answered.
  pdf.resume()
  for (const block of content) {
    // The document opens with a page of its own, so another is added just at a break.
    if (block.pageBreak) pdf.addPage()
    drawBlock(pdf, block)
  }
  pdf.end()
  await once(pdf, 'end')
}

describe('score cards', () => {
  const db = useDatabase('sqlite')
  let bundle: TournamentBundle
  let described: DocumentDescription
  const describeCards = () => buildScoreCardsDocument(documentContext(bundle, { distances: [1] }))
  beforeEach(async () => {
    bundle = await createBundle(db, { archers: 500 })
    described = describeCards()
  })

  benchRatio('500 score cards, against the same lines and texts drawn alone', {
    atMost: 4,
    work: () => drawDocument(describeCards()),
    baseline: () => drawBare(described),
  })
})

describe('match cards', () => {
  const db = useDatabase('sqlite')
  // Takes the day and not the finished cards, so that choosing and describing them is timed too.
  const describeCards = (day: PrintedDay) => {
    const cards = matchCards(day.brackets, day.fin_schedule, 'all').slice(0, 200)
    return buildMatchScorecardsDocument({ tournament: day.tournament, notice: '', cards, filled: true }, english.t)
  }
  let day: PrintedDay
  let described: DocumentDescription
  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ archers: 480, individualEvents: 12, teamEvents: 0 }))
    const store = createBracketStore(db)
    // Settles the ties of each event before the day is read, so that the cards are made from
    // brackets whose order is decided.
    for (const { code } of (await store.overview(1)).events) {
      const { pendingTies } = await store.detail(1, code)
      await store.shootOff(1, code, { order: Object.fromEntries(pendingTies.map(({ rank, ids }) => [rank, ids])) })
    }
    day = await readPrinted(db, 1)
    described = describeCards(day)
  })

  benchRatio('200 match cards, against the same lines and texts drawn alone', {
    atMost: 4,
    work: () => drawDocument(describeCards(day)),
    baseline: () => drawBare(described),
  })
})
