/*
 * Holds the state of the live page and carries out its works, one at a time. The page data comes
 * from followCompetition; beside it, shown keeps what belongs to this screen alone: the running
 * work, the last problem, the visibility during a change and the last snapshot sent. run looks up
 * a work, and most works first ask liveService for a change and then hand it to store, which tells
 * whether the link was stored. Success messages and the clean-up of a former page wait for that
 * answer. A conflict with somebody else's change ends the work quietly, while other failures
 * become the problem text.
 */
import type { TournamentRow } from '../../core/db/schema'
import { LIVE_MODULE, type LiveLink, NO_LINK, stateOf, type Visibility } from '../../core/engine/publication/live-link'
import type { LiveSnapshot } from '../../core/engine/publication/live-snapshot'
import { liveTournament } from '../../core/engine/publication/live-tournament'
import { publicationOperations } from '../../core/engine/publication/publication.operations'
import { tournamentOperations } from '../../core/engine/tournaments/tournament.operations'
import { isCoded } from '../../core/errors'
import { failureText } from '../../core/i18n/failures'
import { followCompetition } from '../../core/ui/competition-screen'
import { confirmLeaving } from '../../core/ui/leave-live-page'
import type { ConfirmOptions } from '../../core/ui/modal/dialogs'
import type { ServiceLocator } from '../../core/ui/services'

/** What is being done, by the button that began it. */
export type Work = 'enable' | 'publish' | 'preview' | 'public' | 'regenerate' | 'realign' | 'relink' | 'disable'

