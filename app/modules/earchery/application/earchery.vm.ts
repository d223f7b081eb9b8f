/*
 * Stands between the page and the rules of the game: each method reads the state, lets a function
 * of the domain work out the next one, and stores it. The time of the last frame is kept here,
 * outside the store. `start` must come before `tick` has anything to move.
 */
import type { ModuleBridgeContext } from '../../../core/modules/bridge/module-bridge'
import {
  type Arena,
  calculateAccuracy,
  createInitialGameState,
  registerShot,
  resizeArena,
  startGame,
  updateTarget,
} from '../domain/game'
import type { EArcheryStore } from './earchery.store'

export function createEArcheryViewModel({ app, store }: { app: ModuleBridgeContext; store: EArcheryStore }) {
  let lastFrame = 0
  return {
    store,
    get state() {
      return store.getState()
    },

    start() {
      // Without this, the first step would count the time before the game began.
      lastFrame = performance.now()
      store.setState(startGame(store.getState()))
    },
    reset: () => store.setState(createInitialGameState()),

    /** Moves the target by the time since the last frame. The page moves its picture, and draws nothing anew. */
    tick() {
      const { status, target, arena } = store.getState()
      if (status !== 'running') return
      const now = performance.now()
      const moved = updateTarget(target, arena, (now - lastFrame) / 1000)
      lastFrame = now
      store.setState({ target: moved }, { silent: true })
      return moved
    },

    shoot(impact: { x: number; y: number }) {
      const state = store.getState()
      const next = registerShot(state, impact)
      // `registerShot` gives back the same object when the shot does not count, so nothing is
      // stored then. With a best of 95, a score of 100 raises it at once, and one of 90 leaves it.
      if (next !== state) store.setState({ ...next, bestScore: Math.max(next.bestScore, next.score) })
    },
    resizeArena(shown: Arena) {
      const state = store.getState()
      const next = resizeArena(state, shown)
      // Stores the two parts that a new size changes, and leaves score and shots alone.
      if (next !== state) store.setState({ arena: next.arena, target: next.target })
    },

    getAccuracy: () => calculateAccuracy(store.getState()),
    getMessage: () => app.t(`earchery.${store.getState().messageKey}`),
  }
}
export type EArcheryViewModel = ReturnType<typeof createEArcheryViewModel>
