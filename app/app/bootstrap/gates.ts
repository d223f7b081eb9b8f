import type { Runtime } from '../../core/config'
import type { ApiClient } from '../../core/http/api-client'
import type { I18n } from '../../core/i18n/i18n'
import type { SetupStatus } from '../../core/server-setup'
import { mountWaitingScreen } from '../../core/ui/gate/gate'
import { checkDatabaseHealth } from '../../core/ui/recovery/database-health'
import { mountRecoveryShell } from '../../core/ui/recovery/recovery-screen'
import { checkServerPrerequisites } from '../../core/ui/setup/prerequisites'
import { mountPrerequisitesScreen } from '../../core/ui/setup/prerequisites-screen'

/** Most starts are over before anybody could read that they take time. */
const WAITING_MILLISECONDS = 700

interface Start {
  mountElementId: string
  runtime: Runtime
  apiClient: ApiClient
  i18n: I18n
}

/** Whether the server can work and knows its database. */
async function passServerGates({ mountElementId, apiClient, i18n }: Start): Promise<boolean> {
  const status = apiClient.get<SetupStatus>('/setup/status').catch(() => null)
  const result = await checkServerPrerequisites({ apiClient })
  if (!result.ok) {
    mountPrerequisitesScreen({ mountElementId, i18n, result })
    return false
  }
  const initialStatus = (await status)?.data
  if (!initialStatus?.needsSetup) return true
  const { mountSetupWizard } = await import('../../core/ui/setup/setup-wizard')
  mountSetupWizard({ mountElementId, apiClient, i18n, initialStatus })
  return false
}

async function passDatabaseGate(start: Start): Promise<boolean> {
  try {
    await checkDatabaseHealth(start)
    return true
  } catch (healthError) {
    mountRecoveryShell({ ...start, healthError })
    return false
  }
}

/** Whether the application can start. If not, a screen says why and what to do; it leads back here by a reload. */
export async function passGates(start: Start): Promise<boolean> {
  const waiting = setTimeout(() => mountWaitingScreen(start), WAITING_MILLISECONDS)
  try {
    return (start.runtime === 'desktop' || (await passServerGates(start))) && (await passDatabaseGate(start))
  } finally {
    clearTimeout(waiting)
  }
}
