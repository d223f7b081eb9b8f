/*
 * Draws the copies of a competition as markup and ties the buttons in it to the work that
 * `backups.ts` does. The render functions only read a `BackupRecord`; loading, copying and
 * restoring change that record and then call the hub's `draw`, which renders it again. A screen
 * can place the action and the markup itself and call `bindBackups` on an element around them, or
 * let `openBackups` do all of that in a drawer with a record of its own. The buttons are found by
 * `data-role` and `data-restore`, so markup and listeners must keep the same names.
 */
import { GLOBAL_CODE } from '../../backup/backup.constants'
import './backups.css'
import copyIcon from 'lucide-static/icons/archive.svg?raw'
import restoreIcon from 'lucide-static/icons/history.svg?raw'
import warningIcon from 'lucide-static/icons/triangle-alert.svg?raw'
import { on } from '../dom'
import { type Html, html } from '../html'
import { icon } from '../icons/icons'
import { openDrawer } from '../modal/drawer'
import { progress } from '../progress'
import {
  type BackupRecord,
  type HubBackups,
  loadHubBackups,
  makeHubBackup,
  noBackups,
  restoreHubBackup,
} from './backups'

/**
 * Taken from the hub's services, so that the view accepts just what a hub carries.
 */
type Texts = HubBackups['services']['i18n']

/** Of a competition; all copies are shown where one that was deleted may be looked for. */
const MOST_SHOWN = 12

/**
 * Takes the first item for the latest, which holds because `loadHubBackups` sorts the newest to
 * the front. The number counts all items, also those that the list below leaves out: with 13
 * copies it says 13 above 12 rows. Until settings are read, automatic backups are described as
 * off.
 */
function summary({ items, settings }: BackupRecord, { t }: Texts): Html {
  const [latest] = items
  return html`
    <div class="backups__summary">
      <p>
        <strong>${
          latest
            ? t('tournament.backup.last', { date: latest.label }, 'Last backup: {date}')
            : t('tournament.backup.none', 'No backup of this tournament yet')
        }</strong><br>
        <span class="mw-muted">${
          settings?.enabled
            ? t('tournament.backup.auto', 'Automatic backups are on: at start-up and before risky actions.')
            : t('tournament.backup.manual', 'Automatic backups are off: make one before the competition starts.')
        }</span>
      </p>
      <p class="backups__count"><strong>${items.length}</strong> ${items.length === 1 ? t('tournament.backup.copy', 'copy') : t('tournament.backup.copies', 'copies')}</p>
    </div>`
}

/**
 * Settings that are not read yet show as "No", and the number of copies kept as a dash; a
 * `keepLast` of 0 gives the dash too.
 */
function settingRows({ settings }: BackupRecord, { t }: Texts): Html {
  const yesOrNo = (value?: boolean) => (value ? t('common.yes', 'Yes') : t('common.no', 'No'))
  const rows = [
    [t('tournament.backup.enabled', 'Automatic backups'), yesOrNo(settings?.enabled)],
    [t('tournament.backup.keep', 'Copies kept'), settings?.keepLast || '—'],
    [t('tournament.backup.onStartup', 'At start-up'), yesOrNo(settings?.onStartup)],
    [t('tournament.backup.beforeRisky', 'Before risky actions'), yesOrNo(settings?.beforeDangerousActions)],
  ]
  return html`
    <section>
      <h3>${t('tournament.backup.settings', 'How copies are made')}</h3>
      <dl class="backups__settings">${rows.map(([label, value]) => html`<div><dt>${label}</dt><dd>${value}</dd></div>`)}</dl>
    </section>`
}

/**
 * While a first reading runs, only the waiting line shows; during a later one the old rows stay. A
 * failed reading shows its error in place of "No copy yet.", since nobody knows then whether there
 * are any. Any work on the copies, deleting included, disables every restore button, so that no
 * second restoration begins meanwhile.
 */
