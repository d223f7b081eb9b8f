// What the web edition's server tells about its set-up.

/** Something that the server needs from the machine or the network around it. */
export interface ServerCheck {
  id: string
  label: string
  ok: boolean
}

/** The Ianseo installation that the server was placed in. */
export interface DetectedIanseo {
  host: string
  user: string
  dbName: string
  ianseoRoot: string
}

export interface DatabaseState {
  tableCount: number
  /** Has Ianseo's tables. */
  seeded: boolean
  empty: boolean
}

export interface SetupStatus {
  needsSetup: boolean
  detected: DetectedIanseo | null
}

export const DEFAULT_DATABASE_PORT = 3306
