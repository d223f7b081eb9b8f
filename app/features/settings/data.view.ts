/*
 * Shows where the data lies, exports and imports the preferences as JSON, and lets users consent
 * to sharing their questions with the assistant. createViewModel gathers the facts once, and
 * render chooses the cards by them: details of storage on the desktop, a short explanation
 * elsewhere, and the consent only where an assistant is configured. bind stores changes through
 * the settings service and reports the outcome in toasts. It never redraws the pane itself, so a
 * control that must show a failed change is set back by hand.
 */
import { parseRecord } from '../../core/records'
import { formatBackupSize } from '../../core/ui/backups/backup-labels'
import { on } from '../../core/ui/dom'
import { type Html, html } from '../../core/ui/html'
import { saveFile } from '../../core/ui/save-file'
import type { ServiceLocator } from '../../core/ui/services'
import { facts, paneHeader } from './pane-parts'

const PREFERENCES_FILE = 'marwen-preferences.json'

/**
 * Gathers what the pane shows before it is drawn. The storage details are a snapshot and do not
 * follow later changes.
 */
export async function createViewModel(locator: ServiceLocator) {
  const [platform, settingsService, runtime] = [
    locator.get('platform'),
    locator.get('settingsService'),
    locator.get('runtime'),
  ]
  const isDesktop = runtime === 'desktop'
  // Away from the desktop, local is false and none of its three calls is made, because the
  // condition is tested before they are. On the desktop they run one after the other, and a
  // failure in one makes the whole view model fail.
  return {
    i18n: locator.get('i18n'),
    toastService: locator.get('toastService'),
    settingsService,
    /** Only where there is somebody to share questions with. */
    hasAssistant: Boolean(locator.get('appConfig').assistantBaseUrl),
    /** The web keeps everything on its server: the browser has nothing to tell of it. */
    local: isDesktop && {
      folder: await platform.getDataPath(),
      database: await platform.getDatabaseHealth(),
      settings: await settingsService.getStorageInfo(),
    },
  }
}
type ViewModel = Awaited<ReturnType<typeof createViewModel>>

/**
 * Chooses between two cards by local alone, which is either false or complete, so the desktop card
 * needs no further check that its three parts are there.
 */
function renderPlace({ i18n, local }: ViewModel) {
  const { t } = i18n
  // Returning here also tells the compiler that local is an object from now on.
  if (!local) {
    return html`
      <section class="mw-card">
        <h3 class="mw-card__title">${t('settings.data.server', 'On the server')}</h3>
        <p>${t('settings.data.serverHint', { address: location.host }, 'Your tournaments and these settings lie in the database of {address}. This browser keeps nothing but what it could not send yet.')}</p>
      </section>`
  }
  const { folder, database, settings } = local
  // Takes undefined too, since a size may not be known; the formatter then decides what to show.
  const sizeOf = (bytes?: number) => formatBackupSize(bytes, i18n.getLocale())
  return html`
    <section class="mw-card">
      <h3 class="mw-card__title">${t('settings.data.computer', 'On this computer')}</h3>
      <p class="mw-muted">${t('settings.data.computerHint', 'All tournaments are in one file. Copies of it are under “Backups”.')}</p>
      ${facts([
        [t('settings.labels.runtimeMode', 'Edition'), t('settings.about.desktop', 'Desktop')],
        [
          t('settings.labels.dataMode', 'Mode'),
          database.initialized
            ? t('settings.values.dataConnected', 'Connected')
            : t('settings.values.dataBrowserOnly', 'Browser only'),
        ],
        [t('settings.labels.storageDriver', 'Storage'), settings.storageDriver],
        [t('settings.labels.dbPath', 'Database path'), database.dbPath],
        [t('settings.labels.dbSizeBytes', 'Database size'), sizeOf(database.databaseSizeBytes)],
        [t('settings.labels.runtimePath', 'Path'), folder],
        [t('settings.labels.dbEngine', 'Database engine'), database.engine],
        [t('settings.labels.dbTables', 'Tables'), database.tableCount],
        [t('settings.labels.dbJournalMode', 'Journal mode'), database.journalMode],
        [t('settings.labels.dbForeignKeys', 'Foreign keys'), database.foreignKeys],
        [t('settings.labels.settingsItems', 'Stored settings'), settings.itemCount],
        [t('settings.labels.storageBytes', 'Their size'), sizeOf(settings.storedBytes)],
      ])}
    </section>`
}

/**
 * The box takes its state from the stored settings at the time of rendering. A value that is
 * missing or false leaves it unchecked, so sharing starts switched off.
 */
