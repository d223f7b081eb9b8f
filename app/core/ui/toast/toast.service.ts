import { failureText, translated } from '../../i18n/failures'
import type { Translator } from '../../i18n/i18n'
import { on, redraw } from '../dom'
import { html } from '../html'

export type ToastType = 'success' | 'info' | 'warning' | 'error'

/** What the user may do about the notice at once, such as "Retry". */
interface ToastAction {
  label: string
  run: () => unknown
}

interface ToastOptions {
  title?: string
  message?: string
  /** Milliseconds on screen; the type's own time when absent. */
  duration?: number | null
  /** Stays until the user dismisses it. So does a toast with an action, unless it has a time of its own. */
  sticky?: boolean
  action?: ToastAction
  /** What has to be done about, by name: whoever has done so takes the notice back. */
  about?: readonly string[]
  /** About the competition that is open: the notice goes once another one is. */
  isOfCompetition?: boolean
}

/** A record is a toast in itself, or holds its options apart; an error shows its message. */
type ToastContent = ToastOptions & { options?: ToastOptions }

export interface Toast {
  id: number
  type: ToastType
  title: string
  message: string
  duration: number
  sticky: boolean
  createdAt: number
  action?: ToastAction
  about?: readonly string[]
  isOfCompetition?: boolean
}

const TYPES: Record<ToastType, { title: string; duration: number }> = {
  success: { title: 'Success', duration: 3200 },
  info: { title: 'Info', duration: 4200 },
  warning: { title: 'Warning', duration: 6500 },
  error: { title: 'Error', duration: 9000 },
}

const VISIBLE = 4
const DUPLICATE_MILLISECONDS = 2500

type Content = string | ToastContent | null | undefined
type ToastCall = [first: Content, second?: string | ToastOptions, third?: ToastOptions]

/** What tells one notice from another. */
const signatureOf = ({ type, title, message }: Pick<Toast, 'type' | 'title' | 'message'>) =>
  [type, title, message].join('\n')

const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null
const hasText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

/** Title, message and options from the forms of a call: (content), (message, options) or (title, message, options). */
function readCall([given, second, third]: ToastCall, i18n: Translator) {
  const first = given instanceof Error ? { ...given, message: failureText(given, i18n) } : given
  const options = isRecord(first) ? (first.options ?? first) : isRecord(second) ? second : third
  const said = isRecord(first) ? first : hasText(second) ? { title: first, message: second } : { message: first }
  return { ...options, title: options?.title || said.title || '', message: options?.message || said.message || '' }
}

