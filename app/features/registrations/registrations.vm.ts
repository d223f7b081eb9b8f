import { groupBy } from '../../core/collections'
import { dayOf } from '../../core/days'
import { folded } from '../../core/db/folded'
import { licenceOf } from '../../core/engine/names'
import type { SessionRegistrations } from '../../core/engine/registrations/registration'
import { registrationOperations } from '../../core/engine/registrations/registrations.operations'
import type { ShownClubBadge } from '../../core/repositories/contracts'
import { normalizeSearchText, searchFor } from '../../core/search'
import { followCompetition } from '../../core/ui/competition-screen'
import type { Option } from '../../core/ui/form/combobox'
import type { ServiceLocator } from '../../core/ui/services'
import { annotateRoster, archerName, unlessSame, withArcher } from './roster'

/** One letter finds half the licence base. */
const LEAST_SEARCHED = 2
/** As many of the licence base as a list shows. */
const MOST_FOUND = 30

/** Stands before what was typed, where that is nobody's licence. */
const NEW_ARCHER = 'new:'

/** What was typed for somebody who is in no list; undefined where somebody was found. */
export const newArcherIn = (chosen: string) =>
  chosen.startsWith(NEW_ARCHER) ? chosen.slice(NEW_ARCHER.length) : undefined

/** The registrations as they are shown, by session and by archer. */
function shownAs(registrations: SessionRegistrations[]) {
  const roster = annotateRoster(registrations)
  const archers = groupBy(
    roster.flatMap(({ archers }) => archers),
    ({ EnCode }) => folded(EnCode),
  )
  return { registrations, roster, archers }
}

export async function createRegistrationsViewModel(locator: ServiceLocator) {
  const tournamentService = locator.get('tournamentService')
  const repositories = locator.get('repositoryFactory')
  const appConfig = locator.get('appConfig')
  const registrationService = repositories.create('registration')
  const archersService = repositories.create('archers')
  const clubBadges = repositories.create('clubBadges')

  let known: SessionRegistrations[] = []
  const competition = await followCompetition(locator, async (tournamentId) => {
    const [{ tournament, sessions = [] }, registrations] = await Promise.all([
      tournamentService.getTournamentLists(tournamentId, 'sessions'),
      registrationService.getRegistrations(tournamentId, { brief: true }),
    ])
    known = unlessSame(known, registrations)
    return { tournament, targets: sessions.filter(({ SesType }) => SesType === 'Q'), ...shownAs(known) }
  })
  if (!competition) return null
  const { i18n, tournamentId, saveService, toastService, may, draw, show } = competition
  /** The badges by the code of their clubs; they come after the archers. */
  const state = Object.assign(competition.state, { clubBadges: {} as Record<string, ShownClubBadge> })

  const registrationsOf = (archerCode: string) => state.archers.get(folded(archerCode)) ?? []

  return {
    ...competition,
    state,
    settingsService: locator.get('settingsService'),
    participantsSync: locator.get('participantsSync'),
    pdfExportService: locator.get('pdfExportService'),
    registrationService,
    participantsService: repositories.create('participants'),
    importService: repositories.create('registrationImport'),
    clubBadges,
    /** Whether this installation knows where clubs have their logos. */
    hasClubLogos: appConfig.clubLogosUrl !== '',

    /** Says that a save goes on by itself. */
    tellWaiting: () =>
      toastService.info(
        i18n.t(
          'registrations.feedback.waiting',
          'Marwen does not answer. Your changes are kept, and saved as soon as it does.',
        ),
      ),

    registrationsOf,

    async loadClubBadges() {
      const { items, byClub } = await clubBadges.getClubBadges(tournamentId)
      // Most competitions have none, and a thousand rows take a while.
      if (!items.length && !Object.keys(state.clubBadges).length) return
      state.clubBadges = byClub
      draw()
    },

    /** The divisions and classes of the competition's rules. */
    readCategories: () => tournamentService.getTournamentLists(tournamentId, 'divisions,classes'),

    /** Reads again what a change of one archer can have touched. */
    async refreshArcher(archerCode: string) {
      const question = { brief: true, archerCode }
      const own = await saveService.latest(() => registrationService.getRegistrations(tournamentId, question))
      if (own) show(shownAs(withArcher(state.registrations, archerCode, own)))
    },

    /** Who is meant by a part of a name or a licence: the registered archers first, then the licence base. */
    async findArchers(typed: string): Promise<Option[] | null> {
      if (typed.trim().length < LEAST_SEARCHED) return null
      const { t } = i18n
      const mayRegister = may(registrationOperations.upsertRegistration)
      // Namesakes of one club differ in their years of birth.
      const optionOf = (code: string, name: string, born: string, ...notes: string[]) => ({
        value: code,
        label: name,
        note: [licenceOf(code), dayOf(born)?.slice(0, 4), ...notes].filter(Boolean).join(' · '),
      })
      const isMeant = searchFor(typed)
      const registered = [...state.archers.values()]
        .map(([row]) => row!)
        .filter((row) =>
          isMeant(
            normalizeSearchText([archerName(row), row.EnCode, row.clubCode, row.clubName, row.clubShortName].join(' ')),
          ),
        )
        .map((row) =>
          optionOf(
            row.EnCode,
            archerName(row),
            row.EnDob,
            row.clubShortName,
            t('registrations.registered', 'Registered'),
          ),
        )
      const { items } = await archersService.listArchers({ q: typed, limit: MOST_FOUND })
      // The base lists an archer once for each category of his licence.
      const others = new Map(
        items
          .filter(({ LueCode }) => !registrationsOf(LueCode).length)
          .map((row) => [
            row.LueCode,
            optionOf(
              row.LueCode,
              archerName({ EnFirstName: row.LueFamilyName, EnName: row.LueName }),
              row.LueCtrlCode ?? '',
              row.LueCoShort || row.LueCoDescr,
            ),
          ]),
      )
      const newArcher = {
        value: NEW_ARCHER + typed,
        label: t('registrations.newArcher.offer', { name: typed.trim() }, 'New archer: {name}'),
        note: t('registrations.newArcher.offerNote', 'Without a licence, or not in the list yet'),
      }
      return [...registered, ...others.values(), ...(mayRegister ? [newArcher] : [])]
    },
  }
}
export type RegistrationsViewModel = NonNullable<Awaited<ReturnType<typeof createRegistrationsViewModel>>>
