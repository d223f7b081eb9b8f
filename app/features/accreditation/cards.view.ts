/*
 * Shows the card models as a grid, each with its picture, name, categories and buttons, and turns
 * clicks on them into calls on the view model. renderCards builds the markup from the badges
 * state, and bindCards listens on the surrounding element. The two sides meet only in data
 * attributes: renderCard writes the key made by cardKey, and the click handlers use the same
 * function to find the card again. Buttons that create, change or delete appear only with the
 * right to write, while printing is offered to everybody.
 */
import addIcon from 'lucide-static/icons/plus.svg?raw'
import type { CardModel } from '../../core/engine/badges/cards.store'
import { cardKey } from '../../core/engine/badges/print-run'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import type { AccreditationViewModel } from './accreditation.vm'
import { cardPicture } from './card-picture'
import { kindTexts, layoutName } from './texts'

/**
 * The picture decides more than the looks: when cardPicture returns false for an unknown template,
 * a label takes its place and the Modify button is left out, while Print and Delete don't depend
 * on it.
 */
function renderCard(card: CardModel, vm: AccreditationViewModel): Html {
  const { t } = vm.i18n
  const { type, name, template, options, categories } = card
  // The picture gets the options as vm.shownOptions returns them, not as the card stores them.
  const shown = { template, options: vm.shownOptions(options) }
  const picture = cardPicture(shown, vm.previewPerson(), vm.context(), t)
  const key = cardKey(card)
  return html`
    <li class="mw-card acc-model" data-key="${key}">
      <div class="acc-model__picture">${picture || html`<span class="acc-foreign">${t('acc.madeInIanseo', 'Made in Ianseo')}</span>`}</div>
      <div>
        <h2 class="mw-card__title">${name}</h2>
        <p class="mw-muted">${[kindTexts(t)[type], layoutName(template, t)].filter(Boolean).join(' · ')}</p>
        <p class="mw-muted">${categories.join(', ') || t('acc.allCategories', 'Every category')}</p>
      </div>
      <div class="mw-row acc-model__actions">
        ${vm.mayWrite && picture && html`<button class="mw-btn mw-btn--secondary" type="button" data-modify="${key}">${t('common.modify', 'Modify')}</button>`}
        <button class="mw-btn mw-btn--secondary" type="button" data-print-card="${key}">${t('acc.printThis', 'Print')}</button>
        ${vm.mayWrite && html`<button class="mw-btn mw-btn--ghost" type="button" data-delete-card="${key}">${t('common.delete', 'Delete')}</button>`}
      </div>
    </li>`
}

export function renderCards(vm: AccreditationViewModel): Html {
  const { t } = vm.i18n
  const { cards } = vm.state.badges
  const [badge, bib] = [t('acc.newBadge', 'New accreditation badge'), t('acc.newBib', 'New bib')]
  return html`
    <p class="mw-muted">${t('acc.cardsLead', 'Pick a layout, choose what it shows and your colours: Marwen places everything. Ianseo prints the same badges.')}</p>
    <ul class="mw-grid acc-models">
      ${cards.map((card) => renderCard(card, vm))}
      ${
        vm.mayWrite &&
        html`
          <li class="mw-card mw-card--secondary acc-new" data-key="new">
            <button class="mw-btn ${cards.length ? 'mw-btn--secondary' : 'mw-btn--primary'}" type="button" data-new="A">${icon(addIcon)}${badge}</button>
            <button class="mw-btn mw-btn--secondary" type="button" data-new="Q">${icon(addIcon)}${bib}</button>
          </li>`
      }
    </ul>`
}

export function bindCards(content: HTMLElement, vm: AccreditationViewModel) {
  const { i18n, place } = vm
  const { t } = i18n
  // Searches the current state at each click, so the handlers hold no cards of their own. The
  // assertion relies on the clicked key still belonging to a card in that state.
  const cardOf = (key?: string) => vm.state.badges.cards.find((card) => cardKey(card) === key)!

  // Anything but 'Q' counts as 'A', which narrows the attribute's free string to the two types.
  on<HTMLElement>(content, 'click', '[data-new]', ({ dataset }) => vm.newCard(dataset.new === 'Q' ? 'Q' : 'A'))
  on<HTMLElement>(content, 'click', '[data-modify]', ({ dataset }) => vm.editCard(cardOf(dataset.modify)))
  on<HTMLElement>(content, 'click', '[data-print-card]', ({ dataset }) => {
    // The choice is stored before the print view opens, so that it is already there when that view
    // is drawn.
    place.print.card = dataset.printCard!
    vm.open('print')
  })
  on<HTMLElement>(content, 'click', '[data-delete-card]', async ({ dataset }) => {
    // The card is looked up before the dialog waits for an answer, so the one deleted is the one
    // named in the title, even if the list changes in the meantime.
    const card = cardOf(dataset.deleteCard)
    const isMeant = await openConfirmDialog({
      i18n,
      title: card.name,
      danger: true,
      message: t('acc.confirmDelete', 'Delete this model?'),
      confirmLabel: t('common.delete', 'Delete'),
    })
    if (isMeant) await vm.deleteCard(card)
  })
}
