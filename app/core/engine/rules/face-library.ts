import type { TargetsRow } from '../../db/schema'

/** The target faces that other programs know by these names. */
interface LibraryFace {
  id: string
  /** In the competition's own list. */
  name: string
  type: string
  diameterCm: number
  /** Ianseo's number of the face in a competition's rows, and in its list of faces. */
  inRows: number
  targetType: number
  /** In its list of faces. */
  externalCode: string
}

const face = (
  id: string,
  name: string,
  type: string,
  diameterCm: number,
  [inRows, targetType]: [number, number],
  externalCode: string,
): LibraryFace => ({ id, name, type, diameterCm, inRows, targetType, externalCode })

export const FACE_LIBRARY: readonly LibraryFace[] = [
  face('FACE_40', '40cm', 'FULL', 40, [1, 1], 'TrgIndComplete'),
  face('FACE_60', '60cm', 'FULL', 60, [1, 1], 'TrgIndComplete'),
  face('FACE_80', '80cm', 'FULL', 80, [1, 5], 'TrgOutdoor'),
  face('FACE_80_COMPOUND', '80cm compound', 'COMPOUND', 80, [5, 9], 'TrgCOOutdoor'),
  face('FACE_80_COMPOUND_REDUCED', '80cm reduced compound', 'COMPOUND_REDUCED', 80, [9, 10], 'TrgCOIndoorSmall'),
  face('FACE_122', '122cm', 'FULL', 122, [5, 5], 'TrgOutdoor'),
  face('TRISPOT_CLASSIC_40', 'Tri-spot 40', 'TRISPOT_CLASSIC', 40, [2, 2], 'TrgIndSmall'),
  face('TRISPOT_COMPOUND_40', 'Compound tri-spot 40', 'TRISPOT_COMPOUND', 40, [4, 4], 'TrgCOIndSmall'),
  face('TRISPOT_CLASSIC_60', 'Tri-spot 60', 'TRISPOT_CLASSIC', 60, [2, 2], 'TrgIndSmall'),
  face('TRISPOT_COMPOUND_60', 'Compound tri-spot 60', 'TRISPOT_COMPOUND', 60, [4, 4], 'TrgCOIndSmall'),
]

/** The face that a competition's row holds. */
export const faceIn = (type: number, diameter: number) =>
  FACE_LIBRARY.find((face) => face.inRows === type && face.diameterCm === diameter)

/** The face that a row of Ianseo's list of faces describes. */
export function faceOfTarget({ TarDescr, TarFullSize }: Pick<TargetsRow, 'TarDescr' | 'TarFullSize'>) {
  const has = (part: string) => TarDescr.includes(part)
  const kind = (id: string) => FACE_LIBRARY.find((face) => face.id === id)
  if (has('TrgCO')) return kind(has('Small') ? 'FACE_80_COMPOUND_REDUCED' : 'FACE_80_COMPOUND')
  if (has('TrgInd')) return kind(has('Small') ? 'FACE_80' : 'FACE_122')
  if (!has('3Spot') && !has('TriSpot')) return undefined
  const found = kind(`TRISPOT_${has('CO') ? 'COMPOUND' : 'CLASSIC'}_${TarFullSize >= 60 ? 60 : 40}`)
  return found && { ...found, diameterCm: TarFullSize || 40 }
}
