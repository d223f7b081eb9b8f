import { NOT_SHOT } from '../../engine/rules/category-distances'
import type { Translator } from '../../i18n/i18n'

/** A distance by the name that the competition's rules give it, "70m-1", else by its number. */
export const distanceText = (name: string | undefined, distance: number, { t }: Translator) =>
  name && name !== NOT_SHOT ? name : t('results.timeline.serie', { n: distance }, 'Distance {n}')
