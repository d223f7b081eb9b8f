/*
 * Draws the form for one card model in four steps beside a live preview, and writes each change
 * back into the open editor. renderEditor reads the editor, the badge settings and a preview
 * person, and makes the layout thumbnails and the large preview with the same cardPicture.
 * bindEditor changes vm.place.editor and then calls vm.draw(), so the previews follow every click
 * and keystroke. The changes stay in that editor until saveCard or closeEditor is called.
 */
import { LONGEST_TITLE, PAPERS, type Paper, TEXT_SIZES, type TextSize } from '../../core/engine/badges/card-options'
import { PALETTE } from '../../core/engine/badges/colors'
import { sheetLayout } from '../../core/engine/badges/sheet'
import { findTemplate, templatesFor } from '../../core/engine/badges/templates'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import type { AccreditationViewModel } from './accreditation.vm'
import { cardPicture } from './card-picture'
import type { Editor } from './place'
import { sizeTexts, templateTexts } from './texts'

/**
 * Each name has to be a key of the card options: it is used to read the option when drawing and
 * comes back through data-option as the key to change.
 */
type Switch = 'photo' | 'club' | 'category' | 'zones' | 'target' | 'qr' | 'logo'

const step = (number: number, title: string, content: Html) => html`
  <section class="mw-card">
    <h2 class="mw-card__title"><span class="acc-step">${number}</span>${title}</h2>
    ${content}
  </section>`

export function renderEditor(editor: Editor, vm: AccreditationViewModel): Html {
  const { t } = vm.i18n
  const { badges } = vm.state
  const { type, template, paper } = editor
  // These options, as vm.shownOptions returns them, feed the previews and the pressed and ticked
  // states. The title field reads editor.options.title instead, so it holds what the editor itself
  // has.
  const options = vm.shownOptions(editor.options)
  // The ticked categories are passed along so that the choice of preview person can take them into
  // account.
  const person = vm.previewPerson(editor.categories)
  const context = vm.context()
  const texts = templateTexts(t)
  // Relies on the editor's template being among those for its type; the hint and the sheet layout
  // below read from the result without a check.
  const chosen = templatesFor(type).find(({ id }) => id === template)!

  // Every layout is drawn with the same options and person, so the thumbnails differ by layout
  // alone. The data-template value is what a click writes into the editor.
  const layout = html`
    <div class="acc-layouts" role="group" aria-label="${t('acc.step.layout', 'Layout')}">
      ${templatesFor(type).map(
        ({ id, width, height }) => html`
          <button class="acc-layout" type="button" data-template="${id}" data-key="${id}" aria-pressed="${String(id === template)}">
            ${cardPicture({ template: id, options }, person, context, t)}
            <span>${texts[id].name}</span>
            <span class="mw-muted">${width} × ${height} mm</span>
          </button>`,
      )}
    </div>
    <p class="mw-muted">${texts[chosen.id].hint}</p>`

  // The third entry says whether the switch is offered, and leaving it out means yes through the
  // default where the list is drawn. Photo and zones need type 'A', and the logo needs one to be
  // set. A switch that isn't offered is only hidden: its option keeps its value.
  const switches: [Switch, string, isOffered?: boolean][] = [
    ['photo', t('acc.opt.photo', 'Photo'), type === 'A'],
    ['club', t('acc.opt.club', 'Club')],
    ['category', t('acc.opt.category', 'Category')],
    ['zones', t('acc.opt.zones', 'Access zones'), type === 'A'],
    ['target', t('acc.opt.target', 'Session and target')],
    ['qr', t('acc.opt.qr', 'QR code (entry control)')],
    ['logo', t('acc.opt.logo', 'Competition logo'), badges.logo !== ''],
  ]
  const content = html`
    <div class="acc-switches">
      ${switches.map(
        ([name, label, isOffered = true]) =>
          isOffered &&
          html`<label class="mw-check" data-key="${name}"><input type="checkbox" role="switch" data-option="${name}" ${options[name] && html`checked`}><span>${label}</span></label>`,
      )}
    </div>
    <label class="mw-field"><span class="mw-field__label">${t('acc.opt.title', 'Band text (empty = competition name)')}</span>
      <input class="mw-input" name="title" maxlength="${LONGEST_TITLE}" value="${editor.options.title}" placeholder="${badges.compName}" autocomplete="off"></label>`

  const colors = t('acc.colorByCategory', 'Colour of each category')
  // An empty colour means that each category uses its own, so the first chip carries an empty
  // data-color and is pressed while options.color is empty. A colour input can't be blank, so it
  // then shows the first colour of the palette without that being chosen.
  const look = html`
    <div class="mw-row">
      <button class="mw-chip" type="button" data-color="" title="${colors}" aria-pressed="${String(!options.color)}">${t('acc.colorByCategoryShort', 'By category')}</button>
      ${PALETTE.map((color) => html`<button class="acc-swatch" type="button" data-color="${color}" style="--color: #${color}" aria-label="#${color}" aria-pressed="${String(color === options.color)}"></button>`)}
      <label class="acc-other"><span>${t('acc.otherColor', 'Other colour')}</span>
        <input class="mw-input" type="color" name="color" value="#${(options.color || PALETTE[0]!).toLowerCase()}"></label>
    </div>
    <div class="mw-field" role="group" aria-labelledby="acc-text-size">
      <span class="mw-field__label" id="acc-text-size">${t('acc.textSize', 'Text size')}</span>
      <div class="mw-row">
        ${(Object.keys(TEXT_SIZES) as TextSize[]).map((size) => html`<button class="mw-chip" type="button" data-size="${size}" aria-pressed="${String(size === options.textSize)}">${sizeTexts(t)[size]}</button>`)}
      </div>
    </div>`

  // The number of cards on a sheet is columns times rows: 2 positions in xs and 5 in ys make 10
  // per sheet. It is worked out anew for the chosen template's measurements.
  const slots = sheetLayout(chosen.width, chosen.height)
  const papers: Record<Paper, string> = {
    A4: t('acc.paperA4', { n: slots.xs.length * slots.ys.length }, 'A4 sheets ({n} per sheet)'),
    card: t('acc.paperCard', 'One per page (badge printer)'),
  }
  const who = html`
    <label class="mw-field"><span class="mw-field__label">${t('acc.cardName', 'Name of this model')}</span>
      <input class="mw-input" name="name" maxlength="50" value="${editor.name}" autocomplete="off"></label>
    <fieldset class="mw-field">
      <legend class="mw-field__label">${t('acc.forCategories', 'Categories that get this model (none ticked = everyone without another model):')}</legend>
      <div class="mw-choices">
        ${badges.categories.map(({ code, label, color }) => html`<label class="mw-check" data-key="${code}"><input type="checkbox" data-category="${code}" ${editor.categories.includes(code) && html`checked`}><span class="acc-dot" style="--color: #${color}"></span><span>${label}</span></label>`)}
      </div>
    </fieldset>
    <div class="mw-row">
      ${PAPERS.map((kind) => html`<button class="mw-chip" type="button" data-paper="${kind}" aria-pressed="${String(kind === paper)}">${papers[kind]}</button>`)}
    </div>`

  // join turns a missing name into an empty string, so the caption never reads "undefined".
  const name = [person.givenName, person.familyName].join(' ')
  return html`
    <div class="acc-editor">
      <div class="mw-stack">
        ${step(1, t('acc.step.layout', 'Layout'), layout)}
        ${step(2, t('acc.step.content', 'What it shows'), content)}
        ${step(3, t('acc.step.look', 'Colours and size'), look)}
        ${step(4, t('acc.step.who', 'For whom, on what paper'), who)}
        <div class="mw-row mw-row--end">
          <button class="mw-btn mw-btn--secondary" type="button" data-role="cancel-card">${t('common.cancel', 'Cancel')}</button>
          <button class="mw-btn mw-btn--primary" type="button" data-role="save-card" ${vm.busyWith() === 'card' && html`aria-busy="true"`}>${t('acc.save', 'Save the model')}</button>
        </div>
      </div>
      <figure class="acc-preview">
        ${cardPicture({ template, options }, person, context, t)}
        <figcaption class="mw-muted">${t('acc.previewOf', { name }, 'Preview with {name}')}</figcaption>
      </figure>
    </div>`
}

