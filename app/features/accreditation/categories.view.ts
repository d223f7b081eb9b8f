/*
 * Draws the names of the areas and a table of categories with their colour, archer mark and
 * permitted zones, and reports each edit to the view model. An area is known by its position in
 * vm.areaNames(), and that index is the number shown in the tiles, the column heads and the
 * data-zone attributes. Edits go through nameArea and changeCategory, and the pending ones counted
 * in vm.place decide whether the save button can be pressed. Nothing is saved from here until that
 * button calls saveCategories.
 */
import type { BadgeCategory } from '../../core/engine/badges/categories'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import type { AccreditationViewModel } from './accreditation.vm'

const LONGEST_AREA = 30

/**
 * The data-code on the row is how bindCategories finds the category of a field, so each input has
 * to stay inside its row.
 */
function renderRow(category: BadgeCategory, names: readonly string[], vm: AccreditationViewModel): Html {
  const { t } = vm.i18n
  const { code, label, count, color, isAthlete, areas, star } = category
  const disabled = !vm.mayWrite && html`disabled`
  // A box is disabled for its own reason or for lack of write permission. The zone boxes pass star
  // as that reason: with all areas open, single zones can't be changed, though their ticks still
  // show what areas holds. A zone without an entry in areas counts as closed.
  const tick = (attributes: Html, label: string, isOn: boolean, isDisabled = false) =>
    html`<label class="mw-check"><input type="checkbox" ${attributes} aria-label="${label}" ${isOn && html`checked`} ${(isDisabled || !vm.mayWrite) && html`disabled`}></label>`
  return html`
    <tr data-code="${code}" data-key="${code}">
      <td data-label="${t('acc.col.category', 'Category')}"><span><span class="acc-dot" style="--color: #${color}"></span> ${label} <span class="mw-muted">${code}</span></span></td>
      <td class="mw-num" data-label="${t('acc.col.people', 'People')}">${count}</td>
      <td data-label="${t('acc.col.color', 'Colour')}"><input class="mw-input acc-color" type="color" data-field="color" value="#${color.toLowerCase()}" aria-label="${t('acc.col.color', 'Colour')}" ${disabled}></td>
      <td data-label="${t('acc.col.athlete', 'Archer')}">${tick(html`data-field="isAthlete"`, t('acc.col.athlete', 'Archer'), isAthlete)}</td>
      ${names.map((name, zone) => html`<td class="acc-zone" data-label="${zone} · ${name}">${tick(html`data-zone="${zone}"`, name, areas[zone] ?? false, star)}</td>`)}
      <td data-label="${t('acc.col.all', 'All')}">${tick(html`data-field="star"`, t('acc.allZones', 'All areas'), star)}</td>
    </tr>`
}

export function renderCategories(vm: AccreditationViewModel): Html {
  const { t } = vm.i18n
  const names = vm.areaNames()
  // Adds up both kinds of pending edits: two changed categories and no renamed area give 2 + 0 >
  // 0, so saving is enabled.
  const hasChanges = vm.place.categories.size + vm.place.areaNames.size > 0
  return html`
    <p class="mw-muted">${t('acc.catLead', 'A colour per category (badge band, category label) and the zones each one may enter. The zone numbers are printed on the badge.')}</p>
    <div class="acc-areas">
      ${names.map((name, zone) => html`<label class="acc-area" data-key="area-${zone}"><span class="acc-tile">${zone}</span><input class="mw-input" data-area="${zone}" name="area-${zone}" maxlength="${LONGEST_AREA}" value="${name}" aria-label="${t('acc.zone', { n: zone }, 'Zone {n}')}" autocomplete="off" ${!vm.mayWrite && html`disabled`}></label>`)}
    </div>
    <section class="mw-card mw-card--flush acc-categories">
      <table class="mw-table">
        <thead>
          <tr>
            <th scope="col">${t('acc.col.category', 'Category')}</th>
            <th scope="col" class="mw-num">${t('acc.col.people', 'People')}</th>
            <th scope="col">${t('acc.col.color', 'Colour')}</th>
            <th scope="col">${t('acc.col.athlete', 'Archer')}</th>
            ${names.map((name, zone) => html`<th scope="col" class="acc-zone" title="${name}">${zone}</th>`)}
            <th scope="col">${t('acc.col.all', 'All')}</th>
          </tr>
        </thead>
        <tbody>${vm.categories().map((category) => renderRow(category, names, vm))}</tbody>
      </table>
    </section>
    ${vm.mayWrite && html`<div class="mw-row"><button class="mw-btn mw-btn--primary" type="button" data-role="save-categories" ${!hasChanges && html`disabled`}>${t('acc.saveCats', 'Save colours and zones')}</button></div>`}`
}

export function bindCategories(content: HTMLElement, vm: AccreditationViewModel) {
  // Walks up from a field to its row. Both assertions hold because renderRow puts every such field
  // under a data-code.
  const codeOf = (field: Element) => field.closest<HTMLElement>('[data-code]')!.dataset.code!

  on(content, 'input', '[data-area]', ({ dataset, value }) => vm.nameArea(Number(dataset.area), value))
  // A colour input gives '#1a2b3c', while categories keep '1A2B3C'; renderRow goes the other way
  // when it fills the field.
  on(content, 'input', '[data-field=color]', (field) =>
    vm.changeCategory(codeOf(field), { color: field.value.slice(1).toUpperCase() }),
  )
  // The data-field value is used directly as the name of the changed property, so the markup has
  // to spell it exactly as the category does.
  on(content, 'change', '[data-field=isAthlete], [data-field=star]', (field) =>
    vm.changeCategory(codeOf(field), { [field.dataset.field!]: field.checked }),
  )
  // Passes on just the zone that was ticked: ticking zone 3 sends { areas: { 3: true } } and says
  // nothing about the others.
  on(content, 'change', '[data-zone]', (field) =>
    vm.changeCategory(codeOf(field), { areas: { [Number(field.dataset.zone)]: field.checked } }),
  )
  on(content, 'click', '[data-role=save-categories]', () => vm.saveCategories())
}
