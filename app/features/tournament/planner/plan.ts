import { type Day, dayOf } from '../../../core/days'
import { ZERO_TIME } from '../../../core/db/schema'
import { buildFinalsScheduleGroups } from '../../../core/engine/finals/finals-schedule'
import {
  buildSessionsPayload,
  createSuggestedSession,
  normalizeSessionDrafts,
  type SessionDraft,
} from '../../../core/engine/sessions/session-drafts'
import type { ProgrammeLine } from '../../../core/engine/tournaments/programme.store'
import { type ProgramLine, programLineChange, readProgramLines } from '../../../core/engine/tournaments/programme-lines'
import { isCoded } from '../../../core/errors'
import type { TournamentViewModel } from '../tournament.vm'
import { buildBlocks } from './blocks'

/** How often a change starts again on what others have stored meanwhile. */
const ATTEMPTS = 3

/** All that a session says, whatever its number. */
function contentOf(session: SessionDraft): string {
  const names = [...Object.keys(session), ...Object.keys(session.distanceDetails[0])]
  return JSON.stringify(session, names.filter((name) => name !== 'originalOrder').sort())
}
const isAlike = (one: SessionDraft, other: SessionDraft) => contentOf(one) === contentOf(other)

/**
 * The competition's sessions and programme, and their changes. Both are stored as whole lists, so a change is made anew
 * on what others have stored meanwhile. It is refused only where they have changed the same item.
 */
export function createPlan(vm: TournamentViewModel) {
  const { state, sessionService, tournamentService, saveService } = vm
  const { t } = vm.i18n
  const tournamentId = state.tournament.ToId

  const dates = () => {
    const from = dayOf(state.tournament.ToWhenFrom) ?? ''
    return { from, to: dayOf(state.tournament.ToWhenTo) ?? from }
  }

  const setting = () => {
    const { ToWhere, ToNumDist, ToNumEnds, ToMaxDistScore } = state.tournament
    return {
      from: dates().from,
      location: ToWhere.trim(),
      distances: ToNumDist,
      ends: ToNumEnds,
      maxScore: ToMaxDistScore,
    }
  }
  const readSessions = () => normalizeSessionDrafts(state.sessions, state.distance_info, setting())
  const readLines = () => readProgramLines(state.scheduler, dates())

  const changedMeanwhile = () =>
    new Error(t('tournaments.planner.changed', 'Somebody else has changed this meanwhile. Save again to replace it.'))
  const deletedMeanwhile = () =>
    new Error(t('tournaments.planner.deleted', 'Somebody else has deleted this meanwhile. Save again to add it anew.'))

  /** Sends what `send` makes of the stored lists, and reads them again. */
  async function change(refusal: string, send: () => Promise<unknown>) {
    const refresh = () => vm.refresh('sessions', 'distance_info', 'scheduler')
    await saveService.whenIdle()
    for (let attempt = 1; ; attempt++) {
      try {
        await send()
        return await refresh()
      } catch (error) {
        if (!isCoded(error, refusal) || attempt === ATTEMPTS) throw error
        await refresh()
      }
    }
  }

  /** `replace` answers nothing where its change is stored already. */
  const changeSessions = (replace: (stored: SessionDraft[]) => SessionDraft[] | undefined) =>
    change('SESSIONS_CHANGED', async () => {
      const stored = readSessions()
      const sessions = replace(stored)
      if (!sessions) return
      if (!sessions.length) {
        throw new Error(t('tournaments.planner.lastSession', 'A competition has at least one session.'))
      }
      const was = { sessions: state.sessions, distance_info: state.distance_info }
      await sessionService.replaceTournamentSessions(tournamentId, {
        sessions: buildSessionsPayload(sessions, stored),
        was,
      })
    })

  async function changeProgram(replace: (stored: ProgramLine[]) => ProgrammeLine[]) {
    await change('PROGRAM_CHANGED', () =>
      tournamentService.replaceProgram(tournamentId, {
        program: replace(readLines()),
        was: { scheduler: state.scheduler },
      }),
    )
    // The first session, which was only suggested so far, is stored with the first change.
    if (readSessions().some(({ originalOrder }) => !originalOrder)) await changeSessions((stored) => stored)
  }

  return {
    dates,
    sessions: readSessions,

    blocks: () =>
      buildBlocks(
        {
          sessions: readSessions(),
          lines: readLines(),
          finals: buildFinalsScheduleGroups({
            finals: state.finals,
            teamFinals: state.team_finals,
            grids: state.grids,
            finSchedule: state.fin_schedule,
          }),
        },
        t,
      ),

    suggestSession: (date: Day, startTime: string) =>
      createSuggestedSession(readSessions(), setting(), date, startTime),

    /** A session that is being edited, as its user has seen it stored; nothing for a new one. */
    editSession(opened?: SessionDraft) {
      const known = readSessions()
      let seen = opened

      /** The session as it now stands in the list, under whichever number. */
      function find(stored: SessionDraft[]) {
        if (!seen) return
        const alike = stored.filter((session) => isAlike(session, seen!))
        const found = alike.find(({ originalOrder }) => originalOrder === seen!.originalOrder) ?? alike[0]
        if (found) return found
        seen = stored.find(
          (session) => session.originalOrder === seen!.originalOrder && !known.some((other) => isAlike(session, other)),
        )
        throw seen ? changedMeanwhile() : deletedMeanwhile()
      }

      return {
        save: (draft: SessionDraft) =>
          changeSessions((stored) => {
            // The answer to an earlier attempt was lost.
            const isNew = (session: SessionDraft) => !known.some((other) => isAlike(session, other))
            if (stored.some((session) => isAlike(session, draft) && isNew(session))) return
            const found = find(stored)
            const changed = { ...draft, originalOrder: found?.originalOrder ?? null }
            return found ? stored.map((session) => (session === found ? changed : session)) : [...stored, changed]
          }),

        remove: () =>
          changeSessions((stored) => {
            const found = find(stored)
            return stored.filter((session) => session !== found)
          }),
      }
    },

    /** A programme line that is being edited, likewise. */
    editLine(opened?: ProgramLine) {
      let seen = opened
      const newId = `${Date.now()}-${Math.random()}`

      /** Refuses where somebody else has changed the same; a change of one's own may have been stored unanswered. */
      function requireSeen(stored: ProgramLine[], changes: Partial<ProgramLine>) {
        if (!seen) return
        const found = stored.find(({ uid }) => uid === seen!.uid)
        const names = Object.keys(changes) as (keyof ProgramLine)[]
        if (found && names.every((name) => [seen![name], changes[name]].includes(found[name]))) return
        seen = found
        throw found ? changedMeanwhile() : deletedMeanwhile()
      }
      const others = (stored: ProgramLine[]): ProgrammeLine[] =>
        stored.flatMap(({ uid }) => (uid === seen?.uid || uid === newId ? [] : { uid }))

      return {
        /** Takes only what the user has changed. */
        save: (changes: Partial<ProgramLine>) =>
          changeProgram((stored) => {
            requireSeen(stored, changes)
            if (!seen) {
              const added = { ...opened, ...changes, uid: newId }
              return [...others(stored), { ...added, startTime: added.startTime || ZERO_TIME }]
            }
            return stored.map((line) => (line.uid === seen!.uid ? programLineChange(line, changes) : { uid: line.uid }))
          }),

        remove: () =>
          changeProgram((stored) => {
            requireSeen(stored, seen ?? {})
            return others(stored)
          }),
      }
    },
  }
}
export type Plan = ReturnType<typeof createPlan>
