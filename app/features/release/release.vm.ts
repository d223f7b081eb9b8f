/*
 * Holds the release that is being prepared and finds out which version should come next. The state
 * is private to the closure and altered by `change` alone, which also renews the warning and tells
 * the listeners. A check asks for all four combinations of target and channel at once, takes the
 * highest version that answered and proposes the patch after it. The two edit flags decide whether
 * that proposal may replace the version and the title.
 */
import { messageOf } from '../../core/errors'
import type { ServiceLocator } from '../../core/ui/services'
import { compareSemanticVersions, highestSemver, incrementPatchVersion } from './versions'

/** What each edition and channel has published. */
const COMBINATIONS = {
  webDev: { target: 'web', channel: 'dev' },
  webStable: { target: 'web', channel: 'stable' },
  desktopDev: { target: 'desktop', channel: 'dev' },
  desktopStable: { target: 'desktop', channel: 'stable' },
}
type Combination = keyof typeof COMBINATIONS
/**
 * Empty text stands for a version that is not known. The object is shared, so it is copied
 * wherever it enters the state or gets filled.
 */
const NOTHING = Object.fromEntries(Object.keys(COMBINATIONS).map((name) => [name, ''])) as Record<Combination, string>

type ChangeKind = 'version' | 'title' | 'channel' | 'online-version-loading' | 'online-version'
interface Editing {
  userEdited?: boolean
}

/**
 * A version of ' 1.2.3 ' gives 'marwen_v1.2.3'.
 */
export const buildReleaseTitle = (version: string) => `marwen_v${version.trim()}`

