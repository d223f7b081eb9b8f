/*
 * Draws the printouts screen as four groups of cards, each card a form with its own choices and a
 * button that prints or downloads. render gives the first markup, and bind then attaches the
 * forms, the clicks and the scrolling to the content element inside it. Later changes go through
 * one draw function, which renders the content anew from the view model and the group in view.
 * bind needs the markup of render in place, because it looks up the content element at once.
 */
import type { Translate } from '../../core/i18n/i18n'
import type { OptionKind, PrintId } from '../../core/prints/catalog'
import { printTitles } from '../../core/prints/print-titles'
import { competitionPage } from '../../core/ui/competition-page'
import { afterPaint, find, on, redraw, whileShown } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { bindForm, submitProblem } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { printDetails } from './details'
import { FIELDS } from './fields'
import type { Printout, PrintsViewModel } from './prints.vm'
import './prints.css'

export { createPrintsViewModel as createViewModel } from './prints.vm'

type Group = Printout['group']

/** In the order of the day. */
const groupTexts = (t: Translate): [group: Group, title: string, intro: string][] => [
  [
    'lists',
    t('prints.group.lists', 'Before the shooting'),
    t(
      'prints.group.listsIntro',
      'Lists for the registration desk and the field, back numbers and the target faces to order.',
    ),
  ],
  [
    'qualification',
    t('prints.group.qualification', 'Qualification'),
    t('prints.group.qualificationIntro', 'Score cards, results by category and rankings by event.'),
  ],
  [
    'finals',
    t('prints.group.finals', 'Finals'),
    t('prints.group.finalsIntro', 'Brackets, match score cards and the finals schedule.'),
  ],
  [
    'podium',
    t('prints.group.podium', 'Podium'),
    t('prints.group.podiumIntro', 'Final standings, medal table and medallists for the ceremony.'),
  ],
]

/** There, the choices of all printouts would stand between their names. */
const phone = matchMedia('(width <= 640px)')

/** They are no documents to look at. */
const FILES: readonly PrintId[] = ['calendar', 'results-workbook']

function renderChoices(vm: PrintsViewModel, { id, options }: Printout): Html | false {
  // Looks each kind up in FIELDS and draws it from the printout's own form, so two cards with the
  // same kind keep separate values.
  const fieldsOf = (kinds: readonly OptionKind[]) =>
    html`<div class="mw-fields">${kinds.map((kind) => FIELDS[kind](vm.form(id), vm))}</div>`
  if (!options.length) return false
  if (!phone.matches) return fieldsOf(options)
  const title = vm.i18n.t('prints.choices', 'Choices')
  // On a phone the choices fold away, but the one about names is taken out and drawn below the
  // fold, where it stays visible.
  const choices = options.filter((kind) => kind !== 'anonymous')
  const folded = foldOut({ id: `choices-${id}`, title, isOpen: id === vm.named }, fieldsOf(choices))
  // Whoever hangs out a paper has to see it.
  return html`${folded}${choices.length < options.length && vm.state.hasOpponents && fieldsOf(['anonymous'])}`
}

/**
 * data-form holds the printout's id, which the click handler in bind reads back. The button has no
 * type and therefore submits the form. data-named marks the card that bind scrolls to.
 */
function renderCard(vm: PrintsViewModel, printout: Printout, titles: Record<PrintId, string>): Html {
  const { t } = vm.i18n
  const { id } = printout
  return html`
    <form class="mw-card prints-card" data-form="${id}" data-key="${id}" ${id === vm.named && html`data-named`} aria-labelledby="print-${id}" novalidate>
      <header class="mw-card__header">
        <h3 class="mw-card__title" id="print-${id}">${titles[id]}</h3>
        <p class="mw-card__note">${printDetails(t)[id]}</p>
      </header>
      ${renderChoices(vm, printout)}
      ${submitProblem(vm.form(id))}
      <button class="mw-btn mw-btn--secondary" aria-describedby="print-${id}" ${vm.form(id).isSaving && html`aria-busy="true"`}>${FILES.includes(id) ? t('prints.download', 'Download') : t('prints.print', 'Print')}</button>
    </form>`
}

