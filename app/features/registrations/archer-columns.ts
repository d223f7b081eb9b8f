import { licenceOf } from '../../core/engine/names'
import type { ParticipationFlags } from '../../core/engine/registrations/participation-flags'
import type { Translator } from '../../core/i18n/i18n'
import { html } from '../../core/ui/html'
import type { Column } from '../../core/ui/table/rows'
import { flagDots } from './flags'

interface Archer {
  EnCode: string
  participationFlags?: ParticipationFlags
}

/** The columns with which every list of archers ends; a phone has no room for them. */
export const lastColumns = (i18n: Translator): Column<Archer>[] => [
  {
    id: 'licence',
    label: i18n.t('registrations.licence', 'License'),
    value: ({ EnCode }) => licenceOf(EnCode),
    width: 7.5,
    onPhone: 'hidden',
  },
  {
    id: 'flags',
    label: i18n.t('registrations.flags.label', 'Counts for'),
    value: () => '',
    draw: ({ participationFlags }) => html`${participationFlags && flagDots(participationFlags, i18n)}`,
    width: 8,
    onPhone: 'hidden',
  },
]