function copies({ items, loading, error, holdsAll, loadedFor, work }: BackupRecord, { t }: Texts): Html {
  // An empty `loadedFor` means that copies were read without a competition, whereas undefined
  // means that nothing was read yet; hence the strict comparison. In such a list each row also
  // names its competition, unless the copy holds them all, and no row is cut off.
  const isOfAll = holdsAll || loadedFor === ''
  const isEmpty = !items.length && !loading
  return html`
    <section>
      <h3>${t('tournament.backup.recent', 'Recent copies')}</h3>
      <p class="mw-muted">${
        holdsAll
          ? t(
              'tournament.backup.restoreAllHint',
              'Restoring replaces all tournaments on this computer, after confirmation.',
            )
          : t('tournament.backup.restoreHint', 'Restoring replaces the current tournament, after confirmation.')
      }</p>
      ${loading && !items.length && html`<p class="mw-waiting">${t('common.loading', 'Loading…')}</p>`}
      ${error && html`<p class="mw-alert mw-alert--warning">${icon(warningIcon)}${error}</p>`}
      ${isEmpty && !error && html`<p>${t('tournament.backup.empty', 'No copy yet.')}</p>`}
      <ul class="mw-list">
        ${items.slice(0, isOfAll ? items.length : MOST_SHOWN).map(
          ({ id, label, reason, sizeLabel, tournamentCode }) => html`
            <li class="mw-list__item">
              <span class="mw-list__text">
                <span class="mw-list__title">${label}</span>
                <span class="mw-list__note">${[reason, isOfAll && tournamentCode !== GLOBAL_CODE && tournamentCode, sizeLabel].filter(Boolean).join(' · ')}</span>
              </span>
              <button class="mw-btn mw-btn--secondary" type="button" data-restore="${id}" ${work && html`disabled`}>
                ${icon(restoreIcon)}${t('tournament.backup.restore', 'Restore')}
              </button>
            </li>`,
        )}
      </ul>
    </section>`
}

/** The copies of a competition: when the last one was made, how they are made, and each of the latest to go back to. */
export const renderBackupMarkup = (backup: Partial<BackupRecord> | undefined, i18n: Texts): Html => {
  // The defaults come first, so a record that is missing or partial still has items to count and
  // an error to test.
  const record = { ...noBackups(), ...backup }
  return html`<div class="backups">${summary(record, i18n)}${settingRows(record, i18n)}${copies(record, i18n)}</div>`
}

/** The button that makes a copy; while one is made or restored, how that goes. */
export function renderBackupAction({ work }: BackupRecord, { t }: Texts): Html {
  // Deleting has no progress of its own here: the button stays as it is.
  if (work === 'copying') return progress({ label: t('tournament.backup.copying', 'Making a backup…') })
  if (work === 'restoring') return progress({ label: t('tournament.backup.restoring', 'Restoring the backup…') })
  return html`
    <button class="mw-btn mw-btn--primary" type="button" data-role="backup-now">
      ${icon(copyIcon)}${t('tournament.action.backupNow', 'Back up now')}
    </button>`
}

/** Listens to the controls above, wherever they stand. */
export function bindBackups(root: HTMLElement, hub: HubBackups) {
  on(root, 'click', '[data-role=backup-now]', () => makeHubBackup(hub))
  // The attribute holds the copy's id. `restoreHubBackup` looks it up in the hub's current items,
  // does nothing if it is gone, and asks before it restores.
  on<HTMLElement>(root, 'click', '[data-restore]', ({ dataset }) => restoreHubBackup(dataset.restore!, hub))
}

/** Shows a competition's copies in a dialog. What was begun in it goes on when it is closed. */
export function openBackups({ services, tournament, reload }: Pick<HubBackups, 'services' | 'tournament' | 'reload'>) {
  const { i18n } = services
  // The drawer's content needs the hub, and the hub needs the drawer's `draw`: an empty function
  // stands in until the drawer exists.
  const hub: HubBackups = { services, tournament, reload, backup: noBackups(), draw: () => {} }
  const drawer = openDrawer({
    i18n,
    title: i18n.t('tournament.view.backup', 'Backup'),
    // Reads `hub.backup` at each drawing. The record is changed in place and never replaced here,
    // so a new drawing shows its latest state.
    content: () => html`${renderBackupAction(hub.backup, i18n)}${renderBackupMarkup(hub.backup, i18n)}`,
    onClose() {
      hub.draw = () => {}
    },
  })
  // Has to come before the loading below: `loadHubBackups` takes `draw` out of the hub as it
  // starts, and would otherwise go on calling the empty function, showing neither the waiting line
  // nor the copies.
  hub.draw = drawer.draw
  bindBackups(drawer.element, hub)
  return loadHubBackups(hub)
}
