import type { SessionRepository } from '../contracts'

const STORAGE_KEY = 'marwen-shell-session'

/** On the web each browser keeps its own selection. */
export const createSessionApiRepository = (): SessionRepository => ({
  getSessionState: async () => JSON.parse(localStorage.getItem(STORAGE_KEY) || '{}'),
  async setSessionState(next) {
    localStorage.setItem(STORAGE_KEY, JSON.stringify(next))
    return next
  },
})
