/*
 * Turns a competition day and the chosen options into the data of each document, with one reader
 * for each id. The readers select events, archers and sessions and leave the reckoning to the
 * engine; the helpers above them narrow down the brackets. PrintedData is derived from what the
 * readers return, so a field that changes in a reader changes for the builders in documents.ts,
 * too. Readers leave out the tournament and the notice, which describePrintout adds.
 */
import { BEURSAULT_MAX_ARROWS, topZone } from '../engine/beursault/beursault'
import { finalistBackNumbers, targetBackNumbers } from '../engine/day/back-numbers'
import { beursaultCards } from '../engine/day/beursault-cards'
import { type BracketEvent, bracketMatches } from '../engine/day/bracket-matches'
import type { PrintedDay } from '../engine/day/day'
import { finalsSchedule } from '../engine/day/finals-days'
import { groupByCategory, groupByEvent } from '../engine/day/groups'
import { statistics } from '../engine/day/head-counts'
import { matchCards } from '../engine/day/match-cards'
import { medalTable } from '../engine/day/medals'
import { participantRows, sessionList } from '../engine/day/participants'
import { selectionRanking } from '../engine/day/selection-ranking'
import { eventRanking, finalStandings } from '../engine/day/standings'
import { startListBySession } from '../engine/day/start-list'
import { targetCodes } from '../engine/day/target-codes'
import { targetFaceOrder } from '../engine/day/target-faces'
import { tieGroups } from '../engine/day/ties'
import { descendantsOf } from '../engine/rules/classification-events'
import { isSameCode } from '../engine/rules/codes'
import type { Translate } from '../i18n/i18n'
import type { PrintOptions } from './print-options'

/**
 * Events with a parent do not stand on their own in rankings, standings and the selection.
 */
const mainEvents = (events: readonly BracketEvent[]) => events.filter(({ parent }) => !parent)
const eventsOf = ({ brackets }: PrintedDay, team: boolean) => brackets.filter((event) => event.team === team)

const startList = (day: PrintedDay, { session, showEmpty }: Pick<PrintOptions, 'session' | 'showEmpty'>) =>
  startListBySession(participantRows(day), { session, includeEmpty: showEmpty, sessions: sessionList(day) })

/** The events whose brackets are played: the chosen one and behind it those for its places, or all of them. */
function playedEvents(day: PrintedDay, { team, event: chosen }: Pick<PrintOptions, 'team' | 'event'>) {
  const events = eventsOf(day, team).filter(({ isPlayed }) => isPlayed)
  if (!chosen) return events
  // The filter for played events comes before this, so a chosen event that is not played gives an
  // empty list, not all events.
  const own = events.filter(({ code }) => isSameCode(code, chosen))
  const rows = events.map(({ detail }) => detail.event)
  // The set is searched by identity, so descendantsOf has to return the very rows it was given;
  // copies would never be found below.
  const below = new Set(own.flatMap(({ detail }) => descendantsOf(detail.event, rows)))
  // The chosen event leads, and the others keep the order of the brackets.
  return [...own, ...events.filter(({ detail }) => below.has(detail.event))]
}

const rankingsOf = (events: readonly BracketEvent[]) =>
  mainEvents(events).map(({ name, team, detail }) => ({ name, team, ranking: eventRanking(detail) }))
/**
 * Places after the finals, where rankingsOf gives those of the qualification: in
 * same-places.test.ts archer C is second there and third here.
 */
const standingsOf = (events: readonly BracketEvent[]) =>
  mainEvents(events).map(({ name, team, detail }) => ({ name, team, standings: finalStandings(detail) }))

/**
 * Returns a mere object, because "satisfies" only checks the readers against it. As an annotation
 * it would hide their fields, and PrintedData would lose them.
 */
type Read = (day: PrintedDay, options: PrintOptions, t: Translate) => object

