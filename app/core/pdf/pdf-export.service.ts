import { codedError } from '../errors'
import type { I18n } from '../i18n/i18n'
import type { TournamentRepository } from '../repositories/contracts'
import { type SessionService, selectedTournamentOf } from '../services/session.service'
import type { SettingsService } from '../services/settings.service'
import type { DocumentDescription } from './description'
import { type DocumentOutput, openOutput } from './document-output'
import { buildScoreCardsDocument } from './documents/score-cards'
import { buildPdfContextFromBundle, type PdfContext, type PdfOptions } from './pdf-context'
import { createPdfEngine, type PdfEngine } from './pdf-engine'

/** How a document reached the user, and under which name. */
export interface ShownDocument {
  mode: DocumentOutput['mode']
  filename: string
}

interface Collaborators {
  tournamentService: Pick<TournamentRepository, 'getTournamentBundle'>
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

  /** Shows what the page has stored of a competition. `kind` is the end of the file's name. */
  const exportReport = (
    kind: string,
    title: string,
    options: PdfOptions,
    describe: (context: PdfContext) => DocumentDescription,
  ) =>
    present(title, async () => {
      const context = await reportContext(options)
      return { description: describe(context), filename: documentName(context.tournament?.ToName ?? '', kind) }
    })

  return {
    exportScoreCards: (options: PdfOptions = {}) =>
      exportReport('score-cards', i18n.t('pdf.scorecards.title', 'Score cards'), options, buildScoreCardsDocument),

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
