import type { DeskEntry, GreffeBundle } from './bundle'
import type { Tariff } from './records'

/** An amount of a record, which other programs write too. */
export const centsIn = (value: unknown) => Math.round(Number(value)) || 0

function matches(patterns: readonly string[] | undefined, value: string): boolean {
  if (!patterns?.length) return true
  const code = value.trim().toUpperCase()
  return patterns
    .map((pattern) => pattern.trim().toUpperCase())
    .some((pattern) => (pattern.endsWith('*') ? code.startsWith(pattern.slice(0, -1)) : pattern && code === pattern))
}

const specificity = ({ divisions, classes, ageClasses }: Tariff) =>
  [divisions, classes, ageClasses].filter((patterns) => patterns?.length).length

/** The most specific tariff for an entry; of several, the first. */
function matchTariff(tariffs: readonly Tariff[], { division, cls, ageClass }: DeskEntry): Tariff | undefined {
  const fitting = tariffs.filter(
    (tariff) =>
      tariff.ranks?.length &&
      matches(tariff.divisions, division) &&
      matches(tariff.classes, cls) &&
      matches(tariff.ageClasses, ageClass),
  )
  const most = Math.max(...fitting.map(specificity))
  return fitting.find((tariff) => specificity(tariff) === most)
}

/** Whether Ianseo's fee for "CL%" is the one for a division and class: `%` stands for any text and `_` for a letter. */
function isFeeFor(divClass: string, category: string): boolean {
  const pattern = divClass
    .trim()
    .toUpperCase()
    .replace(/[.*+?^${}()|[\]\\]/g, '\\$&')
    .replaceAll('%', '.*')
    .replaceAll('_', '.')
  return pattern !== '' && new RegExp(`^${pattern}$`, 's').test(category)
}

/** What the starts of a category cost. */
interface Price {
  tariffId: string
  tariffLabel: string
  /** Nobody has set one. */
  unpriced: boolean
  centsOf(rank: number): number
}

/** Finds the price of an entry, and remembers it for all others of the same category. */
export function createPricing({ config, accPrices }: Pick<GreffeBundle, 'config' | 'accPrices'>) {
  const prices = new Map<string, Price>()

  function find(entry: DeskEntry): Price {
    const tariff = matchTariff(config.tariffs ?? [], entry)
    if (tariff) {
      const ranks = tariff.ranks!
      return {
        tariffId: tariff.id,
        tariffLabel: (tariff.label ?? '').trim(),
        unpriced: false,
        centsOf: (rank) => Math.max(0, centsIn(ranks[Math.min(rank, ranks.length) - 1])),
      }
    }
    const category = (entry.division.trim() + entry.cls.trim()).toUpperCase()
    const fee = accPrices.find(({ divClass }) => isFeeFor(divClass, category))
    return { tariffId: '', tariffLabel: '', unpriced: !fee, centsOf: () => fee?.priceCents ?? 0 }
  }

  return (entry: DeskEntry): Price => {
    const category = `${entry.division}|${entry.cls}|${entry.ageClass}`
    const price = prices.get(category) ?? find(entry)
    prices.set(category, price)
    return price
  }
}
