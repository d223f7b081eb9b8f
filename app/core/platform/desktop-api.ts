import type {
  BackupEntry,
  BackupManifest,
  BackupRequest,
  Diagnostic,
  KitEntry,
  KitManifest,
  Validation,
} from '../backup/manifest'
import type { SqlValue, Statement } from '../db/database'
import type { TournamentRow } from '../db/schema'
import type { Credentials, SignInAnswer } from '../engine/access/sign-in-state'
import type { ImportedLicenceList, ListProgress, SentLicenceList } from '../engine/archers/archer-files.operations'
import type { KnownValues } from '../engine/linked/overlooked'
import type { Vault } from '../engine/settings/link-codes'
import type { ImportReport } from '../engine/tournament-files/import-report'
import type { SentTournament, TournamentToImport } from '../engine/tournament-files/tournament-files.operations'
import type { ImportPreview } from '../engine/tournament-files/tournament-importer'
import type { FileContent } from '../files'
import type { ModuleFolder } from '../modules/bridge/discovery'
import type { Fields } from '../records'
import type { DesktopUpdateStatus } from '../updates/desktop-status'
import type { ReleasePayload, ReleaseResult } from '../updates/release'

/** What the desktop host tells about itself and the release that it runs. */
export interface HostInfo {
  appName: string
  appVersion: string
  runtime: 'desktop'
  platform: string
  arch: string
  nodeVersion: string
  v8Version: string
  browserVersion: string | null
  osVersion: string
  buildChannel: string
  updateChannel: string
  buildDate: string | null
  releaseTitle: string
  releaseNotes: unknown[]
  environmentName: string | null
  releaseSource: string
  /** Whose versions the host installs. */
  updateBaseUrl: string
}

export interface DatabaseHealth {
  initialized: boolean
  dbPath: string
  engine: string
  journalMode: string | null
  foreignKeys: number | string | null
  tableCount?: number
  databaseSizeBytes?: number
}

export interface SaveDialogOptions {
  title?: string
  defaultPath?: string
  filters?: { name: string; extensions: string[] }[]
}

export interface OpenDialogOptions extends SaveDialogOptions {
  properties?: ('openFile' | 'openDirectory' | 'multiSelections')[]
}

export interface OpenDialogResult {
  canceled: boolean
  filePaths: string[]
}

export interface SaveDialogResult {
  canceled: boolean
  filePath?: string
}

interface CopyName {
  backupId: string
  tournamentCode?: string
}

/** Copies of the whole database file, and recovery kits. */
export interface HostBackups {
  create(
    request?: BackupRequest,
  ): Promise<{ ok: true; backupPath: string; manifestPath: string; manifest: BackupManifest }>
  list(query?: { tournamentCode?: string }): Promise<(BackupEntry & { sqlitePath?: string; exists: boolean })[]>
  restore(copy: CopyName): Promise<{ ok: true; restoredFrom: string }>
  delete(copy: CopyName): Promise<{ ok: true; deleted: string }>
  cleanup(query?: { tournamentCode?: string; keepLast?: number }): Promise<{ deleted: number }>
  validate(copy: CopyName): Promise<Validation>
  createRecoveryKit(
    request?: BackupRequest,
  ): Promise<{ ok: true; kitPath: string; kitFilename: string; manifest: KitManifest; diagnostic: Diagnostic }>
  listRecoveryKits(query?: { tournamentCode?: string }): Promise<KitEntry[]>
  downloadKit(kit: {
    kitPath: string
    kitFilename?: string
  }): Promise<{ ok: true; savedTo: string } | { ok: false; reason: 'canceled' }>
  /** Shows the page that opens kits, in the system's browser. */
  openRecoveryApp(): Promise<{ ok: true }>
}

/** A refusal keeps all that the web said of it on the way from the host. */
export interface RemoteRefusal {
  ok: false
  code: string
  message: string
  status?: number
  reason?: string
  lockBit?: number
  stored?: object
}
export type RemoteAnswer<Data> = { ok: true; data: Data } | RemoteRefusal

/** Who works at a computer that may be linked to a web edition. */
export interface RemoteSignIn {
  linked: boolean
  signedIn?: boolean
  /** What the web answered for that person. */
  state?: SignInAnswer
}

/** The address of the web edition, as its user has typed or copied it, and who signs in there. */
export interface LinkDetails extends Credentials {
  baseUrl: string
}

export type LinkStatus =
  | { linked: false }
  | {
      linked: true
      /** `revoked` where the web no longer takes this computer. */
      online: boolean | 'revoked'
      baseUrl: string
      user: string
      name: string
      admin: boolean
      /** Whether the account may bring new competitions to the web. */
      canCreate: boolean
      deviceLabel: string
      linkedAt: string
      lastSeenAt: string | null
    }

/** A competition as the web lists it. */
export interface WebTournament {
  id: number
  code: string
  name: string
  from: string
  where: string
  roles?: string[]
}

export interface RemoteTournaments {
  /** With whether a competition of that code is here, and when it was taken from the web. */
  web: (WebTournament & { local: boolean; pulledAt: string | null })[]
  localOnly: { code: string; name: string; from: string; localId: number }[]
}

