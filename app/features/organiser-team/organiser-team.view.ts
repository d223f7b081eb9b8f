/*
 * Puts the team screen together and turns clicks, ticks and typing into calls on the view model. A
 * closed view model gets a message and no handlers; a full one gets the two columns and bindTeam.
 * Handlers are bound to the container and find their person or licence through data attributes,
 * while draw() renders the content anew from the view model. A timer delays the search while
 * somebody types, and a clock runs the countdown until the screen is left.
 */
import './organiser-team.css'
import type { TeamMember } from '../../core/engine/access/organiser-team.operations'
import { sendPageEvent } from '../../core/page-events'
import { competitionPage } from '../../core/ui/competition-page'
import { find, leavingOf, on, redraw } from '../../core/ui/dom'
import { emptyState } from '../../core/ui/empty-state'
import { type Html, html } from '../../core/ui/html'
import { renderIcon } from '../../core/ui/icons/icons'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { pageHeader } from '../../core/ui/page-header'
import { signInOff } from '../../core/ui/people/sign-in-off'
import { countdown, renderAdd, renderCode, renderInstallation } from './code.view'
import { type ClosedTeam, TEAM_ROLES, type TeamViewModel } from './organiser-team.vm'
import { renderFilter, renderPeople } from './people.view'

export { createTeamViewModel as createViewModel } from './organiser-team.vm'

const SEARCH_MILLISECONDS = 250

type ViewModel = TeamViewModel | ClosedTeam
/**
 * createTeamViewModel returns its closed form before it makes a view, so that key alone tells the
 * two apart.
 */
const isClosed = (vm: ViewModel): vm is ClosedTeam => !('view' in vm)

/** Where there is room for all, nothing is folded. */
const hasRoom = () => matchMedia('(width > 1000px)').matches

const renderContent = (vm: TeamViewModel): Html => html`
  <div class="mw-stack">${renderCode(vm)}${renderAdd(vm, hasRoom())}${renderInstallation(vm)}</div>
  <div class="mw-stack team-list">${renderFilter(vm)}${renderPeople(vm)}</div>`

const headerOf = ({ i18n: { t } }: ViewModel) => ({
  title: t('team.title', 'Team & devices'),
  lead: t('team.subtitle', 'Who works on this competition, with which role and from which device.'),
})

function renderClosed(vm: ClosedTeam): Html {
  const { t } = vm.i18n
  return html`
    <div class="mw-page">
      ${pageHeader(headerOf(vm))}
      ${
        vm.isSignInOff
          ? signInOff(t, vm.router)
          : emptyState({
              icon: renderIcon('account'),
              title: t('errors.TEAM_MANAGE_FORBIDDEN', 'Only an organiser of this competition can manage its team.'),
            })
      }
    </div>`
}

/**
 * draw() later replaces only what is inside the "content" element, so the page header stays as
 * first rendered.
 */
export const render = (vm: ViewModel): Html =>
  isClosed(vm)
    ? renderClosed(vm)
    : competitionPage(
        vm,
        { ...headerOf(vm), look: 'mw-page--wide' },
        html`<div class="team-layout" data-role="content">${renderContent(vm)}</div>`,
      )

export function bind(container: HTMLElement, vm: ViewModel) {
  if (!isClosed(vm)) bindTeam(container, vm)
}

