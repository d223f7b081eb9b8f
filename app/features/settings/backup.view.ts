/*
 * Shows database backups and recovery kits in the settings pane, makes new ones and edits the
 * automatic backup settings. createViewModel loads all that the pane shows into one mutable
 * object, render turns that object into markup, and bind ties the buttons to it. The copies live
 * in hub.backup, which the shared backup functions work on, while the kits lie on the view model
 * itself. bind has to run before a button can work, as it also gives the hub its real draw
 * function. After an action the pane is drawn anew from the changed view model.
 */
import archiveIcon from 'lucide-static/icons/archive.svg?raw'
import kitIcon from 'lucide-static/icons/briefcase-medical.svg?raw'
import downloadIcon from 'lucide-static/icons/download.svg?raw'
import restoreIcon from 'lucide-static/icons/history.svg?raw'
import { BACKUP_DEFAULTS, BACKUP_REASONS, type BackupSettings, GLOBAL_CODE } from '../../core/backup/backup.constants'
import { backupOperations } from '../../core/backup/backup.operations'
import { MOST_KEPT } from '../../core/backup/backup.settings'
import type { KitEntry } from '../../core/backup/manifest'
import { formatBackupDate, formatBackupSize } from '../../core/ui/backups/backup-labels'
import {
  deleteHubBackup,
  type HubBackups,
  loadHubBackups,
  makeHubBackup,
  noBackups,
  restoreHubBackup,
} from '../../core/ui/backups/backups'
import { on, redraw } from '../../core/ui/dom'
import { foldOut } from '../../core/ui/fold-out'
import { checkField, numberField } from '../../core/ui/form/fields'
import { bindForm, createForm, submitButton, submitProblem } from '../../core/ui/form/form'
import { type Html, html } from '../../core/ui/html'
import { icon } from '../../core/ui/icons/icons'
import { progress } from '../../core/ui/progress'
import type { ServiceLocator } from '../../core/ui/services'
import { paneHeader } from './pane-parts'

/** How many stand there at once; those before them unfold. */
const SHOWN_COPIES = 8
const SHOWN_KITS = 4

/**
 * What the form edits. There is no field for the frequency, so it is left out, and keepLast may be
 * null because a number field can be emptied; save fills that gap before the settings are stored.
 */
type Configuration = Omit<BackupSettings, 'frequency' | 'keepLast'> & { keepLast: number | null }

/** What a new copy holds: everything, for those who may save all of it, else the competition that they work on. */
async function subjectOf(locator: ServiceLocator): Promise<HubBackups['tournament'] | null> {
  // There are three outcomes, and callers must keep them apart: undefined stands for everything,
  // an object for one competition, and null for nobody who may make a copy. Only null hides the
  // buttons.
  const access = locator.get('featureAccessService')
  // The wider right is asked first, with an empty code, so whoever has it gets a full copy even
  // while a competition is selected.
  if (access.canAsk(backupOperations.create, '')) return undefined
  const { selectedTournamentId: id, selectedTournamentCode: code } = await locator.get('sessionService').load()
  // Without a selected competition there is no code to ask about, so that ends in null as well.
  // The session's id is turned into a number here: “12” becomes 12.
  return id && code && access.canAsk(backupOperations.create, code) ? { id: Number(id), code } : null
}

/**
 * Rejects if one of its loads does, so the pane never gets a half-filled view model.
 */
