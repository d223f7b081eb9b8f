import { createApiClient } from '../../core/http/api-client'
import { playerAt } from '../../core/ui/player-address'
import { checkDatabaseHealth } from '../../core/ui/recovery/database-health'
import { createEnvironmentConfig } from '../config/config'
import { detectRuntime } from './runtime'

const PAUSE_MILLISECONDS = 10_000

/** Whether this page hangs in the hall, where nobody answers a question. */
export const isUnattended = () => playerAt(location.hash) !== undefined

/**
 * After a power cut, the screens in the hall are up before the server and its database. Whatever has kept one from
 * starting, it starts anew once both answer.
 */
export async function startAgainIfUnattended() {
  if (!isUnattended()) return
  const answering = { runtime: detectRuntime(), apiClient: createApiClient(createEnvironmentConfig()) }
  const isHealthy = () =>
    checkDatabaseHealth(answering).then(
      () => true,
      () => false,
    )
  do await new Promise((resolve) => setTimeout(resolve, PAUSE_MILLISECONDS))
  while (!(await isHealthy()))
  // Somebody may have come and gone elsewhere.
  if (isUnattended()) location.reload()
}
