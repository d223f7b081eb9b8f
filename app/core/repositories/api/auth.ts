/*
 * Turns the calls for signing in, the own account, first setup and user management into requests
 * under /auth. Arguments go out as the request body, or as part of the path, and dataOf takes the
 * result out of the answer. Nothing is kept between calls.
 */
import type { ApiClient } from '../../http/api-client'
import { dataOf } from '../../http/http-client'
import type { AuthRepository, ManagedAccount } from '../auth.contract'

/**
 * A login may hold any character, so it is escaped: 'l/k' gives /auth/users/l%2Fk and stays one
 * segment of the path.
 */
const pathOf = (login: string) => `/auth/users/${encodeURIComponent(login)}`

export const createAuthApiRepository = ({ apiClient }: { apiClient: ApiClient }): AuthRepository => ({
  getCurrentUser: () => dataOf(apiClient.get('/auth/me')),
  login: (credentials) => dataOf(apiClient.post('/auth/login', credentials)),
  logout: () => dataOf(apiClient.post('/auth/logout', {})),
  loginWithMarwen: (accessToken) => dataOf(apiClient.post('/auth/marwen-login', { accessToken })),
  linkMarwenAccount: (accessToken) => dataOf(apiClient.post('/auth/marwen-link', { accessToken })),
  unlinkMarwenAccount: () => dataOf(apiClient.post('/auth/marwen-unlink', {})),
  updateAccount: (account) => dataOf(apiClient.patch('/auth/account', account)),

  setupFirstUser: (owner) => dataOf(apiClient.post('/auth/setup', owner)),
  setupWithMarwen: (owner) => dataOf(apiClient.post('/auth/setup-marwen', owner)),
  disableAuthentication: () => dataOf(apiClient.post('/auth/disable', {})),
  getRecoveryStatus: () => dataOf(apiClient.get('/auth/recovery')),
  resetRecoveryPassword: (reset) => dataOf(apiClient.post('/auth/recovery', reset)),

  getAclOptions: () => dataOf(apiClient.get('/auth/acl-options')),
  listUsers: async () => (await dataOf(apiClient.get<{ items: ManagedAccount[] }>('/auth/users'))).items,
  // A record marked isNew is posted even if it has a login. One without a login is posted too, as
  // there would be no path to put it to.
  saveUser: (user) =>
    dataOf(user.isNew || !user.user ? apiClient.post('/auth/users', user) : apiClient.put(pathOf(user.user), user)),
  deleteUser: (login) => dataOf(apiClient.delete(pathOf(login))),
})
