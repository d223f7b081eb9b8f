/*
 * Builds the general information part of the tournament page: cards with the identity, organizer,
 * venue and print settings, a list of links and the board of locks. The cards only show values;
 * the pencil on each opens the settings dialog at the matching section. The tournament is read
 * from the shared state at each drawing, and only the folding of the print card is kept here. The
 * inscriptions and results links have a render and a bind of their own, so both steps have to be
 * passed on to them.
 */
import infosIcon from 'lucide-static/icons/info.svg?raw'
import pencilIcon from 'lucide-static/icons/pencil.svg?raw'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { createInscriptionsLink } from './inscriptions-link'
import { renderLocksBoard } from './locks-board'
import { createResultsLink } from './results-link'
import { isOris } from './settings'
import { openSettings, type SettingsSection } from './settings-dialog'
import type { TournamentViewModel } from './tournament.vm'
import { charsets, formatDates, identityLine, PAPERS, placeLine, printLanguages } from './tournament-texts'
import type { Tile, TournamentView } from './view'

/** Who the competition is: everything that its settings dialog changes. */
export function infosView(vm: TournamentViewModel): TournamentView {
  const { i18n, state, router } = vm
  const { t } = i18n
  // Both links are made once per view, not at each drawing, so that render and bind work on the
  // same objects.
  const inscriptions = createInscriptionsLink(vm)
  const results = createResultsLink(vm)
  // Lives as long as this view object, so the print card stays folded or open across draws but
  // starts open with a new view.
  let isPrintOpen = true

  // A function and not a value, so the permission is asked anew at each drawing.
  const mayEdit = () => vm.may(tournamentOperations.updateTournament)
  const yesOrNo = (value: boolean) => (value ? t('common.yes', 'Yes') : t('common.no', 'No'))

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

  // The id goes into data-edit, and bind passes it on as the section to open, so it must be one
  // that the settings dialog knows. Without rows just the header remains, which is how the print
  // card folds. Values that are null or blank show a dash.
  function card(
    id: SettingsSection,
    title: string,
    rows: readonly [label: string, value: string | null][],
    toggle?: Html,
  ) {
    const edit = t('tournament.infos.edit', { section: title }, 'Edit: {section}')
    return html`
      <section class="mw-card">
        <header class="mw-card__header">
          <h2 class="mw-card__title">${title}</h2>
          <div class="mw-row">
            ${toggle}
            ${
              mayEdit() &&
              html`<button class="mw-btn mw-btn--ghost mw-btn--icon mw-btn--small" type="button" data-edit="${id}" aria-label="${edit}" title="${edit}" data-lock-write>${icon(pencilIcon)}</button>`
            }
          </div>
        </header>
        ${
          rows.length > 0 &&
          html`<dl class="mw-facts">${rows.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value?.trim() || '—'}</dd></div>`)}</dl>`
        }
      </section>`
  }

  function printCard() {
    const { ToPrintPaper, ToPrintLang, ToPrintChars, ToCurrency, ToIsORIS } = state.tournament
    // The first entry is the fallback: a stored value that matches none of the others shows its
    // label. The stored value is turned into a string before comparing. Paper falls back to the
    // first of PAPERS in the same way, whereas an unknown language shows its stored code.
    const [normal, ...others] = charsets(i18n)
    const charset = others.find(({ value }) => value === String(ToPrintChars)) ?? normal!
    const paper = PAPERS.find(({ value }) => value === String(ToPrintPaper)) ?? PAPERS[0]!
    // Comes from the preferences, unlike the other rows, which come from the tournament; only the
    // text 1 counts as yes.
    const hasDevices = vm.preferences().useScorekeeper === '1'
    return card(
      'print',
      t('tournament.infos.print', 'Printing and scoring'),
      isPrintOpen
        ? [
            [t('tournament.infos.paper', 'Paper size'), paper.label],
            [
              t('tournament.infos.printLang', 'Print language'),
              printLanguages(i18n).find(({ value }) => value === ToPrintLang)?.label ?? ToPrintLang,
            ],
            [t('tournament.infos.charset', 'Character set'), charset.label],
            [t('tournament.infos.currency', 'Currency'), ToCurrency],
            [t('tournament.infos.oris', 'ORIS compliance'), yesOrNo(isOris(ToIsORIS))],
            [t('tournament.infos.isk', 'Scoring with devices'), yesOrNo(hasDevices)],
          ]
        : [],
      html`<button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-role="toggle-print" aria-expanded="${String(isPrintOpen)}">${
        isPrintOpen ? t('tournament.infos.hide', 'Hide') : t('tournament.infos.show', 'Show')
      }</button>`,
    )
  }

  function links() {
    const hasTeam = vm.managesTeam && router.accessTo('/team') === 'open'
    // A link that renders nothing is dropped, so that the whole card can be left out when neither
    // a service nor the team has a row.
    const services = [inscriptions.render(), results.render()].filter(Boolean)
    if (!hasTeam && !services.length) return false
    return html`
      <section class="mw-card">
        <h2 class="mw-card__title">${t('tournament.infos.links', 'Links')}</h2>
        <ul class="mw-list">
          ${services}
          ${
            hasTeam &&
            html`
              <li class="mw-list__item">
                <span class="mw-list__text">
                  <span class="mw-list__title">${t('tournament.links.pellick', 'Pellick in the field')}</span>
                  <span class="mw-list__note">${t('tournament.links.pellickDetail', 'Invite the team with a QR code')}</span>
                </span>
                <a class="mw-btn mw-btn--secondary" href="#/team">${t('tournament.links.open', 'Open')}</a>
              </li>`
          }
        </ul>
      </section>`
  }

  function render() {
    const { tournament } = state
    return html`
      <div class="mw-grid tournament-infos">
        ${card('identity', t('tournament.infos.identity', 'Identity'), [
          [t('tournament.infos.code', 'Competition code'), tournament.ToCode],
          [t('tournament.infos.name', 'Name'), tournament.ToName],
          [t('tournament.infos.nameShort', 'Short name'), tournament.ToNameShort],
          [t('tournament.infos.dates', 'Dates'), formatDates(tournament, i18n)],
        ])}
        ${card('organizer', t('tournament.infos.organizer', 'Organizer'), [
          [t('tournament.infos.club', 'Organizing club'), tournament.ToComDescr],
          [t('tournament.infos.clubCode', 'Club code'), tournament.ToCommitee],
          [t('tournament.infos.country', 'Nation'), tournament.ToCountry],
          [t('tournament.infos.lookup', 'Licence database'), tournament.ToIocCode],
        ])}
        ${card('place', t('tournament.infos.place', 'Venue'), [
          [t('tournament.infos.where', 'Venue'), tournament.ToWhere],
          [t('tournament.infos.town', 'Town'), tournament.ToVenue],
          [t('tournament.infos.timezone', 'Time zone'), tournament.ToTimeZone],
        ])}
        ${printCard()}
        ${links()}
      </div>
      ${renderLocksBoard(vm)}`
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
    // Asks for the same section as the pencil on the identity card, by the same data-edit value.
    actions: () =>
      html`${mayEdit() && html`<button class="mw-btn mw-btn--primary" type="button" data-edit="identity" data-lock-write>${icon(pencilIcon)}${t('tournament.action.edit', 'Edit')}</button>`}`,
    render,
    bind(root) {
      inscriptions.bind(root)
      results.bind(root)
      // One listener serves the edit buttons of all the cards; the cast rests on card taking its
      // id as a SettingsSection.
      on<HTMLElement>(root, 'click', '[data-edit]', ({ dataset }) => openSettings(vm, dataset.edit as SettingsSection))
      on(root, 'click', '[data-role=toggle-print]', () => {
        isPrintOpen = !isPrintOpen
        vm.draw()
      })
    },
  }
}
