/*
 * Draws a competition's rules as numbered layers that fold out, each with sections of items, and
 * sums them up in a tile. The layers are built anew from the view model on each draw, and again
 * when an add, edit or delete button is clicked. The buttons therefore carry just a kind and an id
 * in their data attributes, and the handlers look up the section and item from these. Deletions
 * and the two bulk flows share one busy marker, which lets one of them run at a time and draws the
 * view before and after it.
 */
import './rules.css'
import addIcon from 'lucide-static/icons/plus.svg?raw'
import resetIcon from 'lucide-static/icons/rotate-ccw.svg?raw'
import rulesIcon from 'lucide-static/icons/scale.svg?raw'
import binIcon from 'lucide-static/icons/trash-2.svg?raw'
import followIcon from 'lucide-static/icons/users-round.svg?raw'
import type { RuleKind } from '../../../core/engine/rules/rule-kinds'
import { rulesOperations } from '../../../core/engine/rules/rules.operations'
import { on } from '../../../core/ui/dom'
import { foldOut } from '../../../core/ui/fold-out'
import { type Html, html } from '../../../core/ui/html'
import { icon } from '../../../core/ui/icons/icons'
import type { TournamentViewModel } from '../tournament.vm'
import type { TournamentView } from '../view'
import { followParticipants, resetRulesToSet } from './flows'
import { deleteRule, openRuleModal } from './rule-dialog'
import { buildRuleLayers, type RuleItem, type RuleSection, typeLabel } from './sections'

