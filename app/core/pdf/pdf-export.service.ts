import { codedError } from '../errors'
import type { I18n } from '../i18n/i18n'
import type { TournamentRepository } from '../repositories/contracts'
import { type SessionService, selectedTournamentOf } from '../services/session.service'
import type { SettingsService } from '../services/settings.service'
import type { DocumentDescription } from './description'
import { type DocumentOutput, openOutput } from './document-output'
import { archersWithoutCard } from './documents/score-cards/lanes'
import { buildScoreCardsDocument } from './documents/score-cards/score-cards'
import { buildPdfContextFromBundle, type PdfContext, type PdfOptions } from './pdf-context'
import { createPdfEngine, type PdfEngine } from './pdf-engine'
import { type PictureSources, withPictures } from './score-card-pictures'

/** How a document reached the user, and under which name. */
export interface ShownDocument {
  mode: DocumentOutput['mode']
  filename: string
}

interface Collaborators extends PictureSources {
  tournamentService: Pick<TournamentRepository, 'getTournamentBundle' | 'getTournamentLogo'>
  sessionService: Pick<SessionService, 'load'>
  settingsService: Pick<SettingsService, 'getSettings'>
  i18n: Pick<I18n, 't' | 'getLocale'>
  engine?: PdfEngine
}

/** A name that every system takes: "Tir à l'arc" gives "tir-a-l-arc". */
function slug(text: string) {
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

/** Makes documents as PDF and shows them. Each operation is called while a click is handled. */
export function createPdfExportService({
  tournamentService,
  clubBadges,
  sessionService,
  settingsService,
  i18n,
  engine = createPdfEngine(),
}: Collaborators) {
  /** Opens the document's window at once, and closes it again when there is no document to show in it. */
  async function present<Described extends { description: DocumentDescription; filename: string }>(
    title: string,
    describe: () => Promise<Described>,
  ): Promise<Omit<Described, 'description'> & ShownDocument> {
    const output = openOutput(title, i18n)
    try {
      engine.ensurePdfEngine().catch(() => {})
      const { description, ...described } = await describe()
      const bytes = await engine.draw(description, output.progress)
      output.show({ name: described.filename, bytes })
      return { ...described, mode: output.mode }
    } catch (error) {
      output.close()
      throw error
    }
  }

  async function resolveTournament({ tournamentId }: PdfOptions) {
    const id = tournamentId || selectedTournamentOf(await sessionService.load())
    if (!id) throw codedError('NO_TOURNAMENT', 'pdf.errors.noTournament')
    return id
  }

  async function reportContext(options: PdfOptions): Promise<PdfContext> {
    const bundle = await tournamentService.getTournamentBundle(await resolveTournament(options))
    return buildPdfContextFromBundle(bundle, options, { i18n, settings: settingsService.getSettings() })
  }

  return {
    /** The cards of a session; its answer names the archers who have none. */
    exportScoreCards: (options: PdfOptions = {}) =>
      present(i18n.t('pdf.scorecards.title', 'Score cards'), async () => {
        const context = await withPictures(await reportContext(options), { tournamentService, clubBadges })
        return {
          description: buildScoreCardsDocument(context),
          filename: documentName(context.tournament?.ToName ?? '', 'score-cards'),
          withoutCard: options.printMode === 'template' ? [] : archersWithoutCard(context),
        }
      }),

    ensurePdfEngine: engine.ensurePdfEngine,

    /** Shows a document that its caller describes, at once or once it has read what belongs in it. */
    exportDocument: (
      described: DocumentDescription | { title: string; describe: () => Promise<DocumentDescription> },
      filename: string,
    ) =>
      'describe' in described
        ? present(described.title, async () => ({ description: await described.describe(), filename }))
        : present(described.info.title, async () => ({ description: described, filename })),

    /** The file itself, for callers who send it somewhere. */
    documentBytes: async (description: DocumentDescription, filename: string) => ({
      bytes: await engine.draw(description),
      filename,
      mimeType: 'application/pdf',
    }),
  }
}
export type PdfExportService = ReturnType<typeof createPdfExportService>
