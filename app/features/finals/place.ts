/** The brackets of archers and those of teams, by the name of their operations. */
export const KINDS = ['brackets', 'teamBrackets'] as const
export type Kind = (typeof KINDS)[number]

export const TAB_NAMES = [...KINDS, 'results', 'occupancy', 'groups'] as const
export type TabName = (typeof TAB_NAMES)[number]

export const isKind = (tab: TabName): tab is Kind => KINDS.some((kind) => kind === tab)

/** Where the screen is open. */
export interface Place {
  tab: TabName
  /** The brackets that were open last. */
  kind: Kind
  /** The event of either kind, empty until one is chosen. */
  events: Record<Kind, string>
  /** The round that stands first in the bracket; without one, the round being shot. */
  round?: number
  /** Whether the list of events is folded away; without a choice, it is where there is no room beside it. */
  hidesEvents?: boolean
  /** Whether what is organised around a drawn bracket is unfolded. */
  showsOrganisation?: boolean
}

/** Whoever comes back to a competition goes on where he was. */
const places = new Map<number, Place>()

/** The place that the address names, for links and reloads, else the last one. */
export function openPlace(tournamentId: number): Place {
  const place = places.get(tournamentId) ?? {
    tab: 'brackets',
    kind: 'brackets',
    events: { brackets: '', teamBrackets: '' },
  }
  places.set(tournamentId, place)
  const named = new URLSearchParams(location.hash.split('?')[1])
  place.tab = TAB_NAMES.find((name) => name === named.get('tab')) ?? place.tab
  place.kind = isKind(place.tab) ? place.tab : (KINDS.find((kind) => kind === named.get('kind')) ?? place.kind)
  place.events[place.kind] = named.get('event') ?? place.events[place.kind]
  return place
}

export function addressOf({ tab, kind, events }: Place): string {
  const event = isKind(tab) || tab === 'results' ? events[kind] : ''
  return `#/finals?${new URLSearchParams({ tab, ...(tab === 'results' && { kind }), ...(event && { event }) })}`
}
