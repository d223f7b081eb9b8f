/*
 * Draws the page on which a competition's victory ceremonies are prepared, and saves what is
 * changed there. Its sections show the ceremonies, the presenters, the options and the texts to be
 * read, all taken from the view model's config. `bind` turns each changed field into a save on the
 * view model, and when that reports a change, the whole content is drawn anew. The listeners sit
 * on the container around the content, so they outlast these redraws.
 */
import { emptyState } from '../../core/ui/empty-state'
import './awards.css'
import plusIcon from 'lucide-static/icons/plus.svg?raw'
import printIcon from 'lucide-static/icons/printer.svg?raw'
import {
  type AwardOptions,
  type AwardsConfig,
  type Ceremony,
  PRIZES,
  type Prize,
  parsePositions,
  TEXT_KEYS,
  type TextKey,
} from '../../core/engine/awards/ceremonies'
import { withDefaultTexts } from '../../core/engine/awards/default-texts'
import type { Translate } from '../../core/i18n/i18n'
import { competitionPage } from '../../core/ui/competition-page'
import { find, on, redraw } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import type { AwardsViewModel } from './awards.vm'
import { openPresenter } from './presenter-dialog'

export { createAwardsViewModel as createViewModel } from './awards.vm'

const LANGUAGES = ['fr', 'en', 'de', 'es', 'it', 'nl', 'pt']

/**
 * Gives false to whoever may write, which leaves the attribute out of the field.
 */
const disabledFor = ({ mayWrite }: AwardsViewModel) => !mayWrite && html`disabled`

/**
 * The select for the second language and the choice of which language goes first appear only while
 * `secondLanguage` is on.
 */
function renderOptions(vm: AwardsViewModel): Html {
  const { t } = vm.i18n
  const { options, languages } = vm.state.config
  // The checkbox bears the name of its option, which the listener in `bind` sends back as the key
  // to be saved.
  const choice = (name: keyof AwardOptions, label: string) => html`
    <label class="mw-check"><input type="checkbox" name="${name}" data-option ${options[name] && html`checked`} data-lock-write ${disabledFor(vm)}>${label}</label>`
  // A stored language that is not in `LANGUAGES` is added to the choice, as the select would
  // otherwise show another one as chosen. 'sv' makes an eighth option, while 'fr' is not listed
  // twice, thanks to the set.
  const language = (name: 'first' | 'second', label: string) => html`
    <label class="mw-field awards-language">
      <span class="mw-field__label">${label}</span>
      <select class="mw-input" name="${name}" data-language data-lock-write ${disabledFor(vm)}>
        ${[...new Set([...LANGUAGES, languages[name]])].map((code) => html`<option value="${code}" ${code === languages[name] && html`selected`}>${code.toUpperCase()}</option>`)}
      </select>
    </label>`
  return html`
    <section class="mw-card">
      <h2 class="mw-card__title">${t('awards.options', 'Options')}</h2>
      <div class="mw-row">
        ${language('first', t('awards.firstLanguage', 'Language'))}
        ${options.secondLanguage && language('second', t('awards.secondLanguageCode', 'Second language'))}
      </div>
      <div class="awards-options">
        ${choice('secondLanguage', t('awards.secondLanguage', 'Read in a second language, too'))}
        ${options.secondLanguage && choice('swapLanguages', t('awards.swap', 'Second language first'))}
        ${choice('representCountry', t('awards.representing', 'Say the club of each archer'))}
        ${choice('playAnthem', t('awards.anthem', 'Anthem for the winner'))}
      </div>
    </section>`
}

/**
 * A presenter is a tuple with the name at 1 and an optional note at 2. `data-presenter` holds the
 * index from 0, whereas the number shown counts from 1, as do the numbers that ceremonies store
 * for their prizes.
 */
