/*
 * Stores badges in the forms that the Flags table may hold and reads them back through the
 * repository of each edition. One test compares type and bytes of single images, the other the
 * list with its addresses and a club without an image.
 */
import { strToU8, zlibSync } from 'fflate'
import { expect, test } from 'vitest'
import { inBothEditions } from '../../../tests/support/editions'
import { insertRow, type RowValues } from '../db/statements'

const SVG = '<svg xmlns="http://www.w3.org/2000/svg"/>'
/**
 * The byte 0xff cannot occur in UTF-8, so an image that was treated as text on its way would come
 * back changed.
 */
const PNG = Uint8Array.from([0x89, 0x50, 0x4e, 0x47, 0xff])
const inBase64 = strToU8(btoa(String.fromCharCode(...PNG)))

inBothEditions((create, db) => {
  const badges = () => create('clubBadges')
  // Both image columns are empty unless the test fills one.
  const store = (FlCode: string, images: RowValues) =>
    db.transaction([insertRow('Flags', { FlTournament: 7, FlCode, FlSVG: '', FlJPG: '', ...images })])

  // The type follows from the column, not from the content: whatever is in FlJPG is answered as
  // image/jpeg.
  test.each([
    ['an SVG', { FlSVG: strToU8(SVG) }, 'image/svg+xml; charset=utf-8', strToU8(SVG)],
    ['an SVG as text', { FlSVG: SVG }, 'image/svg+xml; charset=utf-8', strToU8(SVG)],
    ['a compressed SVG', { FlSVG: zlibSync(strToU8(SVG)) }, 'image/svg+xml; charset=utf-8', strToU8(SVG)],
    ['a photo in base64', { FlJPG: inBase64 }, 'image/jpeg', PNG],
    ['a photo as it is', { FlJPG: PNG }, 'image/jpeg', PNG],
  ])('%s is read', async (_, images, type, bytes) => {
    await store('1300037', images)
    const image = await badges().getClubBadge('1300037', { tournamentId: 7 })
    // Spreading the bytes compares their values, whatever kind of byte array an edition returns.
    expect([image.type, ...image.bytes]).toEqual([type, ...bytes])
  })

  test('clubs with a badge have its address', async () => {
    await store('1300037', { FlSVG: SVG })
    // The slash and the space must survive the way through an address.
    await store('A/B 1', { FlJPG: inBase64 })
    await store('EMPTY', {})
    const { byClub } = await badges().getClubBadges(7)
    // The addresses only have to be non-empty here, so each edition may form its own.
    expect(byClub).toMatchObject({
      1300037: { iocCode: 'FRA', hasBadge: true, hasSvg: true, hasJpg: false, imageUrl: expect.stringMatching(/./) },
      'A/B 1': { hasBadge: true, hasSvg: false, hasJpg: true, imageUrl: expect.stringMatching(/./) },
      EMPTY: { hasBadge: false, imageUrl: '' },
    })
    expect(await badges().getClubBadge('A/B 1', { tournamentId: 7 })).toMatchObject({ type: 'image/jpeg' })
    // The row exists, but without an image it is treated as a missing badge.
    await expect(badges().getClubBadge('EMPTY', { tournamentId: 7 })).rejects.toThrow('Badge not found')
  })
})
