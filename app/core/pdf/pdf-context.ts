import type { CountriesRow, EntriesRow, QualificationsRow } from '../db/schema'
import { isQualification } from '../engine/day/participants'
import { shotDistances } from '../engine/ranking/distances'
import { withSettledRanks } from '../engine/ranking/settled-ranks'
import { anonymized } from '../engine/registrations/entry-privacy'
import { decodeModuleParam } from '../engine/settings/module-params'
import type { PageSettings } from '../engine/settings/settings'
import type { I18n } from '../i18n/i18n'
import { positive } from '../numbers'
import type { PrintMode } from '../prints/print-options'
import type { TournamentRepository } from '../repositories/contracts'
import { documentLabels } from './labels'
import type { Branding, ClubBadges } from './pictures'

export type TournamentBundle = Awaited<ReturnType<TournamentRepository['getTournamentBundle']>>

export interface ScoreCardOptions {
  printMode?: PrintMode
  /** The competition at the top of each page, or of each card; where neither is said, the kind of card decides. */
  pageHeader?: boolean
  headerChoice?: 'page' | 'card' | 'cardLogos' | 'none'
  cardHeader?: boolean
  logos?: boolean
  /** The badges of the clubs. */
  flags?: boolean
  barcode?: boolean
  qrCode?: boolean
  /** Four cards side by side rather than two by two. */
  horizontal?: boolean
  /** Field and 3D cards; the competition's own kind where it is left out. */
  field?: boolean
  /** The distances to print; all of them where it is left out. */
  distances?: number[]
}

export interface PdfOptions extends ScoreCardOptions {
  /** The selected competition where it is left out. */
  tournamentId?: number
  sessionId?: number | 'all'
  allSessions?: boolean
  /** Replaces the names of those who oppose the publication of results. */
  anonymize?: boolean
  locationScope?: 'none' | 'region' | 'department'
  notice?: string
  /** Of the field plan: planned by the system or by hand, for one session or all. */
  sourceMode?: 'auto' | 'custom'
  sessionScope?: 'single' | 'all'
}

interface ContextServices {
  i18n: Pick<I18n, 't' | 'getLocale'>
  settings: PageSettings
}

/** An archer with score and place, and the names of the club. */
export type ArcherRow = EntriesRow &
  QualificationsRow &
  Pick<CountriesRow, 'CoCode' | 'CoName'> & {
    CoShortName: string
    /** The place in the qualification once a bracket is drawn from it, else 0. */
    settledRank: number
  }

/** How the competition's scoring devices are reached. */
function scorekeeperOf({ modules_parameters }: TournamentBundle) {
  const parameter = (name: string) =>
    decodeModuleParam(
      modules_parameters.find(({ MpModule, MpParameter }) => MpModule === 'ISK-NG' && MpParameter === name)?.MpValue,
    )
  return {
    serverUrl: String(parameter('ServerUrl') || ''),
    pin: String(parameter('ServerUrlPin') || ''),
    force: Boolean(Number(parameter('ForceQRCodeScanning'))),
    mode: String(parameter('Mode') || ''),
  }
}

function clubNames(club: CountriesRow | undefined) {
  if (!club) return { CoCode: '', CoName: '', CoShortName: '' }
  const { CoCode, CoName, CoNameComplete } = club
  return { CoCode, CoName: CoNameComplete || CoName || CoCode, CoShortName: CoName || CoNameComplete || CoCode }
}

/**
 * What the documents of a competition are made of: its rows as they are stored, the chosen session, and the words in the
 * language of the page.
 */
export function buildPdfContextFromBundle(
  bundle: TournamentBundle,
  options: PdfOptions & { optedOutEntryIds?: ReadonlySet<number> },
  { i18n, settings }: ContextServices,
) {
  const sessions = bundle.sessions.filter(isQualification)
  const entries = options.anonymize ? anonymized(bundle.entries, options.optedOutEntryIds ?? new Set()) : bundle.entries
  const selectedSessionId = positive(options.sessionId, sessions[0]?.SesOrder, bundle.qualifications[0]?.QuSession) ?? 1

  return {
    tournament: bundle.tournament,
    sessions,
    entries,
    qualifications: bundle.qualifications,
    selectedSessionId,
    selectedSession: sessions.find(({ SesOrder }) => SesOrder === selectedSessionId),
    allSessions: options.allSessions === true,
    distanceInfo: shotDistances(bundle.distance_info, bundle.tournament?.ToNumDist ?? 0, bundle.qualifications),
    scheduler: bundle.scheduler,
    eventClass: bundle.event_class,
    events: bundle.events,
    targetFaces: bundle.target_faces,
    tournamentDistances: bundle.tournament_distances,
    finals: bundle.finals,
    teamFinals: bundle.team_finals,
    grids: bundle.grids,
    finSchedule: bundle.fin_schedule,
    scorekeeper: scorekeeperOf(bundle),
    preferences: settings,
    pdfOptions: options,
    locale: i18n.getLocale(),
    t: i18n.t,
    labels: documentLabels(i18n.t),
    /** Every archer of the competition, session by session. */
    archers: withSettledRanks(
      mergeEntriesAndQualifications(entries, bundle.qualifications, bundle.countries),
      bundle.settled_ranks,
    ),
    /** Only score cards show them. */
    branding: undefined as Branding | undefined,
    clubBadges: {} as ClubBadges,
  }
}
export type PdfContext = ReturnType<typeof buildPdfContextFromBundle>

function mergeEntriesAndQualifications(
  entries: readonly EntriesRow[],
  qualifications: readonly QualificationsRow[],
  countries: readonly CountriesRow[],
) {
  const shot = new Map(qualifications.map((row) => [row.QuId, row]))
  const clubs = new Map(countries.map((row) => [row.CoId, row]))
  return entries.flatMap((entry) => {
    const qualification = shot.get(entry.EnId)
    // Spread out, so many columns would take a hundred times as long.
    return qualification ? [Object.assign({}, entry, qualification, clubNames(clubs.get(entry.EnCountry)))] : []
  })
}
