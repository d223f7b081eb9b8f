/*
 * Lists the printouts as plain data: an id, the group it appears in and the kinds of options it
 * offers. The entries are checked against CatalogEntry but keep their literal types, from which
 * PrintId is made. As printTitles is a Record of PrintId, a new entry without a title there does
 * not compile. Kinds of options are not fields of PrintOptions: "notice" happens to be both, while
 * "signFields" and "scoreCardLayout" exist only as kinds.
 */
import { BEURSAULT_TYPE } from '../engine/beursault/beursault'

/** What somebody chooses for a printout; a kind is one control or a few of them. */
export type OptionKind =
  | 'session'
  | 'sessionAll'
  | 'sessionRequired'
  | 'showEmpty'
  | 'notice'
  | 'anonymous'
  | 'backSource'
  | 'perPage'
  | 'coefficient'
  | 'signFields'
  | 'docFields'
  | 'targetText'
  | 'deviceGroup'
  | 'targetRange'
  | 'filled'
  | 'printMode'
  | 'distance'
  | 'scoreCardLayout'
  | 'team'
  | 'maxPlaces'
  | 'event'
  | 'phase'
  | 'day'
  | 'selectionCoeffs'

interface CatalogEntry {
  /**
   * Also the key of the title in printTitles and, where a document is read from the day, of its
   * entry in readers. Renaming it means changing these as well.
   */
  id: string
  /** When it is needed on the day. */
  group: 'lists' | 'qualification' | 'finals' | 'podium'
  /**
   * Empty where there is nothing to choose. It has to be readonly, since "as const" makes readonly
   * tuples of the lists below, and those do not fit a mutable array.
   */
  options: readonly OptionKind[]
  /** The only type of competition that has it. */
  tournamentType?: number
  /** Targets on a course have pegs in place of faces. */
  isOfFaces?: true
}

/** Every printout of the competition day, in the order in which its group lists it. */
export const PRINT_CATALOG = [
  { id: 'start-list', group: 'lists', options: ['session', 'showEmpty', 'notice'] },
  { id: 'by-category', group: 'lists', options: ['session', 'notice'] },
  { id: 'by-event', group: 'lists', options: ['notice'] },
  { id: 'registrations-alpha', group: 'lists', options: ['sessionAll'] },
  { id: 'registrations-club', group: 'lists', options: ['sessionAll'] },
  { id: 'statistics', group: 'lists', options: [] },
  { id: 'back-numbers', group: 'lists', options: ['backSource', 'session', 'perPage'] },
  { id: 'faces', group: 'lists', options: ['session', 'coefficient'], isOfFaces: true },
  { id: 'schedule', group: 'lists', options: [] },
  { id: 'calendar', group: 'lists', options: [] },
  { id: 'results-book', group: 'finals', options: ['notice', 'anonymous'] },
  { id: 'results-workbook', group: 'finals', options: [] },
  { id: 'sign', group: 'lists', options: ['signFields'] },
  { id: 'qr-document', group: 'lists', options: ['docFields'] },
  { id: 'device-target-qr', group: 'lists', options: ['targetText', 'deviceGroup'] },
  {
    id: 'beursault-scorecards',
    group: 'lists',
    options: ['sessionRequired', 'targetRange', 'filled'],
    tournamentType: BEURSAULT_TYPE,
  },
  {
    id: 'scorecards',
    group: 'qualification',
    options: ['sessionRequired', 'printMode', 'distance', 'scoreCardLayout'],
  },
  { id: 'qualification-results', group: 'qualification', options: ['sessionAll', 'notice', 'anonymous'] },
  { id: 'event-rankings', group: 'qualification', options: ['team', 'maxPlaces', 'notice', 'anonymous'] },
  { id: 'shootoff', group: 'qualification', options: ['team'] },
  { id: 'brackets', group: 'finals', options: ['team', 'event', 'anonymous'] },
  { id: 'match-cards', group: 'finals', options: ['team', 'event', 'phase', 'filled'] },
  { id: 'finals-schedule', group: 'finals', options: ['day', 'anonymous'] },
  { id: 'awards-script', group: 'finals', options: [] },
  { id: 'final-standings', group: 'podium', options: ['team', 'notice', 'anonymous'] },
  { id: 'medals', group: 'podium', options: ['notice', 'anonymous'] },
  { id: 'selection', group: 'podium', options: ['event', 'selectionCoeffs', 'notice', 'anonymous'] },
] as const satisfies readonly CatalogEntry[]

/**
 * A union of the literal ids. Declaring the list as CatalogEntry[] instead of using "satisfies"
 * would widen it to string, and missing titles would go unnoticed.
 */
export type PrintId = (typeof PRINT_CATALOG)[number]['id']
