// What printouts are made by, which a page loads with the first of them.
import type { AwardsConfig } from '../engine/awards/ceremonies'
import { buildCeremonyScript, resultsOf } from '../engine/awards/ceremony-script'
import type { CardModel } from '../engine/badges/cards.store'
import { type DrawingContext, drawCard } from '../engine/badges/drawing'
import type { Person } from '../engine/badges/people'
import { sheetLayout } from '../engine/badges/sheet'
import { cardElements, findTemplate } from '../engine/badges/templates'
import type { PrintedDay } from '../engine/day/day'
import { participantRows } from '../engine/day/participants'
import { resultsWorkbook } from '../engine/day/results-workbook'
import type { FinalReport } from '../engine/final-report/questions'
import { archerName } from '../engine/names'
import type { RecordsDashboard } from '../engine/records/records.store'
import type { Translate } from '../i18n/i18n'
import { calendarItems } from '../prints/calendar'
import { toIcs } from '../prints/ics'
import type { PrintOptions } from '../prints/print-options'
import { type PrintedData, readers } from '../prints/printed-data'
import { WORKBOOK_TYPE } from '../spreadsheets'
import { buildXlsxWorkbookBytes } from '../workbook'
import type { DocumentDescription } from './description'
import { buildBadgesDocument } from './documents/badges'
import { buildCategoryListDocument, buildEventListDocument } from './documents/day/archer-groups'
import { buildBackNumbersDocument } from './documents/day/back-numbers'
import { buildBeursaultScorecardsDocument } from './documents/day/beursault-cards'
import { buildBracketsDocument } from './documents/day/brackets'
import { buildAwardsScriptDocument } from './documents/day/ceremony-script'
import { buildEventRankingsDocument } from './documents/day/event-rankings'
import { buildFinalReportDocument } from './documents/day/final-report'
import { buildFinalStandingsDocument } from './documents/day/final-standings'
import { buildFinalsScheduleDocument } from './documents/day/finals-schedule'
import { buildMatchScorecardsDocument } from './documents/day/match-cards'
import { buildMedalsDocument } from './documents/day/medals'
import { buildRecordsDocument } from './documents/day/records'
import { buildResultsBookDocument } from './documents/day/results-book'
import { buildSelectionDocument } from './documents/day/selection-ranking'
import { buildShootOffDocument } from './documents/day/shoot-offs'
import { buildQrDocument, buildSignDocument } from './documents/day/signs'
import { buildStartListDocument } from './documents/day/start-list'
import { buildStatisticsDocument } from './documents/day/statistics'
import { buildTargetQrDocument } from './documents/day/target-codes'
import { buildTargetFaceOrderDocument } from './documents/day/target-face-order'

/**
 * The printouts that describePrintout can make. Ceremonies, the final report and cards need more
 * than a day and its options, so they have functions of their own below.
 */
export type DocumentId = keyof PrintedData

/**
 * The type asks for a builder for each key of PrintedData, so a new printout does not compile
 * until it has one here; it also needs a reader under the same id. Builders get no print options:
 * whatever depends on these has to be in the data already.
 */
const builders: { [Id in DocumentId]: (data: PrintedData[Id], t: Translate) => DocumentDescription } = {
  'start-list': buildStartListDocument,
  'by-category': buildCategoryListDocument,
  'by-event': buildEventListDocument,
  statistics: buildStatisticsDocument,
  faces: buildTargetFaceOrderDocument,
  'event-rankings': buildEventRankingsDocument,
  shootoff: buildShootOffDocument,
  'finals-schedule': buildFinalsScheduleDocument,
  'final-standings': buildFinalStandingsDocument,
  medals: buildMedalsDocument,
  selection: buildSelectionDocument,
  brackets: buildBracketsDocument,
  'match-cards': buildMatchScorecardsDocument,
  'back-numbers': buildBackNumbersDocument,
  'device-target-qr': buildTargetQrDocument,
  sign: buildSignDocument,
  'qr-document': buildQrDocument,
  'beursault-scorecards': buildBeursaultScorecardsDocument,
  'results-book': buildResultsBookDocument,
}

