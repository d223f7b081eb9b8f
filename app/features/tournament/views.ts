import type { Html } from '../../core/ui/html'
import { backupView } from './backup.view'
import { exportsView } from './exports.view'
import { infosView } from './infos.view'
import { officialsView } from './officials.view'
import { planningView } from './planner/planning.view'
import { rulesView } from './rules/rules.view'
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

/**
 * The views of the screen, in the order of the hub's tiles. Each stands in a file of its own, as a function that is
 * called once per visit and keeps what only this view needs to remember. It answers nothing where the view holds nothing
 * for this user.
 */
export const VIEWS: readonly ((vm: TournamentViewModel) => TournamentView | null)[] = [
  infosView,
  planningView,
  rulesView,
  officialsView,
  exportsView,
  backupView,
]
