import { groupBy } from '../../collections'
import type { Database } from '../../db/database'
import { noneWhereMissing } from '../../db/missing'
import type { TVOutRow } from '../../db/schema/display'
import { CHANNEL_TYPES, MOST_AREAS } from './page-types'
import { cleanUrl, numberIn } from './texts'

/** A part of a TV, from its top to its bottom. */
export interface ChannelArea {
  side: number
  height: string
  /** One of `CHANNEL_TYPES`, or a kind that Ianseo alone shows. */
  type: number
  ruleId: number
  /** The competition whose screen it shows. */
  tourCode: string
  url: string
  message: string
}

/** A TV of the installation, whichever competitions it shows. */
export interface ChannelView<Area = ChannelArea> {
  id: number
  name: string
  sides: Area[]
}

/** Ianseo has three kinds of screens. */
const SCREENS = [3, 4, 5]

const areaOf = (row: TVOutRow): ChannelArea => ({
  side: row.TVOSide,
  height: row.TVOHeight.trim(),
  type: SCREENS.includes(row.TVORuleType) ? CHANNEL_TYPES.rule : row.TVORuleType,
  ruleId: row.TVORuleId,
  tourCode: row.TVOTourCode.trim(),
  url: row.TVOUrl,
  message: row.TVOMessage,
})

export const channelsView = (rows: readonly TVOutRow[]): ChannelView[] =>
  [...groupBy(rows, ({ TVOId }) => TVOId)]
    .sort(([a], [b]) => a - b)
    .map(([id, own]) => {
      const ordered = own.toSorted((a, b) => a.TVOSide - b.TVOSide)
      const name = ordered.findLast(({ TVOName }) => TVOName.trim())?.TVOName.trim() ?? ''
      return { id, name, sides: ordered.map(areaOf) }
    })

const FIXED = /^\d+(?:\.\d+)?(?:%|px|vh)$/
const HEIGHT = /^\d+(?:\.\d+)?(?:%|px|vh)?$/

/** The areas that show something, each with the height that it takes; without one, it shares what the others leave. */
export const sideHeights = <Area extends Pick<ChannelArea, 'type' | 'height'>>(areas: readonly Area[]) =>
  areas
    .filter(({ type, height }) => type !== CHANNEL_TYPES.off && !height.startsWith('0'))
    .map((area) => ({ area, size: FIXED.test(area.height) ? area.height : undefined }))

/** The heights of so many areas of one size. */
export const equalHeight = (count: number) => `${Math.floor(100 / count)}%`

const LONGEST_MESSAGE = 2000

/** Whether an area shows what Ianseo alone knows how to show. */
export const isForeign = ({ type }: Pick<ChannelArea, 'type'>) =>
  !SCREENS.includes(type) && !Object.values(CHANNEL_TYPES).some((known) => known === type)

/**
 * The areas as they are stored, without the channel's id, name and time. A screen is the given competition's. What Ianseo
 * alone shows stays as it was `stored`; an area says by its `side` where it stood.
 */
export function areaRows(sides: readonly Partial<ChannelArea>[], tourCode: string, stored: readonly TVOutRow[] = []) {
  const areas = (sides.length ? sides : [{}]).slice(0, MOST_AREAS)
  return areas.map((area, TVOSide) => {
    const height = String(area.height ?? '').trim()
    const TVOHeight = HEIGHT.test(height) ? height : equalHeight(areas.length)
    const kept = stored.find((row) => row.TVOSide === (area.side ?? TVOSide) && row.TVORuleType === Number(area.type))
    if (kept && isForeign(areaOf(kept))) return { ...kept, TVOSide, TVOHeight }

    const type = Object.values(CHANNEL_TYPES).find((known) => known === Number(area.type ?? Number.NaN))
    const TVORuleType = type ?? CHANNEL_TYPES.rule
    const isScreen = TVORuleType === CHANNEL_TYPES.rule
    return {
      TVOSide,
      TVORuleType,
      TVOHeight,
      TVOUrl: TVORuleType === CHANNEL_TYPES.url ? cleanUrl(area.url) : '',
      TVOMessage:
        TVORuleType === CHANNEL_TYPES.text
          ? String(area.message ?? '')
              .trim()
              .slice(0, LONGEST_MESSAGE)
          : '',
      TVORuleId: isScreen ? Math.max(0, numberIn(area.ruleId)) : 0,
      TVOTourCode: isScreen ? String(area.tourCode ?? '').trim() || tourCode : '',
    }
  })
}

/** Areas that show screens of a competition go on doing so under its new code. */
export const followNewCode = (db: Database, before: string, code: string) =>
  db.execute('UPDATE TVOut SET TVOTourCode = ? WHERE TVOTourCode = ?', [code, before]).catch(noneWhereMissing)
