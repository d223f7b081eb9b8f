import type { EntriesRow, QualificationsRow, SessionRow } from '../../db/schema'
import type { DocumentLabels } from '../labels'

// What documents print of a row, the same in all of them.

/** A value as text, or a dash where there is none. */
export const safeText = (value: string | number | null | undefined, fallback = '—') =>
  value === null || value === undefined || value === '' ? fallback : String(value)

const joined = (...parts: string[]) =>
  parts
    .map((part) => part.trim())
    .filter(Boolean)
    .join(' ')

/** "Session 2 · Morning". */
export function buildSessionLabel(session: number, name: string, labels: Pick<DocumentLabels, 'session'>) {
  const label = `${labels.session} ${session}`
  return name.trim() ? `${label} · ${name.trim()}` : label
}

export const getSessionLabel = (
  session: Pick<SessionRow, 'SesOrder' | 'SesName'> | undefined,
  labels: Pick<DocumentLabels, 'session' | 'allSessions'>,
) => (session ? buildSessionLabel(session.SesOrder, session.SesName, labels) : labels.allSessions)

/** Family name first; the licence of who has no name. */
export const getArcherDisplayName = (
  { EnFirstName, EnName, EnCode }: Pick<EntriesRow, 'EnFirstName' | 'EnName' | 'EnCode'>,
  labels: Pick<DocumentLabels, 'unknownArcher'>,
) => joined(EnFirstName, EnName) || EnCode || labels.unknownArcher

export const getCategoryLabel = (
  { EnDivision, EnClass }: Pick<EntriesRow, 'EnDivision' | 'EnClass'>,
  labels: Pick<DocumentLabels, 'notAvailable'>,
) => joined(EnDivision, EnClass) || labels.notAvailable

/** A place on two digits, so that places stand in order as texts, too: 03B. */
export const getTargetLabel = (
  { QuTarget, QuLetter }: Pick<QualificationsRow, 'QuTarget' | 'QuLetter'>,
  labels: Pick<DocumentLabels, 'unassigned'>,
) => (QuTarget ? String(QuTarget).padStart(2, '0') + QuLetter : labels.unassigned)
