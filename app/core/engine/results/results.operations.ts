/*
 * Declares the operations of the results store: for each of its methods named here, the route, the
 * right it needs, the refusal, and the shape of what it takes. Four of them read and three write.
 * The writing ones name the qualification lock and check their payload through one helper. Those
 * for cards and arrows also tell by keys which archer or distance they concern, and by partOf
 * which fields belong together when changes are compared. The descriptions state the rules of the
 * store for whoever calls it.
 */
import { badRequest } from '../../errors'
import { isRecord } from '../../records'
import { LOCK_BITS } from '../locks/lock-bits'
import { get, operationsOf, post } from '../operations/declare'
import { type Field, INTEGER, positive, record, type SchemaOf, TEXT, WAS } from '../operations/fields'
import { DISTANCES } from '../ranking/distances'
import type { ResultsStore } from './results.store'
import type { ArrowsChange, ScoreChange, TieBreakChange } from './score-change'

/**
 * Reading and writing ask for the same right; what sets the writing operations apart is the lock.
 */
const right = 'marwen.results'
/**
 * Named by the three writing operations alone, so the lists declare no lock.
 */
const locks = LOCK_BITS.qualification
/**
 * For the routes whose path has no other parameter. The list by session and distance brings its
 * own text, because three numbers can be wrong there.
 */
const refusal = 'Invalid tournamentId'

/**
 * Null is a value that may be sent, unlike a column that is left out, which stays as it is.
 */
const NUMBER_OR_NONE = { type: ['integer', 'null'] } as const
const ARROW = { type: 'string', description: 'As printed on the keypad, such as X, 9 or M' } as const
/**
 * The keys are places on the card and cannot be listed beforehand, so additionalProperties
 * describes the values instead. In the example, places 4 and 5 get a letter, place 6 is emptied,
 * and all other places stay untouched.
 */
const ARROWS = {
  type: 'object',
  description: 'Letters of arrows by their places on the card, from 1; an empty one takes the arrow back',
  additionalProperties: TEXT,
  example: { 4: 'K', 5: 'J', 6: '' },
} as const
/**
 * Shared by both kinds of card changes, whose senders tell in was which typed total they saw.
 */
const TYPED_TOTAL = { type: 'integer', description: 'A total that stands there without its distances' } as const
/**
 * Ends the description of set and stands in the middle of that of setArrowString, so it has to
 * remain a whole sentence.
 */
const CHANGED = 'Where something else stands by now, 409 `SCORE_CHANGED` tells it as `stored`.'

/** A record that says something. */
const payload = <Value extends object>(schema: SchemaOf<Value>): Field<Value> => ({
  ...record<Value>(schema),
  // Stands after the spread, since it has to replace the reading that record brings along.
  // Anything but a record, and a record without keys, is refused as a bad request. Whatever passes
  // is handed on unchanged: the schema describes the fields, but this function compares none of
  // them with it.
  read(given) {
    if (!isRecord(given) || !Object.keys(given).length) throw badRequest('Missing payload')
    return given as Value
  },
})

/**
 * The columns of one distance: for 3, QuD3Score to QuD3Status as numbers or null, and
 * QuD3Arrowstring as text. The set operation merges the results for all distances into one flat
 * list of properties, which works because the number in each name keeps the distances apart. Its
 * partOf relies on the same prefix and takes QuD3Score and QuD3Hits both as part of QuD3.
 */
const distanceColumns = (distance: number) => ({
  ...Object.fromEntries(
    ['Score', 'Hits', 'Gold', 'Xnine', 'Rank', 'Status'].map((column) => [`QuD${distance}${column}`, NUMBER_OR_NONE]),
  ),
  [`QuD${distance}Arrowstring`]: TEXT,
})

/** Each arrow says something by itself, the numbers of a distance only together. */
export const arrowsAlone = (field: string) => (field === 'arrows' ? field : undefined)

