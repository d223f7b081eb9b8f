/*
 * Draws the editor of the hall display and connects its fields and buttons to the view model.
 * Rendering runs from renderEditor to the selected tab and down to single pages; ids travel in
 * data attributes, which the handlers in bindEditor read to find the screen, page or channel in
 * the current state. Changes go to the view model, and the content is redrawn from the new state
 * rather than patched by the handlers. Attribute names are therefore a contract between the two
 * halves.
 */
import downIcon from 'lucide-static/icons/chevron-down.svg?raw'
import upIcon from 'lucide-static/icons/chevron-up.svg?raw'
import displayIcon from 'lucide-static/icons/monitor-play.svg?raw'
import editIcon from 'lucide-static/icons/pencil.svg?raw'
import addIcon from 'lucide-static/icons/plus.svg?raw'
import deleteIcon from 'lucide-static/icons/trash-2.svg?raw'
import { type ChannelArea, equalHeight } from '../../core/engine/display/channels'
import { CHANNEL_TYPES } from '../../core/engine/display/page-types'
import type { ColorColumn, PageEntry, ScreenView } from '../../core/engine/display/screens'
import type { Translate } from '../../core/i18n/i18n'
import { areAlike } from '../../core/records'
import { competitionPage } from '../../core/ui/competition-page'
import { find, on, redraw } from '../../core/ui/dom'
import { emptyState } from '../../core/ui/empty-state'
import { foldOut } from '../../core/ui/fold-out'
import { type Html, html } from '../../core/ui/html'
import { icon, renderIcon } from '../../core/ui/icons/icons'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { playerAddress } from '../../core/ui/player-address'
import { tabPanel, tabs } from '../../core/ui/tabs'
import { areasIn, renderChannels } from './channels.view'
import type { DisplayViewModel, Tab } from './display.vm'
import { openPage } from './page-dialog'
import { pageSummary } from './texts'

/** The colours that most want to change; the others keep what Ianseo has. */
const colorFields = (t: Translate): [ColorColumn, string][] => [
  ['TV_Page_BGColor', t('tv.color.page', 'Background')],
  ['TV_THTitle_BGColor', t('tv.color.title', 'Title bar')],
  ['TV_THTitle_Color', t('tv.color.titleText', 'Title text')],
  ['TV_TR_BGColor', t('tv.color.row', 'Rows')],
  ['TV_TRNext_BGColor', t('tv.color.rowAlt', 'Alternate rows')],
  ['TV_TR_Color', t('tv.color.text', 'Text')],
]

/**
 * Place counts from 0 among the pages of the screen, so the first page cannot move up and the
 * last, at count - 1, cannot move down.
 */
function renderPage(page: PageEntry, place: number, count: number, vm: DisplayViewModel): Html {
  const { t } = vm.i18n
  const { title, details } = pageSummary(page, t)
  // The attribute name carries the action and its value the page: "delete-page" on page 7 gives
  // data-delete-page="7", which the handler reads as dataset.deletePage.
  const button = (attribute: string, label: string, glyph: string, isDisabled = false) =>
    html`<button class="mw-btn mw-btn--ghost mw-btn--icon" type="button" ${html`data-${attribute}="${page.id}"`} data-once aria-label="${label}" title="${label}" ${isDisabled && html`disabled`}>${icon(glyph)}</button>`
  return html`
    <li class="mw-list__item" data-key="page-${page.id}">
      <span class="display-time mw-num">${page.time} s</span>
      <span class="mw-list__text">
        <span class="mw-list__title">${title}</span>
        <span class="mw-list__note">${details.join(' · ')}${page.kind === 'page' && !page.supported && html` <em>${t('tv.unsupported', 'shown by Ianseo only')}</em>`}</span>
      </span>
      ${
        vm.mayWrite &&
        html`
          <span class="display-actions">
            ${button('up', t('tv.up', 'Move up'), upIcon, place === 0)}
            ${button('down', t('tv.down', 'Move down'), downIcon, place === count - 1)}
            ${button('edit', t('common.edit', 'Edit'), editIcon)}
            ${button('delete-page', t('common.delete', 'Delete'), deleteIcon)}
          </span>`
      }
    </li>`
}

/**
 * The limits 10 and 80 of the text size are enforced by the change handler through the field's
 * validity. Colours are put in lower case for the colour field, and the handler turns them back to
 * upper case.
 */
