/*
 * Provides the backup section of the tournament screen, with a tile, an action and a list of
 * copies. All of them read one shared backup object, which is handed to the backup functions
 * through the hub.
 */
import backupIcon from 'lucide-static/icons/archive.svg?raw'
import { backupOperations } from '../../core/backup/backup.operations'
import { loadHubBackups, noBackups } from '../../core/ui/backups/backups'
import { bindBackups, renderBackupAction, renderBackupMarkup } from '../../core/ui/backups/backups.view'
import { html } from '../../core/ui/html'
import type { TournamentViewModel } from './tournament.vm'
import type { Tile, TournamentView } from './view'

/** The copies of the competition, made and restored. */
export function backupView(vm: TournamentViewModel): TournamentView | null {
  // Without the right to create backups the section is left out altogether, and nothing is loaded.
  if (!vm.may(backupOperations.create)) return null
  const { i18n, state, settingsService } = vm
  const { t } = i18n
  const backup = noBackups()
  const hub = {
    services: vm,
    backup,
    draw: vm.draw,
    // A competition that is restored brings its settings along, and this screen opens anew.
    reload: () => settingsService.initialize(),
    // A getter, so that each use reads the id and code from the current state instead of those at
    // creation.
    get tournament() {
      return { id: state.tournament.ToId, code: state.tournament.ToCode }
    },
  }
  // Not awaited: the view is returned at once, and until copies are there the tile says that none
  // exist.
  loadHubBackups(hub)

  function tile(): Tile {
    // Takes the first item as the latest, so the list has to be ordered newest first.
    const [latest] = backup.items
    if (!latest) {
      return {
        lines: [
          t('tournament.tile.backup.none', 'No backup of this tournament yet'),
          t('tournament.tile.backup.hint', 'One click makes a full copy'),
        ],
        status: t('tournament.tile.backup.todo', 'To back up'),
        tone: 'todo',
      }
    }
    return {
      lines: [
        t('tournament.tile.backup.last', { date: latest.label }, 'Last backup: {date}'),
        t('tournament.tile.backup.count', { n: backup.items.length }, '{n} {n|copy|copies} kept'),
      ],
      status: t('tournament.tile.backup.ok', 'Backed up'),
      tone: 'ok',
    }
  }

  return {
    id: 'backup',
    icon: backupIcon,
    title: t('tournament.view.backup', 'Backup'),
    help: t(
      'tournament.help.backup',
      'A complete copy of the tournament (archers, scores, settings), to restore on this computer or another Marwen if the scoring PC fails.',
    ),
    tile,
    // Functions, so each drawing uses the backup's contents at that moment.
    actions: () => renderBackupAction(backup, i18n),
    render: () => html`<section class="mw-card">${renderBackupMarkup(backup, i18n)}</section>`,
    bind: (root) => bindBackups(root, hub),
  }
}
