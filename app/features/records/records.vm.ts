/*
 * Loads the records dashboard of the followed competition and hands its page the writes that
 * change it: importing a list, activating records and checking for beaten ones. Each of these goes
 * through `run`, which shows the dashboard the service answers with, raises a toast and resolves
 * to true or false. Without a competition the whole view model is null.
 */
import { phaseNamed } from '../../core/engine/locks/locks'
import { recordOperations } from '../../core/engine/records/records.operations'
import type { RecordsDashboard } from '../../core/engine/records/records.store'
import { parseRecordsImport } from '../../core/engine/records/records-list'
import { failureText } from '../../core/i18n/failures'
import { followCompetition } from '../../core/ui/competition-screen'
import { loadLocks, lockedPhase } from '../../core/ui/lock/lock-state'
import type { ServiceLocator } from '../../core/ui/services'

const SHOWN_PROBLEMS = 3

export async function createRecordsViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const service = locator.get('repositoryFactory').create('records')
  const featureAccessService = locator.get('featureAccessService')
  const isLocked = (tournamentId: number) => lockedPhase(tournamentId, phaseNamed('tournamentData'))
  const competition = await followCompetition(locator, async (tournamentId) => {
    // The third result is dropped on purpose: `loadLocks` is awaited here so that `isLocked` is
    // asked only once it has finished.
    const [tournament, data] = await Promise.all([
      tournamentService.getTournamentById(tournamentId),
      service.dashboard(tournamentId),
      loadLocks(tournamentId),
    ])
    // Loading can itself trigger a check: while the data is not stored, `checkBroken` runs and its
    // answer replaces the dashboard. Without a tournament, without the right to ask, or under a
    // lock, the dashboard is shown as it was read.
    const mayStore =
      tournament &&
      featureAccessService.canAsk(recordOperations.checkBroken, tournament.ToCode) &&
      !isLocked(tournamentId)
    // Ianseo's own reports follow the corrections, too.
    return { tournament, data: mayStore && !data.isStored ? await service.checkBroken(tournamentId) : data }
  })
  if (!competition) return null
  const { i18n, tournamentId, toastService, may, show } = competition
  const { t } = i18n

  /** Shows what a write has answered, and says what it has done. */
  async function run<Answer extends RecordsDashboard>(write: Promise<Answer>, textOf: (answer: Answer) => string) {
    // The write has already started when it is passed in. Awaiting it inside the try turns its
    // rejection into a toast and false, so callers need no catch.
    try {
      const data = await write
      show({ data })
      toastService.success(textOf(data))
      return true
    } catch (error) {
      toastService.error(failureText(error, i18n))
      return false
    }
  }

  return {
    ...competition,
    printsService: locator.get('printsService'),
    mayWrite: may(recordOperations.activate),
    /** Whether a lock keeps the claims from Ianseo's own reports. */
    isHeldBack: () => !competition.state.data.isStored && isLocked(tournamentId),

    /** Answers whether the list can be put away. */
    async importList(list: string, areaName: string) {
      if (!list.trim()) {
        toastService.warning(t('records.noList', 'Choose a file or paste the records first.'))
        return false
      }
      // Declared outside the try so that the catch covers parsing alone.
      let parsed: ReturnType<typeof parseRecordsImport>
      try {
        parsed = parseRecordsImport(list)
      } catch {
        toastService.error(t('records.badJson', 'This list is no valid JSON. Check its brackets, quotes and commas.'))
        return false
      }
      const { validRows: rows, errors } = parsed
      // Faulty lines stop the import only if no valid row is left. With five faulty lines and no
      // valid one, the toast names the first three.
      if (!rows.length) {
        const problems = errors
          .slice(0, SHOWN_PROBLEMS)
          .map(({ line: n, missing }) =>
            t('records.missing', { n, columns: missing.join(', ') }, 'record {n} lacks {columns}'),
          )
        const said = problems.join(' · ') || '—'
        toastService.error(t('records.nothing', { errors: said }, 'Nothing to import: {errors}'))
        return false
      }
      // `replaced.length` is 0 when nothing was replaced, and `filter(Boolean)` drops it. So 12
      // imported and 2 faulty lines give just the first sentence.
      return run(service.importRecords(tournamentId, { rows, areaName }), ({ imported, replaced }) =>
        [
          t('records.imported', { n: imported, e: errors.length }, '{n} record(s) imported, {e} line(s) set aside.'),
          replaced.length &&
            t(
              'records.replaced',
              { names: replaced.join(', ') },
              'Another record of the list has taken the place of {names}: give their distances in metres.',
            ),
        ]
          .filter(Boolean)
          .join(' '),
      )
    },

    activate: (codes: readonly string[]) =>
      run(service.activate(tournamentId, { codes }), () =>
        t('records.activated', 'Records copied into the tournament.'),
      ),

    // Unlike the check while loading, this one also runs when the data is already stored.
    check: () =>
      run(service.checkBroken(tournamentId), ({ broken }) =>
        t('records.checked', { n: broken.length }, '{n} record(s) beaten.'),
      ),
  }
}
export type RecordsViewModel = NonNullable<Awaited<ReturnType<typeof createRecordsViewModel>>>
