import { parseRecord } from '../records'
import type { SettingsService } from './settings.service'

interface OnboardingState {
  /** The dialog was finished; closing it in another way only puts it off. */
  completed: boolean
  firstShownAt: string
  completedAt: string
  /** When it was last opened again from the settings. */
  lastReplayAt: string
  version: number
}

function readState(stored: string): OnboardingState {
  const { completed, firstShownAt, completedAt, lastReplayAt, version } = parseRecord(stored)
  return {
    completed: completed === true,
    firstShownAt: String(firstShownAt ?? ''),
    completedAt: String(completedAt ?? ''),
    lastReplayAt: String(lastReplayAt ?? ''),
    version: Number(version) || 1,
  }
}

/** Whether the installation has been made ready for its club, kept among the settings. */
export function createOnboardingService(
  settingsService: Pick<SettingsService, 'getSettings' | 'setSetting' | 'change'>,
) {
  const getState = () => readState(settingsService.getSettings().onboardingState)

  async function change(changes: Partial<OnboardingState>) {
    const state = { ...getState(), ...changes }
    await settingsService.setSetting('onboardingState', JSON.stringify(state))
    return state
  }
  const now = () => new Date().toISOString()

  return {
    getState,
    shouldShowOnStartup: () => !getState().completed,
    /** A remark alone: where somebody else has finished it since this page was opened, that stays. */
    async markShown(options: Parameters<SettingsService['change']>[1]) {
      if (getState().firstShownAt) return
      const onboardingState = JSON.stringify({ ...getState(), firstShownAt: now() })
      await settingsService.change({ onboardingState }, options).catch(() => {})
    },
    complete: () => change({ completed: true, completedAt: now() }),
    replay: () => change({ lastReplayAt: now() }),
    /** The guides tell here which page was opened; the state keeps nothing of it. */
    markGuideViewed: async (_pageId: string) => getState(),
  }
}
export type OnboardingService = ReturnType<typeof createOnboardingService>
