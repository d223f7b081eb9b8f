import { isCoded, messageOf } from '../../errors'
import type { ApiClient } from '../../http/api-client'
import { isUnanswered } from '../../http/http-client'
import type { I18n, Translator } from '../../i18n/i18n'
import { type DatabaseState, DEFAULT_DATABASE_PORT, type SetupStatus } from '../../server-setup'
import { on, redraw } from '../dom'
import { mountGate } from '../gate/gate'
import { explainConnection } from './connection'
import { renderWizard, type WizardState } from './setup-wizard.view'

interface Answer {
  ok: boolean
  /** In the words of the database's driver, with its code. */
  error?: string
  code?: string
  state?: DatabaseState
}

/** Time to read that it worked. */
const RELOAD_MILLISECONDS = 900

function failure(error: unknown, { t }: Translator) {
  if (isUnanswered(error)) {
    return { text: t('errors.unanswered', 'Marwen does not answer. Check the network, then try again.') }
  }
  // Once somebody has chosen a database, only who signs in may choose another.
  if (isCoded(error, 'ALREADY_SET_UP') || isCoded(error, 'AUTH_REQUIRED')) {
    return { text: t('errors.ALREADY_SET_UP', 'Marwen has been set up in the meantime. Reload the page.') }
  }
  return { text: t('setup.error.failed', 'The database could not be prepared.'), detail: messageOf(error) }
}

/** Leads the organiser to the database that the server will use, and then reloads the page. */
export function mountSetupWizard({
  mountElementId,
  apiClient,
  i18n,
  initialStatus: { detected },
}: {
  mountElementId: string
  apiClient: Pick<ApiClient, 'post'>
  i18n: I18n
  initialStatus: SetupStatus
}) {
  const gate = mountGate(mountElementId, 'setup-wizard-styles', i18n)
  if (!gate) return
  const { host, dbName, user } = detected ?? { host: 'localhost', dbName: '', user: '' }
  const proposal = { host, port: DEFAULT_DATABASE_PORT, dbName, user, pass: '' }
  const state: WizardState = {
    phase: detected ? 'detect' : 'form',
    detected,
    form: proposal,
    found: null,
    problem: null,
    working: false,
  }
  const change = (changes: Partial<WizardState>) => {
    Object.assign(state, changes)
    redraw(gate, renderWizard(state, i18n))
  }

  /** Puts the focus where the next key belongs: what had it may be gone. */
  const focus = (selector: string) => gate.querySelector<HTMLElement>(selector)!.focus()

  async function ask(path: string, body?: object) {
    if (state.working) return false
    const { form } = state
    change({ working: true, problem: null })
    try {
      const { data } = await apiClient.post<Answer>(path, body)
      const problem = data.ok || data.state ? null : { text: explainConnection(data.code, i18n), detail: data.error }
      // Whoever has typed on meanwhile means another database.
      const found = (state.form === form && data.state) || null
      change({ working: false, problem, found })
      return data.ok
    } catch (error) {
      change({ working: false, problem: failure(error, i18n) })
      return false
    }
  }

  async function finish(path: string, body?: object) {
    if (!(await ask(path, body))) return
    change({ phase: 'done' })
    setTimeout(() => location.reload(), RELOAD_MILLISECONDS)
  }

  /** Looks at the database first, then takes it into use. */
  function proceed() {
    const { form, found } = state
    if (!found?.seeded && !found?.empty) return ask('/setup/test-connection', form)
    return finish('/setup/complete', { ...form, confirmSeed: !found.seeded })
  }

  const actions: Record<string, () => void> = {
    useDetected() {
      change({ phase: 'form', form: proposal, found: null })
      focus('.gate__button--primary')
      proceed()
    },
    typeIn() {
      change({ phase: 'form' })
      focus('input')
    },
    back() {
      change({ phase: 'detect', found: null, problem: null })
      focus('.gate__button--primary')
    },
    tryOut: () => finish('/setup/trial'),
  }

  on<HTMLButtonElement>(gate, 'click', '[data-action]', ({ dataset }) => actions[dataset.action!]!())
  on(gate, 'submit', 'form', (_form, event) => {
    event.preventDefault()
    proceed()
  })
  on(gate, 'input', 'input', ({ name, value }) => {
    const form = { ...state.form, [name]: name === 'port' ? Number(value) || DEFAULT_DATABASE_PORT : value }
    // What was found belongs to the database that was typed before.
    change({ form, found: null, problem: null })
  })
  change({})
}
