import type { SetsCatalog } from '../core/services/rule-sets'
import { beursault } from './beursault'
import type { SetDefinition } from './definition'
import { indoor18, indoor25, indoor25And18 } from './indoor'
import { outdoor } from './outdoor'

/** In the order in which organisers are offered them. */
export const sets: SetDefinition[] = [outdoor, indoor18, indoor25, indoor25And18, beursault]

const types = [
  { toType: 3, id: 'tae', label: 'Outdoor target archery', description: '72 arrows at 20 to 70 m' },
  { toType: 6, id: 'indoor18', label: 'Indoor 18 m', description: '60 arrows at 18 m' },
  { toType: 7, id: 'indoor25', label: 'Indoor 25 m', description: '60 arrows at 25 m' },
  { toType: 8, id: 'indoor2518', label: 'Indoor 25 m + 18 m', description: '60 arrows at 25 m, then 60 at 18 m' },
  { toType: 50, id: 'beursault', label: 'Beursault', description: '40 arrows at the traditional card, at 50 m' },
]

export const catalog: SetsCatalog = {
  toTypes: types.map((type) => ({
    ...type,
    labelKey: `competition.type.${type.id}`,
    descriptionKey: `competition.type.${type.id}.description`,
  })),
  sets: sets.map(({ file, label, toType, toSubRule }) => ({ file, label, toType, toSubRule })),
}