export async function createViewModel(locator: ServiceLocator) {
  const [i18n, backupService] = [locator.get('i18n'), locator.get('backupService')]
  const services: HubBackups['services'] = {
    backupService,
    i18n,
    saveService: locator.get('saveService'),
    toastService: locator.get('toastService'),
    runtime: locator.get('runtime'),
    router: locator.get('router'),
  }
  // One object is shared by the loading, restoring and deleting functions and by the renderers, so
  // bind changes its draw in place instead of making another hub.
  const hub: HubBackups = {
    services,
    backup: noBackups(),
    // Does nothing until bind puts the real one here; the first load below runs while there is no
    // pane to draw on.
    draw: () => {},
    // What was restored brings its settings along.
    reload: () => locator.get('settingsService').initialize(),
  }
  // The four run side by side, as none needs the result of another. Only three results are taken:
  // the renderers read the copies from hub.backup instead.
  const [subject, settings, kits] = await Promise.all([
    subjectOf(locator),
    backupService.getBackupSettings(),
    backupService.listRecoveryKits(),
    loadHubBackups(hub),
  ])
  // Named, rather than returned at once, so that makeKit can replace vm.kits on the very object
  // that render reads later.
  const vm = {
    i18n,
    hub,
    kits,
    /** Null where its user may read copies, but make none. */
    subject,
    mayConfigure: locator.get('featureAccessService').canChangeInstallation(),
    form: createForm<Configuration>({ id: 'backups', i18n, values: settings }),

    // The hub is spread at the time of the press, not earlier, so the copy carries the draw that
    // bind has set by then. A null subject becomes undefined here, but its buttons are not
    // rendered in that case. The list is loaded again only once the copy is made; a rejection
    // skips that and reaches the caller.
    makeCopy: () =>
      makeHubBackup({ ...hub, tournament: subject ?? undefined }).then(() => loadHubBackups(hub, { force: true })),
    async makeKit() {
      // For a kit of everything the subject is undefined, so the empty object stands in and both
      // id and code are passed as undefined.
      const { id: tournamentId, code: tournamentCode } = subject ?? {}
      await backupService.createRecoveryKit({ reason: BACKUP_REASONS.MANUAL, tournamentId, tournamentCode })
      // The list is a snapshot from the service, so the new kit shows up only after it is fetched
      // again.
      vm.kits = await backupService.listRecoveryKits()
    },
  }
  return vm
}
type ViewModel = Awaited<ReturnType<typeof createViewModel>>

/**
 * While a copy is made or restored, a progress display takes the place of both buttons, so that no
 * second one can be started from here.
 */
function renderActions({ i18n: { t }, hub, subject }: ViewModel) {
  const { work } = hub.backup
  if (work === 'copying') return progress({ label: t('tournament.backup.copying', 'Making a backup…') })
  if (work === 'restoring') return progress({ label: t('tournament.backup.restoring', 'Restoring the backup…') })
  // Compares with null on purpose: undefined means “everything” and must keep its buttons, which a
  // plain truth test would take away.
  return (
    subject !== null &&
    html`
      <button class="mw-btn mw-btn--secondary" type="button" data-role="kit-create-now">${icon(kitIcon)}${t('settings.backup.actions.createKit', 'Create recovery kit')}</button>
      <button class="mw-btn mw-btn--primary" type="button" data-role="backup-create-now">${icon(archiveIcon)}${t('settings.backup.actions.createNow', 'Create backup now')}</button>`
  )
}

/** The latest of a list; the older ones unfold below them. */
function latestFirst<Item>(
  id: string,
  items: readonly Item[],
  shown: number,
  renderItem: (item: Item) => Html,
  title: string,
) {
  // Counts from the front, so callers must pass the newest items first. With 11 copies and 8
  // shown, the first 8 are listed and the other 3 go into the fold, whose note reads “3”. With 8
  // or fewer there is no fold at all.
  const older = items.slice(shown)
  return html`
    <ul class="mw-list">${items.slice(0, shown).map(renderItem)}</ul>
    ${older.length > 0 && foldOut({ id, title, note: String(older.length) }, html`<ul class="mw-list">${older.map(renderItem)}</ul>`)}`
}

/** Which competition it is about; all of them in words. */
const subjectName = (code: string, { i18n: { t } }: ViewModel) =>
  code && code !== GLOBAL_CODE ? code : t('settings.backup.all', 'All tournaments')

/**
 * Lists the copies with their three actions. The id in data-id is what bind uses to find the copy
 * again, so it has to be that of an item in hub.backup.items.
 */
