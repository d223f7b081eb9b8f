/*
 * Draws the print tab with its filters, the number of cards to print and a few previews, and
 * passes the clicks on to the view model. The filters live in vm.place.print under the names that
 * data-print carries, so one change handler serves selects and switches alike. Each change forgets
 * the last run and draws again, and each drawing asks vm.printRun anew.
 */
import printIcon from 'lucide-static/icons/printer.svg?raw'
import { cardKey } from '../../core/engine/badges/print-run'
import { findTemplate } from '../../core/engine/badges/templates'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import type { AccreditationViewModel } from './accreditation.vm'
import { cardPicture } from './card-picture'
import type { Place } from './place'
import { kindTexts } from './texts'

/**
 * Counts groups, not people: each previewed group shows its first person only.
 */
const MOST_PREVIEWS = 3

type Filter = Place['print']

export function renderPrint(vm: AccreditationViewModel): Html {
  const { t } = vm.i18n
  const { people, badges } = vm.state
  const { print: filter, printed } = vm.place
  const { groups, count, without } = vm.printRun()
  // Models whose template findTemplate does not know are not offered; with none left, the warning
  // to create one appears.
  const cards = badges.cards.filter(({ template }) => findTemplate(template))
  // Session 0 is dropped, and the rest sorted as numbers: 10, 2, 0, 2 becomes 2, 10.
  const sessions = [...new Set(people.map(({ session }) => session))].filter(Boolean).sort((a, b) => a - b)

  // The comparison is strict and the change handler stores the text of the select, so each choice
  // has to be a string: session 2 is offered as '2'.
  const select = (
    name: keyof Filter,
    label: string,
    choices: readonly (readonly [value: string, label: string])[],
  ) => html`
    <label class="mw-field ${name === 'card' && 'mw-field--wide'}"><span class="mw-field__label">${label}</span>
      <select class="mw-input" data-print="${name}">
        ${choices.map(([value, text]) => html`<option value="${value}" ${value === filter[name] && html`selected`}>${text}</option>`)}
      </select></label>`
  const tick = (name: 'notPrinted' | 'withPhoto', label: string) => html`
    <label class="mw-check"><input type="checkbox" role="switch" data-print="${name}" ${filter[name] && html`checked`}><span>${label}</span></label>`

  // Drawing a preview also asks for the photo of its person; until that is read, the card gets an
  // empty one. Each group must hold at least one person. The button to mark cards needs both the
  // right to write and a run in vm.place.printed.
  return html`
    <section class="mw-card">
      <div class="mw-fields">
        ${select('card', t('acc.print.what', 'What'), [
          ['', t('acc.print.autoA', 'Badges (each person gets the model of their category)')],
          ...cards.map((card) => [cardKey(card), `${card.name} (${kindTexts(t)[card.type]})`] as const),
        ])}
        ${select('category', t('acc.col.category', 'Category'), [
          ['', t('acc.allCategories', 'Every category')],
          ...badges.categories.map(({ code, label }) => [code, label] as const),
        ])}
        ${select('session', t('acc.session', 'Session'), [
          ['', t('acc.allSessions', 'Every session')],
          ...sessions.map((session) => [String(session), String(session)] as const),
        ])}
      </div>
      <div class="acc-switches">
        ${tick('notPrinted', t('acc.print.notPrinted', 'Only those not printed yet'))}
        ${tick('withPhoto', t('acc.print.withPhoto', 'Only those with a photo'))}
      </div>
      ${!cards.length && html`<p class="mw-alert mw-alert--warning">${t('acc.print.noModel', 'Create a badge or bib model first (first tab).')}</p>`}
      <div class="mw-toolbar">
        <strong role="status">${t('acc.print.count', { n: count }, '{n} to print')}</strong>
        ${without > 0 && html`<span class="mw-muted">${t('acc.print.noCard', { n: without }, '{n} without a model for their category')}</span>`}
        <button class="mw-btn mw-btn--primary" type="button" data-role="print-cards" ${!count && html`disabled`} ${vm.busyWith() === 'print' && html`aria-busy="true"`}>${icon(printIcon)}${t('acc.print.go', 'Make the PDF')}</button>
        ${vm.mayWrite && printed && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="mark-printed">${t('acc.print.mark', { n: printed.ids.length }, 'Mark these {n} as printed')}</button>`}
      </div>
    </section>
    <div class="acc-previews">
      ${groups.slice(0, MOST_PREVIEWS).map(({ card, people: [first] }) => {
        vm.pictures.want([first!])
        const shown = { ...card, options: vm.shownOptions(card.options) }
        return html`<figure data-key="${cardKey(card)}">${cardPicture(shown, { ...first, photo: vm.pictures.of(first!) }, vm.context(), t)}<figcaption class="mw-muted">${card.name}</figcaption></figure>`
      })}
    </div>`
}

export function bindPrint(content: HTMLElement, vm: AccreditationViewModel) {
  on(content, 'change', '[data-print]', ({ dataset, type, checked, value }) => {
    // A switch tells its state by checked, a select by value.
    Object.assign(vm.place.print, { [dataset.print!]: type === 'checkbox' ? checked : value })
    // Cards made under the former filters can no longer be marked, and their button goes with the
    // drawing that follows.
    vm.place.printed = undefined
    vm.draw()
  })
  on(content, 'click', '[data-role=print-cards]', () => vm.print())
  on(content, 'click', '[data-role=mark-printed]', () => vm.markPrinted())
}
