/*
 * Builds the menu section with three ways to take the results out of the program. The federation
 * file goes through its own dialog, which checks the results before anything is made. The workbook
 * and the table share one path: save the arrows, get the tournament bundle, hand it to the builder
 * and save what comes back. Nothing runs until the handler of an entry is called.
 */
import fileIcon from 'lucide-static/icons/file-text.svg?raw'
import tableIcon from 'lucide-static/icons/table.svg?raw'
import { buildGenericResultsCsvExport, buildGenericResultsXlsxExport } from '../../core/engine/day/results-table'
import type { ActionEntry } from '../../core/ui/actions-menu/action-items'
import { saveExport } from '../../core/ui/save-file'
import { openFederationExport } from './federation-dialog'
import type { ResultsViewModel } from './results.vm'

/** The results as files for the federation and for other programs. */
export function exportedResults(vm: ResultsViewModel): ActionEntry {
  const { t } = vm.i18n

  // The builder is the one thing that differs between the two formats, so both get the same kind
  // of bundle and the same message. The arrows have to be saved before the bundle is asked for, or
  // the latest ones could be missing from the tables.
  async function exportTable(build: typeof buildGenericResultsCsvExport | typeof buildGenericResultsXlsxExport) {
    vm.saveArrows()
    const bundle = await vm.saveService.stored(() => vm.tournamentService.getTournamentBundle(vm.tournamentId))
    saveExport(build(bundle), t('results.feedback.exportDone', 'Export completed.'))
  }

  return {
    type: 'section',
    label: t('results.actions.federationSection', 'Files'),
    help: {
      label: t('results.federationSection.help.aria', 'Help'),
      title: t('results.federationSection.help.title', 'Send the results to the federation'),
      text: t(
        'results.federationSection.help.text',
        'The FFTA reads the results from a file of its own format. Send it to your league or committee once all scores are entered and the finals are over. The competition needs a responsible judge. The tables are for spreadsheet programs and the tools of your club.',
      ),
    },
    children: [
      {
        id: 'exportFftaText',
        label: t('results.actions.exportFftaText', 'FFTA results file (TXT)'),
        icon: fileIcon,
        handler: () => openFederationExport(vm),
      },
      {
        id: 'exportGenericXlsx',
        label: t('results.actions.exportGenericXlsx', 'Results as a workbook (XLSX)'),
        icon: tableIcon,
        handler: () => exportTable(buildGenericResultsXlsxExport),
      },
      {
        id: 'exportGenericCsv',
        label: t('results.actions.exportGenericCsv', 'Results as a table (CSV)'),
        icon: tableIcon,
        handler: () => exportTable(buildGenericResultsCsvExport),
      },
    ],
  }
}
