import type { Database } from '../../db/database'
import { badRequest } from '../../errors'
import { rankingLock, recomputeAfter } from '../ranking/qualification-ranking.store'
import { recountAfter } from '../results/recounting'
import { createTournamentStore } from '../tournaments/tournament.store'
import { currentOf, requireTournament, type TournamentDetails } from '../tournaments/tournament-details'
import { refreshIanseoTournamentOptions } from '../tournaments/tournament-options'
import { editEvent } from './event-edits'
import { editItem } from './item-edits'
import type { RuleRequest } from './rule-edit'
import type { RuleKind } from './rule-kinds'
import { createCategoryLists, readRuleCatalogs, readTournamentTypes } from './rule-lists'
import { buildRulesBuilderBundle } from './rules-builder'
import { type ResetRequest, resetToTemplate } from './rules-reset'
import { editTournamentType } from './tournament-type'

type Edit = (db: Database, tournament: TournamentDetails, request: RuleRequest) => Promise<unknown>

/** Writes or deletes an item of each kind. */
const EDITS: Record<RuleKind, Edit> = {
  'tournament-type': editTournamentType,
  division: editItem,
  class: editItem,
  'sub-class': editItem,
  distance: editItem,
  'target-face': editItem,
  'individual-event': editEvent,
  'team-event': editEvent,
}

/** A competition's rules: changed item by item, made those of their set again, and listed for other programs. */
export function createRulesStore(
  db: Database,
  /** Those among which the current one is looked for, where a question names no competition. */
  openTournaments = createTournamentStore(db).listTournaments,
) {
  const { getTournamentBundle } = createTournamentStore(db)
  return {
    ...createCategoryLists(db, async () => currentOf(await openTournaments())?.ToId),

    /** Writes or deletes one item. */
    async setRules(tournamentId: number, request: RuleRequest) {
      if (!Object.hasOwn(EDITS, request.kind)) throw badRequest(`Unsupported rule item kind: ${request.kind}`)
      const edit = EDITS[request.kind as RuleKind]
      async function write(db: Database) {
        await edit(db, await requireTournament(db, tournamentId), request)
        await refreshIanseoTournamentOptions(db, tournamentId)
      }
      // Nobody's rank follows from an item that is one row of its own.
      if (edit === editItem) await db.exclusive(write, rankingLock(tournamentId))
      else {
        const recount = (db: Database) => recountAfter(db, tournamentId, () => write(db))
        await recomputeAfter(db, tournamentId, recount, request.takenBack)
      }
      return { ok: true }
    },

    resetRules: (tournamentId: number, request: ResetRequest) => resetToTemplate(db, tournamentId, request),

    async getRules(tournamentId: number) {
      const { divisions, classes, events, event_class } = await getTournamentBundle(tournamentId)
      return { division: divisions, classes, events, eventClass: event_class }
    },

    getRuleCatalogs: () => readRuleCatalogs(db),

    /** The rules as a pack for programs that build such packs. */
    async getRulesBuilderBundle(tournamentId: number) {
      const pack = buildRulesBuilderBundle(tournamentId, await getTournamentBundle(tournamentId))
      return { ...pack, tournamentTypes: await readTournamentTypes(db) }
    },
  }
}
export type RulesStore = ReturnType<typeof createRulesStore>
