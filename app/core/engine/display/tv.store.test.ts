/*
 * Runs the TV store against a database of each dialect in `DIALECTS`, mostly through its own
 * methods and with plain SQL where the answered state would hide a row. A competition is inserted
 * before each test, and the tests address it as number 1. Screens, pages and channels are named by
 * literal numbers, which holds only while their tables are empty at the start of a test and the
 * store counts from 1.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { updateRows } from '../../db/statements'
import { bytesToBase64 } from '../images'
import { createTournamentStore } from '../tournaments/tournament.store'
import { MAX_IMAGE_BYTES } from './page-types'
import { createTvStore } from './tv.store'

describe.each(DIALECTS)('the screens in the hall on %s', (dialect) => {
  const db = useDatabase(dialect)
  const tv = createTvStore(db)
  beforeEach(() => insertCompetition(db, createCompetition({ archers: 2, individualEvents: 1, teamEvents: 0 })))

  // Looks at the first screen alone, which has to exist. A competition page has no name and gives
  // `false`.
  const namesOf = async () => (await tv.state(1)).rules[0]!.pages.map((page) => page.kind !== 'page' && page.name)
  // The angle brackets show that a text comes back as typed, although it is stored as HTML.
  const addText = (name: string) => tv.addPage(1, 1, { kind: 'text', name, text: `<${name}>`, time: 5 })

  test('pages follow each other as they were moved', async () => {
    await tv.addRule(1, { name: '' })
    for (const name of ['A', 'B', 'C']) await addText(name)
    // A stands at 1 and C at 3 now. The first move swaps them, and the second finds nothing above
    // C and leaves the order; both number the pages 1 and 2.
    await tv.deletePage(1, 2)
    await tv.movePage(1, 3, { dir: -1 })
    await tv.movePage(1, 3, { dir: -1 })
    expect(await namesOf()).toEqual(['C', 'A'])
    const { rules, tourCode } = await tv.state(1)
    expect(tourCode).toBe('TEST1')
    expect(rules).toMatchObject([
      {
        name: 'Écran 1',
        font: 20,
        pages: [
          { order: 1, text: '<C>' },
          { order: 2, time: 5 },
        ],
      },
    ])

    // This one becomes 'Écran 2'. Once the first is deleted, 'Écran 1' is free again and goes to
    // the next screen, which still comes last because screens are sorted by number.
    await tv.addRule(1, {})
    await tv.deleteRule(1, 1)
    expect((await tv.addRule(1, {})).rules.map(({ name }) => name)).toEqual(['Écran 2', 'Écran 1'])
    for (const { id } of (await tv.state(1)).rules) await tv.deleteRule(1, id)
    // Counted in the table itself: the state reaches contents only through their pages, so a
    // leftover row would not show there.
    const left = await db.query<{ n: number }>('SELECT COUNT(*) AS n FROM TVContents')
    expect([(await tv.state(1)).rules, left[0]!.n]).toEqual([[], 0])
    await expect(addText('D')).rejects.toMatchObject({ code: 'NOT_FOUND', message: 'Unknown screen' })
  })

  test('a picture keeps its bytes when its page gets another name', async () => {
    await tv.addRule(1, {})
    // Exactly the largest size allowed, which has to pass; one byte more is refused below.
    const bytes = new Uint8Array(MAX_IMAGE_BYTES).fill(7)
    const image = { kind: 'image', mime: 'image/PNG', base64: `data:image/png;base64,${bytesToBase64(bytes)}` }
    await tv.addPage(1, 1, image)
    // Without `base64` only the name and the time are written.
    const { rules } = await tv.updatePage(1, 1, { kind: 'image', name: 'Plan', time: 8 })
    const [page] = rules[0]!.pages
    expect(page).toMatchObject({ kind: 'image', name: 'Plan', time: 8 })
    // Compared to a boolean, so that a failure does not print two strings of megabytes.
    expect((page as { src: string }).src === image.base64).toBe(true)

    const longer = { ...image, base64: bytesToBase64(new Uint8Array(MAX_IMAGE_BYTES + 1)) }
    await expect(tv.addPage(1, 1, longer)).rejects.toMatchObject({ code: 'IMAGE_TOO_LARGE' })
    await expect(tv.addPage(1, 1, { ...image, mime: 'image/svg+xml' })).rejects.toMatchObject({ code: 'BAD_IMAGE' })
  })

  test('what somebody else has changed meanwhile stays', async () => {
    await tv.addRule(1, { name: 'Hall' })
    await tv.updateRule(1, 1, { font: 30, was: { font: 20 } })
    // The caller still believes in 20 while 30 is stored, hence the conflict.
    await expect(tv.updateRule(1, 1, { font: 40, was: { font: 20 } })).rejects.toMatchObject({ status: 409 })
    // The font has changed meanwhile, but this patch touches a colour only, so it passes and the
    // font stays at 30.
    const { rules } = await tv.updateRule(1, 1, {
      colors: { TV_TR_Color: '#ff0000' },
      was: { colors: { TV_TR_Color: '#000000' } },
    })
    expect(rules[0]).toMatchObject({ name: 'Hall', font: 30, colors: { TV_TR_Color: '#FF0000' } })
  })

  test('a channel goes on showing a competition’s screen: renamed from another one, and under its new code', async () => {
    await insertCompetition(db, createCompetition({ tournamentId: 2, archers: 2, individualEvents: 1, teamEvents: 0 }))
    await tv.saveChannel(1, {
      sides: [
        { type: 5, ruleId: 4 },
        { type: 1, message: 'Lunch' },
      ],
    })
    // Turns the second area, side 1, into one the store's own input did not make, with a file that
    // must survive later saves.
    await db.transaction([updateRows('TVOut', { TVORuleType: 6, TVOFile: 'a.php' }, { TVOSide: 1 })])
    const { channels } = await tv.saveChannel(2, { id: 1, name: 'Entrance' })
    // Saved from competition 2 without areas, the channel keeps the code of competition 1.
    expect(channels).toMatchObject([{ name: 'Entrance', sides: [{ ruleId: 4, tourCode: 'TEST1' }, { type: 6 }] }])
    expect(await db.query('SELECT TVOFile FROM TVOut WHERE TVOSide = 1')).toEqual([{ TVOFile: 'a.php' }])
    // What Ianseo alone shows stays when another area changes or goes.
    const [screen, ianseo] = channels[0]!.sides
    // Reads the rows, not the view, to see the file name that is stored.
    const areas = async (sides: object[]) => {
      await tv.saveChannel(2, { id: 1, sides })
      return db.query('SELECT TVORuleType, TVOFile, TVOHeight FROM TVOut ORDER BY TVOSide')
    }
    expect(await areas([{ ...screen, height: '30%' }, ianseo!])).toMatchObject([{}, { TVOFile: 'a.php' }])
    // With the first area gone, the other one moves to the top and still keeps its file.
    expect(await areas([{ ...ianseo, height: '100%' }])).toEqual([
      { TVORuleType: 6, TVOFile: 'a.php', TVOHeight: '100%' },
    ])
    await tv.saveChannel(2, { id: 1, sides: [screen!] })

    const tournaments = createTournamentStore(db)
    await tournaments.updateTournament(1, { code: 'NEW' })
    expect((await tv.channel(2, 1)).sides[0]).toMatchObject({ tourCode: 'NEW', tournamentId: 1 })
    // The area keeps its code, but no competition holds it any more, which the channel tells by 0.
    await tournaments.deleteTournament(1)
    expect((await tv.channel(2, 1)).sides[0]).toMatchObject({ tournamentId: 0 })
    await tv.deleteChannel(2, 1)
    await expect(tv.channel(2, 1)).rejects.toMatchObject({ code: 'NOT_FOUND', message: 'Unknown channel' })
  })

  test('no number that others bring along leaves the next screen, page or channel without one', async () => {
    await tv.addRule(1, {})
    // The largest unsigned 32-bit number: one more, as the next addition would take, no longer
    // fits in 32 bits.
    const id = 4_294_967_295
    const sides = [{ ruleId: 1 }]
    // Functions, not promises, so that each addition starts only after the one before it was
    // refused.
    const additions = [
      () => tv.addRule(1, { id }),
      () => tv.addPage(1, 1, { id }),
      () => tv.saveChannel(1, { id, sides }),
    ]
    for (const add of additions) await expect(add()).rejects.toMatchObject({ status: 400 })
  })
})
