/*
 * Runs the companion app's client against a served API, on several SQL dialects, and checks what
 * roles let an account see and what becomes of a score card that phones, the office and other
 * programs write in turn. Requests go out either through a phone, which has a token of its own, or
 * through `ask`, as an account; the stores write to the database without passing the API. Most
 * scoring tests turn on one rule: arrows that a phone sends are compared with what that phone was
 * last shown, so the order of reads and writes in a test is part of what it proves.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompanionApp } from '../../../../../tests/support/companion-app'
import { createCompetition, insertCompetition } from '../../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../../tests/support/databases'
import { useFolder } from '../../../../../tests/support/folder'
import { type Person, useTeamServer } from '../../../../../tests/support/team'
import { useWebServer } from '../../../../../tests/support/web-server'
import { rowOf } from '../../../../core/db/rows'
import { TournamentInvolved } from '../../../../core/db/schema/competition'
import { insertRows } from '../../../../core/db/statements'
import { scorekeeperQrPayload } from '../../../../core/engine/devices/scorekeeper-qr'
import { createResultsStore } from '../../../../core/engine/results/results.store'
import { withAccountTables } from '../../lib/account-tables'
import { createSignInSettingsStore } from '../auth/sign-in-settings.store'
import { createAppTokensStore } from '../pairing/app-tokens.store'
import { createRolesStore } from '../roles/roles.store'

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = withAccountTables(useDatabase(dialect))
  const databases = { folder: useFolder() }
  const { ask, server } = useTeamServer(db, { databases })
  // A second server over the same database and folder, in place of the first one after a restart.
  // What a test expects of it has to be found through what both share.
  const restarted = useWebServer(db, { databases })
  // Issues a new token at each call, so two calls for the same person give two phones that the
  // server tells apart.
  const phoneOf = async (person: Person) =>
    createCompanionApp(server.apiBaseUrl, (await createAppTokensStore(db).issue(person, '')).token)

  test('each person sees the competitions where there is something to do, with the rights there', async () => {
    await createRolesStore(db).set({ user: 'referee', tournamentId: 0, roles: ['reader'], by: 'owner' })
    // Tournament 0 stands for all competitions, and a role given for 1 adds to it: 1 then lists
    // both roles and zedazire rises from 1 to 2, while 2 keeps the reader's level and no chief.
    await createRolesStore(db).set({ user: 'referee', tournamentId: 1, roles: ['referee'], chief: true, by: 'owner' })
    // On an array, `toMatchObject` also compares length and order, so a competition too many fails
    // here; fields that aren't named are ignored.
    expect(await (await phoneOf('referee')).competitions()).toMatchObject([
      { id: 2, code: 'TEST2', roles: ['reader'], chief: false, modules: { zedazire: 1, devices: 0 } },
      { id: 1, roles: ['reader', 'referee'], chief: true, modules: { zedazire: 2, users: 0 } },
    ])
    const scorer = await phoneOf('scorer')
    expect(await scorer.competitions()).toMatchObject([{ id: 1, roles: ['scoring'] }])
    expect(await (await phoneOf('owner')).competitions()).toMatchObject([{ roles: ['owner'] }, { id: 1 }])

    // The phone keeps its token while the role goes. The empty list below shows that rights are
    // looked up at the request, not fixed when the token was issued.
    await createRolesStore(db).set({ user: 'scorer', tournamentId: 1, roles: [], by: 'owner' })
    expect(await scorer.competitions()).toEqual([])

    // With sign-in turned off, even the stranger gets both competitions, and `modules` is null in
    // place of levels.
    await createSignInSettingsStore(db).turn('enabled', false)
    expect((await ask('stranger', 'GET /app/tournaments')).items).toMatchObject([{ id: 2, modules: null }, { id: 1 }])
  })

  describe('at a competition', () => {
    // The entries of competition 3 are 30001 to 30008. With four archers to a target, the first
    // four stand on target 1 and the others on target 2.
    const FIRST = 30_001
    // One role per account, for this competition, so that a refusal below shows what that role
    // lacks.
    beforeEach(async () => {
      await insertCompetition(db, createCompetition({ tournamentId: 3, archers: 8 }))
      for (const user of ['scorer', 'desk', 'reader'] as const) {
        const roles = { scorer: ['scoring'], desk: ['greffe'], reader: ['reader'] }[user]
        await createRolesStore(db).set({ user, tournamentId: 3, roles, by: 'owner' })
      }
    })

    test('phones read what it is, who is registered and how it goes', async () => {
      // The licence goes in as `77b` and is expected back as `77B`: the answer has it in capitals,
      // however it was stored.
      await db.transaction(
        insertRows('TournamentInvolved', [
          rowOf(TournamentInvolved, { TiTournament: 3, TiType: 5, TiCode: '77b', TiName: 'Nord', TiGivenName: 'Ada' }),
        ]),
      )
      const reader = await phoneOf('reader')
      expect(await reader.details(3)).toMatchObject({
        tournament: { id: 3, code: 'TEST3', from: '2026-05-16', where: 'Orléans' },
        distances: { '%': [70, 70] },
        events: [{ code: 'CLS1F', team: false }, { team: false }, { code: 'CLS1T', team: true }],
        officials: [{ licence: '77B', lastName: 'Nord', firstName: 'Ada' }],
        entries: 8,
      })
      const { sessions, entries } = await reader.summary(3)
      expect(sessions).toEqual([
        {
          order: 1,
          name: 'Départ 1',
          targets: 30,
          archersPerTarget: 4,
          firstTarget: 1,
          startsAt: '2026-05-16 09:00:00',
        },
      ])
      expect(entries.find(({ id }: { id: number }) => id === FIRST)).toMatchObject({
        gender: 'F',
        division: 'CL',
        class: 'S1F',
        session: 1,
        seat: '1A',
        status: 0,
      })
      // Eight archers at four per target fill two targets, and two distances of six ends make the
      // 12 ends. A finished session is still the current one when none follows.
      expect(await reader.live(3)).toMatchObject({
        tournament: { id: 3, code: 'TEST3' },
        planning: [{ order: 1, status: 'done', archers: 8, complete: 8 }],
        current: { session: 1, leaderEnds: 12, ends: 12, targets: [{ target: 1 }, { target: 2 }], late: [] },
        next: null,
        devices: { total: 0, alerts: [] },
      })
      // Competition 4 doesn't exist, but the reader, who has no role there, is only told that it
      // is forbidden. Whoever has rights everywhere learns that it is missing.
      await expect(reader.live(4)).rejects.toMatchObject({ code: 'APP_FORBIDDEN' })
      await expect((await phoneOf('everywhere')).live(4)).rejects.toMatchObject({ code: 'TOURNAMENT_NOT_FOUND' })
    })

    test('cards are found by target, by entry and by the codes on paper', async () => {
      const scorer = await phoneOf('scorer')
      const idsOf = async (asked: Parameters<typeof scorer.cards>[1]) =>
        (await scorer.cards(3, asked)).map(({ id }: { id: number }) => id - 30_000)
      // The licence is taken from the card itself, as the codes scanned below are built from it.
      const [{ licence, category }] = await scorer.cards(3, { quId: FIRST })
      expect(category).toBe('S1F CL')
      expect(await idsOf({ session: 1, target: 2 })).toEqual([5, 6, 7, 8])
      // Zeros count as a session and a target that were asked for: they find nobody, and that is
      // an empty list, not an error.
      expect(await idsOf({ session: 0, target: 0 })).toEqual([])
      expect(await idsOf({ scan: '@1002' })).toEqual([5, 6, 7, 8])
      // The last part of a card's code is the distance, and the card comes back with that distance
      // alone.
      expect(await scorer.cards(3, { scan: `${licence}-CL-S1F-2` })).toMatchObject([
        {
          id: FIRST,
          distances: [{ distance: 2, ends: 6, arrowsPerEnd: 6, keys: ['X', '10', '9', '8'].concat([...'7654321M']) }],
        },
      ])
      const place = { serverUrl: 'http://10.0.0.2', tourCode: 'TEST1', session: 1, distance: 1, target: 1 }
      // What can't be read as a code is an error, unlike a target without archers: a card's code
      // that lacks its distance, a bare name, or a scorekeeper's QR payload, even though that one
      // names a target.
      for (const scan of [`${licence}-CL-S1F`, '12-1-TCL-2', 'DUPONT', scorekeeperQrPayload(place)]) {
        await expect(scorer.cards(3, { scan })).rejects.toMatchObject({ code: 'SCAN_UNKNOWN', status: 400 })
      }
    })

    test('a compared distance stays marked until somebody corrects it, by arrows or by its sum', async () => {
      const scorer = await phoneOf('scorer')
      const marks = async () => {
        const [{ distances }] = await scorer.cards(3, { quId: FIRST })
        return distances.map(({ checked }: { checked: boolean }) => checked)
      }
      await scorer.check(3, FIRST, 1)
      expect((await scorer.check(3, FIRST, 2)).distances).toMatchObject([{ checked: true }, { checked: true }])
      // Only the distance that was written loses its mark; the second keeps its own until its sum
      // changes below.
      await scorer.score(3, FIRST, 1, ['X', '9', 'M'])
      expect(await marks()).toEqual([false, true])
      await createResultsStore(db).set(3, { QuId: FIRST, QuD2Score: 111 })
      expect(await marks()).toEqual([false, false])
      await scorer.check(3, FIRST, 2)
      await scorer.check(3, FIRST, 2, false)
      expect(await marks()).toEqual([false, false])

      // What the judge compared is what the phone showed, rather than a colleague's correction.
      await (await phoneOf('scorer')).score(3, FIRST, 1, ['X', '9', '8'])
      // This phone last saw the card before the colleague's correction, so its mark doesn't hold,
      // although both phones belong to one account. The answer shows the corrected card, which is
      // why the same request succeeds next.
      expect((await scorer.check(3, FIRST, 1)).distances[0]).toMatchObject({ checked: false })
      expect((await scorer.check(3, FIRST, 1)).distances[0]).toMatchObject({ checked: true })

      const notFound = { code: 'SCORECARD_NOT_FOUND', status: 404 }
      // Distance 9 lies beyond the 8 that the route allows, and entry 11 isn't one of this
      // competition's. Both get the same answer.
      await expect(scorer.check(3, FIRST, 9)).rejects.toMatchObject(notFound)
      await expect(scorer.check(3, 11, 1)).rejects.toMatchObject(notFound)
      await expect((await phoneOf('reader')).check(3, FIRST, 1)).rejects.toMatchObject({ code: 'APP_FORBIDDEN' })
    })

    test('a phone that shows an old card adds its arrows, and takes back no correction', async () => {
      const [phone, colleague] = [await phoneOf('scorer'), await phoneOf('scorer')]
      const shown = ['9', '9', '9', '8', '8', '8']
      await phone.score(3, FIRST, 1, shown)
      // The colleague reads the card first, so the 10 sent next counts as a correction of the
      // second arrow, not as the work of a phone that knew nothing of it.
      await colleague.cards(3, { quId: FIRST })
      await colleague.score(3, FIRST, 1, ['9', '10', '9', '8', '8', '8', '', '', '', '5'])
      // Another club goes back to a copy meanwhile.
      const { id } = await ask('owner', 'POST /backups', { tournamentId: 1 })
      // Going back to a copy of competition 1 must leave alone what is known of the phones at
      // competition 3.
      await ask('owner', `POST /backups/${id}/restore`)

      // A new client with the same token, on the other server, still merges. Against the six
      // arrows last shown, the phone changed the sixth to M and added a 7, so only these are
      // written; its old second 9 doesn't undo the 10.
      await createCompanionApp(restarted.apiBaseUrl, phone.token).score(3, FIRST, 1, [...shown.slice(0, 5), 'M', '7'])
      const arrows = async () => (await phone.cards(3, { quId: FIRST }))[0].distances[0].arrows.slice(0, 10)
      expect(await arrows()).toEqual(['9', '10', '9', '8', '8', 'M', '7', '', '', '5'])
      // Told of it by now, it may change everything again.
      await phone.score(3, FIRST, 1, shown)
      // Reading the arrows above showed the phone the whole card, so this time its six arrows
      // replace everything, and the 7 and the 5 after them go.
      expect(await arrows()).toEqual([...shown, '', '', '', ''])
    })

    test('two phones score an end each of a distance that was open on both before anybody shot there', async () => {
      const [phone, colleague] = [await phoneOf('scorer'), await phoneOf('scorer')]
      await ask('owner', 'POST /results/3', { QuId: FIRST, QuD2Score: null })
      await phone.cards(3, { quId: FIRST })
      await colleague.score(3, FIRST, 1, ['X', '9', '9'])
      await colleague.score(3, FIRST, 2, ['9', '8', '7'])
      // The three empty places were empty when this phone last saw the card, so they are no change
      // and don't wipe the colleague's 9, 8, 7.
      await phone.score(3, FIRST, 2, ['', '', '', '6', '5', '4'])
      const [{ distances }] = await phone.cards(3, { quId: FIRST })
      expect(distances[1].arrows.slice(0, 6)).toEqual(['9', '8', '7', '6', '5', '4'])
    })

    test.each([
      ['cleared', () => ask('owner', 'POST /results/3', { QuId: FIRST, QuD1Score: null })],
      [
        'cleared and begun anew',
        async () => {
          await ask('owner', 'POST /results/3', { QuId: FIRST, QuD1Score: null })
          // Position 1 is one that the phone has already sent, and 13 is the one it adds next. Its
          // own arrows have to win at both.
          await ask('owner', 'POST /results/3/arrow-string', { QuId: FIRST, serie: 1, arrows: { 1: 'K', 13: 'J' } })
        },
      ],
      ['cleared by another program', () => createResultsStore(db).set(3, { QuId: FIRST, QuD1Score: null })],
    ])('all arrows of a phone are stored again on a card that was %s meanwhile', async (_how, clear) => {
      const phone = await phoneOf('scorer')
      const shot = ['9', '9', '9', '8', '8', '8', '7', '7', '7', '6', '6', '6']
      await phone.score(3, FIRST, 1, shot)
      await clear()
      // Compared with the card as last shown, only the 5 would be new, and the twelve arrows
      // before it would stay lost. Clearing has to end that comparison.
      await phone.score(3, FIRST, 1, [...shot, '5'])
      const [{ distances }] = await phone.cards(3, { quId: FIRST })
      expect(distances[0].arrows.slice(0, 13)).toEqual([...shot, '5'])
    })

    test('all arrows of a phone are stored again once a copy from before them was put back', async () => {
      const phone = await phoneOf('scorer')
      const shot = ['9', '9', '9', '8', '8', '8']
      // Six arrows and 30 empty places make the 36 of a whole distance, so the copy is taken when
      // the later places were already sent as empty.
      await phone.score(3, FIRST, 1, [...shot, ...Array(30).fill('')])
      const { id } = await ask('owner', 'POST /backups', { tournamentId: 3 })
      await phone.score(3, FIRST, 1, [...shot, ...shot])
      await ask('owner', `POST /backups/${id}/restore`)
      // The copy holds six arrows while the phone was last shown twelve. Without regard to the
      // return, only the 7 would be written, leaving a gap from the seventh to the twelfth.
      await phone.score(3, FIRST, 1, [...shot, ...shot, '7'])
      const [{ distances }] = await phone.cards(3, { quId: FIRST })
      expect(distances[0].arrows.slice(0, 13)).toEqual([...shot, ...shot, '7'])
    })

    test('a phone that sends back its old card leaves a sum that was typed instead of its arrows', async () => {
      const phone = await phoneOf('scorer')
      await phone.score(3, FIRST, 1, ['9', '9', '9'])
      await createResultsStore(db).set(3, { QuId: FIRST, QuD1Score: null })
      // Clearing alone would let the phone's arrows back in, as tested above. The sum typed
      // afterwards makes the difference: arrows sent again without change must not turn 111 into
      // their 27.
      await createResultsStore(db).set(3, { QuId: FIRST, QuD1Score: 111 })
      await phone.score(3, FIRST, 1, ['9', '9', '9'])
      expect((await phone.cards(3, { quId: FIRST }))[0].distances[0].score).toBe(111)
    })

    test('the mark takes a role that may compare cards', async () => {
      const scorer = await phoneOf('scorer')
      // The role keeps its level 2 for the module but loses its actions, and marking needs
      // `scorecards.check` besides the right.
      const scoring = { modules: { 'marwen.zedazire': 2 }, actions: [] }
      await ask('owner', 'PUT /roles/settings', { roles: { scoring } })
      await expect(scorer.check(3, FIRST, 1)).rejects.toMatchObject({ code: 'APP_FORBIDDEN', status: 403 })
    })
  })
})
