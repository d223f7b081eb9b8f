import type { Day } from '../../../core/days'
import { ZERO_TIME } from '../../../core/db/schema'
import { buildFinalsScheduleGroups } from '../../../core/engine/finals/finals-schedule'
import {
  buildSessionsPayload,
  createSuggestedSession,
  type SessionDraft,
  sessionDraftsOf,
  sessionSetting,
} from '../../../core/engine/sessions/session-drafts'
import type { ProgrammeLine } from '../../../core/engine/tournaments/programme-lines'
import {
  competitionDates,
  type ProgramLine,
  programLineChange,
  readProgramLines,
} from '../../../core/engine/tournaments/programme-lines'
import { isCoded } from '../../../core/errors'
import { mergeChanges } from '../../../core/merge'
import { areAlike } from '../../../core/records'
import { askAlreadyShot } from '../../../core/ui/scores/already-shot'
import type { TournamentViewModel } from '../tournament.vm'
import { buildBlocks } from './blocks'

/** How often a change starts again on what others have stored meanwhile. */
const ATTEMPTS = 3

/** Tells the user once what others have done; who then saves again means it. */
function createRefusal() {
  let isTold = false
  return (error: Error) => {
    if (isTold) return
    isTold = true
    throw error
  }
}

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

  const dates = () => competitionDates(state.tournament)
  const setting = () => sessionSetting(state.tournament)
  const readSessions = () => sessionDraftsOf(state)
  const readLines = () => readProgramLines(state.scheduler, dates())

  const changedMeanwhile = () =>
    new Error(t('tournaments.planner.changed', 'Somebody else has changed this meanwhile. Save again to replace it.'))
  const deletedMeanwhile = () =>
    new Error(t('tournaments.planner.deleted', 'Somebody else has deleted this meanwhile. Save again to add it anew.'))

  const changedBeforeRemoval = () =>
    new Error(t('tournaments.planner.notRemoved', 'Somebody else has changed this meanwhile. Look at it again first.'))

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
  async function changeSessions(replace: (stored: SessionDraft[]) => SessionDraft[] | undefined) {
    await change('SESSIONS_CHANGED', async () => {
      const stored = readSessions()
      const sessions = replace(stored)
      if (!sessions) return
      if (!sessions.length) {
        throw new Error(t('tournaments.planner.lastSession', 'A competition has at least one session.'))
      }
      const change = {
        sessions: buildSessionsPayload(sessions, stored),
        was: { sessions: state.sessions, distance_info: state.distance_info },
      }
      await askAlreadyShot(vm.i18n, (shot) =>
        sessionService.replaceTournamentSessions(tournamentId, { ...change, shot }),
      )
    })
    vm.tellChecks()
  }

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
          // What is planned, since the brackets hold far more rows, with all that was shot.
          finals: buildFinalsScheduleGroups({
            finals: [],
            teamFinals: [],
            grids: state.grids,
            finSchedule: state.fin_schedule,
          }),
        },
        t,
      ),

    suggestSession: (date: Day, startTime: string) =>
      createSuggestedSession(readSessions(), setting(), date, startTime),

    async countArchers({ originalOrder }: SessionDraft) {
      const sessions = await sessionService.listSessions(tournamentId)
      return sessions.find(({ SesOrder }) => SesOrder === originalOrder)?.archers ?? 0
    },

    /** A session that is being edited, as its user has seen it stored; nothing for a new one. */
    editSession(opened?: SessionDraft) {
      const known = readSessions()
      const isNew = (session: SessionDraft) => !known.some((other) => isAlike(session, other))
      const refuseOnce = createRefusal()

      function findUnchanged(stored: SessionDraft[]) {
        const alike = stored.filter((session) => opened && isAlike(session, opened))
        return alike.find(({ originalOrder }) => originalOrder === opened!.originalOrder) ?? alike[0]
      }
      /** Sessions have no lasting name: one that others have changed has kept its number or what it is called. */
      const findChanged = (stored: SessionDraft[]) => {
        const changed = stored.filter(isNew)
        return (
          changed.find(({ originalOrder }) => originalOrder === opened!.originalOrder) ??
          changed.find(({ name }) => name === opened!.name)
        )
      }

      return {
        save: (draft: SessionDraft) =>
          changeSessions((stored) => {
            // The answer to an earlier attempt was lost.
            if (stored.some((session) => isAlike(session, draft) && isNew(session))) return
            const found = opened && (findUnchanged(stored) ?? findChanged(stored))
            if (!found) {
              if (opened) refuseOnce(deletedMeanwhile())
              return [...stored, { ...draft, originalOrder: null }]
            }
            const { originalOrder } = found
            const changed = mergeChanges(opened, draft, found, () => refuseOnce(changedMeanwhile()))
            return stored.map((session) => (session === found ? { ...changed, originalOrder } : session))
          }),

        remove: () =>
          changeSessions((stored) => {
            const found = findUnchanged(stored)
            if (!found) throw changedBeforeRemoval()
            return stored.filter((session) => session !== found)
          }),
      }
    },

    /** A programme line that is being edited, likewise. */
    editLine(opened?: ProgramLine) {
      const newId = `${Date.now()}-${Math.random()}`
      const refuseOnce = createRefusal()
      const find = (stored: ProgramLine[]) => stored.find(({ uid }) => uid === opened?.uid)
      const without = (stored: ProgramLine[], id?: string): ProgrammeLine[] =>
        stored.flatMap(({ uid }) => (uid === id ? [] : { uid }))

      return {
        /** Takes only what the user has changed. */
        save: (changes: Partial<ProgramLine>) =>
          changeProgram((stored) => {
            const found = find(stored)
            if (!found) {
              if (opened) refuseOnce(deletedMeanwhile())
              const added = { ...opened, ...changes, uid: newId }
              return [...without(stored, newId), { ...added, startTime: added.startTime || ZERO_TIME }]
            }
            const changed = mergeChanges(opened!, { ...opened!, ...changes }, found, () =>
              refuseOnce(changedMeanwhile()),
            )
            return stored.map((line) => (line === found ? programLineChange(line, changed) : { uid: line.uid }))
          }),

        remove: () =>
          changeProgram((stored) => {
            if (!areAlike(find(stored), opened)) throw changedBeforeRemoval()
            return without(stored, opened!.uid)
          }),
      }
    },
  }
}
export type Plan = ReturnType<typeof createPlan>
