import type { Translate } from '../i18n/i18n'
import type { PrintId } from './catalog'

/** What each printout is called, on the screen and at the top of most of them. */
export const printTitles = (t: Translate): Record<PrintId, string> => ({
  'start-list': t('prints.doc.start-list', 'Start list by target'),
  'by-category': t('prints.doc.by-category', 'Archers by category'),
  'by-event': t('prints.doc.by-event', 'Archers by event'),
  'registrations-alpha': t('prints.doc.registrations-alpha', 'Alphabetical list'),
  'registrations-club': t('prints.doc.registrations-club', 'List by club'),
  statistics: t('prints.doc.statistics', 'Statistics'),
  'back-numbers': t('prints.doc.back-numbers', 'Back numbers'),
  faces: t('prints.doc.faces', 'Target faces to order'),
  schedule: t('prints.doc.schedule', 'Schedule'),
  calendar: t('prints.doc.calendar', 'Programme for calendars'),
  'results-book': t('prints.doc.results-book', 'Results book'),
  'results-workbook': t('prints.doc.results-workbook', 'Results as a spreadsheet'),
  sign: t('prints.doc.sign', 'Sign'),
  'qr-document': t('prints.doc.qr-document', 'Document with QR codes'),
  'device-target-qr': t('prints.doc.device-target-qr', 'Target QR codes for devices'),
  'beursault-scorecards': t('prints.doc.beursault-scorecards', 'Beursault score cards'),
  scorecards: t('prints.doc.scorecards', 'Score cards'),
  'qualification-results': t('prints.doc.qualification-results', 'Results by category'),
  'event-rankings': t('prints.doc.event-rankings', 'Ranking by event'),
  shootoff: t('prints.doc.shootoff', 'Shoot-off status'),
  brackets: t('prints.doc.brackets', 'Brackets'),
  'match-cards': t('prints.doc.match-cards', 'Match score cards'),
  'finals-schedule': t('prints.doc.finals-schedule', 'Finals schedule'),
  'final-standings': t('prints.doc.final-standings', 'Final standings'),
  medals: t('prints.doc.medals', 'Medals'),
  'awards-script': t('prints.doc.awards-script', 'Victory ceremonies'),
  selection: t('prints.doc.selection', 'Selection ranking'),
})
