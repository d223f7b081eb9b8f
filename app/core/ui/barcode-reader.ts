import { whileShown } from './dom'

/** Fields in which typing stays. */
export const TEXTS = 'input:not([type=checkbox], [type=radio]), textarea'

/**
 * Sends what a barcode reader types to its field, wherever the focus is: outside of texts, letters and digits can be
 * meant for nothing else. `fieldOf` answers nothing while the screen takes no codes.
 */
export function takeScans(screen: HTMLElement, fieldOf: () => HTMLInputElement | null | undefined) {
  whileShown<KeyboardEvent>(screen, document, 'keydown', ({ key, ctrlKey, metaKey, altKey, target }) => {
    const isTyped = key.length === 1 && key !== ' ' && !ctrlKey && !metaKey && !altKey
    // The focus may be left anywhere in the page's frame, where Enter would lead away.
    const isElsewhere = document.body.classList.contains('mw-modal-open')
    if (!isTyped || isElsewhere || (target as Element).matches(TEXTS)) return
    const field = fieldOf()
    field?.focus({ preventScroll: true })
    field?.select()
  })
}

/** From key to key, a reader takes less, also without a cable. */
const READER_MILLISECONDS = 100
/** A hand takes more, also where it rolls over neighbouring keys. */
const HAND_MILLISECONDS = 50
const MODIFIERS = ['Shift', 'Control', 'Alt', 'AltGraph', 'CapsLock']
/** What readers send behind a code. */
const ENDS = ['Enter', 'Tab']
/** Shorter ones begin with their sign. */
const SIGNED = /^@./
const SHORTEST_WITHOUT_SIGN = 5

interface Heard {
  /** Whether a hand may mean the key. */
  isKnown: (event: KeyboardEvent) => boolean
  type: (event: KeyboardEvent) => void
  /** Gets the whole code. */
  scan: (code: string) => void
}

/**
 * Tells a barcode reader from a hand where letters and digits mean something by themselves: each key waits until no other
 * one has followed at once.
 */
export function hearReader({ isKnown, type, scan }: Heard) {
  let keys: KeyboardEvent[] = []
  let pause: ReturnType<typeof setTimeout> | undefined

  function isCode(text: string): boolean {
    if (SIGNED.test(text)) return true
    const isAtOnce = () =>
      keys.every(({ timeStamp }, at) => !at || timeStamp - keys[at - 1]!.timeStamp < HAND_MILLISECONDS)
    return keys.length >= SHORTEST_WITHOUT_SIGN && (!keys.every(isKnown) || isAtOnce())
  }

  /** Passes on what was heard; answers whether it was a code. */
  function end(): boolean {
    clearTimeout(pause)
    const heard = keys
    const text = heard.map(({ key }) => key).join('')
    const wasCode = isCode(text)
    keys = []
    if (wasCode) scan(text)
    else for (const event of heard) type(event)
    return wasCode
  }

  return {
    end,
    /** Answers whether the key waits, or ends a code. */
    hear(event: KeyboardEvent): boolean {
      const { key, timeStamp, repeat, ctrlKey, altKey, metaKey } = event
      if (repeat || MODIFIERS.includes(key)) return false
      // A page that is busy hears late of keys that a hand has pressed.
      if (keys.length && timeStamp - keys.at(-1)!.timeStamp > READER_MILLISECONDS) end()
      // Both of them together are the key for signs such as "@".
      const isTyped = key.length === 1 && !metaKey && ctrlKey === altKey
      if (!isTyped) return end() && ENDS.includes(key)
      keys.push(event)
      clearTimeout(pause)
      pause = setTimeout(end, READER_MILLISECONDS)
      return true
    },
  }
}
