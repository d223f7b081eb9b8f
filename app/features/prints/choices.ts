import type { CardChoice } from '../../core/engine/day/match-cards'
import type { BracketSummary } from '../../core/engine/finals/bracket-list'
import { namePhase, phaseLadder } from '../../core/engine/finals/phases'
import { roundName } from '../../core/engine/finals/round-names'
import type { Translate } from '../../core/i18n/i18n'
import { PRINT_DEFAULTS, type PrintOptions } from '../../core/prints/print-options'
import type { Option } from '../../core/ui/form/combobox'

/** What a printout starts with, as its fields hold it: a choice out of a list is a text, and an open end is empty. */
export const START = {
  ...PRINT_DEFAULTS,
  session: '0',
  perPage: '2',
  distance: '0',
  phase: 'next',
  from: null as number | null,
  to: null as number | null,
}
export type Choices = typeof START

/** Those that an address names, by the same names; 1 stands for yes. */
export const choicesIn = (address: URLSearchParams): Partial<Choices> =>
  Object.fromEntries(
    [...address]
      .filter(([name]) => name in START)
      .map(([name, text]) => {
        const like = START[name as keyof Choices]
        if (typeof like === 'string') return [name, text]
        return [name, typeof like === 'boolean' ? text === '1' : Number(text) || like]
      }),
  )

const phaseIn = (choice: string): CardChoice => (choice === 'next' || choice === 'all' ? choice : Number(choice))

/** Choices in which no field is empty. */
type Numbered<Values> = { [Name in keyof Values]: NonNullable<Values[Name]> }

/** An empty field of a number counts as 0. */
export const optionsOf = ({ session, perPage, distance, phase, ...choices }: Choices): PrintOptions => ({
  ...(Object.fromEntries(Object.entries(choices).map(([name, value]) => [name, value ?? 0])) as Numbered<
    typeof choices
  >),
  session: Number(session),
  perPage: perPage === '1' ? 1 : 2,
  distance: Number(distance),
  phase: phaseIn(phase),
})

/** The rounds that these events play. On one phase of `Grids`, some may play their 1/24 and others their 1/32. */
export function roundsOf(events: readonly Pick<BracketSummary, 'firstPhase'>[], t: Translate): Option[] {
  const names = new Map<number, Set<string>>()
  for (const { firstPhase } of events.filter(({ firstPhase }) => firstPhase)) {
    const phases = [...phaseLadder(firstPhase), ...(firstPhase > 1 ? [1] : [])]
    for (const phase of phases) {
      const known = names.get(phase) ?? new Set()
      names.set(phase, known.add(roundName(namePhase(firstPhase, phase), t)))
    }
  }
  return [...names]
    .sort(([one], [other]) => other - one)
    .map(([phase, names]) => ({ value: String(phase), label: [...names].join(', ') }))
}
