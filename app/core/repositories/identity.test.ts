import { beforeEach, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../tests/support/competition'
import { inBothEditions } from '../../../tests/support/editions'
import { rowOf } from '../db/rows'
import { Scheduler } from '../db/schema/competition'
import { LookUpEntries } from '../db/schema/participants'
import { insertRow, insertRows } from '../db/statements'
import { TOURNAMENT_LOGO_MAX_BYTES } from '../engine/tournaments/logos.store'

const licence = (LueCode: string, LueFamilyName: string, LueName: string, LueCoDescr: string) =>
  rowOf(LookUpEntries, { LueCode, LueIocCode: 'FRA', LueFamilyName, LueName, LueCoDescr, LueCountry: '1300037' })

inBothEditions((create, db) => {
  const repository = () => create('tournament')
  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ tournamentId: 7 }))
    await db.transaction(
      insertRows('LookUpEntries', [
        { ...licence('123456A', 'Weber', 'Anne', 'ARC CLUB DE NANTES'), LueSex: 1 },
        licence('654321B', 'Weber', 'Paul', 'Les Archers de Tours'),
        licence('100%X', 'Roux', 'Zoé', 'Les Archers de Tours'),
      ]),
    )
  })

  test('an official is found by any words, and a licence alone says the rest', async () => {
    const found = async (q: string) =>
      (await repository().searchJudges(7, { q })).map(({ license }: { license: string }) => license)
    expect(await found('web')).toEqual(['123456A', '654321B'])
    expect(await found('tours weber')).toEqual(['654321B'])
    expect(await found('100%')).toEqual(['100%X'])
    expect(await found(' ')).toEqual([])

    expect(await repository().createJudge(7, { license: '123456A', role: 'deputy' })).toMatchObject({
      typeKey: 'deputy',
      displayName: 'Weber Anne',
      gender: 1,
      countryCode: '1300037',
    })
    await expect(repository().createJudge(7, { license: 'none' })).rejects.toThrow('first name or last name')
  })

  test('there is one chairman of judges', async () => {
    const first = await repository().createJudge(7, { lastName: 'Roux', role: 'responsible' })
    const second = await repository().createJudge(7, { lastName: 'Zola', typeId: 5 })
    expect(second).toMatchObject({ id: first.id, lastName: 'Zola', typeKey: 'responsible' })
    const deputy = await repository().createJudge(7, { lastName: 'Petit', typeId: 20 })
    expect(await repository().updateJudge(7, deputy.id, { firstName: 'Luc' })).toMatchObject({ typeKey: 'deputy' })
    await repository().updateJudge(7, deputy.id, { typeId: 5 })
    expect((await repository().getJudges(7)).allJudges).toMatchObject([{ id: deputy.id, displayName: 'Petit Luc' }])

    await repository().deleteJudge(7, deputy.id)
    expect((await repository().createJudge(7, { lastName: 'Neuf' })).id).toBeGreaterThan(deputy.id)
  })

  test('nobody replaces a chairman of judges, or what stands there of an official, without having seen it', async () => {
    const { id } = await repository().createJudge(7, { lastName: 'Petit', firstName: 'Luc', typeId: 20 })
    await repository().createJudge(7, { lastName: 'Roux', typeId: 5 })
    const unseen = (responsibleJudge: string) => ({ code: 'CHANGED_MEANWHILE', stored: { responsibleJudge } })
    const zola = { lastName: 'Zola', typeId: 5 }
    await expect(repository().createJudge(7, { ...zola, was: { responsibleJudge: '' } })).rejects.toMatchObject(
      unseen('Roux'),
    )
    await repository().createJudge(7, { ...zola, was: { responsibleJudge: 'Roux' } })
    const promoted = { typeId: 5, was: { typeId: 20, responsibleJudge: 'Roux' } }
    await expect(repository().updateJudge(7, id, promoted)).rejects.toMatchObject(unseen('Zola'))

    await repository().updateJudge(7, id, { lastName: 'Grand', was: { lastName: 'Petit' } })
    await expect(
      repository().updateJudge(7, id, { lastName: 'Le Petit', was: { lastName: 'Petit' } }),
    ).rejects.toMatchObject({ stored: { lastName: 'Grand' } })
    await repository().updateJudge(7, id, { firstName: 'Luca', was: { firstName: 'Luc' } })
    expect((await repository().getJudges(7)).allJudges.map(({ displayName }) => displayName)).toEqual([
      'Zola',
      'Grand Luca',
    ])
  })

  test('of people who correct an official or name a chairman at once, nobody undoes what he has not seen', async () => {
    const names = ['Blanc', 'Brun', 'Noir', 'Roux', 'Vert']
    const chairmen = await Promise.all(names.map((lastName) => repository().createJudge(7, { lastName, typeId: 5 })))
    expect((await repository().getJudges(7)).allJudges).toHaveLength(1)

    const [{ id, lastName }] = (await repository().getJudges(7)).allJudges as [(typeof chairmen)[number]]
    const corrected = names.map((name) =>
      repository().updateJudge(7, id, { lastName: `Le ${name}`, was: { lastName } }),
    )
    const outcomes = await Promise.allSettled(corrected)
    expect(outcomes.filter(({ status }) => status === 'fulfilled')).toHaveLength(1)
  })

  const png = Uint8Array.of(0x89, 0x50, 0x4e, 0x47, 1, 2, 0, 255)
  const logo = (bytes: Uint8Array, name = 'Logo été.png') => ({ file: { name, type: 'image/png', bytes } })

  test('a logo comes back as it was sent, and from where others keep it as text', async () => {
    expect(await repository().getTournamentLogo(7, 'L')).toBeUndefined()
    await repository().uploadTournamentLogo(7, 'L', logo(png))
    const stored = await repository().getTournamentLogo(7, 'L')
    expect([stored?.type, [...(stored?.bytes ?? [])]]).toEqual(['image/png', [...png]])
    await db.execute('UPDATE Tournament SET ToImgR = ? WHERE ToId = 7', [btoa(String.fromCharCode(...png))])
    expect([...(await repository().getTournamentLogo(7, 'R'))!.bytes]).toEqual([...png])
    await repository().deleteTournamentLogo(7, 'L')
    expect(await repository().getTournamentLogo(7, 'L')).toBeUndefined()
  })

  test.each([
    [png, 'notes.txt', 'unsupportedFile', 'text/plain'],
    [Uint8Array.of(60, 104, 116, 109), 'logo.png', 'unsupportedFile'],
    [new Uint8Array(TOURNAMENT_LOGO_MAX_BYTES + 1), 'logo.png', 'fileTooLarge'],
  ])('a logo that is none is refused (%#)', async (bytes, name, problem, type = 'image/png') => {
    const sent = repository().uploadTournamentLogo(7, 'L', { file: { name, type, bytes } })
    await expect(sent).rejects.toThrow(`tournaments.branding.${problem}`)
  })

  test('a change of one programme line leaves the others as Ianseo stored them', async () => {
    const line = (SchUID: string, values: object) =>
      rowOf(Scheduler, {
        SchTournament: 7,
        SchUID,
        SchDay: '2026-05-16',
        SchTimestamp: '2026-01-01 00:00:00',
        ...values,
      })
    const untimed = line('untimed', { SchStart: '00:00:00', SchOrder: 5, SchText: '', SchLink: 'x', SchShift: 5 })
    const finals = line('', {
      SchStart: '14:00:00',
      SchOrder: 7,
      SchSesType: 'F',
      SchTitle: 'Finals',
      SchTargets: '1-12',
    })
    await db.execute('DELETE FROM Scheduler')
    await db.transaction([insertRow('Scheduler', untimed), insertRow('Scheduler', finals)])
    const read = async () => (await repository().getTournamentBundle(7)).scheduler

    const was = { scheduler: await read() }
    const program = [
      { uid: 'untimed' },
      { uid: '2026-05-16 14:00:00 7', startTime: '15:30' },
      { day: '2026-05-17', title: 'Podium' },
      {},
    ]
    await repository().replaceProgram(7, { program, was })
    expect(await read()).toMatchObject([
      untimed,
      { ...finals, SchStart: '15:30:00', SchOrder: 2, SchTimestamp: expect.anything() },
      { SchTitle: 'Podium', SchStart: '08:00:00', SchOrder: 3, SchUID: expect.stringMatching(/./) },
    ])
    await expect(repository().replaceProgram(7, { program: [], was })).rejects.toMatchObject({
      code: 'PROGRAM_CHANGED',
    })
    expect(await read()).toHaveLength(3)
  })
})
