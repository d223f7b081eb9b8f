import type { Html } from '../../core/ui/html'
import type { TournamentViewModel } from './tournament.vm'

/** What the hub says of a view: two lines, and whether something is still to be done there. */
export interface Tile {
  lines: readonly [string, string]
  status: string
  /** "todo" where the organiser has something left to do, "idle" where nothing depends on it. */
  tone: 'ok' | 'todo' | 'idle'
}

/** A part of the competition with a tile in the hub and an address of its own, `#/tournament?view=<id>`. */
export interface TournamentView {
  id: string
  /** A line drawing: `import icon from 'lucide-static/icons/….svg?raw'`. */
  icon: string
  title: string
  /** What the "?" of its tile says. */
  help: string
  tile(): Tile
  /** The buttons beside its title. */
  actions?(): Html
  render(): Html
  /** Called each time the view is opened, with an element that holds its actions and all that it renders. */
  bind?(root: HTMLElement): void
}

/** The competition with its views. */
export type TournamentScreen = TournamentViewModel & {
  views: TournamentView[]
  /** The one that the address names; none in the hub. */
  open?: TournamentView
}
