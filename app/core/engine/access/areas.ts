/** The parts of the application that roles and access rules open to people, each with a level of its own. */
export const AREAS = [
  'marwen.dashboard',
  'marwen.tournaments',
  'marwen.registrations',
  'marwen.field',
  'marwen.zedazire',
  'marwen.results',
  'marwen.finals',
  'marwen.devices',
  'marwen.live',
  'marwen.settings',
] as const
export type Area = (typeof AREAS)[number]

/** Stands for whichever of them somebody may open. */
export const ANY_AREA = 'marwen.*'

export const isArea = (name?: string): name is Area => AREAS.some((area) => area === name)