function bindTeam(container: HTMLElement, vm: TeamViewModel) {
  const { view, i18n } = vm
  const { t } = i18n
  const content = find(container, 'content')
  const draw = () => redraw(content, renderContent(vm))
  // Works only for an element inside a [data-user] row whose person is still in the list; both are
  // taken for granted here.
  const memberOf = (element: Element) => {
    const { user } = element.closest<HTMLElement>('[data-user]')!.dataset
    return vm.state.items.find((member) => member.user === user)!
  }
  const confirmed = (title: string, message: string, confirmLabel: string) =>
    openConfirmDialog({ i18n, title, message, confirmLabel, danger: true })
  /** Whoever ends his own right to manage the team could not take that back. */
  const endsOwnRight = ({ user }: TeamMember, role = 'organizer') =>
    user === vm.user && !vm.isOwner && role === 'organizer'
  // Without a role it is about the whole person: undefined makes endsOwnRight fall back to
  // 'organizer', so removing oneself brings the sterner message too.
  const confirmedRemoval = (member: TeamMember, role?: string) =>
    confirmed(
      member.name,
      endsOwnRight(member, role)
        ? t('team.confirmOwn', 'This is you: you will no longer manage this team, and cannot take that back.')
        : t('team.confirmRemove', 'Remove this person from the competition?'),
      t('team.remove', 'Remove'),
    )
  /** The screen is closed to whoever has just lost that right. */
  const leaveIf = (isOver: boolean) => isOver && sendPageEvent('marwen:route-retry')

  on(container, 'change', '[name=filter]', ({ value }) => {
    view.filter = value
    draw()
  })
  on(container, 'change', '[name=invite-role]', ({ value, checked }) => {
    // Filtered from TEAM_ROLES rather than appended, so the list keeps that order and holds no
    // role twice. The changed role follows its box, the others stay as they were.
    view.inviteRoles = TEAM_ROLES.filter((role) => (role === value ? checked : view.inviteRoles.includes(role)))
    draw()
  })
  on(container, 'change', '[name=invite-chief]', ({ checked }) => {
    view.inviteChief = checked
  })

  /** On a phone the list may stand far below the code. */
  async function showCode(button: HTMLElement, making: Promise<boolean>) {
    button.ariaBusy = 'true'
    const isMade = await making
    button.ariaBusy = null
    // The view model has already told what went wrong, so the choice stays on screen for another
    // try.
    if (!isMade) return
    draw()
    const card = find(container, 'code')
    // Focus is moved without scrolling, so that the next line alone moves the page, and only as
    // far as needed.
    card.focus({ preventScroll: true })
    card.scrollIntoView({ block: 'nearest' })
  }
  on(container, 'click', '[data-role=show-code]', (button) => showCode(button, vm.createInvitation()))
  on(container, 'click', '[data-role=personal]', (button) => showCode(button, vm.personalInvitation(memberOf(button))))
  on(container, 'click', '[data-role=pair]', (button) => showCode(button, vm.pairingCode(memberOf(button))))
  on(container, 'click', '[data-role=hide-code]', () => vm.hideCode())

  on(container, 'change', '[name=role]', async (chip) => {
    const member = memberOf(chip)
    const { value: role, checked } = chip
    // Asks only before an untick that leaves the person without a role of this competition, or
    // that ends one's own right to manage. With scoring and referee both held, taking one away
    // needs no question.
    const isAsked = !checked && (vm.isLastRole(member, role) || endsOwnRight(member, role))
    // The browser has already cleared the box; after a refusal, drawing from the unchanged state
    // puts the tick back.
    if (isAsked && !(await confirmedRemoval(member, role))) return draw()
    await vm.tick(member.user, role, checked)
    leaveIf(!checked && endsOwnRight(member, role))
  })
  on(container, 'click', '[data-role=remove]', async (button) => {
    const member = memberOf(button)
    if (!(await confirmedRemoval(member))) return
    await vm.remove(member.user)
    leaveIf(endsOwnRight(member))
  })
  on<HTMLElement>(container, 'click', '[data-unpair]', async (button) => {
    const { unpair = '' } = button.dataset
    const message = t(
      'team.confirmUnpair',
      'Pellick on this phone is shut out at once, and needs a new code. A browser that is signed in there goes on until the person gets a new password or leaves the team. Invitations made before no longer count for this person, to other competitions either.',
    )
    if (await confirmed(memberOf(button).name, message, t('team.unpair', 'Unpair'))) await vm.revokeDevice(unpair)
  })

  // One timer for typing, adding and submitting. Each of them clears it, so a delayed search
  // cannot run after a newer action.
  let pause: ReturnType<typeof setTimeout> | undefined
  on(container, 'input', '[name=query]', ({ value }) => {
    clearTimeout(pause)
    // Counted from the last keystroke: typing at 0, 100 and 200 milliseconds gives one search, at
    // 450.
    pause = setTimeout(async () => {
      await vm.search(value)
      // Whom it finds stands below the field, and with that perhaps below the window.
      find(content, 'add').scrollIntoView({ block: 'nearest' })
    }, SEARCH_MILLISECONDS)
  })
  on<HTMLSelectElement>(container, 'change', '[name=add-role]', ({ value }) => {
    // No redraw: the select shows the choice by itself, and vm.add reads it when somebody is
    // added.
    view.addRole = value
  })
  const field = () => content.querySelector<HTMLInputElement>('[name=query]')!
  async function add(licence: string, name?: string) {
    clearTimeout(pause)
    // After a failure the typed text stays, so that it can be sent again.
    if (!(await vm.add(licence, name))) return
    field().value = ''
    field().focus()
  }
  on<HTMLElement>(container, 'click', '[data-add]', ({ dataset }) => {
    // The button stands in a row drawn from view.found, so the person is expected there.
    const { license, firstName, lastName } = view.found!.find((person) => person.license === dataset.add)!
    return add(license, `${firstName} ${lastName}`)
  })
  on(container, 'submit', '[data-role=add]', async (_form, event) => {
    event.preventDefault()
    // Enter may come before the search has.
    clearTimeout(pause)
    // view.query may lag behind the field by the delay above, and typedLicence depends on both the
    // query and its result. So the search is run at once and awaited. If it finds somebody, Enter
    // adds nobody, and the choice is made in the list.
    await vm.search(field().value)
    const licence = vm.typedLicence()
    if (licence) await add(licence)
  })

  const clock = setInterval(() => {
    // A personal invitation has only a last day, so there is nothing to count.
    if (!view.shown?.endsAt) return
    // Passing true sets view.hasEnded, which makes the card say that the code has expired.
    if (view.shown.endsAt <= Date.now()) vm.hideCode(true)
    // The code may be known before it is drawn.
    else container.querySelector('[data-role=countdown]')?.replaceChildren(countdown(vm))
  }, 1000)
  // Without this the interval would go on after the screen is left, and could still redraw it.
  leavingOf(container).addEventListener('abort', () => clearInterval(clock))

  // Registered before follow() is called, so that changes it brings find draw in place.
  vm.onChange(container, draw)
  vm.follow(container)
}
