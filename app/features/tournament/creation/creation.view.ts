/*
 * Draws the page on which a tournament is made and reacts to its cards. renderCreation turns the
 * view model into markup without changing anything, and bindCreation answers clicks, telling the
 * cards apart by the id in data-card. A discipline card leads through a choice of rule set to
 * createFromSet, while import and online hand over to dialogs of their own. Both halves share
 * vm.creating, the id of the card whose tournament is being made, and a change to it shows only
 * after a redraw.
 */
import { pageHeader } from '../../../core/ui/page-header'
import './creation.css'
import onlineIcon from 'lucide-static/icons/cloud-download.svg?raw'
import cardIcon from 'lucide-static/icons/crosshair.svg?raw'
import runIcon from 'lucide-static/icons/footprints.svg?raw'
import importIcon from 'lucide-static/icons/import.svg?raw'
import animalIcon from 'lucide-static/icons/paw-print.svg?raw'
import targetIcon from 'lucide-static/icons/target.svg?raw'
import courseIcon from 'lucide-static/icons/tree-pine.svg?raw'
import hallIcon from 'lucide-static/icons/warehouse.svg?raw'
import type { SetSummary } from '../../../core/engine/rules/rule-set'
import type { Translator } from '../../../core/i18n/i18n'
import type { CompetitionType } from '../../../core/services/rule-sets'
import { on, redraw } from '../../../core/ui/dom'
import { type Html, html } from '../../../core/ui/html'
import { icon } from '../../../core/ui/icons/icons'
import { openChoiceDialog } from '../../../core/ui/modal/dialogs'
import { openTournamentImport } from '../../../core/ui/tournament-import/import-dialog'
import type { CreationViewModel } from './creation.vm'
import { askForOnlineCompetition } from './inscriptions-dialog'

/** By the first word that a type's id has; it stays the same from release to release. */
const GLYPHS: Record<string, string> = {
  beursault: cardIcon,
  run: runIcon,
  indoor: hallIcon,
  field: courseIcon,
  '3d': animalIcon,
}
/**
 * Takes the first word, in the order of GLYPHS, that the id starts with; an id that starts with
 * none of them gets the target.
 */
const glyphOf = ({ id }: CompetitionType) =>
  GLYPHS[Object.keys(GLYPHS).find((word) => id.startsWith(word)) ?? ''] ?? targetIcon

interface Card {
  id: string
  glyph: string
  label: string
  description: string
  isEmpty?: boolean
}

/** While a competition is made, its card says so and the others wait. */
function renderCard(
  { id, glyph, label, description, isEmpty }: Card,
  { creating, i18n: { t } }: CreationViewModel,
): Html {
  // The card at work gets aria-busy and the waiting text, and every other card is disabled until
  // creating is cleared.
  const isCreating = creating === id
  return html`
    <li>
      <button class="mw-card creation-card" type="button" data-card="${id}" ${isCreating && html`aria-busy="true"`} ${((creating && !isCreating) || isEmpty) && html`disabled`}>
        ${icon(glyph)}
        <strong class="mw-card__title">${label}</strong>
        <span class="mw-muted">${isCreating ? t('tournaments.create.creating', 'Creating the tournament…') : description}</span>
      </button>
    </li>`
}

export function renderCreation(vm: CreationViewModel): Html {
  const { i18n, catalog, hasInscriptions } = vm
  const { t } = i18n
  // Ids become strings because they travel through the data-card attribute and are compared with
  // vm.creating; chooseSet converts toType in the same way to find the type again.
  const types = catalog.toTypes.map((type) => ({
    id: String(type.toType),
    glyph: glyphOf(type),
    label: t(type.labelKey, type.label),
    description: t(type.descriptionKey, type.description),
    isEmpty: !catalog.sets.some(({ toType }) => toType === type.toType),
  }))
  // The ids import and online are reserved: the click handler tests for them before it looks in
  // the catalogue, so no type may have the same id.
  const imported = {
    id: 'import',
    glyph: importIcon,
    label: t('competition.discipline.import', 'Import competition'),
    description: t('competition.discipline.import.description', 'Import an existing Ianseo competition file.'),
  }
  const online = {
    id: 'online',
    glyph: onlineIcon,
    label: t('tournaments.inscriptions.card', 'From Marwen Inscriptions'),
    description: t('tournaments.inscriptions.cardDescription', 'Fetch a competition with its sync code.'),
  }
  // Without any type the list gives way to a warning, whose link to the settings appears only if
  // the router has that screen open. The section with the other ways is drawn in either case.
  return html`
    <div class="mw-page creation">
      ${pageHeader({
        title: t('tournaments.create.title', 'New tournament'),
        help: {
          label: t('tournaments.create.help.aria', 'About creating a tournament'),
          title: t('tournaments.create.help.title', 'One click is enough'),
          text: t(
            'tournaments.create.help.text',
            'The tournament gets the rules of the set that you choose, the dates of the next weekend and your club as organiser. All of that can be changed afterwards.',
          ),
        },
        lead: t(
          'tournaments.create.intentSubtitle',
          'Choose a discipline. Marwen creates the tournament with sensible defaults immediately.',
        ),
      })}
      ${
        types.length
          ? html`<ul class="mw-grid creation-cards">${types.map((card) => renderCard(card, vm))}</ul>`
          : html`
            <p class="mw-alert mw-alert--warning">
              ${t('tournaments.noRulePack', 'No rule pack available.')}
              ${vm.router.accessTo('/settings') === 'open' && html`<a class="mw-btn mw-btn--secondary mw-btn--small" href="#/settings?section=preferences">${t('nav.settings', 'Settings')}</a>`}
            </p>`
      }
      <section class="mw-stack" aria-labelledby="creation-others">
        <h2 class="mw-eyebrow" id="creation-others">${t('tournaments.create.otherMethods', 'or another way')}</h2>
        <ul class="mw-grid creation-cards">
          ${renderCard(imported, vm)}
          ${hasInscriptions && renderCard(online, vm)}
        </ul>
      </section>
    </div>`
}

