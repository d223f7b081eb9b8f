import type { AppConfig } from '../config'
import type { CardModel } from '../engine/badges/cards.store'
import type { DrawingContext } from '../engine/badges/drawing'
import type { Person } from '../engine/badges/people'
import type { FinalReport } from '../engine/final-report/questions'
import { namedAmong } from '../engine/registrations/entry-privacy'
import type { I18n } from '../i18n/i18n'
import type { PrintId } from '../prints/catalog'
import { PRINT_DEFAULTS, type PrintOptions } from '../prints/print-options'
import { printTitles } from '../prints/print-titles'
import type { Repositories } from '../repositories/contracts'
import type { SaveService } from '../services/save.service'
import { saveFile } from '../ui/save-file'
import type { ToastService } from '../ui/toast/toast.service'
import type { DocumentId } from './day-documents'
import type { PdfOptions } from './pdf-context'
import { documentName, type PdfExportService } from './pdf-export.service'
import { printScoreCards } from './print-score-cards'

interface Collaborators {
  pdfExportService: PdfExportService
  saveService: Pick<SaveService, 'stored'>
  toastService: ToastService
  i18n: I18n
  appConfig: AppConfig
  day: Pick<Repositories['day'], 'readPrinted'>
  awards: Pick<Repositories['awards'], 'config'>
  records: Pick<Repositories['records'], 'dashboard'>
}

/** A competition, and whatever was chosen for a printout of it. */
type Request = Partial<PrintOptions> & { tournamentId: number }
type Choices = PrintOptions & Request

/** Whatever is called otherwise in the name of its file. */
const FILE_KINDS: Partial<Record<DocumentId, string>> = {
  faces: 'target-faces',
  shootoff: 'shoot-off',
  'qr-document': 'document',
}

/** Few of those who open a screen print from it. */
const loadDocuments = () => import('./day-documents')

/** One session, or all of them. */
const inSession = ({ session, tournamentId, notice, anonymous }: Choices): PdfOptions => ({
  tournamentId,
  notice,
  anonymize: anonymous,
  sessionId: session,
  allSessions: !session,
})

const scoreCardOptions = (options: Choices): PdfOptions => ({
  tournamentId: options.tournamentId,
  sessionId: options.session || 1,
  printMode: options.printMode,
  distances: options.distance ? [options.distance] : undefined,
  horizontal: options.scLayout === 'horizontal',
  headerChoice: options.scHeader,
  pageHeader: options.scHeader === 'page',
  cardHeader: options.scHeader.startsWith('card'),
  logos: options.scHeader === 'cardLogos',
  flags: options.scFlags,
  barcode: options.scBarcode,
  qrCode: options.scQr,
})

