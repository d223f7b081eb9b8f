/*
 * Sends the registration operations to the API and turns a refused target assignment into an
 * error, so that callers need not look into the answer.
 */
import type { ApiClient } from '../../http/api-client'
import type { Repositories } from '../contracts'
import { createApiTwin } from './operations'

/** The API tells within its answer that a place was refused. */
export function createRegistrationApiRepository({ apiClient }: { apiClient: ApiClient }): Repositories['registration'] {
  const twin = createApiTwin(apiClient, 'registration')
  return {
    ...twin,
    async updateTargetAssignment(...args) {
      const answer = await twin.updateTargetAssignment(...args)
      // The field's presence decides, even if its text is empty.
      if ('message' in answer) throw new Error(answer.message)
      return answer
    },
  }
}
