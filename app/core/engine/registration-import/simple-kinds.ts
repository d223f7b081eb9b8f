/**
 * The facts about an archer that have lines of their own in an import file, by their markers, such as ##DOB##. The sheets
 * of a workbook are read in this order.
 */
export const SIMPLE_KINDS = [
  ...(['DOB', 'SUBCLASS', 'WHEELCHAIR', 'NOC', 'EMAIL'] as const),
  ...(['CAPTION', 'PHOTONAME', 'EXTRAS', 'ID-OC'] as const),
] satisfies Uppercase<string>[]
export type SimpleKind = (typeof SIMPLE_KINDS)[number]
