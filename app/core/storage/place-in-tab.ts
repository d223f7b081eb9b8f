import { localDay } from '../days'
import { openedDatabase } from '../http/opened-database'
import { parseRecord } from '../records'

/**
 * Where somebody works in a competition: a reload of his tab goes on there, so that his next key finds what his hand
 * believes. Other tabs are elsewhere, and another day begins anew.
 */
export function placeInTab<Place>(kind: string, tournamentId: number, user = '') {
  // On another database, the same ids mean others.
  const name = ['marwen-place', kind, tournamentId, user, openedDatabase()].join('.')
  return {
    read(): Place | undefined {
      const { day, place } = parseRecord(sessionStorage.getItem(name) ?? '')
      return day === localDay() ? (place as Place) : undefined
    },
    keep(place: Place) {
      sessionStorage.setItem(name, JSON.stringify({ day: localDay(), place }))
    },
  }
}
