/*
 * Connects the controls for size, ties and the draw to the view model. What changes the bracket
 * goes through replaceBracket, with the messages to show and the operation to run, while decisions
 * on ties go into drafts that the view model holds. Drawing the bracket reads those drafts back to
 * name who would drop out. The detail is looked up anew at each use, since the listeners stay
 * bound while the state changes.
 */
import { windowOf } from '../../core/engine/finals/bracket'
import type { BracketDetail } from '../../core/engine/finals/bracket-detail'
import { suggestedSize } from '../../core/engine/finals/bracket-sizes'
import { displayName } from '../../core/engine/finals/entrant-names'
import { arrowsParams } from '../../core/engine/finals/match'
import { on } from '../../core/ui/dom'
import { tellDrawn } from '../../core/ui/scores/taken-back'
import { drawNotes } from './draw-notes'
import type { FinalsViewModel } from './finals.vm'
import { type Replacement, replaceBracket } from './replace-bracket'
import { isDecided, move, placing, readArrows, setArrows, setClosest, type TieDraft } from './tie-drafts'
import { placesIn } from './ties.view'

/** Lets the user settle ties, draw the bracket, and take the draw back. */
export function bindDraw(screen: HTMLElement, vm: FinalsViewModel) {
  const { t } = vm.i18n
  const detail = () => vm.state.brackets!.detail!

  // Takes shotMatches from the detail at the moment of the call, so that no caller has to pass it.
  const replace = (change: Omit<Replacement, 'shotMatches'>) =>
    replaceBracket(vm, { ...change, shotMatches: detail().shotMatches })

  function setSize(phase: number) {
    // The warning appears only where a draw exists that would be lost; otherwise the list of
    // messages is empty.
    const isDrawn = detail().event.EvShootOff === 1
    return replace({
      title: t('finals.resize', 'Change the size'),
      messages: isDrawn ? [t('finals.confirmResize', 'The bracket will be deleted and has to be drawn again.')] : [],
      run: (shotMatches) => vm.setSize(phase, shotMatches),
    })
  }

  /** Who would be out by the mere order of the list. */
  function undecided({ event }: BracketDetail): string {
    const window = windowOf(event)
    return vm
      .ties()
      .filter(([tie, draft]) => {
        // A tie counts if it needs a shoot-off, has more members than places, and its draft does
        // not decide that many places. With window.last at 8, three tied at rank 7 stand at 7, 8
        // and 9 in the order of the draft, so the third is named as out.
        const places = placesIn(tie, window)
        return tie.shootOff && places < tie.ids.length && !isDecided(draft, places)
      })
      .flatMap(([{ rank }, draft]) => placing(draft).filter((_id, index) => rank + index > window.last))
      .map((id) => displayName(vm.entrant(id)))
      .join(', ')
  }

  async function drawBracket() {
    // An entry marked as unreadable stops the draw before anything is asked, and the focus goes to
    // the first such field.
    const unread = screen.querySelector<HTMLElement>('.finals-tied__arrows[aria-invalid=true]')
    if (unread) return unread.focus()
    const title = t('finals.draw', 'Draw the bracket')
    const names = undecided(detail())
    const messages = drawNotes(detail(), vm.i18n)
    if (names) {
      messages.push(
        t(
          'finals.undecided',
          { names },
          'Nobody has settled the tie for the last places. As listed now, these are out: {names}.',
        ),
      )
    }
    await replace({ title, messages, run: vm.drawBracket })
    // Read again after the wait, because the state may have changed meanwhile. Without EvShootOff
    // at 1 there is no draw to announce, and the screen stays where it is.
    const { EvShootOff, EvEventName, EvCode } = detail().event
    if (EvShootOff !== 1) return
    tellDrawn(EvEventName || EvCode, vm.i18n, vm.toastService)
    // On a phone the button stands far below where the matches begin.
    scrollTo(0, 0)
  }

  on(screen, 'change', '[name=size]', ({ value }) => setSize(Number(value)))
  on(screen, 'click', '[data-role=add-finals]', () => {
    const { entrants, team } = detail()
    return setSize(suggestedSize(entrants.filter(({ rank }) => rank).length, team)!.phase)
  })
  on(screen, 'click', '[data-role=draw]', drawBracket)
  on(screen, 'click', '[data-role=reset]', () =>
    replace({
      title: t('finals.reset', 'Start over'),
      messages: [t('finals.confirmReset', 'The draw will be taken back, and ties have to be settled again.')],
      run: vm.startOver,
    }),
  )

  /** Changes what is decided of the tied archer that a control stands for. */
  function settle(control: Element, change: (draft: TieDraft, id: number) => void) {
    // Both numbers stand on the nearest ancestor with data-tied: tie picks the draft, tied the
    // member within it. Controls of a tie therefore have to stay inside that element.
    const { tied, tie } = control.closest<HTMLElement>('[data-tied]')!.dataset
    vm.settleTie(Number(tie), (draft) => change(draft, Number(tied)))
  }
  on(screen, 'input', '.finals-tied__arrows', (field) => {
    field.ariaInvalid = null
  })
  on(screen, 'change', '.finals-tied__arrows', (field) => {
    const { event, keypad } = detail()
    // Text that cannot be read gives undefined. It is then kept in unread as typed and the arrows
    // are emptied, so that earlier arrows do not go on counting. Readable text clears unread.
    const arrows = readArrows(field.value, keypad, arrowsParams(event, 64).so)
    settle(field, (draft, id) => {
      draft.unread[id] = arrows === undefined ? field.value : ''
      setArrows(draft, id, arrows ?? '')
    })
  })
  on(screen, 'change', '[data-role=closest]', (box) => settle(box, (draft, id) => setClosest(draft, id, box.checked)))
  on<HTMLElement>(screen, 'click', '[data-move]', (button) =>
    settle(button, (draft, id) => move(draft, id, Number(button.dataset.move) as 1 | -1)),
  )
}
