/*
 * Makes a competition with `createCompetition`, then lays race settings over each of its events
 * and the run archery type over its tournament row. The other tables are inserted as they were
 * made.
 */
import type { Database } from '../../app/core/db/database'
import type { EventsRow } from '../../app/core/db/schema'
import { RUN_ARCHERY_TYPE } from '../../app/core/engine/run-archery/formats'
import { type CompetitionOptions, createCompetition } from './competition'
import { insertTables } from './whole-competition'

const SPRINT = { EvFinEnds: 3, EvTargetSize: 400, EvDistance: '60', EvFinArrows: 6, EvE1Arrows: 4, EvArrowPenalty: 45 }

/** Fills the database with a competition whose events are races: sprints, and relays of three or of two. */
export async function insertRaces(db: Database, options: CompetitionOptions) {
  const competition = createCompetition(options)
  // Later keys win: the 3 ends from `SPRINT` are set again below, so mixed teams get 2.
  const races = (competition.Events as unknown as EventsRow[]).map((event) => ({
    ...event,
    ...SPRINT,
    EvElimType: 1,
    EvLoopPenalty: 45,
    EvFinalFirstPhase: 0,
    EvElim1: 0,
    EvElim2: 0,
    EvFinEnds: event.EvMixedTeam ? 2 : 3,
  }))
  const Tournament = competition.Tournament!.map((row) => ({ ...row, ToType: RUN_ARCHERY_TYPE }))
  await insertTables(db, { ...competition, Tournament, Events: races })
}
