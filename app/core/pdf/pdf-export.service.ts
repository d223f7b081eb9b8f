/*
 * Turns stored competition data, or a description that a caller brings, into a PDF and shows it in
 * a window or hands it over as a download. The exports all go through `present`, which opens the
 * output first, then has the document described, drawn and shown. Reports and registration lists
 * read their rows through `saveService.stored`, while league standings and target plans come
 * complete from the caller. One engine serves the whole service, so its documents are drawn one
 * after the other. The builders are loaded on first use.
 */
import { codedError } from '../errors'
import type { I18n } from '../i18n/i18n'
import { positive } from '../numbers'
import type { Repositories } from '../repositories/contracts'
import type { EntryPrivacyService } from '../services/entry-privacy.service'
import type { SaveService } from '../services/save.service'
import { type SessionService, selectedTournamentOf } from '../services/session.service'
import type { SettingsService } from '../services/settings.service'
import type { registrationLists, reports } from './builders'
import type { DocumentDescription } from './description'
import { type DocumentOutput, openOutput } from './document-output'
import type { LeagueStandings } from './documents/league-standings'
import type { TargetPlanRequest } from './documents/target-plan'
import { type DocumentLabels, documentLabels } from './labels'
import type { Drawable } from './library/pdf-worker'
import type { PdfOptions } from './pdf-context'
import { createPdfEngine, type PdfEngine } from './pdf-engine'
import type { PictureSources } from './score-card-context'

/** How a document reached the user, and under which name. */
export interface ShownDocument {
  /**
   * "open" where a window shows the document, "download" where none could be opened.
   */
  mode: DocumentOutput['mode']
  filename: string
}

/**
 * Each `Pick` names just the methods called here, so a caller can pass a much smaller object than
 * the full service.
 */
interface Collaborators extends PictureSources {
  tournamentService: Pick<Repositories['tournament'], 'getTournamentBundle' | 'getTournamentById' | 'getTournamentLogo'>
  registrationService: Pick<Repositories['registration'], 'getRegistrations'>
  entryPrivacyService: EntryPrivacyService
  saveService: Pick<SaveService, 'stored'>
  sessionService: Pick<SessionService, 'load'>
  settingsService: Pick<SettingsService, 'getSettings'>
  i18n: Pick<I18n, 't' | 'getLocale'>
  /**
   * Where it is left out, the service makes one of its own and keeps it for all its documents.
   */
  engine?: PdfEngine
}

/** A name that every system takes: "Tir à l'arc" gives "tir-a-l-arc". */
function slug(text: string) {
  // NFD splits "é" into "e" and an accent, and the accent is dropped. Otherwise the accented
  // letter would count as a gap, and "Compétition" would give "comp-tition". A name without any
  // Latin letter or digit, or an empty one, finds no match below and takes the fixed word.
  const plain = text.normalize('NFD').replaceAll(/[\u0300-\u036f]/g, '')
  return (
    plain
      .toLowerCase()
      .match(/[a-z0-9]+/g)
      ?.join('-') ?? 'marwen'
  )
}

/** "tir-a-l-arc-field-of-play-session-2.pdf" */
export const documentName = (name: string, kind: string, session = 0) =>
  `${slug(name)}-${kind}${session > 0 ? `-session-${session}` : ''}.pdf`

/** Few of those who open a screen print from it. */
const loadBuilders = () => import('./builders')

