/*
 * Declares the operations on races: path, required right, locks and accepted fields for each,
 * typed against RunArcheryStore, whose methods have the same names. Fields that recur are built
 * once at the top and shared. Operations that can discard results take a results count, while
 * those that edit single values take was, the former values the edit rests on. Paths narrow from
 * competition to event, phase, athlete and lap. Reading operations carry no locks; each writing
 * one does.
 */
import { integer as numberIn } from '../../numbers'
import { isRecord } from '../../records'
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, post, put } from '../operations/declare'
import { flag, integer, kind, record, text, texts, was, whole } from '../operations/fields'
import { LAP_COLUMNS, RACE_COLUMNS } from './race-columns'
import type { AthleteSave, LapChange } from './races.store'
import type { RunArcheryStore } from './run-archery.store'
import type { EntryChange } from './starts.store'

/**
 * Reading and writing ask for the same right, so whoever may see a race here may also change it
 * unless a lock applies.
 */
const right = 'marwen.results'
const refusal = 'Invalid id'
/**
 * Races are held by the lock bit of the qualification in all their phases, so a locked
 * qualification also covers edits to semi-finals and finals.
 */
const locks = LOCK_BITS.qualification

/**
 * Shared by entering, setting up phases, drawing starts and sending on. The caller states how many
 * results he knows will be lost: if advancing would drop one result, 0 is refused with
 * stored.results 1, and repeating the call with 1 goes through.
 */
const results = whole({
  description:
    'How many results are known to go or to be rewritten. Where there are more: 409 `RESULTS_ENTERED`, with `stored.results`',
})
/**
 * Only a record is accepted; anything else becomes undefined. A missing number falls back to 0, so
 * { lap: 2 } turns into lap 2 with id 0, which leaves that lap without a runner. Whether the id
 * belongs to the team is decided in the store, not here.
 */
const runner = kind(
  {
    type: 'object',
    description: 'Who runs a lap of a relay; nobody with the id 0',
    properties: { lap: { type: 'integer' }, id: { type: 'integer' } },
  },
  (given) => (isRecord(given) ? { lap: numberIn(given.lap) ?? 0, id: numberIn(given.id) ?? 0 } : undefined),
)
/**
 * Times stay text at this point, so that plain seconds and minutes with seconds can share one
 * field: 6:22.1 is 6 × 60 + 22.1, the same as 382.1.
 */
const seconds = (description: string) => text({ description, examples: ['382.1', '6:22.1'] })

