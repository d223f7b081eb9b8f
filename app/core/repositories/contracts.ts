import type { SessionsStore } from '../engine/sessions/sessions.store'
import type { SettingsStore } from '../engine/settings/settings.store'
import type { TournamentStore } from '../engine/tournaments/tournament.store'
import type { AuthRepository } from './auth.contract'

/**
 * What screens and services may ask of the data, by repository name. Both editions answer it: on the desktop the store
 * over the local database, on the web a table of API routes. A twin that lacks an operation does not compile.
 */
export interface Repositories {
  auth: AuthRepository
  settings: SettingsRepository
  session: SessionRepository
  tournament: TournamentStore
}
export type RepositoryBuilders = { [Name in keyof Repositories]: () => Repositories[Name] }

/** Where values are kept, for the diagnostics of the settings screen. */
interface StorageInfo {
  storageDriver: string
  storageKey: string
  storedBytes?: number
  itemCount?: number
  runtimePath?: string
}

export interface SettingsRepository extends Pick<SettingsStore, 'getAllSettings' | 'setSetting'> {
  getStorageInfo(): Promise<StorageInfo>
}

/** The selection, under our own names and under those of Ianseo's session. */
export interface ShellSessionState {
  /** Empty when no competition is selected. */
  selectedTournamentId?: number | string
  selectedTournamentCode?: string
  TourId?: number | string
  TourCode?: string
  selectedSessionOrder?: number | string
}

type SessionWrites = 'replaceTournamentSessions' | 'saveSessionLayout' | 'saveSessionFop'

/** What the page works on, and the writes of a competition's shooting sessions. */
export interface SessionRepository extends Pick<SessionsStore, SessionWrites> {
  getSessionState(): Promise<ShellSessionState>
  /** Answers the record as it was given. One without a selection forgets what was stored. */
  setSessionState(next: ShellSessionState): Promise<ShellSessionState>
}