/** The records, and who has beaten them as the competition names them here. */
function recordsIn({ entries }: PrintedDay, { records, broken }: RecordsDashboard) {
  // Claims know their archer by the entry's id, so the names are looked up by EnId.
  const names = new Map(entries.map((entry) => [entry.EnId, archerName(entry)]))
  // A claim whose archer is not among the entries keeps the name that it came with. Each claim is
  // copied, so the dashboard that was handed in stays as it was.
  return { records, broken: broken.map((claim) => ({ ...claim, name: names.get(claim.athlete) ?? claim.name })) }
}

/**
 * Takes no print options, so unlike the printouts below, this document is given no notice.
 */
export const describeRecords = (day: PrintedDay, watched: RecordsDashboard, t: Translate): DocumentDescription =>
  buildRecordsDocument({ tournament: day.tournament, ...recordsIn(day, watched) }, t)

/**
 * Reads what the printout needs out of the day with the reader of this id, and hands it to the
 * builder of the same id. Nothing is fetched on the way: the day, and the records where they are
 * wanted, have to be loaded before.
 */
export function describePrintout<Id extends DocumentId>(
  id: Id,
  day: PrintedDay,
  options: PrintOptions,
  t: Translate,
  watched?: RecordsDashboard,
): DocumentDescription {
  const { tournament } = day
  // Stays undefined without a dashboard, and spreading that below adds no fields at all.
  const records = watched && recordsIn(day, watched)
  // Later parts win over earlier ones: a reader may replace the competition or the notice, and
  // `records` and `broken` from the dashboard replace fields of these names from the reader. A
  // notice of nothing but spaces becomes an empty text.
  const data = { tournament, notice: options.notice.trim(), ...readers[id](day, options, t), ...records }
  // TypeScript cannot follow that the spread parts make up the data of just this id, hence the
  // cast. A change to what a reader answers therefore has to be checked against its builder by
  // hand.
  return builders[id](data as PrintedData[Id], t)
}

/** What the announcer reads at the victory ceremonies, with the podiums of this moment. */
export const describeCeremonies = (day: PrintedDay, awards: AwardsConfig, t: Translate): DocumentDescription =>
  buildAwardsScriptDocument(
    {
      tournament: day.tournament,
      script: buildCeremonyScript(awards, resultsOf(day)),
      twoLanguages: awards.options.secondLanguage,
      swap: awards.options.swapLanguages,
    },
    t,
  )

/**
 * Of the report, only the questions go into the document; of the day, only the competition.
 */
export const describeFinalReport = ({ tournament }: PrintedDay, { questions }: FinalReport, t: Translate) =>
  buildFinalReportDocument({ tournament, questions }, t)

/** Badges or bibs of one model. */
export function describeCards(
  { name, template, options, paper }: CardModel,
  people: readonly Person[],
  context: DrawingContext,
  t: Translate,
): DocumentDescription {
  // The template has to be one that findTemplate knows. If it answered undefined, this line would
  // throw before any card is drawn.
  const { width, height } = findTemplate(template)!
  // These depend on the model and not on the person, so they are worked out once for all cards.
  const elements = cardElements(template, options)
  // One card for each person, in the order given. With no people, the document is still built,
  // from an empty list.
  const cards = people.map((person) => ({ drawing: drawCard(elements, person, context), width, height }))
  // The layout is worked out from the same width and height that each card carries, so both have
  // to come from the one template.
  return buildBadgesDocument({ cards, layout: sheetLayout(width, height, paper), title: name }, t)
}

/** The results as a file for spreadsheet programs. */
export const buildWorkbook = (day: PrintedDay, t: Translate) => ({
  type: WORKBOOK_TYPE,
  bytes: buildXlsxWorkbookBytes(
    resultsWorkbook({
      participants: participantRows(day),
      quals: new Map(day.qualifications.map((row) => [row.QuId, row])),
      distances: Math.max(1, day.tournament.ToNumDist, ...day.distance_info.map(({ DiDistance }) => DiDistance)),
      events: day.brackets,
      schedule: day.fin_schedule,
      t,
    }),
  ),
})

/** The programme as a file for calendar programs. */
export const buildCalendar = ({ tournament, ...day }: PrintedDay, domain: string, t: Translate) => ({
  type: 'text/calendar;charset=utf-8',
  bytes: new TextEncoder().encode(
    toIcs(calendarItems({ tournament, ...day }, t), { name: tournament.ToName, code: tournament.ToCode, domain }),
  ),
})
