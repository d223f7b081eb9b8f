import type { ClassesRow, DivisionsRow, SessionRow } from '../db/schema'
import { listedName } from '../engine/names'
import type { OnlineRefusal, OnlineRegistration } from '../engine/registrations/online-registrations'
import type { CompetitionExport, InscriptionsEntry } from './inscriptions-sync.service'

interface Competition {
  competition?: CompetitionExport['competition']
  entries?: readonly InscriptionsEntry[]
  tournamentClasses: readonly Pick<ClassesRow, 'ClId'>[]
  tournamentDivisions: readonly Pick<DivisionsRow, 'DivId'>[]
  /** In their order: the service has its own names for them. */
  tournamentSessions: readonly Pick<SessionRow, 'SesOrder'>[]
}

const trimmed = (text?: string) => (text ?? '').trim()

/** The letters of the service, with those that end the codes of classes, and Ianseo's. */
const SEXES: Record<string, { suffix: string; sex: string }> = {
  F: { suffix: 'F', sex: 'F' },
  D: { suffix: 'F', sex: 'F' },
  H: { suffix: 'H', sex: 'M' },
  M: { suffix: 'H', sex: 'M' },
}

function classOf(category: string, suffix: string | undefined, classes: Competition['tournamentClasses']) {
  if (!category) return undefined
  const exact = suffix && classes.find(({ ClId }) => ClId === category + suffix)
  return (exact || classes.find(({ ClId }) => ClId.startsWith(category)))?.ClId
}

/** The states in which an entry has not been decided about. */
const OPEN = ['pending', 'waiting']

/** The accepted entries of the online registration service as registrations of a competition; the others with a reason, and those that do not hold any more. */
export function buildInscriptionsImportRows({
  competition = {},
  entries = [],
  tournamentClasses,
  tournamentDivisions,
  tournamentSessions,
}: Competition) {
  const { sessions = [], epreuves = [] } = competition
  const rows: OnlineRegistration[] = []
  const skipped: OnlineRefusal[] = []

  const sessionFor = ({ sessionId }: InscriptionsEntry) =>
    tournamentSessions[sessions.findIndex(({ id }) => id === sessionId)]?.SesOrder ||
    tournamentSessions[0]?.SesOrder ||
    1

  for (const entry of entries.filter(({ status }) => status === 'accepted')) {
    const licenseNumber = trimmed(entry.fftaLicence)
    const familyName = trimmed(entry.archerLastname)
    const givenName = trimmed(entry.archerFirstname)
    const { suffix, sex = '' } = SEXES[trimmed(entry.gender).toUpperCase()] ?? {}
    const classCode = classOf(trimmed(entry.category), suffix, tournamentClasses)
    const divisionCode = trimmed(entry.division)

    const reasons: [reason: string, applies: boolean][] = [
      ['missingLicence', !licenseNumber],
      ['unknownEpreuveCode', !epreuves.some(({ code }) => code === entry.epreuveCode)],
      ['unresolvedClass', !classCode],
      ['unresolvedDivision', !tournamentDivisions.some(({ DivId }) => DivId === divisionCode)],
    ]
    const [reason] = reasons.find(([, applies]) => applies) ?? []
    if (reason) {
      const name = listedName(familyName, givenName)
      skipped.push({ licenseNumber, name, reason: `inscriptionsSync.skipped.${reason}` })
      continue
    }
    rows.push({
      licenseNumber,
      sessionOrder: sessionFor(entry),
      divisionCode,
      classCode: classCode!,
      familyName,
      givenName,
      sex,
      clubName: trimmed(entry.archerClub),
      targetLabel: entry.seatPublishedAt ? trimmed(entry.chosenSeat).toUpperCase() : '',
      optedOutOfPublication: Boolean(entry.resultsPublicationOptOut),
    })
  }
  const cancelled = entries
    .filter(({ status, fftaLicence }) => status && ![...OPEN, 'accepted'].includes(status) && trimmed(fftaLicence))
    .map((entry) => ({ licenseNumber: trimmed(entry.fftaLicence), sessionOrder: sessionFor(entry) }))
  return { rows, skipped, cancelled }
}