/** What documents are made of, by the ids of the catalogue. */
export const readers = {
  'start-list': (day, options) => ({ showEmpty: options.showEmpty, sessions: startList(day, options) }),

  'by-category': (day, { session }) => ({
    groups: groupByCategory(
      participantRows(day).filter((archer) => !session || archer.session === session),
      day,
    ),
  }),

  'by-event': (day) => ({ groups: groupByEvent(participantRows(day), day) }),

  statistics: (day) => ({ sessions: sessionList(day), stats: statistics(participantRows(day), day) }),

  faces: (day, { session, coefficient }) => ({
    sessions: sessionList(day),
    order: targetFaceOrder(participantRows(day), day, { session, coefficient }),
  }),

  'back-numbers': (day, { backSource, session, perPage }, t) => ({
    items:
      backSource === 'qualification'
        ? targetBackNumbers(startList(day, { session, showEmpty: false }), t)
        : finalistBackNumbers(eventsOf(day, backSource === 'team')),
    perPage,
  }),

  'event-rankings': (day, { team, maxPlaces }) => ({ maxPlaces, events: rankingsOf(eventsOf(day, team)) }),

  // Events without a group of ties fall out at the end, so the list may be empty.
  shootoff: ({ brackets }, { team }) => ({
    events: brackets
      .filter((event) => event.team || !team)
      .map(({ name, team, detail }) => ({ name, team, groups: tieGroups(detail) }))
      .filter(({ groups }) => groups.length),
  }),

  brackets: (day, options) => ({
    events: playedEvents(day, options).map(({ name, detail }) => ({
      name,
      matches: bracketMatches(detail, day.fin_schedule),
    })),
  }),

  'match-cards': (day, options) => ({
    cards: matchCards(playedEvents(day, options), day.fin_schedule, options.phase),
    filled: options.filled,
  }),

  // Made of the options alone; the day is not read.
  sign: (_day, { signFirst, signSecond, signQr }) => ({ first: signFirst, second: signSecond, qr: signQr }),

  'qr-document': (_day, { docTitle, docSubject, docBody }) => ({ title: docTitle, subject: docSubject, body: docBody }),

  'device-target-qr': ({ tournament, sessions }, { targetText, deviceGroup }) => ({
    items: targetCodes(tournament.ToCode, sessions, { targets: targetText, group: deviceGroup }),
  }),

  'beursault-scorecards': (day, { session, from, to, filled }) => {
    const top = topZone(day.tournament)
    // Only the first distance counts for the number of arrows.
    const plan = day.distance_info.find(({ DiDistance }) => DiDistance === 1)
    // Elsewhere session 0 means all of them, but these cards are for a single one, so 0 becomes
    // session 1. The same top goes to the cards and to the document.
    const cards = beursaultCards(participantRows(day), day, { session: session || 1, from, to, top })
    // Ends times arrows, so 10 ends of 5 give 50. Without such a distance, or with a product of 0,
    // the maximum applies.
    return { cards, top, arrows: (plan && plan.DiEnds * plan.DiArrows) || BEURSAULT_MAX_ARROWS, filled }
  },

  'finals-schedule': ({ brackets, fin_schedule, fin_warmup }, { day }) => ({
    days: finalsSchedule(brackets, fin_schedule, { warmups: fin_warmup, day }),
  }),

  'final-standings': (day, { team }) => ({ events: standingsOf(eventsOf(day, team)) }),

  medals: ({ brackets }) => ({ medals: medalTable(brackets) }),

  // Individual events only. The coefficients are returned beside the rows, so that the document
  // has the very ones its rows were reckoned with.
  selection: (day, { event: chosen, coefQual: qual, coefArrow: arrow, coefRank: rank }) => ({
    coeffs: { qual, arrow, rank },
    events: mainEvents(eventsOf(day, false))
      .filter(({ code }) => !chosen || isSameCode(code, chosen))
      .map(({ name, detail }) => ({ name, rows: selectionRanking(detail, { qual, arrow, rank }) })),
  }),

  /** In the order of the book; each is a document of its own, too. */
  'results-book': ({ brackets }) => ({
    medals: medalTable(brackets),
    standings: standingsOf(brackets),
    rankings: rankingsOf(brackets),
  }),
} satisfies Record<string, Read>

/**
 * The part that describePrintout supplies for every document; a reader that returned a field of
 * the same name would override it.
 */
interface Heading {
  tournament: PrintedDay['tournament']
  /** Stands below the title; empty for none. */
  notice: string
}

/** What each document is made of. */
export type PrintedData = {
  /**
   * For "medals" this is the heading and the medals, with the type taken from the reader itself.
   */
  [Id in keyof typeof readers]: Heading & ReturnType<(typeof readers)[Id]>
}
