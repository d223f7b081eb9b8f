/*
 * Declares the operations around the brackets: the settings, the schedule and the swap of
 * opponents for archers, and the line-ups of teams. Each declaration ties a path to the right it
 * asks for and to the shape of what it takes, and the store given as type argument does the work
 * under names such as `saveSettings` and `swap`. Operations that write also name a lock: settings
 * and schedule that of the tournament's data, a swap that of the individual finals, a substitution
 * that of the team finals. Rules that depend on the state of a bracket, such as refusing a swap
 * once a match has begun, are kept by the stores.
 */
import { isRecord } from '../../../records'
import { LOCK_BITS } from '../../locks/lock-bits'
import { get, operationsOf, post, put } from '../../operations/declare'
import { FLAG, INTEGER, items, kind, positive, record, TEXT, text, WAS, whole } from '../../operations/fields'
import type { FinalsSetupStore } from './finals-setup.store'
import type { LineupsStore } from './lineups.store'
import type { ScheduleChange, Warmup } from './match-schedule'
import type { SettingsChange } from './match-settings'

const right = 'marwen.finals'

/**
 * Nothing is required, so a part can be sent alone: `{ fin: { ends: 4 } }` changes the ends and
 * leaves the arrows as they were.
 */
const FORMAT = { type: 'object', properties: { ends: INTEGER, arrows: INTEGER, so: INTEGER } } as const
/**
 * One row stands for one side, so moving a whole match takes two rows, such as 16 and 17. A field
 * left out keeps its value, while an empty `date` and `time` take the side off the schedule. `was`
 * holds what the sender last saw; where something else stands by now, the change is refused.
 */
const SCHEDULE_ROW = {
  type: 'object',
  required: ['matchNo'],
  properties: {
    matchNo: { ...INTEGER, description: 'One side of a match' },
    target: TEXT,
    letter: TEXT,
    date: { ...TEXT, format: 'date' },
    time: { ...TEXT, example: '14:30' },
    len: { ...INTEGER, description: 'In minutes' },
    was: WAS,
  },
} as const
const WARMUP = {
  type: 'object',
  properties: {
    day: { ...TEXT, format: 'date', description: 'Of the matches that it precedes' },
    matchTime: { ...TEXT, description: 'Of the first of them' },
    time: TEXT,
    duration: INTEGER,
    targets: TEXT,
    options: TEXT,
  },
}

/**
 * Entries that are no records are dropped without an error, and the fields of the others are not
 * checked here: hence `Partial`, and the store has to cope with gaps. An empty list is not the
 * same as none: it removes every warm-up of the event.
 */
const list = kind({ type: 'array', items: WARMUP }, (given): Partial<Warmup>[] | undefined =>
  Array.isArray(given) ? given.filter(isRecord) : undefined,
)

/** What the organiser sets around the brackets of archers. */
export const finalsSetupOperations = operationsOf<FinalsSetupStore>()({
  settings: get('/tournaments/#tournamentId/brackets/:code/settings', {
    summary: 'Read how the matches of an event are shot',
    right,
  }),

  saveSettings: put('/tournaments/#tournamentId/brackets/:code/settings', {
    summary: 'Change how the matches of an event are shot',
    description: 'What is left out stays as it is. Its classification events follow.',
    right,
    locks: LOCK_BITS.tournamentData,
    keys: [],
    takes: record<SettingsChange>({
      properties: {
        matchMode: { ...INTEGER, enum: [0, 1], description: '0 where the total counts, 1 for sets' },
        elim: FORMAT,
        fin: FORMAT,
        phases: {
          type: 'array',
          items: {
            type: 'object',
            properties: { phase: INTEGER, elim: FLAG, twoPerTarget: FLAG, twoMatches: FLAG },
          },
        },
        team: {
          type: 'object',
          properties: { creationMode: INTEGER, partial: FLAG, multiTeam: FLAG, multiTeamNo: INTEGER },
        },
        was: WAS,
      },
    }),
  }),

  schedule: get('/tournaments/#tournamentId/brackets/:code/schedule', {
    summary: 'Read the targets and times of the matches of an event, with their warm-ups',
    right,
  }),

  saveSchedule: put('/tournaments/#tournamentId/brackets/:code/schedule', {
    summary: 'Set the targets and times of matches',
    description: 'Sides that are left out stay as they are. The warm-ups of a round move along with it.',
    right,
    locks: LOCK_BITS.tournamentData,
    takes: {
      rows: items<ScheduleChange>(SCHEDULE_ROW),
      warmups: list({ description: 'All of the event; without them, those that stand stay' }),
    },
  }),

  swap: post('/tournaments/#tournamentId/brackets/:code/swap/#matchNo', {
    summary: 'Let the opponents of a match change places before it is shot',
    right,
    locks: LOCK_BITS.individualFinals,
    keys: [],
    takes: { first: whole({ description: 'Who stands first then; whoever stood second where it is left out' }) },
  }),
})

/** The line-ups of teams. */
export const lineupOperations = operationsOf<LineupsStore>()({
  lineup: get('/tournaments/#tournamentId/team-brackets/:code/lineup/#teamKey', {
    summary: 'Read who shoots for a team, and who may come in',
    right,
  }),

  substitute: post('/tournaments/#tournamentId/team-brackets/:code/lineup/#teamKey', {
    summary: "Let an archer take another's place in a team",
    right,
    locks: LOCK_BITS.teamFinals,
    takes: {
      out: positive('Who leaves the team?'),
      in: positive('Who comes in?'),
      at: text({ description: 'From when on: a day and a time; now where it is left out' }),
    },
  }),
})