/** What a rule set holds, in one line. */
export function describeSet(summary: SetSummary | undefined, { t }: Translator): string {
  if (!summary) return ''
  const { divisions, classes, distances, individualEvents, teamEvents, finalsEvents } = summary
  // Up to four divisions are named in full. From five on, three are named and the rest counted, so
  // five give three names and +2, and a +1 never appears.
  const others = divisions.length > 4 ? divisions.length - 3 : 0
  const events = { individual: individualEvents, team: teamEvents }
  // Parts that do not apply are false and are filtered out before joining, so no separator is left
  // over. With the English texts, divisions A and B, 3 classes, 1 distance, 4 individual events,
  // no team events and no finals give: A, B · 3 categories · 1 distance · 4 individual events · no
  // finals.
  return [
    divisions.slice(0, others ? 3 : 4).join(', ') + (others ? ` +${others}` : ''),
    classes > 0 && t('tournaments.create.setModal.classes', { count: classes }, '{count} {count|category|categories}'),
    distances > 0 &&
      t('tournaments.create.setModal.distances', { count: distances }, '{count} {count|distance|distances}'),
    teamEvents > 0
      ? t('tournaments.create.setModal.events', events, '{individual} individual and {team} team {team|event|events}')
      : individualEvents > 0 &&
        t(
          'tournaments.create.setModal.eventsInd',
          events,
          '{individual} {individual|individual event|individual events}',
        ),
    finalsEvents > 0
      ? t('tournaments.create.setModal.finals', { count: finalsEvents }, 'finals for {count} of them')
      : t('tournaments.create.setModal.noFinals', 'no finals'),
  ]
    .filter(Boolean)
    .join(' · ')
}

export function bindCreation(container: HTMLElement, vm: CreationViewModel) {
  const { i18n, router, toastService, catalog } = vm
  const { t } = i18n

  const chooseSet = (card: string) => {
    // The card ids that get here were made from this same catalogue, which is why the lookup is
    // taken to succeed.
    const type = catalog.toTypes.find(({ toType }) => String(toType) === card)!
    return openChoiceDialog({
      i18n,
      title: t('tournaments.create.setModal.title', 'Choose a rule set'),
      message: t(type.labelKey, type.label),
      choices: catalog.sets
        .filter(({ toType }) => toType === type.toType)
        .map((set) => ({ value: set, label: set.label, description: describeSet(set.summary, i18n) })),
    })
  }

  on<HTMLElement>(container, 'click', '[data-card]', async ({ dataset: { card = '' } }) => {
    // Each of the two special cards returns early, or its id would reach chooseSet, which knows
    // only the ids of types.
    if (card === 'import') return openTournamentImport({ ...vm, open: () => router.navigate('/tournament') })
    if (card === 'online') {
      if (await askForOnlineCompetition(vm)) router.navigate('/tournament')
      return
    }
    const set = await chooseSet(card)
    if (!set) return
    // Must be set before the redraw, which reads it to mark this card as busy and to disable the
    // others while the tournament is being made.
    vm.creating = card
    redraw(container, renderCreation(vm))
    try {
      await vm.createFromSet(set)
      toastService.success(t('tournaments.create.toast.created', 'Tournament created successfully.'))
      await router.navigate('/tournament')
    } catch (error) {
      toastService.error(error as Error)
      // Cleared before drawing again, or the other cards would stay disabled and another
      // discipline could not be tried.
      vm.creating = ''
      redraw(container, renderCreation(vm))
    }
  })
}