/**
 * All groups are drawn every time; shown merely decides which tab is marked as current.
 */
function renderContent(vm: PrintsViewModel, shown: Group): Html {
  const { t } = vm.i18n
  const titles = printTitles(t)
  const groups = groupTexts(t)
  return html`
    <nav class="mw-tabs prints-groups" aria-label="${t('prints.groups', 'Printouts by the time of the day')}">
      ${groups.map(([group, title]) => html`<button class="mw-tabs__tab" type="button" data-part="${group}" ${group === shown && html`aria-current="true"`}>${title}</button>`)}
    </nav>
    ${groups.map(
      ([group, title, intro]) => html`
        <section class="mw-stack prints-group" id="prints-${group}" aria-labelledby="prints-${group}-title">
          <header>
            <h2 id="prints-${group}-title">${title}</h2>
            <p class="mw-muted">${intro}</p>
          </header>
          <div class="mw-grid">
            ${vm
              .printouts()
              .filter((printout) => printout.group === group)
              .map((printout) => renderCard(vm, printout, titles))}
          </div>
        </section>`,
    )}`
}

/**
 * Starts with the same group as shown in bind, so the first redraw does not move the mark on the
 * tabs. bind finds the content by its data-role.
 */
export const render = (vm: PrintsViewModel): Html =>
  competitionPage(
    vm,
    {
      title: vm.i18n.t('prints.title', 'Printouts'),
      lead: vm.i18n.t(
        'prints.lead',
        'Every document of the competition day. Each one uses the competition as it is now: print it again after a change.',
      ),
      look: 'prints',
    },
    html`<div class="prints-content" data-role="content">${renderContent(vm, 'lists')}</div>`,
  )

/** The last group that has begun above the middle of the window. */
function groupInView(content: HTMLElement): Group {
  const sections = [...content.querySelectorAll('.prints-group')]
  // In a window 800 pixels high the line lies at 400. With section tops at -300, 350 and 900, the
  // first two have begun and the second is the one in view. If none has begun, the result is
  // 'lists'.
  const begun = sections.filter((section) => section.getBoundingClientRect().top < innerHeight / 2)
  return (begun.at(-1)?.id.replace('prints-', '') ?? 'lists') as Group
}

export function bind(container: HTMLElement, vm: PrintsViewModel) {
  const content = find(container, 'content')
  let shown: Group = 'lists'
  // Reads shown at the moment of the call, so whoever changes the group has to set it before
  // drawing.
  const draw = () => redraw(content, renderContent(vm, shown))

  for (const { id } of vm.printouts()) {
    bindForm(content, vm.form(id), { draw, save: (choices) => vm.print(id, choices) })
  }
  // The buttons of the team field sit inside a card's form, which is why button.form can be taken
  // for granted and its data-form names the printout.
  on(content, 'click', '[data-kind]', (button) =>
    vm.chooseKind(button.form!.dataset.form as PrintId, button.dataset.kind === 'team'),
  )
  // A tab only scrolls to its group. The mark on the tabs follows from the scrolling, through
  // follow below.
  on(content, 'click', '[data-part]', ({ dataset }) =>
    content.querySelector(`#prints-${dataset.part}`)!.scrollIntoView(),
  )
  const follow = afterPaint(() => {
    const next = groupInView(content)
    // Scrolling inside one group ends here, so the cards are redrawn only when another group comes
    // into view.
    if (next === shown) return
    shown = next
    draw()
  })
  whileShown(content, window, 'scroll', follow)
  // renderChoices folds by phone.matches, so crossing the width limit has to redraw the cards.
  whileShown(content, phone, 'change', draw)
  vm.onChange(container, draw)
  vm.follow(container)
  // Brings the card that the view model names to the middle of the window; without such a card
  // nothing scrolls.
  content.querySelector('[data-named]')?.scrollIntoView({ block: 'center' })
}