/** Short notices of what the user just did; a few at a time, the others wait. */
export function createToastService({ i18n }: { i18n: Translator }) {
  let region: HTMLElement | undefined
  let lastId = 0
  let active: Toast[] = []
  let queued: Toast[] = []
  let recent: { signature: string; id: number; time: number }[] = []
  let competition = 0
  const dismissals = new Map<number, ReturnType<typeof setTimeout>>()

  function draw() {
    if (!region) return
    region.hidden = !active.length
    redraw(
      region,
      html`${active.map(
        ({ id, type, title, message, action }) => html`
          <div class="mw-toast mw-toast--${type}" id="mw-toast-${id}" data-toast-id="${id}" role="${type === 'error' ? 'alert' : 'status'}" aria-atomic="true">
            <span class="mw-toast__tone" aria-hidden="true"></span>
            <div class="mw-toast__text">
              <strong>${title}</strong>
              ${message && html`<p>${message}</p>`}
              ${action && html`<button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-toast-action="${id}">${action.label}</button>`}
            </div>
            <button class="mw-toast__close" type="button" data-toast-dismiss="${id}" aria-label="${i18n.t('toast.dismiss', 'Dismiss notification')}">×</button>
          </div>`,
      )}`,
    )
    for (const { id, duration, sticky } of active) {
      const leaves = !sticky && duration > 0 && Number.isFinite(duration)
      if (leaves && !dismissals.has(id)) dismissals.set(id, setTimeout(dismiss, duration, id))
    }
  }

  function dismiss(id: number | string) {
    const isOther = (toast: Toast) => toast.id !== Number(id)
    clearTimeout(dismissals.get(Number(id)))
    dismissals.delete(Number(id))
    const waiting = queued.filter(isOther)
    const shown = active.filter(isOther)
    const moved = waiting.splice(0, VISIBLE - shown.length)
    active = [...shown, ...moved]
    queued = waiting
    draw()
  }

  /** Lets the oldest notice that stays wait for a while: else no error would show any more behind four of them. */
  function makeRoom() {
    const staying = active.find(({ sticky }) => sticky)
    if (!staying) return
    active = active.filter((toast) => toast !== staying)
    queued.unshift(staying)
  }

  /** Answers the id of the toast that shows the notice, null when there is nothing to say. */
  function show(type: ToastType, call: ReturnType<typeof readCall>): number | null {
    const id = ++lastId
    const defaults = TYPES[type]
    const hasOwnTitle = call.title !== '' && call.title !== defaults.title
    if (!call.message && !hasOwnTitle) return null
    const title = hasOwnTitle ? call.title : i18n.t(`toast.title.${type}`, defaults.title)
    const message = translated(call.message, i18n)

    // The computer's own clock may be set back meanwhile.
    const time = performance.now()
    const signature = signatureOf({ type, title, message })
    recent = recent.filter((notice) => time - notice.time <= DUPLICATE_MILLISECONDS)
    const { duration, action, about, isOfCompetition, sticky = !!action && !duration } = call
    const isStanding = (other: Toast) => !action && other.sticky && signatureOf(other) === signature
    const earlier = recent.find((notice) => notice.signature === signature) ?? [...active, ...queued].find(isStanding)
    if (earlier) return earlier.id
    recent.push({ signature, id, time })

    const toast = {
      id,
      type,
      title,
      message,
      duration: duration ?? defaults.duration,
      sticky,
      createdAt: Date.now(),
      action,
      about,
      isOfCompetition,
    }
    if (active.length === VISIBLE) makeRoom()
    if (active.length < VISIBLE) active.push(toast)
    else queued.push(toast)
    draw()
    return id
  }

  return {
    success(...call: ToastCall) {
      return show('success', readCall(call, i18n))
    },
    info(...call: ToastCall) {
      return show('info', readCall(call, i18n))
    },
    warning(...call: ToastCall) {
      return show('warning', readCall(call, i18n))
    },
    error(...call: ToastCall) {
      return show('error', readCall(call, i18n))
    },

    dismiss,

    /** Takes the notices about another competition away. */
    openCompetition(tournamentId: number) {
      const isOther = competition && tournamentId !== competition
      competition = tournamentId
      if (isOther) for (const { id, isOfCompetition } of [...queued, ...active]) if (isOfCompetition) dismiss(id)
    },

    clear() {
      for (const timer of dismissals.values()) clearTimeout(timer)
      dismissals.clear()
      active = []
      queued = []
      draw()
    },

    getState: () => ({ active: active.map((toast) => ({ ...toast })), queued: queued.map((toast) => ({ ...toast })) }),

    /** Toasts given before appear now, for their full time. */
    mount(element: HTMLElement, { label = 'Notifications' } = {}) {
      region = element
      region.classList.add('mw-toast-region')
      region.role = 'region'
      region.ariaLive = 'polite'
      region.ariaLabel = label
      on<HTMLElement>(region, 'click', '[data-toast-dismiss]', (button) => dismiss(button.dataset.toastDismiss!))
      // Asynchronous, so that the page tells the user when this fails, too.
      on<HTMLElement>(region, 'click', '[data-toast-action]', async ({ dataset }) => {
        const toast = active.find(({ id }) => id === Number(dataset.toastAction))
        dismiss(dataset.toastAction!)
        await toast?.action?.run()
      })
      draw()
    },
  }
}
export type ToastService = ReturnType<typeof createToastService>
