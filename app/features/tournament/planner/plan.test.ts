/*
 * Runs the plan against a database of each dialect, with the real stores behind it. Every plan
 * that `openPlan` returns has lists of its own, so two of them act as two people whose windows go
 * out of date when the other one saves. The tests open their edits first, save through the other
 * plan, and then look at what was merged, refused or added.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { createCompetition, insertCompetition } from '../../../../tests/support/competition'
import { DIALECTS, useDatabase } from '../../../../tests/support/databases'
import { rowOf } from '../../../core/db/rows'
import { Scheduler } from '../../../core/db/schema/competition'
import { insertRows } from '../../../core/db/statements'
import { createSessionsStore } from '../../../core/engine/sessions/sessions.store'
import { createTournamentStore } from '../../../core/engine/tournaments/tournament.store'
import type { TournamentViewModel } from '../tournament.vm'
import { createPlan } from './plan'

const DAY = '2026-05-16'
/**
 * `values` is spread last, so a test line can replace anything set here, even the id that is taken
 * from its title.
 */
const line = (SchOrder: number, SchTitle: string, values: object) =>
  rowOf(Scheduler, {
    SchTournament: 1,
    SchDay: DAY,
    SchStart: '14:00:00',
    SchUID: SchTitle,
    SchOrder,
    SchTitle,
    ...values,
  })

describe.each(DIALECTS)('on %s', (dialect) => {
  const db = useDatabase(dialect)
  const tournamentService = createTournamentStore(db)

  /** The plan as somebody has it in a window of his own. */
  async function openPlan() {
    const lists = 'sessions,distance_info,scheduler,grids,fin_schedule'
    const read = () => tournamentService.getTournamentLists(1, lists)
    const state = await read()
    // `t` answers its last argument, the English default, which is why the tests can look for the
    // wording of errors.
    return createPlan({
      i18n: { t: (_key: string, ...texts: unknown[]) => texts.at(-1) },
      state,
      sessionService: createSessionsStore(db),
      tournamentService,
      saveService: { whenIdle: async () => {} },
      tellChecks: () => {},
      // Writes into the same object because the plan holds on to `state`; a new object would leave
      // it with the old lists.
      refresh: async () => Object.assign(state, await read()),
    } as unknown as TournamentViewModel)
  }
  const titles = (plan: Awaited<ReturnType<typeof openPlan>>) => plan.blocks().map(({ title }) => title)

  beforeEach(async () => {
    await insertCompetition(db, createCompetition({ archers: 240 }))
    await db.transaction(
      insertRows('Scheduler', [line(1, 'Lunch', {}), line(2, 'Finals', { SchSesType: 'F', SchLink: 'f', SchUID: '' })]),
    )
  })

  test('people who change different things at the same time lose nothing', async () => {
    const [one, other] = [await openPlan(), await openPlan()]
    const [[first], [, second]] = [one.sessions(), other.sessions()]
    const blockOf = (plan: typeof one, title: string) => plan.blocks().find((block) => block.title === title)!.line!
    // All edits are opened before the first save, so the later ones start from what was stored at
    // the beginning.
    const edits = [one.editSession(first), other.editSession(second), one.editSession()]
    const lines = [one.editLine(blockOf(one, 'Lunch')), other.editLine(blockOf(other, 'Finals')), other.editLine()]

    // Both send whole lists. The one that comes second may be refused for its outdated list, and
    // is then made again on the new one.
    await Promise.all([edits[0]!.save({ ...first!, name: 'Morning' }), edits[1]!.save({ ...second!, name: 'Noon' })])
    // Saved last but listed first below, since it lies on the day before the others.
    await edits[2]!.save({ ...one.suggestSession('2026-05-15', '18:00'), name: 'Eve' })
    await Promise.all([lines[0]!.save({ title: 'Dinner' }), lines[1]!.save({ targets: '1-12' })])
    await lines[2]!.save({ day: DAY, startTime: '18:00', title: 'Podium' })

    // A newly opened plan shows what was stored, not what one of the two windows still holds.
    const now = await openPlan()
    expect(titles(now)).toEqual(['Eve', 'Morning', 'Noon', 'Dinner', 'Finals', 'Podium'])
    expect((await tournamentService.getTournamentBundle(1)).scheduler[1]).toMatchObject({
      SchLink: 'f',
      SchTargets: '1-12',
    })
  })

  test('people who change different fields of one thing lose nothing either', async () => {
    const [one, other] = [await openPlan(), await openPlan()]
    const [session] = one.sessions()
    const [main, ...others] = session!.distanceDetails
    const edited = other.editSession(session)
    await one
      .editSession(session)
      .save({ ...session!, targetsCount: 12, distanceDetails: [{ ...main, endTime: '13:30' }, ...others] })
    // Both have changed the first distance, one its end and the other its comments, so merging has
    // to go into the distances and not take them as a whole.
    await edited.save({ ...session!, name: 'Early', distanceDetails: [{ ...main, comments: 'Torch' }, ...others] })
    expect(other.sessions()[0]).toMatchObject({
      name: 'Early',
      targetsCount: 12,
      distanceDetails: [{ endTime: '13:30', comments: 'Torch' }, {}],
    })
  })

  test('who changes the same is told, and replaces it the second time', async () => {
    const [one, other] = [await openPlan(), await openPlan()]
    const [session] = one.sessions()
    const edited = other.editSession(session)
    await one.editSession(session).save({ ...session!, name: 'Morning' })
    await expect(edited.save({ ...session!, name: 'Early' })).rejects.toThrow('Somebody else has changed this')
    // The refusal comes after the lists were read again, so the user already sees the other name.
    expect(titles(other)).toContain('Morning')
    // The same edit object, which has told its user once, now lets the change replace the other.
    await edited.save({ ...session!, name: 'Early' })
    expect(titles(other)).toEqual(expect.arrayContaining(['Early', 'Départ 2']))
    expect(titles(other)).not.toContain('Morning')

    const lunch = one.blocks().find(({ title }) => title === 'Lunch')!.line!
    const editedLunch = other.editLine(lunch)
    await one.editLine(lunch).remove()
    await expect(editedLunch.save({ title: 'Dinner' })).rejects.toThrow('Somebody else has deleted this')
    // Only a title is given; the rest of the deleted line comes from the one that was opened.
    await editedLunch.save({ title: 'Dinner' })
    expect(titles(other)).toContain('Dinner')
  })

  test('the session that a competition starts with is stored with the first change', async () => {
    // Without stored sessions the plan suggests one, which has no number yet.
    for (const table of ['Session', 'DistanceInformation']) await db.execute(`DELETE FROM ${table}`)
    const plan = await openPlan()
    expect(plan.sessions()).toMatchObject([{ name: 'Qualification 1', originalOrder: null }])
    await plan.editLine().save({ day: DAY, title: 'Podium' })
    expect((await openPlan()).sessions()).toMatchObject([{ name: 'Qualification 1', originalOrder: 1, date: DAY }])
  })

  test('what was stored though its answer was lost is not stored twice', async () => {
    const [plan, lost] = [await openPlan(), await openPlan()]
    const session = plan.suggestSession(DAY, '18:00')
    const edited = plan.editSession()
    // Another window stores the very same session, as an earlier attempt would have done before
    // its answer was lost.
    await lost.editSession().save(session)
    await edited.save(session)
    // The two from the start and the new one; storing it twice would make four.
    expect(plan.sessions()).toHaveLength(3)
  })
})
