/*
 * Runs the licence base store against each dialect in DIALECTS: search, paging, creation, partial
 * changes, text limits and removal. The same six rows go in before each test, and the expected
 * codes and totals are counted from them. Changes are checked through the store's own reading
 * methods, so a test also covers the way back from the database.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { insertRows } from '../../db/statements'
import { createArchersStore } from './archers.store'

/**
 * Lists an archer under FRA with one shared club unless `others` says otherwise; it is spread
 * last, so its values win.
 */
const archer = (LueCode: string, LueFamilyName: string, LueName: string, others = {}) => ({
  LueCode,
  LueIocCode: 'FRA',
  LueDivision: '',
  LueClass: '',
  LueFamilyName,
  LueName,
  LueStatus: 1,
  LueDefault: 1,
  LueCountry: '0751',
  LueCoDescr: "Compagnie d'Arc de Nîmes",
  LueNameOrder: 1,
  ...others,
})

describe.each(DIALECTS)('the licence base on %s', (dialect) => {
  const db = useDatabase(dialect)
  const store = createArchersStore(db)

  // The rows differ where it matters: 10 and 11 mirror each other's names, 12 only begins like
  // ANNA, 13 has a ligature, accents and a percent sign, and licence 14 belongs to two archers in
  // two countries.
  beforeEach(() =>
    db.transaction(
      insertRows('LookUpEntries', [
        archer('10', 'MARIE', 'Anna'),
        archer('11', 'ANNA', 'Marie'),
        archer('12', 'ANNABELLE', 'Marie'),
        archer('13', 'LECŒUR', 'Hélène', { LueCoDescr: '100% Arc', LueDefault: 0 }),
        archer('14', 'Sørensen', 'Åse', { LueIocCode: 'DEN', LueCountry: '13' }),
        archer('14', 'DUPONT', 'Luc'),
      ]),
    ),
  )

  // Codes are expected in order, so ranking is tested too. '%' finds only '100% Arc' and '1_'
  // finds nothing, as both signs are taken literally. 'Lecœur nimes' is empty because 13 has
  // another club. With no query, 13 comes last although LECŒUR sorts before MARIE: it is the one
  // row with LueDefault 0.
  test.each([
    ['HELENE', ['13']],
    ['lecoeur', ['13']],
    ['Lecœur nimes', []],
    ['sørensen', ['14']],
    ['%', ['13']],
    ['1_', []],
    ['marie  anna', ['10', '11', '12']],
    ['anna marie', ['11', '10', '12']],
    ['nîmes luc', ['14']],
    // A licence goes before a club's code.
    ['13', ['13', '14']],
    ['', ['11', '12', '14', '10', '14', '13']],
  ])('%j finds %j', async (q, codes) => {
    const { items, total } = await store.listArchers({ q })
    expect(items.map(({ LueCode }) => LueCode)).toEqual(codes)
    expect(total).toBe(codes.length)
  })

  test('lists one country page by page', async () => {
    // Five archers are listed under FRA, so two full pages leave one for page 3. A page past the
    // end is empty but still tells the total.
    const page = await store.listArchers({ ioc: 'FRA', page: 3, limit: 2 })
    expect(page).toMatchObject({ items: [{ LueCode: '13' }], total: 5, page: 3, limit: 2 })
    expect(await store.listArchers({ q: 'marie', page: 9 })).toMatchObject({ items: [], total: 3 })
  })

  test('an archer without a licence gets a number, and a licence belongs to one archer', async () => {
    const names = { familyName: ' Noël ', name: 'Zoé' }
    const created = await store.createArcher({ ...names, gender: 'M', birthDate: '' })
    // The spaces around the name are gone, 'M' has become 0, the empty birth date null, and the
    // country that was not sent FRA.
    expect(created).toMatchObject({ LueIocCode: 'FRA', LueFamilyName: 'Noël', LueSex: 0, LueCtrlCode: null })
    expect(created.LueCode).toMatch(/^MANUAL-[0-9A-F]{12}$/)
    expect(await store.listArchers({ q: 'noel' })).toMatchObject({ total: 1 })
    await expect(store.createArcher({ ...names, code: '10' })).rejects.toMatchObject({ code: 'LICENCE_TAKEN' })
    await store.createArcher({ ...names, code: '20A' })
    // Licences are compared without regard to case, and the stored spelling '20A' is what comes
    // back.
    await expect(store.createArcher({ ...names, code: '20a' })).rejects.toMatchObject({ code: 'LICENCE_TAKEN' })
    expect(await store.byLicence({ code: '20a' })).toMatchObject({ LueCode: '20A' })
    expect(await store.updateArcher({ originalCode: '20a', name: 'Zoë' })).toMatchObject({ LueCode: '20A' })
    await expect(store.createArcher({ ...names, name: ' ' })).rejects.toThrow('First name and last name are required.')
  })

  test('a change touches what it names, in the list of one country', async () => {
    // Licence 14 is in two lists, so the country tells which archer is meant. 'Dupont' against the
    // stored 'DUPONT' is no conflict.
    const change = { originalCode: '14', originalIocCode: 'FRA', code: '15', familyName: 'Durand' }
    expect(await store.updateArcher({ ...change, was: { familyName: 'Dupont' } })).toMatchObject({
      LueCode: '15',
      LueFamilyName: 'Durand',
      LueName: 'Luc',
      LueStatus: 1,
      LueNameOrder: 1,
    })
    expect(await store.listArchers({ q: 'durand' })).toMatchObject({ total: 1 })
    expect(await store.byLicence({ code: '14' })).toMatchObject({ LueIocCode: 'DEN', LueFamilyName: 'Sørensen' })

    // BEL does not list 15 yet; the archer is found because only one country does, and then moves.
    expect(await store.updateArcher({ originalCode: '15', iocCode: 'BEL' })).toMatchObject({ LueIocCode: 'BEL' })
    const refused = { originalCode: '10', code: '11' }
    await expect(store.updateArcher(refused)).rejects.toMatchObject({ code: 'LICENCE_TAKEN' })
    const late = { originalCode: '10', name: 'Anne', was: { name: 'Annie' } }
    await expect(store.updateArcher(late)).rejects.toMatchObject({ status: 409, stored: { name: 'Anna' } })
    await expect(store.updateArcher({ code: '99' })).rejects.toMatchObject({ status: 404 })
  })

  test('texts are stored as their columns take them, whatever other programs send', async () => {
    // A lone surrogate becomes the replacement character, and lengths count whole characters: 60
    // emoji are kept, though each takes two UTF-16 units.
    const sent = { code: '\ud800', familyName: '😀'.repeat(70), name: 'x'.repeat(90) }
    const stored = { LueCode: '\ufffd', LueFamilyName: '😀'.repeat(60), LueName: 'x'.repeat(30) }
    expect(await store.createArcher(sent)).toMatchObject(stored)
    // The licence asked for is converted like the stored one, so the malformed code still finds
    // its row.
    expect(await store.updateArcher({ originalCode: sent.code, familyName: '\udfff' })).toMatchObject({
      LueFamilyName: '\ufffd',
    })
    const odd = { originalCode: true as unknown as string, name: 'x' }
    await expect(store.updateArcher(odd)).rejects.toMatchObject({ status: 404 })
  })

  test('an archer leaves one list or all', async () => {
    await store.deleteArcher({ code: '14', iocCode: 'DEN' })
    expect(await store.byLicence({ code: '14' })).toMatchObject({ LueFamilyName: 'DUPONT' })
    await store.deleteArcher({ code: '14' })
    expect(await store.byLicence({ code: '14' })).toBeUndefined()
  })
})
