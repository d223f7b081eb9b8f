import { serialize, serializeInteger, serializeText, textOf } from '../settings/serialized'
import type { Paper } from './card-options'
import { hex } from './colors'
import { sheetLayout, tenths } from './sheet'
import type { CardElement } from './templates'

// Cards as Ianseo reads and prints them.

/** A record in Ianseo's form, whose keys are all texts. */
export const serializeFlat = (record: object): string =>
  textOf(serialize(record, { boolean: (flag) => serializeInteger(flag ? 1 : 0), key: serializeText }))

/** The size of a card, and where it lies on its sheets. */
export function cardSettings(width: number, height: number, paper: Paper = 'A4') {
  const { paperW, paperH, xs, ys } = sheetLayout(width, height, paper)
  return {
    Width: width,
    Height: height,
    PaperWidth: paperW,
    PaperHeight: paperH,
    OffsetX: xs.join(';'),
    OffsetY: ys.join(';'),
    IdBgX: 0,
    IdBgY: 0,
    IdBgW: width,
    IdBgH: height,
  }
}
export type CardSettings = ReturnType<typeof cardSettings>

const place = (millimetres: unknown) => tenths(Number(millimetres) || 0)

const optionsOf = ({ x, y, w, h, size, bold, color, align, bg, bgCategory }: Partial<CardElement>) => ({
  X: place(x),
  Y: place(y),
  W: place(w),
  H: place(h),
  Font: bold ? 'arialbd' : 'arial',
  Col: `#${hex(color, '000000')}`,
  BackCol: bg && !bgCategory ? `#${hex(bg)}` : '',
  BackCat: bgCategory ? '1' : '',
  Size: Math.round(Number(size) || 10),
  Just: [0, 1, 2].find((just) => just === Number(align)) ?? 0,
})

/** The rows of a card's elements, without the columns that say which card it is. */
export const ianseoElements = (elements: readonly Partial<CardElement>[]) =>
  elements.map((element, index) => ({
    IceOrder: index + 1,
    IceNewOrder: index + 1,
    IceType: element.type ?? '',
    IceContent: String(element.content ?? '').trim(),
    IceMimeType: '',
    IceCardPage: 1,
    IceOptions: serializeFlat(optionsOf(element)),
  }))
