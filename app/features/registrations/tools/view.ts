import type { Html } from '../../../core/ui/html'

/** One of the tools, with an address of its own: `#/participants?view=<id>`. */
export interface ParticipantsView {
  id: string
  title: string
  render(): Html
  /** Called each time the view is opened, with an element that holds what it renders. */
  bind(root: HTMLElement): void
}