/** A competition's rules, from its type to its events. */
export function rulesView(vm: TournamentViewModel): TournamentView {
  const { i18n } = vm
  const { t } = i18n
  /** What is being asked for or done, by its button. */
  let work = ''
  // Asked anew at each draw instead of being kept, so that the buttons follow what `vm.may`
  // answers at that moment.
  const mayEdit = () => vm.may(rulesOperations.setRules)

  // Runs one task under the id of its button. A failure ends here as a toast, so the click
  // handlers can start it without awaiting it.
  async function during(id: string, run: () => Promise<unknown>) {
    // A second click while something runs is dropped, not queued; this holds across all the
    // buttons that go through here, not just the busy one.
    if (work) return
    // Set before the draw, because the templates compare `work` with their own id to mark the busy
    // button.
    work = id
    vm.draw()
    try {
      await run()
    } catch (error) {
      vm.toastService.error(error as Error)
    } finally {
      // Cleared before the last draw and also after a failure; otherwise the button would stay
      // busy and every later task would be dropped.
      work = ''
      vm.draw()
    }
  }

  // The id serves twice: as `data-flow`, from which the click handler picks the flow, and as the
  // value that `work` holds while it runs.
  const flowButton = (id: string, glyph: string, label: string, help: string) => html`
    <button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-flow="${id}" title="${help}" data-lock-write ${work === id && html`aria-busy="true"`}>${icon(glyph)}${label}</button>`

  /** What changes many items at once. */
  const flowOf = (kind: RuleKind) => {
    if (kind === 'tournament-type') {
      return flowButton(
        'reset',
        resetIcon,
        t('tournaments.cockpit.rules.resetSet', 'Reset to the rule set'),
        t(
          'tournaments.cockpit.rules.resetSetHelp',
          'Creates the divisions, classes, distances, target faces and events again from the rule set, as Ianseo does. Only before any score.',
        ),
      )
    }
    // Sections other than the type and the individual events have no bulk flow; null leaves their
    // header without such a button.
    if (kind !== 'individual-event') return null
    return flowButton(
      'follow',
      followIcon,
      t('tournaments.cockpit.rules.participantEvents', 'Follow the participants'),
      t(
        'tournaments.cockpit.rules.participantEventsHelp',
        'Add an event for each division and class that has archers, remove the events nobody shoots.',
      ),
    )
  }

  function renderItem({ kind }: RuleSection, { id, label, detail }: RuleItem): Html {
    const text = html`<span class="mw-list__title">${label}</span><span class="mw-list__note">${detail}</span>`
    // Without the right to edit, the item is plain text with no data attributes, so none of the
    // click handlers in `bind` match it.
    if (!mayEdit()) return html`<li class="rules-item"><span class="rules-item__text">${text}</span></li>`
    const remove = t('tournaments.cockpit.rules.delete', { name: label }, 'Delete: {name}')
    // The key joins kind and id, since an id need only be unique within its section. A division
    // with the id R gives "division:R", the same text that the delete handler passes to `during`,
    // which is how the right bin is marked busy. The tournament type can be edited but has no bin.
    return html`
      <li class="rules-item" data-key="${kind}:${id}">
        <button class="rules-item__text" type="button" data-edit="${kind}" data-item="${id}">${text}</button>
        ${
          kind !== 'tournament-type' &&
          html`<button class="mw-btn mw-btn--ghost mw-btn--icon mw-btn--small" type="button" data-delete="${kind}" data-item="${id}" aria-label="${remove}" title="${remove}" data-lock-write ${work === `${kind}:${id}` && html`aria-busy="true"`}>${icon(binIcon)}</button>`
        }
      </li>`
  }

  // The number beside the title appears from two items on. The tournament type gets no add button,
  // as its section holds exactly one item.
  function renderSection(section: RuleSection): Html {
    const { kind, title, hint, items } = section
    const add = t('tournaments.cockpit.rules.add', { section: title }, 'Add: {section}')
    return html`
      <section class="rules-section" aria-labelledby="rules-${kind}">
        <header class="mw-row">
          <div class="mw-list__text">
            <h2 id="rules-${kind}">${title} ${items.length > 1 && html`<span class="mw-pill">${items.length}</span>`}</h2>
            <p class="mw-list__note">${hint}</p>
          </div>
          ${mayEdit() && flowOf(kind)}
          ${
            mayEdit() &&
            kind !== 'tournament-type' &&
            html`<button class="mw-btn mw-btn--secondary mw-btn--icon mw-btn--small" type="button" data-add="${kind}" aria-label="${add}" title="${add}" data-lock-write>${icon(addIcon)}</button>`
          }
        </header>
        ${
          items.length
            ? html`<ul class="rules-items">${items.map((item) => renderItem(section, item))}</ul>`
            : html`<p class="mw-muted">${t('tournaments.cockpit.rules.emptySection', 'No item yet.')}</p>`
        }
      </section>`
  }

  const render = () => html`
    <div class="mw-card rules">
      ${buildRuleLayers(vm).map((layer, index) =>
        foldOut(
          { id: `rules-${layer.id}`, title: `${index + 1}. ${layer.title}`, note: layer.subtitle, isOpen: isWide() },
          html`${layer.sections.map(renderSection)}`,
        ),
      )}
    </div>`

  // Counts come from the state at the time of the call. Events with a parent code are left out, so
  // a main event with two brackets below it counts once; individual and team events are counted
  // together.
  function tile() {
    const { divisions, classes, events } = vm.state
    const counts = {
      d: divisions.length,
      c: classes.length,
      e: events.filter(({ EvCodeParent }) => !EvCodeParent).length,
    }
    const isComplete = counts.d > 0 && counts.c > 0 && counts.e > 0
    // The set drops the set's name where it equals the type's label, and the filter drops an empty
    // one, so the first line neither repeats itself nor ends in a separator.
    return {
      lines: [
        [...new Set([typeLabel(vm.state.tournament, i18n), vm.state.setName])].filter(Boolean).join(' · '),
        t('tournament.tile.rules.counts', counts, 'Divisions: {d} · classes: {c} · events: {e}'),
      ] as const,
      status: isComplete
        ? t('tournament.tile.rules.ok', 'Rules complete')
        : t('tournament.tile.rules.todo', 'Rules to complete'),
      tone: isComplete ? ('ok' as const) : ('todo' as const),
    }
  }

  return {
    id: 'rules',
    icon: rulesIcon,
    title: t('tournament.view.rules', 'Rules'),
    help: t(
      'tournament.help.rules',
      'The divisions, classes, distances, target faces and events of this competition, as its rule set made them.',
    ),
    tile,
    render,
    bind(root) {
      // The `!` holds for kinds that come from a drawn button: `buildRuleLayers` returns the same
      // eight kinds whatever the state, also when a section has no items.
      const sectionOf = (kind = '') =>
        buildRuleLayers(vm)
          .flatMap(({ sections }) => sections)
          .find((section) => section.kind === kind)!
      // Data attributes are text, so this strict comparison needs item ids that are text as well.
      const itemIn = ({ items }: RuleSection, id = '') => items.find((item) => item.id === id)

      // No item is passed here, which is what sets adding apart from editing in the call of the
      // same dialog.
      on<HTMLElement>(root, 'click', '[data-add]', ({ dataset }) => openRuleModal(vm, sectionOf(dataset.add)))
      on<HTMLElement>(root, 'click', '[data-edit]', ({ dataset }) => {
        const section = sectionOf(dataset.edit)
        openRuleModal(vm, section, itemIn(section, dataset.item))
      })
      on<HTMLElement>(root, 'click', '[data-delete]', ({ dataset }) => {
        const section = sectionOf(dataset.delete)
        const item = itemIn(section, dataset.item)!
        // The id must be written as in `renderItem`, or the bin of this item would not show as
        // busy.
        during(`${section.kind}:${item.id}`, () => deleteRule(vm, section, item))
      })
      // Whatever is not "reset" follows the participants. That fits the two ids that `flowOf`
      // hands out; a third flow needs its own branch here.
      on<HTMLElement>(root, 'click', '[data-flow]', ({ dataset: { flow = '' } }) =>
        during(flow, () => (flow === 'reset' ? resetRulesToSet(vm) : followParticipants(vm))),
      )
    },
  }
}

/** On a phone the layers are a list, of which one is unfolded at a time. */
const isWide = () => matchMedia('(width > 640px)').matches