/** Makes every paper of the competition day from the competition as it is at that moment. */
export function createPrintsService({ day, awards, records, saveService, appConfig, ...services }: Collaborators) {
  const { pdfExportService, i18n } = services
  const { t } = i18n

  /** With what this page has just saved. */
  async function read(tournamentId: number, anonymous = false) {
    const [documents, printed] = await Promise.all([
      loadDocuments(),
      saveService.stored(() => day.readPrinted(tournamentId, { anonymous })),
    ])
    const { ToCode, ToName } = printed.tournament
    const nameOf = (kind: string, ending = 'pdf') => documentName(ToCode || ToName, kind).replace(/pdf$/, ending)
    return { ...documents, printed, nameOf }
  }

  const readRecords = (tournamentId: number) => saveService.stored(() => records.dashboard(tournamentId))

  async function describe(id: DocumentId, options: Choices) {
    const [{ describePrintout, printed, nameOf }, watched] = await Promise.all([
      read(options.tournamentId, options.anonymous),
      id === 'results-book' ? readRecords(options.tournamentId) : undefined,
    ])
    return {
      description: describePrintout(id, printed, options, t, watched),
      filename: nameOf(FILE_KINDS[id] ?? id),
      entries: namedAmong(printed.entries.map(({ EnId, EnFirstName }) => ({ id: EnId, name: EnFirstName }))),
    }
  }

  const printCeremonies = (tournamentId: number) =>
    pdfExportService.exportDocument(printTitles(t)['awards-script'], async () => {
      const [config, { describeCeremonies, printed, nameOf }] = await Promise.all([
        saveService.stored(() => awards.config(tournamentId)),
        read(tournamentId),
      ])
      return { description: describeCeremonies(printed, config, t), filename: nameOf('ceremonies') }
    })

  /** What the screens of their subjects print, too, and what is no document. */
  const others: Record<Exclude<PrintId, DocumentId>, (options: Choices) => Promise<unknown>> = {
    'registrations-alpha': (options) => pdfExportService.exportRegistrationAlphabeticalList(inSession(options)),
    'registrations-club': (options) => pdfExportService.exportRegistrationClubList(inSession(options)),
    schedule: ({ tournamentId }) => pdfExportService.exportSchedule({ tournamentId }),
    scorecards: (options) => printScoreCards(services, scoreCardOptions(options)),
    'qualification-results': (options) => pdfExportService.exportQualificationResults(inSession(options)),

    'awards-script': ({ tournamentId }) => printCeremonies(tournamentId),

    async calendar({ tournamentId }) {
      const { buildCalendar, printed, nameOf } = await read(tournamentId)
      saveFile({ name: nameOf('programme', 'ics'), ...buildCalendar(printed, appConfig.calendarDomain, t) })
    },
    async 'results-workbook'({ tournamentId }) {
      const { buildWorkbook, printed, nameOf } = await read(tournamentId)
      saveFile({ name: nameOf('results', 'xlsx'), ...buildWorkbook(printed, t) })
    },
  }
  const isOther = (id: PrintId): id is keyof typeof others => id in others

  return {
    /** The announcer's script of the victory ceremonies. */
    printCeremonies,

    /** The records of the competition, and who has beaten them. */
    printRecords: (tournamentId: number) =>
      pdfExportService.exportDocument(t('records.title', 'Records'), async () => {
        const [watched, { describeRecords, printed, nameOf }] = await Promise.all([
          readRecords(tournamentId),
          read(tournamentId),
        ])
        return { description: describeRecords(printed, watched, t), filename: nameOf('records') }
      }),

    /** The judges' answers, which their screen reads once all that was typed is stored. */
    printFinalReport: (tournamentId: number, readReport: () => Promise<FinalReport>) =>
      pdfExportService.exportDocument(t('finalReport.title', 'Final report'), async () => {
        const report = await readReport()
        const { describeFinalReport, printed, nameOf } = await read(tournamentId)
        return { description: describeFinalReport(printed, report, t), filename: nameOf('final-report') }
      }),

    /** The badges or bibs of one model, for people whose photos are read once the document's window is open. */
    printCards: (card: CardModel, context: DrawingContext, readPeople: () => Promise<readonly Person[]>) =>
      pdfExportService.exportDocument(card.name, async () => {
        const [{ describeCards }, people] = await Promise.all([loadDocuments(), readPeople()])
        const kind = card.type === 'A' ? 'badges' : 'dossards'
        return {
          description: describeCards(card, people, context, t),
          filename: documentName(context.tourCode, `${kind}-${card.number}`),
        }
      }),

    /** Shows a document, or saves a file. Called while a click is handled. */
    print(id: PrintId, request: Request): Promise<unknown> {
      const options = { ...PRINT_DEFAULTS, ...request }
      return isOther(id)
        ? others[id](options)
        : pdfExportService.exportDocument(printTitles(t)[id], () => describe(id, options))
    },

    /**
     * The file of a document for the internet, without the names of those who oppose the publication of results, and the
     * entries of all others.
     */
    async publishedFile(id: DocumentId, request: Request) {
      const { description, filename, entries } = await describe(id, { ...PRINT_DEFAULTS, ...request, anonymous: true })
      return { entries, ...(await pdfExportService.documentBytes(description, filename)) }
    },
  }
}
export type PrintsService = ReturnType<typeof createPrintsService>