const renderConsent = ({ i18n: { t }, settingsService }: ViewModel): Html => html`
  <section class="mw-card">
    <h3 class="mw-card__title">${t('settings.data.assistantConsent.title', 'Help improve the assistant')}</h3>
    <p class="mw-muted">${t('settings.data.assistantConsent.description', 'What you ask in the guides then goes to the assistant’s service with your language and the screen that you are on, so that its answers get better. Nothing of your competitions, archers or registrations does. It is off until you turn it on, and you can turn it off at any time.')}</p>
    <label class="mw-check">
      <input type="checkbox" name="assistantShareQuestions" data-role="assistant-consent-toggle" ${settingsService.getSettings().assistantShareQuestions && html`checked`}>
      ${t('settings.data.assistantConsent.label', 'Share my questions to help improve the assistant')}
    </label>
  </section>`

/**
 * The file input sits inside a label that looks like a button and is itself visually hidden; a
 * click on the label opens the file chooser, so no script is needed for that.
 */
export const render = (vm: ViewModel): Html => {
  const { t } = vm.i18n
  return html`
    ${paneHeader(t('settings.data.title', 'Runtime state and preference backup'))}
    <section class="mw-card">
      <h3 class="mw-card__title">${t('settings.data.backupTitle', 'Export or import preferences JSON')}</h3>
      <p class="mw-muted">${t('settings.data.backupHint', 'Appearance, preferences and logos, to take along to another installation. Tournaments are not in the file.')}</p>
      <div class="mw-row">
        <button class="mw-btn mw-btn--secondary" type="button" data-role="export-preferences">${t('settings.actions.exportPreferences', 'Export preferences')}</button>
        <label class="mw-btn mw-btn--secondary">
          <input class="mw-visually-hidden" type="file" accept="application/json,.json" data-role="import-preferences-input">
          ${t('settings.actions.importPreferences', 'Import preferences')}
        </label>
      </div>
    </section>
    ${renderPlace(vm)}
    ${vm.hasAssistant && renderConsent(vm)}`
}

/**
 * Each handler catches its own failures and passes them to tell, since nothing here waits for the
 * promises.
 */
export function bind(pane: HTMLElement, { i18n, settingsService, toastService }: ViewModel) {
  const { t } = i18n
  const tell = (error: unknown) => void toastService.error(error as Error)

  on(pane, 'click', '[data-role=export-preferences]', async () => {
    try {
      // Indented by two spaces, so that people can read and edit the file before they import it
      // again.
      const text = JSON.stringify(await settingsService.exportSettings(), null, 2)
      // The encoder always writes UTF-8, so names with accents come through whole.
      const file = { name: PREFERENCES_FILE, type: 'application/json', bytes: new TextEncoder().encode(text) }
      // The text goes along with the file, so no separate toast is raised here.
      saveFile(file, t('settings.feedback.exportDone', 'Preferences exported.'))
    } catch (error) {
      tell(error)
    }
  })

  // The browser has ticked the box already when this runs; the handler has to make the stored
  // setting follow it.
  on(pane, 'change', '[data-role=assistant-consent-toggle]', async (box) => {
    // Kept in a constant before the wait, so that the message and the way back both refer to this
    // change, even if the box is clicked again meanwhile.
    const isShared = box.checked
    try {
      await settingsService.setMany({ assistantShareQuestions: isShared })
      toastService.success(
        isShared
          ? t('settings.feedback.assistantConsentOn', 'Question sharing enabled.')
          : t('settings.feedback.assistantConsentOff', 'Question sharing disabled.'),
      )
    } catch (error) {
      // Storing has failed, so the box goes back to what it showed before. Setting it from code
      // raises no change event, so this does not start the handler again.
      box.checked = !isShared
      tell(error)
    }
  })

  on(pane, 'change', '[data-role=import-preferences-input]', async (field) => {
    // Has to be taken before the field is cleared, because that empties its list of files. The
    // file itself stays readable afterwards.
    const [file] = field.files!
    // The same file, corrected meanwhile, is a new choice.
    field.value = ''
    // Nothing was chosen, so there is nothing to import or to report.
    if (!file) return
    try {
      // Reading, parsing and importing share one try: whichever fails first is told, and the
      // success message is not reached.
      await settingsService.importSettings(parseRecord(await file.text()))
      toastService.success(t('settings.feedback.importDone', 'Preferences imported.'))
    } catch (error) {
      tell(error)
    }
  })
}
