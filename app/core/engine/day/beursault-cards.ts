import type { EventClassRow, EventsRow, SessionRow } from '../../db/schema'
import { type TopZone, zonesFromColumns } from '../beursault/beursault'
import { categoryOf } from '../ranking/ranking'
import { isQualification, type ParticipantRow } from './participants'

interface Tables {
  events: readonly Pick<EventsRow, 'EvCode' | 'EvEventName' | 'EvTeamEvent'>[]
  event_class: readonly Pick<EventClassRow, 'EcCode' | 'EcTeamEvent' | 'EcDivision' | 'EcClass'>[]
  sessions: readonly Pick<SessionRow, 'SesOrder' | 'SesName' | 'SesType' | 'SesLocation' | 'SesDtStart'>[]
}

interface Choice {
  /** 0 for all. */
  session?: number
  /** The targets from one to another; 0 for all. */
  from?: number
  to?: number
  top?: TopZone
}

/** The archers on the field of a Beursault, each with the place and time of the start and the arrows of each zone. */
export function beursaultCards(
  participants: readonly ParticipantRow[],
  { events, event_class, sessions }: Tables,
  { session = 0, from = 0, to = 0, top = 4 }: Choice = {},
) {
  const names = new Map(
    events.filter(({ EvTeamEvent }) => !EvTeamEvent).map(({ EvCode, EvEventName }) => [EvCode, EvEventName || EvCode]),
  )
  const eventOf = new Map(
    event_class
      .filter(({ EcCode, EcTeamEvent }) => !EcTeamEvent && names.has(EcCode))
      .map(({ EcCode, EcDivision, EcClass }) => [categoryOf(EcDivision, EcClass), names.get(EcCode)!]),
  )
  const starts = new Map(sessions.filter(isQualification).map((row) => [row.SesOrder, row]))
  const isChosen = (archer: ParticipantRow) => {
    const target = Number.parseInt(archer.target, 10)
    return archer.session && (!session || archer.session === session) && target >= from && (!to || target <= to)
  }
  return participants
    .filter(isChosen)
    .toSorted((a, b) => a.session - b.session || a.targetSort - b.targetSort)
    .map((archer) => {
      const start = starts.get(archer.session)
      const time = start?.SesDtStart.slice(11, 16) ?? ''
      const { honours, points1: points, gold1: gold, xnine1: xnine } = archer
      const zones = honours || points ? zonesFromColumns({ honours, points, gold, xnine }, top).zones : null
      return {
        ...archer,
        event: eventOf.get(categoryOf(archer.division, archer.klass)) ?? '',
        sessionName: start?.SesName.trim() || String(archer.session),
        /** The shooting ground. */
        place: start?.SesLocation.trim() ?? '',
        start: time === '00:00' ? '' : time,
        /** None before anything is entered, and where the sums do not add up. */
        zones,
        /** The arrows of the two upper zones. */
        chapelets: zones && gold + xnine,
      }
    })
}
export type BeursaultCard = ReturnType<typeof beursaultCards>[number]
