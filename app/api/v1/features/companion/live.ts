/*
 * Gathers a competition's day from the database and answers it as one object with the tournament,
 * the overview and the device alerts. The reads run side by side, and the overview waits for its
 * own three before it is computed. A failed device read costs only the alerts, while a failure of
 * any other read rejects the whole answer.
 */
import type { Database } from '../../../../core/db/database'
import { createDevicesStore } from '../../../../core/engine/devices/devices.store'
import { loadCards } from '../../../../core/engine/zedazire/qualification-cards'
import { messageOf } from '../../../../core/errors'
import type { ApiRequest } from '../../lib/request'
import { deviceAlerts, liveOverview, type PlannedSession } from './live-overview'
import { readClubNames } from './people'
import { competitionNotFound } from './sheets'

async function readOverview(db: Database, tournamentId: number, session?: number) {
  // The sessions must come sorted by SesOrder, because the choice of the current and the next
  // session takes the first that fits.
  const [cards, clubs, sessions] = await Promise.all([
    loadCards(db, tournamentId),
    readClubNames(db, tournamentId),
    db.query<PlannedSession>(
      `SELECT SesOrder, SesName, SesTar4Session, SesDtStart FROM Session
       WHERE SesTournament = ? AND SesType = 'Q' ORDER BY SesOrder`,
      [tournamentId],
    ),
  ])
  return liveOverview({ ...cards, sessions, clubs, session })
}

/** Where the devices cannot be read, phones need the rest all the same. */
const readDevices = ({ db, log }: Pick<ApiRequest, 'db' | 'log'>, tournamentId: number) =>
  createDevicesStore(db)
    .listDevices({ tournamentId })
    .catch((error) => {
      // Phones then see a total of 0 devices, so this entry is what tells a failed read from a
      // competition without devices.
      log.error('companion', 'devices not read', { error: messageOf(error) })
      return []
    })

/** How the day goes, for phones on the field. */
export async function liveDay(
  request: Pick<ApiRequest, 'db' | 'log'>,
  tournamentId: number,
  { session }: { session?: number },
) {
  const [[tournament], overview, devices] = await Promise.all([
    request.db.query('SELECT ToId AS id, ToCode AS code, ToName AS name FROM Tournament WHERE ToId = ?', [
      tournamentId,
    ]),
    readOverview(request.db, tournamentId, session),
    readDevices(request, tournamentId),
  ])
  if (!tournament) throw competitionNotFound()
  // Milliseconds are cut off, so 10:15:30.123Z becomes 10:15:30Z.
  return {
    tournament,
    generatedAt: `${new Date().toISOString().slice(0, 19)}Z`,
    ...overview,
    devices: deviceAlerts(devices, Date.now()),
  }
}
