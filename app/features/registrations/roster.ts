import { folded } from '../../core/db/folded'
import { archerName, writePlace } from '../../core/engine/names'
import { annotateParticipationRegistrations } from '../../core/engine/registrations/participation-flags'
import type { RosterRow, SessionPlaces, SessionRegistrations } from '../../core/engine/registrations/registration'
import { compareRosterRows } from '../../core/engine/registrations/roster'
import { lettersOf } from '../../core/engine/sessions/session-places'
import type { Translator } from '../../core/i18n/i18n'
import { areAlike } from '../../core/records'

export { archerName }

/** "Session 2"; 0 stands for none. */
export const sessionLabel = (n: number, { t }: Translator) =>
  n ? t('registrations.sessionLabel', { n }, 'Session {n}') : t('participants.noSession', 'No session')

/** What is typed or chosen of a place, and stored of it. */
export interface Place {
  target: number
  letter: string
}

export const NO_PLACE: Place = { target: 0, letter: '' }

export const placeOf = ({ QuTarget, QuLetter }: Pick<RosterRow, 'QuTarget' | 'QuLetter'>): Place =>
  QuTarget ? { target: QuTarget, letter: QuLetter.trim().toUpperCase() } : NO_PLACE

/** "12A"; nothing without a place. */
export const formatPlace = ({ target, letter }: Place) => writePlace(target, letter)

const isSameArcher = (code: string, other: string) => folded(code) === folded(other)

/** The sessions with one archer's registrations as they were just read. Those who are in none come and go. */
export function withArcher(
  sessions: readonly SessionRegistrations[],
  code: string,
  read: readonly SessionRegistrations[],
): SessionRegistrations[] {
  const isNew = ({ session }: SessionRegistrations) => !session && !sessions.some((other) => !other.session)
  const all = [...sessions, ...read.filter(isNew).map((session) => ({ ...session, archers: [] }))]
  const changed = all.map((session) => {
    const own = read.find((other) => other.session === session.session)?.archers ?? []
    const others = session.archers.filter(({ EnCode }) => !isSameArcher(EnCode, code))
    if (!own.length && others.length === session.archers.length) return session
    return { ...session, archers: [...others, ...own].sort(compareRosterRows) }
  })
  return changed.filter(({ session, archers }) => session || archers.length)
}

/** The sessions as they were just read; one in which nothing has changed stays the same object. */
export const unlessSame = (sessions: readonly SessionRegistrations[], read: readonly SessionRegistrations[]) =>
  read.map((next) => {
    const before = sessions.find(({ session }) => session === next.session)
    return before && areAlike(before, next) ? before : next
  })

/** The sessions with what each registration counts for, and whether that is right: an archer's shoots belong together. */
export function annotateRoster(sessions: readonly SessionRegistrations[]) {
  const rows = annotateParticipationRegistrations(sessions.flatMap(({ archers }) => archers))
  const annotated = new Map(rows.map((row) => [row.QuId, row]))
  return sessions.map((session) => ({ ...session, archers: session.archers.map(({ QuId }) => annotated.get(QuId)!) }))
}
export type Roster = ReturnType<typeof annotateRoster>
export type Registered = Roster[number]['archers'][number]

/** Who stands on a target, by letter. */
export const archersOn = (session: Roster[number], target: number) =>
  new Map(
    session.archers.filter(({ QuTarget }) => target && QuTarget === target).map((row) => [placeOf(row).letter, row]),
  )

export type Targets = Pick<SessionPlaces, 'SesTar4Session' | 'SesAth4Target' | 'SesFirstTarget'>

/** The letters of a session's places, and its first and last target; 0 where its targets are not planned yet. */
export function fieldOf(targets?: Targets) {
  const { SesTar4Session = 0, SesAth4Target = 0, SesFirstTarget = 0 } = targets ?? {}
  const first = SesFirstTarget || 1
  return {
    letters: lettersOf(SesAth4Target || 4),
    first,
    last: SesTar4Session && first + SesTar4Session - 1,
  }
}