function renderPresenters(vm: AwardsViewModel): Html {
  const { t } = vm.i18n
  return html`
    <section class="mw-card mw-card--flush">
      <header class="mw-card__header">
        <h2 class="mw-card__title">${t('awards.people', 'Presenters')}</h2>
        ${vm.mayWrite && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="add-presenter" data-lock-write>${icon(plusIcon)}${t('awards.addPerson', 'Add a presenter')}</button>`}
        <p class="mw-card__note">${t('awards.peopleHelp', 'Who hands over medals and gifts; choose them for each ceremony above.')}</p>
      </header>
      <ol class="mw-list">
        ${vm.state.config.awarders.map(
          (presenter, index) => html`
            <li><button class="mw-list__item" type="button" data-presenter="${index}" data-lock-write ${disabledFor(vm)}>
              <span class="mw-pill">${index + 1}</span>
              <span class="mw-list__text"><span class="mw-list__title">${presenter[1]}</span>${presenter[2] && html`<span class="mw-list__note">${presenter[2]}</span>`}</span>
            </button></li>`,
        )}
      </ol>
    </section>`
}

/** Events for places below the medals have no ceremony of their own, nor have those without archers. */
const isFinal = ({ finEvent, isMain, isShot }: AwardsConfig['available'][number]) =>
  Boolean(finEvent && isMain && isShot)

/**
 * A `finEvent` of 0 marks a ceremony for the qualification ranking; any other number marks one for
 * the finals.
 */
const kindOf = (t: Translate, { finEvent }: { finEvent: number }) =>
  finEvent ? t('awards.kind.final', 'Final ranking') : t('awards.kind.qualif', 'Qualification ranking')

/**
 * One table row. Its `data-key` leads the listeners back to the ceremony, and the name of each
 * input tells them which property to save, so neither can be renamed here alone. A ceremony that
 * is not included stays in the table, muted, and can be ticked again.
 */
function renderCeremony(ceremony: Ceremony, vm: AwardsViewModel, labels: Record<Prize, string>): Html {
  const { t } = vm.i18n
  const { awarders, options } = vm.state.config
  const { name, order, positions, nameTrans, included, key } = ceremony
  // The label for screen readers includes the ceremony's name, because the same column label
  // recurs in each row.
  const input = (field: string, label: string, value: string | number, look = '') => html`
    <input class="mw-input ${look}" name="${field}" value="${value}" aria-label="${`${label}, ${name}`}" autocomplete="off" data-lock-write ${disabledFor(vm)}>`
  const inSecond = t('awards.col.trans', 'Name (2nd language)')
  const [place, places] = [t('awards.col.order', 'Order'), t('awards.col.positions', 'Places')]
  // The value 0 means nobody, so presenters count from 1: the one at index 1 has the value 2 and
  // is selected if the ceremony holds 2 for this prize.
  const prize = (mark: Prize) => html`
    <td data-label="${labels[mark]}">
      <select class="mw-input" name="prize-${mark}" data-prize="${mark}" aria-label="${`${labels[mark]}, ${name}`}" data-lock-write ${disabledFor(vm)}>
        <option value="0">—</option>
        ${awarders.map((presenter, index) => html`<option value="${index + 1}" ${ceremony.awarders[mark] === index + 1 && html`selected`}>${presenter[1]}</option>`)}
      </select>
    </td>`
  return html`
    <tr data-key="${key}" ${!included && html`class="mw-muted"`}>
      <th scope="row">
        <label class="mw-check"><input type="checkbox" name="included" ${included && html`checked`} data-lock-write ${disabledFor(vm)}>
          <span>${name}<small>${kindOf(t, ceremony)}${ceremony.team > 0 && ` · ${t('awards.kind.team', 'teams')}`}</small></span></label>
        ${options.secondLanguage && html`<label class="awards-second"><small>${inSecond}</small>${input('nameTrans', inSecond, nameTrans)}</label>`}
      </th>
      <td data-label="${place}">${input('order', place, order, 'awards-short')}</td>
      <td data-label="${places}">${input('positions', places, positions, 'awards-places')}</td>
      ${PRIZES.map(prize)}
      <td>${vm.mayWrite && html`<button class="mw-btn mw-btn--ghost" type="button" data-remove="${key}" data-lock-write>${t('awards.remove', 'Remove')}</button>`}</td>
    </tr>`
}

function renderCeremonies(vm: AwardsViewModel): Html {
  const { t } = vm.i18n
  const { ceremonies, available } = vm.state.config
  // Decides whether the button that adds all finals at once is offered; without a final among the
  // available events it would add nothing.
  const finals = available.filter(isFinal)
  const labels = {
    1: t('awards.col.medals', 'Medals'),
    2: t('awards.col.gifts', 'Gifts'),
    S: t('awards.col.special', 'Special prize'),
  }
  // The order has to match the cells of `renderCeremony`: name, order, places, then one column for
  // each entry of `PRIZES`. The column of the remove buttons has an empty cell as its head.
  const columns = [
    t('awards.col.ceremony', 'Ceremony'),
    t('awards.col.order', 'Order'),
    t('awards.col.positions', 'Places'),
    ...PRIZES.map((prize) => labels[prize]),
  ]
  return html`
    <section class="mw-card mw-card--flush">
      <header class="mw-card__header">
        <h2 class="mw-card__title">${t('awards.ceremonies', 'Ceremonies')}</h2>
        <p class="mw-card__note">${t('awards.ceremoniesHelp', 'One ceremony per event (finals) or per category (qualification ranking). Places to reward, order, and who presents medals, gifts and the special prize.')}</p>
      </header>
      ${
        ceremonies.length
          ? html`
            <table class="mw-table awards-table">
              <thead><tr>${columns.map((column) => html`<th scope="col">${column}</th>`)}<td></td></tr></thead>
              <tbody>${ceremonies.map((ceremony) => renderCeremony(ceremony, vm, labels))}</tbody>
            </table>`
          : emptyState({ icon: renderIcon('finals'), level: 3, title: t('awards.none', 'No ceremony yet.') })
      }
      ${
        vm.mayWrite &&
        available.length > 0 &&
        html`
          <div class="mw-row awards-add">
            <select class="mw-input" name="available" aria-label="${t('awards.add', 'Add a ceremony')}" data-lock-write>
              ${available.map((item) => html`<option value="${item.key}" ${item.key === vm.chosen.key && html`selected`}>${item.name} — ${kindOf(t, item)}</option>`)}
            </select>
            <button class="mw-btn mw-btn--secondary" type="button" data-role="add" data-once data-lock-write>${t('awards.addBtn', 'Add')}</button>
            ${finals.length > 0 && html`<button class="mw-btn ${ceremonies.length ? 'mw-btn--secondary' : 'mw-btn--primary'}" type="button" data-role="add-finals" data-lock-write>${t('awards.addAll', 'Add every event with finals')}</button>`}
          </div>`
      }
    </section>`
}

/**
 * The record type demands a label for each `TextKey`, so a new key does not compile until it has
 * one. `bind` uses the same labels to name what is being saved.
 */
const textLabels = (t: Translate): Record<TextKey, string> => ({
  intro: t('awards.text.intro', 'Introduction ($a = event)'),
  award1: t('awards.text.award1', 'Medals presented by ($a)'),
  award2: t('awards.text.award2', 'Gifts presented by ($a)'),
  special: t('awards.text.special', 'Special prize ($a)'),
  med1: t('awards.text.med1', '1st place'),
  med2: t('awards.text.med2', '2nd place'),
  med3: t('awards.text.med3', '3rd place'),
  med4: t('awards.text.med4', '4th place'),
  representing: t('awards.text.representing', 'Representing ($a = club)'),
  representingTeam: t('awards.text.representingTeam', 'Team representing ($a)'),
  anthem: t('awards.text.anthem', 'Anthem'),
  applause: t('awards.text.applause', 'Applause'),
})

function renderTexts(vm: AwardsViewModel): Html {
  const { t } = vm.i18n
  const { config } = vm.state
  const labels = textLabels(t)
  // What the fields show comes through `withDefaultTexts`, not straight from `config.texts`.
  const texts = withDefaultTexts(config)
  // Slot 1 belongs to the first language and slot 2 to the second. With the second language
  // switched off, its texts are not drawn, but nothing here removes them from the config.
  const slots = config.options.secondLanguage ? ([1, 2] as const) : ([1] as const)
  return foldOut(
    { id: 'awards-texts', title: t('awards.texts', 'Texts read by the announcer') },
    html`
      <p class="mw-muted">${t('awards.textsHelp', 'Ianseo’s texts for the chosen language; $a is replaced by the event, the presenter or the club.')}</p>
      ${TEXT_KEYS.map(
        (key) => html`
          <div class="awards-text" data-text="${key}">
            <span class="mw-field__label">${labels[key]}</span>
            ${slots.map((slot) => html`<textarea class="mw-input" rows="2" name="${key}-${slot}" data-slot="${slot}" aria-label="${`${labels[key]}, ${config.languages[slot === 1 ? 'first' : 'second'].toUpperCase()}`}" data-lock-write ${disabledFor(vm)}>${texts[key][slot]}</textarea>`)}
          </div>`,
      )}`,
  )
}

/**
 * Used for the first drawing and for each later one, so both give the same page.
 */
const renderContent = (vm: AwardsViewModel): Html => html`
  ${renderCeremonies(vm)}
  <div class="awards-columns">${renderPresenters(vm)}${renderOptions(vm)}</div>
  ${renderTexts(vm)}`

/**
 * The title and the print button stand outside the `content` element and are therefore not redrawn
 * on a change.
 */
export function render(vm: AwardsViewModel): Html {
  const { t } = vm.i18n
  return competitionPage(
    vm,
    {
      title: t('awards.title', 'Victory ceremonies'),
      lead: t(
        'awards.lead',
        'Prepare the ceremonies and print the announcer’s script with the podiums of the moment. Saved as Ianseo saves them.',
      ),
      phase: 'tournamentData',
      look: 'mw-page--wide awards',
      actions: html`<button class="mw-btn mw-btn--primary" type="button" data-role="print">${icon(printIcon)}${t('awards.print', 'Print the script')}</button>`,
    },
    html`<div class="mw-stack" data-role="content">${renderContent(vm)}</div>`,
  )
}

export function bind(container: HTMLElement, vm: AwardsViewModel) {
  const { i18n, state } = vm
  const { t } = i18n
  const content = find(container, 'content')
  const options = t('awards.options', 'Options')
  // Looks the ceremony up at each event instead of remembering it, since the config may have
  // changed in the meantime. The `!` relies on the element lying in a row that was drawn from this
  // same list.
  const ceremonyOf = (element: Element) =>
    state.config.ceremonies.find(({ key }) => key === element.closest<HTMLElement>('tr')?.dataset.key)!

  on(container, 'click', '[data-role=print]', () => vm.printsService.printCeremonies(vm.tournamentId))
  // A save takes the new value, the former one and a label. For a checkbox the former value is
  // simply the opposite: ticking the anthem sends true with false as what was there before.
  on(container, 'change', '[data-option]', ({ name, checked }) =>
    vm.saveSettings({ options: { [name]: checked } }, { options: { [name]: !checked } }, options),
  )
  on<HTMLSelectElement>(container, 'change', '[data-language]', ({ name, value }) => {
    const language = name as 'first' | 'second'
    // The select already holds the new language when this runs, so the former one has to come from
    // the config.
    vm.saveSettings(
      { languages: { [language]: value } },
      { languages: { [language]: state.config.languages[language] } },
      options,
    )
  })
  on(container, 'click', '[data-role=add-presenter]', () => openPresenter(vm))
  // The index comes out of the markup as text. 0 is a valid one and means the first presenter, so
  // it must not be treated as absent.
  on(container, 'click', '[data-presenter]', ({ dataset }) => openPresenter(vm, Number(dataset.presenter)))

  on<HTMLTextAreaElement>(container, 'change', '[data-slot]', (field) => {
    const key = field.closest<HTMLElement>('[data-text]')!.dataset.text as TextKey
    const slot = Number(field.dataset.slot) as 1 | 2
    // Takes the former text from the config itself rather than from the field, whose text has gone
    // through `withDefaultTexts` and may differ from what is stored.
    const was = { texts: { [key]: { [slot]: state.config.texts[key][slot] } } } as object
    vm.saveSettings({ texts: { [key]: { [slot]: field.value.trim() } } }, was, textLabels(t)[key])
  })

  // One listener for all inputs of the table, told apart by name. The prize selects are no `input`
  // elements and have their own listener below.
  on(container, 'change', '.awards-table input', (input) => {
    const ceremony = ceremonyOf(input)
    const { name, value, checked } = input
    if (name === 'included') vm.saveCeremony(ceremony, { included: checked })
    if (name === 'nameTrans') vm.saveCeremony(ceremony, { nameTrans: value.trim() })
    // What can be no place does not stay in its field as if it were stored.
    if (name === 'order') {
      // ' 07 ' becomes '7'. An empty field, '-3' or '2a' does not consist of digits alone, so the
      // stored order returns to the field and is what gets saved.
      input.value = /^\d+$/.test(value.trim()) ? String(Number(value)) : String(ceremony.order)
      vm.saveCeremony(ceremony, { order: Number(input.value) })
    }
    if (name === 'positions') {
      const positions = parsePositions(value).join(',')
      // The parsed places are written back, so [1, 2, 3] reads '1,2,3'. Emptying the field on
      // purpose stores no places, but text in which no place is found brings the stored ones back.
      input.value = positions || !value.trim() ? positions : ceremony.positions
      vm.saveCeremony(ceremony, { positions: input.value })
    }
  })
  on<HTMLSelectElement>(container, 'change', '[data-prize]', (select) => {
    const ceremony = ceremonyOf(select)
    const prize = select.dataset.prize as Prize
    // The other prizes are copied along, so that the saved record still names their presenters.
    // Choosing the dash sends 0.
    vm.saveCeremony(ceremony, { awarders: { ...ceremony.awarders, [prize]: Number(select.value) } })
  })
  on(container, 'click', '[data-remove]', async (button) => {
    // Name and key are taken before the question is asked, because a redraw may replace the button
    // while the dialog is open.
    const { name, key } = ceremonyOf(button)
    const confirmLabel = t('awards.remove', 'Remove')
    const message = t('awards.confirmDelete', 'Remove this ceremony?')
    if (await openConfirmDialog({ i18n, title: name, message, confirmLabel, danger: true })) await vm.remove(key)
  })
  // Remembered in the view model because each redraw builds this select anew and marks the option
  // whose key is kept there.
  on<HTMLSelectElement>(container, 'change', '[name=available]', ({ value }) => {
    vm.chosen.key = value
  })
  // Reads the select itself, as the option it shows from the start triggers no change event and so
  // might not be in `vm.chosen`.
  on(container, 'click', '[data-role=add]', () =>
    vm.add([content.querySelector<HTMLSelectElement>('[name=available]')!.value]),
  )
  // Filters at the moment of the click, so the keys sent match the events available by then.
  on(container, 'click', '[data-role=add-finals]', () =>
    vm.add(state.config.available.filter(isFinal).map(({ key }) => key)),
  )

  vm.onChange(container, () => redraw(content, renderContent(vm)))
  vm.follow(container)
}
