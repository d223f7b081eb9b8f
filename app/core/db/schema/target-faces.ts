import type { RowValues } from '../statements'

/** An arrow letter, the width of its ring in percent of the face, and the ring's colour; from the outside in. */
type Zone = readonly [letter: string, width: number, colour: string]

const [WHITE, BLACK, BLUE, RED, GOLD] = ['FFFFFF', '000000', '00B4E4', 'F65058', 'FFE552'] as const

const ONE_TO_NINE: Zone[] = [
  ['B', 100, WHITE],
  ['C', 90, WHITE],
  ['D', 80, BLACK],
  ['E', 70, BLACK],
  ['F', 60, BLUE],
  ['G', 50, BLUE],
  ['H', 40, RED],
  ['I', 30, RED],
  ['J', 20, GOLD],
]
const TEN_AND_X: Zone[] = [
  ['L', 10, GOLD],
  ['K', 5, GOLD],
]
/** Indoors a compound archer's 10 is the inner ring alone. */
const COMPOUND_TEN: Zone = ['L', 5, GOLD]

const FIELD: Zone[] = [
  ['B', 100, BLACK],
  ['C', 80, BLACK],
  ['D', 60, BLACK],
  ['E', 40, BLACK],
  ['F', 20, GOLD],
  ['G', 10, GOLD],
]
/** An animal has no rings: the widths only show its zones one within the other. */
const ANIMAL: Zone[] = [
  ['F', 100, WHITE],
  ['I', 60, WHITE],
  ['L', 30, GOLD],
  ['M', 10, RED],
]
const BEURSAULT: Zone[] = [
  ['B', 100, WHITE],
  ['C', 64, WHITE],
  ['D', 28, WHITE],
  ['E', 9, BLACK],
]

const BOUQUET: Zone[] = [
  ['B', 100, WHITE],
  ['C', 64, WHITE],
  ['D', 28, BLACK],
]

interface Face {
  id: number
  name: string
  /** The letters, as a character class, that a doubtful arrow may still leave for a higher one. */
  doubtful: string
  zones: Zone[]
}

const faces: Face[] = [
  { id: 1, name: 'TrgIndComplete', doubtful: 'a-j', zones: [...ONE_TO_NINE, ...TEN_AND_X] },
  { id: 2, name: 'TrgIndSmall', doubtful: 'ag-j', zones: [...ONE_TO_NINE.slice(5), ...TEN_AND_X] },
  { id: 3, name: 'TrgCOIndComplete', doubtful: 'a-j', zones: [...ONE_TO_NINE, COMPOUND_TEN] },
  { id: 4, name: 'TrgCOIndSmall', doubtful: 'ag-j', zones: [...ONE_TO_NINE.slice(5), COMPOUND_TEN] },
  { id: 5, name: 'TrgOutdoor', doubtful: 'a-j', zones: [...ONE_TO_NINE, ...TEN_AND_X] },
  { id: 6, name: 'TrgField', doubtful: 'a-f', zones: FIELD },
  { id: 7, name: 'TrgHitMiss', doubtful: 'a', zones: [['B', 100, BLACK]] },
  { id: 8, name: 'Trg3D', doubtful: 'afil', zones: ANIMAL },
  { id: 9, name: 'TrgCOOutdoor', doubtful: 'af-j', zones: [...ONE_TO_NINE.slice(4), ...TEN_AND_X] },
  { id: 10, name: 'TrgCOIndoorSmall', doubtful: 'ag-j', zones: [...ONE_TO_NINE.slice(5), ...TEN_AND_X] },
  { id: 50, name: 'TrgBeursault', doubtful: 'a-d', zones: BEURSAULT },
  { id: 51, name: 'TrgBouquet', doubtful: 'a-c', zones: BOUQUET },
]

function targetRow({ id, name, doubtful, zones }: Face): RowValues {
  const row: RowValues = { TarId: id, TarDescr: name, TarOrder: id, TarFullSize: 100, TarStars: doubtful }
  for (const letter of 'BCDEFGHIJKLM') {
    const [, width = 0, colour = ''] = zones.find(([zone]) => zone === letter) ?? []
    row[`${letter}_size`] = width
    row[`${letter}_color`] = colour
  }
  return row
}

export const targets = faces.map(targetRow)