function renderStyle({ id, font, colors }: ScreenView, { i18n: { t }, mayWrite }: DisplayViewModel): Html {
  const disabled = !mayWrite && html`disabled`
  return foldOut(
    { id: `display-style-${id}`, title: t('tv.style', 'Colours and text size') },
    html`
      <div class="display-style">
        <label class="mw-field"><span class="mw-field__label">${t('tv.font', 'Text size')}</span>
          <input class="mw-input" type="number" name="font" min="10" max="80" value="${font}" aria-describedby="display-font-${id}" ${disabled}></label>
        <p class="mw-field__hint display-font" id="display-font-${id}">${t('tv.fontHint', 'On a 55-inch TV, 45 can be read from 20 metres.')}</p>
        ${colorFields(t).map(
          ([column, label]) => html`
            <label class="mw-field"><span class="mw-field__label">${label}</span>
              <input class="mw-input" type="color" data-color="${column}" value="${colors[column].toLowerCase()}" ${disabled}></label>`,
        )}
      </div>`,
  )
}

/**
 * The data-screen attribute on the section is what screenOf climbs to from any field or button
 * inside, so those elements must stay within it.
 */
function renderScreen(screen: ScreenView, vm: DisplayViewModel): Html {
  const { t } = vm.i18n
  const { id, name, pages } = screen
  return html`
    <section class="mw-card mw-card--flush" data-screen="${id}" data-key="screen-${id}">
      <header class="mw-card__header display-head">
        <input class="mw-input display-name" name="name" maxlength="50" aria-label="${t('tv.ruleName', 'Screen name')}" value="${name}" ${!vm.mayWrite && html`disabled`}>
        <a class="mw-btn mw-btn--primary" target="_blank" rel="noopener" data-play href="${playerAddress({ play: id, competition: vm.tournamentId })}">${icon(displayIcon)}${t('tv.play', 'Show full screen')}</a>
        ${vm.mayWrite && html`<button class="mw-btn mw-btn--ghost" type="button" data-delete-screen="${id}">${t('common.delete', 'Delete')}</button>`}
      </header>
      ${
        pages.length
          ? html`<ol class="mw-list">${pages.map((page, place) => renderPage(page, place, pages.length, vm))}</ol>`
          : emptyState({
              icon: renderIcon('live'),
              title: t('tv.noPage', 'No page yet: add the first one below.'),
            })
      }
      <div class="display-foot">
        ${vm.mayWrite && html`<button class="mw-btn mw-btn--secondary" type="button" data-add-page="${id}">${icon(addIcon)}${t('tv.form.new', 'Add a page')}</button>`}
        ${renderStyle(screen, vm)}
      </div>
    </section>`
}

/**
 * The button for a new screen is the primary one as long as there is none, and steps back once a
 * screen exists.
 */
const renderScreens = (vm: DisplayViewModel): Html => html`
  ${vm.state.tv.rules.map((screen) => renderScreen(screen, vm))}
  ${
    vm.mayWrite &&
    html`
      <form class="mw-row" data-role="new-screen" data-once autocomplete="off">
        <input class="mw-input display-name" name="name" maxlength="50" aria-label="${vm.i18n.t('tv.ruleName', 'Screen name')}" placeholder="${vm.i18n.t('tv.newRulePlaceholder', 'e.g. Hall screen')}">
        <button class="mw-btn ${vm.state.tv.rules.length ? 'mw-btn--secondary' : 'mw-btn--primary'}">${vm.i18n.t('tv.newRule', 'New screen')}</button>
      </form>`
  }`

/**
 * Draws the tabs and the content of the selected one. The fields of the other tab are not in the
 * document, so text typed there and not saved is gone after a switch.
 */
function renderContent(vm: DisplayViewModel): Html {
  const { t } = vm.i18n
  const { rules, channels } = vm.state.tv
  return html`
    ${tabs({
      id: 'display',
      label: t('tv.title', 'Hall display'),
      selected: vm.tab,
      tabs: [
        { id: 'rules', label: t('tv.tab.rules', 'Screens'), count: rules.length },
        { id: 'channels', label: t('tv.tab.channels', 'Channels'), count: channels.length },
      ],
    })}
    ${tabPanel('display', vm.tab, vm.tab === 'rules' ? renderScreens(vm) : renderChannels(vm))}`
}