/** The scores of a competition's qualification. */
export const resultsOperations = operationsOf<ResultsStore>()({
  list: get('/results/#tournamentId', {
    summary: 'List the qualifications of a competition, with all their columns',
    refusal,
    right,
  }),

  listBySessionSerie: get('/results/#tournamentId/session/#session/serie/#serie', {
    summary: 'List the qualifications of a session, with one of their distances beside',
    refusal: 'Invalid tournamentId, session or serie',
    right,
  }),

  scores: get('/results/#tournamentId/scores', {
    summary: 'List the archers of a competition with their scores',
    refusal,
    right,
    takes: { session: positive({ description: 'Lists this session alone' }) },
    shared: true,
  }),

  tiedEvents: get('/results/#tournamentId/ties', {
    summary: 'List the events whose brackets wait for a tie to be settled',
    refusal,
    right,
  }),

  set: post('/results/#tournamentId', {
    summary: 'Write what was typed of an archer’s card, or the mark of an invalid result',
    description: `What is left out stays. The totals are the sums of the distances; one that was typed stands as long as no distance has a score. ${CHANGED}`,
    refusal,
    right,
    locks,
    keys: ['QuId'],
    kept: true,
    // A mark says why in its note.
    partOf: (column) => (/^Qu(IrmType|Notes)$/.test(column) ? 'QuIrmType' : /^QuD\d/.exec(column)?.[0]),
    takes: payload<ScoreChange>({
      required: ['QuId'],
      properties: {
        QuId: INTEGER,
        ...Object.fromEntries(
          ['QuSession', 'QuTarget', 'QuScore', 'QuHits', 'QuGold', 'QuXnine', 'QuSubClassRank', 'QuTie'].map(
            (column) => [column, NUMBER_OR_NONE],
          ),
        ),
        QuLetter: TEXT,
        QuTieBreak: TEXT,
        QuIrmType: { type: 'integer', enum: [0, 5, 10, 15, 20], description: 'None, DNF, DNS, DSQ or DQB' },
        QuNotes: { type: 'string', maxLength: 50 },
        ...Object.assign({}, ...DISTANCES.map(distanceColumns)),
        was: { ...WAS, properties: { typedTotal: TYPED_TOTAL } },
      },
    }),
  }),

  setArrowString: post('/results/#tournamentId/arrow-string', {
    summary: 'Write arrows of a distance, and score it by them',
    description: `With \`arrows\`, the others stay, and each is compared with the one that \`was\` there. ${CHANGED} \`arrowString\` replaces all arrows.`,
    refusal,
    right,
    locks,
    keys: ['QuId', 'serie'],
    kept: true,
    partOf: arrowsAlone,
    takes: payload<ArrowsChange>({
      required: ['QuId', 'serie'],
      properties: {
        QuId: INTEGER,
        serie: { type: 'integer', minimum: 1, maximum: 8, description: 'The distance' },
        arrows: ARROWS,
        arrowString: { type: 'string', description: 'One letter an arrow, a blank for one that is not entered' },
        was: {
          type: 'object',
          properties: {
            arrows: ARROWS,
            typedScore: { type: 'integer', description: 'A score that stands there without its arrows' },
            typedTotal: TYPED_TOTAL,
          },
        },
      },
    }),
  }),

  saveTieBreaks: post('/results/#tournamentId/tie-breaks', {
    summary: 'Write the tie-break values of tied archers, all or none',
    refusal,
    right,
    locks,
    takes: payload<TieBreakChange>({
      required: ['items'],
      properties: {
        items: {
          type: 'array',
          minItems: 1,
          items: {
            type: 'object',
            required: ['QuId'],
            properties: {
              QuId: INTEGER,
              tieBreak1: { ...NUMBER_OR_NONE, description: 'Golds' },
              tieBreak2: { ...NUMBER_OR_NONE, description: 'X or 9' },
              shootOffValue: { ...NUMBER_OR_NONE, description: 'Counts where no arrow is given' },
              soArrow1: ARROW,
              soArrow2: ARROW,
              soArrow3: ARROW,
              closest: { type: 'boolean', description: 'Whether the arrow was the closest to the centre' },
            },
          },
        },
        was: { ...WAS, properties: { items: { type: 'object', description: 'What stood there, by the id' } } },
      },
    }),
  }),
})
