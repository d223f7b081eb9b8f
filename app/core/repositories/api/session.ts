/*
 * Keeps the selection in the browser's localStorage, while the other session functions ask the
 * API.
 */
import type { ApiClient } from '../../http/api-client'
import type { SessionRepository } from '../contracts'
import { createApiTwin } from './operations'

const STORAGE_KEY = 'marwen-shell-session'

export const createSessionApiRepository = ({ apiClient }: { apiClient: ApiClient }): SessionRepository => ({
  ...createApiTwin(apiClient, 'session'),

  // On the web each browser keeps its own selection.
  getSessionState: async () => JSON.parse(localStorage.getItem(STORAGE_KEY) || '{}'),
  async setSessionState(next) {
    // The record is replaced, not merged: a field missing from `next` is gone at the next reading.
    localStorage.setItem(STORAGE_KEY, JSON.stringify(next))
    return next
  },
})
