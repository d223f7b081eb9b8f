import type { Runtime } from '../../core/config'
import type { ApiClient } from '../../core/http/api-client'
import type { I18n } from '../../core/i18n/i18n'
import type { SetupStatus } from '../../core/server-setup'
import { mountWaitingScreen } from '../../core/ui/gate/gate'
import { passUnlessAsked } from '../../core/ui/recovery/asked-recovery'
import { checkDatabaseHealth } from '../../core/ui/recovery/database-health'
import { checkServerPrerequisites } from '../../core/ui/setup/prerequisites'

/** Most starts are over before anybody could read that they take time. */
const WAITING_MILLISECONDS = 700

/** What the gates ask the web's server for. */
const QUESTIONS = ['/health', '/setup/environment', '/setup/status']

interface Start {
  runtime: Runtime
  apiClient: ApiClient
}
interface Place {
  mountElementId: string
  i18n: I18n
}

/** Asks all questions at once. Several gates may go by the same answer. */
function askTogether({ get }: ApiClient): Pick<ApiClient, 'get'> {
  const answers = new Map(QUESTIONS.map((path) => [path, get<never>(path)]))
  // Whoever needs one that failed reads of that then.
  for (const answer of answers.values()) answer.catch(() => {})
  return { get: (path) => answers.get(path)! }
}

/**
 * Begins to find out whether the application can start, and answers a function that tells. If it cannot, a screen says
 * why and what to do; it leads back here by a reload.
 */
export function approachGates({ runtime, apiClient }: Start) {
  const answers = runtime === 'web' ? askTogether(apiClient) : apiClient
  const health = checkDatabaseHealth({ runtime, apiClient: answers })
  health.catch(() => {})

  /** Whether the server can work and knows its database. */
  async function passServerGates({ mountElementId, i18n }: Place): Promise<boolean> {
    const result = await checkServerPrerequisites({ apiClient: answers })
    if (!result.ok) {
      const { mountPrerequisitesScreen } = await i18n.withTexts(import('../../core/ui/setup/prerequisites-screen'))
      mountPrerequisitesScreen({ mountElementId, apiClient, i18n, result })
      return false
    }
    const status = await answers.get<SetupStatus>('/setup/status').catch(() => null)
    if (!status?.data?.needsSetup) return true
    const { mountSetupWizard } = await i18n.withTexts(import('../../core/ui/setup/setup-wizard'))
    mountSetupWizard({ mountElementId, apiClient, i18n, initialStatus: status.data })
    return false
  }

  async function passDatabaseGate(place: Place): Promise<boolean> {
    try {
      await health
      passUnlessAsked()
      return true
    } catch (healthError) {
      const screen = import('../../core/ui/recovery/recovery-screen')
      const { mountRecoveryShell } = await place.i18n.withTexts(screen)
      mountRecoveryShell({ ...place, runtime, healthError })
      return false
    }
  }

  return async function passGates(place: Place): Promise<boolean> {
    const waiting = setTimeout(() => mountWaitingScreen(place), WAITING_MILLISECONDS)
    try {
      return (runtime === 'desktop' || (await passServerGates(place))) && (await passDatabaseGate(place))
    } finally {
      clearTimeout(waiting)
    }
  }
}
