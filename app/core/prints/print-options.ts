import type { Day } from '../days'
import type { CardChoice } from '../engine/day/match-cards'

/** Which sheets score cards are for: whole cards, cards to fill in later, or what goes onto such cards. */
export type PrintMode = 'complete' | 'template' | 'data'

/** What a printout starts with; each reads what belongs to it. */
export const PRINT_DEFAULTS = {
  /** 0 for all, or for the first one where a printout takes only one. */
  session: 0,
  /** Stands below the title. */
  notice: '',
  /** Whether whoever opposes the publication of results has no name there. */
  anonymous: false,
  /** Whether targets without archers are listed, too. */
  showEmpty: false,
  /** Whether the printout is about the events of teams. */
  team: false,
  /** The code of an event; empty for all. */
  event: '',
  phase: 'next' as CardChoice,
  /** Whether arrows that are scored already are printed. */
  filled: false,
  /** 0 for everybody. */
  maxPlaces: 0,
  /** Empty for all. */
  day: '' as Day,

  backSource: 'qualification' as 'qualification' | 'individual' | 'team',
  perPage: 2 as 1 | 2,
  /** How many faces each archer uses up. */
  coefficient: 1,

  /** How much each place counts in the selection. */
  coefQual: 0.4,
  coefArrow: 0.2,
  coefRank: 0.4,

  signFirst: '',
  signSecond: '',
  signQr: '',
  docTitle: '',
  docSubject: '',
  docBody: '',

  /** Targets and ranges of them, "1-20, 25"; empty for all. */
  targetText: '',
  /** A group of scoring devices, by its letter; empty for none. */
  deviceGroup: '',
  /** The targets from one to another; 0 leaves an end open. */
  from: 0,
  to: 0,

  printMode: 'complete' as PrintMode,
  /** 0 for all. */
  distance: 0,
  scLayout: 'auto' as 'auto' | 'horizontal',
  scHeader: 'page' as 'page' | 'card' | 'cardLogos' | 'none',
  scFlags: true,
  scBarcode: true,
  scQr: true,
}
export type PrintOptions = typeof PRINT_DEFAULTS
