import type { Runtime } from '../../core/config'
import type { ApiClient } from '../../core/http/api-client'
import type { EarlyI18n } from '../../core/ui/gate/gate'
import { checkDatabaseHealth } from '../../core/ui/recovery/database-health'
import { mountRecoveryShell } from '../../core/ui/recovery/recovery-screen'
import { checkServerPrerequisites } from '../../core/ui/setup/prerequisites'
import { mountPrerequisitesScreen } from '../../core/ui/setup/prerequisites-screen'
import type { SetupStatus } from '../../core/ui/setup/setup-wizard'

interface Start {
  mountElementId: string
  runtime: Runtime
  apiClient: ApiClient
  i18n: EarlyI18n
}

/**
 * Whether the application can start. If not, a screen says why and what to do, and leads back here by a reload. All are
 * asked at once; the first gate that is closed counts.
 */
export async function passGates({ mountElementId, runtime, apiClient, i18n }: Start): Promise<boolean> {
  const health = checkDatabaseHealth({ runtime, apiClient }).then(
    () => null,
    (healthError: unknown) => ({ healthError }),
  )
  if (runtime === 'web') {
    const status = apiClient.get<SetupStatus>('/setup/status').catch(() => null)
    const result = await checkServerPrerequisites({ apiClient })
    if (!result.ok) {
      mountPrerequisitesScreen({ mountElementId, i18n, result })
      return false
    }
    const initialStatus = (await status)?.data
    if (initialStatus?.needsSetup) {
      const { mountSetupWizard } = await import('../../core/ui/setup/setup-wizard')
      mountSetupWizard({ mountElementId, apiClient, i18n, initialStatus })
      return false
    }
  }
  const failure = await health
  if (failure) mountRecoveryShell({ mountElementId, runtime, i18n, ...failure })
  return !failure
}
