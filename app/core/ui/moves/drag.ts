/** So far a pointer may wander before a press becomes a drag. */
const SLACK = 5
/** Within so many pixels of its edge and beyond, an area scrolls, by so many pixels a frame at most. */
const EDGE = 48
const FASTEST = 20
/** Whoever only crosses the edge, on the way in from elsewhere, scrolls nothing. */
const PAUSE_MILLISECONDS = 250

interface Drag {
  source: HTMLElement
  /** Says that something lies over this place, or over none; answers whether it may go there. */
  over: (place: HTMLElement | undefined) => boolean
  drop: (place: HTMLElement) => void
}

const scrolls = (element: Element) =>
  /auto|scroll/.test(getComputedStyle(element).overflow) &&
  (element.scrollHeight > element.clientHeight || element.scrollWidth > element.clientWidth)

function scrollerAt(element: Element | null): Element {
  let scroller = element
  while (scroller && !scrolls(scroller)) scroller = scroller.parentElement
  return scroller ?? document.scrollingElement!
}

/** How far to scroll when the pointer is this far from the near and from the far edge. */
function pullOf(near: number, far: number) {
  const pull = near < EDGE ? near - EDGE : Math.max(0, EDGE - far)
  return Math.max(-FASTEST, Math.min(pull / 4, FASTEST))
}

/**
 * Follows the pointer that has just been pressed on something, which it carries along once it moves. Escape puts it
 * back.
 */
export function followDrag({ clientX, clientY, pointerId }: PointerEvent, { source, over, drop }: Drag) {
  const watch = new AbortController()
  const listening = { signal: watch.signal, capture: true }
  const from = source.getBoundingClientRect()
  let carried: HTMLElement | undefined
  let pointer = { clientX, clientY }
  /** What the edges scroll: where the thing comes from, until it is carried over another area. */
  let area = scrollerAt(source)
  let lastOffEdge = performance.now()

  const placeAt = ({ clientX, clientY }: typeof pointer) =>
    document.elementFromPoint(clientX, clientY)?.closest<HTMLElement>('[data-place]') ?? undefined

  function lift() {
    carried = source.cloneNode(true) as HTMLElement
    carried.removeAttribute('id')
    carried.classList.add('is-carried')
    carried.style.width = `${from.width}px`
    carried.style.height = `${from.height}px`
    document.body.append(carried)
    requestAnimationFrame(carry)
  }

  /** Runs each frame, since the area under a pointer that rests at its edge goes on scrolling. */
  function carry() {
    if (!carried || watch.signal.aborted) return
    carried.style.translate = `${from.left + pointer.clientX - clientX}px ${from.top + pointer.clientY - clientY}px`
    const under = scrollerAt(document.elementFromPoint(pointer.clientX, pointer.clientY))
    if (under !== document.scrollingElement) area = under
    const { left, top, right, bottom } =
      area === document.scrollingElement
        ? { left: 0, top: 0, right: window.innerWidth, bottom: window.innerHeight }
        : area.getBoundingClientRect()
    const across = pullOf(pointer.clientX - left, right - pointer.clientX)
    const along = pullOf(pointer.clientY - top, bottom - pointer.clientY)
    if (!across && !along) lastOffEdge = performance.now()
    else if (performance.now() - lastOffEdge > PAUSE_MILLISECONDS) area.scrollBy(across, along)
    carried.classList.toggle('is-refused', !over(placeAt(pointer)))
    requestAnimationFrame(carry)
  }

  function end() {
    watch.abort()
    over(undefined)
    carried?.remove()
  }

  const isOther = (event: PointerEvent) => event.pointerId !== pointerId
  document.addEventListener(
    'pointermove',
    (event) => {
      if (isOther(event)) return
      pointer = event
      if (!carried && Math.hypot(event.clientX - clientX, event.clientY - clientY) > SLACK) lift()
    },
    listening,
  )
  document.addEventListener(
    'pointerup',
    (event) => {
      if (isOther(event)) return
      const place = carried && placeAt(event)
      const isTaken = place && over(place)
      if (carried) swallowClick()
      end()
      if (isTaken) drop(place)
    },
    listening,
  )
  document.addEventListener('pointercancel', (event) => isOther(event) || end(), listening)
  document.addEventListener(
    'keydown',
    (event) => {
      if (event.key !== 'Escape' || !carried) return
      event.stopPropagation()
      end()
      document.addEventListener('pointerup', swallowClick, { capture: true, once: true })
    },
    listening,
  )
}

/** The end of a drag is no click on what lies there. */
function swallowClick() {
  const swallow = (event: Event) => event.stopPropagation()
  document.addEventListener('click', swallow, { capture: true, once: true })
  setTimeout(() => document.removeEventListener('click', swallow, true))
}
