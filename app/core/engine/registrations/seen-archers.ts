import { was } from '../operations/fields'
import type { Registration } from './registration'

/** What was registered of archers, by their ids, before a change of many. */
export interface SeenArchers {
  archers?: Record<number, Partial<Registration>>
}

export const SEEN_ARCHERS = was<SeenArchers>('The columns of each archer by his id')

/** Where somebody stands is said by his place alone. */
export const seenArchers = (registrations: readonly Registration[]): Required<SeenArchers> => ({
  archers: Object.fromEntries(registrations.map(({ QuTargetNo, ...columns }) => [columns.EnId, columns])),
})
