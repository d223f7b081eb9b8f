import { strFromU8, strToU8, unzlibSync } from 'fflate'
import type { FlagsRow } from '../../db/schema'
import type { FileContent } from '../../files'
import { decodeBase64 } from '../images'

/** Whether a club has a badge in a competition. */
export interface ClubBadge {
  clubCode: string
  iocCode: string
  hasBadge: boolean
  hasJpg: boolean
  hasSvg: boolean
  /** Another badge has another time. */
  enteredAt: string
}

export interface ClubBadgeList<Badge extends ClubBadge = ClubBadge> {
  items: Badge[]
  byClub: Record<string, Badge>
}

export const badgeList = <Badge extends ClubBadge>(items: Badge[]): ClubBadgeList<Badge> => ({
  items,
  byClub: Object.fromEntries(items.map((badge) => [badge.clubCode, badge])),
})

/** The columns that hold the image: one a JPEG or PNG as base64, the other a compressed SVG. */
type BadgeColumns = Pick<FlagsRow, 'FlJPG' | 'FlSVG'>

/** Some programs store their drawings uncompressed. */
function inflated(bytes: Uint8Array): Uint8Array {
  try {
    return unzlibSync(bytes)
  } catch {
    return bytes
  }
}

/** SQLite answers text for what was stored as text. */
const bytesOf = (value: Uint8Array | string) => (typeof value === 'string' ? strToU8(value) : value)

export function badgeImage({ FlJPG, FlSVG }: BadgeColumns): Pick<FileContent, 'type' | 'bytes'> | undefined {
  const photo = bytesOf(FlJPG)
  if (photo.length) return { type: 'image/jpeg', bytes: decodeBase64(strFromU8(photo, true)) ?? photo }
  const drawing = bytesOf(FlSVG)
  if (drawing.length) return { type: 'image/svg+xml; charset=utf-8', bytes: inflated(drawing) }
}