function renderCopies(vm: ViewModel) {
  const { t } = vm.i18n
  const { items, work, error, holdsAll } = vm.hub.backup
  // Any work under way disables the buttons of all rows, not only those of the copy concerned.
  const off = work && html`disabled`
  // A copy that holds everything is named so whatever code it carries: the empty string makes
  // subjectName answer with the words for all. Empty parts of the note are filtered out, so no
  // separator is left standing alone.
  const renderCopy = ({ id, label, reason, sizeLabel, tournamentCode }: (typeof items)[number]) => html`
    <li class="mw-list__item backup-item" data-key="${id}">
      <span class="mw-list__text">
        <span class="mw-list__title">${label}</span>
        <span class="mw-list__note">${[subjectName(holdsAll ? '' : tournamentCode, vm), reason, sizeLabel].filter(Boolean).join(' · ')}</span>
      </span>
      <span class="mw-row">
        <button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-role="backup-restore" data-id="${id}" ${off}>${icon(restoreIcon)}${t('settings.backup.row.restore', 'Restore')}</button>
        <button class="mw-btn mw-btn--ghost mw-btn--small" type="button" data-role="backup-validate" data-id="${id}" ${off}>${t('settings.backup.row.validate', 'Validate')}</button>
        <button class="mw-btn mw-btn--ghost mw-btn--small" type="button" data-role="backup-delete" data-id="${id}" ${off}>${t('common.delete', 'Delete')}</button>
      </span>
    </li>`
  // The pill counts the folded copies too. The automatic backup named in the header is the first
  // automatic one in the list, which is the last one made as long as the newest come first; a dash
  // stands there if there is none.
  return html`
    <section class="mw-card">
      <header class="mw-card__header">
        <h3 class="mw-card__title">${t('settings.backup.recentTitle', 'Recent backups')}<span class="mw-pill">${items.length}</span></h3>
        <p class="mw-card__note">${t('settings.backup.lastBackup', 'Last automatic backup')}: ${items.find(({ isAutomatic }) => isAutomatic)?.label ?? '—'}</p>
      </header>
      ${error && html`<p class="mw-alert mw-alert--warning">${error}</p>`}
      ${
        items.length
          ? latestFirst(
              'older-copies',
              items,
              SHOWN_COPIES,
              renderCopy,
              t('settings.backup.olderCopies', 'Older backups'),
            )
          : html`<p class="mw-muted">${t('tournament.backup.empty', 'No copy yet.')}</p>`
      }
    </section>`
}

function renderKits(vm: ViewModel) {
  const { i18n, kits } = vm
  const { t } = i18n
  // Undefined when there are no kits, which leaves out the button for the latest one below.
  const [latest] = kits
  // The button here and the one in the header share a role and both carry a filename, so a single
  // handler serves them.
  const renderKit = ({ filename, createdAt, tournamentCode, size }: KitEntry) => html`
    <li class="mw-list__item" data-key="${filename}">
      <span class="mw-list__text">
        <span class="mw-list__title">${formatBackupDate(createdAt, i18n.getLocale())}</span>
        <span class="mw-list__note">${subjectName(tournamentCode, vm)} · ${formatBackupSize(size, i18n.getLocale())}</span>
      </span>
      <button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-role="kit-download" data-kit="${filename}">${icon(downloadIcon)}${t('settings.backup.row.download', 'Download')}</button>
    </li>`
  return html`
    <section class="mw-card">
      <header class="mw-card__header">
        <h3 class="mw-card__title">${t('settings.backup.kitsTitle', 'Recovery kits')}<span class="mw-pill">${kits.length}</span></h3>
        <span class="mw-row">
          ${latest && html`<button class="mw-btn mw-btn--secondary mw-btn--small" type="button" data-role="kit-download" data-kit="${latest.filename}">${icon(downloadIcon)}${t('settings.backup.actions.downloadKit', 'Download latest kit')}</button>`}
          <button class="mw-btn mw-btn--ghost mw-btn--small" type="button" data-role="open-recovery-app">${t('settings.backup.actions.openRecovery', 'Open Recovery Mode')}</button>
        </span>
        <p class="mw-card__note">${t('settings.backup.kitsHint', 'A kit opens in any browser, even without Marwen: keep one on a USB stick for the day when nothing else works.')}</p>
      </header>
      ${kits.length > 0 && latestFirst('older-kits', kits, SHOWN_KITS, renderKit, t('settings.backup.olderKits', 'Older kits'))}
    </section>`
}

/**
 * Rendered only for those who may change the installation. The data-form value is the id given to
 * createForm, and the two must stay equal. Fields take their values and problems from the form
 * object, so a redraw keeps what it holds.
 */
function renderConfiguration({ i18n: { t }, form }: ViewModel) {
  return html`
    <section class="mw-card">
      <h3 class="mw-card__title">${t('settings.backup.configTitle', 'Configuration')}</h3>
      <form class="mw-stack" data-form="backups" novalidate>
        <div class="backup-choices">
        ${checkField(form, 'enabled', t('settings.backup.config.enabled', 'Enable automatic backups'))}
        ${checkField(form, 'onStartup', t('settings.backup.config.onStartup', 'Backup on startup'))}
        ${checkField(form, 'beforeDangerousActions', t('settings.backup.config.beforeDangerous', 'Backup before dangerous actions'))}
        ${checkField(form, 'createRecoveryKit', t('settings.backup.config.createKit', 'Create recovery kit with each backup'))}
        </div>
        <div class="mw-grid">
          ${numberField(form, 'keepLast', t('settings.backup.config.keepLast', 'Keep last N backups'), {
            min: 1,
            max: MOST_KEPT,
            hint: t(
              'settings.backup.config.keepLastHint',
              'Of the automatic ones, and as many from before dangerous actions. What you make by hand stays until you delete it.',
            ),
          })}
        </div>
        ${submitProblem(form)}
        <div>${submitButton(form, t('settings.backup.saveConfig', 'Save configuration'))}</div>
      </form>
    </section>`
}

