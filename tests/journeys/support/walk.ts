import type { Page } from 'playwright-core'
import { createRandom } from '../../support/shooting'

/** A hand on a screen that was just opened. It throws once something else came of its steps than it meant. */
export interface Hand {
  take: (step: string) => Promise<void>
  /** Looks at all that was typed, once nothing is on its way any more. */
  end: () => Promise<void>
}

interface Walk {
  /** What the hand does at random, and more often what stands here twice. */
  steps: readonly string[]
  openPage: () => Promise<Page>
  /** Opens the screen with nothing typed yet, for one walk of several. */
  begin: (page: Page) => Promise<Hand>
}

interface Failure {
  steps: readonly string[]
  error: unknown
}

const SEARCH_MILLISECONDS = 120_000

async function walkAlong(steps: readonly string[], { openPage, begin }: Walk): Promise<Failure | undefined> {
  const page = await openPage()
  const hand = await begin(page)
  let taken = 0
  try {
    for (const step of steps) {
      taken++
      await hand.take(step)
    }
    await hand.end()
  } catch (error) {
    return { steps: steps.slice(0, taken), error }
  } finally {
    await page.context().close()
  }
}

/** Begins as late and leaves out as many steps as it can, while the rest still goes wrong. */
async function shorten(failure: Failure, walk: Walk): Promise<Failure> {
  const deadline = Date.now() + SEARCH_MILLISECONDS
  let shortest: Failure | undefined
  for (let last = 4; last < failure.steps.length && !shortest; last *= 2) {
    shortest = await walkAlong(failure.steps.slice(-last), walk)
  }
  shortest ??= failure
  for (let size = shortest.steps.length >> 1; size; size >>= 1) {
    for (let from = shortest.steps.length - size; from >= 0 && Date.now() < deadline; from -= size) {
      const fewer: readonly string[] = shortest.steps.toSpliced(from, size)
      shortest = (await walkAlong(fewer, walk)) ?? shortest
    }
  }
  return shortest
}

/** Another walk than that of every day: by its seed, by how many steps it has, or by the steps that a failure names. */
export const { WALK_SEED = '1', WALK_STEPS = '300' } = process.env

function drawSteps({ steps }: Walk): readonly string[] {
  if (!Number(WALK_STEPS)) return WALK_STEPS.split(', ')
  const random = createRandom(Number(WALK_SEED))
  return Array.from({ length: Number(WALK_STEPS) }, () => steps[Math.floor(random() * steps.length)]!)
}

/** Takes random steps on a screen. What goes wrong is told with the fewest steps that still lead there. */
export async function walkAtRandom(walk: Walk) {
  const failure = await walkAlong(drawSteps(walk), walk)
  if (!failure) return
  const { steps, error } = await shorten(failure, walk)
  const reason = error instanceof Error ? error.message : error
  throw new Error(`Seed ${WALK_SEED}: ${steps.join(', ')}. ${reason}`, { cause: error })
}
