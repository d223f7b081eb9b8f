/*
 * Checks the reports by what a reader would see: each test builds a context from a test database,
 * draws a document and compares the texts found in the PDF. Most of the setup happens in a
 * callback that alters the loaded bundle before the context is made, so a test states only the
 * values it is about. The programme times are the exception, being read from the sections without
 * drawing. Expected lists depend on the order in which texts are drawn, so a change of layout can
 * break them too.
 */
import { expect, test, vi } from 'vitest'
import { useDatabase } from '../../../../tests/support/databases'
import { createDocumentContext } from '../../../../tests/support/document-context'
import { textsOf } from '../../../../tests/support/pdf-text'
import { rowOf } from '../../db/rows'
import { type DistanceInformationRow, ZERO_DATE_TIME, ZERO_TIME } from '../../db/schema'
import { Scheduler } from '../../db/schema/competition'
import { Finals, FinSchedule } from '../../db/schema/finals'
import { createRegistrationsStore } from '../../engine/registrations/registrations.store'
import type { DocumentDescription } from '../description'
import { drawDocument } from '../library/draw-document'
import type { PdfOptions, TournamentBundle } from '../pdf-context'
import { buildFieldOfPlayDocument } from './field-plan-document'
import { buildQualificationResultsDocument } from './qualification-results'
import { buildRegistrationClubListDocument, buildRegistrationGreffeDocument } from './registration-lists'
import { buildQualificationSections } from './schedule'
import { buildSchedulerDocument } from './schedule-document'

// Set before any test runs, because the expectations spell out English texts such as "Saturday, 16
// May 2026" and must not hang on the language of the machine.
vi.stubGlobal('navigator', { languages: ['en-GB'] })

const db = useDatabase('sqlite')
/** All texts of the file from `from` on, as somebody reads them. */
async function read(description: DocumentDescription, from = '') {
  const texts = (await textsOf(await drawDocument(description))).flat()
  // The marker itself stays in the result, so callers skip it with slice(1). If it is not printed,
  // indexOf gives -1 and only the last text is left.
  return texts.slice(from ? texts.indexOf(from) : 0)
}

/** Names in place of the archers', and what each has shot. */
const shot =
  (scores: Record<string, Partial<TournamentBundle['qualifications'][number]> & { others?: boolean }>) =>
  ({ entries, qualifications }: TournamentBundle) => {
    // Names go to the entries in the order they are written, so there may not be more of them than
    // archers in the bundle.
    for (const [index, [name, { others, ...score }]] of Object.entries(scores).entries()) {
      const entry = entries[index]!
      // EnIndFEvent becomes 1 unless the score says "others", which makes it 0. With EnName empty,
      // the key is the archer's whole name.
      Object.assign(entry, { EnFirstName: name, EnName: '', EnCode: '', EnIndFEvent: Number(!others) })
      // Scores are found by the entry's id, as the two arrays need not share an order. The 36 hits
      // are a default that a score may override.
      Object.assign(qualifications.find(({ QuId }) => QuId === entry.EnId)!, { QuHits: 36, ...score })
    }
  }

const results = async (options: PdfOptions, change: (bundle: TournamentBundle) => void) => {
  const context = await createDocumentContext(
    db,
    { archers: 6, individualEvents: 1, teamEvents: 0, arrows: 0 },
    options,
    change,
  )
  const texts = await read(buildQualificationResultsDocument(context), 'Pl.')
  const names = context.archers.map(({ EnFirstName }) => EnFirstName)
  // Pairs each name with the text drawn just before it, so "1" followed by "MARTIN" becomes "1
  // MARTIN". Only texts that equal a name exactly are taken.
  return texts.flatMap((text, index) => (names.includes(text) ? `${texts[index - 1]} ${text}` : []))
}

test('places the archers, and marks those who have lost their rank', async () => {
  // Three archers have 500 points: MARTIN leads by his golds, and the other two are equal, share
  // place 2 and stand by name. The next place is therefore 4. CHEAT and AGAIN have the highest
  // scores, so they would come first if points alone decided.
  const scores = shot({
    DUPONT: { QuScore: 500, QuGold: 5 },
    BERNARD: { QuScore: 500, QuGold: 5 },
    MARTIN: { QuScore: 500, QuGold: 6 },
    CHEAT: { QuScore: 600, QuIrmType: 15 },
    TIRED: { QuScore: 100, QuIrmType: 5 },
    AGAIN: { QuScore: 700, others: true },
  })
  expect(await results({}, scores)).toEqual([
    '1 MARTIN',
    '2 BERNARD',
    '2 DUPONT',
    '4 DNF TIRED',
    'DSQ CHEAT',
    'X AGAIN',
  ])
})

