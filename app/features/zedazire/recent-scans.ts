import { isRecord } from '../../core/records'
import { keep, readKept } from '../../core/storage/shell-preferences'

const MOST = 5

export interface RecentScan {
  text: string
  /** Whether nobody answered yet: it waits here for the network. */
  waits: boolean
}

const keyOf = (tournamentId: number) => `marwen-scans.${tournamentId}`

/** The codes that were read last in a competition, the newest first. They outlive a closed page. */
export function readScans(tournamentId: number): RecentScan[] {
  try {
    const kept: unknown = JSON.parse(readKept(keyOf(tournamentId)) ?? '[]')
    return Array.isArray(kept) ? (kept.filter(isRecord) as unknown as RecentScan[]) : []
  } catch {
    return []
  }
}

export function keepScan(tournamentId: number, scan: RecentScan) {
  const others = readScans(tournamentId).filter(({ text }) => text !== scan.text)
  keep(keyOf(tournamentId), JSON.stringify([scan, ...others].slice(0, MOST)))
}
