import { rankingLock } from '../../../../core/engine/ranking/qualification-ranking.store'
import type { PlacementAnswer, PlacementChange } from '../../../../core/engine/registrations/registration'
import { createRegistrationsStore } from '../../../../core/engine/registrations/registrations.store'
import { normalizeDisplayText } from '../../../../core/engine/registrations/stored-texts'
import { isCoded, messageOf } from '../../../../core/errors'
import { competitionOf } from '../../access/competitions'
import { isDatabaseLost } from '../../lib/answers'
import type { Answering } from '../../lib/domains'
import type { ApiRequest } from '../../lib/request'

/** A registration as other programs list it to place or to remove an archer. */
interface PlacementRow extends PlacementChange {
  QuId: number
  toUpdate?: boolean
  toDelete?: boolean
}

const ACTIONS = ['modifySessionRegistration', 'addSessionWithOtherEntry', 'addSessionRegistration']

/** A refusal stands within the answer, where other programs look for it. A page sends again what met no database. */
export const withinAnswer = (written: Promise<PlacementAnswer>): Promise<PlacementAnswer> =>
  written.catch((error) => {
    if (isCoded(error) || isDatabaseLost(error)) throw error
    return { error: 'server_error', message: messageOf(error) }
  })

/** Writes all rows or none. */
const writeRows = ({ db }: ApiRequest, tournamentId: number, rows: readonly PlacementRow[]) =>
  db.exclusive(async (db) => {
    const store = createRegistrationsStore(db)
    for (const { QuId, toUpdate, toDelete, ...placement } of rows) {
      if (toDelete) await store.removeArcherFromSession(QuId, { autoNormalizeParticipationFlags: false })
      else if (toUpdate) await store.updateTargetAssignment(tournamentId, QuId, placement)
    }
    return rows.map(({ QuId }) => ({ QuId, updated: true as const, error: null }))
  }, rankingLock(tournamentId))

/** On the web, names in capitals are shown as texts write them, and other programs ask in older ways, too. */
export const answerRegistrations: Answering<'registration'> = (request) => {
  const store = createRegistrationsStore(request.db)
  return {
    ...store,

    async getArcher(tournamentId, archerCode) {
      const card = await store.getArcher(tournamentId, archerCode)
      const { firstName, lastName } = card.identity
      const names = { firstName: normalizeDisplayText(firstName), lastName: normalizeDisplayText(lastName) }
      return { ...card, identity: { ...card.identity, ...names } }
    },

    async upsertRegistration(sent) {
      const tournamentId = await competitionOf(request)
      if (Array.isArray(sent)) return withinAnswer(writeRows(request, tournamentId, sent)) as never
      const { action } = sent as { action?: string }
      if (action && !ACTIONS.includes(action)) throw new Error('Unsupported registration action')
      return store.upsertRegistration({ ...sent, tournamentId })
    },

    updateTargetAssignment: (...args) => withinAnswer(store.updateTargetAssignment(...args)),

    async removeArcherFromSession(qualificationId, asked) {
      // The address may name a competition, too, which must be the registration's own.
      await competitionOf(request)
      return store.removeArcherFromSession(qualificationId, asked)
    },
  }
}
