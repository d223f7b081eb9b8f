import { backupView } from './backup.view'
import { exportsView } from './exports.view'
import { infosView } from './infos.view'
import { officialsView } from './officials.view'
import { planningView } from './planner/planning.view'
import { rulesView } from './rules/rules.view'
import type { TournamentViewModel } from './tournament.vm'
import type { TournamentView } from './view'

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
