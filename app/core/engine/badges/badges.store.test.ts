/*
 * Tests the badges store on each dialect: models of cards, zones and colours of categories,
 * photos, marks of printing, and gates. Before every test the same competition of six entries is
 * inserted and the clock is set to noon, so that stored times can be compared with `NOON`. Several
 * tests change data through the stores of registrations, participants and the field, because marks
 * of printing must disappear when something that a card shows changes elsewhere. Others send a
 * change with an outdated `was`, or send it twice, to see that nothing is overwritten or doubled.
 */
import { beforeEach, describe, expect, test, vi } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import type { EntriesRow } from '../../db/schema'
import { insertRows } from '../../db/statements'
import { changeField } from '../field/field-changes.store'
import { createParticipantsStore } from '../registrations/participants.store'
import { createRegistrationsStore } from '../registrations/registrations.store'
import { createBadgesStore } from './badges.store'
import { DEFAULT_OPTIONS } from './card-options'
import { shownOn } from './people'

/**
 * It starts with the bytes of a JPEG file, which is enough for the type `image/jpeg` in the
 * answers. What follows is no picture.
 */
const JPEG = btoa('\xff\xd8\xff\xe0photo')
/**
 * With a tuple, each of the four destructured entries has a type without undefined.
 */
type Four<Item> = [Item, Item, Item, Item]
const NOON = '2026-05-16 12:00:00'

