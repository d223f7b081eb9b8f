import type { AccreditationState, CategoryChange } from '../../core/engine/badges/badges.store'
import type { Translate } from '../../core/i18n/i18n'
import type { CategoryDraft, Place } from './place'
import { zoneName } from './zone-names'

/** Those of the values that have these names. */
const partOf = (values: object, named: object) =>
  Object.fromEntries(Object.entries(values).filter(([name]) => Object.hasOwn(named, name)))

/** Colours, zones and their names as somebody changes them here, until they are saved. */
export function createZoneDrafts(
  { areaNames, categories }: Place,
  stored: () => AccreditationState,
  draw: () => void,
  t: Translate,
) {
  const storedCategory = (code: string) => stored().categories.find((category) => category.code === code)

  return {
    areaNames: () => stored().areaNames.map((name, zone) => areaNames.get(zone)?.name ?? zoneName(name, t)),

    nameArea(zone: number, name: string) {
      areaNames.set(zone, { name, was: areaNames.get(zone)?.was ?? stored().areaNames[zone]! })
      draw()
    },

    categories: () =>
      stored().categories.map((category) => {
        const { areas, ...values } = categories.get(category.code)?.values ?? {}
        return { ...category, ...values, areas: category.areas.map((isOpen, zone) => areas?.[zone] ?? isOpen) }
      }),

    changeCategory(code: string, { areas = {}, ...fields }: CategoryDraft['values']) {
      const category = storedCategory(code)!
      const { values, was } = categories.get(code) ?? { values: {}, was: {} }
      categories.set(code, {
        values: { ...values, ...fields, areas: { ...values.areas, ...areas } },
        was: { ...partOf(category, fields), ...was, areas: { ...partOf(category.areas, areas), ...was.areas } },
      })
      draw()
    },

    /** What is to be saved by now, and how to forget it once that is done: what is typed meanwhile stays. */
    changes() {
      const [names, changed] = [[...areaNames], [...categories]]
      const namesOf = (which: 'name' | 'was') =>
        Object.fromEntries(names.map(([zone, draft]) => [zone, draft[which]])) as Record<number, string>
      return {
        names: names.length ? { names: namesOf('name'), was: { names: namesOf('was') } } : undefined,
        categories: changed.map(([code, { values, was }]): CategoryChange => ({ code, ...values, was })),
        forget() {
          for (const [zone, draft] of names) if (areaNames.get(zone) === draft) areaNames.delete(zone)
          for (const [code, draft] of changed) if (categories.get(code) === draft) categories.delete(code)
          draw()
        },
      }
    },

    /** From now on, a change replaces what stands there now: its user has been told of it. */
    seeStored() {
      for (const [zone, draft] of areaNames) draft.was = stored().areaNames[zone]!
      for (const [code, draft] of categories) {
        const category = storedCategory(code)
        const { areas = {}, ...fields } = draft.values
        if (category) draft.was = { ...partOf(category, fields), areas: partOf(category.areas, areas) }
      }
    },
  }
}
