/*
 * Draws the targets of the session into a fixed frame and keeps what has not changed. renderBoard
 * supplies the frame once; createBoard then fills its parts on each call of draw. Finished cards
 * are remembered by target object, and a change of display, butts, letters or language discards
 * them all. The symbols of the faces are kept apart from the cards and written before them. The
 * filter only sets classes on the elements, so it costs no card its content.
 */
import { find } from '../../core/ui/dom'
import { html } from '../../core/ui/html'
import { createItems, setChildren } from '../../core/ui/items'
import { faceSprite } from '../../core/ui/target-face/face'
import type { FieldViewModel } from './field.vm'
import type { ShownTarget } from './shown'
import { renderGap, renderTarget } from './target-card'

export const renderBoard = ({ i18n: { t } }: FieldViewModel) => html`
  <div class="mw-frame field-board" data-role="board" data-moves tabindex="0" role="group" aria-label="${t('field.board', 'Targets')}">
    <div data-role="faces-sprite" data-kept></div>
    <ol class="field-targets" data-role="targets" data-kept></ol>
    <div data-role="no-targets"></div>
  </div>`

/** The targets of a session. Only the cards on which something has changed are drawn anew. */
export function createBoard(root: HTMLElement, vm: FieldViewModel) {
  const { state, i18n } = vm
  const items = createItems<number>('li')
  /** What each card shows, as long as nothing changes on it. */
  let drawn = new WeakMap<ShownTarget, ReturnType<typeof html>>()
  // The display settings for which the remembered cards were drawn, joined into one text.
  let settings = ''
  let shownFaces = ''

  // Collects each face once by its key, however many archers shoot at it; archers without a face
  // add nothing.
  function drawFaces() {
    const { board, faceOf } = state.field
    const faces = new Map(
      board.archers.flatMap((archer) => {
        const face = faceOf(archer)
        return face ? [[face.key, face]] : []
      }),
    )
    // Sorted, so that archers in another order do not cause the symbols to be written again.
    const keys = [...faces.keys()].sort().join('|')
    if (keys === shownFaces) return
    shownFaces = keys
    find(root, 'faces-sprite').innerHTML = String(faceSprite(faces.values(), { id: 'field-face-symbols' }))
  }

  return {
    draw() {
      const { field, view, showButts, filter } = state
      const card = { i18n, view, showButts, field, badgeOf: vm.badgeOf }
      // Everything outside the target that alters a card has to appear here. A setting left out
      // would leave old cards on the screen when it changes.
      const now = [view, showButts, field.letters.length, i18n.getLocale()].join()
      if (now !== settings) drawn = new WeakMap()
      settings = now

      drawFaces()
      const cards = field.targets.map((target) => {
        // Found by identity: a target must arrive as a new object when something on it changes, or
        // its old card is shown.
        const content = drawn.get(target) ?? renderTarget(target, card)
        drawn.set(target, content)
        return [target.number, content] as const
      })
      // The number behind the last target. With first target 1 and 12 targets it is 13, the gap
      // where something can be put at the end. A session without targets gets no gap.
      const end = field.session.firstTarget + field.targets.length
      const elements = items.draw(cards.length ? [...cards, [end, renderGap(end, i18n)]] : [])
      setChildren(find(root, 'targets'), elements)
      // Elements and targets share their index. The closing gap is the one element more and is
      // never dimmed.
      for (const [index, { plan }] of field.targets.entries()) {
        elements[index]!.classList.toggle('is-dimmed', filter !== null && plan.state !== filter)
      }

      const board = find(root, 'board')
      board.dataset.view = view
      board.dataset.letters = String(field.letters.length)
      board.classList.toggle('has-butts', showButts && !field.board.isOnCourse)
    },
  }
}
