import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import uploadIcon from 'lucide-static/icons/upload.svg?raw'
import { html } from '../html'
import { icon } from '../icons/icons'

interface DropZone {
  name: string
  /** What to drop: "Drop the list of archers here, or choose it". */
  label: string
  hint?: string
  /** Names a button, which chooses files as the whole zone does. */
  button?: string
  /** As in the `accept` of a file field: ".csv,.xlsx". */
  accept?: string
  takesMany?: boolean
}

/**
 * A place to drop files, or to press and choose them. Both are heard as a `change` of the file field of that name:
 *
 *     on(container, 'change', '[name=list]', ({ files }) => vm.readList(files![0]!))
 */
export const dropZone = ({ name, label, hint, button, accept, takesMany }: DropZone) => html`
  <label class="mw-drop">
    <input class="mw-visually-hidden" type="file" name="${name}" accept="${accept}" ${takesMany && html`multiple`}>
    ${icon(uploadIcon)}
    <strong>${label}</strong>
    ${hint && html`<span class="mw-muted">${hint}</span>`}
    ${button && html`<span class="mw-btn mw-btn--secondary">${button}</span>`}
  </label>`

export interface FileProblem {
  /** Where it stands in the file: "Line 12". */
  place: string
  text: string
}

/** What was wrong in a file: a title that says how much, then place by place. */
export const problemList = (title: string, problems: readonly FileProblem[]) => html`
  <section class="mw-problems">
    <p class="mw-alert mw-alert--danger" role="alert">${icon(warningIcon)}<strong>${title}</strong></p>
    <ul class="mw-problems__list" tabindex="0" aria-label="${title}">
      ${problems.map(({ place, text }) => html`<li><span class="mw-num">${place}</span><span>${text}</span></li>`)}
    </ul>
  </section>`
