import { licenceOf } from '../../core/engine/names'
import type { Participation, ParticipationFlags } from '../../core/engine/registrations/participation-flags'
import type { Translator } from '../../core/i18n/i18n'
import { type Html, html } from '../../core/ui/html'
import type { Column } from '../../core/ui/table/rows'
import { flagDots } from './flags'

interface Archer {
  EnCode: string
  participationFlags?: ParticipationFlags
  participation?: Participation | null
}

/** "Shoot 2", where the archer shoots the same category in an earlier session, too. */
export const shootText = (participation: Participation | null | undefined, { t }: Translator) =>
  participation && participation.shootIndex > 1
    ? t('registrations.participation.shootLabel', { n: participation.shootIndex }, 'Shoot {n}')
    : undefined

/** A name with the archer's status, where he may not shoot as he is, and further marks. A long name gives way to them. */
export const nameWithMarks = (name: string, status: number, statuses: Record<number, string>, marks?: Html | false) =>
  html`
    <span class="registrations-name">
      <span>${name}</span>
      ${status > 0 && html`<span class="mw-pill ${status > 1 && 'mw-pill--danger'}">${statuses[status] ?? status}</span>`}
      ${marks}
    </span>`

/** The columns with which every list of archers ends; a phone has no room for them. */
export const lastColumns = (i18n: Translator): Column<Archer>[] => [
  {
    id: 'licence',
    label: i18n.t('registrations.licence', 'License'),
    value: ({ EnCode }) => licenceOf(EnCode),
    width: 7,
    onPhone: 'hidden',
  },
  {
    id: 'flags',
    label: i18n.t('registrations.flags.label', 'Counts for'),
    value: () => '',
    draw: ({ participationFlags, participation }) => html`
      ${participationFlags && flagDots(participationFlags, i18n)}
      ${shootText(participation, i18n)}`,
    width: 9,
    onPhone: 'hidden',
  },
]