/** Races with bows: who starts when, how they run and shoot, and who goes on. */
export const runArcheryOperations = operationsOf<RunArcheryStore>()({
  overview: get('/tournaments/#tournamentId/run-archery', {
    summary: 'List the races of a competition, with their formats and phases',
    refusal,
    right,
  }),

  setParticipants: put('/tournaments/#tournamentId/run-archery/#team/:event/participants', {
    summary: 'Enter athletes or teams in a race, or withdraw them from all its phases',
    refusal,
    right,
    locks,
    takes: {
      keys: texts({ description: 'As the start list names them' }),
      isIn: flag({ description: 'Whether they race; true where nothing is given' }),
      results,
    },
  }),

  configurePhases: put('/tournaments/#tournamentId/run-archery/#team/:event/phases', {
    summary: 'Set up the places of the semi-finals and finals',
    description: 'Whatever was run in them goes.',
    refusal,
    right,
    locks,
    takes: {
      firstPhase: whole({ enum: [0, 1, 2], description: '2 semi-finals, 1 finals, 0 neither' }),
      semi: whole({ enum: [0, 20, 30] }),
      final: whole({ enum: [0, 10, 20] }),
      results,
    },
  }),

  participants: get('/tournaments/#tournamentId/run-archery/#team/:event/#phase/start', {
    summary: 'Read the start list of a phase; in the qualification, with all who may enter it',
    refusal,
    right,
  }),

  drawStart: post('/tournaments/#tournamentId/run-archery/#team/:event/#phase/start', {
    summary: 'Give everybody of a phase a start, in the qualification by lot',
    refusal,
    right,
    locks,
    keys: [],
    takes: {
      start: text({ description: 'The first start, "2026-05-16 09:00:00"' }),
      mode: text({ enum: ['interval', 'mass'] }),
      interval: text({ description: 'Seconds between two athletes' }),
      groupSize: text(),
      groupGap: text({ description: 'Minutes behind a group' }),
      longGap: text({ description: 'Minutes behind every second group' }),
      targets: text(),
      keepOrder: flag({ description: 'Keeps the order of the former starts' }),
      order: texts({ description: 'Those whose lots are drawn already, as the start list names them; others follow' }),
      results,
    },
  }),

  updateEntry: put('/tournaments/#tournamentId/run-archery/#team/:event/#phase/entries/:key', {
    summary: 'Change what somebody starts with',
    refusal,
    right,
    locks,
    keys: [],
    kept: true,
    takes: {
      bib: text({ maxLength: 10 }),
      group: integer(),
      target: integer(),
      startAt: text({ description: 'A local date and time; an empty text clears the start' }),
      runner: runner(),
      keepFinish: flag({ description: 'The time at the line was measured: the running time follows the start' }),
      was: was<EntryChange>(),
    },
  }),

  race: get('/tournaments/#tournamentId/run-archery/#team/:event/#phase/race', {
    summary: 'Read the times, shoots and ranks of a phase',
    refusal,
    right,
  }),

  saveAthlete: put('/tournaments/#tournamentId/run-archery/#team/:event/#phase/race/:key', {
    summary: 'Enter how a race ended for somebody',
    refusal,
    right,
    locks,
    keys: [],
    kept: true,
    // A time at the line rests on the start.
    partOf: (field) => (field === 'startAt' ? RACE_COLUMNS.finish : (RACE_COLUMNS[field] ?? field)),
    takes: {
      finish: text({ description: 'The clock at the line, "09:11:52.4"' }),
      running: seconds('The time from start to line'),
      plus: seconds('Added by the referees'),
      minus: seconds('Deducted by the referees'),
      irm: whole({ enum: [0, 7, 10, 15], description: '7 did not finish, 10 did not start, 15 disqualified' }),
      bib: text({ maxLength: 10 }),
      note: text({ maxLength: 300 }),
      was: was<NonNullable<AthleteSave['was']>>(),
    },
  }),

  saveLap: put('/tournaments/#tournamentId/run-archery/#team/:event/#phase/race/:key/laps/#lap', {
    summary: 'Enter a lap and the shoot behind it',
    refusal,
    right,
    locks,
    keys: [],
    kept: true,
    // Translates a field into the column it is stored in; a field without an entry in LAP_COLUMNS
    // stands for itself. Unlike saveAthlete, no field here has to count as part of another one.
    partOf: (field) => LAP_COLUMNS[field] ?? field,
    takes: {
      arrows: integer({ description: 'Shot' }),
      hits: integer({ description: 'Spots hit' }),
      loopsDone: integer({ description: 'Penalty loops run' }),
      lapTime: seconds('The lap'),
      was: was<LapChange>(),
    },
  }),

  importTimes: post('/tournaments/#tournamentId/run-archery/#team/:event/#phase/times', {
    summary: 'Take the times over from a timing sheet',
    refusal,
    right,
    locks,
    keys: [],
    takes: {
      text: text({ description: 'A line an athlete: bib, time and laps, parted by tabs or semicolons' }),
      wearers: record<Record<string, string>>({ description: 'Who wore each bib then, as the start list names them' }),
      was: was<{ times: Record<string, number> }>('The running time of each bib, in seconds'),
    },
  }),

  advance: post('/tournaments/#tournamentId/run-archery/#team/:event/#phase/advance', {
    summary: 'Send the best of a phase on to the next one',
    refusal,
    right,
    locks,
    keys: [],
    takes: {
      results,
      order: texts({
        description: 'Who takes the places of the next phase, as the start list names them; else the best',
      }),
    },
  }),
})
