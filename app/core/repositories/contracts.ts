import type { IanseoLoginApi } from '../engine/access/ianseo-login.operations'
import type { ArcherFilesApi } from '../engine/archers/archer-files.operations'
import type { ClubBadge, ClubBadgeList } from '../engine/club-badges/badge-list'
import { type Api, operations } from '../engine/operations/domains'
import type { SettingsStore } from '../engine/settings/settings.store'
import type { TournamentFilesApi } from '../engine/tournament-files/tournament-files.operations'
import type { UpdateManifest } from '../updates/manifest'
import type { UpdateProgress } from '../updates/progress'
import type { AuthRepository } from './auth.contract'

/**
 * What screens and services may ask of the data, by repository name. Both editions answer it: on the desktop the store
 * over the local database, on the web the API, where the same store runs.
 */
export interface Repositories extends Omit<Api, 'archers' | 'clubBadges' | 'session' | 'settings' | 'tournament'> {
  archers: ArchersRepository
  auth: AuthRepository
  clubBadges: ClubBadgesRepository
  /** Who opposes the publication of results, competition by competition. */
  entryPrivacy: SettingsRepository
  /** The web's alone. */
  ianseoAuth: IanseoLoginApi
  settings: SettingsRepository
  session: SessionRepository
  tournament: TournamentRepository
  update: UpdateRepository
}
/** An edition names what it lacks. */
export type RepositoryBuilders = { [Name in keyof Repositories]: (() => Repositories[Name]) | undefined }

/** A builder for each domain, all of them made by one function. */
export const buildersOf = (twin: <Domain extends keyof Api>(domain: Domain) => Api[Domain]) =>
  Object.fromEntries(Object.keys(operations).map((domain) => [domain, () => twin(domain as keyof Api)])) as {
    [Domain in keyof Api]: () => Api[Domain]
  }

/** Where values are kept, for the diagnostics of the settings screen. */
interface StorageInfo {
  storageDriver: string
  storageKey: string
  storedBytes?: number
  itemCount?: number
  runtimePath?: string
}

type ArchersApi = Api['archers']

/** The licence base, also filled from the lists of federations. */
export interface ArchersRepository extends ArchersApi, ArcherFilesApi {}

/** A badge as screens show it. */
export interface ShownClubBadge extends ClubBadge {
  /** For images; empty without one. */
  imageUrl: string
}

type ClubBadgesApi = Api['clubBadges']

export interface ClubBadgesRepository extends Omit<ClubBadgesApi, 'getClubBadges'> {
  getClubBadges(tournamentId: number): Promise<ClubBadgeList<ShownClubBadge>>
}

type TournamentApi = Api['tournament']

/** Competitions, also as files. */
export interface TournamentRepository extends TournamentApi, TournamentFilesApi {}

type SettingsApi = Api['settings']

export interface SettingsRepository extends SettingsApi, Pick<SettingsStore, 'getAllSettings' | 'setSetting'> {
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

/** What an installation itself knows of its version. */
export interface UpdateRecord {
  currentVersion: string
  availableVersion: string | null
  channelName: string
  updatedAt: string | null
}

export interface UpdateRepository {
  getUpdateState(): Promise<UpdateRecord>
  /** On the web, where the server installs what it has downloaded, or what a browser has brought. */
  stageWebUpdate?(release: { packageUrl?: string; version?: string; filename?: string }): Promise<object>
  applyWebUpdate?(manifest: UpdateManifest): Promise<{ ok: boolean; message?: string }>
  /** Never fails. */
  getUpdateProgress?(): Promise<UpdateProgress>
}

type SessionApi = Api['session']

/** What the page works on, and the shooting sessions of competitions. */
export interface SessionRepository extends SessionApi {
  getSessionState(): Promise<ShellSessionState>
  /** Answers the record as it was given. One without a selection forgets what was stored. */
  setSessionState(next: ShellSessionState): Promise<ShellSessionState>
}
