/*
 * Draws the settings pane that links this computer to a Marwen web and moves competitions between
 * the two. An unlinked computer gets a login form; a linked one gets the state of its link and two
 * lists of competitions. Everything is drawn from the one mutable state object of the view model:
 * handlers change it or let the view model change it, then draw renders the whole pane anew. The
 * lists are read separately from the link, so the pane can stand there with a loading line or a
 * problem in their place.
 */
import './web-link.css'
import { isCoded } from '../../core/errors'
import { languageOf } from '../../core/i18n/days'
import { writeDay } from '../../core/i18n/typed'
import { on, redraw } from '../../core/ui/dom'
import { textField } from '../../core/ui/form/fields'
import { bindForm, createForm, type Form, submitButton, submitProblem } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { openConfirmDialog } from '../../core/ui/modal/dialogs'
import { whileWorking } from '../../core/ui/modal/working'
import type { ServiceLocator } from '../../core/ui/services'
import { paneHeader } from './pane-parts'
import { createWebLinkViewModel, type WebLinkViewModel } from './web-link.vm'

interface Typed {
  baseUrl: string
  user: string
  password: string
}

interface ViewModel extends WebLinkViewModel {
  form: Form<Typed>
}

/**
 * The spread copies only the outer object. The state inside stays the very object that the
 * functions of the view model write to, which is how a redraw sees their results. Change its
 * fields and never put another object in its place.
 */
export async function createViewModel(locator: ServiceLocator): Promise<ViewModel> {
  const vm = await createWebLinkViewModel(locator)
  const form = createForm({ id: 'web-link', i18n: vm.i18n, values: { baseUrl: '', user: '', password: '' } })
  return { ...vm, form }
}

/**
 * Where authBaseUrl is empty the two method buttons are left out, so state.method keeps its first
 * value, 'password', and the Marwen texts do not appear.
 */
function renderForm({ i18n: { t }, form, state, authBaseUrl }: ViewModel): Html {
  // Keeps the browser from capitalizing, correcting or spell-checking an address or a login, where
  // one changed letter makes linking fail.
  const verbatim = html`autocapitalize="none" autocorrect="off" spellcheck="false"`
  // Each pair holds a value of state.method and its label. The value travels through data-method
  // and comes back in the click handler of bind, so it must stay one that the state knows.
  const methods = [
    ['password', t('settings.remote.link.withPassword', 'With my login')],
    ['marwen', t('settings.remote.link.withMarwen', 'With my Marwen account')],
  ]
  const isMarwen = state.method === 'marwen'
  return html`
    <section class="mw-card">
      <div class="mw-card__header">
        <h3 class="mw-card__title">${t('settings.remote.link.title', 'Link this computer to a Marwen web')}</h3>
        <p class="mw-card__note">${t('settings.remote.link.hint', 'Work on the same competitions as the Marwen web of your club, and take them to the field even without internet.')}</p>
      </div>
      <form class="mw-form" data-form="web-link" novalidate>
        ${textField(form, 'baseUrl', t('settings.remote.link.address', 'Address of the Marwen web'), {
          required: true,
          attributes: html`placeholder="https://marwen.club.fr" inputmode="url" ${verbatim}`,
        })}
        ${
          authBaseUrl &&
          html`
            <div class="mw-segments">
              ${methods.map(([method, name]) => html`<button type="button" data-method="${method}" aria-pressed="${String(method === state.method)}">${name}</button>`)}
            </div>`
        }
        ${textField(
          form,
          'user',
          isMarwen
            ? t('settings.remote.link.email', 'Email of the Marwen account')
            : t('settings.remote.link.user', 'Login on the Marwen web'),
          { required: true, attributes: html`autocomplete="username" ${verbatim}` },
        )}
        ${textField(form, 'password', t('settings.remote.link.password', 'Password'), {
          type: 'password',
          required: true,
          attributes: html`autocomplete="current-password"`,
        })}
        ${isMarwen && html`<p class="mw-muted">${t('settings.remote.link.marwenHint', 'Your login on the Marwen web must be your licence number.')}</p>`}
        ${submitProblem(form)}
        ${submitButton(form, t('settings.remote.link.submit', 'Link'))}
      </form>
    </section>`
}

