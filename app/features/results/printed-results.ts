/*
 * Builds the menu section for printing and starts the printing itself. printedResults makes its
 * entries with two small helpers, one for results and one for score cards, which differ in their
 * options alone. Labels take the session at the time the section is built, while the handlers read
 * the state again when they are chosen. Card entries all end in printCards, which the screen also
 * calls directly; a Beursault turns off there to a page of its own.
 */
import printIcon from 'lucide-static/icons/printer.svg?raw'
import type { PdfOptions } from '../../core/pdf/pdf-context'
import { printScoreCards } from '../../core/pdf/print-score-cards'
import type { PrintMode } from '../../core/prints/print-options'
import type { ActionEntry, ActionItem } from '../../core/ui/actions-menu/action-items'
import type { ResultsViewModel } from './results.vm'

/** The cards of the session that is being scored. */
export function printCards(vm: ResultsViewModel, printMode: PrintMode = 'complete') {
  if (!vm.isBeursault) {
    // The result is returned, so that a caller can wait for the printing or see it fail.
    return printScoreCards(vm, { tournamentId: vm.tournamentId, sessionId: vm.state.spot.session, printMode })
  }
  // Without an address the hash is set to what it already is, and the browser stays where it is.
  location.hash = vm.beursaultCardsAddress() ?? location.hash
}

/** Results to hang out and score cards to hand out, as the screen's menu offers them. */
export function printedResults(vm: ResultsViewModel): ActionEntry {
  const { t } = vm.i18n
  // Used for the labels only. If the session changes later, they show it once the section is built
  // again.
  const { session } = vm.state.spot
  // Makes one entry for a PDF of results. The options are spread last and so go before the two
  // standard fields; an empty object asks for the open session without further limits. The id
  // "region" becomes "export-results-pdf-region".
  const results = (id: string, label: string, options: PdfOptions, icon?: string): ActionItem => ({
    id: `export-results-pdf-${id}`,
    label,
    icon,
    handler() {
      // Arrows may still be unsaved on the pad, so saving is started before the export is asked
      // for.
      vm.saveArrows()
      const { tournamentId, state } = vm
      return vm.pdfExportService.exportQualificationResults({ tournamentId, sessionId: state.spot.session, ...options })
    },
  })
  // The id and the print mode are separate on purpose of the call: "template-only" names the
  // entry, while "template" is what reaches printCards.
  const cards = (id: string, label: string, printMode: PrintMode): ActionItem => ({
    id: `scorecards-${id}`,
    label,
    handler: () => printCards(vm, printMode),
  })
  return {
    type: 'section',
    label: t('results.actions.pdfSection', 'PDF documents'),
    help: {
      label: t('results.pdfSection.help.aria', 'Help'),
      title: t('results.pdfSection.help.title', 'Score cards and rankings'),
      text: t(
        'results.pdfSection.help.text',
        'Score cards are handed out before the shooting: whole, blank, or as data for cards that you have already printed. Results are those of the open session, of all clubs or of your region or department.',
      ),
    },
    children: [
      {
        id: 'export-results-pdf',
        label: t('results.actions.sessionResults', { session }, 'Results of session {session}'),
        icon: printIcon,
        children: [
          results('all', t('results.actions.exportResultsPdfAll', 'All clubs'), {}),
          results('department', t('results.actions.exportResultsPdfDepartment', 'Clubs of the department'), {
            locationScope: 'department',
          }),
          results('region', t('results.actions.exportResultsPdfRegion', 'Clubs of the region'), {
            locationScope: 'region',
          }),
        ],
      },
      results(
        'all-sessions',
        t('results.actions.exportResultsPdfAllSessions', 'Results of all sessions together'),
        { allSessions: true },
        printIcon,
      ),
      results(
        'anonymized',
        t(
          'results.actions.sessionAnonymized',
          { session },
          'Results of session {session} for publication (anonymised)',
        ),
        { anonymize: true },
        printIcon,
      ),
      {
        id: 'scorecards',
        label: t('results.actions.sessionCards', { session }, 'Score cards of session {session}'),
        icon: printIcon,
        // Prints complete cards, as printCards does without a mode. In a Beursault the entry has
        // no children, and this handler is its only way to print.
        handler: () => printCards(vm),
        children: vm.isBeursault
          ? undefined
          : [
              cards('complete', t('results.actions.scorecardsComplete', 'Complete'), 'complete'),
              cards('template-only', t('results.actions.scorecardsTemplateOnly', 'Blank'), 'template'),
              cards('data-only', t('results.actions.scorecardsDataOnly', 'Data only, for pre-printed cards'), 'data'),
            ],
      },
    ],
  }
}