/**
 * The listeners sit on the surrounding element and look up the editor in vm.place at each event,
 * so they hold on to no particular editor.
 */
export function bindEditor(content: HTMLElement, vm: AccreditationViewModel) {
  // Writes into the open editor object itself and then redraws, which is what brings the previews
  // up to date. With no editor open nothing is assigned, but the drawing still happens.
  const change = (changes: Partial<Editor>) => {
    if (vm.place.editor) Object.assign(vm.place.editor, changes)
    vm.draw()
  }
  // change replaces top-level fields whole, so the current options are spread first; passing {
  // title: 'Final' } alone would drop the colour, the text size and the switches.
  const changeOptions = (changes: Partial<Editor['options']>) => {
    const { editor } = vm.place
    if (editor) change({ options: { ...editor.options, ...changes } })
  }

  // The lookup turns the attribute's plain string into a known template id.
  on<HTMLElement>(content, 'click', '[data-template]', ({ dataset }) =>
    change({ template: findTemplate(dataset.template)!.id }),
  )
  on(content, 'change', '[data-option]', ({ dataset, checked }) => changeOptions({ [dataset.option!]: checked }))
  on(content, 'input', '.acc-editor [name=title]', ({ value }) => changeOptions({ title: value }))
  // The "by category" chip comes through here too, and its empty string clears the chosen colour.
  on<HTMLElement>(content, 'click', '[data-color]', ({ dataset }) => changeOptions({ color: dataset.color! }))
  // Options keep colours as upper-case digits without the #, the form compared with the palette to
  // mark the pressed swatch.
  on(content, 'input', '.acc-editor [name=color]', ({ value }) =>
    changeOptions({ color: value.slice(1).toUpperCase() }),
  )
  on<HTMLElement>(content, 'click', '[data-size]', ({ dataset }) =>
    changeOptions({ textSize: dataset.size as TextSize }),
  )
  on(content, 'input', '.acc-editor [name=name]', ({ value }) => change({ name: value }))
  on(content, 'change', '[data-category]', ({ dataset, checked }) => {
    // The code is removed first in either case, so ticking never adds it twice. With ['X', 'Y'],
    // unticking 'X' leaves ['Y'], and ticking it again gives ['Y', 'X']: the order is that of
    // ticking.
    const others = vm.place.editor!.categories.filter((code) => code !== dataset.category)
    change({ categories: checked ? [...others, dataset.category!] : others })
  })
  on<HTMLElement>(content, 'click', '[data-paper]', ({ dataset }) => change({ paper: dataset.paper as Paper }))
  on(content, 'click', '[data-role=cancel-card]', () => vm.closeEditor())
  on(content, 'click', '[data-role=save-card]', () => vm.saveCard())
}