describe.each(DIALECTS)('badges on %s', (dialect) => {
  const db = useDatabase(dialect)
  // An IPv4 address in the notation of IPv6. The gate log is expected to hold it without the
  // prefix.
  const store = createBadgesStore(db, { address: '::ffff:192.168.100.200' })
  const competition = createCompetition({ archers: 6, individualEvents: 2, arrows: 0 })
  // These are the very rows of `competition`, not copies, so what `beforeEach` assigns to them is
  // what gets inserted. It assigns the same values each time, so repeating it does no harm.
  const [anne, paul, again, helper] = [0, 1, 2, 3].map((index) => competition.Entries[index]!) as Four<EntriesRow>

  beforeEach(async () => {
    // The first archer shoots a second time, and somebody helps.
    Object.assign(again, { EnCode: anne.EnCode, EnFirstName: anne.EnFirstName, EnName: anne.EnName })
    // The code has a dash of its own, while a badge joins code, division and class with dashes. A
    // scan has to find the entry all the same.
    Object.assign(helper, { EnAthlete: 0, EnDivision: 'OF', EnClass: 'HE', EnCode: 'HELP-1' })
    await insertCompetition(db, competition)
    // Only `Date` is replaced; real timers keep running for whatever the database needs. Months
    // count from 0, so 4 is May. The returned function restores the clock after each test.
    vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 4, 16, 12) })
    return () => vi.useRealTimers()
  })

  const badge = { type: 'A', name: ' Everybody ', template: 'badge-portrait' }
  // Lists the stored elements in the order of drawing, as their type and their content. The trim
  // removes the space behind a type without content.
  const contents = async () =>
    (
      await db.query<{ IceType: string; content: Uint8Array }>(
        'SELECT IceType, IceContent AS content FROM IdCardElements ORDER BY IceCardType, IceCardNumber, IceOrder',
      )
    ).map(({ IceType, content }) => `${IceType} ${new TextDecoder().decode(content)}`.trim())

  // Numbers count by type, so the two badges get 1 and 2 and the bib gets 1 again. Names and
  // categories lose their outer spaces, and an empty category is dropped.
  test('keep their models as Ianseo prints them', async () => {
    await store.saveCard(1, { ...badge, options: { title: 'Été', zones: false }, categories: [' CLS1F ', '', 'CLS1H'] })
    await store.saveCard(1, { type: 'Q', template: 'bib-a5', paper: 'card' })
    const { cards } = await store.saveCard(1, badge)
    expect(cards).toMatchObject([
      { type: 'A', number: 1, name: 'Everybody', template: 'badge-portrait', categories: ['CLS1F', 'CLS1H'] },
      { type: 'A', number: 2, paper: 'A4', categories: [], madeInIanseo: false },
      { type: 'Q', number: 1, name: 'Badge', paper: 'card' },
    ])
    expect(cards[0]!.options).toMatchObject({ title: 'Été', zones: false, photo: true })
    expect((await contents()).slice(0, 3)).toEqual(['ColoredArea', 'ToLeft', 'Text Été'])

    // Sent again after a lost answer, it is the one that is there.
    expect((await store.saveCard(1, badge)).cards).toHaveLength(3)
    // Without `was` the whole model is replaced, so the categories that are left out here are gone
    // afterwards.
    const changed = await store.saveCard(1, { ...badge, number: 1, template: 'badge-card', options: { photo: false } })
    expect(changed.cards[0]).toMatchObject({ template: 'badge-card', categories: [] })
    // By type and number the rows are A 1, A 2 and Q 1, so the third one is the bib. Its settings
    // are in PHP's serialized form, in which the number behind `s:` is the length of the text.
    const [, , bib] = await db.query<{ IcSettings: string }>('SELECT IcSettings FROM IdCards ORDER BY IcType, IcNumber')
    expect(bib!.IcSettings).toContain('s:10:"PaperWidth";i:210;s:11:"PaperHeight";i:148;s:7:"OffsetX";s:1:"0"')

    await store.deleteCard(1, 'A', 1)
    await store.deleteCard(1, 'A', 2)
    // The elements that remain are those of the bib. Deleting a model has to take its elements and
    // its parameter along, or they would be left without a card.
    expect(await contents()).toHaveLength(8)
    const left = await db.query<{ MpParameter: string }>('SELECT MpParameter FROM ModulesParameters')
    expect(left.map(({ MpParameter }) => MpParameter)).toEqual(['Card-Q-1'])
  })

  test('list models made in Ianseo, and leave its other cards alone', async () => {
    const card = { IcTournament: 1, IcNumber: 1, IcName: 'Old', IcBackground: new Uint8Array(), IcPage: 1 }
    // The paper of a model from Ianseo is told by its sizes: a card 90 wide on paper 90 wide is
    // one a page, and on paper 210 wide it is "A4".
    const settings = (paper: number) => `a:2:{s:5:"Width";i:90;s:10:"PaperWidth";i:${paper};}`
    await db.transaction(
      insertRows('IdCards', [
        { ...card, IcType: 'A', IcSettings: settings(90) },
        { ...card, IcType: 'Q', IcSettings: settings(210) },
        { ...card, IcType: 'Z', IcSettings: '' },
      ]),
    )
    const { cards } = await store.state(1)
    expect(cards).toMatchObject([
      { type: 'A', template: '', madeInIanseo: true, paper: 'card' },
      { type: 'Q', paper: 'A4' },
    ])
    // Cards of the type Z are neither listed nor deleted here; to this store they don't exist.
    await expect(store.deleteCard(1, 'Z', 1)).rejects.toMatchObject({ status: 404 })
  })

  // The first layout is one for bibs, asked for without a type. The later rows have a layout of
  // their own that lacks elements, is too wide, or has an element of an unknown type.
  test.each([
    [{ template: 'bib-a5' }, 'Unknown layout'],
    [{ template: 'badge-other' }, 'Unknown layout'],
    [{ template: 'badge-own', elements: [], settings: { Width: 90, Height: 50 } }, 'Unknown layout'],
    [{ template: 'badge-own', elements: [{ type: 'Text' }], settings: { Width: 421, Height: 50 } }, 'Unknown layout'],
    [{ template: 'badge-own', elements: [{ type: 'Script' }], settings: { Width: 90, Height: 50 } }, 'Unknown element'],
  ])('refuse the layout %j', async (card, message) => {
    await expect(store.saveCard(1, card)).rejects.toMatchObject({ code: 'BAD_TEMPLATE', status: 422, message })
    // The refusal has to come before anything is written.
    expect(await contents()).toEqual([])
  })

  test('take the layout of another program as it is', async () => {
    // `OffsetX` loses its letter and becomes "5;105", and the number in `OffsetY` is stored as
    // text, while a height of 50.5 keeps its fraction.
    const settings = { Width: '90', Height: 50.5, PaperWidth: 210, PaperHeight: 297, OffsetX: '5;x105', OffsetY: 8 }
    const elements = [{ type: 'Text', x: 5.04, y: 1, w: 20, h: 5, content: ` ${'a'.repeat(300)}` }]
    await store.saveCard(1, { template: 'badge-own', settings, elements })
    // The leading space is removed before the text is cut to 200 characters. The other way round,
    // only 199 letters would remain.
    expect(await contents()).toEqual([`Text ${'a'.repeat(200)}`])
    const [card] = await db.query<{ IcSettings: string }>('SELECT IcSettings FROM IdCards')
    expect(card!.IcSettings).toContain('s:6:"Height";d:50.5;s:10:"PaperWidth";i:210;')
    expect(card!.IcSettings).toContain('s:7:"OffsetX";s:5:"5;105";s:7:"OffsetY";s:1:"8";')
  })

  test('open the zones of their category', async () => {
    const { categories, areaNames } = await store.state(1)
    // The six entries are three women, two men and the helper, whose category has no names to show
    // and is labelled by its codes.
    expect(categories.map(({ code, count, label, isAthlete }) => [code, count, label, isAthlete])).toEqual([
      ['CLS1F', 3, 'Arc classique - Senior 1 Femme', true],
      ['CLS1H', 2, 'Arc classique - Senior 1 Homme', true],
      ['OFHE', 1, 'OF - HE', false],
    ])
    // `indexOf(false)` is the first closed zone: 3 means that 0 to 2 are open, and 0 that the
    // first one is closed already.
    expect(categories.map(({ color, areas }) => [color, areas.indexOf(false)])).toEqual([
      ['1F4E9E', 3],
      ['C0392B', 3],
      ['1E8C5A', 0],
    ])

    // Two change the same category, each something else.
    await store.saveCategories(1, { categories: [{ code: 'OFHE', color: '#7b3fa0', was: { color: '1E8C5A' } }] })
    // `was` speaks only of the zone that is changed, so the new colour of the other desk is no
    // conflict. The late change further down compares the colour itself, and fails because 7B3FA0
    // has replaced 1E8C5A.
    const other = { code: 'OFHE', areas: { 3: true }, was: { areas: { 3: false } } }
    const saved = await store.saveCategories(1, { categories: [other] })
    expect(saved.categories[2]).toMatchObject({ color: '7B3FA0', saved: true, star: false })
    expect(saved.categories[2]!.areas.flatMap((isOpen, zone) => (isOpen ? [zone] : []))).toEqual([3])
    const late = { code: 'OFHE', color: 'C0392B', was: { color: '1E8C5A' } }
    await expect(store.saveCategories(1, { categories: [late] })).rejects.toMatchObject({
      code: 'CHANGED_MEANWHILE',
      stored: { color: '7B3FA0' },
    })

    await store.saveAreaNames(1, { names: { 3: ' Jury ', 4: 'x'.repeat(31) }, was: { names: { 3: areaNames[3]! } } })
    // A blank name gives a zone its default name back, so in the end only zone 3 differs from the
    // names at the beginning.
    const renamed = await store.saveAreaNames(1, { names: { 4: ' ' } })
    expect(renamed.areaNames).toEqual(areaNames.with(3, 'Jury'))
  })

  test('have one photo for all starts of an archer, and are printed anew with it', async () => {
    const ids = [anne, paul, again].map(({ EnId }) => EnId)
    // Of the five ids, 0 is left out of the count and 99 is in it, so the count doesn't tell how
    // many entries were found.
    expect(await store.markPrinted(1, { ids: [...ids, 0, 99] })).toEqual({ ok: true, count: 4 })
    await store.markPrinted(1, { ids, type: 'Q' })
    // The photo is stored for one start, but it belongs to the archer, so his other start loses
    // its mark for badges, too. The marks for bibs stay. Only Paul's badge is then still printed.
    const taken = await store.setPhoto(1, anne.EnId, { photo: `data:image/jpeg;base64,${JPEG}` })
    expect(taken).toMatchObject({ id: anne.EnId, printed: '', photo: `data:image/jpeg;base64,${JPEG}` })

    const people = await store.people(1, { ids })
    // Without `photos` the pictures are left out, and only `hasPhoto` and `photoTime` tell of
    // them.
    expect(people.map(({ photo }) => photo)).toEqual(['', '', ''])
    const ofPerson = (id: number) => people.find((person) => person.id === id)
    expect(ofPerson(again.EnId)).toMatchObject({ hasPhoto: true, photoTime: NOON, printed: '', bibPrinted: NOON })
    expect(ofPerson(paul.EnId)).toMatchObject({ hasPhoto: false, printed: NOON })
    expect((await store.state(1)).stats).toEqual({ people: 6, photos: 2, printed: 1 })

    await store.markPrinted(1, { ids, printed: false })
    // The photo was stored by the first start and is deleted by the other one, which must clear
    // both.
    await store.deletePhoto(1, again.EnId)
    expect((await store.state(1)).stats).toEqual({ people: 6, photos: 0, printed: 0 })
  })

  test('are printed anew once they show something else', async () => {
    const ids = [anne.EnId, paul.EnId]
    for (const type of ['A', 'Q']) await store.markPrinted(1, { ids, type })
    const { saveDetails, saveClub } = createParticipantsStore(db)
    await saveDetails(1, anne.EnId, { lastName: 'Corrected' })
    await saveDetails(1, paul.EnId, { wheelchair: true })
    // Each pair has the mark of the badge and that of the bib. Sorting makes the comparison
    // independent of the order in which people are read.
    const marks = async () => (await store.people(1, { ids })).map((one) => [one.printed, one.bibPrinted]).sort()
    const printed = [NOON, NOON]
    // A new family name clears both marks of Anne. The wheelchair appears on neither card, so Paul
    // keeps his.
    expect(await marks()).toEqual([['', ''], printed])

    await saveClub(1, paul.EnCountry, { nameComplete: '', parent1: '' })
    await saveClub(1, paul.EnCountry, { name: 'Corrected Club' })
    expect(await marks()).toEqual([
      ['', ''],
      ['', ''],
    ])
  })

  test.each([
    [true, ''],
    [false, NOON],
  ])('are out of date by other zones where they show them: %j', async (zones, mark) => {
    await store.saveCard(1, { ...badge, options: { zones } })
    const ids = [anne.EnId, paul.EnId]
    await store.markPrinted(1, { ids })
    const ofPaul = (change: object) => store.saveCategories(1, { categories: [{ code: 'CLS1H', ...change }] })
    const marks = async () => new Map((await store.people(1, { ids })).map(({ id, printed }) => [id, printed]))
    // The category has this colour and this open zone by default, so nothing changes on the card
    // and the marks must stay.
    await ofPaul({ color: 'C0392B', areas: { 0: true } })
    expect(await marks()).toEqual(new Map(ids.map((id) => [id, NOON])))
    // Zone 5 was closed, so this is a real change. It concerns Paul's category alone, and Anne
    // keeps her mark in both rows.
    await ofPaul({ areas: { 5: true } })
    expect([(await marks()).get(paul.EnId), (await marks()).get(anne.EnId)]).toEqual([mark, NOON])
  })

  // The option decides about the badge only. The bib loses its mark in both rows.
  test.each([
    [true, ['', '']],
    [false, [NOON, '']],
  ])('of whoever moves are out of date where they show the place: %j', async (target, marks) => {
    await store.saveCard(1, { ...badge, options: { target } })
    const ids = [paul.EnId]
    const place = { QuTarget: 20, QuLetter: 'A' }
    // The moves build on each other: the second gives `was` as the place to which the first has
    // brought him, so they can't be swapped. The marks are set again before each move, so that
    // each has something to clear.
    for (const move of [
      () => createRegistrationsStore(db).updateTargetAssignment(1, paul.EnId, { QuSession: 1, ...place }),
      () => changeField(db, 1, 1, 0, () => ({ moves: [{ QuId: paul.EnId, QuTarget: 21, QuLetter: 'A', was: place }] })),
    ]) {
      for (const type of ['A', 'Q']) await store.markPrinted(1, { ids, type })
      await move()
      expect((await store.people(1, { ids })).map((one) => [one.printed, one.bibPrinted])).toEqual([marks])
    }
  })

  test('are not marked as printed of whoever was corrected since their document was made', async () => {
    const ids = [anne.EnId, paul.EnId]
    const card = { type: 'A', template: 'badge-card', options: DEFAULT_OPTIONS } as const
    const people = await store.people(1, { ids })
    // `shownOn` records what each card shows at the time of printing. Paul is renamed after that,
    // so his record no longer fits: he is not marked, and comes back in `changed` with his new
    // name.
    const shown = Object.fromEntries(people.map((person) => [person.id, shownOn(card, person)]))
    await createParticipantsStore(db).saveDetails(1, paul.EnId, { lastName: 'Dupont' })
    const changed = [expect.objectContaining({ familyName: 'Dupont' })]
    expect(await store.markPrinted(1, { ids, shown })).toEqual({ ok: true, count: 1, changed })
    const marked = (await store.people(1, { ids })).filter(({ printed }) => printed)
    expect(marked.map(({ id }) => id)).toEqual([anne.EnId])
  })

  test('keep what two people change of one model, and are drawn from both', async () => {
    await store.saveCard(1, { ...badge, options: { title: 'Cup' }, categories: ['CLS1F'] })
    const model = { type: 'A', number: 1 }
    // Only the option that is changed is named, in the options as in `was`. The others keep their
    // stored values, so the next save can switch off the photo without undoing the title.
    await store.saveCard(1, { ...model, options: { title: 'Final' }, was: { options: { title: 'Cup' } } })
    const { cards } = await store.saveCard(1, {
      ...model,
      name: 'Archers',
      options: { photo: false },
      was: { name: 'Everybody', options: { photo: true } },
    })
    expect(cards).toMatchObject([
      { name: 'Archers', template: 'badge-portrait', categories: ['CLS1F'], options: { title: 'Final', photo: false } },
    ])
    // The elements must be drawn from the combined options: the title comes from one change, and
    // the missing picture from the other.
    const drawn = await contents()
    expect([drawn.includes('Text Final'), drawn.includes('Picture')]).toEqual([true, false])

    // The title it remembers, "Cup", has become "Final" meanwhile, so it is refused with the
    // stored title. Once the model is deleted, the same change must not bring it back.
    const late = { ...model, options: { title: 'Late' }, was: { options: { title: 'Cup' } } }
    await expect(store.saveCard(1, late)).rejects.toMatchObject({ stored: { options: { title: 'Final' } } })
    await store.deleteCard(1, 'A', 1)
    await expect(store.saveCard(1, late)).rejects.toMatchObject({ status: 404 })
  })

  test('take photos from several desks at once', async () => {
    const ids = competition.Entries.map(({ EnId }) => EnId)
    // Eighteen calls run at once, three for each entry, so some write the photo of the same archer
    // at the same time. None of them may fail, and each entry counts once.
    await Promise.all([...ids, ...ids, ...ids].map((id) => store.setPhoto(1, id, { photo: JPEG })))
    expect((await store.state(1)).stats.photos).toBe(6)
  })

  // The first three are no usable photo: a space within the base64, no data at all, and one that
  // is too long. In the last row the photo is good, but the entry doesn't belong to competition 2.
  test.each([
    [{ photo: 'AA AA' }, 1, 'BAD_PHOTO'],
    [{ photo: 'data:image/png;base64,' }, 1, 'BAD_PHOTO'],
    [{ photo: 'A'.repeat(1_400_001) }, 1, 'BAD_PHOTO'],
    [{ photo: JPEG }, 2, 'NOT_FOUND'],
  ])('refuse a photo that is none, or of nobody in the competition', async (input, tournamentId, code) => {
    await expect(store.setPhoto(tournamentId, anne.EnId, input)).rejects.toMatchObject({ code })
    expect(await db.query('SELECT * FROM Photos')).toEqual([])
  })

  test('open gates, and tell who is inside', async () => {
    const { EnCode } = anne
    const codeOf = (entry: EntriesRow) => `${entry.EnCode}-${entry.EnDivision}-${entry.EnClass}`
    await store.setPhoto(1, anne.EnId, { photo: JPEG })
    expect(await store.scan(1, { code: 'nobody' })).toEqual({ found: false })
    // Zone 2 is open for the category of Anne and closed for that of the helper. Without a zone,
    // the gate opens for him as well.
    const entered = await store.scan(1, { code: codeOf(anne), zone: 2 })
    expect(entered).toMatchObject({
      allowed: true,
      inside: true,
      person: { id: anne.EnId, photo: expect.stringMatching(/^data:image/) },
    })
    expect(await store.scan(1, { code: codeOf(helper), zone: 2 })).toMatchObject({ allowed: false, inside: false })
    expect(await store.scan(1, { code: codeOf(helper) })).toMatchObject({ allowed: true, inside: true })
    // The bare code is enough, too. She is inside already, so the number stays at two.
    await store.scan(1, { code: EnCode })
    expect((await store.gateSituation(1)).inside).toBe(2)

    const [passage] = await db.query('SELECT * FROM GateLog')
    expect(passage).toMatchObject({ GLDateTime: NOON, GLIP: '192.168.100.200', GLDirection: 1, GLStatus: 1 })
    // An hour passes, so that leaving is the latest passage.
    vi.setSystemTime(new Date(2026, 4, 16, 13))
    await store.scan(1, { code: EnCode, direction: -1 })
    const { last } = await store.gateSituation(1)
    const name = `${anne.EnFirstName.toUpperCase()} ${anne.EnName}`
    expect(last[0]).toEqual({ id: anne.EnId, when: '2026-05-16 13:00:00', direction: -1, allowed: true, name })
    // Anne entering twice and leaving, and the helper refused and then let in, make five. A
    // refused passage is noted, while an unknown code is not.
    expect(last).toHaveLength(5)
    expect((await store.gateSituation(1)).inside).toBe(1)
  })

  // She enters the hall at 11:01 and zone 2 at 11:02. Leaving zone 2 at 11:03 brings her back into
  // the hall, so she still counts as inside. Only the gate below zero lets her out, at 11:04.
  test('know who has left the field of play to be in the hall, though all gates share one network address', async () => {
    const pass = (zone: number, direction: number, minute: number) =>
      store.scan(1, { code: anne.EnCode, zone, direction, at: `2026-05-16 11:0${minute}:00` })
    await pass(-1, 1, 1)
    await pass(2, 1, 2)
    expect(await pass(2, -1, 3)).toMatchObject({ allowed: true, inside: true })
    expect((await store.gateSituation(1)).inside).toBe(1)
    expect(await pass(-1, -1, 4)).toMatchObject({ inside: false })
  })

  test('note a passage once that comes again before it is answered', async () => {
    const passage = { code: anne.EnCode, at: '2026-05-16 11:00:00' }
    // All six carry the same time, by which they can be recognised as one passage. They run at
    // once, so a mere look at the log before writing could miss the others.
    await Promise.all(Array.from({ length: 6 }, () => store.scan(1, passage)))
    expect(await db.query('SELECT * FROM GateLog')).toHaveLength(1)
  })
})
