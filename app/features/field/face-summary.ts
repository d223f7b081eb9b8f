/*
 * Shows in a drawer how many target faces a session needs, and takes in the spare rates and the
 * safety margin behind those numbers. The table and the copied text both get their rows and total
 * from orderOf, so they agree for the same field. An edited number goes to vm.orderFaces, which
 * saves it and has the screen drawn again; the drawer listens to such changes and renders its
 * content anew from vm.state.
 */
import { copyText } from '../../core/ui/copy-text'
import { on } from '../../core/ui/dom'
import { html } from '../../core/ui/html'
import { openDrawer } from '../../core/ui/modal/drawer'
import { faceIcon } from '../../core/ui/target-face/face'
import type { FieldViewModel } from './field.vm'
import { sessionLabel, sessionName } from './field-texts'
import { printTargetPlan } from './printed-plan'
import { orderOf } from './shown'

/**
 * Reads the field from vm.state on each call and keeps nothing, so a redraw of the drawer shows
 * the latest numbers.
 */
function renderSummary(vm: FieldViewModel) {
  const { t } = vm.i18n
  const { session, board } = vm.state.field
  const { rows, total } = orderOf(vm.state.field)
  const { margin } = board.faces
  // Label and tooltip of the four number columns. With the face column in front they make five,
  // which the colspans of 5 and of 4 plus 1 in the table count on; a further column has to change
  // those too.
  const headings = [
    [t('field.plan.faces.archers', 'Arch.'), t('field.plan.faces.archersHelp', 'Archers who shoot at it')],
    [t('field.plan.faces.start', 'Start'), t('field.plan.faces.startHelp', 'Pinned at the start')],
    [t('field.plan.faces.spare', 'Spare'), t('field.plan.faces.spareHelp', 'To replace worn ones')],
    [t('field.plan.faces.total', 'Total'), ''],
  ]
  // Inside the rows, total is that of one face and hides the outer total, which the table foot
  // shows for the whole order. The key of a face ties its input to its rate: it returns through
  // data-rate when the number is changed.
  return html`
    <p class="mw-muted">${[sessionLabel(session.order, vm.i18n), sessionName(session, vm.i18n)].filter(Boolean).join(' · ')}</p>
    <table class="field-faces">
      <thead><tr><th scope="col">${t('field.plan.faces.face', 'Face')}</th>${headings.map(([label, help]) => html`<th scope="col" class="mw-num" title="${help}">${label}</th>`)}</tr></thead>
      <tbody>
        ${rows.map(
          ({ key, face, archers, start, spare, total }) => html`
            <tr data-key="${key}">
              <th scope="row">${faceIcon(face, { size: 24 })}${face.label}</th>
              ${[archers, start, spare].map((number) => html`<td class="mw-num">${number}</td>`)}
              <td class="mw-num"><strong>${total}</strong></td>
            </tr>`,
        )}
        ${!rows.length && html`<tr><td colspan="5" class="mw-muted">${t('field.plan.faces.empty', 'No archer with a face in this session.')}</td></tr>`}
      </tbody>
      <tfoot>
        <tr>
          <th scope="row" colspan="4">${t('field.plan.faces.toOrder', 'To order')} <span class="mw-muted">${t('field.plan.faces.marginNote', { margin }, 'margin {margin} %')}</span></th>
          <td class="mw-num"><strong>${total}</strong></td>
        </tr>
      </tfoot>
    </table>
    <div class="mw-row">
      <button class="mw-btn mw-btn--secondary" type="button" data-role="copy">${t('field.plan.faces.copy', 'Copy the order')}</button>
      <button class="mw-btn mw-btn--primary" type="button" data-role="print">${t('field.plan.faces.print', 'Print the order')}</button>
    </div>
    <h3>${t('field.plan.faces.rates', 'Replacement rates')}</h3>
    <p class="mw-muted">${t('field.plan.faces.ratesHint', 'Spare faces per archer for the whole competition. A 122 cm face often lasts the whole day, a compound trispot is changed 4 to 8 times.')}</p>
    ${rows.map(
      ({ key, face, rate }) => html`
        <label class="field-rate">
          <span>${face.label}<small>${face.layout === 'shared' ? t('field.plan.faces.rateShared', 'per archer, + 1 per 10 butts') : t('field.plan.faces.ratePerArcher', 'spares per archer')}</small></span>
          <input class="mw-input" type="number" min="0" max="99" step="0.5" name="rate-${key}" data-rate="${key}" value="${rate}">
        </label>`,
    )}
    <label class="field-rate">
      <span>${t('field.plan.faces.margin', 'Safety margin')}<small>${t('field.plan.faces.marginHelp', '% on the total')}</small></span>
      <input class="mw-input" type="number" min="0" max="200" step="5" name="margin" value="${margin}">
    </label>`
}

/** The order as people paste it into a message. */
function orderText(vm: FieldViewModel): string {
  const { t } = vm.i18n
  const { rows, total } = orderOf(vm.state.field)
  // One line per face with its total alone, not split into start and spare. Without rows, just the
  // title and the total line remain.
  return [
    `${t('field.plan.faces.title', 'Face summary')} · ${sessionLabel(vm.state.field.session.order, vm.i18n)}`,
    ...rows.map((row) => `${row.face.label} · ${row.total}`),
    `${t('field.plan.faces.total', 'Total')} · ${total}`,
  ].join('\n')
}

/** Says how many faces to order, and lets the organiser change what is spare. */
export function openFaceSummary(vm: FieldViewModel) {
  const { i18n, toastService } = vm
  const title = i18n.t('field.plan.faces.title', 'Face summary')
  const drawer = openDrawer({ i18n, title, content: () => renderSummary(vm) })
  // Passes on just what was edited, and orderFaces adds the value it replaces. Raising the margin
  // from 10 to 15 sends margin 15 with a "was" of margin 10 and no rates. The drawer's title
  // doubles as the label of the save.
  const save = (change: Parameters<typeof vm.orderFaces>[0]) => vm.orderFaces(change, title)
  // orderFaces draws before the store has answered, so through this the new totals appear at once;
  // after a refusal the drawer is drawn again with what is stored.
  vm.onChange(drawer.element, drawer.draw)

  // Listens to "change" and not to "input", so a number is saved once it is committed, not on each
  // keystroke. An emptied field counts as 0, because Number('') is 0.
  on(drawer.element, 'change', '[data-rate]', ({ dataset, value }) =>
    save({ rates: { [dataset.rate!]: Number(value) } }),
  )
  on(drawer.element, 'change', '[name=margin]', ({ value }) => save({ margin: Number(value) }))
  on(drawer.element, 'click', '[data-role=print]', async () => printTargetPlan(vm, false))
  on(drawer.element, 'click', '[data-role=copy]', async () => {
    // Built before the try, because the catch needs the same text to show it in a message that
    // stays.
    const text = orderText(vm)
    try {
      await copyText(text)
      toastService.success(i18n.t('field.plan.faces.copied', 'Order copied.'))
    } catch {
      // The browser refuses: then it can be copied from here.
      toastService.info({ message: text, sticky: true, isOfCompetition: true })
    }
  })
}
