import type { EventClassRow, EventsRow } from '../../db/schema'
import { teamSizeOf } from './event-links'
import { matchFormatColumns, matchRulesOf } from './match-formats'

export const MATCHES = [
  ...(['EvMatchArrowsNo', 'EvElimEnds', 'EvElimArrows', 'EvElimSO', 'EvFinEnds', 'EvFinArrows', 'EvFinSO'] as const),
] as const

/** How an event is shot, whoever takes part: where, with which matches, and what decides ties. */
export const FORMAT = [
  ...(['EvFinalTargetType', 'EvTargetSize', 'EvDistance', 'EvMatchMode'] as const),
  ...MATCHES,
  ...(['EvGolds', 'EvXNine', 'EvGoldsChars', 'EvXNineChars', 'EvCheckGolds', 'EvCheckXNines'] as const),
] as const

export const pick = <Name extends keyof EventsRow>(event: Partial<EventsRow>, columns: readonly Name[]) =>
  Object.fromEntries(columns.map((column) => [column, event[column]])) as Pick<EventsRow, Name>

export const linksOf = ({ EvCode, EvTeamEvent }: EventsRow, links: readonly EventClassRow[]) =>
  links.filter(({ EcCode, EcTeamEvent }) => EcCode === EvCode && Boolean(EcTeamEvent) === Boolean(EvTeamEvent))

/**
 * The format of a new event for archers with these bows: that of an event that stands, best with the same bow and as
 * many archers on a side.
 */
export function formatLike(
  { events, links }: { events: readonly EventsRow[]; links: readonly EventClassRow[] },
  { divisions, size, category }: { divisions: readonly string[]; size: number; category: number },
): Partial<EventsRow> {
  const main = events.filter(({ EvCodeParent }) => !EvCodeParent)
  const withBow = (some: readonly EventsRow[]) =>
    some.find((event) => linksOf(event, links).some(({ EcDivision }) => divisions.includes(EcDivision)))
  const ofSize = main.filter(
    (event) => event.EvFinArrows > 0 && (event.EvTeamEvent ? teamSizeOf(linksOf(event, links)) : 1) === size,
  )
  const played = withBow(ofSize) ?? ofSize[0]
  const like = withBow(ofSize) ?? withBow(main) ?? played ?? main[0]
  return {
    ...(like && pick(like, FORMAT)),
    ...(played ? pick(played, MATCHES) : matchFormatColumns(matchRulesOf(category), size)),
  }
}
