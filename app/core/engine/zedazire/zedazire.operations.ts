/*
 * Declares the addresses under which phones read what is to be scored and write cards and matches,
 * each tied to the store method of the same name. Reads list their parameters one by one, while
 * writes take a single body built by ofCompetition. All of them ask for the same right. Each write
 * also names the lock that can close it: the qualification's, or the one that the locks function
 * picks from the body's teamEvent.
 */
import { recordOf } from '../../records'
import { ENTERED } from '../finals/entry-modes'
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, post } from '../operations/declare'
import { type Field, FLAG, INTEGER, positive, type SchemaOf, TEXT, text, whole } from '../operations/fields'
import { arrowsAlone } from '../results/results.operations'
import type { MatchScore, QualificationScore } from './score-requests'
import type { ZedazireStore } from './zedazire.store'

const right = 'marwen.zedazire'
/**
 * Used twice: as a parameter of the reads, and inside ofCompetition as both schema and reader of
 * the body's field. A change here reaches every operation.
 */
const tournamentId = positive('Invalid tournamentId')

const PRINTED = { type: 'array', items: TEXT, description: 'All arrows as printed on the keys, such as X, 9 or M' }
/**
 * Offered only for the sides of a match, beside PRINTED. A card takes PRINTED or PLACED instead,
 * so the two kinds of score don't share one form of arrows.
 */
const LETTERS = { ...TEXT, description: 'With a `mode`, a letter each and a blank where none is entered' }
/**
 * Lets a phone send a single arrow: { 4: 'J' } replaces the fourth and leaves the rest. The same
 * form serves in was, where { 4: 'A' } says which letter the sender saw at that place.
 */
const PLACED = {
  type: 'object',
  description: 'Letters of arrows by their places on the card, from 1; the others stay',
  additionalProperties: TEXT,
} as const
/**
 * Closes the descriptions of both score writes. Confirming a match compares who stood in it rather
 * than its score, and so has its own 409.
 */
const CHANGED = 'Where something else than in `was` stands by now, 409 `SCORE_CHANGED` tells it as `stored`.'

/** What concerns a competition, whose other fields the store reads by itself. */
const ofCompetition = <Value extends { tournamentId: number }>(
  properties: SchemaOf<Value>['properties'],
): Field<Value> => ({
  schema: {
    type: 'object',
    required: ['tournamentId'],
    properties: { tournamentId: tournamentId.schema, ...properties },
  },
  required: true,
  read(given) {
    const fields = recordOf(given)
    // The spread comes first so that the number just read replaces the raw tournamentId. The other
    // fields pass through as they were sent, and the cast to Value proves nothing about them: the
    // store must still turn a score that came as text into a number, or refuse it.
    return { ...fields, tournamentId: tournamentId.read(fields.tournamentId) } as Value
  },
})

/**
 * Names a match for the three writes that concern one. Its sides are numbered pairBase and
 * pairBase + 1, so 16 stands for sides 16 and 17.
 */
const DUEL = {
  teamEvent: { ...INTEGER, enum: [0, 1] },
  eventCode: TEXT,
  pairBase: { ...INTEGER, description: 'The even number of the match' },
}
/**
 * Gets the body before the store has read it, so teamEvent may still be text: both 1 and '1' lead
 * to the lock of team finals. Without a teamEvent, Number gives NaN and the individual lock
 * applies.
 */
const locks = ({ teamEvent }: { teamEvent?: unknown }) =>
  Number(teamEvent) === 1 ? LOCK_BITS.teamFinals : LOCK_BITS.individualFinals

