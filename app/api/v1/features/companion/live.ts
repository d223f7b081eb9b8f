import type { Database } from '../../../../core/db/database'
import { createDevicesStore } from '../../../../core/engine/devices/devices.store'
import { loadCards } from '../../../../core/engine/zedazire/qualification-cards'
import { messageOf } from '../../../../core/errors'
import type { ApiRequest } from '../../lib/request'
import { deviceAlerts, liveOverview, type PlannedSession } from './live-overview'
import { readClubNames } from './people'
import { requireCompetition } from './sheets'

export async function readOverview(db: Database, tournamentId: number, session?: number) {
  const sessions = await db.query<PlannedSession>(
    `SELECT SesOrder, SesName, SesTar4Session, SesDtStart FROM Session
     WHERE SesTournament = ? AND SesType = 'Q' ORDER BY SesOrder`,
    [tournamentId],
  )
  const clubs = await readClubNames(db, tournamentId)
  return liveOverview({ ...(await loadCards(db, tournamentId)), sessions, clubs, session })
}

/** How the day goes, for phones on the field. */
export async function liveDay({ db, log }: ApiRequest, tournamentId: number, { session }: { session?: number }) {
  const { ToId: id, ToCode: code, ToName: name } = await requireCompetition(db, tournamentId)
  const { devices } = await createDevicesStore(db)
    .monitor({ tournamentId })
    .catch((error) => {
      log.error('companion', 'devices not read', { error: messageOf(error) })
      return { devices: [] }
    })
  return {
    tournament: { id, code, name },
    generatedAt: `${new Date().toISOString().slice(0, 19)}Z`,
    ...(await readOverview(db, tournamentId, session)),
    devices: deviceAlerts(devices, Date.now()),
  }
}