function renderLink({ i18n: { t }, state }: ViewModel): Html {
  const { status, busy } = state
  if (!status.linked) return html``
  // The online field is true, false or the text 'revoked', and String() makes a key of this table
  // out of each. With false the key is 'false', which gives the neutral pill with 'Not connected'.
  // A further value needs its own entry, or the destructuring throws.
  const [tone, name] = {
    true: ['success', t('settings.remote.state.online', 'Connected')],
    false: ['neutral', t('settings.remote.state.offline', 'Not connected')],
    revoked: ['danger', t('settings.remote.state.revoked', 'Access removed')],
  }[String(status.online) as 'true' | 'false' | 'revoked']
  // While any work is busy, a pull or push included, the unlink button is disabled, so the link is
  // not cut halfway through a transfer. The address is shown without its scheme, and the login
  // stands in for a missing name.
  return html`
    <section class="mw-card">
      <div class="mw-card__header">
        <h3 class="mw-card__title">${t('settings.remote.linked.title', 'Linked to a Marwen web')} <span class="mw-pill mw-pill--${tone}">${name}</span></h3>
        <button class="mw-btn mw-btn--secondary" type="button" data-role="unlink" ${busy && html`disabled`}>${t('settings.remote.unlink', 'Unlink')}</button>
        <p class="mw-card__note"><strong>${status.baseUrl.replace(/^https?:\/\//, '')}</strong> · ${status.name || status.user} (${status.user})</p>
      </div>
      ${status.online === 'revoked' && html`<p class="mw-alert mw-alert--warning">${t('settings.remote.revokedHint', 'This computer was removed from the Marwen web or the account was disabled: unlink, then link again.')}</p>`}
    </section>`
}

/**
 * Empty facts are dropped before joining, so that no separator is left standing alone. Passing
 * false as the button gives a row that can only be read.
 */
const row = (name: string, facts: readonly string[], button: Html | false) => html`
  <li class="mw-list__item">
    <div class="mw-list__text">
      <span class="mw-list__title">${name}</span>
      <span class="mw-list__note">${facts.filter(Boolean).join(' · ')}</span>
    </div>
    ${button}
  </li>`

const list = (title: string, note: string | false, rows: readonly Html[], empty: string) => html`
  <section class="mw-card mw-card--flush">
    <div class="mw-card__header">
      <h3 class="mw-card__title">${title}</h3>
      ${note && html`<p class="mw-card__note">${note}</p>`}
    </div>
    ${rows.length ? html`<ul class="mw-list web-link__list">${rows}</ul>` : html`<p class="web-link__empty mw-muted">${empty}</p>`}
  </section>`

/**
 * The order of the checks matters: a problem comes before the loading line, because a first read
 * that failed leaves tournaments undefined and the pane would otherwise seem to load for ever.
 */
