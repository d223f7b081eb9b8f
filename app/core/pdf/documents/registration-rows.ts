import { compareText, placeLabel } from '../../engine/names'
import type { RosterRow, SessionRegistrations } from '../../engine/registrations/registration'
import type { TournamentDetails } from '../../engine/tournaments/tournament-details'
import type { DocumentLabels } from '../labels'
import { getArcherDisplayName, safeText } from './row-labels'

// Who is registered, as the lists for the desk and the field show it.

export interface RegistrationPdfContext {
  tournament?: TournamentDetails
  sessions: SessionRegistrations[]
  /** The session to print; 0 for all of them. */
  selectedSessionId: number
  labels: DocumentLabels
}

/** An archer in one session, with what is printed of him. */
export interface RegistrationReportRow extends RosterRow {
  sessionNumber: number
  sessionName: string
  displayName: string
  clubLabel: string
  categoryLabel: string
  classLabel: string
  targetLabel: string
}

export const filterRegistrationSessions = ({ sessions, selectedSessionId }: RegistrationPdfContext) =>
  sessions.filter(({ session }) => !selectedSessionId || session === selectedSessionId)

export const flattenRegistrationSessions = (
  sessions: readonly SessionRegistrations[],
  labels: DocumentLabels,
): RegistrationReportRow[] =>
  sessions.flatMap(({ session, name, archers }) =>
    archers.map((row) => ({
      ...row,
      sessionNumber: session,
      sessionName: name,
      displayName: getArcherDisplayName(row, labels),
      clubLabel: safeText(row.clubName || row.clubShortName || row.clubCode),
      categoryLabel: safeText(row.EnDivision),
      classLabel: safeText(row.EnClass || row.EnAgeClass),
      targetLabel: placeLabel(row) || labels.unassigned,
    })),
  )

/** For `sort`: by name, whatever its accents and capitals. */
export const compareAlphabetical = (one: RegistrationReportRow, other: RegistrationReportRow) =>
  compareText(one.EnFirstName, other.EnFirstName) ||
  compareText(one.EnName, other.EnName) ||
  compareText(one.clubLabel, other.clubLabel) ||
  compareText(one.targetLabel, other.targetLabel)

export const compareByClub = (one: RegistrationReportRow, other: RegistrationReportRow) =>
  compareText(one.clubLabel, other.clubLabel) || compareAlphabetical(one, other)
