import type { Page } from 'playwright-core'
import { createRandom } from '../../support/shooting'
import { WALK_SEED } from './walk'

/** The row of digits of a French keyboard without Shift, from 0 on. */
const FRENCH_DIGITS = 'à&é"\'(-è_ç'

/** How long a hand takes from key to key, and until it goes past a card that stays empty. */
const TYPING = [45, 400] as const
const PASSING = [150, 600] as const
/** A worn key sends its press twice. */
const BOUNCE = [3, 38] as const

type Pause = readonly [least: number, most: number]

interface Stroke {
  key: string
  code: string
  text: string
  windowsVirtualKeyCode: number
}

const CODES: Record<string, Pick<Stroke, 'code' | 'text' | 'windowsVirtualKeyCode'>> = {
  Enter: { code: 'Enter', text: '\r', windowsVirtualKeyCode: 13 },
  '@': { code: 'Digit0', text: '@', windowsVirtualKeyCode: 48 },
}

function strokeOf(key: string, isFrench: boolean): Stroke {
  if (CODES[key]) return { key, ...CODES[key] }
  const isDigit = /^\d$/.test(key)
  const text = isDigit && isFrench ? FRENCH_DIGITS[Number(key)]! : key
  const windowsVirtualKeyCode = key.toUpperCase().charCodeAt(0)
  return { key: text, code: `${isDigit ? 'Digit' : 'Key'}${key.toUpperCase()}`, text, windowsVirtualKeyCode }
}

/**
 * A hand at the keyboard: now quick, now slow, and with an Enter that bounces. Each press carries the moment when it was
 * made, so that a busy machine changes nothing of it.
 */
export async function lendHand(page: Page, given: { seed?: number; isFrench?: boolean } = {}) {
  const { seed = Number(WALK_SEED), isFrench = seed % 2 > 0 } = given
  const random = createRandom(seed)
  const session = await page.context().newCDPSession(page)
  let last = 0

  async function strike(stroke: Stroke, [least, most]: Pause, isFirst: boolean) {
    // Mostly quick.
    const pause = least + random() ** 2 * (most - least)
    const at = isFirst ? Math.max(last + pause, Date.now()) : last + pause
    await new Promise((due) => setTimeout(due, at - Date.now()))
    last = at
    const timestamp = at / 1000
    await session.send('Input.dispatchKeyEvent', { type: 'keyDown', ...stroke, timestamp })
    await session.send('Input.dispatchKeyEvent', { type: 'keyUp', ...stroke, timestamp })
  }

  async function enter(pause: Pause, isFirst: boolean) {
    const stroke = strokeOf('Enter', isFrench)
    await strike(stroke, pause, isFirst)
    if (random() < 0.25) await strike(stroke, BOUNCE, false)
  }

  return {
    random,
    /** Types texts, each with its Enter, without a look at the screen; an empty one is only passed. */
    async type(...texts: readonly string[]) {
      let isFirst = true
      for (const text of texts) {
        for (const key of text) {
          await strike(strokeOf(key, isFrench), TYPING, isFirst)
          isFirst = false
        }
        await enter(text ? TYPING : PASSING, isFirst)
        isFirst = false
      }
    },
    /** Types keys alone. */
    async keys(text: string) {
      for (const [place, key] of [...text].entries()) await strike(strokeOf(key, isFrench), TYPING, !place)
    },
    enter: () => enter(PASSING, true),
    /** What a barcode reader sends. */
    async scan(code: string) {
      for (const [place, key] of [...code].entries()) await strike(strokeOf(key, false), [2, 12], !place)
      await strike(strokeOf('Enter', false), [2, 12], false)
    },
  }
}
export type PaperHand = Awaited<ReturnType<typeof lendHand>>
