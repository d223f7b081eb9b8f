import infosIcon from 'lucide-static/icons/info.svg?raw'
import { html } from '../../core/ui/html'
import type { TournamentViewModel } from './tournament.vm'
import { formatDates, identityLine, placeLine } from './tournament-texts'
import type { Tile, TournamentView } from './views'

/** Who the competition is: everything that its settings dialog changes. */
export function infosView({ i18n, state }: TournamentViewModel): TournamentView {
  const { t } = i18n

  function tile(): Tile {
    const place = placeLine(state.tournament)
    return {
      lines: [
        identityLine(state.tournament) || t('tournament.tile.infos.empty', 'Name, dates and organizer'),
        place || t('tournament.tile.infos.noPlace', 'Venue not set yet'),
      ],
      status: place
        ? t('tournament.tile.infos.ok', 'Information complete')
        : t('tournament.tile.infos.todo', 'Venue to fill in'),
      tone: place ? 'ok' : 'todo',
    }
  }

  function render() {
    const { tournament } = state
    const sections = [
      {
        title: t('tournament.infos.identity', 'Identity'),
        rows: [
          [t('tournament.infos.code', 'Competition code'), tournament.ToCode],
          [t('tournament.infos.name', 'Name'), tournament.ToName],
          [t('tournament.infos.nameShort', 'Short name'), tournament.ToNameShort],
          [t('tournament.infos.dates', 'Dates'), formatDates(tournament, i18n)],
        ],
      },
      {
        title: t('tournament.infos.organizer', 'Organizer'),
        rows: [
          [t('tournament.infos.club', 'Organizing club'), tournament.ToComDescr],
          [t('tournament.infos.clubCode', 'Club code'), tournament.ToCommitee],
          [t('tournament.infos.country', 'Nation'), tournament.ToCountry],
          [t('tournament.infos.lookup', 'Licence database'), tournament.ToIocCode],
        ],
      },
      {
        title: t('tournament.infos.place', 'Venue'),
        rows: [
          [t('tournament.infos.where', 'Venue'), tournament.ToWhere],
          [t('tournament.infos.town', 'Town'), tournament.ToVenue],
          [t('tournament.infos.timezone', 'Time zone'), tournament.ToTimeZone],
        ],
      },
    ]
    return html`
      <div class="mw-grid">
        ${sections.map(
          ({ title, rows }) => html`
            <section class="mw-card">
              <h2 class="mw-card__title">${title}</h2>
              <dl class="tournament-facts">
                ${rows.map(([label, value = '']) => html`<div><dt>${label}</dt><dd>${value.trim() || '—'}</dd></div>`)}
              </dl>
            </section>`,
        )}
      </div>`
  }

  return {
    id: 'infos',
    icon: infosIcon,
    title: t('tournament.view.infos', 'General information'),
    help: t(
      'tournament.help.infos',
      'Code, name, dates, organizer, venue and print settings, plus the links with online registrations, Pellick and online results.',
    ),
    tile,
    render,
  }
}