function renderLists({ i18n, state }: ViewModel): Html {
  const { t } = i18n
  const { status, tournaments, problem, busy } = state
  if (!status.linked) return html``
  if (problem) {
    return html`
      <p class="mw-alert mw-alert--warning">
        ${problem} <button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-role="reload">${t('settings.remote.retry', 'Try again')}</button>
      </p>`
  }
  // Undefined only until the first read after a change of the link succeeds. A later read keeps
  // the former lists on screen until the new ones arrive.
  if (!tournaments) return html`<p class="mw-waiting" role="status">${t('settings.remote.loading', 'Loading…')}</p>`
  const dayOf = (day: string) => writeDay(day, i18n.getLocale())
  // A moment is written in the time zone of this computer, with the date and the time both short.
  const timeOf = (time: string) =>
    new Date(time).toLocaleString(languageOf(i18n.getLocale()), { dateStyle: 'short', timeStyle: 'short' })
  // The date of the last pull goes first, even if there is a local copy too. The second text is
  // for a competition that has a local copy but no such date.
  const whereabouts = ({ pulledAt, local }: (typeof tournaments)['web'][number]) => {
    if (pulledAt) return t('settings.remote.web.pulledAt', { date: timeOf(pulledAt) }, 'On this computer, got {date}')
    if (local) return t('settings.remote.web.localCopy', 'A competition with this code is on this computer')
    return t('settings.remote.web.notHere', 'Not on this computer yet')
  }
  // The action is also the value that state.busy takes while it runs. With busy at 'push 12', the
  // button for 'push 12' is marked as working and the others are disabled; with busy empty neither
  // applies.
  const button = (action: string, label: string, look = 'secondary') => html`
    <button class="mw-btn mw-btn--${look}" type="button" data-take="${action}" ${busy === action && html`aria-busy="true"`} ${busy && busy !== action && html`disabled`}>${label}</button>`
  // Competitions of the web are asked for by code, local ones are sent by their local id. Without
  // canCreate the second list explains why in a note and its rows have no button.
  return html`
    ${list(
      t('settings.remote.web.title', 'Competitions on the Marwen web'),
      false,
      tournaments.web.map((one) =>
        row(
          one.name || one.code,
          [one.code, dayOf(one.from), whereabouts(one)],
          one.pulledAt
            ? button(`pull ${one.code}`, t('settings.remote.web.refresh', 'Get again'), 'ghost')
            : button(`pull ${one.code}`, t('settings.remote.web.pull', 'Get it')),
        ),
      ),
      t('settings.remote.web.empty', 'No competition on the Marwen web for this account.'),
    )}
    ${list(
      t('settings.remote.local.title', 'Competitions only on this computer'),
      !status.canCreate &&
        t(
          'settings.remote.local.noRight',
          'Sending a competition to the Marwen web is for its owner and the organizers of every competition.',
        ),
      tournaments.localOnly.map((one) =>
        row(
          one.name || one.code,
          [one.code, dayOf(one.from)],
          status.canCreate && button(`push ${one.localId}`, t('settings.remote.local.push', 'Send to the web')),
        ),
      ),
      t('settings.remote.local.empty', 'Every competition of this computer is on the Marwen web.'),
    )}`
}

/**
 * Only status.linked decides between the form and the linked view, so linking or unlinking swaps
 * them at the next draw.
 */
export const render = (vm: ViewModel): Html => {
  const { t } = vm.i18n
  return html`
    ${paneHeader(t('settings.remote.title', 'Marwen web'))}
    ${vm.state.status.linked ? html`${renderLink(vm)}${renderLists(vm)}` : renderForm(vm)}`
}

