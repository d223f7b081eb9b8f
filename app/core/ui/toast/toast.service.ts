import type { I18n } from '../../i18n/i18n'
import { on, redraw } from '../dom'
import { html } from '../html'

export type ToastType = 'success' | 'info' | 'warning' | 'error'

export interface ToastOptions {
  title?: string
  message?: string
  /** Milliseconds on screen; the type's own time when absent. */
  duration?: number | null
  /** Stays until the user dismisses it. */
  sticky?: boolean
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
}

const TYPES: Record<ToastType, { title: string; duration: number }> = {
  success: { title: 'Success', duration: 3200 },
  info: { title: 'Info', duration: 4200 },
  warning: { title: 'Warning', duration: 6500 },
  error: { title: 'Error', duration: 9000 },
}

const VISIBLE = 4
const DUPLICATE_WINDOW = 2500
const TRANSLATION_KEY = /^[a-z][a-zA-Z0-9]*(\.[a-zA-Z0-9_-]+)+$/

type Content = string | ToastContent | null | undefined
type ToastCall = [first: Content, second?: string | ToastOptions, third?: ToastOptions]

const isRecord = (value: unknown): value is object => typeof value === 'object' && value !== null

/** Title, message and options from the forms of a call: (content), (message, options) or (title, message, options). */
function readCall(...[first, second, third]: ToastCall): ToastOptions {
  if (isRecord(first)) {
    const { title, message, options = first } = first
    return { ...options, title: options.title || title, message: options.message || message }
  }
  const options = isRecord(second) ? second : third
  const hasMessage = typeof second === 'string' && second.trim() !== ''
  const [title, message] = hasMessage ? [first, second] : ['', first]
  return { ...options, title: options?.title || title || '', message: options?.message || message || '' }
}

export interface ToastServiceOptions {
  i18n: Pick<I18n, 't'>
  now?: () => number
  timers?: Pick<typeof globalThis, 'setTimeout' | 'clearTimeout'>
}

/** Short notices of what the user just did; a few at a time, the others wait. */
export function createToastService({ i18n, now = Date.now, timers = globalThis }: ToastServiceOptions) {
  let region: HTMLElement | undefined
  let lastId = 0
  let active: Toast[] = []
  let queued: Toast[] = []
  let recent: { signature: string; id: number; time: number }[] = []
  const dismissals = new Map<number, ReturnType<typeof setTimeout>>()

  function draw() {
    if (!region) return
    region.hidden = !active.length
    redraw(
      region,
      html`${active.map(
        ({ id, type, title, message }) => html`
          <div class="mw-toast mw-toast--${type}" id="mw-toast-${id}" data-toast-id="${id}" role="${type === 'error' ? 'alert' : 'status'}" aria-atomic="true">
            <span class="mw-toast__tone" aria-hidden="true"></span>
            <div class="mw-toast__text">
              <strong>${title}</strong>
              ${message && html`<p>${message}</p>`}
            </div>
            <button class="mw-toast__close" type="button" data-toast-dismiss="${id}" aria-label="${i18n.t('toast.dismiss', 'Dismiss notification')}">×</button>
          </div>`,
      )}`,
    )
    for (const { id, duration, sticky } of active) {
      if (sticky || dismissals.has(id) || !(duration > 0 && duration < Number.POSITIVE_INFINITY)) continue
      dismissals.set(
        id,
        timers.setTimeout(() => dismiss(id), duration),
      )
    }
  }

  function dismiss(id: number | string) {
    const isOther = (toast: Toast) => toast.id !== Number(id)
    timers.clearTimeout(dismissals.get(Number(id)))
    dismissals.delete(Number(id))
    const waiting = queued.filter(isOther)
    const shown = active.filter(isOther)
    const moved = waiting.splice(0, VISIBLE - shown.length)
    active = [...shown, ...moved]
    queued = waiting
    draw()
  }

  /** Answers the id of the toast that shows the notice, null when there is nothing to say. */
  function show(type: ToastType, call: ToastOptions): number | null {
    const id = ++lastId
    const defaults = TYPES[type]
    if (!call.message && (call.title || defaults.title) === defaults.title) return null
    const title =
      call.title && call.title !== defaults.title ? call.title : i18n.t(`toast.title.${type}`, defaults.title)
    const message = TRANSLATION_KEY.test(call.message ?? '') ? i18n.t(call.message!) : (call.message ?? '')

    const time = now()
    const signature = [type, title, message].join('\n')
    recent = recent.filter((notice) => time - notice.time <= DUPLICATE_WINDOW)
    const earlier = recent.find((notice) => notice.signature === signature)
    if (earlier) return earlier.id
    recent.push({ signature, id, time })

    const { duration, sticky = false } = call
    const toast = { id, type, title, message, duration: duration ?? defaults.duration, sticky, createdAt: time }
    if (active.length < VISIBLE) active.push(toast)
    else queued.push(toast)
    draw()
    return id
  }

  return {
    success(...call: ToastCall) {
      return show('success', readCall(...call))
    },
    info(...call: ToastCall) {
      return show('info', readCall(...call))
    },
    warning(...call: ToastCall) {
      return show('warning', readCall(...call))
    },
    error(...call: ToastCall) {
      return show('error', readCall(...call))
    },

    dismiss,

    clear() {
      for (const timer of dismissals.values()) timers.clearTimeout(timer)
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
      draw()
    },
  }
}
export type ToastService = ReturnType<typeof createToastService>
