import { groupBy } from '../../collections'
import type { RawSet } from '../../engine/rules/rule-set'
import { JUDGE_TYPES } from '../../engine/tournaments/official-input'
import { tournamentOperations } from '../../engine/tournaments/tournament.operations'
import type { I18n } from '../../i18n/i18n'
import type { Repositories } from '../../repositories/contracts'
import type { RepositoryFactory } from '../../repositories/factory'
import type { CreationService, NewCompetition } from '../../services/creation.service'
import type { FeatureAccessService } from '../../services/feature-access.service'
import { type SessionService, selectedTournamentOf } from '../../services/session.service'
import type { ModuleManifest } from '../module-loader/manifest'
import { openPrintout, type Printout, type PrintoutCatalog } from './printouts'

/** An archer's entry with its qualification, as the database has them. */
export type ResultRow = Awaited<ReturnType<Repositories['results']['list']>>[number]

type Notice = (message: string) => unknown

export interface ModuleServices {
  i18n: I18n
  toastService: Record<'success' | 'error' | 'warning' | 'info', Notice>
  featureAccessService: Pick<FeatureAccessService, 'canAccessFeature' | 'canAsk'>
  sessionService: Pick<SessionService, 'load'>
  tournamentService: Pick<
    Repositories['tournament'],
    'getTournamentById' | 'getRuleTables' | 'listTournaments' | 'getJudges'
  >
  resultsService: Pick<Repositories['results'], 'list'>
  creationService: Pick<CreationService, 'createFromRawSet'>
  repositoryFactory: Pick<RepositoryFactory, 'settingsOf'>
}

const unknownAction = (action: string) => Promise.reject(new Error(`No marwen implementation for action: ${action}`))

const NO_TARGET = '000'

/**
 * What a module gets of the system, anew for each visit of its screen. Modules that others have written count on all of
 * it: nothing here may change its name or its meaning.
 */
export function createModuleBridgeContext({ moduleId, ...host }: ModuleServices & { moduleId: string }) {
  const { i18n, toastService, tournamentService, featureAccessService } = host
  const settings = host.repositoryFactory.settingsOf(`modules:${moduleId}`)
  const services = new Map<string, unknown>()

  /** The selected competition's id, 0 without one. It may be another one at each call. */
  const selectedId = async () => selectedTournamentOf(await host.sessionService.load().catch(() => ({})))

  /** What is read of the selected competition, else what stands for none. */
  const ofSelected =
    <Found, None>(read: (id: number) => Promise<Found>, none: None) =>
    async (..._filters: unknown[]): Promise<Found | None> => {
      const id = await selectedId()
      return id ? read(id) : none
    }

  const results = ofSelected<ResultRow[], ResultRow[]>((id) => host.resultsService.list(id), [])
  const getCurrent = ofSelected((id) => tournamentService.getTournamentById(id), null)

  return {
    runtime: {
      type: 'marwen',
      language: i18n.getLocale(),
      tournament: null,
      adapters: {},
      /** Other hosts offer one; modules take the browser's own without it. */
      storage: undefined as Pick<Storage, 'getItem' | 'setItem'> | undefined,
    },
    t: i18n.t,
    i18n,
    notify: {
      success: (message: string) => void toastService.success(message),
      error: (message: string) => void toastService.error(message),
      warning: (message: string) => void toastService.warning(message),
      info: (message: string) => void toastService.info(message),
    },

    // A module's screen and its place in the menu follow from its manifest.
    routes: { register: (_route: unknown) => {} },
    menu: { register: (_entry: unknown) => {} },

    services: {
      register: (id: string, service: unknown) => void services.set(id, service),
      get: (id: string) => services.get(id) || null,
    },

    data: {
      request: (action: string, ..._asked: unknown[]): Promise<unknown> => unknownAction(action),
      tournament: {
        getCurrent,
        getRuleTables: ofSelected((id) => tournamentService.getRuleTables(id), null),
        list: (..._filters: unknown[]) => tournamentService.listTournaments(),
        /** Creates a competition and selects it. Whoever may create none has no such function. */
        ...(featureAccessService.canAsk(tournamentOperations.createFromRulePack) && {
          createFromRawSet: (rawSet: RawSet, form?: NewCompetition) =>
            host.creationService.createFromRawSet(rawSet, form),
        }),
      },
      context: { getTournament: getCurrent, getCurrentUser: async () => null },
      entries: {
        /** Each archer's entry once, though he may shoot several times. */
        async list(..._filters: unknown[]) {
          const byEntry = groupBy(await results(), (row) => row.EnId || row)
          return [...byEntry.values()].map(([first]) => first!)
        },
      },
      scores: { readQualificationScores: results },
      officials: {
        list: ofSelected(async (id) => {
          const { allJudges } = await tournamentService.getJudges(id)
          return allJudges.map(({ id, firstName, lastName, typeId, typeDescription }) => ({
            id,
            name: [firstName, lastName].filter(Boolean).join(' '),
            role: typeId === JUDGE_TYPES.responsible ? 'Responsible Judge' : typeDescription || 'Judge',
          }))
        }, []),
      },
      targets: {
        async list(..._filters: unknown[]) {
          const byTarget = groupBy(await results(), ({ QuTargetNo }) => String(QuTargetNo ?? '').trim() || NO_TARGET)
          return [...byTarget].map(([target, archers]) => ({
            target,
            targetNo: target,
            session: archers[0]!.QuSession,
            archers,
          }))
        },
      },
    },

    ianseo: {
      prints: {
        resolveUrl: (path = '') => path,
        open: (printout: Printout, params?: Printout['params']) => openPrintout(printout, params),
        listPrintouts: () => unknownAction('ianseo.prints.list') as Promise<PrintoutCatalog>,
      },
    },

    acl: {
      async getAccess({ id, access }: Pick<ModuleManifest, 'id' | 'access'>) {
        return featureAccessService.canAccessFeature(access?.subFeature || id) ? 'write' : 'none'
      },
    },

    settings: {
      async get<Fallback = null>(key: string, fallback = null as Fallback): Promise<string | Fallback> {
        const stored = await settings.getAllSettings()
        return Object.hasOwn(stored, key) ? stored[key]! : fallback
      },
      async set<Value>(key: string, value: Value): Promise<Value> {
        await settings.setSetting(key, String(value))
        return value
      },
    },
  }
}

type Bridge = ReturnType<typeof createModuleBridgeContext>
/** Without a member, it is one that its user has no right to. */
export interface ModuleBridgeContext extends Omit<Bridge, 'data'> {
  data: Omit<Bridge['data'], 'tournament'> & {
    tournament: Omit<Bridge['data']['tournament'], 'createFromRawSet'> & {
      createFromRawSet?: (rawSet: RawSet, form?: NewCompetition) => Promise<unknown>
    }
  }
}