/** The console of judges and scorers on their phones. */
export const zedazireOperations = operationsOf<ZedazireStore>()({
  live: get('/zedazire/live', {
    summary: 'Read what is still to be scored',
    right,
    takes: { tournamentId },
    shared: true,
  }),

  scoringContext: get('/zedazire/scoring-context', {
    summary: 'List targets, archers, score cards or matches to be scored',
    right,
    takes: {
      tournamentId,
      type: text({ enum: ['target', 'entry', 'qualification', 'match'], default: 'target' }),
      session: whole(),
      targetNo: text({ description: 'A target, or a place such as 10012B' }),
      entryCode: text(),
      division: text(),
      classCode: text(),
      search: text(),
      matchNo: whole(),
      teamEvent: whole(),
      eventCode: text(),
    },
  }),

  match: get('/zedazire/match', {
    summary: 'Read the bracket of a match, with all that is needed to score it',
    right,
    takes: { tournamentId, teamEvent: whole(), eventCode: text('Missing eventCode') },
  }),

  info: get('/zedazire/info', {
    summary: 'Read the organiser’s message to the phones',
    right,
    takes: { tournamentId },
  }),

  writeQualificationScore: post('/zedazire/qualification-score', {
    summary: 'Write a distance of an archer’s card',
    description: `What is left out stays. Arrows decide the score. ${CHANGED}`,
    namedInAddress: true,
    right,
    locks: LOCK_BITS.qualification,
    keys: ['tournamentId', 'qualificationId', 'distance'],
    apart: ['arrows', 'score'],
    partOf: arrowsAlone,
    kept: true,
    takes: ofCompetition<QualificationScore>({
      qualificationId: INTEGER,
      distance: { ...INTEGER, minimum: 1, maximum: 8 },
      arrows: { oneOf: [PRINTED, PLACED] },
      score: INTEGER,
      hits: INTEGER,
      gold: INTEGER,
      xnine: INTEGER,
      arrowString: TEXT,
      confirm: { ...FLAG, description: 'Marks the distance as confirmed' },
      was: {
        type: 'object',
        properties: {
          arrows: PLACED,
          score: INTEGER,
          gold: INTEGER,
          xnine: INTEGER,
          typedScore: { ...INTEGER, description: 'A score that stands there without its arrows' },
          typedTotal: { ...INTEGER, description: 'A total that stands there without its distances' },
        },
      },
    }),
  }),

  writeMatchScore: post('/zedazire/match-score', {
    summary: 'Enter a match, or correct it',
    description: `With a \`mode\`, the sides and \`was\` are those that brackets take. ${CHANGED}`,
    namedInAddress: true,
    right,
    locks,
    keys: ['tournamentId', 'teamEvent', 'eventCode', 'pairBase'],
    telling: ENTERED,
    kept: true,
    takes: ofCompetition<MatchScore>({
      ...DUEL,
      mode: { ...TEXT, enum: ['arrows', 'totals', 'result'] },
      sides: {
        type: 'array',
        items: {
          type: 'object',
          required: ['matchNo'],
          properties: {
            matchNo: INTEGER,
            setScore: INTEGER,
            score: INTEGER,
            arrowString: TEXT,
            arrows: { oneOf: [PRINTED, LETTERS] },
          },
        },
      },
      shootoffWinnerMatchNo: { ...INTEGER, description: 'Who has won the shoot-off of a tie' },
      confirm: { ...FLAG, description: 'Marks the match as confirmed, once somebody has won it' },
      was: { type: 'object' },
    }),
  }),

  confirmMatch: post('/zedazire/match-confirm', {
    summary: 'Mark a match as confirmed',
    namedInAddress: true,
    right,
    locks,
    keys: ['tournamentId', 'teamEvent', 'eventCode', 'pairBase', 'matchNo'],
    kept: true,
    takes: ofCompetition<Parameters<ZedazireStore['confirmMatch']>[0]>({
      ...DUEL,
      matchNo: { ...INTEGER, description: 'One side of it; without it, both' },
      sides: {
        type: 'array',
        items: {
          type: 'object',
          required: ['matchNo', 'athlete'],
          properties: { matchNo: INTEGER, athlete: INTEGER },
        },
        description: 'Who stood in it; where others do by now, 409 `MATCHES_REDRAWN`',
      },
    }),
  }),

  advancePhase: post('/zedazire/match-advance', {
    summary: 'Send the winner of a confirmed team match on',
    namedInAddress: true,
    right,
    locks,
    keys: ['tournamentId', 'teamEvent', 'eventCode', 'pairBase'],
    takes: ofCompetition<Parameters<ZedazireStore['advancePhase']>[0]>(DUEL),
  }),
})