test.each([
  [{ ToNumDist: 1 }, 0, ['Total']],
  [{ ToNumDist: 4 }, 0, ['D1', 'D2', 'D3', 'D4', 'Total']],
  // At a Beursault, the honours decide before the points.
  [{ ToNumDist: 1, ToType: 50 }, 0, ['Honours', 'Total']],
  // What was shot before there were fewer distances is in the total, too.
  [{ ToNumDist: 1 }, 36, ['D1', 'D2', 'Total']],
])('prints what decides about the places: %j, with %i arrows shot', async (rules, arrows, expected) => {
  const context = await createDocumentContext(db, { archers: 6, arrows }, {}, ({ tournament }) => {
    Object.assign(tournament!, rules)
  })
  // Reading starts at the licence header and ends with the total, which leaves just the headers
  // between the archer's details and the end of the scores.
  const texts = await read(buildQualificationResultsDocument(context), 'Licence')
  expect(texts.slice(1, texts.indexOf('Total') + 1)).toEqual(expected)
})

test('counts the honours of a Beursault first', async () => {
  // A has more points, 90 against 80, but B has the higher QuArrow, 35 against 30, and must win.
  const scores = shot({ A: { QuScore: 90, QuArrow: 30 }, B: { QuScore: 80, QuArrow: 35 } })
  const ranked = await results({}, (bundle) => {
    bundle.tournament!.ToType = 50
    scores(bundle)
  })
  // The bundle holds six archers, and only the first two places matter here.
  expect(ranked.slice(0, 2)).toEqual(['1 B', '2 A'])
})

test('limits the results to the clubs of the organiser’s region', async () => {
  const scores = shot({ HOME: { QuScore: 300 }, NEAR: { QuScore: 200 }, AWAY: { QuScore: 400 } })
  // The first two entries join a club whose code begins with 13 like that of the organiser; the
  // rest get country 0. AWAY is third and has the best score, so he would head the list if the
  // limit did not work.
  const ranked = await results({ locationScope: 'region' }, (bundle) => {
    scores(bundle)
    const [club] = bundle.countries
    club!.CoCode = '1399001'
    bundle.tournament!.ToCommitee = '1304001'
    for (const [index, entry] of bundle.entries.entries()) entry.EnCountry = index < 2 ? club!.CoId : 0
  })
  expect(ranked).toEqual(['1 HOME', '2 NEAR'])
})

test('prints the programme day by day, with each match counted once', async () => {
  // The party starts at 23:30 and lasts 90 minutes, so it ends at 01:00 on the next day but still
  // has to stand under Saturday. Clearing the times of the distances leaves the session's own
  // hours to be printed.
  const context = await createDocumentContext(db, { archers: 6 }, {}, (bundle) => {
    const [line] = [
      { SchTournament: 1, SchDay: '2026-05-16', SchStart: '23:30:00', SchDuration: 90, SchTitle: 'Party' },
    ]
    bundle.scheduler.push(rowOf(Scheduler, line!))
    for (const row of bundle.distance_info) Object.assign(row, { DiStart: ZERO_TIME, DiDuration: 0 })
    // Each number is one side of a match, so four rows in both tables make two matches; counting
    // rows would print four.
    const sides = [8, 9, 10, 11]
    bundle.finals = sides.map((FinMatchNo) => rowOf(Finals, { FinEvent: 'CLS1F', FinMatchNo, FinTournament: 1 }))
    const planned = { FSTournament: 1, FSEvent: 'CLS1F', FSScheduledDate: '2026-05-17', FSScheduledTime: '14:00:00' }
    bundle.fin_schedule = sides.map((FSMatchNo) =>
      rowOf(FinSchedule, { ...planned, FSMatchNo, FSTarget: `${FSMatchNo}` }),
    )
  })
  const texts = await read(buildSchedulerDocument(context), 'Saturday, 16 May 2026 · Orléans Stade des Trois Rivières')
  // Leaves out the day heading that was searched for and the last two texts of the document.
  expect(texts.slice(1, -2)).toEqual([
    ...['23:30-01:00', '01:30', 'Party'],
    ...['QUALIFICATION ROUNDS', 'Départ 1', '09:00-12:00', '03:00', 'Départ 1 (Stade des Trois Rivières)'],
    'Sunday, 17 May 2026 · Orléans Stade des Trois Rivières',
    ...['FINALS & ELIMINATION', '14:00', 'Round of 8', 'Individual · 2 matches', 'Targets 8–11'],
  ])
})

