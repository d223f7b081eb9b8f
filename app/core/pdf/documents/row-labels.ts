import type { EntriesRow, QualificationsRow, SessionRow } from '../../db/schema'
import { categoryCode, ownSessionName, storedName, writePlace } from '../../engine/names'
import type { DocumentLabels } from '../labels'

// What documents print of a row, the same in all of them.

/** A value as text, or a dash where there is none. */
export const safeText = (value: string | number | null | undefined, fallback = '—') =>
  value === null || value === undefined || value === '' ? fallback : String(value)

export const ownNameOf = (session: number, name: string, labels: Pick<DocumentLabels, 'session'>) =>
  ownSessionName(session, name, `${labels.session} ${session}`)

/** "Session 2 · Morning"; session 0 has whoever is in none. */
export const buildSessionLabel = (
  session: number,
  name: string,
  labels: Pick<DocumentLabels, 'session' | 'noSession'>,
) =>
  session
    ? [`${labels.session} ${session}`, ownNameOf(session, name, labels)].filter(Boolean).join(' · ')
    : labels.noSession

export const getSessionLabel = (
  session: Pick<SessionRow, 'SesOrder' | 'SesName'> | undefined,
  labels: Pick<DocumentLabels, 'session' | 'noSession' | 'allSessions'>,
) => (session ? buildSessionLabel(session.SesOrder, session.SesName, labels) : labels.allSessions)

/** Family name first; the licence of who has no name. */
export const getArcherDisplayName = (
  { EnFirstName, EnName, EnCode }: Pick<EntriesRow, 'EnFirstName' | 'EnName' | 'EnCode'>,
  labels: Pick<DocumentLabels, 'unknownArcher'>,
) => storedName(EnFirstName, EnName) || EnCode || labels.unknownArcher

export const getCategoryLabel = (
  row: Pick<EntriesRow, 'EnDivision' | 'EnClass'>,
  labels: Pick<DocumentLabels, 'notAvailable'>,
) => categoryCode(row) || labels.notAvailable

/** A place on two digits, so that places stand in order as texts, too: 03B. */
export const getTargetLabel = (
  { QuTarget, QuLetter }: Pick<QualificationsRow, 'QuTarget' | 'QuLetter'>,
  labels: Pick<DocumentLabels, 'unassigned'>,
) => writePlace(QuTarget, QuLetter, 2) || labels.unassigned

/** "1 archer", "12 archers". */
export const countArchers = (count: number, labels: Pick<DocumentLabels, 'archersPlural' | 'archerSingular'>) =>
  `${count} ${count > 1 ? labels.archersPlural : labels.archerSingular}`