export function render(vm: ViewModel): Html {
  const { t } = vm.i18n
  return html`
    ${paneHeader(
      t('settings.backup.title', 'Database backup and recovery'),
      t('settings.backup.subtitle', 'Create backups before dangerous operations, on startup, or manually.'),
      renderActions(vm),
    )}
    ${renderCopies(vm)}
    ${renderKits(vm)}
    ${vm.mayConfigure && renderConfiguration(vm)}`
}

/**
 * To be called once for a pane. The listeners sit on the pane and pick their buttons by role, so
 * they outlast the redraws that replace the markup inside it.
 */
export function bind(pane: HTMLElement, vm: ViewModel) {
  const { hub, i18n, form } = vm
  const { backupService, toastService } = hub.services
  const { t } = i18n
  // Renders from vm at the time of the call, so handlers change vm first and draw afterwards.
  const draw = () => redraw(pane, render(vm))
  hub.draw = draw

  /** Does what a button says while that shows that it is at work. */
  const onPress = (role: string, work: (button: HTMLElement) => Promise<unknown>) =>
    on<HTMLElement>(pane, 'click', `[data-role=${role}]`, async (button) => {
      // Marks the pressed button itself, without a redraw, so the work starts with the button
      // still in place.
      button.ariaBusy = 'true'
      try {
        await work(button)
      } catch (error) {
        // Failures end here as a message, so the work passed in may simply throw or reject.
        toastService.error(error as Error)
      } finally {
        // Runs after success and failure alike, and the redraw then brings in whatever the work
        // has changed, such as a longer list of kits.
        button.ariaBusy = null
        draw()
      }
    })

  onPress('backup-create-now', vm.makeCopy)
  onPress('kit-create-now', async () => {
    await vm.makeKit()
    toastService.success(t('settings.backup.feedback.kitCreated', 'Recovery kit created.'))
  })
  // The filename comes from markup that was rendered from vm.kits, which is why a match is taken
  // for granted. The whole entry goes to the service, not just its name.
  onPress('kit-download', ({ dataset }) =>
    backupService.downloadKit(vm.kits.find(({ filename }) => filename === dataset.kit)!),
  )
  onPress('open-recovery-app', backupService.openRecoveryApp)
  onPress('backup-validate', async ({ dataset }) => {
    // The service needs the competition's code besides the id, and the button has only the id, so
    // the code is looked up in the list.
    const { id: backupId, tournamentCode } = hub.backup.items.find(({ id }) => id === dataset.id)!
    const { ok, errors } = await backupService.validateBackup({ backupId, tournamentCode })
    // An invalid copy is an answer, not an exception, and is told here. Several errors are joined
    // into one line; if none is given, the general text is used.
    if (ok) toastService.success(t('settings.backup.feedback.valid', 'Backup is valid.'))
    else toastService.error(errors.join(' ') || t('settings.backup.feedback.invalid', 'Backup validation failed.'))
  })
  // Restoring and deleting go without onPress: they get the whole hub and with it the means to
  // draw, to tell and to reload.
  on<HTMLElement>(pane, 'click', '[data-role=backup-restore]', ({ dataset }) => restoreHubBackup(dataset.id!, hub))
  on<HTMLElement>(pane, 'click', '[data-role=backup-delete]', ({ dataset }) => deleteHubBackup(dataset.id!, hub))

  bindForm(pane, form, {
    draw,
    async save(values) {
      // An emptied number field arrives as null, which the stored settings do not allow, so the
      // default number takes its place. A number that was typed, such as 5, is kept.
      await backupService.setBackupSettings({ ...values, keepLast: values.keepLast ?? BACKUP_DEFAULTS.keepLast })
      toastService.success(t('settings.feedback.saved', 'Preferences saved.'))
    },
  })
}