/**
 * The element with the role "content" is the part that bindEditor redraws. Title and lead stand
 * outside it and stay as first drawn.
 */
export function renderEditor(vm: DisplayViewModel): Html {
  const { t } = vm.i18n
  return competitionPage(
    vm,
    {
      title: t('tv.title', 'Hall display'),
      lead: t(
        'tv.lead',
        'Pages shown in rotation on a TV in the hall. A screen is a sequence of pages; a channel is a TV, possibly split in areas. Ianseo reads the same settings.',
      ),
      look: 'display',
    },
    html`<div class="mw-stack" data-role="content">${renderContent(vm)}</div>`,
  )
}

/**
 * Runs once per container. Handlers are registered on the container with a selector, because the
 * content is replaced on each redraw and listeners on single elements would go with it.
 */
export function bindEditor(container: HTMLElement, vm: DisplayViewModel) {
  const { i18n, state } = vm
  const { t } = i18n
  const content = find(container, 'content')
  // Reads vm.tab and the state anew on each call, so setting the tab before drawing is enough to
  // switch.
  const draw = () => redraw(content, renderContent(vm))
  // Looks the screen up in the current state by its id, so a handler compares with what is stored
  // now. It expects the element to lie within a section whose screen still exists.
  const screenOf = (element: Element) => {
    const id = Number(element.closest<HTMLElement>('[data-screen]')!.dataset.screen)
    return state.tv.rules.find((screen) => screen.id === id)!
  }
  const confirmed = (title: string, message: string) =>
    openConfirmDialog({ i18n, title, message, confirmLabel: t('common.delete', 'Delete'), danger: true })

  on(container, 'click', '[data-tab]', ({ dataset }) => {
    // The tab lives in the view model alone, and nothing is saved; hence the direct call of draw.
    vm.tab = dataset.tab as Tab
    draw()
  })
  // A window of its own is dragged to the projector, while its user works on in this one.
  on<HTMLAnchorElement>(container, 'click', '[data-play]', ({ href }, event) => {
    // Keeps the link from opening a tab besides the window. The address still comes from the link,
    // which also works without this handler.
    event.preventDefault()
    window.open(href, '_blank', 'popup,noopener,width=1280,height=720')
  })

  on<HTMLFormElement>(container, 'submit', '[data-role=new-screen]', async (form, event) => {
    event.preventDefault()
    await vm.addScreen(new FormData(form).get('name') as string)
    // The field is emptied after the screen has been added, so the typed name is still there if
    // adding fails.
    form.reset()
  })
  on(container, 'change', '[data-screen] [name=name]', (input) => {
    const screen = screenOf(input)
    const name = input.value.trim()
    // Patch and former value name the same single field, so the font and the colours are not part
    // of this save. A blank name is not sent, and the field returns to the stored one.
    if (name) vm.saveScreen(screen, { name }, { name: screen.name })
    else input.value = screen.name
  })
  on(container, 'change', '[data-screen] [name=font]', (input) => {
    const screen = screenOf(input)
    // Validity applies the limits of the field: with 45 stored, an entry of 90 is turned back to
    // 45, and so is an empty field, which would otherwise become 0.
    if (input.value && input.validity.valid) vm.saveScreen(screen, { font: Number(input.value) }, { font: screen.font })
    else input.value = String(screen.font)
  })
  // Sends one column with its former value, such as #FF0000 for a picked #ff0000. The upper case
  // matters for the comparison with stored colours, which are lowered just for the field.
  on(container, 'change', '[data-color]', (input) => {
    const screen = screenOf(input)
    const column = input.dataset.color as ColorColumn
    const colors = { [column]: input.value.toUpperCase() }
    vm.saveScreen(screen, { colors }, { colors: { [column]: screen.colors[column] } })
  })
  on(container, 'click', '[data-delete-screen]', async (button) => {
    // Id and name are taken before the question is asked, since a redraw in the meantime may
    // replace the button.
    const { id, name } = screenOf(button)
    if (await confirmed(name, t('tv.confirmDeleteRule', 'Delete this screen and its pages?'))) await vm.deleteScreen(id)
  })

  on(container, 'click', '[data-add-page]', (button) => openPage(vm, screenOf(button)))
  // The page is handed over as it stands in the state. openPage changes the page it is given and
  // adds one when it gets none.
  on(container, 'click', '[data-edit]', (button) => {
    const screen = screenOf(button)
    openPage(
      vm,
      screen,
      screen.pages.find(({ id }) => id === Number(button.dataset.edit)),
    )
  })
  on(container, 'click', '[data-up]', ({ dataset }) => vm.movePage(Number(dataset.up), -1))
  on(container, 'click', '[data-down]', ({ dataset }) => vm.movePage(Number(dataset.down), 1))
  on(container, 'click', '[data-delete-page]', ({ dataset }) => vm.deletePage(Number(dataset.deletePage)))

  // Gives the stored channel next to the areas as typed, so that callers can compare the two. The
  // sides include entries in other fields of the card that have not been saved yet.
  const channelOf = (element: Element) => {
    const card = element.closest<HTMLFormElement>('[data-channel]')!
    const channel = state.tv.channels.find(({ id }) => id === Number(card.dataset.channel))!
    return { card, channel, sides: areasIn(card, channel) }
  }
  /** Sends the areas only where one of them has changed: others may belong to Ianseo, or to another competition. */
  async function saveChannel(element: Element, change = (sides: ChannelArea[]) => sides) {
    const { card, channel, sides } = channelOf(element)
    // The change works on the typed areas, not the stored ones. Splitting or removing therefore
    // also saves what was typed elsewhere in the card.
    const next = change(sides)
    const isChanged = !areAlike(next, channel.sides)
    // The name is sent even when blank; the view model then replaces it with a numbered one.
    const name = (card.elements.namedItem('name') as HTMLInputElement).value
    // Former values go along for just those parts that are sent. If the name alone changes from
    // Hall to Foyer, the areas are absent from both objects.
    const was = { name: channel.name, ...(isChanged && { sides: channel.sides }) }
    await vm.saveChannel({ id: channel.id, name, ...(isChanged && { sides: next }) }, was)
  }
  on<HTMLFormElement>(container, 'submit', '[data-channel]', (form, event) => {
    event.preventDefault()
    saveChannel(form)
  })
  // A change of type is saved at once, as the redraw that follows brings the fields of the new
  // type.
  on<HTMLSelectElement>(container, 'change', '[data-channel] [name=type]', (select) => {
    const [first] = state.tv.rules
    const side = Number(select.closest<HTMLElement>('[data-side]')!.dataset.side)
    // An area that was a message has no screen field yet, so areasIn gives it ruleId 0. When it
    // becomes a screen it starts with the first one of this competition; without screens it stays
    // at 0.
    saveChannel(select, (sides) =>
      sides.map((area) =>
        area.side === side && area.type === CHANNEL_TYPES.rule && !area.ruleId && first
          ? { ...area, ruleId: first.id, tourCode: state.tv.tourCode }
          : area,
      ),
    )
  })
  on(container, 'click', '[data-split]', (button) =>
    saveChannel(button, (sides) => {
      // All areas, old and new, get the same height, which replaces heights set by hand. Sides
      // count from 0, so with areas 0 and 1 the added one is side 2 and the height is that for
      // three.
      const height = equalHeight(sides.length + 1)
      const added = { side: sides.length, type: CHANNEL_TYPES.text, ruleId: 0, tourCode: '', url: '', message: '' }
      return [...sides, added].map((area) => ({ ...area, height }))
    }),
  )
  // The remaining areas keep their side numbers and heights in what is sent. The button is missing
  // on a single area, so at least one is left.
  on(container, 'click', '[data-remove-area]', (button) =>
    saveChannel(button, (sides) => sides.filter(({ side }) => side !== Number(button.dataset.removeArea))),
  )
  on(container, 'click', '[data-delete-channel]', async (button) => {
    // As with screens, the channel is looked up before the dialog opens, while the button is
    // surely part of its card.
    const { id, name } = channelOf(button).channel
    if (await confirmed(name, t('tv.confirmDeleteChannel', 'Delete this channel?'))) await vm.deleteChannel(id)
  })
  // The empty name makes the view model number the channel. The first screen must exist here,
  // which the disabled button in renderChannels ensures.
  on(container, 'click', '[data-role=add-channel]', () =>
    vm.saveChannel({ name: '', sides: [{ type: CHANNEL_TYPES.rule, ruleId: state.tv.rules[0]!.id, height: '100%' }] }),
  )

  // The handlers that save do not draw by themselves; their result appears through this
  // registration.
  vm.onChange(container, draw)
  vm.follow(container)
}
