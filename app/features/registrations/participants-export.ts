/*
 * Exports the registrations held in the view model's state as CSV: the engine builds the content
 * from them, the tournament and translated labels, and `saveExport` hands it over with a message.
 */
import { buildRegistrationsParticipantsCsvExport } from '../../core/engine/registrations/participants-csv'
import { saveExport } from '../../core/ui/save-file'
import { flagLabels } from './flags'
import type { RegistrationsViewModel } from './registrations.vm'

/** Hands out the registered archers as a list for spreadsheet programs. */
export function exportParticipantsCsv({ i18n, state }: RegistrationsViewModel) {
  const { t } = i18n
  // The full `state.registrations` goes in, so the session and filter chosen on the screen don't
  // narrow the export. The flag labels come from `flagLabels`, while the other headings are set
  // here by key.
  const exported = buildRegistrationsParticipantsCsvExport(state.registrations, {
    tournament: state.tournament,
    labels: {
      license: t('registrations.import.col.license', 'Licence'),
      session: t('registrations.import.col.session', 'Session'),
      division: t('registrations.import.col.division', 'Division'),
      class: t('registrations.import.col.class', 'Class'),
      target: t('registrations.import.col.target', 'Target'),
      ...flagLabels(i18n),
      familyName: t('registrations.import.col.familyName', 'Family name'),
      givenName: t('registrations.import.col.givenName', 'Given name'),
      sex: t('registrations.import.col.sex', 'Sex'),
      clubCode: t('registrations.import.col.clubCode', 'Club'),
      clubName: t('registrations.import.col.clubName', 'Club name'),
      birthDate: t('registrations.import.col.birthDate', 'Birth date'),
      subClass: t('registrations.import.col.subClass', 'Subclass'),
    },
  })
  saveExport(exported, t('registrations.feedback.csvExported', 'CSV exported.'))
}
