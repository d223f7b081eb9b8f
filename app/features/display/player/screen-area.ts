import type { CompetitionDay } from '../../../core/engine/day/day'
import { DEFAULT_FONT, isOfMatches, LEAST_TIME } from '../../../core/engine/display/page-types'
import type { CompetitionPage, PageEntry, ScreenView } from '../../../core/engine/display/screens'
import { pageSlides } from '../../../core/engine/display/slides'
import { failureText } from '../../../core/i18n/failures'
import type { PlayerViewModel } from './player.vm'
import { fitText, type Layout, renderSlide, type Shown, setColors } from './slide.view'

/** How long a screen stays as it was read, and how soon it is tried again while there is nothing to show. */
const DATA_MS = 30_000
const RETRY_MS = 10_000

const SMALLEST_FONT = 12
const LEAST_ROWS = 3
/** In text sizes, what stands above the rows, and how high each of them is. */
const HEIGHTS: Record<Layout, { head: number; row: number }> = {
  table: { head: 5, row: 1.9 },
  line: { head: 2.6, row: 1.9 },
  lines: { head: 2.6, row: 2.6 },
}
/** In text sizes, how wide an area is that has room for a match on one line. */
const ONE_LINE = 50
/** For which a text size is meant. */
const WINDOW_HEIGHT = 720

const isOfCompetition = (page: PageEntry) => page.kind === 'page' && page.supported

/** Shows the pages of a screen in turns, and goes on reading them, until the area has left the page. */
export function startScreenArea(
  area: HTMLElement,
  { ruleId, tournamentId }: { ruleId: number; tournamentId: number },
  { i18n, readScreens, readDay }: PlayerViewModel,
) {
  const { t } = i18n
  let screen: ScreenView | undefined
  let day: CompetitionDay | undefined
  /** What stands in the place of the slides. */
  let notice = ''
  let next = 0
  let turn: ReturnType<typeof setTimeout> | undefined
  let drawn = ''

  const fontSize = () =>
    Math.max(SMALLEST_FONT, Math.round(((screen?.font ?? DEFAULT_FONT) * window.innerHeight) / WINDOW_HEIGHT))

  function layoutOf({ type }: CompetitionPage): Layout {
    if (!isOfMatches(type)) return 'table'
    return area.clientWidth < ONE_LINE * fontSize() ? 'lines' : 'line'
  }

  function rowsThatFit(layout: Layout): number {
    const { head, row } = HEIGHTS[layout]
    return Math.max(LEAST_ROWS, Math.floor((area.clientHeight / fontSize() - head) / row) || 0)
  }

  function slidesOf(page: PageEntry): (Shown & { time?: number })[] {
    if (page.kind !== 'page') return [page]
    if (!day) return []
    const layout = layoutOf(page)
    const slides = pageSlides(page, day, t, { perSlide: rowsThatFit(layout) })
    return slides.map((slide) => ({ kind: 'rows', layout, ...slide, time: page.time }))
  }

  /** A slide that says the same as the one before stays, and does not blink. */
  function draw(shown: Shown) {
    const markup = renderSlide(shown, t).toString()
    if (screen) setColors(area, screen.colors)
    if (markup !== drawn) area.innerHTML = markup
    drawn = markup
    fitText(area, fontSize())
  }

  /** Takes the next turn, with what is known by now. */
  function show() {
    clearTimeout(turn)
    if (!area.isConnected) return
    const slides = notice ? [] : (screen?.pages.flatMap(slidesOf) ?? [])
    const slide = slides[next % slides.length]
    if (slide) {
      draw(slide)
      next = (next + 1) % slides.length
      turn = setTimeout(show, Math.max(LEAST_TIME, slide.time ?? 0) * 1000)
      return
    }
    const isEmpty = screen && !screen.pages.length
    const reason = isEmpty
      ? t('tv.noPage', 'No page yet: add the first one below.')
      : t('tv.nothingYet', 'Nothing to show yet.')
    draw({ kind: 'notice', text: notice || reason })
    turn = setTimeout(show, RETRY_MS)
  }

  async function read() {
    const { rules } = tournamentId ? await readScreens(tournamentId) : { rules: [] }
    const found = rules.find(({ id }) => id === ruleId)
    if (found) screen = found
    notice = found ? '' : t('tv.unknownRule', 'This screen no longer exists.')
    if (found?.pages.some(isOfCompetition)) day = await readDay(tournamentId)
  }

  /** While something fails, the last picture stays. */
  async function load() {
    if (!area.isConnected) return
    const before = { notice, hasDay: Boolean(day), hasScreen: Boolean(screen) }
    let isRead = true
    try {
      await read()
    } catch (error) {
      isRead = false
      if (!screen) notice = failureText(error, i18n)
    }
    const hasMore = (!before.hasDay && day) || (!before.hasScreen && screen)
    if (hasMore || notice !== before.notice) show()
    setTimeout(load, isRead ? DATA_MS : RETRY_MS)
  }
  load()

  return { fit: () => drawn && fitText(area, fontSize()) }
}
