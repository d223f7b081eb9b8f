/*
 * Opens SQLite files and hands them out as databases that their holder can close. The trial file
 * and the offline store are prepared differently, but both end in `serve`, which sets the journal
 * mode and wraps the handle. `requireContent` opens nothing: `createDatabases` calls it before
 * `openTrialFile`, so that it sees the file as it was found.
 */
import { existsSync, mkdirSync, readdirSync, statSync } from 'node:fs'
import { dirname } from 'node:path'
import Sqlite from 'better-sqlite3'
import type { OpenDatabase } from '../../../core/db/drivers/connection'
import { createSqliteDatabase } from '../../../core/db/drivers/sqlite'
import { openSqliteFile } from '../../../core/db/drivers/sqlite-file'

/**
 * Takes the handle over: whoever gets the result closes it through that. With WAL, readers can go
 * on while somebody writes, but recent changes may stand in a `-wal` file beside the database, so
 * that a copy of the main file alone can lack them.
 */
function serve(handle: Sqlite.Database): OpenDatabase {
  handle.pragma('journal_mode = WAL')
  return {
    ...createSqliteDatabase(() => handle),
    // Stands after the spread so that this `close` wins over one of the same name there. Being
    // `async`, it turns a throw of the handle into a rejected promise.
    async close() {
      handle.close()
    },
  }
}

/** A file that holds the whole schema, for trying the web edition out without a database server. */
export const openTrialFile = (file: string) => serve(openSqliteFile(file))

/** Refuses an empty file in place of one that has copies: whoever came first would own the new one, and them. */
export function requireContent(file: string, copies: string) {
  // A missing file gives `undefined` and an empty one the size 0, so both count as empty; a single
  // byte is enough to pass.
  const isEmpty = !statSync(file, { throwIfNoEntry: false })?.size
  // The order matters, since `readdirSync` throws where the folder is missing. The search goes
  // through all levels, and a name such as `old/a.sqlite.gz` counts as a copy, too.
  if (!isEmpty || !existsSync(copies) || !readdirSync(copies, { recursive: true }).join().includes('.sqlite')) return
  const words = `${file} is lost or empty, but ${copies} has copies of what it held. Put the file back from a copy of the disk. Where there is none, move that folder away, create the owner's account anew, move the folder back, and go back to the copies in the settings.`
  throw Object.assign(new Error(words), { fatal: true })
}

/** The server's own small store, for requests that ask to work offline. An existing file is used as it stands. */
export function openOfflineStore(file: string) {
  // Has to be asked before the handle is made, because that creates a missing file.
  const isNew = !existsSync(file)
  // SQLite makes a missing file, but not the folder around it.
  mkdirSync(dirname(file), { recursive: true })
  const handle = new Sqlite(file)
  // Holds for this connection and is not kept in the file, so it is set at every opening. Without
  // it, deleting a session or an entry would leave its qualifications behind.
  handle.pragma('foreign_keys = ON')
  // A table or column that is added to the schema therefore reaches only the files made
  // afterwards.
  if (isNew) handle.exec(OFFLINE_SCHEMA)
  return serve(handle)
}

/**
 * An entry stands at most once in a session, and goes from there when either of the two is
 * deleted. Division, class and club are plain text in an entry, which no foreign key checks.
 */
const OFFLINE_SCHEMA = `
  CREATE TABLE IF NOT EXISTS Tournaments (
    ToId INTEGER PRIMARY KEY AUTOINCREMENT,
    ToName TEXT NOT NULL,
    ToWhere TEXT,
    ToWhen TEXT,
    ToCurrent INTEGER DEFAULT 0
  );
  CREATE TABLE IF NOT EXISTS Sessions (
    SesOrder INTEGER PRIMARY KEY,
    SesName TEXT,
    SesTargets INTEGER DEFAULT 0,
    SesAth4Tgt INTEGER DEFAULT 0
  );
  CREATE TABLE IF NOT EXISTS Classes (
    ClId INTEGER PRIMARY KEY,
    ClDescription TEXT,
    ClSex INTEGER,
    ClAgeFrom INTEGER,
    ClAgeTo INTEGER
  );
  CREATE TABLE IF NOT EXISTS Divisions (
    DiId INTEGER PRIMARY KEY,
    DiDescription TEXT
  );
  CREATE TABLE IF NOT EXISTS Countries (
    CoId INTEGER PRIMARY KEY AUTOINCREMENT,
    CoShort TEXT UNIQUE,
    CoName TEXT
  );
  -- The club is kept by its code, which may begin with a zero.
  CREATE TABLE IF NOT EXISTS Entries (
    EnId INTEGER PRIMARY KEY AUTOINCREMENT,
    EnCode TEXT NOT NULL UNIQUE,
    EnName TEXT,
    EnFirstName TEXT,
    EnDivision TEXT,
    EnClass TEXT,
    EnSex INTEGER,
    EnClub TEXT
  );
  CREATE TABLE IF NOT EXISTS Qualifications (
    QuId INTEGER PRIMARY KEY AUTOINCREMENT,
    QuSession INTEGER NOT NULL REFERENCES Sessions (SesOrder) ON DELETE CASCADE,
    QuEntry INTEGER NOT NULL REFERENCES Entries (EnId) ON DELETE CASCADE,
    QuTarget INTEGER,
    QuLetter TEXT,
    UNIQUE (QuSession, QuEntry)
  );
  CREATE TABLE IF NOT EXISTS op_log (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    table_name TEXT NOT NULL,
    op TEXT NOT NULL,
    pk_name TEXT NOT NULL,
    pk_value TEXT NOT NULL,
    payload_json TEXT NOT NULL,
    ts INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS app_prefs (
    key TEXT PRIMARY KEY,
    value TEXT
  );
  CREATE TABLE IF NOT EXISTS ModulesParameters (
    MpModule TEXT NOT NULL,
    MpParameter TEXT NOT NULL,
    MpTournament INTEGER NOT NULL DEFAULT 0,
    MpValue TEXT NOT NULL,
    PRIMARY KEY (MpModule, MpParameter, MpTournament)
  );
  CREATE INDEX IF NOT EXISTS idx_entries_name ON Entries (EnName, EnFirstName);
  CREATE INDEX IF NOT EXISTS idx_entries_code ON Entries (EnCode);
  CREATE INDEX IF NOT EXISTS idx_qual_session ON Qualifications (QuSession);
`
