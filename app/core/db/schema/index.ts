import * as access from './access'
import * as accreditation from './accreditation'
import * as ceremonies from './ceremonies'
import { type Table, text } from './columns'
import * as competition from './competition'
import * as desktop from './desktop'
import * as devices from './devices'
import * as display from './display'
import * as events from './events'
import * as finals from './finals'
import * as formats from './formats'
import * as own from './own'
import * as participants from './participants'
import * as qualification from './qualification'
import * as records from './records'
import * as reference from './reference'
import * as roundRobin from './round-robin'
import * as runArchery from './run-archery'
import * as settings from './settings'
import * as targets from './targets'
import * as teams from './teams'
import * as transmission from './transmission'

export type * from './access'
export type * from './accreditation'
export type * from './ceremonies'
export { type Column, type Row, type Table, ZERO_DATE, ZERO_DATE_TIME, ZERO_TIME } from './columns'
export type * from './competition'
export type * from './desktop'
export type * from './devices'
export type * from './display'
export type * from './events'
export type * from './finals'
export type * from './formats'
export type * from './own'
export type * from './participants'
export type * from './qualification'
export type * from './records'
export type * from './reference'
export type * from './round-robin'
export type * from './run-archery'
export type * from './settings'
export type * from './targets'
export type * from './teams'
export type * from './transmission'

/** Ianseo's tables, the same in both editions; other programs read and write them too. */
export const ianseoTables: Record<string, Table> = {
  ...competition,
  ...events,
  ...targets,
  ...reference,
  ...participants,
  ...qualification,
  ...finals,
  ...teams,
  ...roundRobin,
  ...runArchery,
  ...accreditation,
  ...ceremonies,
  ...records,
  ...display,
  ...devices,
  ...access,
  ...formats,
  ...transmission,
  ...settings,
}

/** The system's own tables beside them. */
export const ownTables: Record<string, Table> = { ...own, ...desktop }

/** Columns that it keeps in Ianseo's tables, in its own files alone. */
export const ownColumns: Record<string, Table> = {
  /** The text in which an archer of the licence base is searched, since SQLite knows no accents; null until it is made. */
  LookUpEntries: { LueWords: text(null) },
}