export async function createLiveViewModel(locator: ServiceLocator) {
  const liveService = locator.get('liveService')
  const tournamentService = locator.get('tournamentService')
  const publication = locator.get('repositoryFactory').create('publication')
  async function readPage(tournamentId: number) {
    // The three reads do not depend on each other and run side by side; if one fails, the whole
    // page read fails.
    const [tournament, link, online] = await Promise.all([
      tournamentService.getTournamentById(tournamentId),
      liveService.read(tournamentId),
      publication.readOnline(tournamentId),
    ])
    return { tournament, link, online }
  }
  /** How much there is to publish, for those who may read that. */
  async function readCounts({ ToId: tournamentId, ToCode }: Pick<TournamentRow, 'ToId' | 'ToCode'>) {
    // Without the right to read the bundle there are no counts at all, and the view leaves the
    // line out instead of showing zeros.
    if (!locator.get('featureAccessService').canAsk(tournamentOperations.getTournamentBundle, ToCode)) return
    const lists = await tournamentService.getTournamentLists(tournamentId, 'entries,distance_info,available_targets')
    const { entries = [], distance_info = [], available_targets = [] } = lists
    // Rows with EnAthlete 0 are not counted: three entries with the values 1, 0 and 1 give 2. A
    // list missing from the answer counts as 0.
    return {
      entries: entries.filter(({ EnAthlete }) => EnAthlete !== 0).length,
      distances: distance_info.length,
      targets: available_targets.length,
    }
  }
  const competition = await followCompetition(
    locator,
    async (tournamentId) => {
      // The counts need the tournament's ToCode, so they wait for the page. readAgain takes
      // readPage alone, which does not count again.
      const page = await readPage(tournamentId)
      return { ...page, counts: page.tournament && (await readCounts(page.tournament)) }
    },
    {
      readAgain: readPage,
      unsaved: {
        settings: {
          // Lays values that are not saved yet over the link, so the page shows them already.
          // Settings of another module change nothing here.
          saveParameters: ({ link }, { module, values }) =>
            module === LIVE_MODULE ? { link: { ...link, ...(values as Partial<LiveLink>) } } : {},
        },
      },
    },
  )
  if (!competition) return null
  const { i18n, toastService, saveService, tournamentId, state, may, draw } = competition
  const { t } = i18n
  const label = t('nav.live', 'Live')

  // The view gets this very object, so its fields must be changed in place; a new object would
  // leave the view with the old one.
  const shown = {
    work: undefined as Work | undefined,
    /** Why the last action failed. */
    problem: '',
    /** Who has seen the page until now, while that is being changed. */
    visibility: undefined as string | undefined,
    /** What the last publication of this page has sent. */
    sent: undefined as LiveSnapshot | undefined,
  }
  /** The screen itself shows what is refused. */
  let shownIn: Element | undefined

  /** Where somebody else was quicker, his page stays. */
  async function yieldTo(error: unknown): Promise<false> {
    // Other errors go on to the caller. For a conflict the page is read again before the message,
    // and false tells the work to stop without announcing success.
    if (!isCoded(error, 'CHANGED_MEANWHILE')) throw error
    await competition!.refresh()
    toastService.info(
      t(
        'live.feedback.changedMeanwhile',
        'Somebody else has changed the live page at the same moment. It stays as he left it.',
      ),
    )
    return false
  }

  /** Answers whether it is stored. While the link waits for the network, the screen goes on. */
  async function store(values: Partial<LiveLink>) {
    // Yields true when stored and false after a conflict; any other failure still rejects.
    const saving = liveService.store(tournamentId, state.link, values, { label, shownIn }).then(() => true, yieldTo)
    if (await saveService.isStored(saving)) return saving
    // Nobody awaits the saving from here on, so a late failure has to be caught and told here. The
    // work gets false meanwhile and skips its success message, even if the link is stored later.
    saving.catch((error) => toastService.error(error))
    toastService.warning(
      t('live.feedback.waiting', 'The link to the page waits for the network. Leave Marwen open until it is stored.'),
    )
    return false
  }

  async function makePage() {
    // A code of spaces counts as none. The thrown text is a message key, which run hands to
    // failureText.
    if (!state.tournament.ToCode.trim()) throw new Error('live.feedback.noTournamentCode')
    // The former page stays linked until there is a new one.
    const link = await liveService.createLive(liveTournament(state.tournament))
    // The numbers sent belong to the former page and would be wrong beside a new one.
    shown.sent = undefined
    if (!(await store(link))) return
    await liveService.forgetPage(tournamentId)
    toastService.success(t('live.feedback.linked', 'Live linked successfully.'))
  }

  async function setVisibility(visibility: Visibility) {
    // link() prefers this value, so pill and buttons keep the former visibility until both the
    // service and the store have answered. The finally clears it after a failure too.
    shown.visibility = state.link.Visibility
    try {
      const change = await liveService
        .updateVisibility(tournamentId, state.link, visibility, { label, shownIn })
        .catch(yieldTo)
      // yieldTo turns a conflict into false, so there is then no change to store.
      if (!change || !(await store(change))) return
      toastService.success(t('live.feedback.visibilityUpdated', 'Live visibility updated.'))
    } finally {
      shown.visibility = undefined
    }
  }

  const works: Record<Work, () => Promise<unknown>> = {
    enable: makePage,
    relink: makePage,
    preview: () => setVisibility('preview'),
    public: () => setVisibility('public'),

    async publish() {
      const { snapshot, message } = await liveService.publishSnapshot(tournamentId, state.link)
      // Set before the link is stored: the snapshot has gone out, whatever becomes of the time and
      // message saved after it.
      shown.sent = snapshot
      const [LastPublishAt, LastPublishStatus] = [new Date().toISOString(), 'ok']
      await store({ LastPublishAt, LastPublishStatus, LastPublishMessage: message })
    },

    async regenerate() {
      const change = await liveService.regeneratePreviewToken(state.link)
      if (await store(change)) toastService.success(t('live.feedback.previewRegenerated', 'Preview link regenerated.'))
    },

    async realign() {
      // Stores the code trimmed, in the same form in which link() passes it to stateOf: " ABC " is
      // linked as "ABC".
      if (!(await store({ LinkedTournamentCode: state.tournament.ToCode.trim() }))) return
      toastService.success(t('live.feedback.realigned', 'Live link realigned to the current tournament code.'))
    },

    async disable() {
      shown.sent = undefined
      // The page is forgotten only once the empty link is stored; otherwise the link would remain
      // while its page was already forgotten.
      if (!(await store(NO_LINK))) return
      await liveService.forgetPage(tournamentId)
      toastService.success(t('live.feedback.disabled', 'Local live linkage cleared for this tournament.'))
    },
  }

  return {
    ...competition,
    mayWrite: may(publicationOperations.readSnapshot),
    liveBaseUrl: liveService.getLiveBaseUrl(),
    deviceId: liveService.getDeviceId(),
    shown,
    // Builds a fresh copy at each call, so callers see the present state. The order matters: the
    // held visibility replaces the stored one, and what stateOf derives comes last and wins.
    link: () => ({
      ...state.link,
      Visibility: shown.visibility ?? state.link.Visibility,
      ...stateOf(state.link, state.tournament.ToCode.trim()),
    }),

    /** Asks before the page gets out of the organiser's hands. */
    confirmLeaving: (question: ConfirmOptions) =>
      confirmLeaving(
        { tournamentId, code: state.tournament.ToCode.trim(), link: state.link, liveService, toastService },
        question,
      ),

    /** Does one thing at a time. */
    async run(work: Work) {
      // A second work is dropped, not queued. There is no await before shown.work is set, so two
      // quick presses cannot both get through.
      if (shown.work) return
      Object.assign(shown, { work, problem: '' })
      draw()
      try {
        await works[work]()
        // Not awaited, and its failure is ignored: the work is done by then, and an unread online
        // state must not make it look failed.
        competition.refreshPart(async () => ({ online: await publication.readOnline(tournamentId) })).catch(() => {})
      } catch (error) {
        shown.problem = failureText(error, i18n)
      }
      // Reached after success and failure alike, so the buttons come back in both cases.
      shown.work = undefined
      draw()
    },

    follow(screen: Element) {
      shownIn = screen
      competition.follow(screen)
    },
  }
}
export type LiveViewModel = NonNullable<Awaited<ReturnType<typeof createLiveViewModel>>>
