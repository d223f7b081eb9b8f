/*
 * Fills a TV's player with the areas of a channel, or with a single screen, and keeps them
 * current. A check reads the sides at binding and again 15 seconds after each check has ended. The
 * areas are rebuilt only when the answer differs from what stands, and a message takes their place
 * when nothing stands yet or the channel is gone. Each area then runs by itself and leaves a
 * function behind that fits its text, which is called for all areas whenever their box changes
 * size.
 */
import './player.css'
import { type ChannelArea, sideHeights } from '../../../core/engine/display/channels'
import { CHANNEL_TYPES } from '../../../core/engine/display/page-types'
import { isCoded } from '../../../core/errors'
import { isReplaced, openNewRelease } from '../../../core/http/release'
import { failureText } from '../../../core/i18n/failures'
import { inTime } from '../../../core/in-time'
import { find, on, whileShown } from '../../../core/ui/dom'
import { type Html, html } from '../../../core/ui/html'
import { DISPLAY_PATH } from '../../../core/ui/player-address'
import type { PlayerViewModel } from './player.vm'
import { startScreenArea } from './screen-area'
import { fitText, renderSlide } from './slide.view'
import { startWebPageArea } from './web-page-area'

/**
 * Counted from the end of one check to the start of the next, so two checks never overlap however
 * slow an answer is.
 */
const CHANNEL_MS = 15_000
const PATIENCE_MS = 60_000
/** How long bar and pointer stay after the last movement. */
const AWAKE_MS = 3000

/**
 * The competition is part of the signature that show compares, so another competition rebuilds the
 * areas even if the channel is the same.
 */
type PlayedArea = ChannelArea & { tournamentId: number }

export const renderPlayer = ({ i18n: { t } }: PlayerViewModel): Html => html`
  <div class="player" data-role="player">
    <div class="player__areas" data-role="areas"></div>
    <div class="player__bar">
      ${document.fullscreenEnabled && html`<button class="mw-btn mw-btn--secondary" type="button" data-role="fullscreen">${t('tv.fullscreen', 'Full screen')}</button>`}
      <a class="mw-btn mw-btn--secondary" href="#${DISPLAY_PATH}">${t('tv.leave', 'Leave')}</a>
    </div>
  </div>`

/** Its text may be larger than its area. */
const MESSAGE_VH = 9

/**
 * Depends on the window, not on the area: at a height of 1080 pixels it is 97.2. fitText starts
 * from it and only goes down.
 */
const messageSize = () => (MESSAGE_VH * window.innerHeight) / 100

/** Hides bar and pointer while nobody moves, and keeps the picture from going dark. */
function attend(player: HTMLElement) {
  let resting: ReturnType<typeof setTimeout> | undefined
  player.addEventListener('pointermove', () => {
    player.classList.add('is-awake')
    clearTimeout(resting)
    // Each movement has cleared the timer before it, so the 3 seconds count from the last
    // movement.
    resting = setTimeout(() => player.classList.remove('is-awake'), AWAKE_MS)
  })

  let lock: WakeLockSentinel | undefined
  async function keepAwake() {
    // Over plain http, browsers have none.
    if (document.hidden || !('wakeLock' in navigator)) return
    // A refused lock becomes undefined, and the player runs on without one.
    lock = await navigator.wakeLock.request('screen').catch(() => undefined)
    // The player may have left while the request was pending, too late for the release on
    // hashchange to find this lock.
    if (!player.isConnected) lock?.release()
  }
  keepAwake()
  // The browser takes it back whenever the window is hidden.
  whileShown(player, document, 'visibilitychange', keepAwake)
  whileShown(player, window, 'hashchange', () => lock?.release())
}

export function bindPlayer(container: HTMLElement, vm: PlayerViewModel) {
  const { i18n, shown } = vm
  const player = find(container, 'player')
  const areas = find(container, 'areas')
  /** Fits the texts of each area anew. */
  let fits: (() => unknown)[] = []
  // The sides as JSON or the text of a message, whichever is shown. Empty means that nothing has
  // been shown yet.
  let standing = ''

  function fitAll() {
    for (const fitArea of fits) fitArea()
  }

  function build(sides: readonly PlayedArea[]) {
    // Taking the old areas off the page is also what ends them: their timers look at isConnected
    // before they go on.
    areas.replaceChildren()
    fits = sideHeights(sides).map(({ area: side, size }) => {
      const area = document.createElement('section')
      area.className = 'player__area'
      // An area with a size may shrink but not grow; one without shares the space that is left.
      area.style.flex = size ? `0 1 ${size}` : '1 1 0'
      // It has to be on the page before it is started, because an area that is not connected stops
      // at once.
      areas.append(area)
      if (side.type === CHANNEL_TYPES.url) {
        startWebPageArea(area, side.url)
        return () => {}
      }
      if (side.type !== CHANNEL_TYPES.text) return startScreenArea(area, side, vm).fit
      area.innerHTML = renderSlide({ kind: 'message', text: side.message }, i18n.t).toString()
      return () => fitText(area, messageSize())
    })
    // Fitted only when all areas stand, since each one added can change the size of those before
    // it.
    fitAll()
  }

  function tell(text: string) {
    // Repeating the same message would only draw it again.
    if (text === standing) return
    standing = text
    areas.innerHTML =
      html`<section class="player__area">${renderSlide({ kind: 'notice', text }, i18n.t)}</section>`.toString()
    fits = [() => fitText(areas.firstElementChild as HTMLElement, messageSize() / 2)]
    fitAll()
  }

  function show(sides: readonly PlayedArea[]) {
    const signature = JSON.stringify(sides)
    // Equal sides are left alone, or slides and frames would start over with every check.
    if (signature !== standing) build(sides)
    standing = signature
  }

  async function sidesShown(): Promise<PlayedArea[]> {
    const tournamentId = await vm.competition()
    if (shown.channel) return (await vm.readChannel(tournamentId, shown.channel)).sides
    const area = { side: 0, height: '100%', tourCode: '', url: '', message: '' }
    // A single screen is treated as a channel with one side of full height, so show needs no
    // second way.
    return [{ ...area, type: CHANNEL_TYPES.rule, ruleId: shown.play, tournamentId }]
  }

  /** Goes on whatever the answer. Only a channel that is gone gives way to a message. */
  async function check() {
    if (!player.isConnected) return
    try {
      show(await inTime(sidesShown(), PATIENCE_MS, 'No answer'))
    } catch (error) {
      // A passing failure leaves the picture alone. A message counts as standing too, so a later
      // failure of another kind does not replace it.
      if (!standing || isCoded(error, 'NOT_FOUND')) tell(failureText(error, i18n))
    }
    if (isReplaced()) await openNewRelease()
    setTimeout(check, CHANNEL_MS)
  }

  on(container, 'click', '[data-role=fullscreen]', () => {
    const change = document.fullscreenElement ? document.exitFullscreen() : player.requestFullscreen()
    // The browser may refuse the change; the player then stays as it is.
    change.catch(() => {})
  })
  attend(player)
  new ResizeObserver(fitAll).observe(areas)
  check()
}