/** Makes documents as PDF and shows them. Each operation is called while a click is handled. */
export function createPdfExportService({
  tournamentService,
  clubBadges,
  registrationService,
  entryPrivacyService,
  saveService,
  sessionService,
  settingsService,
  i18n,
  engine = createPdfEngine(),
}: Collaborators) {
  async function draw(document: Drawable, onProgress?: (done: number) => void) {
    const { withReadImages } = await loadBuilders()
    // Score cards go to the worker as their bare context and are described there. Any other
    // document is complete except for its images, which are read here before the worker gets it.
    return engine.draw('scoreCards' in document ? document : await withReadImages(document), onProgress)
  }

  /** Opens the document's window at once, and closes it again when there is no document to show in it. */
  async function present<Described extends { description: Drawable; filename: string }>(
    title: string,
    describe: () => Promise<Described>,
  ): Promise<Omit<Described, 'description'> & ShownDocument> {
    // This has to stay ahead of the first `await`: browsers tie the right to open a window to the
    // click, and reading and drawing can outlast it.
    const output = openOutput(title, i18n)
    try {
      // The worker starts while `describe` is still reading. The empty `catch` only keeps a failed
      // start from being reported as unhandled; `draw` asks for the engine again and either meets
      // the same error or gets a new worker.
      engine.ensurePdfEngine().catch(() => {})
      // Whatever else `describe` returns, such as `withoutCard`, passes through to the caller. The
      // description stays behind.
      const { description, ...described } = await describe()
      const bytes = await draw(description, output.progress)
      output.show({ name: described.filename, bytes })
      return { ...described, mode: output.mode }
    } catch (error) {
      // Reached when describing, drawing or showing fails. The caller still gets the error, since
      // closing the window tells the user nothing.
      output.close()
      throw error
    }
  }

  async function resolveTournament({ tournamentId }: PdfOptions) {
    // An id of 0 counts as left out, so the selected competition takes its place.
    const id = tournamentId || selectedTournamentOf(await sessionService.load())
    if (!id) throw codedError('NO_TOURNAMENT', 'pdf.errors.noTournament')
    return id
  }

  async function reportContext(options: PdfOptions) {
    const { buildPdfContextFromBundle } = await loadBuilders()
    const id = await resolveTournament(options)
    // Who opted out is read only for an anonymized document, since the names are left as they are
    // otherwise.
    const [bundle, optedOutEntryIds] = await saveService.stored(() =>
      Promise.all([
        tournamentService.getTournamentBundle(id),
        options.anonymize ? entryPrivacyService.getOptedOutEntryIds(id) : undefined,
      ]),
    )
    // Settings are read anew for each document, so a change applies from the next export on.
    const services = { i18n, settings: settingsService.getSettings() }
    return buildPdfContextFromBundle(bundle, { ...options, optedOutEntryIds }, services)
  }

  /** Shows what is stored of a competition. `kind` stands in the file's name. */
  const exportReport =
    (kind: keyof typeof reports, title: keyof DocumentLabels) =>
    (options: PdfOptions = {}) =>
      present(documentLabels(i18n.t)[title], async () => {
        const { reports } = await loadBuilders()
        const context = await reportContext(options)
        // Only the field plan bears its session in its name, as in "-session-2"; 0 leaves that
        // part out. The context has already put a session where the options named none.
        const session = kind === 'field-of-play' ? context.selectedSessionId : 0
        return {
          description: reports[kind](context),
          filename: documentName(context.tournament?.ToName ?? '', kind, session),
        }
      })

  /** Shows who is registered, in one session or in all of them. */
  const exportList =
    (kind: keyof typeof registrationLists, title: keyof DocumentLabels) =>
    (options: Pick<PdfOptions, 'tournamentId' | 'sessionId' | 'allSessions'> = {}) =>
      present(documentLabels(i18n.t)[title], async () => {
        const { registrationLists } = await loadBuilders()
        const id = await resolveTournament(options)
        const [tournament, sessions] = await saveService.stored(() =>
          Promise.all([
            tournamentService.getTournamentById(id),
            registrationService.getRegistrations(id, { brief: true }),
          ]),
        )
        // 0 stands for all sessions. `allSessions` wins over a given `sessionId`, and where
        // neither is given the list covers all of them too. The file's name then mentions no
        // session.
        const selectedSessionId = options.allSessions ? 0 : (positive(options.sessionId) ?? 0)
        return {
          description: registrationLists[kind]({
            tournament,
            sessions,
            selectedSessionId,
            labels: documentLabels(i18n.t),
          }),
          filename: documentName(tournament?.ToName ?? '', kind, selectedSessionId),
        }
      })

  return {
    /** The cards of a session; its answer names the archers who have none. */
    exportScoreCards: (options: PdfOptions = {}) =>
      present(i18n.t('pdf.scorecards.title', 'Score cards'), async () => {
        const { archersWithoutCard, scoreCardContext } = await loadBuilders()
        // Builds on the same context as the reports and adds the pictures, for which it gets their
        // two sources.
        const context = await scoreCardContext(await reportContext(options), { tournamentService, clubBadges })
        // This object is posted to the worker as it is, so it may hold only what a structured
        // clone can copy, which excludes functions. The archers without a card are worked out
        // here, because the worker sends back nothing but bytes; a template names none.
        return {
          description: { scoreCards: context },
          filename: documentName(context.tournament?.ToName ?? '', 'score-cards'),
          withoutCard: options.printMode === 'template' ? [] : archersWithoutCard(context),
        }
      }),

    exportQualificationResults: exportReport('qualification-results', 'resultsTitle'),
    exportRegistrationList: exportReport('registration-list', 'registrationTitle'),
    exportFieldOfPlay: exportReport('field-of-play', 'fieldTitle'),
    exportSchedule: exportReport('schedule', 'scheduleTitle'),

    exportRegistrationClubList: exportList('registered-archers-by-club', 'registrationClubListTitle'),
    exportRegistrationAlphabeticalList: exportList('registered-archers-alphabetical', 'registrationAlphaListTitle'),
    exportRegistrationGreffeList: exportList('check-in-list', 'registrationGreffeListTitle'),
    exportRegistrationEquipmentControlList: exportList(
      'equipment-control-list',
      'registrationEquipmentControlListTitle',
    ),

    exportLeagueStandings: (standings: LeagueStandings) =>
      present(standings.leagueName || i18n.t('pdf.league.title', 'League standings'), async () => {
        // An empty league name falls back twice: the window gets the translated title, and the
        // file becomes "league-standings.pdf".
        const { buildLeagueStandingsDocument } = await loadBuilders()
        return {
          description: buildLeagueStandingsDocument(standings, i18n.t),
          filename: documentName(standings.leagueName || 'league', 'standings'),
        }
      }),

    /** `sessionId` stands in the file's name. */
    exportTargetPlan: ({ sessionId, ...plan }: TargetPlanRequest & { sessionId: number }) =>
      present(i18n.t('field.plan.pdf.title', 'Target plan'), async () => {
        // `sessionId` was split off above, so the builder sees the plan without it.
        const { buildTargetPlanDocument } = await loadBuilders()
        return {
          description: buildTargetPlanDocument(plan, i18n),
          filename: documentName(plan.tournament.name, 'target-plan', sessionId),
        }
      }),

    ensurePdfEngine: engine.ensurePdfEngine,

    /** Shows a document under its title once its caller has read what belongs in it, and what its file is called. */
    exportDocument: (
      title: string,
      describe: () => Promise<{ description: DocumentDescription; filename: string }>,
    ): Promise<ShownDocument> => present(title, describe),

    /** The file itself, for callers who send it somewhere. */
    documentBytes: async (description: DocumentDescription, filename: string) => ({
      bytes: await draw(description),
      filename,
      mimeType: 'application/pdf',
    }),
  }
}
/**
 * Derived from the returned object, so a new operation there needs no second declaration.
 */
export type PdfExportService = ReturnType<typeof createPdfExportService>