const [SATURDAY, SUNDAY] = ['2026-05-16', '2026-05-17']
// Each case gives the distances and the lines they should make. Two distances with the same start
// share one line, different starts get one each, and zero times print nothing. Where no day is
// given, that of the bundle's own row applies, the Saturday.
test.each<[string, Partial<DistanceInformationRow>[], string[]]>([
  [
    'on both days alike',
    [SATURDAY, SUNDAY].flatMap((DiDay) =>
      ['09:00:00', '11:00:00'].map((DiStart) => ({ DiDay, DiStart, DiDuration: 60 })),
    ),
    [`${SATURDAY} 09:00-10:00`, `${SATURDAY} 11:00-12:00`, `${SUNDAY} 09:00-10:00`, `${SUNDAY} 11:00-12:00`],
  ],
  ['together', [{ DiStart: '09:00:00' }, { DiStart: '09:00:00' }], [`${SATURDAY} 09:00`]],
  [
    'for as long as it takes',
    [{ DiStart: '09:00:00' }, { DiStart: '10:30:00' }],
    [`${SATURDAY} 09:00`, `${SATURDAY} 10:30`],
  ],
  ['nobody knows when', [{ DiStart: ZERO_TIME }, { DiStart: ZERO_TIME }], []],
])('prints when distances are shot: %s', async (_, distances, expected) => {
  const context = await createDocumentContext(db, { archers: 2 }, {}, (bundle) => {
    const [row] = bundle.distance_info
    // The first row serves as a pattern for all; distances count from 1, and ToNumDist has to
    // agree with how many there are.
    bundle.distance_info = distances.map((values, index) => ({ ...row!, ...values, DiDistance: index + 1 }))
    bundle.tournament!.ToNumDist = distances.length
    // Without this, the session's start could stand in for missing times, and the last case would
    // not come out empty.
    bundle.sessions[0]!.SesDtStart = ZERO_DATE_TIME
  })
  const events = buildQualificationSections(context).flatMap(({ events }) => events)
  expect(events.map(({ day, timeLabel }) => `${day} ${timeLabel}`)).toEqual(expected)
})

test('lists the archers of each club and of each session', async () => {
  const { tournament, labels } = await createDocumentContext(db, { archers: 10 })
  // Session 0 stands for all sessions, so the club list covers everybody.
  const context = {
    tournament: tournament!,
    sessions: await createRegistrationsStore(db).getRegistrations(1, { brief: true }),
    selectedSessionId: 0,
    labels,
  }
  const clubs = await read(buildRegistrationClubListDocument(context), "Arc Club d'Amboise")
  // Keeps club headings, names that begin with capitals, and targets such as 1A, and drops the
  // other cells. The first five show that archers follow their club by name, each with a target.
  expect(clubs.filter((text) => /^Arc Club|^[A-Z ]{3,} |^\d+[A-D]$/.test(text)).slice(0, 5)).toEqual([
    ...["Arc Club d'Amboise", 'BERTRAND Anaïs', '1A', 'DE LA TOUR Jérôme', '1B'],
  ])
  expect(clubs).toContain("Arc Club d'Angers")
  // No session has the number 7, so there are no tables and the note takes their place.
  const nobody = await read(buildRegistrationGreffeDocument({ ...context, selectedSessionId: 7 }))
  expect(nobody).toContain('No registrations found for the selected session.')
})

test('keeps all targets of a field on the page, however long the words are that stand on one of them', async () => {
  // Fifty targets make the columns narrow, and the long class name on one of them must not push
  // others off the page.
  const context = await createDocumentContext(db, { archers: 10 }, {}, ({ sessions, entries }) => {
    sessions[0]!.SesTar4Session = 50
    entries[0]!.EnClass = 'Veterans'
  })
  const numbers = Array.from({ length: 50 }, (_, index) => String(index + 1))
  // Order and other texts do not matter here, only that each number from 1 to 50 is drawn.
  expect(await read(buildFieldOfPlayDocument(context))).toEqual(expect.arrayContaining(numbers))
})

test('draws the field from the first target of the session, with the distances of the qualification', async () => {
  // Four targets from 21 on are 21 to 24, and the archers move up by 20 to stand on them. The
  // events get a distance of 18, which must not show up: the grid has to print the 70m of the
  // qualification.
  const context = await createDocumentContext(db, { archers: 10 }, {}, ({ sessions, qualifications, events }) => {
    Object.assign(sessions[0]!, { SesFirstTarget: 21, SesTar4Session: 4 })
    for (const row of qualifications) row.QuTarget += 20
    for (const event of events) event.EvDistance = '18'
  })
  const grid = await read(buildFieldOfPlayDocument(context), 'Target')
  expect(grid.slice(0, 10)).toEqual(['Target', '21', '22', '23', '24', 'Distance', '70m', 'Category', 'CL S1F W', '/'])
})
