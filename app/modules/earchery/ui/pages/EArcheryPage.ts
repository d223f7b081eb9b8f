/*
 * Renders the archery game and wires it to its view model. `buildHtml` turns the state into
 * markup, and the mount callback sends clicks, presses and the arena's size back to the view
 * model. Between redraws a frame loop moves the target by writing its style straight to the
 * element. Target, shots and presses share one system of coordinates: pixels from the inner edge
 * of the arena's border.
 */
import type { ModuleBridgeContext } from '../../../../core/modules/bridge/module-bridge'
import { mountPage, type PagePlace } from '../../../../core/modules/module-kit'
import { find, on } from '../../../../core/ui/dom'
import { type Html, html } from '../../../../core/ui/html'
import { pageHeader } from '../../../../core/ui/page-header'
import type { EArcheryViewModel } from '../../application/earchery.vm'
import { MAX_SHOTS, type Target } from '../../domain/game'

/**
 * The value of the CSS `translate` property: x 12 and y 30 give "12px 30px". The template and the
 * frame loop both use it, so a redraw and a frame place the target alike.
 */
const placeOf = ({ x, y }: Pick<Target, 'x' | 'y'>) => `${x}px ${y}px`

function renderArena({ state, getMessage }: EArcheryViewModel, { t }: ModuleBridgeContext): Html {
  const { status, target, shots } = state
  return html`
    <div class="earchery-arena" data-role="arena" data-status="${status}" role="group" aria-label="${t('earchery.arena.title', 'The target moves: press on it to shoot')}">
      <span class="earchery-target" data-role="target" style="translate: ${placeOf(target)}; --radius: ${target.radius}px"></span>
      ${shots.map(({ id, label, points, ...place }) => html`<span class="earchery-shot" data-key="${id}" ${!points && html`data-missed`} style="translate: ${placeOf(place)}">${label}</span>`)}
      ${
        status !== 'running' &&
        html`
          <div class="earchery-overlay">
            <p>${getMessage()}</p>
            <button class="mw-btn mw-btn--primary" type="button" data-action="start">${status === 'finished' ? t('earchery.actions.restart', 'Play again') : t('earchery.actions.start', 'Start')}</button>
          </div>`
      }
    </div>`
}

function renderFigures(vm: EArcheryViewModel, { t }: ModuleBridgeContext): Html {
  const { score, bestScore, bestShot } = vm.state
  const figures = [
    [t('earchery.stats.score', 'Score'), score],
    [t('earchery.stats.accuracy', 'Hits'), `${vm.getAccuracy()} %`],
    [t('earchery.stats.bestShot', 'Best arrow'), bestShot ? bestShot.label : '—'],
    [t('earchery.stats.bestScore', 'Best score'), bestScore],
  ]
  return html`<dl class="earchery-figures">${figures.map(([label, figure]) => html`<div><dt>${label}</dt><dd>${figure}</dd></div>`)}</dl>`
}

export function buildHtml(vm: EArcheryViewModel, app: ModuleBridgeContext): Html {
  const { t } = app
  // The message has one place at a time: the arena's overlay when no game runs, this status line
  // during one. The paragraph itself stays in the page, so that screen readers notice its change
  // of text.
  const isRunning = vm.state.status === 'running'
  return html`
    <div class="mw-page">
      ${pageHeader({ title: t('earchery.title', 'Archery game') })}
      ${renderFigures(vm, app)}
      ${renderArena(vm, app)}
      <div class="earchery-message">
        <p role="status">${isRunning && vm.getMessage()}</p>
        ${isRunning && html`<button class="mw-btn mw-btn--ghost" type="button" data-action="reset">${t('earchery.actions.reset', 'Stop')}</button>`}
      </div>
      <ol class="earchery-shots" aria-label="${t('earchery.stats.shots', 'Arrows')}">
        ${Array.from({ length: MAX_SHOTS }, (_, index) => html`<li>${vm.state.shots[index]?.label}</li>`)}
      </ol>
    </div>`
}

export const mountEArcheryPage = (place: PagePlace<EArcheryViewModel>) =>
  mountPage(place, 'earchery', buildHtml, (vm, { signal }) => {
    // Looked up once. The listeners and the frame loop work on these very elements, so a redraw
    // has to keep them instead of putting new ones in their place.
    const { root } = place
    const arena = find(root, 'arena')
    const target = find(root, 'target')

    on<HTMLElement>(root, 'click', '[data-action=start]', vm.start, { signal })
    on<HTMLElement>(root, 'click', '[data-action=reset]', vm.reset, { signal })
    arena.addEventListener(
      'pointerdown',
      (event) => {
        // Presses on the overlay's button bubble up to the arena too; outside a running game they
        // keep their normal effect.
        if (vm.state.status !== 'running') return
        event.preventDefault()
        const { left, top } = arena.getBoundingClientRect()
        // The rectangle starts at the outside of the border, so the border's width is taken off as
        // well: a press at 150 with the arena at 40 and a border of 2 is a shot at x 108.
        vm.shoot({ x: event.clientX - left - arena.clientLeft, y: event.clientY - top - arena.clientTop })
      },
      { signal },
    )

    // `clientWidth` and `clientHeight` leave the border out, which matches the coordinates of the
    // shots.
    const measure = () => vm.resizeArena({ width: arena.clientWidth, height: arena.clientHeight })
    const watch = new ResizeObserver(measure)
    watch.observe(arena)
    // This calls `resizeArena` from within a store notification. It must not notify again for an
    // unchanged size, or the two would call each other without end.
    const unsubscribe = vm.store.subscribe(measure)
    signal.addEventListener('abort', unsubscribe)

    // Runs once per frame and asks for the next one itself, so returning early is what ends the
    // loop.
    function showFrame() {
      // Whoever leaves the screen tells nobody.
      if (signal.aborted || !root.isConnected) return watch.disconnect()
      // `tick` yields a place only when there is something to move; otherwise the style is left
      // alone.
      const moved = vm.tick()
      if (moved) target.style.translate = placeOf(moved)
      requestAnimationFrame(showFrame)
    }
    requestAnimationFrame(showFrame)
  })