export function bind(pane: HTMLElement, vm: ViewModel) {
  const { i18n, form, state, toastService, authBaseUrl } = vm
  const { t } = i18n
  const draw = () => redraw(pane, render(vm))
  // The first draw removes an old problem before the read begins, the second shows the outcome. A
  // failed read ends up in state.problem instead of being thrown, so callers may start this
  // without awaiting it.
  const load = async () => {
    state.problem = ''
    draw()
    await vm.readTournaments()
    draw()
  }

  // Frame for unlink, pull and push. An error ends in a toast and goes no further, so busy is
  // reset and the pane redrawn after failures too. Work that fails has to throw before its own
  // success toast.
  async function working(busy: typeof state.busy, work: () => Promise<unknown>) {
    state.busy = busy
    draw()
    try {
      await work()
    } catch (error) {
      toastService.error(error as Error)
    }
    state.busy = ''
    draw()
  }

  // Only a competition with a local copy needs consent, since pulling replaces that copy;
  // otherwise isWanted is true at once and no dialog opens. The question comes before working, so
  // a refusal leaves the state untouched.
  async function pull(code: string) {
    const isHere = state.tournaments?.web.find((one) => one.code === code)?.local
    const isWanted =
      !isHere ||
      (await openConfirmDialog({
        i18n,
        title: t('settings.remote.pullTitle', 'Replace the competition of this computer?'),
        message: t(
          'settings.remote.pullConfirm',
          { code },
          'The competition {code} of this computer will be replaced by the one of the Marwen web.',
        ),
        confirmLabel: t('settings.remote.pullReplace', 'Replace'),
        danger: true,
      }))
    if (!isWanted) return
    await working(`pull ${code}`, async () => {
      await vm.pull(code)
      toastService.success(t('settings.remote.pulled', { code }, 'Competition {code} is now on this computer.'))
    })
  }

  // The list is searched only to name the competition in the texts; the view model gets the id
  // itself.
  async function push(id: number) {
    const { code = '' } = state.tournaments?.localOnly.find(({ localId }) => localId === id) ?? {}
    const isWanted = await openConfirmDialog({
      i18n,
      title: t('settings.remote.pushTitle', { code }, 'Send {code} to the Marwen web?'),
      message: t(
        'settings.remote.pushConfirm',
        'The web then has the competition for everybody, and this computer goes on with its copy of it.',
      ),
      confirmLabel: t('settings.remote.local.push', 'Send to the web'),
    })
    if (!isWanted) return
    const label = t('settings.remote.pushing', { code }, 'Sending {code} to the Marwen web…')
    await working(`push ${id}`, async () => {
      // Everybody gets a new id: nobody may type for the former ones meanwhile.
      await whileWorking(label, vm.push(id)).catch((error) => {
        // Only a code that is already taken gets a text of its own. Other errors pass unchanged,
        // and either way working shows them and the success toast below is skipped.
        if (!isCoded(error, 'CODE_EXISTS')) throw error
        throw new Error(
          t(
            'settings.remote.pushExists',
            { code },
            'A competition with the code {code} already exists on the Marwen web: sending refused.',
          ),
        )
      })
      toastService.success(t('settings.remote.pushed', { code }, 'Competition {code} sent to the Marwen web.'))
    })
  }

  bindForm(pane, form, {
    draw,
    // The login loses spaces around it, while the password is sent exactly as typed. If linking
    // throws, nothing below runs and the typed password stays in the form.
    async save(values) {
      await vm.link({ ...values, user: values.user.trim(), method: state.method, authBaseUrl })
      // The form object lives as long as the pane, so the password would otherwise still be in it
      // after a later unlink.
      form.values.password = ''
      toastService.success(t('settings.remote.linkedToast', 'Computer linked to the Marwen web.'))
      // Not awaited, so saving is over before the lists are there. The first draw inside it
      // already swaps the form for the linked view.
      load()
    },
  })
  on<HTMLElement>(pane, 'click', '[data-method]', ({ dataset }) => {
    state.method = dataset.method as typeof state.method
    draw()
  })
  on(pane, 'click', '[data-role=reload]', load)
  on(pane, 'click', '[data-role=unlink]', async () => {
    const isWanted = await openConfirmDialog({
      i18n,
      title: t('settings.remote.unlinkConfirm', 'Unlink this computer?'),
      message: t(
        'settings.remote.unlinkHint',
        'Competitions stay here. What the web does not have yet waits until the computer is linked again.',
      ),
      confirmLabel: t('settings.remote.unlink', 'Unlink'),
    })
    if (!isWanted) return
    await working('unlink', async () => {
      await vm.unlink()
      toastService.success(t('settings.remote.unlinked', 'Computer unlinked.'))
    })
  })
  // Undoes the action text of the list buttons: 'pull ABC' gives the code 'ABC', 'push 12' gives
  // the id 12. A code must not contain a space, because only the part before the next one is used.
  on<HTMLElement>(pane, 'click', '[data-take]', ({ dataset: { take = '' } }) => {
    const [action, what = ''] = take.split(' ')
    return action === 'pull' ? pull(what) : push(Number(what))
  })
  if (state.status.linked) load()
}
