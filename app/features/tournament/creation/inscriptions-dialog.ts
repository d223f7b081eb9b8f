/*
 * Creates a tournament from a competition registered online, in two dialogs one after the other.
 * The first takes a sync code and fetches the competition; the second lists what was fetched and
 * creates the tournament once it is confirmed. Nothing is created before that second step, and the
 * code is carried along because the view model needs both. The remaining functions turn the
 * fetched data, much of it optional, into text.
 */
import type { I18n } from '../../../core/i18n/i18n'
import { writeDay } from '../../../core/i18n/typed'
import type { CompetitionExport } from '../../../core/services/inscriptions-sync.service'
import { textField } from '../../../core/ui/form/fields'
import { type Html, html } from '../../../core/ui/html'
import { openFormDialog } from '../../../core/ui/modal/form-dialog'
import type { CreationViewModel } from './creation.vm'

/**
 * Drops empty parts, so a missing one leaves no separator behind. The number 0 is dropped too,
 * which is why factsOf makes the total a string first.
 */
const joined = (parts: readonly unknown[], separator: string) => parts.filter(Boolean).join(separator)

/**
 * Keeps the first ten characters, the day without a time after it; a missing moment gives an empty
 * text that joined leaves out.
 */
const dayText = (moment = '', { getLocale }: I18n) => (moment ? writeDay(moment.slice(0, 10), getLocale()) : '')

/** What the service says of the competition, for its organiser to know it again. */
function factsOf({ competition = {}, entries = {}, payments = {} }: CompetitionExport, i18n: I18n) {
  const { t, getLocale } = i18n
  const day = (moment?: string) => dayText(moment, i18n)
  const statuses = Object.entries(entries.countsByStatus ?? {}).map(([status, count]) => `${status}: ${count}`)
  const { paidEntries = 0, unpaidEntries = 0, collectedCents = 0 } = payments
  const money = new Intl.NumberFormat(getLocale(), { style: 'currency', currency: 'EUR' })
  // The Set merges equal first and last days, so a one-day competition shows one date. A total of
  // 12 with 10 confirmed and 2 pending reads 12 (confirmed: 10 · pending: 2), and just 12 without
  // counts by status. Collected money comes in cents, so 4550 is formatted as 45.50 euros. An
  // empty value becomes a dash in renderCompetition.
  return [
    [t('tournaments.create.fields.name', 'Tournament name'), competition.name],
    [t('tournaments.inscriptions.discipline', 'Discipline'), competition.discipline],
    [
      t('tournaments.import.dates', 'Dates'),
      joined([...new Set([day(competition.eventDate), day(competition.eventEndDate)])], ' – '),
    ],
    [
      t('tournaments.inscriptions.location', 'Location'),
      joined([competition.locationName, competition.locationCity], ', '),
    ],
    [
      t('tournaments.inscriptions.organizer', 'Organizer'),
      joined([competition.organizerName, competition.organizerEmail], ' – '),
    ],
    [t('tournaments.inscriptions.status', 'Status'), competition.status],
    [
      t('tournaments.inscriptions.entries', 'Entries'),
      joined([String(entries.total ?? 0), statuses.length && `(${statuses.join(' · ')})`], ' '),
    ],
    [
      t('tournaments.inscriptions.payments', 'Payments'),
      t(
        'tournaments.inscriptions.paymentsDetail',
        { paid: paidEntries, unpaid: unpaidEntries, money: money.format(collectedCents / 100) },
        '{paid} paid, {unpaid} unpaid, {money}',
      ),
    ],
    [t('tournaments.inscriptions.categories', 'Categories'), competition.catalogs?.categories?.join(', ')],
    [t('tournaments.inscriptions.divisions', 'Divisions'), competition.catalogs?.divisions?.join(', ')],
  ] as const
}

/**
 * Answers false for no lines, so that no heading stands above an empty list.
 */
const renderList = (title: string, lines: readonly string[]) =>
  lines.length > 0 && html`<h3>${title}</h3><ul class="mw-list">${lines.map((line) => html`<li>${line}</li>`)}</ul>`

function renderCompetition(found: CompetitionExport, i18n: I18n): Html {
  const { t } = i18n
  const { sessions = [], epreuves = [] } = found.competition ?? {}
  // A session reads like Morning, then its day and start time, then 12/40 for the current entries
  // and the places; a missing count shows as 0.
  return html`
    <dl class="mw-facts">${factsOf(found, i18n).map(([label, value]) => html`<div><dt>${label}</dt><dd>${value || '–'}</dd></div>`)}</dl>
    ${renderList(
      t('tournaments.inscriptions.sessions', 'Sessions'),
      sessions.map(({ name, sessionDate, startsAt, currentEntries = 0, maxPlaces = 0 }) =>
        joined([name, joined([dayText(sessionDate, i18n), startsAt], ' '), `${currentEntries}/${maxPlaces}`], ' – '),
      ),
    )}
    ${renderList(
      t('tournaments.inscriptions.epreuves', 'Events'),
      epreuves.map(({ code, label }) => joined([code, label], ' – ')),
    )}`
}

/** Asks for a sync code, shows the competition that it belongs to, and creates it; answers whether it was created. */
export async function askForOnlineCompetition(vm: CreationViewModel): Promise<boolean> {
  const { i18n, toastService } = vm
  const { t } = i18n
  const title = t('tournaments.inscriptions.title', 'Create from inscriptions')
  const found = await openFormDialog({
    i18n,
    title,
    values: { syncCode: '' },
    fields: (form) =>
      textField(form, 'syncCode', t('tournaments.inscriptions.codeLabel', 'Sync code'), {
        required: true,
        isWide: true,
        hint: t(
          'tournaments.inscriptions.codeHint',
          'The organiser makes it on Marwen Inscriptions, on the competition’s dashboard under Sync.',
        ),
        attributes: html`spellcheck="false" autocapitalize="none"`,
      }),
    saveLabel: t('tournaments.inscriptions.fetch', 'Fetch competition'),
    // What save returns is what the dialog answers, so the code goes along with the competition
    // for the next step.
    save: async ({ syncCode }) => ({ syncCode, competition: await vm.fetchCompetition(syncCode) }),
  })
  if (!found) return false
  const tournament = await openFormDialog({
    i18n,
    title,
    values: {},
    // This dialog has no inputs: it only shows the facts, and its save button is the confirmation.
    fields: () => renderCompetition(found.competition, i18n),
    saveLabel: t('tournaments.inscriptions.create', 'Create tournament'),
    save: () => vm.createFromInscriptions(found.competition, found.syncCode),
  })
  if (tournament)
    toastService.success(t('tournaments.inscriptions.created', 'Tournament created from Marwen Inscriptions.'))
  // Closing either dialog answers false, so the caller stays on its page.
  return tournament !== null
}
