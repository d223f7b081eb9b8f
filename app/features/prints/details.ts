import type { Translate } from '../../core/i18n/i18n'
import type { PrintId } from '../../core/prints/catalog'

/** What each printout is good for. */
export const printDetails = (t: Translate): Record<PrintId, string> => ({
  'start-list': t(
    'prints.detail.start-list',
    'Every session, target by target, with the archers and their target face.',
  ),
  'by-category': t('prints.detail.by-category', 'One table per category, alphabetical, with session and target.'),
  'by-event': t('prints.detail.by-event', 'The archers entered in each individual event.'),
  'registrations-alpha': t('prints.detail.registrations-alpha', 'Every registered archer, A to Z.'),
  'registrations-club': t('prints.detail.registrations-club', 'Archers grouped by club, for the club captains.'),
  statistics: t('prints.detail.statistics', 'Head counts by category, bow type, session, event and club.'),
  'back-numbers': t('prints.detail.back-numbers', 'Big target number, name and club; two per A4 page or one.'),
  faces: t('prints.detail.faces', 'Faces needed per session and distance, and the total to order.'),
  schedule: t('prints.detail.schedule', 'The tournament schedule.'),
  calendar: t('prints.detail.calendar', 'Sessions, programme and finals, to add to the calendar of a phone.'),
  'results-book': t('prints.detail.results-book', 'Medals, final standings and rankings in one document.'),
  'results-workbook': t(
    'prints.detail.results-workbook',
    'Participants, scores, rankings and matches, to go on working with.',
  ),
  sign: t('prints.detail.sign', 'A big text or an arrow, to find the way.'),
  'qr-document': t('prints.detail.qr-document', 'A text of your own, with links to scan.'),
  'device-target-qr': t(
    'prints.detail.device-target-qr',
    'A code for each target: a scoring device that scans it moves there.',
  ),
  'beursault-scorecards': t('prints.detail.beursault-scorecards', 'One card per archer, with a box for each zone.'),
  scorecards: t('prints.detail.scorecards', 'Qualification score cards of a session.'),
  'qualification-results': t('prints.detail.qualification-results', 'Qualification results, category by category.'),
  'event-rankings': t(
    'prints.detail.event-rankings',
    'Qualification ranking inside each event, as used for the brackets.',
  ),
  shootoff: t(
    'prints.detail.shootoff',
    'Ties to settle before the brackets can be drawn, with room for the shoot-off arrows.',
  ),
  brackets: t('prints.detail.brackets', 'Each bracket drawn round by round, with targets, times and scores.'),
  'match-cards': t('prints.detail.match-cards', 'One card per match with both opponents; two matches per page.'),
  'finals-schedule': t('prints.detail.finals-schedule', 'Every scheduled match, by day and time, with its target.'),
  'final-standings': t('prints.detail.final-standings', 'Final ranking of each event once the medal matches are over.'),
  medals: t('prints.detail.medals', 'Medal table by club and list of medallists.'),
  'awards-script': t('prints.detail.awards-script', 'What the announcer reads at each ceremony, with the winners.'),
  selection: t(
    'prints.detail.selection',
    'Qualification place, average arrow of the matches and final place, weighted (Ianseo Average module).',
  ),
})
