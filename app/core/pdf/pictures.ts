/** An image that the document's file can hold, with its size in pixels. */
export interface Picture {
  /** A data URI. */
  uri: string
  width: number
  height: number
}

/** The competition's logos, as far as it has them. */
export interface Branding {
  logoLeft?: Picture
  logoRight?: Picture
  /** A strip of sponsors. */
  logoBottom?: Picture
}

/** The badges of clubs, by the club's code. */
export type ClubBadges = Readonly<Record<string, Picture>>

/** How wide a picture is at a height. */
export const widthAt = (height: number, picture: Picture) => (picture.width * height) / picture.height

/** The size that a picture has in a room that it fills in one direction, and does not leave in the other. */
export function sizeWithin(width: number, height: number, picture: Picture) {
  const fitting = Math.min(width, widthAt(height, picture))
  return { w: fitting, h: (fitting * picture.height) / picture.width }
}