/** What is published already, and the release that is being prepared. It is gone when the screen is left. */
export async function createReleaseViewModel(locator: ServiceLocator) {
  const [i18n, releaseService, toastService] = [
    locator.get('i18n'),
    locator.get('releaseService'),
    locator.get('toastService'),
  ]
  const [appInfo, appConfig] = [await locator.get('platform').getAppInfo(), locator.get('configService').getAppConfig()]
  const { publishUrl, updateBaseUrl } = locator.get('configService').getUpdateConfig()
  // Presence decides here, not content: an empty list of notes in the app info still wins over the
  // notes of the configuration.
  const ownNotes = 'releaseNotes' in appInfo ? appInfo.releaseNotes : appConfig.releaseNotes
  // Here an empty text counts as missing and the next source is tried, down to '0.0.0'.
  const version = appInfo.appVersion || appConfig.appVersion || '0.0.0'
  const defaults = {
    version,
    channel:
      ('buildChannel' in appInfo && appInfo.buildChannel) || appConfig.buildChannel || appConfig.updateChannel || 'dev',
    title: buildReleaseTitle(version),
    notesText: ownNotes.map(String).join('\n'),
    publishUrl,
    updateBaseUrl,
    publishSecret: '',
    targets: ['web', 'desktop'] as const,
  }

  const state = {
    version: defaults.version,
    title: defaults.title,
    selectedChannel: defaults.channel,
    latestVersions: { ...NOTHING },
    latestWebVersion: '',
    latestDesktopVersion: '',
    latestOnlineVersion: '',
    suggestedNextVersion: '',
    isCheckingOnlineVersion: false,
    onlineVersionCheckError: '',
    hasUserEditedVersion: false,
    hasUserEditedTitle: false,
    versionWarning: '',
  }
  type State = typeof state
  // The nested versions are copied too, so whoever holds a state can change it without touching
  // the one in here.
  const getState = (): State => ({ ...state, latestVersions: { ...state.latestVersions } })

  const listeners = new Set<(state: State, kind: ChangeKind) => void>()
  // The number of the newest check, by which an older one notices that it has been overtaken.
  let lastCheck = 0

  function getVersionWarning(entered = state.version) {
    const { latestOnlineVersion: highest } = state
    // The comparison is null when either side is no version, which covers half-typed text as well
    // as nothing published. With 0.2.16 published, 0.2.16 gives 0 and a warning, while 0.2.17
    // gives 1 and none.
    const difference = compareSemanticVersions(entered, highest)
    if (difference === null || difference > 0) return ''
    return i18n.t(
      'release.versionNotGreaterWarningAll',
      { version: highest },
      'Entered version should be greater than the latest published version across all channels: {version}.',
    )
  }

  function change(changes: Partial<State>, kind: ChangeKind) {
    Object.assign(state, changes)
    // This has to follow the assignment, since the warning depends on both the entered version and
    // the highest published one, and either may just have changed.
    state.versionWarning = getVersionWarning()
    for (const tell of listeners) tell(getState(), kind)
    return getState()
  }

  // The title follows the version until somebody types one of his own.
  const withTitle = (entered: string) => ({
    version: entered,
    title: state.hasUserEditedTitle ? state.title : buildReleaseTitle(entered),
  })

  function setVersion(value: string, { userEdited = false }: Editing = {}) {
    // Once set, the flag stays: a later call without `userEdited` does not clear it.
    const hasUserEditedVersion = state.hasUserEditedVersion || userEdited
    return change({ ...withTitle(value.trim()), hasUserEditedVersion }, 'version')
  }

  /** The versions that answered, by their combination, and why the first of the others did not. */
  async function readPublished() {
    const names = Object.keys(COMBINATIONS) as Combination[]
    // One failed request does not spoil the others, and the answers keep the order of `names`, so
    // the index leads back to the combination.
    const answers = await Promise.allSettled(
      names.map((name) => releaseService.getLatestOnlineVersion(COMBINATIONS[name])),
    )
    const versions = { ...NOTHING }
    for (const [at, answer] of answers.entries()) {
      if (answer.status === 'fulfilled') versions[names[at]!] = answer.value.latestOnlineVersion
    }
    const failure = answers.find((answer) => answer.status === 'rejected')
    // The second text is for the case that all requests were answered and yet no usable version
    // was among them.
    return { versions, problem: failure ? messageOf(failure.reason) : 'Unable to determine latest version.' }
  }

  /** Reads what is published, and proposes the version behind the highest of all. The latest check alone counts. */
  async function checkLatestOnlineVersion(channel = state.selectedChannel) {
    const check = ++lastCheck
    const nothing = { latestVersions: { ...NOTHING }, latestWebVersion: '', latestDesktopVersion: '' }
    // Old findings are cleared at the start, so nobody can take a suggestion from the last check
    // while this one runs.
    const unknown = { ...nothing, latestOnlineVersion: '', suggestedNextVersion: '', onlineVersionCheckError: '' }
    const started = { ...unknown, selectedChannel: channel || 'dev', isCheckingOnlineVersion: true }
    change(started, 'online-version-loading')

    const { versions, problem } = await readPublished()
    // If a second check starts while the first waits, `lastCheck` is 2 and the first, with number
    // 1, ends here without changing anything.
    if (check !== lastCheck) return getState()
    const latestWebVersion = highestSemver(versions.webDev, versions.webStable)
    const latestDesktopVersion = highestSemver(versions.desktopDev, versions.desktopStable)
    // With web at 0.2.16 and 0.2.14, desktop at 0.2.15 and one unanswered, this compares 0.2.16
    // with 0.2.15 and keeps 0.2.16.
    const latestOnlineVersion = highestSemver(latestWebVersion, latestDesktopVersion)
    const found = { latestVersions: versions, latestWebVersion, latestDesktopVersion, latestOnlineVersion }
    // Some answers are enough to go on; this is reached only when none of them holds a valid
    // version. The entered version and title stay as they are.
    if (!latestOnlineVersion) {
      toastService.warning(
        i18n.t(
          'release.onlineVersionCheckFailed',
          'Unable to check the latest online release version. You can still create the release.',
        ),
      )
      return change({ ...found, onlineVersionCheckError: problem, isCheckingOnlineVersion: false }, 'online-version')
    }
    const suggestedNextVersion = incrementPatchVersion(latestOnlineVersion)
    // The flag is read after the waiting, so what was typed during the check counts too.
    const proposed = state.hasUserEditedVersion ? {} : withTitle(suggestedNextVersion)
    return change({ ...found, suggestedNextVersion, ...proposed, isCheckingOnlineVersion: false }, 'online-version')
  }

  return {
    locator,
    i18n,
    toastService,
    runRelease: releaseService.runRelease,
    canRun: releaseService.canRun(),
    defaults,
    getState,
    subscribe(callback: (state: State, kind: ChangeKind) => void) {
      listeners.add(callback)
      // Calling the returned function again does no harm, as deleting from a set what is gone has
      // no effect.
      return () => void listeners.delete(callback)
    },
    setVersion,
    setTitle: (value: string, { userEdited = false }: Editing = {}) =>
      change({ title: value.trim(), hasUserEditedTitle: state.hasUserEditedTitle || userEdited }, 'title'),
    setSelectedChannel: (channel: string) => change({ selectedChannel: channel || 'dev' }, 'channel'),
    applySuggestedVersion() {
      const { suggestedNextVersion } = state
      // Taking the suggestion counts as an edit, so the next check does not replace it. Without a
      // suggestion nothing happens.
      if (suggestedNextVersion) setVersion(suggestedNextVersion, { userEdited: true })
    },
    getVersionWarning,
    checkLatestOnlineVersion,
    buildReleaseTitle,
  }
}
export type ReleaseViewModel = Awaited<ReturnType<typeof createReleaseViewModel>>
export type ReleaseState = ReturnType<ReleaseViewModel['getState']>
