import { on, typeIn } from '../dom'

/** Lets Enter lead from the first score of a result to the second, which is where it saves both. */
export function leadToSecondScore(root: HTMLElement) {
  on(root, 'keydown', '[name=score0]', ({ form }, event) => {
    if (event.key !== 'Enter') return
    event.preventDefault()
    typeIn(form!.querySelector<HTMLInputElement>('[name=score1]'))
  })
}
