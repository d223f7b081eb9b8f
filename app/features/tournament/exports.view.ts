/*
 * Builds the exports part of the tournament page: a tile for the overview and a list of files to
 * take out. An export either links to the screen that makes it, by its address, or is made on the
 * spot by its run function. The groups are put together once, when the view is created, from what
 * the user may do and which screens are open. While an export runs, its id stands in work, which
 * the rows read, so each change to it is followed by a draw.
 */
import exportIcon from 'lucide-static/icons/download.svg?raw'
import { tournamentFileOperations } from '../../core/engine/tournament-files/tournament-files.operations'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { saveFile } from '../../core/ui/save-file'
import type { TournamentViewModel } from './tournament.vm'
import type { Tile, TournamentView } from './view'

/**
 * Each export below has either an address or a run, never both. The id names the row in the page
 * and is how the click handler finds the export again.
 */
interface Export {
  id: string
  label: string
  detail: string
  /** The screen that makes it. */
  address?: string
  /** Makes it here. */
  run?: () => Promise<unknown>
}

/** What leaves the competition as a file. Exports of other screens are listed once those are there. */
export function exportsView(vm: TournamentViewModel): TournamentView | null {
  const { i18n, state, router, tournamentService } = vm
  const { t } = i18n
  /** The export that is being made. */
  let work = ''

  const hasScreen = (address: string) => router.accessTo(address) === 'open'
  // An export without an address passes, since no screen has to be open for it; a permission that
  // it needs must be checked where it is listed, as is done for ianseo.
  const isOffered = ({ address }: Export) => !address || hasScreen(address)

  async function exportIanseo() {
    const { ToId, ToCode } = state.tournament
    const file = await tournamentService.exportIanseoTournament(ToId, { complete: false })
    // The name given here replaces one that comes with the file: code ABC gives ABC.ianseo, and a
    // tournament with id 12 and no code gives tournament-12.ianseo.
    saveFile({ ...file, name: `${ToCode || `tournament-${ToId}`}.ianseo` })
  }
  const ianseo: Export = {
    id: 'ianseo',
    label: t('tournament.exports.ianseo', 'Ianseo export'),
    detail: t('tournament.exports.ianseoDetail', 'The whole tournament, to open again in Ianseo.'),
    run: exportIanseo,
  }

  const ffta: Export = {
    id: 'ffta',
    label: t('tournament.exports.ffta', 'FFTA results file (TXT)'),
    detail: t(
      'tournament.exports.fftaDetail',
      'Rankings and scores in the federation format, once the finals are over.',
    ),
    address: '/results?action=export-ffta',
  }

  // Exports that are not offered are filtered out first, and groups left empty by that afterwards,
  // so no title stands above an empty list.
  const groups: { title: string; exports: Export[] }[] = [
    {
      title: t('tournament.exports.federation', 'For the federation'),
      exports: [
        ffta,
        ...(vm.may(tournamentFileOperations.exportIanseoTournament) ? [ianseo] : []),
        {
          id: 'final-report',
          label: t('tournament.exports.finalReport', 'Final report'),
          detail: t(
            'tournament.exports.finalReportDetail',
            'The questions of the final report in the Ianseo database, answered and printed.',
          ),
          address: '/final-report',
        },
      ].filter(isOffered),
    },
    {
      title: t('tournament.exports.lists', 'Lists and schedule'),
      exports: [
        {
          id: 'participants',
          label: t('tournament.exports.participants', 'Participants (CSV)'),
          detail: t(
            'tournament.exports.participantsDetail',
            'One line per archer and session: licence, name, club, category, target.',
          ),
          address: '/registrations?action=export-csv',
        },
        {
          id: 'schedule',
          label: t('tournament.exports.schedule', 'Schedule (PDF)'),
          detail: t(
            'tournament.exports.scheduleDetail',
            'Sessions, programme and finals day by day, for the notice board.',
          ),
          run: vm.exportSchedule,
        },
        {
          id: 'calendar',
          label: t('tournament.exports.calendar', 'Programme (iCal)'),
          detail: t(
            'tournament.exports.calendarDetail',
            'Sessions, programme, finals and warm-ups, to add to a phone calendar.',
          ),
          address: '/prints?doc=calendar',
        },
        {
          id: 'prints',
          label: t('tournament.exports.prints', 'Every printout'),
          detail: t(
            'tournament.exports.printsDetail',
            'Start lists, back numbers, rankings, brackets, match cards, medals: the Printouts screen.',
          ),
          address: '/prints',
        },
      ].filter(isOffered),
    },
  ].filter(({ exports }) => exports.length)
  if (!groups.length) return null

  // The texts and the tone are fixed: the tile does not tell whether the finals are over.
  const tile = (): Tile => ({
    lines: [
      t('tournament.tile.exports.formats', 'CSV, TXT, FFTA results file'),
      t('tournament.tile.exports.detail', 'Ianseo export and schedule PDF'),
    ],
    status: t('tournament.tile.exports.status', 'FFTA file after the finals'),
    tone: 'idle',
  })

  function renderRow({ id, label, detail, address }: Export): Html {
    const run = t('tournament.exports.run', 'Export')
    // The rows all show the same word on their button or link, so the accessible name adds the
    // export, as in Export: Schedule (PDF).
    const name = html`aria-label="${run}: ${label}"`
    // A link needs no handler, as the address after the hash does the work; only the buttons carry
    // data-export, which bind listens for.
    return html`
      <li class="mw-list__item" id="export-${id}">
        ${icon(exportIcon)}
        <span class="mw-list__text">
          <span class="mw-list__title">${label}</span>
          <span class="mw-list__note">${detail}</span>
        </span>
        ${
          address
            ? html`<a class="mw-btn mw-btn--secondary" href="#${address}" ${name}>${run}</a>`
            : html`<button class="mw-btn mw-btn--secondary" type="button" data-export="${id}" ${name} ${work === id && html`aria-busy="true"`}>${run}</button>`
        }
      </li>`
  }

  return {
    id: 'exports',
    icon: exportIcon,
    title: t('tournament.view.exports', 'Exports'),
    help: t('tournament.help.exports', 'FFTA results file, Ianseo export, participants list and schedule.'),
    tile,
    render: () => html`
      <p class="mw-muted">${t('tournament.exports.intro', 'Each export uses the tournament as it is now. The FFTA results file is made once the finals are over.')}</p>
      ${groups.map(
        ({ title, exports }) => html`
            <section class="mw-card mw-card--flush">
              <header class="mw-card__header"><h2 class="mw-card__title">${title}</h2></header>
              <ul class="mw-list tournament-exports">${exports.map(renderRow)}</ul>
            </section>`,
      )}`,
    bind(root) {
      on<HTMLElement>(root, 'click', '[data-export]', async ({ dataset }) => {
        // Set and drawn before the work begins, so that the button shows as busy during it.
        work = dataset.export!
        vm.draw()
        try {
          // Awaited so that the finally block waits for the export to end; that block also runs
          // after a failure, so the button does not stay busy.
          await groups
            .flatMap(({ exports }) => exports)
            .find(({ id }) => id === work)
            ?.run?.()
        } finally {
          work = ''
          vm.draw()
        }
      })
    },
  }
}
