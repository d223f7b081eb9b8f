/*
 * Builds the menu section with three PDF lists. One set of options, made from the session number,
 * is shared by the three handlers, so the lists cover the same archers. Nothing is produced until
 * a handler runs.
 */
import listIcon from 'lucide-static/icons/clipboard-list.svg?raw'
import type { ActionEntry } from '../../core/ui/actions-menu/action-items'
import type { RegistrationsViewModel } from './registrations.vm'

/** The lists on paper for the desk and the judges, of the session that is shown or of all. */
export function printedLists({ i18n: { t }, pdfExportService, tournamentId }: RegistrationsViewModel, session: number) {
  // Session 0 stands for all sessions: 0 gives `sessionId` 'all' with `allSessions` true, while 2
  // gives `sessionId` 2 with `allSessions` false. Both fields derive from the same number and must
  // keep agreeing.
  const options = { tournamentId, sessionId: session || ('all' as const), allSessions: !session }
  return {
    type: 'section',
    label: t('registration.actions.pdfSection', 'PDF lists'),
    help: {
      label: t('registrations.pdfSection.help.aria', 'Help'),
      title: t('registrations.pdfSection.help.title', 'Lists to print'),
      text: t(
        'registrations.pdfSection.help.text',
        'The check-in list has the archers of each session with their targets, to tick off who has come and paid. The equipment control list is for the judges who inspect the bows before the start. Print both once everybody has a target.',
      ),
    },
    children: [
      {
        id: 'export-archers-list-pdf',
        label: t('registration.actions.exportArchersListPdf', 'Archers by club'),
        icon: listIcon,
        // The options were fixed when the section was built, so a newly chosen session takes
        // effect once the section is built again.
        handler: () => pdfExportService.exportRegistrationClubList(options),
      },
      {
        id: 'export-greffe-list-pdf',
        label: t('registration.actions.exportGreffeListPdf', 'Check-in list'),
        icon: listIcon,
        handler: () => pdfExportService.exportRegistrationGreffeList(options),
      },
      {
        id: 'export-equipment-control-list-pdf',
        label: t('registration.actions.exportEquipmentControlListPdf', 'Equipment control list'),
        icon: listIcon,
        handler: () => pdfExportService.exportRegistrationEquipmentControlList(options),
      },
    ],
  } satisfies ActionEntry
}