export interface PulledTournament {
  code: string
  toId: number
  /** Whether a competition here has got another id: pages have to start anew. */
  isMoved: boolean
  /** Whether this computer goes on from its own copy, since somebody has to decide about what people build upon. */
  isKept?: boolean
}

export interface RemoteRequest {
  method: string
  path: string
  body?: unknown
  /** The login of who has made the change, where it is not who works here now; empty where nobody had signed in. */
  user?: string
  /** The competition whose ids it names, which may mean others once the web works on another database. */
  competition?: number
  /** How many milliseconds whoever asks can wait. */
  patience?: number
}

/** The computer's link to a web edition. */
export interface RemoteLink {
  status(): Promise<RemoteAnswer<LinkStatus>>
  link(details: LinkDetails): Promise<RemoteAnswer<LinkStatus>>
  unlink(): Promise<RemoteAnswer<{ linked: false }>>
  tournaments(): Promise<RemoteAnswer<RemoteTournaments>>
  /** Answers nothing where somebody has typed meanwhile, so that all stays as it is. */
  pull(
    code: string,
    options?: { complete?: boolean; discard?: boolean },
  ): Promise<RemoteAnswer<PulledTournament | null>>
  /**
   * Brings the photos and the flags of clubs that others have changed, as long as nothing waits to be sent; answers how
   * many came.
   */
  pullPictures(tournamentId: number): Promise<RemoteAnswer<number>>
  push(tournamentId: number): Promise<RemoteAnswer<PulledTournament | null>>
  resolveCreated(tournamentId: number): Promise<RemoteAnswer<boolean>>
  request(request: RemoteRequest): Promise<RemoteAnswer<unknown>>
  /** What the web says that it takes of an operation; nothing where it lacks that. */
  takenBy(method: string, path: string): Promise<RemoteAnswer<KnownValues | undefined>>
  authState(): Promise<RemoteAnswer<RemoteSignIn>>
  authLogin(credentials: Credentials): Promise<RemoteAnswer<RemoteSignIn>>
  authLogout(): Promise<RemoteAnswer<RemoteSignIn>>
  authUsers(): Promise<RemoteAnswer<RemoteUser[]>>
}

/** Somebody who can sign in here without the web. */
export interface RemoteUser {
  login: string
  user: string
  name: string
  method: 'marwen' | 'password'
  lastLoginAt: string | null
  verifiedAt: string | null
}

/**
 * The page's only way to the desktop host. Groups whose services the host does not offer are absent, so that screens
 * can test for them.
 */
export interface DesktopApi {
  app: {
    getInfo(): Promise<HostInfo>
    getDataPath(): Promise<string>
    /** Opens a web or mail address in the program that the system has for it. */
    openExternal(url: string): Promise<{ ok: true; url: string }>
    /** What stands at an address that the page itself may not read; nothing where that is refused. */
    fetchFile(url: string): Promise<Uint8Array | undefined>
  }
  /** An older host has none. */
  modules?: {
    list(): Promise<ModuleFolder[]>
  }
  db: {
    initialize(): Promise<{ initialized: boolean; dbPath: string }>
    /** With a `hold`, the statement belongs to the transaction that `begin` opened under that number. */
    query<Row>(sql: string, params?: readonly SqlValue[], hold?: number): Promise<Row[]>
    execute(
      sql: string,
      params?: readonly SqlValue[],
      hold?: number,
    ): Promise<{ changes: number; lastInsertRowid: number }>
    transaction(statements?: readonly Statement[], hold?: number): Promise<{ applied: number }>
    /** Waits until the database is free, then keeps it for the calls that name the answered number. */
    begin(hold?: number): Promise<number>
    commit(hold: number): Promise<void>
    rollback(hold: number): Promise<void>
    importLookupEntries(sent?: SentLicenceList): Promise<ImportedLicenceList>
    lookupImportProgress(): Promise<ListProgress | undefined>
    health(): Promise<DatabaseHealth>
    importIanseoPreview(sent: SentTournament): Promise<ImportPreview>
    /** Answers the competition's whole row. */
    importIanseoTournament(sent: TournamentToImport): Promise<TournamentRow & { _import: ImportReport }>
    exportIanseoTournament(asked: { tournamentId: number; complete?: boolean }): Promise<FileContent>
  }
  files: {
    openDialog(options?: OpenDialogOptions): Promise<OpenDialogResult>
    saveDialog(options?: SaveDialogOptions): Promise<SaveDialogResult>
  }
  backup: HostBackups
  updates: {
    getStatus(): Promise<DesktopUpdateStatus>
    /** Closes Marwen and opens the newer version, where there is one. */
    install(manifest?: Fields): Promise<DesktopUpdateStatus>
  }
  vault: Vault
  /** In development alone. */
  release?: {
    run(payload: Partial<ReleasePayload>): Promise<ReleaseResult>
  }
  remote?: RemoteLink
}

declare global {
  interface Window {
    /** Published by the desktop host before the page's own code runs, and beside it the name of that runtime. */
    desktopAPI?: DesktopApi
    __MARWEN_RUNTIME__?: string
  }
}
